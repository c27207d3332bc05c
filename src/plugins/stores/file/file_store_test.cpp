/*
 * Tries the store through its interfaces and the resolver directly, on real files in temporary
 * folders. The tests of the resolver write down a VolumeTable by hand, build a FileReference with
 * it, then change the files or the table and ask where the file is now; so cards, discs and shares
 * need no hardware. What needs a process of its own, such as mounts, another PATH or a mind
 * without memories, runs as a ProcessStep. An expected error stays pending, so such tests end with
 * uerResetError_func().
 */
#include <gmock/gmock.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <unistd.h>

#include <climits>
#include <filesystem>
#include <fstream>
#include <thread>

#include "base/com/registry.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "interfaces/plugins/plug_in_module.h"
#include "platform/system/file.h"
#include "platform/system/file_system.h"
#include "plugins/sdk/mac/mac_data.h"
#include "plugins/sdk/mac/mac_file_info.h"
#include "plugins/stores/file/file_access.h"
#include "plugins/stores/file/name_mapping.h"
#include "plugins/stores/file/remote_request.h"
#include "plugins/stores/file/resolver.h"
#include "tests/support/filter_rig.h"
#include "tests/support/printers.h"
#include "tests/support/second_process.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

using testing::ElementsAre;
using namespace std::string_view_literals;

