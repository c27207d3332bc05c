// The main road, through the program: files become records that can be found, exported and checked.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/wait.h>

#include <filesystem>
#include <regex>
#include <sstream>
#include <thread>

#include "tests/support/old_catalogs.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"
#include "tests/support/unreadable_file.h"

namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;
using testing::UnorderedElementsAre;
using Lines = std::vector<std::string>;

// Runs the catalog driver as a separate process in a temporary folder, and judges it by its exit
// status, its printed lines and the files it leaves behind. Each test starts from the same four
// files. `succeeds` runs a command line and refills `output_`; `run` builds on it for commands
// that must succeed. Later tests put a wrapper before the program that gives it mounts of its own,
// to act out plugged disks, shared folders or another computer. They try the wrapper with `true`
// first and skip themselves where mounting is not allowed.
class CatalogDriver : public testing::Test {
 protected:
  // The pictures differ in size, so a listed line also shows which one was read. The text file
  // stands for files without dimensions.
  void SetUp() override {
    picture("files/harbour.jpg", 640, 480, "jpg");
    picture("files/trip/meadow.png", 30, 20, "png");
    picture("files/trip/day 2/summit.png", 300, 600, "png");
    folder_.write("files/trip/notes.txt", "Notes of the trip.\n");
  }

  // The format is given apart from the name, since a name may have no ending, as "replacement"
  // does further down.
  void picture(const std::string& name, int width, int height, const std::string& format) {
    const auto bytes = makePicture(quadrantArguments(width, height), format);
    folder_.write(name, std::string(bytes.begin(), bytes.end()));
  }

  /// Runs in the folder, and leaves the lines that it has printed in `output_`.
  bool succeeds(const std::string& arguments, const std::string& environment = "") {
    // `environment` stands right before the program, so it may be an assignment such as TZ=UTC0, a
    // wrapper that runs its arguments, or a command of its own joined with &&. The outer shell
    // opens `output` in the folder before a wrapper mounts anything, so the lines arrive there in
    // each case.
    const std::string command =
        "cd '" + folder_.path() + "' && " + environment + " '" CATALOG_DRIVER "' " + arguments + " > output";
    // Exit statuses 0 and 1 are answers of the program. If a signal kills it, the shell may report
    // 128 plus the signal, 139 for a segmentation fault, so anything above EXIT_FAILURE counts as
    // a crash too.
    const int status = std::system(command.c_str());
    EXPECT_TRUE(WIFEXITED(status) && WEXITSTATUS(status) <= EXIT_FAILURE) << arguments << " has crashed";
    output_.clear();
    std::istringstream text(folder_.read("output"));
    for (std::string line; std::getline(text, line);) output_.push_back(line);
    return status == 0;
  }

  // A failure is noted but does not end the test, so the lines are returned even then.
  Lines run(const std::string& arguments, const std::string& environment = "") {
    EXPECT_TRUE(succeeds(arguments, environment)) << arguments;
    return output_;
  }

  // Five seconds are enough to show where file times are kept in whole seconds. The content stays
  // the same.
  void touch(const std::string& name) {
    fs::last_write_time(folder_ / name, fs::last_write_time(folder_ / name) + std::chrono::seconds(5));
  }

  TempFolder folder_;
  Lines output_;
};

TEST_F(CatalogDriver, LeavesEverythingAloneWhileTheSettingsCannotBeRead) {
  // The settings go into the test folder, where the test can get at them and the user's own stay
  // untouched.
  const std::string home = "XDG_DATA_HOME='" + (folder_ / "data") + "'";
  run("add c.kcf files/harbour.jpg", home);
  {
    // The block limits how long the settings are unreadable; the run after it expects to read them
    // again.
    const UnreadableFile settings(folder_ / "data/Orvid/Folionix/conf/Options/Server/AssetHandlingSets.xml");
    EXPECT_FALSE(succeeds("add c.kcf --set Standard files", home));
    EXPECT_FALSE(succeeds("list c.kcf", home));
  }
  // Just the first photo is listed, so the refused add has put none of the other files into the
  // catalog.
  EXPECT_THAT(run("list c.kcf", home), ElementsAre(StartsWith("harbour.jpg\t")));
}

TEST_F(CatalogDriver, CatalogsFindsAndShowsANestedFolder) {
  EXPECT_THAT(run("add c.kcf files"),
              UnorderedElementsAre("A\tharbour.jpg", "A\tmeadow.png", "A\tsummit.png", "A\tnotes.txt"));
  EXPECT_THAT(run("list c.kcf"),
              UnorderedElementsAre(StartsWith("harbour.jpg\t640\t480\t"), StartsWith("meadow.png\t30\t20\t"),
                                   StartsWith("summit.png\t300\t600\t"), StartsWith("notes.txt\t")));
  EXPECT_THAT(run("list c.kcf summit"), ElementsAre(StartsWith("summit.png")));
  EXPECT_THAT(run("list c.kcf nowhere"), ElementsAre());

  run("thumbnail c.kcf summit.png out.png");
  const std::string png = folder_.read("out.png");
  const auto size = convertPicture({reinterpret_cast<const uint8_t*>(png.data()), png.size()}, "-format %wx%h", "info");
  // The longer side becomes 256 and the other keeps the proportion: 300 * 256 / 600 = 128.
  EXPECT_EQ(std::string(size.begin(), size.end()), "128x256");
  EXPECT_FALSE(succeeds("thumbnail c.kcf missing.png out.png"));
}

