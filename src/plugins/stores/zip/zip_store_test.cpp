/*
 * Checks the ZIP store from outside: archives are packed with the zip command, sometimes patched
 * byte by byte, and then read through the host's own asset calls. In the ZipStore fixture, files_
 * holds what gets packed and folder_ the archives, so an archive does not pack itself. Expected
 * errors are checked with isPendingError and then dropped with uerIgnoreError, or they would show
 * up in the next check. The last two tests skip the store and try the password check and the ZipIt
 * blocks directly.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <random>
#include <thread>

#include "base/error/error_state.h"
#include "base/values/stream_access.h"
#include "cataloging/assets/environments.h"
#include "cataloging/run/asset_helpers.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/zip_assets.h"
#include "interfaces/errors/error_info.h"
#include "model/record/record_list.h"
#include "model/session/app_env.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/sdk/zip/zip_entry_list.h"
#include "plugins/stores/zip/passwords.h"
#include "plugins/stores/zip/zip_error.h"
#include "plugins/stores/zip/zipit_info.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/filter_rig.h"
#include "tests/support/gui.h"
#include "tests/support/results.h"
#include "tests/support/second_process.h"
#include "tests/support/started_model.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

using namespace std::string_literals;
using testing::ElementsAre;
using testing::UnorderedElementsAre;
using AssetPtr = CInterfacePtr<IAssetAccess>;

// The two failures are kept apart: "(unreadable)" means that there is no asset or its stream does
// not open, "(damaged)" that it opens but cannot be read to the end.
std::string contentOf(IAssetAccess* asset) {
  CInterfacePtr<IDataStream> data;
  if (!asset || FAILED(asset->OpenDataStream(StreamMode::kRead, data.out()))) return "(unreadable)";
  const auto bytes = streams::readAll(data);
  return bytes ? std::string(bytes->begin(), bytes->end()) : "(damaged)";
}

std::string pathOf(IAssetAccess* member) {
  CXString path;
  queryInterface<IZipAssetAccess>(member)->GetMemberPath(&path);
  return path.toUtf8();
}

/// Text that deflates to about half.
std::string text(size_t size, int seed) {
  // Sixteen letters carry four bits in each byte of eight, hence the half. The same seed gives the
  // same text again, so tests can compare contents.
  std::mt19937 random(seed);
  std::string letters(size, ' ');
  for (char& letter : letters) letter = static_cast<char>('a' + random() % 16);
  return letters;
}

class ZipStore : public testing::Test {
 protected:
  void zip(const std::string& archive, const std::string& options, const std::string& paths = ".") const {
    // Changing the folder first keeps the stored paths relative. The paths go to the shell
    // unquoted, so "p1 p2" names two files and "*.zip" is expanded; a name with special characters
    // must bring its own quotes. An archive that exists already is added to, not replaced.
    const std::string command =
        "cd '" + files_.path() + "' && zip -qr " + options + " '" + folder_ / archive + "' " + paths;
    // A failed assertion leaves only this helper, and the test that called it goes on.
    ASSERT_EQ(std::system(command.c_str()), 0);
  }

  AssetPtr file(const std::string& name) const { return cataloging::accessFromString(env_, folder_ / name); }

  // Gives an empty list both when the store offers no parser and when there is nothing to list, so
  // tests that expect a refusal look for an empty list.
  std::vector<AssetPtr> membersOf(IAssetAccess* archive) const {
    std::vector<AssetPtr> members;
    const auto parser = cataloging::parserOf(env_, archive);
    GUID type;
    for (AssetPtr member; parser && parser->Next(member.out(), &type) == S_OK;) members.push_back(member);
    return members;
  }

  std::vector<std::string> pathsIn(const std::string& archive) const {
    std::vector<std::string> paths;
    for (const AssetPtr& member : membersOf(file(archive))) paths.push_back(pathOf(member));
    return paths;
  }

  const StartedModel model_;
  // Built from model_.session, so it has to be declared after model_.
  CAppEnv* const env_ = cataloging::environmentOf(model_.session, {});
  const TempFolder files_;
  const TempFolder folder_;
};

/// Takes a saved reference and the file whose content the asset must have.
const ProcessStep kResolve("resolveMember", [](const StepArguments& arguments) {
  // Runs in a process of its own and needs its own model: nothing that the first process has
  // opened or remembered can help to find the member.
  const StartedModel model;
  CAppEnv* const env = cataloging::environmentOf(model.session, {});
  const std::string saved = readTestFile(arguments[0]);
  EXPECT_EQ(contentOf(cataloging::accessOf(cataloging::loadAsset(env, bytesOf(saved)), 0)), readTestFile(arguments[1]));
});

TEST_F(ZipStore, FindsEachMemberAgainInAnotherProcess) {
  files_.write("a/photo.txt", text(200'000, 1));
  files_.write("b/photo.txt", text(10, 2));
  files_.write("Gr\u00fc\u00dfe.txt", "");
  files_.write(".hidden", "x");
  // Packed before inner.zip itself is moved to files_, so both archives hold the same files, and
  // the originals there serve for comparing members of either.
  zip("inner.zip", "");
  std::filesystem::rename(folder_ / "inner.zip", files_ / "inner.zip");
  zip("outer.zip", "");
  zip("stored.zip", "-0");
  // The 70,000 bytes after the end of the directory are more than the 65,535 that an archive
  // comment can have, so the directory must be found even further from the end of the file.
  folder_.write("long.zip", folder_.read("outer.zip") + text(70'000, 3));

  for (const char* name : {"outer.zip", "stored.zip", "long.zip"}) {
    const auto members = membersOf(file(name));
    // The two photo.txt, the file with umlauts and inner.zip. Folders and .hidden are packed too
    // but not listed.
    ASSERT_EQ(members.size(), 4u) << name;
    for (const AssetPtr& member : members) {
      const std::string original = files_ / pathOf(member);
      EXPECT_EQ(contentOf(member), readTestFile(original)) << pathOf(member);
      // Only inner.zip has members to list, so the references saved here lead through two
      // archives.
      for (const AssetPtr& inner : membersOf(member)) {
        const auto reference = cataloging::saveAsset(cataloging::assetOf(env_, inner));
        ASSERT_TRUE(reference);
        const std::string saved = folder_.write("reference", std::string(reference->begin(), reference->end()));
        EXPECT_TRUE(kResolve.run({saved, files_ / pathOf(inner)})) << name << ' ' << pathOf(inner);
      }
    }
  }
}

// One archive holds the same text twice, first deflated and then stored, so that random access is
// tried on both kinds.
TEST_F(ZipStore, EightThreadsReadOneMemberAndItsNeighbour) {
  const std::string packed = text(3'000'000, 1);
  files_.write("packed", packed);
  zip("a.zip", "");
  files_.write("stored", packed);
  zip("a.zip", "-0", "stored");
  for (const AssetPtr& member : membersOf(file("a.zip"))) {
    // The threads are joined when this vector goes at the end of each round, before the member
    // they use by reference. The seed is captured by value because the loop changes it.
    std::vector<std::jthread> threads;
    for (int seed = 0; seed < 8; ++seed) {
      threads.emplace_back([&, seed] {
        CInterfacePtr<IDataStream> data;
        ASSERT_OK(member->OpenDataStream(StreamMode::kRead, data.out()));
        std::mt19937 random(seed);
        std::vector<uint8_t> found(1000);
        for (int round = 0; round < 50; ++round) {
          // The highest place is 2,998,999, so 1,000 bytes from there still end inside the text.
          const size_t place = random() % (packed.size() - found.size());
          ASSERT_TRUE(streams::readAt(data, place, found));
          ASSERT_TRUE(std::ranges::equal(found, bytesOf(packed.substr(place, found.size()))));
        }
      });
    }
  }
}

TEST_F(ZipStore, MembersOfOneNameAreKeptApart) {
  files_.write("p1", "first");
  files_.write("p2", "second");
  zip("a.zip", "-0", "p1 p2");
  std::string bytes = folder_.read("a.zip");
  // The zip command does not pack two files under one name, so the second is renamed in the
  // finished archive, in its local header as well as in the directory. Each hit is overwritten,
  // which ends the search. With -0 the contents are stored as they are, and neither contains "p2".
  for (size_t place; (place = bytes.find("p2")) != bytes.npos;) bytes[place + 1] = '1';
  folder_.write("a.zip", bytes);
  std::vector<std::string> found;
  for (const AssetPtr& member : membersOf(file("a.zip"))) {
    const auto reference = cataloging::saveAsset(cataloging::assetOf(env_, member));
    ASSERT_TRUE(reference);
    // Path and name are equal for both, so the saved reference must hold something more to lead
    // back to the right one.
    const auto again = cataloging::accessOf(cataloging::loadAsset(env_, *reference), 0);
    bool same = false;
    EXPECT_OK(again->IsSameAsset(member, &same));
    EXPECT_TRUE(same);
    found.push_back(contentOf(again));
  }
  EXPECT_THAT(found, ElementsAre("first", "second"));
}

TEST_F(ZipStore, DamageFailsOnlyItsOwnMember) {
  const std::string packed = text(100'000, 1);
  for (const char* name : {"1", "2"}) files_.write(name, packed);
  for (const char* options : {"", "-0"}) {
    zip("a.zip", options, "1 2");
    std::string bytes = folder_.read("a.zip");
    // Two members of equal size fill nearly the whole archive, so a quarter of the way in lies
    // about the middle of the first one's data, packed or stored.
    bytes[bytes.size() / 4] ^= 1;
    folder_.write("a.zip", bytes);
    const auto members = membersOf(file("a.zip"));
    ASSERT_EQ(members.size(), 2u);
    {
      // The first reading happens while errors are silenced, as when a filter tries the file. The
      // damage must not count as told by that: the same reading below has to report it.
      const ErrorSilencer unseen;
      EXPECT_EQ(contentOf(members[0]), "(damaged)") << options;
    }
    EXPECT_EQ(contentOf(members[0]), "(damaged)") << options;
    EXPECT_TRUE(isPendingError(ZipError::kDamaged)) << options;
    uerIgnoreError();
    // The member is no archive, so the list is empty in any case. What counts is that asking for a
    // parser brings up the damage found earlier.
    EXPECT_TRUE(membersOf(members[0]).empty());
    EXPECT_TRUE(isPendingError(ZipError::kDamaged)) << "a cataloging run asks no more than this";
    uerIgnoreError();
    EXPECT_EQ(contentOf(members[1]), packed) << options;
    // Otherwise the next round would update this archive instead of packing a new one.
    std::filesystem::remove(folder_ / "a.zip");
  }
}

/// Nobody is asked for the password of a member that we could not decrypt with it.
TEST_F(ZipStore, MembersOfOtherEncryptionsAreListedAndFail) {
  // Offsets of the packing method and the unpacked size within an entry of the directory.
  constexpr size_t kMethod = 10;
  constexpr size_t kSize = 24;
  files_.write("a", "text");
  zip("a.zip", "-P pw");
  std::string bytes = folder_.read("a.zip");
  // This signature starts an entry of the central directory. Only that entry is patched, and the
  // local header stays as it was packed.
  const size_t entry = bytes.find("PK\1\2");
  bytes[entry + kMethod] = 99;
  // Little-endian 0x90000000, or 2,415,919,104, which is too large for a signed 32-bit field. The
  // s suffix matters: as a plain C string the literal would end at its first zero byte.
  bytes.replace(entry + kSize, 4, "\0\0\0\x90"s);
  folder_.write("a.zip", bytes);
  const auto members = membersOf(file("a.zip"));
  ASSERT_EQ(members.size(), 1u);
  EXPECT_EQ(contentOf(members[0]), "(unreadable)");
  EXPECT_TRUE(isPendingError(ZipError::kUnsupported));
  uerIgnoreError();

  const auto record = makeObject<NotingRecord>();
  CInterfacePtr<IPlugInModule> store;
  ASSERT_OK(env_->assetStoreMgr->GetModule(CLSID_ZipArchiveStore, store.out()));
  EXPECT_OK(store.as<IAssetStore>()->GetAssetInformation(members[0], record));
  // The size is still described, though the content cannot be read, and is held at the largest
  // number that the field can take.
  EXPECT_EQ(record->numbers[record_field_uid::kDataSize], INT32_MAX);
}

TEST_F(ZipStore, SaysOnceOfEachArchiveThatItsPackingIsNotKnown) {
  for (const char* name : {"1", "2"}) files_.write(name, text(10'000, 1));
  // Both members use a packing that the store cannot read, and still only one message is expected
  // for the archive.
  zip("a.zip", "-Z bzip2", "1 2");
  zip("c.zip", "", "1");
  // Of the same name, in another place.
  std::filesystem::copy(folder_ / "a.zip", files_ / "a.zip");
  // Names a.zip alone, so b.zip has one member, which is itself an archive with the two unreadable
  // ones.
  zip("b.zip", "", "a.zip");
  CInterfacePtr<IPlugInModule> store;
  ASSERT_OK(env_->assetStoreMgr->GetModule(CLSID_ZipArchiveStore, store.out()));
  const auto describe = [&](IAssetAccess* member) {
    EXPECT_OK(store.as<IAssetStore>()->GetAssetInformation(member, makeObject<NotingRecord>()));
  };
  // Gathers the messages, so that they can be counted without any of them staying pending.
  const ErrorCollector collector;
  for (const char* name : {"a.zip", "b.zip", "c.zip"}) {
    for (const auto& member : membersOf(file(name))) {
      describe(member);
      std::ranges::for_each(membersOf(member), describe);
    }
  }
  EXPECT_EQ(pendingErrorCode(), 0) << "which would count as a failure";
  CInterfacePtr<IOrvidErrorList> errors;
  CInterfacePtr<IOrvidErrorInfo> error;
  ASSERT_TRUE(uerGetCollectedErrors(errors.out()));
  std::vector<std::string> archives;
  // Ends at the first index for which there is no error.
  for (int32_t index = 0; SUCCEEDED(errors->getError(index, nullptr, error.out())); ++index) {
    CXString archive;
    EXPECT_OK(error->getMessageParameter(&archive));
    archives.push_back(archive.toUtf8());
  }
  // The inner archive is named by its way through b.zip, which tells it from the a.zip beside it.
  // Nothing is said of c.zip, whose packing is known.
  EXPECT_THAT(archives, ElementsAre(folder_ / "a.zip", folder_ / "b.zip/a.zip"));
  errors->clear();
}

TEST_F(ZipStore, AFileWithoutReadableDirectoryIsReported) {
  files_.write("a", "text");
  zip("a.zip", "");
  // The first 40 bytes still begin like an archive, but the directory at the end is gone.
  folder_.write("cut.zip", folder_.read("a.zip").substr(0, 40));
  // Asked twice, since a file that could not be read once must be reported again the next time.
  for (int time = 0; time < 2; ++time) {
    EXPECT_TRUE(membersOf(file("cut.zip")).empty());
    EXPECT_TRUE(isPendingError(ZipError::kUnreadable));
    uerIgnoreError();
  }
  zip("large.zip", "-fz");  // As for files beyond 4 GB.
  for (int time = 0; time < 2; ++time) {
    EXPECT_TRUE(membersOf(file("large.zip")).empty());
    EXPECT_TRUE(isPendingError(ZipError::kNeedsZip64));
    uerIgnoreError();
  }
  // A small archive may have one large member.
  std::string bytes = folder_.read("a.zip");
  // Fills the unpacked size with 0xFFFFFFFF, the mark that the real size stands in a Zip64 field.
  // The directory remains readable, so the member is listed and only opening it fails.
  bytes.replace(bytes.find("PK\1\2") + 24, 4, 4, '\xFF');
  folder_.write("b.zip", bytes);
  EXPECT_EQ(contentOf(membersOf(file("b.zip")).at(0)), "(unreadable)");
  EXPECT_TRUE(isPendingError(ZipError::kNeedsZip64));
  uerIgnoreError();
  // Too short to be an archive, so it is passed over without an error.
  folder_.write("other", "PK");
  EXPECT_TRUE(membersOf(file("other")).empty());
  EXPECT_EQ(pendingErrorCode(), 0);
}

TEST_F(ZipStore, DocumentsAreNotTakenApart) {
  // Each name with a 0 is enough to keep an archive from being listed, even beside an ordinary
  // file. The x shows that two files are listed otherwise.
  const std::pair<const char*, size_t> cases[] = {{"[Content_Types].xml", 0},
                                                  {"META-INF/manifest.xml", 0},
                                                  {"META-INF/container.xml", 0},
                                                  {"buildVersionHistory.plist", 0},
                                                  {"Metadata/BuildVersionHistory.plist", 0},
                                                  {"Document.archive", 0},
                                                  {"mimetype", 0},
                                                  {"META-INF/MANIFEST.MF", 0},
                                                  {"x", 2}};
  files_.write("text", "text");
  for (const auto& [name, count] : cases) {
    files_.write(name, "text");
    // Earlier files remain in files_, so the two wanted ones are named. The quotes keep the shell
    // from reading the brackets as a pattern.
    zip("a.zip", "", "'" + std::string(name) + "' text");
    EXPECT_EQ(pathsIn("a.zip").size(), count) << name;
    std::filesystem::remove(folder_ / "a.zip");
  }
  // Leaving documents alone is no failure and must be silent.
  EXPECT_EQ(pendingErrorCode(), 0);
}

/// A chain of archives, each the only member of the next.
TEST_F(ZipStore, ArchivesInArchivesHaveAnEnd) {
  // Plain text despite its name, so the chain ends here even without a limit.
  files_.write("0.zip", "text");
  for (int depth = 0; depth < 12; ++depth) {
    zip(std::to_string(depth + 1) + ".zip", "", std::to_string(depth) + ".zip");
    files_.write(std::to_string(depth + 1) + ".zip", folder_.read(std::to_string(depth + 1) + ".zip"));
  }
  int depth = 0;
  // Counts the archives that list a member. Without a limit it would reach 12, from 12.zip down to
  // 1.zip; with it, 12.zip to 5.zip are listed and 4.zip is not.
  for (auto members = membersOf(file("12.zip")); !members.empty(); members = membersOf(members[0])) ++depth;
  EXPECT_EQ(depth, 8);
}

TEST_F(ZipStore, ArchivesInArchivesShareALimit) {
  for (int number = 0; number < 1000; ++number) files_.write("many/" + std::to_string(number), "");
  zip("many.zip", "", "many");
  // 102 copies of 1,000 files make 102,000 members, just over the limit, so the last of them must
  // be refused.
  for (int number = 0; number < 102; ++number) {
    std::filesystem::copy(folder_ / "many.zip", files_ / (std::to_string(number) + ".zip"));
  }
  // The shell expands the pattern in the top folder only, so the loose files in many/ stay out.
  zip("all.zip", "", "*.zip");
  // The second round must find as many again: what the first one used up does not count against a
  // newly opened archive.
  for (int time = 0; time < 2; ++time) {
    size_t count = 0;
    for (const auto& member : membersOf(file("all.zip"))) count += membersOf(member).size();
    EXPECT_GE(count, 99'000u);
    EXPECT_LE(count, 100'000u);
    EXPECT_TRUE(isPendingError(ZipError::kTooManyInside));
    uerIgnoreError();
  }
}

TEST_F(ZipStore, NamesFromWindowsAreReadAndFound) {
  files_.write("Mxllers Sy.jpg", "text");
  zip("a.zip", "");
  std::string bytes = folder_.read("a.zip");
  for (size_t place = 0; (place = bytes.find("Mxllers Sy", place)) != bytes.npos;) {
    // The letters x and y hold the places of two bytes from an old code page, as a file name in
    // UTF-8 could not contain them alone. The name is changed in the local header and in the
    // directory alike.
    bytes[place + 1] = '\x81';
    bytes[place + 9] = '\x9B';
  }
  folder_.write("a.zip", bytes);
  const auto member = membersOf(file("a.zip")).at(0);
  CXString name;
  CInterfacePtr<IAssetAccess> folder;
  CInterfacePtr<IAssetAccess> found;
  EXPECT_OK(member->GetName(&name));
  EXPECT_EQ(name, CXString(u"M\u00FCllers S\u00F8.jpg"));
  ASSERT_OK(member->GetContainer(folder.out()));
  // The way back: the decoded name must be encoded to the same bytes, or the folder would not find
  // its member.
  ASSERT_OK(folder->CreateChild(kFileAssetType, name, 0, found.out()));
  EXPECT_EQ(contentOf(found), "text");
  // Catalogs know it by a number that was made from the name as it was read before.
  const auto record = makeObject<NotingRecord>();
  CInterfacePtr<IPlugInModule> store;
  ASSERT_OK(env_->assetStoreMgr->GetModule(CLSID_ZipArchiveStore, store.out()));
  EXPECT_OK(store.as<IAssetStore>()->GetAssetInformation(member, record));
  // The same two bytes in the older reading, where the first has no character and the second is an
  // angle quote. The number must come from this form, not from the name shown above.
  EXPECT_EQ(record->numbers[record_field_uid::kAssetID], AssetStoreHashName(u"M\uFFFDllers S\u203A.jpg"));
}

TEST_F(ZipStore, FoldersLeadUpToTheRoot) {
  files_.write("a/b/c.txt", "text");
  zip("a.zip", "");
  const auto member = membersOf(file("a.zip"))[0];
  AssetPtr b, a, root, none;
  CXString name;
  ASSERT_OK(member->GetContainer(b.out()));
  ASSERT_OK(b->GetContainer(a.out()));
  ASSERT_OK(a->GetContainer(root.out()));
  // S_FALSE rather than an error: the root has no folder above it, and callers climbing up can
  // stop there.
  EXPECT_EQ(root->GetContainer(none.out()), S_FALSE);
  ASSERT_OK(b->GetName(&name));
  EXPECT_EQ(name, u"b");
  AssetPtr again;
  bool same = false;
  // Going down by name must lead to the asset that the listing gave.
  ASSERT_OK(b->CreateChild(kFileAssetType, u"c.txt", 0, again.out()));
  EXPECT_OK(again->IsSameAsset(member, &same));
  EXPECT_TRUE(same);
  EXPECT_OK(a->IsSameAsset(b, &same));
  EXPECT_FALSE(same);
}

TEST_F(ZipStore, PackagesGiveTheirPartsToOtherStores) {
  // Each part contains its own path, so its content tells which one was handed out.
  for (const char* name : {"content.xml", "meta.xml", "META-INF/manifest.xml"}) files_.write(name, name);
  zip("a.odt", "");
  CInterfacePtr<IPlugInModule> module;
  ASSERT_OK(env_->assetStoreMgr->GetModule(CLSID_ZipArchiveStore, module.out()));
  const auto packages = module.as<IODFAssetStore>();
  AssetPtr part;
  ASSERT_OK(packages->GetManifestMember(file("a.odt"), part.out()));
  EXPECT_EQ(contentOf(part), "META-INF/manifest.xml");
  // The package has no styles.xml, and a missing part is a plain failure.
  EXPECT_EQ(packages->GetStylesMember(file("a.odt"), part.out()), E_FAIL);
  CInterfacePtr<IAssetParser> parser;
  EXPECT_OK(packages->GetPackageParser(file("a.odt"), parser.out()));
}

class ZipRecords : public CatalogingTest {};

/// Nobody is there to be asked for it.
TEST_F(ZipRecords, KeepTheirPicturesWhenTheArchiveGetsAPassword) {
  const auto picture = makePicture("-size 90x70 xc:red", "jpg");
  files_.write("a.jpg", std::string(picture.begin(), picture.end()));
  runTool({"zip", "-qj", files_ / "a.zip", files_ / "a.jpg"});
  const auto found = run("a.zip");
  ASSERT_EQ(found.size(), 2u);
  // Stands for the picture in the record: it is compared again after the update.
  const CXString before = text(record(found[1].recordID), record_field_uid::kThumbnailMean);
  // Without this, zip would add to the old archive rather than write a new one with only the
  // encrypted member.
  std::filesystem::remove(files_ / "a.zip");
  runTool({"zip", "-qj", "-P", "secret", files_ / "a.zip", files_ / "a.jpg"});

  CCataloger cataloger(env_, catalog(), categories());
  CRecordList orphans;
  // Updates the archive's record. The picture can no longer be read without the password, and that
  // must not wipe what the record of the member has.
  ASSERT_TRUE(cataloger.StartUpdatingAssetTags(1, true, false) &&
              cataloger.CatalogAsset(model_.session, record(found[0].recordID), access("a.zip"), nullptr, true,
                                     &orphans, CCataloger::kNoCategory));
  EXPECT_EQ(text(record(found[1].recordID), record_field_uid::kThumbnailMean), before);
}

TEST(ZipCipher, KnowsThePasswordOfAMember) {
  const TempFolder folder;
  folder.write("a", "some text");
  ASSERT_EQ(std::system(("cd '" + folder.path() + "' && zip -qP 's\u00e4cret' a.zip a").c_str()), 0);
  const auto archive = newStreamSource(openFileStream(folder / "a.zip"));
  const auto members = CZipEntryList::read(*archive);
  ASSERT_TRUE(members && members->size() == 1);
  const tZipEntry& entry = (*members)[0];
  std::vector<uint8_t> packed(entry.compressedSize);
  std::vector<uint8_t> header(zip::kLocalSize);
  ASSERT_TRUE(archive->readAt(0, header));
  // The data follows the fixed header, the name and the extra field, whose lengths are at 26 and
  // 28. The low bytes of these two-byte numbers are enough here, as both lengths are far below
  // 256.
  const uint64_t start = zip::kLocalSize + header[26] + header[28];
  EncryptionHeader lock;
  ASSERT_TRUE(archive->readAt(start, lock));
  EXPECT_TRUE(unlock(entry, lock, tDecryptionKey("s\u00e4cret")));
  int accepted = 0;
  // The check is so short that some wrong passwords pass by chance. At one in 256 that makes about
  // 4 of 1,000, and the bound of 50 leaves ample room. So an accepted password is likely, but not
  // proven, to be right.
  for (int number = 0; number < 1000; ++number) {
    accepted += unlock(entry, lock, tDecryptionKey(std::to_string(number))).has_value();
  }
  EXPECT_LT(accepted, 50);
}

TEST(ZipItInfo, IsReadOnlyFromWholeBlocks) {
  const std::string data = "ZPITJPEG8BIM\x04\x01";
  // Writes an id, the length of the content and the content itself, the form of a block in an
  // extra field.
  const auto block = [&](uint16_t id, const std::string& content) {
    ByteWriter writer;
    return writer.u16(id).u16(static_cast<uint16_t>(content.size())).text(content).take();
  };
  EXPECT_EQ(zip::readZipItInfo(block(0x2705, data))->creator, u"8BIM");
  // The last two bytes of the data, 04 and 01, with the high byte first.
  EXPECT_EQ(zip::readZipItFlags(block(0x2705, data)), 0x0401);
  // Twelve bytes end after the creator, so there are no flags to read.
  EXPECT_FALSE(zip::readZipItFlags(block(0x2705, data.substr(0, 12))));
  // This kind has a name, preceded by its length, before type and creator. The literal is split
  // because "\x03abc" would be read as one long hexadecimal escape.
  EXPECT_EQ(zip::readZipItInfo(block(0x2605,
                                     "ZPIT\x03"
                                     "abcJPEG8BIM"))
                ->type,
            u"JPEG");
  // A name of 255 bytes would reach far beyond the block, so nothing may be read.
  EXPECT_FALSE(zip::readZipItInfo(block(0x2605,
                                        "ZPIT\xFF"
                                        "abcJPEG8BIM")));
  // The content is right, but the id belongs to neither of the two kinds.
  EXPECT_FALSE(zip::readZipItInfo(block(0x5455, data)));
  auto cut = block(0x2705, data);
  // Leaves the four bytes of id and length and one of content, while the length still promises 14.
  cut.resize(5);
  EXPECT_FALSE(zip::readZipItInfo(cut));
}

}  // namespace
