// Pictures on a server whose disk the client's computer does not reach. Whatever the user does to them, and wherever
// the line breaks, the server's files and records stay whole, and he is told the truth.
#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>

#include "base/error/error_state.h"
#include "base/pack/pack.h"
#include "cataloging/assets/asset.h"
#include "cataloging/assets/asset_reference.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/filter_mgr.h"
#include "interfaces/pixmap/pixmap.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/record.h"
#include "model/session/app_env.h"
#include "operations/selection/jpeg_orientation.h"
#include "operations/selection/selection_helper.h"
#include "tests/served/breaking_line.h"
#include "tests/served/served_collection.h"
#include "tests/support/file_dialog_input.h"
#include "tests/support/gui.h"
#include "tests/support/program_with_user.h"
#include "tests/support/second_process.h"
#include "tests/support/started_model.h"
#include "tests/support/test_resources.h"

namespace {

using testing::AnyOf;
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsSupersetOf;
using testing::UnorderedElementsAre;

// A limit that no test reaches, so the line never breaks and its byte count can be measured.
constexpr int64_t kSoundLine = INT64_MAX;
constexpr char kPhoto[] = "photo.jpg";

/// As a category of the tree is dragged to another program.
bool copyWholeCatalog(CMultiCatalogCollection* collection, const osFileSpec& folder) {
  // Each call needs what the one before it filled in: the first gives the catalog and its
  // categories, the second finds the environment for that catalog, and the copying uses all three.
  // The chain ends at the first failure.
  CAppEnv* env = nullptr;
  CInterfacePtr<IAssetTagSuperCollection> records;
  CInterfacePtr<ICatalog> catalog;
  CInterfacePtr<ICategories> categories;
  collection->getAssetTagSuperCollection(records.out());
  return SUCCEEDED(records->getIndCatalog(0, catalog.out(), nullptr, nullptr, categories.out())) &&
         collection->peekPictaraSession()->getDefaultAppEnvByICatalog(catalog, &env) &&
         CopyCategoryAssetsToFolder(env, catalog, categories, kTopLevelCategory, folder);
}

/// The pixels that a slide show would have.
bool drawPictures(CSelectionHelper& helper, const std::string& folder) {
  return helper.MakeSlidesOfSelectedAssets([&](const SelectedRecord& record) {
    CInterfacePtr<IPixmap> picture;
    uint32_t depth = 0;
    uint32_t width = 0;
    uint32_t height = 0;
    // The asset is tested first, because a record may come without one and the filter manager is
    // then not asked.
    if (!record.asset ||
        FAILED(record.env->filterMgr->GetAssetObject(record.asset, IPixmap::kIID, 0, 0, picture.outVoid(), nullptr))) {
      return false;
    }
    picture->getDimensions(&depth, &width, &height);
    std::string pixels(packedRowBytes(depth, width) * height, '\0');
    // The file is written after all pixels have come. A line that breaks on the way leaves no half
    // picture, which the test would take for a wrong one.
    if (FAILED(picture->getPixels(0, 0, width, height, pixels.size(), pixels.data()))) return false;
    writeTestFile(folder + "/pixels", pixels);
    return true;
  });
}

/// Leaves what the mail program gets in the folder.
bool mailPictures(CSelectionHelper& helper, const std::string& folder) {
  // A script named xdg-email stands in for the mail program. It writes its arguments to "mail.new"
  // and then renames that file, so as soon as "mail" exists it is complete.
  const TempFolder programs;
  const std::string mail = folder + "/mail";
  const std::string script = "#!/bin/sh\necho \"$@\" > '" + mail + ".new' && mv '" + mail + ".new' '" + mail + "'\n";
  std::filesystem::permissions(programs.write("xdg-email", script), std::filesystem::perms::owner_all);
  // The script's folder comes first in PATH, ahead of an installed xdg-email. The change holds for
  // this process, which is started for one command.
  setenv("PATH", (programs.path() + ':' + std::getenv("PATH")).c_str(), 1);
  TestProgram program;
  // Nobody sits at this program, so a dialog would wait forever. The timer looks for one every 20
  // milliseconds and confirms it.
  gui::Timer user([] {
    if (CUI_Dialog* const dialog = frontDialog()) dialog->EndDialog(kDialogOK);
  });
  user.start(std::chrono::milliseconds(20));
  const bool worked = helper.MailSelectedAssets(false);
  const auto isSent = [&] { return std::filesystem::exists(mail); };
  // The script runs in a process of its own, so its file may appear after the call has returned.
  // If a record failed, the mail may never be sent, and there is no waiting for it.
  return worked && (helper.countFailedRecords() > 0 || program.runUntil(isSent));
}

/// As a Java program that takes no copies from the server does.
bool deleteOwnFile(CMultiCatalogCollection* collection) {
  CRefPtr<CRecord> record;
  CRefPtr<CAssetReference> reference;
  CRefPtr<CAsset> asset;
  // The steps run from the record through its reference to the asset, and the first that fails
  // makes the result false. False as the first argument of getAsset is what sets this path apart
  // from the commands that go through the selection helper.
  return collection->getRecord(0, record.out()) && record->getAssetReference(reference.out()) &&
         reference->getAsset(false, nullptr, asset.out()) && asset->deleteAsset();
}

// Turns the command's word into a call of the helper. A word that matches none of the comparisons
// ends at the last line and opens the pictures, which is how "open" gets there.
bool runCommand(const std::string& command, CSelectionHelper& helper) {
  if (command == "turn") return helper.TransformSelectedOriginalJPEGs(JpegTransform::kRotate90);
  if (command == "update") return helper.UpdateSelectedAssetTags(nullptr, true, false);
  // The bare word runs without a user who could be asked. The form with a path below has one, who
  // confirms the dialog and names the file.
  if (command == "locate") return helper.UpdateSelectedAssetReferences();
  if (command.starts_with("locate ")) {
    const ProgramWithUser program;
    const WhenDialogShows user([](CUI_Dialog& mayJoin) { mayJoin.EndDialog(kDialogOK); });
    // The path is what follows the first blank, so it may contain blanks itself: "locate /a/my
    // photo.jpg" answers with "/a/my photo.jpg".
    answerFileDialog(command.substr(command.find(' ') + 1));
    return helper.UpdateSelectedAssetReferences();
  }
  if (command == "delete") return helper.DeleteSelectedAssetTagsAndAssets();
  if (command == "copy") return helper.CopySelectedAssets(false, nullptr);
  // This program ends at once and does nothing with its arguments, so printing and opening need no
  // real application.
  const osFileSpec program("/bin/true");
  if (command == "print") return helper.PrintSelectedAssetsWithApp(&program);
  return helper.OpenSelectedAssetsWithApp(&program);
}

/// Carries out a command on all records of the server's first catalog, and prints what the user is told. With several
/// addresses, which have blanks between them, he tries again until it is done.
const ProcessStep kClient("client", [](const StepArguments& arguments) {
  struct Connection : ServedCollection {
    using ServedCollection::connect;
  };
  const StartedModel model;
  const ErrorKeeper keep;
  std::istringstream addresses(arguments[0]);
  bool isDone = false;
  // One line is printed for each address tried, so a test can read the first attempt at the front
  // of the output and the last one at its end. Once a try is done, the remaining addresses are
  // left alone.
  for (std::string address; !isDone && addresses >> address;) {
    CRefPtr<CServer> server;
    CRefPtr<CMultiCatalogCollection> collection;
    std::vector<tRecordRec> records;
    // Connecting and listing the records count as one attempt. If the line breaks in either, the
    // client prints "no catalog", drops the pending error so that it is not told for the next
    // address, and goes on.
    try {
      collection = Connection::connect(address, &server);
      // A helper without a target folder makes the list, and the one that carries out the command
      // takes it over below. A break while listing is thus kept apart from a break during the
      // command.
      records = CSelectionHelper(collection, nullptr, false, nullptr).CreateWorkingList(true).value();
    } catch (const std::exception&) {
      std::printf("no catalog\n");
      uerIgnoreError();
      continue;
    }
    CInterfacePtr<IAssetAccess> folder;
    CAppEnv* env = nullptr;
    ASSERT_TRUE(model.session->getDefaultAppEnvByCatalogName({}, &env));
    ASSERT_OK(env->assetStoreMgr->CreateFileAssetAccess(arguments[2], folder.out()));
    CSelectionHelper helper(collection, nullptr, false, folder);
    helper.SetExternalWorkingList(records);
    // Deleting the own file and exporting set this from their results. For the other commands it
    // stays true, and the helper's count of failed records decides whether they are done.
    bool worked = true;
    if (arguments[1] == "copy all") {
      copyWholeCatalog(collection, CXString(arguments[2]));
    } else if (arguments[1] == "delete own file") {
      worked = deleteOwnFile(collection);
    } else if (arguments[1] == "draw") {
      drawPictures(helper, arguments[2]);
    } else if (arguments[1] == "mail") {
      mailPictures(helper, arguments[2]);
    } else if (arguments[1] == "export") {
      worked = helper.ExportSelectedAssetTags(env, arguments[2] + "/records.kre", false, false, true);
    } else {
      runCommand(arguments[1], helper);
    }
    // The text of the pending error is taken when something failed, since that is what the user
    // would be told. The tests compare it.
    isDone = worked && helper.countFailedRecords() == 0;
    std::printf("%s\n", isDone ? "done" : takePendingErrorText().toUtf8().c_str());
    uerIgnoreError();
  }
});

class DistantPictures : public ServerFixture {
 protected:
  DistantPictures() {
    // The fixed seed makes the same picture in each run. It is wider than high, so a turn shows in
    // the record's width and height.
    const auto jpeg = makePicture("-seed 7 -size 640x480 plasma:", "jpg");
    folder_.write(shared_ + '/' + kPhoto, std::string(jpeg.begin(), jpeg.end()));
    makeCatalog("Trip", shared_);
    // The catalog has to exist before the server starts, so this comes last.
    start();
  }
  ~DistantPictures() override {
    // Some tests stop the server themselves and reset the pointer, and it must not be stopped a
    // second time.
    if (server_) stop();
  }