TEST_F(CatalogDriver, WhatPlugInsReadReachesANewCatalog) {
  // The caption holds a real line break. `fields` prints it as a backslash and an n, so that each
  // field stays on one line of the output.
  runTool({"exiftool", "-q", "-overwrite_original", "-IPTC:ObjectName=Regatta", "-XMP-photoshop:City=Kiel",
           "-IPTC:Caption-Abstract=One\nTwo", folder_ / "files/harbour.jpg"});
  runTool(
      {"ffmpeg", "-v", "error", "-f", "lavfi", "-i", "sine=d=2", "-metadata", "title=Horn", folder_ / "files/a.wav"});
  run("add c.kcf --set 'Standard with Tag Files' files");
  EXPECT_THAT(run("fields c.kcf harbour.jpg"),
              testing::IsSupersetOf({"Title\tRegatta", "City\tKiel", "Caption\tOne\\nTwo", "Horizontal Pixels\t640"}));
  // The word is found in the second line of the caption, and without regard to capitals.
  EXPECT_THAT(run("list c.kcf two"), ElementsAre(StartsWith("harbour.jpg")));
  EXPECT_THAT(run("fields c.kcf a.wav"), testing::Contains(StartsWith("Duration\t2")));
  EXPECT_FALSE(succeeds("fields c.kcf missing.jpg"));
  EXPECT_FALSE(succeeds("add c.kcf --set Unknown files"));
}

TEST_F(CatalogDriver, LooksIntoArchivesAndPacksThem) {
  ASSERT_EQ(std::system(("cd '" + folder_.path() + "/files' && zip -qr ../trip.zip trip").c_str()), 0);
  // A zip file has its directory at the end, so the first 50 bytes cannot be unpacked. The damaged
  // archive is still cataloged as a file, and the run goes on.
  folder_.write("cut.zip", folder_.read("trip.zip").substr(0, 50));
  // With this set, the archive gets a record but its contents do not.
  EXPECT_THAT(run("add c.kcf --set 'Standard without Archives' trip.zip"), ElementsAre("A\ttrip.zip"));
  // The redirection is part of the arguments and keeps messages about the cut archive out of the
  // test's own output.
  EXPECT_THAT(run("add d.kcf trip.zip cut.zip files/harbour.jpg 2> errors"),
              UnorderedElementsAre("A\ttrip.zip", "A\tmeadow.png", "A\tsummit.png", "A\tnotes.txt", "A\tcut.zip",
                                   "A\tharbour.jpg"));
  EXPECT_THAT(run("list d.kcf summit"), ElementsAre(StartsWith("summit.png\t300\t600\t")));

  fs::create_directory(folder_ / "out");
  run("copy d.kcf out");  // What lies in an archive goes along with it.
  EXPECT_EQ(folder_.read("out/trip.zip"), folder_.read("trip.zip"));
  // The picture has a record of its own but no file outside the archive, so none may appear beside
  // the copied archive.
  EXPECT_FALSE(fs::exists(folder_ / "out/summit.png"));
  // The shell takes away the single quotes, and the double quotes reach the program as part of the
  // option.
  run("pack d.kcf out 'ZipFile=\"all\"'");
  EXPECT_EQ(std::system(("unzip -tq '" + folder_ / "out/all.zip" + "'").c_str()), 0);
  EXPECT_THAT(run("add e.kcf out/all.zip"), testing::SizeIs(10));

  fs::copy(folder_ / "trip.zip", folder_ / "copy.zip");
  // Each archive yields four lines, one for itself and three for its contents. Those of trip.zip
  // are known and ignored; the same bytes in copy.zip are added, since its contents belong to
  // another archive.
  EXPECT_THAT(run("add d.kcf trip.zip copy.zip"), testing::AllOf(testing::Contains(StartsWith("I\t")).Times(4),
                                                                 testing::Contains(StartsWith("A\t")).Times(4)));
}

TEST_F(CatalogDriver, ASecondRunChangesOnlyWhatHasChanged) {
  // The two runs are nine hours apart in local time. File times that were compared as local time
  // would make each file look changed.
  run("add c.kcf files", "TZ=UTC0");
  const std::string written = folder_.read("c.kcf");
  EXPECT_THAT(run("add c.kcf files", "TZ=JST-9"),
              UnorderedElementsAre("I\tharbour.jpg", "I\tmeadow.png", "I\tsummit.png", "I\tnotes.txt"));
  // Compared inside EXPECT_TRUE, so that a failure does not print two whole catalogs.
  EXPECT_TRUE(folder_.read("c.kcf") == written);

  touch("files/harbour.jpg");
  touch("files/trip/notes.txt");
  picture("replacement", 50, 40, "png");
  // The photo is replaced by another file that takes over its name, as many editors save. It must
  // update the record and not add a second one.
  fs::rename(folder_ / "replacement", folder_ / "files/trip/meadow.png");
  touch("files/trip/meadow.png");
  picture("files/new.png", 8, 8, "png");
  // The same name in another folder is another file, hence one "I" and one "A" for summit.png
  // below.
  picture("files/other/summit.png", 9, 9, "png");
  EXPECT_THAT(run("add c.kcf files"), UnorderedElementsAre("U\tharbour.jpg", "U\tnotes.txt", "U\tmeadow.png",
                                                           "I\tsummit.png", "A\tnew.png", "A\tsummit.png"));
  EXPECT_THAT(run("list c.kcf meadow"), ElementsAre(StartsWith("meadow.png\t50\t40\t")));
  // Four files from the start, new.png and the second summit.png make six; the replaced photo adds
  // none.
  EXPECT_EQ(run("list c.kcf").size(), 6u);
  run("check c.kcf");
}