namespace {

/// Every switch of the store is on.
class AllOn final : public ComObject<IOptions> {
 public:
  // Every ID gets 1, whichever switch is asked for.
  HRESULT getOptionIntegerValue(const GUID&, int32_t* value) override { return *value = 1, S_OK; }
  HRESULT getOptionStringValue(const GUID&, char16_t**) override { return E_FAIL; }
  HRESULT getOptionBinaryValueSize(const GUID&, uint32_t*) override { return E_FAIL; }
  HRESULT getOptionBinaryValue(const GUID&, void*, uint32_t, uint32_t*) override { return E_FAIL; }
  HRESULT setOptionIntegerValue(const GUID&, int32_t) override { return E_FAIL; }
  HRESULT setOptionStringValue(const GUID&, const char16_t*) override { return E_FAIL; }
  HRESULT setOptionBinaryValue(const GUID&, const void*, uint32_t) override { return E_FAIL; }
  HRESULT optionHasValue(const GUID&, bool* present) override { return *present = true, S_OK; }
};

CInterfacePtr<IAssetStore> newStore() {
  comregGetComponentsOfCategory(CATID_AssetStore);  // Loads the stores.
  return createInstance<IAssetStore>(CLSID_WindowsFileStore);
}

CInterfacePtr<IAssetAccess> assetAt(const std::string& path, IOptions* options = nullptr) {
  return CWinFileAssetAccess::open(options, path);
}

// Walks depth first and adds to one list, so the order of the listing is tested along with its
// content. A failed assertion ends just the current call, not the walk above it.
void collectFiles(IAssetAccess* folder, std::vector<std::string>* paths) {
  CInterfacePtr<IAssetParser> parser;
  ASSERT_EQ(folder->GetAssetParser(parser.out()), S_OK);
  GUID type;
  for (CInterfacePtr<IAssetAccess> asset; parser->Next(asset.out(), &type) == S_OK;) {
    asset->IsContainer() ? collectFiles(asset, paths) : paths->push_back(*filePathOf(asset));
  }
}

// Takes the saved reference and the path expected from it. In another process, nothing that the
// first one has in memory can help.
const ProcessStep kResolve("resolve", [](const StepArguments& arguments) {
  CInterfacePtr<IAssetRef> reference;
  CInterfacePtr<IAssetAccess> asset;
  ASSERT_EQ(newStore()->NewAssetRef(openFileStream(arguments[0]), reference.out()), S_OK);
  ASSERT_EQ(reference->Resolve(0, nullptr, asset.out()), S_OK);
  EXPECT_EQ(filePathOf(asset), arguments[1]);
});

// The list of files is also the expected order with all switches on. The file in the hidden folder
// is last because it is reached through the link tree/z.jpg, which sorts after the others.
TEST(FileStore, AnAwkwardTreeYieldsEachFileOnceWithReferencesThatResolveElsewhere) {
  const TempFolder folder;
  std::vector<std::string> files;
  // Two names differ just in case, and one has a backslash, a colon, line breaks and a byte that
  // is not valid UTF-8.
  for (const char* name : {"tree/A.jpg", "tree/a.jpg", "tree/b\\c:d\ne\r\xFF.jpg", "outside/x.jpg", "tree/sub/y.jpg",
                           "tree/.store/z.jpg"}) {
    files.push_back(folder.write(name, "data"));
  }
  // Neither this hidden file nor the pipe may turn up in a listing.
  folder.write("tree/.hidden", "");
  ::mkfifo((folder / "tree/pipe").c_str(), 0600);
  // The links make loops (up, self, back), lead twice to one folder (out, out2) and reach a file
  // that is listed anyway (twin). A walk that merely followed them would not end or would yield
  // files twice.
  for (const auto& [link, target] : {std::pair{"tree/sub/up", ".."},
                                     {"tree/self", "self"},
                                     {"tree/twin", "a.jpg"},
                                     {"tree/z.jpg", ".store/z.jpg"},
                                     {"tree/out", "../outside"},
                                     {"tree/out2", "../outside"},
                                     {"outside/back", "../tree"}}) {
    std::filesystem::create_symlink(target, folder / link);
  }

  std::vector<std::string> followed;
  collectFiles(assetAt(folder / "tree", makeObject<AllOn>()), &followed);
  // Files that are reached through links are reported by the paths of their targets, each once.
  EXPECT_EQ(followed, files);
  std::vector<std::string> plain;
  collectFiles(assetAt(folder / "tree"), &plain);
  // Without options, links are not followed. That leaves out files[3], which lies outside, and
  // files[5], which is in the hidden folder.
  EXPECT_THAT(plain, ElementsAre(files[0], files[1], files[2], files[4]));

  for (const std::string& file : files) {
    CInterfacePtr<IAssetRef> reference;
    ASSERT_EQ(newStore()->CreateAssetRef(assetAt(file), reference.out()), S_OK);
    // Writing an empty file first makes sure that nothing of the previous reference remains behind
    // the new one.
    ASSERT_EQ(reference->SaveToPack(openFileStream(folder.write("saved", ""), StreamMode::kWrite)), S_OK);
    EXPECT_TRUE(kResolve.run({folder / "saved", file}));
  }
}

TEST(FileStore, CopiesGetFreeNamesAndTheirForkButNeverOverwriteTheirSource) {
  const TempFolder folder;
  const auto source = assetAt(folder.write("in/photo.jpg", "pixels"));
  const uint8_t fork[] = {1, 2, 3};
  ASSERT_TRUE(mac_data::writeFork(folder / "in/photo.jpg", fork));
  folder.write("out/photo.jpg", "other");
  // A new photo1.jpg would take over this fork as its own. That name therefore counts as taken,
  // and the copy becomes photo2.jpg.
  folder.write("out/._photo1.jpg", "the fork of a file that has gone");

  CInterfacePtr<IAssetAccess> copy;
  // CopyInto settles the place and the name; the content comes with CopyFrom.
  ASSERT_EQ(assetAt(folder / "out")->CopyInto(kFileAssetType, 0, source, copy.out()), S_OK);
  ASSERT_EQ(copy->CopyFrom(source), S_OK);
  EXPECT_EQ(folder.read("out/photo2.jpg"), "pixels");

  // Refused for the sake of the left-over fork. In the next call, true allows another name, and
  // photo.jpg becomes "photo (1).jpg".
  EXPECT_EQ(copy.as<IAssetAccess4>()->Rename("photo1.jpg", false), E_FAIL);
  ASSERT_EQ(copy.as<IAssetAccess4>()->Rename("photo.jpg", true), S_OK);
  EXPECT_EQ(filePathOf(copy), folder / "out/photo (1).jpg");
  CInterfacePtr<IDataStream> copiedFork;
  ASSERT_EQ(copy->OpenForkStream(StreamMode::kRead, copiedFork.out()), S_OK);
  EXPECT_THAT(*streams::readAll(copiedFork), ElementsAre(1, 2, 3));

  // The name itself would just fit, but not the longer one of the side file that holds its fork.
  const std::string noRoomForSideFile(NAME_MAX, 'n');
  for (const char* name : {"photo.jpg", "..", "../x", "", noRoomForSideFile.c_str()}) {
    EXPECT_EQ(copy.as<IAssetAccess4>()->Rename(name, false), E_FAIL);
  }
  // Two names of one file: writing the copy would destroy what is being read. Comparing paths
  // would not reveal that.
  std::filesystem::create_hard_link(folder / "in/photo.jpg", folder / "in/same.jpg");
  EXPECT_EQ(assetAt(folder / "in/same.jpg")->CopyFrom(source), E_FAIL);
  // The new content has no fork, so the one that belonged to the old pixels must go as well.
  ASSERT_EQ(source->CopyFrom(assetAt(folder / "out/photo.jpg")), S_OK);
  EXPECT_FALSE(mac_data::forkSize(folder / "in/photo.jpg")) << "the fork of the former content";
  EXPECT_EQ(copy->Delete(), S_OK);
  // The copy's own side file has gone with it, while the fork that was there before is left alone.
  EXPECT_THAT(*platform::listFolder(folder / "out"), ElementsAre("._photo1.jpg", "photo.jpg"));
  uerResetError_func();

  // A folder is copied under its whole path: /tmp/x/in arrives as out/tmp/x/in.
  ASSERT_EQ(assetAt(folder / "out")->CopyInto(kFileAssetType, 0, assetAt(folder / "in"), copy.out()), S_OK);
  EXPECT_EQ(filePathOf(copy), folder / "out" + folder.path() + "/in");
}

/// As happens on a network disk that shares no locks.
TEST(FileStore, ACopyThatFailsLeavesWhatAnotherComputerHasPutInItsPlace) {
  const TempFolder folder;
  const auto source = assetAt(folder.write("in/photo.jpg", "pixels"));
  std::filesystem::create_directory(folder / "out");
  // In the first round the other computer has made an empty file, in the second one with content.
  // The empty one may be filled at the second try; the other must survive both tries and the
  // deletion.
  for (const std::string there : {"", "another"}) {
    CInterfacePtr<IAssetAccess> copy;
    ASSERT_EQ(assetAt(folder / "out")->CopyInto(kFileAssetType, 0, source, copy.out()), S_OK);
    // Takes away the file that holds the place for the copy, as if another computer had moved
    // things on.
    std::filesystem::remove(folder / "out/.incomplete-photo.jpg");
    folder.write("out/photo.jpg", there);
    EXPECT_EQ(copy->CopyFrom(source), E_FAIL);
    EXPECT_EQ(copy->CopyFrom(source), there.empty() ? S_OK : E_FAIL) << "once there is room";
    EXPECT_EQ(copy->Delete(), S_OK);
    // In the first round the file was ours and has been deleted, which reads as an empty text
    // here, too.
    EXPECT_EQ(platform::readFile(folder / "out/photo.jpg").value_or(""), there);
  }
  uerResetError_func();
}

TEST(FileStore, AListingFailsOnceWhenItsFolderHasGone) {
  const TempFolder folder;
  folder.write("card/a.jpg", "");
  folder.write("card/b.jpg", "");
  folder.write("card/c.jpg", "");
  CInterfacePtr<IAssetParser> parser;
  CInterfacePtr<IAssetAccess> asset;
  GUID type;
  ASSERT_EQ(assetAt(folder / "card")->GetAssetParser(parser.out()), S_OK);
  ASSERT_EQ(parser->Next(asset.out(), &type), S_OK);
  // The listing has yielded a.jpg. It has to pass over b.jpg, which vanished meanwhile, and go on
  // with c.jpg without an error.
  std::filesystem::remove(folder / "card/b.jpg");
  ASSERT_EQ(parser->Next(asset.out(), &type), S_OK);
  EXPECT_EQ(filePathOf(asset), folder / "card/c.jpg");

  ASSERT_EQ(assetAt(folder / "card")->GetAssetParser(parser.out()), S_OK);
  std::filesystem::remove_all(folder / "card");
  // With the whole folder gone, the first call reports it. The next one says just that the list
  // has ended, so a caller's loop stops instead of failing for ever.
  EXPECT_EQ(parser->Next(asset.out(), &type), E_FAIL);
  EXPECT_TRUE(isPendingError(FileStoreError::kNotFound));
  uerResetError_func();
  EXPECT_EQ(parser->Next(asset.out(), &type), S_FALSE);
}

TEST(FileStore, MakesRoomForANumberInALongName) {
  const TempFolder folder;
  // Each "é" takes two bytes, so the length grows 1, 3, 5 and so on to 251. With ".jpg" that is
  // 255, the longest name there can be.
  std::string name = "x";
  while (name.size() + 6 <= NAME_MAX) name += "\u00E9";
  const auto source = assetAt(folder.write("in/" + name + ".jpg", ""));
  folder.write("out/" + name + ".jpg", "");
  CInterfacePtr<IAssetAccess> copy;
  ASSERT_EQ(assetAt(folder / "out")->CopyInto(kFileAssetType, 0, source, copy.out()), S_OK);
  // The digit needs one byte, but a whole "é" must go: 249 + 1 + 4 = 254.
  EXPECT_EQ(filePathOf(copy), folder / "out/" + name.substr(0, name.size() - 2) + "1.jpg");
  ASSERT_EQ(copy.as<IAssetAccess4>()->Rename(name + ".jpg", true), S_OK);
  // " (1)" needs four bytes, which are two letters: 247 + 4 + 4 = 255.
  EXPECT_EQ(filePathOf(copy), folder / "out/" + name.substr(0, name.size() - 4) + " (1).jpg");
}

TEST(FileStore, SaysWhyAFileCannotBeCopied) {
  const TempFolder folder;
  const auto copy = assetAt(folder.write("copy", "old"));
  EXPECT_EQ(copy->CopyFrom(assetAt("/proc/self/mem")), E_FAIL);  // Reading its first bytes is an I/O error.
  EXPECT_TRUE(isPendingError(FileStoreError::kReadingFailed));
  uerResetError_func();
  // The failure must come before the old content is touched.
  EXPECT_EQ(folder.read("copy"), "old");
}

TEST(FileStore, DataFromElsewhereGoThroughASymbolicLinkToTheFile) {
  const TempFolder folder;
  folder.write("real/a.txt", "old");
  std::filesystem::create_symlink("real/a.txt", folder / "link.txt");
  // Data from memory have no file of their own. Putting a new file in the link's place would read
  // the same through link.txt, so both the link and its target are checked.
  ASSERT_EQ(assetAt(folder / "link.txt")->CopyFrom(memoryAsset(u"a.txt", bytesOf("new"sv))), S_OK);
  EXPECT_TRUE(std::filesystem::is_symlink(folder / "link.txt"));
  EXPECT_EQ(folder.read("real/a.txt"), "new");
}

/// In a view of the file system that only this process has.
const ProcessStep kInsertCard("insertCard", [](const StepArguments&) {
  // Mounting needs a mount namespace of one's own. Where the plain one is not permitted, a new
  // user namespace may allow it.
  if (::unshare(CLONE_NEWNS) != 0 && ::unshare(CLONE_NEWUSER | CLONE_NEWNS) != 0) GTEST_SKIP() << "may not mount";
  // Makes the mounts private, so that none of those below spreads to the rest of the system.
  if (::mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0) GTEST_SKIP() << "in a changed root";
  EXPECT_EQ(VolumeTable::current()->volumeOf("/media/a.jpg").root, "/");
  // A tmpfs ignores its source, so any device name can be given to make it look like a card.
  ASSERT_EQ(::mount("/dev/card", "/media", "tmpfs", 0, nullptr), 0);
  EXPECT_EQ(VolumeTable::current()->volumeOf("/media/a.jpg").root, "/media");
  for (const char* name : {"/media/Trip", "/media/part"}) std::filesystem::create_directory(name);
  // A bind mount shows /media/Trip a second time. The file /media/part/a.jpg must be known by its
  // place on the medium, /Trip/a.jpg, not by /part/a.jpg.
  ASSERT_EQ(::mount("/media/Trip", "/media/part", nullptr, MS_BIND, nullptr), 0);
  const std::string inPart = "/media/part/a.jpg";
  EXPECT_EQ(VolumeTable::current()->volumeOf(inPart).pathOnMedium(inPart), "/Trip/a.jpg");
  // The inner mount has to go first, as it keeps the outer one busy.
  ASSERT_EQ(::umount("/media/part"), 0);
  ASSERT_EQ(::umount("/media"), 0);
  EXPECT_EQ(VolumeTable::current()->volumeOf("/media/a.jpg").root, "/");
});

TEST(FileStore, NoticesACardAndAPartOfItAsSoonAsTheyAreMounted) { EXPECT_TRUE(kInsertCard.run()); }

TEST(FileStore, FindsAFileOnItsMediumWhereverThatIsMountedAndNeverOnAnother) {
  const TempFolder folder;
  const auto disc = [&](const char* root, const char* label) {
    return Volume{folder / root, label, DriveType::kOptical};
  };
  // The tables start with the root volume, which takes every path that no other volume covers.
  const VolumeTable before{{{"/", "Computer"}, disc("first", "PICS")}};
  const VolumeTable after{{{"/", "Computer"}, disc("first", "OTHER"), disc("second", "PICS")}};
  // The two names are the same one in the forms that different systems give a disc: capitals and
  // an underscore here, small letters and a space there.
  const std::string wrong = folder.write("first/PHOTOS/IMAGE_1.TIF", "");
  const std::string right = folder.write("second/Photos/Image 1.tif", "");

  const FileReference reference(BuildReferencePack(wrong, before));
  // With the label check, the disc "OTHER" is passed over although it has a file at the stored
  // path. Without it, that path is good enough.
  EXPECT_EQ(ResolveReference(reference, after, true), right);
  EXPECT_EQ(ResolveReference(reference, after, false), wrong);

  const VolumeTable mounted{{{"/", "Computer"}, {folder / "second", "second", DriveType::kRemote, "//srv/pics"}}};
  Pack foreign = Pack::record();
  // The name as another system writes it, with backslashes and a server in capitals, still matches
  // the share //srv/pics.
  foreign.putString(reference_key::kNetworkName, u"\\\\SRV\\pics\\Photos\\Image 1.tif");
  EXPECT_EQ(ResolveReference(FileReference(foreign), mounted, false), right);
  // The file does exist at its path, but no volume of this table is the share from which it was
  // cataloged.
  EXPECT_EQ(ResolveReference(FileReference(BuildReferencePack(right, mounted)), before, false), std::nullopt);
}

TEST(FileStore, TellsTheFilesOfCardsApartThatHaveTheSameNames) {
  const TempFolder folder;
  // The cards have the same label, so just the uuid tells them apart.
  const auto card = [&](const char* root, const char* uuid) {
    return Volume{folder / root, "CAMERA", DriveType::kRemovable, "", uuid};
  };
  const auto photo = [&](const char* name, int64_t time) {
    std::string path = folder.write(name, "");
    platform::setFileTimes(path, platform::Timestamp{time}, std::nullopt);
    return path;
  };
  constexpr int64_t kTaken = 1'700'000'001;
  const std::string first = photo("first/DCIM/1.JPG", kTaken);
  const VolumeTable before{{{"/", "Computer"}, card("first", "A")}};
  const FileReference reference(BuildReferencePack(first, before));
  const FileReference container(BuildReferencePack(folder / "first/DCIM", before));

  // Another card in the same place. Its uuid differs, so the file itself has to prove that it is
  // the one: a time up to 2 seconds off passes, 3 seconds do not.
  const VolumeTable replaced{{{"/", "Computer"}, card("first", "B")}};
  EXPECT_EQ(ResolveReference(reference, replaced, false), first) << "a copy, or the disk's clone";
  photo("first/DCIM/1.JPG", kTaken + 2);
  EXPECT_EQ(ResolveReference(reference, replaced, false), first) << "a copy on a disk that rounds times";
  photo("first/DCIM/1.JPG", kTaken + 3);
  EXPECT_EQ(ResolveReference(reference, replaced, false), std::nullopt);
  // A folder has no such proof to give and is found by its path.
  EXPECT_EQ(ResolveReference(container, replaced, false), folder / "first/DCIM");

  // Here the content decides: "Peru" with a new time is a copy, while "Rome", just as long and
  // with that same time, is another letter.
  const std::string letter = folder.write("first/Letters/1.txt", "Peru");
  const FileReference written(BuildReferencePack(letter, before));
  platform::setFileTimes(letter, platform::Timestamp{kTaken}, std::nullopt);
  EXPECT_EQ(ResolveReference(written, replaced, false), letter) << "a copy with a new time";
  folder.write("first/Letters/1.txt", "Rome");
  platform::setFileTimes(letter, platform::Timestamp{kTaken}, std::nullopt);
  EXPECT_EQ(ResolveReference(written, replaced, false), std::nullopt);

  const std::string moved = photo("second/DCIM/1.JPG", kTaken);
  // Both cards now hold a file that would pass, and the one with the right uuid has to win.
  photo("first/DCIM/1.JPG", kTaken);
  const VolumeTable both{{{"/", "Computer"}, card("first", "B"), card("second", "A")}};
  EXPECT_EQ(ResolveReference(reference, both, false), moved);
  EXPECT_EQ(placeOnMedium(reference, both), moved);
  std::filesystem::remove(moved);
  // The right card is there and lacks the file, so the equal one on card B must not stand in for
  // it. Nor is there a medium to ask for.
  EXPECT_EQ(ResolveReference(reference, both, false), std::nullopt) << "deleted, and kept on a backup";
  EXPECT_FALSE(needsRemovableMedium(reference, both));
  // With card B alone, the place on card A is unknown, and the user would have to insert that
  // card.
  EXPECT_EQ(placeOnMedium(reference, replaced), "");
  EXPECT_TRUE(needsRemovableMedium(reference, replaced));
}

TEST(FileStore, KnowsThePlacesOfSharedFilesOnComputersThatMountTheirDriveElsewhere) {
  const TempFolder folder;
  const std::string file = folder.write("anna/Rome/1.jpg", "Rome");
  const std::string gone = folder / "anna/Rome/2.jpg";
  const auto mounted = [&](const char* root, const char* share, const char* source) {
    return VolumeTable{{{"/", "Computer"}, {folder / root, root, DriveType::kRemote, share, source}}};
  };
  // A Windows share has a name and a source, an NFS mount just its source. Either has to be enough
  // to know the drive again.
  for (const auto& [share, source] : {std::pair("//nas/photos", "//nas/photos"), {"", "nas:/photos"}}) {
    const VolumeTable anna = mounted("anna", share, source);
    const FileReference reference(BuildReferencePack(file, anna, NamedDisks::kAll));
    EXPECT_EQ(placeOnMedium(reference, anna), file);
    // No file has been written under "ben". The place is worked out from the drive and the path on
    // it, without a look at the disk.
    EXPECT_EQ(placeOnMedium(reference, mounted("ben", share, source)), folder / "ben/Rome/1.jpg") << source;
    EXPECT_EQ(placeOnMedium(reference, VolumeTable{{{"/", "Computer"}}}), "") << source;
  }
  const FileReference missing(BuildReferencePack(gone, mounted("anna", "//nas/photos", ""), NamedDisks::kAll));
  // The file is missing on both computers, and the server is written in capitals; the place is
  // known nevertheless.
  EXPECT_EQ(placeOnMedium(missing, mounted("ben", "//NAS/photos", "")), folder / "ben/Rome/2.jpg");
}

TEST(FileStore, KnowsThePlaceOfAPhotoAlsoThroughAShareOfTheComputerThatHasIt) {
  const TempFolder folder;
  // The file time comes from the length of the name: "anna/1.jpg" has 10 characters and "ben's
  // view/1.jpg" has 16, so the times are 6 seconds apart.
  const auto take = [&](const std::string& name, const char* moment) {
    std::string path = folder.write(name, "");
    runTool({"convert", "-size", "8x8", "xc:red", path});
    runTool({"exiftool", "-q", "-overwrite_original", std::string("-DateTimeOriginal=") + moment, path});
    platform::setFileTimes(path, platform::Timestamp{1'700'000'000 + std::ssize(name)}, std::nullopt);
    return path;
  };
  const std::string photo = take("anna/1.jpg", "2024:05:01 10:00:00");
  const std::string next = take("ben's view/1.jpg", "2024:05:01 10:00:07");
  // The three lists are the volumes, the folders that this computer shares, and its fixed disks.
  const VolumeTable anna{
      {{"/", "Computer"}}, {{"photos", folder / "anna"}}, {{"/", "", DriveType::kFixed, "", "anna's disk", "/"}}};
  const FileReference reference(BuildReferencePack(photo, anna, NamedDisks::kAll));
  // Anna's share as the network names it, so Ben's mount leads to the folder that holds her photo.
  const std::string share = "//" + GetLocalComputerName().toUtf8() + "/photos";
  const VolumeTable ben{{{"/", "Computer"}, {folder / "ben's view", "photos", DriveType::kRemote, share, share}}};
  // The photos differ by 7 seconds in their moments, and still the path is returned, for the share
  // is known to be the same.
  EXPECT_EQ(ResolveReference(reference, ben, false), next) << "an update tells that it is another one";
}

TEST(FileStore, TellsAnEditedPhotoFromTheNextOneOnTheSameOrAnEqualCard) {
  const TempFolder folder;
  constexpr int64_t kTaken = 1'700'000'001;
  constexpr int64_t kHour = 3600;
  // An empty moment makes a plain file, any other a real picture that carries it. The file time is
  // set last, because the tools change it.
  const auto write = [&](const std::string& name, const std::string& moment, int64_t time) {
    if (moment.empty()) {
      folder.write(name, "letter");
    } else {
      folder.write(name, "");
      runTool({"convert", "-size", "8x8", "xc:red", "jpg:" + folder / name});
      runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=" + moment, folder / name});
    }
    platform::setFileTimes(folder / name, platform::Timestamp{time}, std::nullopt);
  };
  // The file is written with the first moment and, after the reference is made, again with the
  // later one, its time moved on by so many seconds.
  struct Case {
    const char* name;
    const char* moment;
    const char* laterMoment;
    int64_t later;
    bool isSame;
  };
  const char* const kMoment = "2024:05:01 10:00:00";
  const char* const kOther = "2024:06:02 12:00:00";
  // The moment outweighs the time: equal moments 500 seconds apart are one photo, different ones
  // are not, even a whole hour apart. Sounds have no moment here, so in a camera's folder 500
  // seconds make another file, 7201 seconds (two hours and one second) do not, and 48 hours do.
  // The letter outside such a folder may change freely.
  const Case cases[] = {
      {"DCIM/100CANON/1.JPG", kMoment, kMoment, 500, true},  // Edited.
      {"DCIM/100CANON/1.JPG", kMoment, kOther, 500, false}, {"DCIM/100CANON/1.JPG", kMoment, kOther, kHour, false},
      {"DCIM/100CANON/1.JPG", kMoment, "", 500, false},     {"DCIM/100CANON/1.WAV", "", "", 500, false},
      {"dcim/100CANON/1.WAV", "", "", 500, false},          {"DCIM/100CANON/1.WAV", "", "", 2 * kHour + 1, true},
      {"DCIM/100CANON/1.WAV", "", "", 48 * kHour, false},   {"Letters/1.odt", "", "", 500, true},
      {"Trip/1.jpg", kMoment, kOther, 500, false},          {"DCIM/1.JPG", "", kMoment, 0, false},  // Without a clock.
  };
  // The second round is for cards that have no uuid.
  for (const char* uuid : {"9016-4EF8", ""}) {
    const VolumeTable card{{{"/", "Computer"}, {folder / "card", "CAMERA", DriveType::kRemovable, "", uuid}}};
    const VolumeTable share{{{"/", "Computer"}, {folder / "card", "card", DriveType::kRemote, "//srv/card"}}};
    const VolumeTable backup{{{"/", "Computer"}, {folder / "card", "CAMERA", DriveType::kRemovable, "", "backup"}}};
    for (const Case& each : cases) {
      const std::string name = std::string("card/") + each.name;
      write(name, each.moment, kTaken);
      // Has to be built between the two writes, as it takes its knowledge from the file that is
      // there at the time.
      const FileReference reference(BuildReferencePack(folder / name, card));
      write(name, each.laterMoment, kTaken + each.later);
      // One path serves for all three tables: the same card, the card seen through a share, and a
      // disk with another uuid.
      const auto expected = each.isSame ? std::optional(folder / name) : std::nullopt;
      EXPECT_EQ(ResolveReference(reference, card, false), expected) << &each - cases << uuid;
      EXPECT_EQ(ResolveReference(reference, share, false), expected) << &each - cases << uuid;
      if (!*each.moment) continue;
      EXPECT_EQ(ResolveReference(reference, backup, false), expected) << &each - cases << uuid;
    }
  }
}

TEST(FileStore, FindsPhotosThatWereEditedSinceAFormerVersionCatalogedThem) {
  const TempFolder folder;
  const std::string photo = folder.write("DCIM/100CANON/1.JPG", "");
  const VolumeTable card{{{"/", "Computer"}, {folder.path(), "CAMERA", DriveType::kRemovable, "", "9016-4EF8"}}};
  // touch reads its time in the local zone, just as the moment in the picture is a local time
  // without a zone.
  const auto write = [&](const std::string& taken, const std::string& modified) {
    runTool({"convert", "-size", "8x8", "xc:red", "jpg:" + photo});
    runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=" + taken, photo});
    runTool({"touch", "-d", modified, photo});
  };
  write("2024:05:01 10:00:00", "2024-05-01 10:00:02");
  Pack pack = BuildReferencePack(photo, card);
  // Without this key, the reference does not say whether the photo had a moment, so the file time
  // has to serve: 10:00:02, two seconds after the photo was taken.
  ASSERT_TRUE(pack.remove(reference_key::kMoment));
  const FileReference reference(pack);
  write("2024:05:01 10:00:00", "2024-05-03 17:21:09");
  // The file time is two days later, but the photo still carries the moment of 10:00:00 and is the
  // same one.
  EXPECT_EQ(ResolveReference(reference, card, false), photo);
  write("2024:05:02 11:12:13", "2024-05-02 11:12:14");
  // Taken a day later and stored within a second: the next photo under the same name.
  EXPECT_EQ(ResolveReference(reference, card, false), std::nullopt);
}

TEST(FileStore, TellsTheSoundsOfARecorderApart) {
  const TempFolder folder;
  const VolumeTable card{{{"/", "Computer"}, {folder.path(), "RECORDER", DriveType::kRemovable, "", "9016-4EF8"}}};
  // The time reference counts samples since midnight. At 8000 a second, 10:00 is 36,000 × 8000 =
  // 288,000,000, and 10:12 is 36,720 × 8000 = 293,760,000.
  const auto record = [&](const std::string& minute, const std::string& samples, const char* length) {
    runTool({"ffmpeg", "-loglevel", "error", "-y", "-f", "lavfi", "-i", std::string("sine=r=8000:d=") + length,
             "-write_bext", "1", "-metadata", "origination_date=2024-05-01", "-metadata",
             "origination_time=10:" + minute + ":00", "-metadata", "time_reference=" + samples, folder / "1.wav"});
  };
  record("00", "288000000", "0.2");
  const FileReference reference(BuildReferencePack(folder / "1.wav", card));
  record("00", "288000000", "0.1");
  // Shorter than before but begun at the same sample, so it is the same recording after an edit.
  EXPECT_EQ(ResolveReference(reference, card, false), folder / "1.wav") << "cut";
  record("12", "293760000", "0.3");
  EXPECT_EQ(ResolveReference(reference, card, false), std::nullopt) << "the next one on the emptied card";
}

TEST(FileStore, TellsThePhotosOfACameraOnACableApart) {
  const TempFolder folder;
  const std::string photo = folder.write("gphoto2:host=Canon/store_00010001/DCIM/100CANON/1.AVI", "");
  folder.write("smb-share:server=nas/1.AVI", "");
  VolumeTable table{{{"/", "Computer"}, {folder.path(), "gvfs", DriveType::kRemote}}};
  std::ranges::move(volumesOfDesktop({"gvfsd-fuse", folder.path(), "fuse.gvfsd-fuse"}),
                    std::back_inserter(table.volumes));
  // Two volumes are written above and the desktop adds one for its two folders. The second folder
  // names a server but no share.
  ASSERT_EQ(table.volumes.size(), 3u);

  constexpr int64_t kTaken = 1'700'000'001;
  platform::setFileTimes(photo, platform::Timestamp{kTaken}, std::nullopt);
  const FileReference reference(BuildReferencePack(photo, table));
  EXPECT_EQ(ResolveReference(reference, table, false), photo);
  // The camera's folder keeps its name, so the time alone tells that this is another film.
  platform::setFileTimes(photo, platform::Timestamp{kTaken + 500}, std::nullopt);
  EXPECT_EQ(ResolveReference(reference, table, false), std::nullopt) << "taken after the camera had been emptied";
}

/// With what the desktop shows there now.
VolumeTable withDesktop(const std::string& folder) {
  // The folder of the desktop stays a volume of its own; what is opened inside it follows as
  // further ones.
  VolumeTable table{{{"/", "Computer"}, {folder, "gvfs", DriveType::kRemote, "", "gvfsd-fuse"}}};
  std::ranges::move(volumesOfDesktop({"gvfsd-fuse", folder, "fuse.gvfsd-fuse"}), std::back_inserter(table.volumes));
  return table;
}

TEST(FileStore, FilesOnAShareThatTheDesktopHasClosedAreNotMissing) {
  const TempFolder folder;
  for (const std::string share : {"smb-share:server=nas,share=photos", "sftp:host=nas"}) {
    const std::string file = folder.write(share + "/Rome/1.jpg", "");
    // Both a file and the folder that holds it, as either can be what was cataloged.
    for (const std::string& path : {file, platform::parentPath(file)}) {
      const FileReference reference(BuildReferencePack(path, withDesktop(folder.path())));
      // The file is missing while its share is still open, which is a true absence.
      std::filesystem::rename(path, path + " of 2024");
      EXPECT_FALSE(isDiskAway(reference, withDesktop(folder.path()))) << "renamed " << path;
      // Now the share's own folder has gone, as when the desktop closes it. The files can't be
      // judged.
      std::filesystem::rename(folder / share, folder / "closed");
      EXPECT_TRUE(isDiskAway(reference, withDesktop(folder.path()))) << path;
      // Has to be undone first, since the renamed file lies inside this folder.
      std::filesystem::rename(folder / "closed", folder / share);
      std::filesystem::rename(path + " of 2024", path);
    }
  }
}

TEST(FileStore, KnowsAShareHoweverSomebodyHasOpenedIt) {
  const TempFolder folder;
  const std::string desktop = folder / "gvfs";
  const auto mounted = [&](const std::string& source, const std::string& name) {
    return VolumeTable{{{"/", "Computer"}, {folder / "mnt", "mnt", DriveType::kRemote, name, source}}};
  };
  struct Case {
    std::string first;
    std::string next;
    std::string other;  ///< Another server's.
    VolumeTable mount;
  };
  for (const Case& share :
       {Case{"smb-share:server=nas,share=our%20photos",
             "smb-share:domain=OFFICE,server=nas.local,share=our%20photos,user=ann",
             "smb-share:server=backup,share=our%20photos", mounted("", "//NAS/our photos")},
        Case{"sftp:host=nas", "sftp:host=nas,user=ann", "sftp:host=backup", mounted("nas:/", "")}}) {
    std::string place = "gvfs/" + share.first;
    const std::string file = folder.write(place + "/Rome/1.jpg", "");
    const VolumeTable opened = withDesktop(desktop);
    // Just the root and the desktop's folder, without the share as a volume. References built that
    // way have to find the share as well.
    const VolumeTable asFormerVersionsSawIt{{opened.volumes[0], opened.volumes[1]}};
    const FileReference own(BuildReferencePack(file, opened, NamedDisks::kAllOfOneComputer));
    const FileReference former(BuildReferencePack(file, asFormerVersionsSawIt, NamedDisks::kAllOfOneComputer));
    // One folder is renamed from step to step, so the same file is seen as the share opened with a
    // user, as another server's share and as an ordinary mount. Its place has to be kept for the
    // next step.
    for (const std::string& next : {"gvfs/" + share.next, "gvfs/" + share.other, std::string("mnt")}) {
      std::filesystem::rename(folder / place, folder / next);
      place = next;
      const VolumeTable now = place == "mnt" ? share.mount : withDesktop(desktop);
      // Just the other server's share must not be accepted, though it holds a file of the same
      // path.
      const bool isSame = place != "gvfs/" + share.other;
      for (const FileReference& reference : {own, former}) {
        EXPECT_EQ(ResolveReference(reference, now, false),
                  isSame ? std::optional(folder / place + "/Rome/1.jpg") : std::nullopt);
        EXPECT_EQ(isDiskAway(reference, now), !isSame) << place;
      }
    }
    // Frees the name for the next share, whose folder could not be renamed to one that is in use.
    std::filesystem::remove_all(folder / "mnt");
  }
}

TEST(FileStore, TellsDrivesOfProgramsThatAreClosedFromEmptyOnes) {
  const TempFolder folder;
  const std::string vault = folder / "vault";
  const std::string file = folder.write("vault/1.jpg", "");
  // Such drives all have the same uuid, so just the folder where they are mounted tells them
  // apart.
  const auto drive = [](const std::string& root) {
    return Volume{root, "", DriveType::kFixed, "", "of this computer", root};
  };
  // The drive at /dev/shm stays, to show that it is not mistaken for the closed vault.
  const VolumeTable closed{{{"/", "Computer"}}, {}, {{"/", "", DriveType::kFixed, "", "disk"}, drive("/dev/shm")}};
  VolumeTable open = closed;
  open.fixedDisks.push_back(drive(vault));
  const FileReference reference(BuildReferencePack(file, open, NamedDisks::kAllOfOneComputer));
  // The file is absent in both tables. With the vault open it has really gone; with the vault
  // closed nobody can know.
  std::filesystem::remove(file);
  EXPECT_FALSE(isDiskAway(reference, open));
  EXPECT_TRUE(isDiskAway(reference, closed));
}

TEST(FileStore, ReferencesForSeveralComputersNameTheirDisk) {
  const TempFolder folder;
  const std::string file = folder.write("me/1.jpg", "of the laptop");
  // Each computer has its disk at the same folder, so the path is the same on both and just the
  // disk's name differs.
  const auto computer = [&](const char* disk) {
    return VolumeTable{{{"/", "Computer"}}, {}, {{folder.path(), "", DriveType::kFixed, "", disk}}};
  };
  constexpr int64_t kTaken = 1'700'000'001;
  const auto touch = [&](int64_t time) { platform::setFileTimes(file, platform::Timestamp{time}, std::nullopt); };
  touch(kTaken);
  const FileReference own(BuildReferencePack(file, computer("laptop")));
  const FileReference shared(BuildReferencePack(file, computer("laptop"), NamedDisks::kAll));
  // On the other disk the file has the same time and passes as a copy. A day later (86,400
  // seconds) it does not.
  EXPECT_EQ(ResolveReference(shared, computer("desktop"), false), file) << "a copy";
  touch(kTaken + 86400);
  EXPECT_EQ(ResolveReference(shared, computer("desktop"), false), std::nullopt);
  // On its own disk the new time does no harm. Nor does it matter to the reference that names no
  // disk.
  EXPECT_EQ(ResolveReference(shared, computer("laptop"), false), file) << "replaced since";
  EXPECT_EQ(ResolveReference(own, computer("desktop"), false), file);
  const VolumeTable network{{{"/", "Computer"}, {folder.path(), "export", DriveType::kRemote}}};
  EXPECT_EQ(ResolveReference(shared, network, false), file) << "the same disk, seen from elsewhere";

  // People catalog whole disks, too.
  const FileReference disk(BuildReferencePack(folder.path(), computer("laptop"), NamedDisks::kAll));
  platform::setFileTimes(folder.path(), platform::Timestamp{kTaken}, std::nullopt);
  // The root of another disk would always be there under the same path, so an equal time must not
  // be enough for it.
  EXPECT_EQ(ResolveReference(disk, computer("desktop"), false), std::nullopt);
  EXPECT_EQ(ResolveReference(disk, computer("laptop"), false), folder.path()) << "with new files";
  // The disk is now mounted one folder deeper. Its root has to be found at the new place, not at
  // the stored path, which still exists.
  const VolumeTable elsewhere{{{"/", "Computer"}}, {}, {{folder / "me", "", DriveType::kFixed, "", "laptop"}}};
  EXPECT_EQ(ResolveReference(disk, elsewhere, false), folder / "me");
}

TEST(FileStore, FindsAFileOnItsMediumWhateverPathHasLedThere) {
  const TempFolder folder;
  // The second argument is the folder of the medium that is visible at the mount: "/Trip" stands
  // for a mount that shows just that part.
  const auto disk = [&](const char* root, const char* shown = "/", const char* uuid = "A") {
    return Volume{folder / root, "DISK", DriveType::kRemovable, "", uuid, shown};
  };
  const auto photo = [&](const char* name, int64_t time) {
    platform::setFileTimes(folder.write(name, ""), platform::Timestamp{time}, std::nullopt);
  };
  const auto referenceTo = [&](const char* name, const VolumeTable& volumes) {
    return FileReference(BuildReferencePack(folder / name, volumes));
  };
  // The times tell the files apart: 1000 for the one at the top of the disk, 2000 for the one in
  // Trip. The file in "part" has the time of the latter, as it plays the same file seen through a
  // partial mount.
  photo("disk/1.jpg", 1000);
  photo("disk/Trip/1.jpg", 2000);
  photo("part/1.jpg", 2000);
  std::filesystem::create_symlink("disk/Trip", folder / "link");
  const VolumeTable whole{{{"/", "Computer"}, disk("disk")}};
  const VolumeTable shared{whole.volumes, {{"trip", folder / "disk/Trip"}}};
  const VolumeTable part{{{"/", "Computer"}, disk("part", "/Trip")}};
  const FileReference outer = referenceTo("disk/1.jpg", whole);
  // Through a link, through a shared folder and through the partial mount, these three all mean
  // /Trip/1.jpg on the disk.
  const FileReference inner[] = {referenceTo("link/1.jpg", whole), referenceTo("disk/Trip/1.jpg", shared),
                                 referenceTo("part/1.jpg", part)};
  // As long as the path that was cataloged works, it is returned rather than the one that the link
  // leads to.
  EXPECT_EQ(ResolveReference(inner[0], whole, false), folder / "link/1.jpg");

  // Breaks the stored paths and the link at once, so that just the place on the medium can help.
  std::filesystem::rename(folder / "disk", folder / "moved");
  const VolumeTable moved{{{"/", "Computer"}, disk("moved")}};
  for (const FileReference& reference : inner) {
    EXPECT_EQ(ResolveReference(reference, moved, false), folder / "moved/Trip/1.jpg");
    EXPECT_EQ(ResolveReference(reference, part, false), folder / "part/1.jpg");
  }
  // /1.jpg lies outside the part that is mounted. The file part/1.jpg has the right name but is
  // /Trip/1.jpg.
  EXPECT_EQ(ResolveReference(outer, part, false), std::nullopt);
  // Disk B is mounted over disk A at the same folder, so what is seen there belongs to B.
  const VolumeTable covered{{{"/", "Computer"}, disk("moved"), disk("moved", "/", "B")}};
  photo("moved/1.jpg", 3000);
  // The time has changed from 1000 to 3000. That is accepted on the file's own disk but not on B.
  EXPECT_EQ(ResolveReference(outer, moved, false), folder / "moved/1.jpg");
  EXPECT_EQ(ResolveReference(outer, covered, false), std::nullopt);
}

TEST(FileStore, ANetworkNameLeadsOnlyToItsShare) {
  const TempFolder folder;
  const std::string file = folder.write("a.tif", "");
  const VolumeTable alone{{{"/", "Computer"}}};
  const VolumeTable mounted{{{"/", "Computer"}, {folder.path(), "mount", DriveType::kRemote, "//srv/pics"}}};
  // Built from the network name while the share was not mounted; once it is, the rest of the name
  // leads to the file below the mount.
  EXPECT_EQ(ResolveReference(FileReference(BuildReferencePack("//srv/pics/a.tif", alone)), mounted, false), file);

  Pack reply = Pack::record();
  // The part behind the share is the full path of a file that exists here. It must not be taken
  // for a local path when the share is not mounted.
  reply.putString(reference_key::kNetworkName, CXString("//srv/pics" + file).view());
  EXPECT_EQ(ResolveReference(FileReference(reply), alone, false), std::nullopt);
}

const ProcessStep kReveal("reveal", [](const StepArguments& arguments) {
  ::setenv("PATH", arguments[0].c_str(), 1);
  ::setenv("DBUS_SESSION_BUS_ADDRESS", "none:", 1);
  // The script in place of dbus-send waits for the file "started", which is made two lines below.
  // Had Reveal waited for the program, the test would hang here; the absence of "opened" shows
  // that the work is still going on.
  EXPECT_EQ(assetAt(arguments[1])->Reveal(), S_OK);
  EXPECT_FALSE(platform::exists(arguments[0] + "/opened"));
  std::ofstream(arguments[0] + "/started");
  while (!platform::exists(arguments[0] + "/opened")) std::this_thread::sleep_for(std::chrono::milliseconds(5));
});

TEST(FileStore, RevealsAFileOfAnyNameWithoutWaitingForTheFileManager) {
  const TempFolder folder;
  // Each script changes to its own folder first, so its file names are relative to that. The other
  // tools need full paths, as PATH leads just to the scripts.
  const auto program = [&](const char* name, const std::string& script) {
    platform::setPermissions(folder.write(name, "#!/bin/sh\ncd \"${0%/*}\"\n" + script), S_IRWXU);
  };
  // The sixth argument is the list of addresses. Ending with 1 makes the store fall back to
  // opening the folder.
  program("dbus-send", "until [ -e started ]; do /bin/sleep 0.01; done\necho \"$6\" > heard\nexit 1\n");
  // Writes under another name and then moves the file, so "opened" is complete as soon as it can
  // be seen.
  program("xdg-open", "echo \"$1\" > opening\n/bin/mv opening opened\n");
  EXPECT_TRUE(kReveal.run({folder.path(), folder.write("a,\"b\n\xFF", "")}));
  // The comma would separate two items of the list, so it has to arrive as %2C; the quote, the
  // line break and the byte FF are escaped as well.
  EXPECT_THAT(folder.read("heard"), testing::MatchesRegex("array:string:file:///[^/].*/a%2C%22b%0A%FF\n"));
  EXPECT_EQ(folder.read("opened"), folder.path() + '\n');
}

TEST(FileStore, ShortNamesAreNumberedWhenTheyCollide) {
  // One mapper serves for all the names, as it has to remember those it has given. "Photo+1.jpg"
  // can't have PHOTO_1.JPG a second time and gets PHOTO_2.JPG. A version such as ";1" is dropped,
  // and 13 letters without a dot become 8 and 3, with the last two lost.
  NameMapper mapper(NameForm::kIsoShort);
  for (const auto& [name, mapped] : {std::pair{"Report one.txt", "REPORTON.TXT"},
                                     {"Photo 1.jpg", "PHOTO_1.JPG"},
                                     {"Photo+1.jpg", "PHOTO_2.JPG"},
                                     {"NAME.TXT;1", "NAME.TXT"},
                                     {"abcdefghijklm", "ABCDEFGH.IJK"}}) {
    EXPECT_EQ(mapper.MapName(name, true), CXString(mapped));
  }
}

TEST(FileStore, NamesAndDatesAFileAsAMacintoshDoes) {
  const TempFolder folder;
  const std::string path = folder.write("mac/A/B/c.tif", "");
  CFileSharingInfo sharing(folder.write("info", "[Macintosh]\nVolume Name=Photos\nVolume Path=" + folder / "mac"));
  // "macro" begins like the shared folder "mac" but does not lie in it, so comparing the first
  // letters is not enough.
  EXPECT_FALSE(GetSFMFileInfo(sharing, folder.write("macro/c.tif", "")));
  const auto shared = GetSFMFileInfo(sharing, path);
  ASSERT_TRUE(shared);
  // Relative to the volume, A/B/c.tif becomes the folders "A:B" and the file.
  EXPECT_EQ(shared->volumeName + u'|' + shared->path.folders + u'|' + shared->path.file, u"Photos|A:B|c.tif");
  EXPECT_EQ(shared->volumeDate, 0u);
  // The volume has no date until this file exists; from then on, the creation date of the icon
  // serves as the volume's.
  const std::string icon = folder.write("mac/Icon\r", "");
  EXPECT_EQ(GetSFMFileInfo(sharing, path)->volumeDate, GetMacCreationDate(icon));

  // The file lies at the top of this volume, so there are no folders between its name and the
  // volume's.
  const auto local = GetLocalVolumeInfo({{{"/", "Computer"}, {folder / "mac/A/B", "DISC"}}}, path);
  ASSERT_TRUE(local);
  EXPECT_EQ(local->volumeName + u'|' + local->path.folders + u'|' + local->path.file, u"DISC||c.tif");
  EXPECT_EQ(WindowsPathToMacPath("/a/b/c", "/").folders, u"a:b");
}

TEST(FileStore, AnswersClientsOnlyForPathsInsideTheSharedVolumes) {
  const TempFolder folder;
  // Mixes what such files may have: both kinds of line ends, spaces around the equals sign, a
  // comment and a section name in small letters.
  CFileSharingInfo written(folder.write("info",
                                        "[Macintosh]\r Volume Name = Photos\nVolume Path=/export/mac\n# note\n"
                                        "[windows]\nServer Name = SRV\nEncoding = utf8\n"
                                        "Volume Name = home\nVolume Path = /export/home\n"));
  CFileSharingInfo sharing(folder / "copy");
  // The questions below go to the copy, so they also show that saving and reading the list loses
  // nothing.
  ASSERT_TRUE(sharing.SaveVolumeList(written.GetVolumeList()));
  // The server and the volume are matched without regard to case; the rest of the path is kept as
  // it is.
  EXPECT_EQ(sharing.UNCToUnixPath("\\\\srv\\HOME\\ann\\a.txt"), "/export/home/ann/a.txt");

  // Tells two kinds of refusal apart: "refused" if the request gets no answer at all, "unknown" if
  // it gets an empty one.
  const auto ask = [&](FourCC key, std::u16string_view path) -> CXString {
    Pack request = Pack::record();
    request.putString("mSrv"_fcc, u"any");
    request.putString(key, path);
    const auto sent = newMemoryStream();
    const auto reply = newMemoryStream();
    if (!WritePackToStream(sent, request) || !answerPathRequest(sharing, sent, reply)) return "refused";
    if (streams::size(reply) == 0u) return "unknown";
    const FileReference reference(ReadPackFromStream(reply));
    return reference.localPath.isEmpty() ? reference.networkName : reference.localPath;
  };
  EXPECT_EQ(ask("mLcP"_fcc, u"Photos:2004:a.tif"), "/export/mac/2004/a.tif");
  // On a Macintosh ".." is an ordinary name, but as a folder here it would lead out of the shared
  // volume.
  EXPECT_EQ(ask("mLcP"_fcc, u"Photos:..:secret"), "unknown");
  EXPECT_EQ(ask("uLcP"_fcc, u"/export/home/ann/b.tif"), "//SRV/home/ann/b.tif");
  // The path begins with a shared folder yet ends outside it, at /export/secret.
  EXPECT_EQ(ask("uLcP"_fcc, u"/export/home/../secret"), "refused");
}

}  // namespace