  /// On a computer that has only `own` in place of the server's folder.
  Words client(const std::string& command, const CXString& address, const std::string& own = "nothing") const {
    return runWith(own, clientStep(command, address));
  }
  Words clientStep(const std::string& command, const CXString& address) const {
    // The folder is made here, outside the client, because the client opens it as its target
    // without creating it.
    std::filesystem::create_directories(folder_ / "copies");
    // The client is this same test executable, found through /proc/self/exe and started again with
    // the step's name. Its arguments are in the order in which kClient reads them: addresses,
    // command, folder.
    return {std::filesystem::read_symlink("/proc/self/exe"),
            "--step",
            "client",
            address.toUtf8(),
            command,
            folder_ / "copies"};
  }
  Words runWith(const std::string& own, const Words& command) const {
    std::filesystem::create_directories(folder_ / own);
    // unshare gives the command a mount namespace of its own, in which it counts as root. There
    // `own` is mounted over the server's folder. The server runs outside and still sees the real
    // files, so one path leads to different contents on the two sides. The folders go in as $1 and
    // $2, are shifted away, and the rest is executed.
    Words words{"/usr/bin/unshare",
                "-rm",
                "sh",
                "-c",
                "mount --bind \"$1\" \"$2\" && shift 2 && exec \"$@\"",
                "sh",
                folder_ / own,
                folder_ / shared_};
    words.insert(words.end(), command.begin(), command.end());
    Program program(words);
    Words lines = program.lines();
    // A nonzero exit code becomes one more line at the end, so that tests can compare it along
    // with the output.
    if (program.waitForEnd() != 0) lines.push_back("failed");
    return lines;
  }
  // Some systems do not let ordinary users create such namespaces. The tests ask this first and
  // are skipped there.
  bool canMount() const {
    Program program({"/usr/bin/unshare", "-rm", "true"});
    return program.waitForEnd() == 0;
  }