TEST_F(CatalogDriver, ItsJournalIsNoneOfTheFilesBesideACatalog) {
  // The catalog lies in the folder that is being added, so its companion files may exist while the
  // folder is read. The catalog itself gets a record like other files, but a fifth line would
  // fail.
  EXPECT_THAT(run("add files/trip/c.kcf files/trip"),
              UnorderedElementsAre("A\tc.kcf", "A\tmeadow.png", "A\tsummit.png", "A\tnotes.txt"));
}

TEST_F(CatalogDriver, WhatPeopleHaveEnteredOutlivesChangesOfTheFile) {
  // Rewrites the title and caption inside the photo, then adds it to c.kcf and returns the printed
  // lines.
  const auto describe = [&](const std::string& title, const std::string& caption) {
    runTool({"exiftool", "-q", "-overwrite_original", "-XMP-dc:Title=" + title, "-XMP-dc:Description=" + caption,
             folder_ / "files/harbour.jpg"});
    return run("add c.kcf files/harbour.jpg");
  };
  EXPECT_THAT(describe("Port", "Boats"), ElementsAre("A\tharbour.jpg"));
  run("enter c.kcf harbour.jpg Caption 'Our boat'");
  EXPECT_THAT(describe("Harbour", "Many boats"), ElementsAre("U\tharbour.jpg"));
  // The title follows the file, while the caption that was entered by hand stands against the
  // newer one in the file.
  EXPECT_THAT(run("fields c.kcf harbour.jpg"), testing::IsSupersetOf({"Title\tHarbour", "Caption\tOur boat"}));

  // Or in an export, with an editor.
  run("add d.kcf files/harbour.jpg");
  run("export d.kcf records.txt");
  std::string records = folder_.read("records.txt");
  const std::string caption = "Many boats";
  // The edited text file takes the place of `enter` here. If the caption were not in the export,
  // `replace` would throw, as `find` returns npos.
  folder_.write("records.txt", records.replace(records.find(caption), caption.size(), "Two boats"));
  run("import e.kcf records.txt");
  // Gives the file a third caption, so that the next add has a reason to update the record and
  // could overwrite "Two boats".
  describe("Harbour", "Boats");
  EXPECT_THAT(run("add e.kcf files/harbour.jpg"), ElementsAre("U\tharbour.jpg"));
  EXPECT_THAT(run("fields e.kcf harbour.jpg"), testing::Contains("Caption\tTwo boats"));
}

TEST_F(CatalogDriver, BadFilesDoNotEndTheRun) {
  folder_.write("files/cut.jpg", folder_.read("files/harbour.jpg").substr(0, 100));
  // A file that does not exist costs one "E" line, yet the run succeeds. What is printed for
  // cut.jpg is left open.
  EXPECT_THAT(run("add c.kcf gone.jpg files"),
              testing::IsSupersetOf({"E\tgone.jpg", "A\tharbour.jpg", "A\tnotes.txt"}));
  run("check c.kcf");
}

TEST_F(CatalogDriver, AFullDiskEndsTheRunAndKeepsWhatWasSaved) {
  constexpr size_t kFiles = 1500;
  constexpr uintmax_t kRoom = 7 << 20;
  run("add c.kcf files");
  const std::string png = folder_.read("files/trip/meadow.png");
  // Copies of one small picture, enough of them to outgrow the room of 7 MiB.
  for (size_t index = 0; index < kFiles; ++index) folder_.write("many/" + std::to_string(index) + ".png", png);

  const std::string limit = std::to_string(fs::file_size(folder_ / "c.kcf") + kRoom);
  // A file size limit acts as the full disk. The signal XFSZ would kill the program at the limit;
  // the trap ignores it, which child processes inherit, so the write fails with an error instead.
  EXPECT_FALSE(succeeds("add c.kcf many", "trap '' XFSZ && prlimit --fsize=" + limit));
  // One error, as the last line, shows that the run ended at the first failed save instead of
  // trying the remaining files. The assertion also ensures that `output_` is not empty before
  // `back` is called.
  ASSERT_THAT(output_, testing::Contains(StartsWith("E\t")).Times(1));
  ASSERT_THAT(output_.back(), StartsWith("E\t"));
  // The lines before the error name the files reported as added.
  const size_t saved = output_.size() - 1;
  EXPECT_GT(saved, 0u);
  run("check c.kcf");

  const Lines again = run("add c.kcf many");
  // Files reported as added must really be in the catalog: if 900 were saved, this run ignores 900
  // and adds 600. One that was reported but lost would upset both counts.
  EXPECT_THAT(again, testing::Contains(StartsWith("I\t")).Times(saved));
  EXPECT_THAT(again, testing::Contains(StartsWith("A\t")).Times(kFiles - saved));
}