  /// Does the same over a line that is sound, and then over ones that break.
  void breakAtEachTenth(const std::function<void(const CXString& port)>& whole,
                        const std::function<void(const CXString& port, int part)>& broken, int first = 1) const {
    // If the sound run takes 10000 bytes, the broken ones end after 1000, 2000 and so on up to
    // 9000. With `first` at 5 they begin at 5000. The server's state carries over from one run to
    // the next, so the callbacks must cope with what earlier ones left.
    constexpr int kParts = 10;
    const CXString port = configureFreePort();
    int64_t bytes = 0;
    {
      // The block ends the sound line before the loop opens others on the same port.
      BreakingLine line(portOf(port), this->port(), kSoundLine);
      whole(port);
      bytes = line.bytes();
    }
    for (int part = first; part < kParts; ++part) {
      const BreakingLine line(portOf(port), this->port(), bytes * part / kParts);
      broken(port, part);
    }
  }

  std::string photo() const { return folder_.read(shared_ + '/' + kPhoto); }
  // The expected picture is computed here from the bytes, without client or server, and compared
  // byte for byte.
  static std::string turned(const std::string& jpeg) {
    const auto bytes =
        transformShownPicture({reinterpret_cast<const uint8_t*>(jpeg.data()), jpeg.size()}, JpegTransform::kRotate90);
    return {bytes.value().begin(), bytes.value().end()};
  }
  // Adds the server's folder once more, from outside the namespace where the real files are. The
  // tests take a single line with "I" and the photo's name as the sign that record and file agree.
  Words update() const { return run({"add", served("Trip"), folder_ / shared_}); }