TEST_F(CatalogDriver, ACatalogOnAStickTellsThePhotosOfTwoComputersApart) {
  // Creates the folder that the wrapper mounts a computer's photos over.
  folder_.write("home/1.png", "");
  picture("laptop/1.png", 10, 10, "png");
  picture("desktop/1.png", 20, 10, "png");
  // Makes the two photos differ in time as well as in content, though their place and name are the
  // same.
  touch("desktop/1.png");
  // Acts as one computer: the command sees the stick image under /media, the computer's own
  // machine id, and its photos in `home`. The mounts end with the command, while what was written
  // to the stick stays in the image for the next computer.
  const auto on = [&](const std::string& computer) {
    folder_.write("id of " + computer, computer);
    // The script is in single quotes, so "id of laptop" needs double ones. The last `sh` becomes
    // $0, and the program with its arguments becomes "$@".
    return "unshare -m sh -c 'mount -t tmpfs none /media && mkdir /media/stick && mount -o loop stick /media/stick && "
           "mount --bind \"id of " +
           computer + "\" /etc/machine-id && mount --bind " + computer + " home && exec \"$@\"' sh";
  };
  runTool({"truncate", "-s", "20M", folder_ / "stick"});
  runTool({"/sbin/mkfs.ext4", "-q", folder_ / "stick"});
  if (std::system(("cd '" + folder_.path() + "' && " + on("laptop") + " true").c_str()) != 0) {
    GTEST_SKIP() << "may not mount";
  }
  const std::string adding = "add /media/stick/c.kcf home";
  EXPECT_THAT(run(adding, on("laptop")), ElementsAre("A\t1.png"));
  EXPECT_THAT(run(adding, on("desktop")), ElementsAre("A\t1.png"));
  // The laptop still finds its own record. Had the desktop's photo taken it over, this would be an
  // update.
  EXPECT_THAT(run(adding, on("laptop")), ElementsAre("I\t1.png"));
}

/// Disks of one make get their places in the order in which they are plugged in.
std::string plugged(const std::vector<std::string>& disks) {
  // An empty file system hides /dev, so the null device is put aside before and moved back after,
  // for programs that need it.
  std::string commands =
      "cp -a /dev/null null && mount -t tmpfs none /dev && mv null /dev/ && mount -t tmpfs none /media";
  for (const std::string& disk : disks) {
    // The position in the list gives the place: with {"backup", "main"}, backup is at /media/disk0
    // and main at /media/disk1.
    const std::string place = "/media/disk" + std::to_string(&disk - disks.data());
    // The link in by-uuid gives a disk an identity that does not depend on its place. Its content
    // is copied from the folder of the same name, with file times, each time a command runs;
    // changes to that folder show in the next run, but what a command writes to the disk is lost.
    commands += " && mkdir -p /dev/disk/by-uuid " + place + " && touch /dev/" + disk + " && ln -s /dev/" + disk +
                " /dev/disk/by-uuid/ && mount -t tmpfs /dev/" + disk + ' ' + place + " && cp -a " + disk + "/. " +
                place;
  }
  // The script is in single quotes, so the names of disks must not contain any.
  return "unshare -m sh -c '" + commands + " && exec \"$@\"' sh";
}

TEST_F(CatalogDriver, CaptionsGoWithPhotosFromAnExternalDiskWhateverHasTheirPlaces) {
  // Takes a new photo under the same name: the day decides its content, its date and its file
  // time. The time is set last, because exiftool rewrites the file.
  const auto take = [&](const char* day) {
    runTool({"convert", "-size", "96x72", "-seed", day, "plasma:fractal", folder_ / "main/trip/1.jpg"});
    runTool({"exiftool", "-q", "-overwrite_original", std::string("-DateTimeOriginal=2024:05:") + day + " 10:00:00",
             folder_ / "main/trip/1.jpg"});
    runTool({"touch", "-d", std::string("2024-05-") + day + " 10:00:02", folder_ / "main/trip/1.jpg"});
  };
  fs::create_directories(folder_ / "main/trip");
  take("01");
  if (std::system(("cd '" + folder_.path() + "' && " + plugged({"main"}) + " true").c_str()) != 0) {
    GTEST_SKIP() << "may not mount";
  }
  run("add c.kcf /media/disk0", plugged({"main"}));
  run("enter c.kcf 1.jpg Notes Ann", plugged({"main"}));
  runTool({"cp", "-a", folder_ / "main", folder_ / "backup"});
  {
    const UnreadableFile photo(folder_ / "main/trip/1.jpg");
    // Tried on a copy of the catalog, so that c.kcf does not learn of the backup before the steps
    // below.
    fs::copy_file(folder_ / "c.kcf", folder_ / "d.kcf");
    // With the cataloged photo unreadable, the copy at home counts as a file of its own.
    EXPECT_THAT(run("add d.kcf backup", plugged({"main"})), ElementsAre("A\t1.jpg"));
  }
  fs::rename(folder_ / "main/trip", folder_ / "main/Rome");
  // The backup now has the place where main was, with the same photo at the old path, while main
  // has moved to disk1 and its folder is called Rome. The caption must follow the disk and not the
  // path.
  const std::string both = plugged({"backup", "main"});
  run("add c.kcf /media/disk1", both);
  EXPECT_THAT(run("files c.kcf Notes", both), ElementsAre("/media/disk1/Rome/1.jpg\tAnn"));

  // The next one gets the name on the disk, and then the first one is cataloged where it was put aside.
  fs::rename(folder_ / "main/Rome", folder_ / "home");
  fs::create_directory(folder_ / "main/trip");
  take("02");
  fs::rename(folder_ / "main/trip", folder_ / "main/Rome");
  // The order matters: the disk is read first, when another photo already has the old name and the
  // captioned one has not been seen at home yet.
  run("add c.kcf /media/disk1", both);
  run("add c.kcf home", both);
  // The caption has moved with the photo, and the one that took its name has none.
  EXPECT_THAT(run("files c.kcf Notes", both),
              UnorderedElementsAre(folder_ / "home/1.jpg\tAnn", "/media/disk1/Rome/1.jpg\t"));
}

/// While it is shared, records name the folders in it from there.
TEST_F(CatalogDriver, CaptionsStayWithTheirPhotosWhenSomebodySharesTheFolderOrNoLongerDoes) {
  const std::string photo = folder_ / "photos/trip/1.jpg";
  const auto take = [&](const std::string& day) {
    const std::string time = " 10:" + day + ":00";
    fs::create_directories(folder_ / "photos/trip");
    runTool({"convert", "-size", "96x72", "-seed", day, "plasma:", photo});
    runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:" + day + time, photo});
    runTool({"touch", "-d", "2024-05-" + day + time, photo});
  };
  // Hides /var/lib behind an empty file system and declares the folder there as a Samba share
  // called "shared". $PWD is resolved by the inner shell, so the folder is named from where the
  // command runs.
  const auto sharing = [](const std::string& folder) {
    return "unshare -m sh -c 'mount -t tmpfs none /var/lib && mkdir -p /var/lib/samba/usershares && "
           "echo path=$PWD/" +
           folder + " > /var/lib/samba/usershares/shared && exec \"$@\"' sh";
  };
  const std::string shared = sharing("photos");
  if (std::system((shared + " true").c_str()) != 0) GTEST_SKIP() << "may not mount";
  // What each case must end with: the first photo is gone but keeps its caption, and the new one
  // in its place has none.
  const auto replaced = UnorderedElementsAre("gone\t1.jpg\tAnn", photo + '\t');
  // Each catalog goes through one change: c.kcf is filled before the folder is shared and added to
  // afterwards, d.kcf the other way round. In between, another photo takes the name, so the same
  // place can be written in two ways and hold two photos.
  for (const auto& [catalog, before, after] : {std::tuple("c.kcf ", std::string(), shared), {"d.kcf ", shared, ""}}) {
    take("01");
    run(std::string("add ") + catalog + "photos", before);
    run(std::string("enter ") + catalog + "1.jpg Notes Ann", before);
    take("02");
    run(std::string("add ") + catalog + "photos", after);
    EXPECT_THAT(run(std::string("files ") + catalog + "Notes"), replaced) << catalog;
  }

  // Others find the photo by its place on the share, also once it has been edited.
  take("03");
  run("add f.kcf photos");
  run("add f.kcf photos", shared);
  // With `photos` shared, photos/trip/1.jpg is recorded as volume "shared" and folder "trip".
  EXPECT_THAT(run("fields f.kcf 1.jpg"), testing::IsSupersetOf({"Volume Name\tshared", "Folder Name\ttrip"}));

  // A scanner writes into the shared folder itself, and begins anew with its numbers.
  const std::string scans = sharing("photos/trip");
  // Unlike `take`, this sets neither a date in the picture nor a file time.
  const auto scan = [&](const std::string& seed) {
    runTool({"convert", "-size", "96x72", "-seed", seed, "plasma:", photo});
  };
  scan("1");
  run("add e.kcf photos", scans);
  run("enter e.kcf 1.jpg Notes Ann", scans);
  fs::remove(photo);
  // This add runs while the name is free, before the next scan gets it.
  run("add e.kcf photos", scans);
  scan("2");
  run("add e.kcf photos", scans);
  EXPECT_THAT(run("files e.kcf Notes", scans), replaced);
}