  const std::string shared_ = "photos";
};

TEST_F(DistantPictures, AreTurnedOnceAndKeepTheirRecords) {
  if (!canMount()) GTEST_SKIP() << "may not mount";
  const std::string former = photo();
  EXPECT_THAT(client("turn", address_), ElementsAre("done"));
  EXPECT_TRUE(photo() == turned(former));
  // The photo was 640 by 480, so one turn makes it 480 by 640.
  EXPECT_THAT(run({"fields", served("Trip"), kPhoto}),
              IsSupersetOf({"Horizontal Pixels\t480", "Vertical Pixels\t640"}));
  EXPECT_EQ(update(), Words{std::string("I\t") + kPhoto}) << "the record knows the file's new state";

  // As after a line that broke before the record was saved, and a restart of the program.
  const std::string further = turned(photo());
  // The file is now turned twice while the record still says 480 by 640. The client must notice
  // that the file is ahead, leave it as it is and only bring the record to 640 by 480. Another
  // turn would change the bytes and fail the comparison below.
  folder_.write(shared_ + '/' + kPhoto, further);
  EXPECT_THAT(client("turn", address_), ElementsAre("done"));
  EXPECT_TRUE(photo() == further);
  EXPECT_THAT(run({"fields", served("Trip"), kPhoto}),
              IsSupersetOf({"Horizontal Pixels\t640", "Vertical Pixels\t480"}));
}

TEST_F(DistantPictures, StayWithTheirRecordsAndTheReasonIsTold) {
  if (!canMount()) GTEST_SKIP() << "may not mount";
  const std::string former = photo();
  // The client's folder is empty, so each of these commands misses the photo at its path. None may
  // conclude that it is gone.
  for (const char* command : {"delete", "locate", "update", "open"}) {
    EXPECT_THAT(client(command, address_), Contains(HasSubstr("on the server"))) << command;
  }
  EXPECT_TRUE(photo() == former);
  EXPECT_EQ(update(), Words{std::string("I\t") + kPhoto});

  // Now the server does not have the file either, and the same deletion has to remove the record.
  std::filesystem::remove(folder_ / shared_ + '/' + kPhoto);
  EXPECT_THAT(client("delete", address_), ElementsAre("done")) << "nobody has it any more";
  EXPECT_TRUE(run({"list", served("Trip")}).empty());
}

TEST_F(DistantPictures, AreLedToAnotherFileForAllWhenTheirDiskIsAway) {
  if (!canMount()) GTEST_SKIP() << "may not mount";
  const auto other = makePicture("-seed 9 -size 64x48 plasma:", "jpg");
  folder_.write("other.jpg", std::string(other.begin(), other.end()));
  const std::string place = folder_ / shared_ + "/other.jpg";
  // On a computer with a disk of its own, which has the picture.
  const auto withDisk = [&](const std::string& disk, const std::string& folder, const Words& command,
                            const std::string& shownAs = "tmpfs /dev/card") {
    // The shell mounts an empty disk in memory at $1 and copies other.jpg into $2 with its times.
    // It then writes a list of mounts in which that disk appears as $4, and lays it over its own
    // /proc entry. Since exec keeps the process number, the command that follows reads this
    // altered list. With the default for shownAs the text is replaced by itself.
    Words words{
        "/usr/bin/unshare",
        "-rm",
        "sh",
        "-c",
        "mount -t tmpfs /dev/card \"$1\" && mkdir -p \"$2\" && cp -p \"$3\" \"$2\" && "
        "sed \"s|tmpfs /dev/card|$4|\" /proc/self/mountinfo > \"$5\" && mount --bind \"$5\" /proc/$$/mountinfo && "
        "shift 5 && exec \"$@\"",
        "sh",
        disk,
        folder,
        folder_ / "other.jpg",
        shownAs,
        folder_ / "mounts"};
    words.insert(words.end(), command.begin(), command.end());
    Program program(words);
    return program.lines();
  };
  // The card exists in that namespace alone and vanishes with it. What stays is a record of a file
  // in /media/card that neither side can reach.
  const auto addFromCard = [&] {
    withDisk("/media", "/media/card", {CATALOG_DRIVER, "add", served("Trip"), "/media/card"});
  };
  const Words locate = clientStep("locate " + place, address_);
  addFromCard();
  // Only the record from the card is to be left, so that the outputs below are about a single
  // picture.
  run({"delete", served("Trip"), kPhoto});

  EXPECT_THAT(client("locate", address_), ElementsAre(HasSubstr("not connected"))) << "nobody can be asked";
  // The two calls differ only in how the disk appears in the list of mounts. As a local tmpfs, the
  // file the user picks is refused, because the server has none at that path. As an nfs4 share it
  // is accepted.
  EXPECT_THAT(withDisk(folder_ / shared_, folder_ / shared_, locate), ElementsAre(HasSubstr("does not know the file")));
  EXPECT_THAT(withDisk(folder_ / shared_, folder_ / shared_, locate, "nfs4 nas:/pictures"), ElementsAre("done"));
  run({"forget", served("Trip"), "other.jpg"});

  // The card is filled from other.jpg, so this must come before the file is renamed into the
  // server's folder. The update then adds a record for its new place, beside the one that still
  // names the card.
  addFromCard();
  std::filesystem::rename(folder_ / "other.jpg", place);
  update();
  EXPECT_THAT(client("locate " + place, address_, shared_), ElementsAre("done"));
  // The record from the card must now lead to the same place as the other one.
  EXPECT_THAT(run({"files", served("Trip")}), Each(place));
}

TEST_F(DistantPictures, StayWithTheirRecordsWhereverTheLineBreaks) {
  if (!canMount()) GTEST_SKIP() << "may not mount";
  const std::string former = photo();
  for (const char* command : {"delete", "open"}) {
    const auto stay = [&](const CXString& port, int part) {
      // Exactly one line may come: the refusal, or one of the two messages of a broken line.
      // Neither "done" nor silence is accepted.
      EXPECT_THAT(client(command, port),
                  ElementsAre(AnyOf(HasSubstr("on the server"), "no catalog", "The connection has been lost.")))
          << command << part;
      EXPECT_TRUE(photo() == former) << command << part;
    };
    // The same check serves the sound line, as part 0, and the broken ones.
    breakAtEachTenth([&](const CXString& port) { stay(port, 0); }, stay);
    EXPECT_EQ(update(), Words{std::string("I\t") + kPhoto}) << command;
  }
}

TEST_F(DistantPictures, AreNotMistakenForPrivateFilesAtTheSamePath) {
  if (!canMount()) GTEST_SKIP() << "may not mount";
  const auto other = makePicture("-size 64x48 xc:green", "jpg");
  const std::string own(other.begin(), other.end());
  // This picture differs from the server's in size and content, so a mix-up would show in the
  // bytes.
  folder_.write(std::string("own/") + kPhoto, own);
  const std::string former = photo();
  EXPECT_THAT(client("copy", address_, "own"), ElementsAre("done"));
  EXPECT_TRUE(folder_.read(std::string("copies/") + kPhoto) == former);
  // Both commands would find a file at the photo's path, but it is the client's own. They have to
  // refuse just as if the folder were empty.
  for (const char* command : {"update", "delete own file"}) {
    EXPECT_THAT(client(command, address_, "own"), Contains(HasSubstr("on the server"))) << command;
  }
  EXPECT_THAT(client("turn", address_, "own"), ElementsAre("done"));
  EXPECT_TRUE(photo() == turned(former));
  // The turn went to the server's photo, and the private one has kept its bytes.
  EXPECT_TRUE(folder_.read(std::string("own/") + kPhoto) == own);
}

TEST_F(DistantPictures, BringTheirXmpFilesAlong) {
  if (!canMount()) GTEST_SKIP() << "may not mount";
  for (const char* own : {"nothing", "own"}) {
    // The server's XMP file contains the word of the current round, so the copy shows where it
    // came from. In the second round the client has a private file of that name, whose "private"
    // must not turn up.
    folder_.write(shared_ + "/photo.xmp", own);
    folder_.write("own/photo.xmp", "private");
    EXPECT_THAT(client("copy", address_, own), ElementsAre("done"));
    EXPECT_EQ(folder_.read("copies/photo.xmp"), own);
    // The first round's copy must not pass for the second's. clientStep makes the folder again.
    std::filesystem::remove_all(folder_ / "copies");
  }
  EXPECT_THAT(client("delete", address_), Contains(HasSubstr("on the server")));
  EXPECT_THAT(client("turn", address_), ElementsAre("done"));
  // The second round wrote "own" last, and neither the refused deletion nor the turn may have
  // altered it.
  EXPECT_EQ(folder_.read(shared_ + "/photo.xmp"), "own") << "they are only read";
}

/// So do slides that get other numbers when one before them goes, or that the server has no program for.
TEST_F(DistantPictures, KeepTheirRecordsAsLongAsTheirArchiveIsThere) {
  if (!canMount()) GTEST_SKIP() << "may not mount";
  const auto picture = makePicture("-seed 8 -size 64x48 plasma:", "jpg");
  const std::string archive = folder_ / shared_ + "/trip.zip";
  const auto packAs = [&](const std::string& name) {
    // zip adds to an archive that exists, so the old one is removed first. With -j the entry has
    // just the file's name, without its folder.
    std::filesystem::remove(archive);
    runTool({"zip", "-qj", archive, folder_.write(name, std::string(picture.begin(), picture.end()))});
  };
  const auto afterDeletion = [&] {
    // The deletion runs where the server's folder is hidden, so the client cannot look into the
    // archive itself and depends on what the server says.
    runWith("nothing", {CATALOG_DRIVER, "delete", served("Trip"), "beach.jpg"});
    return run({"list", served("Trip")});
  };
  packAs("beach.jpg");
  update();
  packAs("sea.jpg");
  EXPECT_THAT(afterDeletion(), Contains(HasSubstr("beach.jpg"))) << "under another name";
  // A zip file has its directory at the end, so half of one cannot be listed. That must not count
  // as an archive without the slide.
  std::filesystem::resize_file(archive, std::filesystem::file_size(archive) / 2);
  EXPECT_THAT(afterDeletion(), Contains(HasSubstr("beach.jpg"))) << "while another program writes it";
  std::filesystem::remove(archive);
  // The link points to itself. Opening it fails with an error other than "not found", so it proves
  // nothing about the archive.
  std::filesystem::create_symlink("trip.zip", archive);
  EXPECT_THAT(afterDeletion(), Contains(HasSubstr("beach.jpg"))) << "where nobody can look";
  // This removes the link itself. Now the path is really empty, and the record may go.
  std::filesystem::remove(archive);
  EXPECT_THAT(afterDeletion(), Each(testing::Not(HasSubstr("beach.jpg"))));
}

TEST_F(DistantPictures, AreCopiedWithTheirCategoryInPlaceOfPrivateFiles) {
  if (!canMount()) GTEST_SKIP() << "may not mount";
  folder_.write(std::string("own/") + kPhoto, "private");
  client("copy all", address_, "own");
  EXPECT_TRUE(folder_.read(std::string("copies/") + kPhoto) == photo());
}

TEST_F(DistantPictures, AreNotNotedInPrivateFiles) {
  if (!canMount()) GTEST_SKIP() << "may not mount";
  Pack tags = Pack::record();
  ASSERT_TRUE(tags.putPack("CMet"_fcc, Pack::list()) && upkSwap(tags.get(), false));
  const std::string empty(tags.bytes().begin(), tags.bytes().end());
  // The folder's name has two uses: it is what the client sees at the server's path, and it is the
  // caption to enter. The captions "own" and "photos" differ, so the second check cannot succeed
  // on what the first one stored.
  const auto afterEdit = [&](const std::string& folder) {
    const std::string tagFile = folder + '/' + kPhoto + ".tag";
    folder_.write(tagFile, empty);
    runWith(folder,
            {CATALOG_DRIVER, "enter", served("Trip"), "--set", "Standard with Tag Files", kPhoto, "Caption", folder});
    EXPECT_THAT(run({"fields", served("Trip"), kPhoto}), Contains("Caption\t" + folder));
    return folder_.read(tagFile);
  };
  folder_.write(std::string("own/") + kPhoto, "private");
  EXPECT_TRUE(afterEdit("own") == empty);
  // Here the server's folder is mounted over itself, so the client reaches the real files and has
  // to write the tag file. This also shows that the set in use does write such files, without
  // which the check above would mean little.
  EXPECT_FALSE(afterEdit(shared_) == empty) << "the same disk";
}

TEST_F(DistantPictures, AreOldOrNewWhereverTheLineBreaksAndTurnedOnceByWhoeverTriesAgain) {
  if (!canMount()) GTEST_SKIP() << "may not mount";
  const std::string large = photo();
  const auto small = makePicture("-seed 7 -size 64x48 plasma:", "jpg");
  // Most of what goes over the line is the large photo itself. After the small one comes the record.
  const std::pair<std::string, int> photos[] = {{large, 1}, {std::string(small.begin(), small.end()), 5}};
  for (const auto& [original, first] : photos) {
    folder_.write(shared_ + '/' + kPhoto, original);
    update();
    // The client gets two addresses, first the breaking line and then the server directly. Whether
    // the first try failed before or after the server had replaced the file, the photo must end
    // exactly one turn further than `former`. A second turn would fail the comparison.
    const auto turnAgain = [&](const CXString& port, int part) {
      const std::string former = photo();
      const Words told = client("turn", port + u" " + address_);
      EXPECT_TRUE(photo() == turned(former)) << part << testing::PrintToString(told);
      EXPECT_EQ(told.back(), "done") << part;
      // The first attempt may succeed even on a short line, and then "done" is the only line of
      // the output.
      EXPECT_THAT(told.front(), AnyOf("done", "no catalog", "The connection has been lost.")) << part;
      EXPECT_EQ(update(), Words{std::string("I\t") + kPhoto}) << part;
    };
    breakAtEachTenth([&](const CXString& port) { EXPECT_THAT(client("turn", port), ElementsAre("done")); }, turnAgain,
                     first);
  }
  // The server is stopped before its folder is counted. The pointer is reset as well, so the
  // destructor does not stop it again.
  stop();
  server_.reset();
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder_ / shared_), {}), 1) << "no drafts are left";
}