TEST_F(CatalogDriver, CaptionsStayWithPhotosOnAnExternalDiskWhoseClockIsCorrected) {
  // An empty file name leaves the folder itself, and exiftool then changes each photo in it.
  const auto date = [&](const std::string& change, const std::string& file) {
    runTool({"exiftool", "-q", "-overwrite_original", change, folder_ / ("main/trip/" + file)});
  };
  const auto take = [&](const std::string& day) {
    for (const std::string name : {"1.jpg", "2.jpg", "3.jpg"}) {
      // The day and the number together make the seed, so no two pictures are alike: 011, 012 and
      // 013 on the first day.
      runTool({"convert", "-size", "96x72", "-seed", day + name[0], "plasma:fractal", folder_ / ("main/trip/" + name)});
      date("-DateTimeOriginal=2024:05:" + day + " 10:0" + name[0] + ":00", name);
      // The three photos share one file time, so that time cannot tell them apart; the minute in
      // their dates does.
      runTool({"touch", "-d", "2024-05-" + day + " 10:00", folder_ / ("main/trip/" + name)});
    }
  };
  fs::create_directories(folder_ / "main/trip");
  take("01");
  const std::string disk = plugged({"main"});
  if (std::system(("cd '" + folder_.path() + "' && " + disk + " true").c_str()) != 0) GTEST_SKIP() << "may not mount";
  run("add c.kcf /media/disk0", disk);
  run("enter c.kcf 2.jpg Notes Ann", disk);
  // Moves the dates in all three photos on by an hour. This rewrites the files, though the
  // pictures in them stay the same.
  date("-AllDates+=1", "");
  run("add c.kcf /media/disk0", disk);
  // Exactly three lines: each photo keeps its record, and the caption has not slipped to a
  // neighbour or been left with a lost file.
  EXPECT_THAT(
      run("files c.kcf Notes", disk),
      UnorderedElementsAre("/media/disk0/trip/1.jpg\t", "/media/disk0/trip/2.jpg\tAnn", "/media/disk0/trip/3.jpg\t"));

  take("02");
  run("add c.kcf /media/disk0", disk);
  // New photos under the old names are not corrected ones, so the caption stays with the photo
  // that is gone.
  EXPECT_THAT(run("files c.kcf Notes", disk), testing::IsSupersetOf({"gone\t2.jpg\tAnn", "/media/disk0/trip/2.jpg\t"}));
}

TEST_F(CatalogDriver, CaptionsStayWithScansAtTheTopOfAnExternalDisk) {
  const auto scan = [&](const std::string& page, const std::string& name) {
    fs::create_directories(folder_ / "main");
    runTool({"convert", "-size", "96x72", "-seed", page, "plasma:", folder_ / ("main/" + name)});
  };
  for (const std::string page : {"1", "2", "3"}) scan(page, "scan" + page + ".png");
  const std::string disk = plugged({"main"});
  if (std::system(("cd '" + folder_.path() + "' && " + disk + " true").c_str()) != 0) GTEST_SKIP() << "may not mount";
  run("add c.kcf /media/disk0", disk);
  for (const std::string page : {"1", "2", "3"}) run("enter c.kcf scan" + page + ".png Notes page" + page, disk);
  // Renames from the highest number down, 3 to 4, then 2 to 3, then 1 to 2. The other way round,
  // each scan would overwrite the next.
  for (const std::string page : {"3", "2", "1"}) {
    fs::rename(folder_ / ("main/scan" + page + ".png"),
               folder_ / ("main/scan" + std::to_string(page[0] - '0' + 1) + ".png"));
  }
  scan("4", "scan1.png");
  run("add c.kcf /media/disk0", disk);
  // Each name now belongs to another page, and the notes must go with the pages: page1, once
  // scan1.png, is at scan2.png, and the new scan1.png has no note.
  EXPECT_THAT(run("files c.kcf Notes", disk),
              UnorderedElementsAre("/media/disk0/scan1.png\t", "/media/disk0/scan2.png\tpage1",
                                   "/media/disk0/scan3.png\tpage2", "/media/disk0/scan4.png\tpage3"));

  // The name of one that was deleted goes to the next. Memory sticks don't tell when that has changed their top.
  fs::remove(folder_ / "main/scan4.png");
  // The old date keeps the deletion from showing in the time of the folder.
  runTool({"touch", "-d", "1970-01-02", folder_ / "main"});
  run("add c.kcf /media/disk0", disk);
  scan("5", "scan4.png");
  run("add c.kcf /media/disk0", disk);
  // Page 3 had become scan4.png by the renaming, so its note stays there, marked as gone, and the
  // new scan starts without one.
  EXPECT_THAT(run("files c.kcf Notes", disk),
              testing::IsSupersetOf({"gone\tscan4.png\tpage3", "/media/disk0/scan4.png\t"}));
}

TEST_F(CatalogDriver, CaptionsComeWithLettersAtTheTopOfADiskThatIsCopied) {
  // Both letters have ten bytes and the same time, so only name and content tell them apart.
  for (const std::string name : {"1.txt", "2.txt"}) {
    folder_.write("main/" + name, "Dear " + name);
    runTool({"touch", "-d", "2024-05-01 10:00", folder_ / ("main/" + name)});
  }
  const std::string disk = plugged({"main"});
  if (std::system(("cd '" + folder_.path() + "' && " + disk + " true").c_str()) != 0) GTEST_SKIP() << "may not mount";
  run("add c.kcf /media/disk0", disk);
  run("enter c.kcf 1.txt Notes Ann", disk);
  // Disks of one make come to the same place in turn.
  for (const std::string name : {"3.txt", "4.txt", "5.txt"}) folder_.write("other/" + name, "Dear " + name);
  // A disk with other files comes to the place of the first, which must not cost that one its
  // captions.
  run("add c.kcf /media/disk0", plugged({"other"}));
  for (const std::string copying : {"-a", "-r"}) {  // With and without the times of the files.
    // Each way of copying starts from the same catalog. The names begin with a hyphen, as in
    // -a.kcf, hence the ./ in the commands, which keeps them from being read as options.
    fs::copy_file(folder_ / "c.kcf", folder_ / (copying + ".kcf"));
    runTool({"cp", copying, folder_ / "main", folder_ / ("bigger" + copying)});
    // The copy is at disk1, while the disk it was made from is not plugged in.
    const std::string bigger = plugged({"files", "bigger" + copying});
    run("add ./" + copying + ".kcf /media/disk1", bigger);
    EXPECT_THAT(run("files ./" + copying + ".kcf Notes", bigger), testing::Contains("/media/disk1/1.txt\tAnn"))
        << copying;
    // Or into a folder at home.
    const std::string away = plugged({"files"});
    const std::string home = folder_ / ("letters" + copying);
    runTool({"cp", copying, folder_ / "main", home});
    run("add ./" + copying + ".kcf " + home, away);
    // The caption must also reach a plain folder that is on none of the plugged disks.
    EXPECT_THAT(run("files ./" + copying + ".kcf Notes", away), testing::Contains(home + "/1.txt\tAnn")) << copying;
  }
}

/// Programs add what somebody enters at the end of the document.
TEST_F(CatalogDriver, CaptionsStayWithBlankFormsOnADiskThatIsAway) {
  // The two parts of the ID are equal in a new document. An update keeps the first and changes the
  // second.
  const std::string form = "%PDF-1.4\ntrailer <</ID [<12ab> <12ab>]>>\n%%EOF\n";
  folder_.write("main/forms/order.pdf", form);
  const std::string disk = plugged({"main"});
  if (std::system(("cd '" + folder_.path() + "' && " + disk + " true").c_str()) != 0) GTEST_SKIP() << "may not mount";
  run("add c.kcf /media/disk0", disk);
  run("enter c.kcf order.pdf Notes blank", disk);
  // The filled form has the blank one's name and first ID, and begins with all of its bytes. Just
  // the addition at the end tells them apart.
  folder_.write("Ann/order.pdf", form + "trailer <</ID [<12ab> <34cd>]>>\n%%EOF\n");
  const std::string away = plugged({"files"});
  run("add c.kcf Ann", away);
  // The blank form cannot be looked up while its disk is away, but its note must not pass to the
  // filled one.
  EXPECT_THAT(run("files c.kcf Notes", away), testing::Contains(folder_ / "Ann/order.pdf\t"));
}

TEST_F(CatalogDriver, ARestoredBackupKnowsTheCopiesThatWereMadeSince) {
  fs::create_directory(folder_ / "central");
  run("collect c.kcf central files/trip/notes.txt");
  run("backup c.kcf backup");
  run("add c.kcf files/harbour.jpg");
  // The backup replaces the catalog and knows nothing of harbour.jpg, which was added after it was
  // made. The photo is therefore new again, and must give a single line.
  fs::rename(folder_ / "backup", folder_ / "c.kcf");
  EXPECT_THAT(run("add c.kcf files/harbour.jpg"), ElementsAre("A\tharbour.jpg")) << "and no second copy";
}

TEST_F(CatalogDriver, ExportedRecordsCanBeImported) {
  run("add c.kcf files");
  run("export c.kcf records.kre");
  run("import d.kcf records.kre");
  const Lines original = run("list c.kcf");
  // The imported catalog may list the records in another order.
  EXPECT_THAT(run("list d.kcf"), testing::UnorderedElementsAreArray(original));
}

/// The other one as a spreadsheet writes it, which keeps no parts of a second.
TEST_F(CatalogDriver, ImportedRecordsFollowTheirFilesAsTheOriginalsDo) {
  const auto describe = [&](const std::string& title) {
    runTool({"exiftool", "-q", "-overwrite_original", "-XMP-dc:Title=" + title, "-XMP-dc:Description=Boats",
             folder_ / "files/harbour.jpg"});
  };
  describe("Port");
  run("add c.kcf files");
  std::this_thread::sleep_for(std::chrono::seconds(1));  // A later change has another date.
  // Empties the caption by hand, while the file still says "Boats". An empty entry must outlive
  // later updates like any other.
  run("enter c.kcf harbour.jpg Caption ''");
  run("export c.kcf records.txt");
  // Matches the fraction behind the seconds at the end of a column: "10:20:30.25" becomes
  // "10:20:30".
  const std::regex partsOfSeconds("(:\\d\\d)\\.\\d+\t");
  const std::string rounded = std::regex_replace(folder_.read("records.txt"), partsOfSeconds, "$1\t");
  folder_.write("rounded.txt", std::regex_replace(rounded, std::regex("\r"), "\r\n"));
  run("import d.kcf records.txt");
  run("import e.kcf rounded.txt");

  describe("Harbour");
  // Moves two of the files and their subfolder as well, so that the records must find them in a
  // new place.
  fs::rename(folder_ / "files/trip", folder_ / "files/journey");
  for (const std::string catalog : {"d.kcf", "e.kcf"}) {
    run("add " + catalog + " files");
    const Lines fields = run("fields " + catalog + " harbour.jpg");
    EXPECT_THAT(fields, testing::Contains("Title\tHarbour"));
    EXPECT_THAT(fields, Not(testing::Contains("Caption\tBoats")));
    run("export " + catalog + " after.txt");
    // The exported paths name the new folder and not the old one, so no record was left behind for
    // a moved file.
    EXPECT_THAT(folder_.read("after.txt"), testing::AllOf(HasSubstr(":files:journey"), Not(HasSubstr(":files:trip"))));
  }
}