/// The parameter is what they are wanted for.
class WantedPictures : public DistantPictures, public testing::WithParamInterface<std::string> {
 protected:
  // "convert" and "pack" are run by the command line program, with one more parameter each. The
  // other words go to the client step. Both ways write to the same folder.
  Words get(const CXString& port) const {
    const std::map<std::string, std::string> driven{{"convert", "Format=PNG"}, {"pack", "ZipFile=\"all\""}};
    const auto parameters = driven.find(GetParam());
    if (parameters == driven.end()) return client(GetParam(), port);
    return runWith("nothing",
                   {CATALOG_DRIVER, GetParam(), "//" + port.toUtf8() + "/Trip", copies_, parameters->second});
  }
  std::map<std::string, std::string> takeCopies() const {
    std::map<std::string, std::string> files;
    for (const auto& entry : std::filesystem::directory_iterator(copies_)) {
      files[entry.path().filename()] = readTestFile(entry.path());
    }
    // Each run must start with an empty folder, or its files could pass for those of the next. It
    // is created again at once, because the command line program's runs do not go through
    // clientStep.
    std::filesystem::remove_all(copies_);
    std::filesystem::create_directory(copies_);
    return files;
  }

  const std::string copies_ = folder_ / "copies";
};

TEST_P(WantedPictures, ArriveWholeOrNotAtAll) {
  if (!canMount()) GTEST_SKIP() << "may not mount";
  std::filesystem::create_directory(copies_);
  std::map<std::string, std::string> whole;
  Words success;
  breakAtEachTenth(
      [&](const CXString& port) {
        // The sound run sets the standard for the broken ones: its files byte for byte, and its
        // output as the words of success.
        success = get(port);
        whole = takeCopies();
      },
      [&](const CXString& port, int part) {
        const Words told = get(port);
        const auto files = takeCopies();
        EXPECT_TRUE(files.empty() || files == whole) << part;
        EXPECT_THAT(told, testing::Not(Contains(HasSubstr("damaged")))) << part;
        // Without the whole result the output has to differ from that of success, so a loss is
        // never reported as done.
        EXPECT_TRUE(files == whole || told != success) << part << testing::PrintToString(told);
        // An exit code alone is not enough, and neither is an empty line: the user must get a
        // reason.
        EXPECT_THAT(told, testing::Not(AnyOf(ElementsAre("failed"), Contains("")))) << part << ": without a reason";
      });
  // Mail leaves two files, one of them written by the script. This also makes sure that the sound
  // run delivered something, since two empty results would be equal.
  EXPECT_EQ(whole.size(), GetParam() == "mail" ? 2 : 1) << testing::PrintToString(success);
}