/// Nobody can read the references and thumbnails in a list, so people take their columns out.
TEST_F(CatalogDriver, RecordsOfEditedListsHaveTheirFilesAndPicturesAndWhatWasTyped) {
  runTool({"exiftool", "-q", "-overwrite_original", "-XMP-dc:Title=Port", "-XMP-dc:Description=Boats",
           folder_ / "files/harbour.jpg"});
  run("add c.kcf files");
  run("export c.kcf records.txt");
  const std::string retitled = std::regex_replace(folder_.read("records.txt"), std::regex("\tPort\t"), "\tOur port\t");
  // Clears the caption in the list, as someone would in a spreadsheet. The photo still holds
  // "Boats".
  const std::string list = std::regex_replace(retitled, std::regex("\tBoats\t"), "\t\t");
  const auto listWithout = [&](const std::string& column) {
    std::string edited;
    std::optional<size_t> place;
    std::istringstream lines(list);
    for (std::string line; std::getline(lines, line, '\r'); edited += "\r\n") {
      // The added tab closes the last column. Without it, `getline` would drop a last column that
      // is empty.
      std::istringstream tokens(line + '\t');
      size_t index = 0;
      for (std::string token; std::getline(tokens, token, '\t'); ++index) {
        // The heading row sets `place`, which then holds for the rows below.
        if (token == column) place = index;
        // While `place` is empty it differs from each index, so nothing is left out before the
        // column has been found.
        if (index != place) edited += (index == 0 ? "" : "\t") + token;
      }
    }
    return edited;
  };
  for (const std::string column : {"Thumbnail", "Asset Reference"}) {
    folder_.write("edited.txt", listWithout(column));
    // The first letter of the column names the catalog, T.kcf and A.kcf, so the two imports do not
    // meet.
    const std::string catalog = column.substr(0, 1) + ".kcf";
    run("import " + catalog + " edited.txt");
    run("add " + catalog + " files");
    // An equal count shows that the files were matched with the imported records and not added
    // beside them.
    EXPECT_EQ(run("list " + catalog).size(), run("list c.kcf").size()) << column;
    const Lines fields = run("fields " + catalog + " harbour.jpg");
    EXPECT_THAT(fields, testing::Contains(StartsWith("Thumbnail\t"))) << column;
    EXPECT_THAT(fields, testing::Contains("Title\tOur port")) << column;
    EXPECT_THAT(fields, Not(testing::Contains("Caption\tBoats"))) << column;
  }
}

TEST_F(CatalogDriver, OldCatalogsAreUpgradedWholeOrNotAtAll) {
  using namespace old_catalogs;
  for (const Generation generation : {Generation::kVersion4, Generation::kVersion6}) {
    write(largeContent(500, 5), {generation, ByteOrder::kBig}, folder_ / "old.kcf");
    const std::string old = folder_.read("old.kcf");
    // The limit of 2,000,000 bytes stops the upgrade while it is writing.
    EXPECT_FALSE(succeeds("upgrade old.kcf new.kcf", "trap '' XFSZ && prlimit --fsize=2000000"));
    EXPECT_FALSE(fs::exists(folder_ / "new.kcf"));
    for (const auto& entry : fs::directory_iterator(folder_.path())) {
      // Nor may a hidden, half-written file be left in the folder.
      EXPECT_FALSE(entry.path().filename().string().starts_with('.')) << entry.path();
    }

    run("upgrade old.kcf new.kcf");
    run("check new.kcf");
    EXPECT_EQ(run("list new.kcf").size(), 500u);
    EXPECT_TRUE(folder_.read("old.kcf") == old);
    // The next generation must start without a new catalog, or its failed upgrade would seem to
    // have left one.
    fs::remove(folder_ / "new.kcf");
  }
}

TEST_F(CatalogDriver, CheckChangesNothingAndNoticesDamage) {
  run("add c.kcf files");
  const std::string sound = folder_.read("c.kcf");
  run("check c.kcf");
  EXPECT_TRUE(folder_.read("c.kcf") == sound);

  // Half a file acts as a catalog that was cut off while it was being copied.
  folder_.write("c.kcf", sound.substr(0, sound.size() / 2));
  EXPECT_FALSE(succeeds("check c.kcf"));
  EXPECT_FALSE(succeeds("list missing.kcf"));
}

}  // namespace