// The words serve both as commands and as the names of the tests, which would otherwise be
// numbered.
INSTANTIATE_TEST_SUITE_P(For, WantedPictures,
                         testing::Values("copy", "draw", "print", "mail", "export", "convert", "pack"),
                         [](const auto& info) { return info.param; });

/// As from a card, by somebody at home. What a colleague has written meanwhile stays with the file.
TEST_F(DistantPictures, AreMovedIntoTheCentralFolderOnceThoughAnswersAreLost) {
  constexpr int kFiles = 15;
  // The set is made by working on the catalog's file directly, so the server is stopped first.
  stop();
  folder_.write("first/0.txt", "0");
  std::filesystem::create_directory(folder_ / "central");
  run({"collect", file("Trip"), folder_ / "central", folder_ / "first"});
  // The server's users have the set as well.
  const std::string shared = serverFolder_ + "/conf/Options/Server/";
  std::filesystem::create_directories(shared);
  // The set named "Collecting" was stored somewhere below the user's data folder. The file that
  // contains it is copied to the server's options before the server starts again.
  for (const auto& entry : std::filesystem::recursive_directory_iterator(std::getenv("XDG_DATA_HOME"))) {
    const std::string path = entry.path();
    if (!path.ends_with("/AssetHandlingSets.xml")) continue;
    const std::string sets = readTestFile(path);
    if (sets.find("Collecting") != sets.npos) writeTestFile(shared + "AssetHandlingSets.xml", sets);
  }
  start();
  Words told;
  const auto add = [&](const CXString& address) {
    Program adding({CATALOG_DRIVER, "add", "//" + address.toUtf8() + "/Trip", "--set", "Collecting", folder_ / "card"});
    // The output is read to its end before the exit code is fetched, and is kept for the messages
    // of failed checks.
    told = adding.lines();
    return adding.waitForEnd() == 0;
  };
  // Number 0 is already in the central folder, so the numbers go on from 1 and are never used
  // twice. Each filling adds 15, and `count` is always the number of text files so far: 16 after
  // the first, 61 after the fourth.
  int32_t count = 1;
  const auto fillCard = [&] {
    for (int file = 0; file < kFiles; ++file, ++count) {
      folder_.write("card/" + std::to_string(count) + ".txt", "text " + std::to_string(count));
    }
  };
  const CXString port = configureFreePort();
  int64_t bytes = 0;
  {
    fillCard();
    const BreakingLine line(portOf(port), this->port(), kSoundLine, BreakingLine::End::kLosesAnswers);
    ASSERT_TRUE(add(port)) << testing::PrintToString(told);
    // This kind of line is measured by what was received, and the limits below are shares of that
    // number. With 10000 bytes they are 9200, 9500 and 9800.
    bytes = line.received();
  }
  for (const int percent : {92, 95, 98}) {
    fillCard();
    {
      const BreakingLine line(portOf(port), this->port(), bytes * percent / 100, BreakingLine::End::kLosesAnswers);
      // The server may have carried out a request whose answer was lost. The program still has to
      // report failure, as it cannot know.
      EXPECT_FALSE(add(port)) << percent;
    }
    // The second try goes to the server directly and meets what the first one left half done. It
    // must finish the rest and empty the card.
    EXPECT_TRUE(add(address_));
    EXPECT_TRUE(std::filesystem::is_empty(folder_ / "card"));
  }
  const auto copies = std::distance(std::filesystem::directory_iterator(folder_ / "central"), {});
  stop();
  // A file stored twice would make the folder larger than `count`, and a lost one smaller. After
  // four fillings both are 61.
  EXPECT_EQ(copies, count);
  const Words files = run({"files", file("Trip")});
  EXPECT_EQ(std::ranges::count_if(files, [](const std::string& line) { return line.starts_with("gone"); }), 0);
  // The photo's record was there from the start, so 61 text files make 62 lines.
  EXPECT_EQ(std::ssize(files), count + 1) << "with the photo";
  server_.reset();
}

}  // namespace
