/*
 * Checks how a reference to a file is resolved after disks, shares or computers have changed. The
 * tests make real files in a temporary folder, build references against one VolumeTable, then
 * alter the files or pass another table, so that one machine plays several computers. The tables
 * are plain data and mount nothing: a disk comes or goes by its entry and by what lies in its
 * folder. Expectations depend on the files, times and tables that the lines above them left, so
 * the steps of a test can't be reordered.
 */
#include "plugins/stores/file/resolver.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "platform/system/file_system.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

TEST(Resolver, TakesNoEmptyMountPointForTheFolderOnItsDisk) {
  const TempFolder folder;
  const std::string root = folder / "disk";
  // The folder has no entry of its own here, so it seems to lie on the system disk A, as when
  // nothing is mounted there.
  const VolumeTable away{{{"/", "Computer"}}, {}, {{"/", "", DriveType::kFixed, "", "A"}}};
  VolumeTable share = away;
  share.volumes.push_back({root, "photos", DriveType::kRemote});
  VolumeTable second = away;
  second.fixedDisks.push_back({root, "", DriveType::kFixed, "", "B"});
  for (const VolumeTable& mounted : {share, second}) {
    std::filesystem::create_directories(root);
    // The reference is to the root of the mounted disk itself, not to a file on it.
    const FileReference reference(BuildReferencePack(root, mounted));
    EXPECT_EQ(ResolveReference(reference, mounted, false), root) << "new and empty";
    // The folder is still there but empty, which is how a mount point looks without its disk, so
    // its mere existence must not count.
    EXPECT_EQ(ResolveReference(reference, away, false), std::nullopt);
    // One file is enough to make the folder count as a real one, though the disk is still away.
    folder.write("disk/1.jpg", "copied to this computer");
    EXPECT_EQ(ResolveReference(reference, away, false), root);
    // The second round needs an empty root again, or its first expectations would meet the file of
    // this one.
    std::filesystem::remove_all(root);
  }
}

TEST(Resolver, TellsAFileThatHasGoneFromOneWhoseDiskIsAway) {
  const TempFolder folder;
  const std::string root = folder / "disk";
  const VolumeTable away{{{"/", "Computer"}}};
  // The disks differ in what can identify them: a label alone, a network name, or a label with a
  // UUID.
  for (const Volume& disk : {Volume{root, "photos", DriveType::kRemote}, Volume{root, "stick", DriveType::kRemovable},
                             Volume{root, "photos", DriveType::kRemote, "//server/photos"},
                             Volume{root, "CAMERA", DriveType::kRemovable, "", "A"}}) {
    VolumeTable mounted = away;
    mounted.volumes.push_back(disk);
    // One file lies at the root of the disk and one in a folder below it, as the folder could be
    // taken as a sign of its own.
    for (const char* name : {"disk/1.jpg", "disk/trip/1.jpg"}) {
      const FileReference reference(BuildReferencePack(folder.write(name, ""), mounted));
      std::filesystem::remove(folder / name);
      // The disk is in the table, so the file has been deleted and no medium would bring it back.
      EXPECT_FALSE(isDiskAway(reference, mounted)) << disk.label.toUtf8() << name;
      // Leaves an empty folder at the root, as unmounting does. Without it the test would not show
      // that such a folder isn't taken for the disk.
      std::filesystem::remove_all(root);
      std::filesystem::create_directory(root);
      EXPECT_TRUE(isDiskAway(reference, away)) << disk.label.toUtf8() << name;
    }
  }
  // A file on the computer's own disk is never reported as away here, even when its whole folder
  // has gone with it.
  const FileReference own(BuildReferencePack(folder.write("trip/1.jpg", ""), away));
  std::filesystem::remove_all(folder / "trip");
  EXPECT_FALSE(isDiskAway(own, away));
}

/// One person works on the computer that shares its disk, and another one over the network.
TEST(Resolver, MissesAFileOfASharedDiskOnItsComputerAndOverTheNetwork) {
  const TempFolder folder;
  const std::string root = folder / "office";
  const std::string file = folder.write("office/1.pdf", "");
  const auto computer = [&](const Volume& disk) {
    return VolumeTable{{{"/", "Computer"}}, {{"office", root}}, {{"/", "", DriveType::kFixed, "", "system"}, disk}};
  };
  const VolumeTable sharing = computer({root, "", DriveType::kFixed, "", "disk"});
  // The client mounts the very network path that the sharing table gives for the folder, so both
  // tables speak of one share.
  const std::string share = sharing.LocalPathToUNCPath(root).value().toUtf8();
  const VolumeTable client{{{"/", "Computer"}, {root, "office", DriveType::kRemote, share, share}}};
  // The search starts after the two leading slashes and finds the end of the server name:
  // //pc/office becomes //pc.example/office. Short and full names must count as one server.
  const std::string fullName = std::string(share).insert(share.find('/', 2), ".example");
  const VolumeTable byFullName{{{"/", "Computer"}, {root, "office", DriveType::kRemote, fullName, fullName}}};
  // A removable medium at the same root, shared under the same name. Name and path alone would
  // confuse it with the office disk.
  VolumeTable card{{{"/", "Computer"}, {root, "CAMERA", DriveType::kRemovable, "", "A"}}, sharing.shares};
  const FileReference own(BuildReferencePack(file, sharing, NamedDisks::kAll));
  const FileReference mounted(BuildReferencePack(file, client, NamedDisks::kAll));
  const FileReference onCard(BuildReferencePack(file, card, NamedDisks::kAll));
  EXPECT_EQ(sharing.pathOnVolume(file), client.pathOnVolume(file)) << "By which both find its records.";
  // The argument is evaluated first and makes 2.pdf, which the rename then replaces. The root thus
  // keeps a file and can't pass for an empty mount point.
  std::filesystem::rename(file, folder.write("office/2.pdf", ""));
  for (const FileReference& reference : {own, mounted}) {
    EXPECT_FALSE(isDiskAway(reference, sharing));
    EXPECT_FALSE(isDiskAway(reference, client));
    EXPECT_FALSE(isDiskAway(reference, byFullName));
    EXPECT_TRUE(isDiskAway(reference, {{{"/", "Computer"}}})) << "on a third one";
  }
  EXPECT_TRUE(isDiskInComputer(own, sharing));
  EXPECT_FALSE(isDiskInComputer(own, client)) << "The client may have a file of its own at that path.";
  EXPECT_TRUE(isDiskAway(onCard, client)) << "Another one may be in the drive.";
  // Now another card lies at the root. Though the table still shares that folder as "office", it
  // must not stand for the disk behind the reference.
  card.volumes.back().uuid = "B";
  EXPECT_TRUE(isDiskAway(mounted, card));

  // Empties the root. Removing a file renews the time of its folder, which tells this emptied
  // folder from a bare mount point.
  std::filesystem::remove(folder / "office/2.pdf");
  EXPECT_FALSE(isDiskAway(own, client)) << "All letters have been filed.";
  EXPECT_FALSE(isDiskAway(mounted, sharing));
  // Sets the folder back to 2001, long before the file was noted. For the client nothing else
  // changes between the expectation for `own` above and the last one below, yet the answer turns
  // from false to true.
  platform::setFileTimes(root, platform::Timestamp{1'000'000'000}, std::nullopt);
  // The share still names the root, but the disk that held it is replaced by another one at /home.
  const VolumeTable unplugged = computer({"/home", "", DriveType::kFixed, "", "another"});
  for (const FileReference& reference : {own, mounted}) EXPECT_TRUE(isDiskAway(reference, unplugged));
  EXPECT_TRUE(isDiskAway(own, client)) << "Its computer shares the place of a disk that isn't mounted.";
}

/// A photo that was taken then, and whose file has that time.
std::string writePhoto(const std::string& path, const std::string& taken, int64_t time) {
  // The prefix "jpg:" sets the format whatever the file is called. The picture is made anew, so no
  // moment from a former one survives.
  runTool({"convert", "-size", "8x8", "xc:red", "jpg:" + path});
  // Without -overwrite_original, exiftool would leave a second file beside the photo.
  if (!taken.empty()) runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=" + taken, path});
  // Has to come last, as both tools write the file and so renew its time.
  platform::setFileTimes(path, platform::Timestamp{time}, std::nullopt);
  return path;
}

// The file time lies in November 2023 and both moments in 2024, so a match by file time can't be
// mistaken for one by the moment in the photo.
constexpr char kMoment[] = "2024:05:01 10:00:00", kOther[] = "2024:06:02 12:00:00";
constexpr int64_t kTaken = 1'700'000'001;

TEST(Resolver, TakesNoPhotoOfAnotherServerOrComputerForTheRecords) {
  const TempFolder folder;
  const std::string photo = folder / "1.jpg";
  const auto share = [&](const char* name) {
    return VolumeTable{{{"/", "Computer"}, {folder.path(), "photos", DriveType::kRemote, name, name}}};
  };
  const auto computer = [&](const char* disk) {
    return VolumeTable{{{"/", "Computer"}}, {}, {{"/", "", DriveType::kFixed, "", disk}}};
  };
  // In both pairs the path stays the same and something else is behind it: another server's share,
  // or another computer's disk.
  const std::pair<VolumeTable, VolumeTable> cases[] = {{share("//office/photos"), share("//home/photos")},
                                                       {computer("desktop"), computer("laptop")}};
  for (const auto& [own, other] : cases) {
    writePhoto(photo, kMoment, kTaken);
    const FileReference reference(BuildReferencePack(photo, own, NamedDisks::kAllOfOneComputer));
    EXPECT_EQ(ResolveReference(reference, other, false), photo) << "a copy, or the drive has a new name";
    // The file time no longer matches, so the moment in the photo alone has to prove that it is
    // the same one.
    writePhoto(photo, kMoment, kTaken + 500);
    EXPECT_EQ(ResolveReference(reference, other, false), photo) << "edited since";
    // Neither time nor moment matches. On another disk that means another photo, while on its own
    // disk the path is enough.
    writePhoto(photo, kOther, kTaken + 500);
    EXPECT_EQ(ResolveReference(reference, other, false), std::nullopt);
    EXPECT_EQ(ResolveReference(reference, own, false), photo) << "replaced since";
    writePhoto(photo, "", kTaken + 500);
    EXPECT_EQ(ResolveReference(reference, other, false), std::nullopt) << "which tells no moment";
    EXPECT_EQ(ResolveReference(reference, own, false), photo) << "edited by a program that drops it";

    // This reference is made from a photo without a moment, so there is none to compare later.
    const FileReference scan(BuildReferencePack(photo, own, NamedDisks::kAllOfOneComputer));
    writePhoto(photo, "", kTaken);
    EXPECT_EQ(ResolveReference(scan, other, false), photo) << "two scans can't be told apart";
    // A photo that has a moment can't be the noted one, which had none, even though scans without
    // one are accepted.
    writePhoto(photo, kMoment, kTaken);
    EXPECT_EQ(ResolveReference(scan, other, false), std::nullopt);
  }
}

TEST(Resolver, KnowsTheFoldersThatComputersKeepAlike) {
  const TempFolder folder;
  const auto computer = [&](const char* disk) {
    return VolumeTable{{{"/", "Computer"}}, {}, {{"/", "", DriveType::kFixed, "", disk}}};
  };
  // The first call makes the folder and an empty file, which the picture then replaces.
  const std::string photo = writePhoto(folder.write("trip/1.jpg", ""), kMoment, kTaken);
  const FileReference reference(BuildReferencePack(photo, computer("desktop"), NamedDisks::kAllOfOneComputer));
  std::filesystem::rename(photo, folder / "trip/2.jpg");
  // The folder "trip" exists on the laptop too, which is taken as a sign that both computers keep
  // the same files. The photo has therefore gone rather than being away.
  EXPECT_FALSE(isDiskAway(reference, computer("laptop")));
  writePhoto(photo, kOther, kTaken + 500);
  // Tells the place alone and doesn't judge the photo there, which has another moment.
  EXPECT_EQ(placeOnMedium(reference, computer("laptop")), photo) << "which another one has taken";
  // Without the folder nothing links the laptop to the desktop's files any more, so the disk
  // counts as away.
  std::filesystem::rename(folder / "trip", folder / "elsewhere");
  EXPECT_TRUE(isDiskAway(reference, computer("laptop")));
}

TEST(Resolver, FindsADriveWhereverItIsMounted) {
  const TempFolder folder;
  const auto mounted = [&](const char* root, DriveType type, const char* drive) {
    // The system disk is in all these tables, so the drive has to be told from it by its own
    // entry.
    VolumeTable table{{{"/", "Computer"}}, {}, {{"/", "", DriveType::kFixed, "", "system"}}};
    (type == DriveType::kFixed ? table.fixedDisks : table.volumes).push_back({folder / root, "", type, "", drive});
    return table;
  };
  for (const DriveType type : {DriveType::kFixed, DriveType::kRemote}) {
    const std::string photo = folder.write("before/trip/1.jpg", "");
    // Former versions noted who had logged on.
    const VolumeTable before = mounted("before", type, type == DriveType::kRemote ? "ann@nas:/photos" : "nas:/photos");
    const FileReference reference(BuildReferencePack(photo, before, NamedDisks::kAllOfOneComputer));
    // Renaming the root stands for mounting the same drive elsewhere: the stored path is dead, and
    // before/trip/1.jpg has to become after/trip/1.jpg.
    std::filesystem::rename(folder / "before", folder / "after");
    EXPECT_EQ(ResolveReference(reference, mounted("after", type, "nas:/photos"), false), folder / "after/trip/1.jpg");
    std::filesystem::remove_all(folder / "after");
  }
  // Without a slash after the colon the path starts in the user's home folder, so the user is part
  // of the place. In the network round above, where a slash follows, the user has to be ignored.
  EXPECT_EQ(platform::withoutUser("ann@nas:letters"), "ann@nas:letters") << "Ben has such a folder, too.";
}

TEST(Resolver, FollowsTheFilesToAnotherNetworkDriveThatIsMountedInTheirPlace) {
  const TempFolder folder;
  const auto mounted = [&](const char* root, const char* name) {
    return Volume{folder / root, root, DriveType::kRemote, name, name};
  };
  const VolumeTable before{{{"/", "Computer"}, mounted("nas", "//office/photos")}};
  const VolumeTable after{{{"/", "Computer"}, mounted("nas", "//nas/photos")}};
  // The former share is here again, at a folder that doesn't exist. As the letter's own drive is
  // present, the copy on the new one must not be taken.
  VolumeTable both = after;
  both.volumes.push_back(mounted("old", "//office/photos"));

  const std::string letter = folder.write("nas/1.txt", "Peru");
  const std::string photo = writePhoto(folder / "nas/1.jpg", kMoment, kTaken);
  const FileReference ofLetter(BuildReferencePack(letter, before, NamedDisks::kAllOfOneComputer));
  const FileReference ofPhoto(BuildReferencePack(photo, before, NamedDisks::kAllOfOneComputer));
  EXPECT_EQ(ResolveReference(ofLetter, after, false), letter);
  EXPECT_EQ(ResolveReference(ofLetter, both, false), std::nullopt) << "deleted where it was";
  // The file is still at the stored path, but that is now on the computer's own disk, where no
  // network drive has taken the place of the former one.
  EXPECT_EQ(ResolveReference(ofLetter, {{{"/", "Computer"}}}, false), std::nullopt) << "on no network drive";
  const VolumeTable backup{{{"/", "Computer"}, mounted("backup", "//backup/photos")}};
  std::filesystem::create_directory(folder / "backup");
  // With -o, exiftool writes the changed copy to a new file and leaves the photo alone. The copy
  // has the same moment but lies on a drive mounted at another place.
  runTool({"exiftool", "-q", "-Comment=Peru", "-o", folder / "backup/1.jpg", photo});
  EXPECT_EQ(ResolveReference(ofPhoto, backup, false), std::nullopt) << "edited before somebody made that";
  writeTestFile(letter, "Peru and Chile");
  EXPECT_EQ(ResolveReference(ofLetter, after, false), letter) << "edited since";
  writePhoto(photo, kMoment, kTaken + 500);
  EXPECT_EQ(ResolveReference(ofPhoto, after, false), photo) << "edited since";

  writePhoto(photo, kOther, kTaken + 500);
  EXPECT_EQ(ResolveReference(ofPhoto, after, false), std::nullopt);
  // The letter is moved aside and a new file takes its name, unlike the edit above, which changed
  // the text under that name. The new one must be refused.
  std::filesystem::rename(letter, letter + ".former");
  folder.write("nas/1.txt", "Another office's");
  EXPECT_EQ(ResolveReference(ofLetter, after, false), std::nullopt);
}

TEST(Resolver, FollowsTheFilesToABiggerDiskWhileTheFormerOneIsConnected) {
  const TempFolder folder;
  const auto disk = [&](const char* root, DriveType type, const char* uuid) {
    return Volume{folder / root, "", type, "", uuid};
  };
  VolumeTable before{{{"/", "Computer"}}, {}, {disk("home", DriveType::kFixed, "small")}};
  // The big disk has taken the place of the small one, which is now mounted as a removable medium.
  // Both may hold a file that fits, so the resolver has to choose.
  VolumeTable after{
      {{"/", "Computer"}, disk("media", DriveType::kRemovable, "small")}, {}, {disk("home", DriveType::kFixed, "big")}};
  const Shares shares{{"home", folder / "home"}};
  // The choice must come out the same whichever disks are named in the reference and whether or
  // not the folder is shared.
  for (const auto& [disks, shared] : {std::pair(NamedDisks::kAllOfOneComputer, Shares()),
                                      {NamedDisks::kAll, Shares()},
                                      {NamedDisks::kAllOfOneComputer, shares},
                                      {NamedDisks::kAll, shares}}) {
    before.shares = after.shares = shared;
    const std::string file = folder.write("home/1.txt", "Peru");
    const FileReference reference(BuildReferencePack(file, before, disks));
    const std::string former = folder.write("media/1.txt", "Peru");
    // With equal files on both disks, the one at the former place wins.
    EXPECT_EQ(ResolveReference(reference, after, false), file);
    platform::setFileTimes(file, platform::Timestamp{kTaken}, std::nullopt);
    EXPECT_EQ(ResolveReference(reference, after, false), file) << "copied with a new time";
    folder.write("home/1.txt", "Rome in May");
    EXPECT_EQ(ResolveReference(reference, after, false), former) << "another one";
    // Now both disks have a 2.txt, which suggests that the folder was copied. The differing 1.txt
    // then counts as an edited copy rather than another file.
    for (const char* copy : {"media/2.txt", "home/2.txt"}) folder.write(copy, "Lima");
    EXPECT_EQ(ResolveReference(reference, after, false), file) << "edited, as the other file was copied, too";
    // The time goes back to 2023, before the file on the small disk was written, so this can't be
    // a later edit of it.
    platform::setFileTimes(file, platform::Timestamp{kTaken}, std::nullopt);
    EXPECT_EQ(ResolveReference(reference, after, false), former) << "a former version, as on a backup";
    folder.write("home/1.txt", "Bonn in June");
    // Of the three other files on the small disk, 2.txt to 4.txt, the big one has just the first.
    // That is too little to show that the folder was copied.
    for (const char* other : {"media/3.txt", "media/4.txt"}) folder.write(other, "Oslo");
    EXPECT_EQ(ResolveReference(reference, after, false), former) << "the next one, beside a copied form";

    const std::string photo = writePhoto(folder / "home/1.jpg", kMoment, kTaken);
    const FileReference ofPhoto(BuildReferencePack(photo, before, disks));
    const std::string formerPhoto = writePhoto(folder / "media/1.jpg", kMoment, kTaken);
    // The folders still differ as they did for the text file, but the photo's moment matches and
    // settles it.
    writePhoto(photo, kMoment, kTaken + 500);
    EXPECT_EQ(ResolveReference(ofPhoto, after, false), photo) << "edited";
    writePhoto(photo, kOther, kTaken + 500);
    EXPECT_EQ(ResolveReference(ofPhoto, after, false), formerPhoto) << "another one";
    // The next round counts the neighbouring files afresh, so none may be left.
    for (const char* disk : {"home", "media"}) std::filesystem::remove_all(folder / disk);
  }
}

TEST(Resolver, FollowsTheFilesOfASharedFolderToTheNextComputer) {
  const TempFolder folder;
  const std::string photo = writePhoto(folder / "1.jpg", kMoment, kTaken);
  const VolumeTable before{{{"/", "Computer"}}, {{"photos", folder.path()}}, {{"/", "", DriveType::kFixed, "", "A"}}};
  const VolumeTable after{{{"/", "Computer"}}, {}, {{"/", "", DriveType::kFixed, "", "B"}}};
  VolumeTable client = after;
  client.volumes.push_back({folder / "desktop", "photos", DriveType::kRemote, "//desktop/photos", "//desktop/photos"});
  const auto referenceTo = [&](const std::string& path, NamedDisks disks, const VolumeTable& volumes) {
    FileReference reference(BuildReferencePack(path, volumes, disks));
    // Server and network name are set by hand, so that the reference comes from a computer called
    // "desktop" and not from the one running the test. For 1.jpg the name becomes
    // //desktop/photos/1.jpg, for the folder itself //desktop/photos.
    reference.server = u"desktop";
    reference.networkName = u"//desktop/photos" + CXString(path.substr(folder.path().size()));
    return reference;
  };
  const auto external = [&](const char* uuid) {
    return VolumeTable{{{"/", "Computer"}, {folder.path(), "photos", DriveType::kRemovable, "", uuid}}, before.shares};
  };
  const FileReference onExternal = referenceTo(photo, NamedDisks::kRemovable, external("small"));
  EXPECT_EQ(ResolveReference(onExternal, external("big"), false), photo);

  std::vector<FileReference> references;
  for (const NamedDisks disks : {NamedDisks::kAllOfOneComputer, NamedDisks::kAll}) {
    // The result of emplace_back is valid until the next round adds to the vector, so it is used
    // within this round alone.
    const FileReference& reference = references.emplace_back(referenceTo(photo, disks, before));
    EXPECT_EQ(ResolveReference(referenceTo(folder.path(), disks, before), after, false), folder.path());
    EXPECT_EQ(ResolveReference(reference, after, false), photo);
    // The client can reach the desktop's share, where the photo isn't found. The one at the same
    // local path must not be taken instead.
    EXPECT_EQ(ResolveReference(reference, client, false), std::nullopt) << "It has gone, and this one is another's.";
  }
  writePhoto(photo, kOther, kTaken + 500);
  std::filesystem::create_directory(folder / "desktop");
  std::filesystem::copy_file(photo, folder / "desktop/1.jpg");
  // The drive now has the server's full name, while the references hold the short one.
  client.volumes.back().networkName = "//desktop.example/photos";
  for (const FileReference& reference : references) {
    EXPECT_EQ(ResolveReference(reference, after, false), std::nullopt);
    // This photo has another moment too, but it lies where the reference says, so it counts as
    // replaced there and not as another's.
    EXPECT_EQ(ResolveReference(reference, client, false), folder / "desktop/1.jpg") << "as on the desktop itself";
  }
}

/// Two people use one catalog: one on the computer that has the files, the other one over the network.
TEST(Resolver, FindsFilesThatSomebodyHasBegunOrCeasedToShare) {
  const TempFolder folder;
  const std::string letter = folder.write("home/letters/trip/1.txt", "Peru");
  const std::string onShare = folder.write("share/trip/1.txt", "");
  const VolumeTable owner{{{"/", "Computer"}}, {}, {{"/", "", DriveType::kFixed, "", "A"}}};
  const Pack known = BuildReferencePack(letter, owner, NamedDisks::kAllOfOneComputer);
  if (FileReference(known).identity.empty()) GTEST_SKIP() << "The disk keeps no birth times.";
  const VolumeTable sharing{owner.volumes, {{"letters", folder / "home/letters"}}, owner.fixedDisks};
  const Pack knownAsShared = BuildReferencePack(letter, sharing, NamedDisks::kAllOfOneComputer);
  const std::string share = sharing.LocalPathToUNCPath(folder / "home/letters").value().toUtf8();
  const VolumeTable colleague{{{"/", "Computer"}, {folder / "share", "letters", DriveType::kRemote, share, share}}};
  std::filesystem::remove(onShare);
  // A hard link gives one file two paths with the same identity, as a share does for the owner's
  // file. The link can't be made while the name is taken, hence the removal above.
  std::filesystem::create_hard_link(letter, onShare);
  // Takes the stored path away, as on the colleague's computer, so that the share alone can lead
  // to the letter.
  std::filesystem::rename(folder / "home", folder / "other computer");
  EXPECT_EQ(ResolveReference(FileReference(known), colleague, false), onShare);
  // Even a reference that speaks of a card is followed to the share, as the file's identity
  // matches.
  FileReference onStick(known);
  onStick.driveType = DriveType::kRemovable;
  onStick.onMedium.kind = MediumKind::kCard;
  EXPECT_EQ(ResolveReference(onStick, colleague, false), onShare);

  // Nothing would lead the owner back from a drive without a network name.
  VolumeTable client = colleague;
  client.volumes.back().networkName.clear();
  EXPECT_EQ(ResolveReference(FileReference(known), client, false), std::nullopt);

  client.volumes.back() = {folder / "away", "letters", DriveType::kRemote, share, share};
  // The link points to itself, so opening anything below it fails with an error other than "not
  // found".
  std::filesystem::create_symlink("away", folder / "away");  // Nobody can tell what lies there.
  EXPECT_EQ(ResolveReference(FileReference(known), client, false), std::nullopt);
  std::filesystem::remove(folder / "away");
  // The link now leads to the letter, but the failure is remembered for a while, so the share
  // isn't tried again yet.
  std::filesystem::create_symlink("share", folder / "away");
  EXPECT_EQ(ResolveReference(FileReference(known), client, false), std::nullopt) << "asked again at once";

  client = colleague;
  std::vector<FileReference> nextOnes;
  for (const Pack* const former : {&known, &knownAsShared}) {
    // The drive is known by its usual name, by an address with other capitals, or by no name. With
    // the two former packs that makes six references, all of which have to lead back to the
    // owner's file.
    for (const std::string& name : {share, std::string("//198.51.100.7/Letters"), std::string()}) {
      client.volumes.back().networkName = name;
      // Combines what the client sees with the owner's place from the former pack, without which
      // the owner could not find the file again.
      const Pack next = withOwnersPlace(*former, BuildReferencePack(onShare, client, NamedDisks::kAll));
      EXPECT_EQ(ResolveReference(nextOnes.emplace_back(next), client, false), onShare);
    }
  }
  // Copying to a second name and renaming over the link gives the same text a new identity.
  // Writing through the link would have changed the owner's file as well.
  std::filesystem::copy_file(onShare, folder / "share/trip/2.txt");
  std::filesystem::rename(folder / "share/trip/2.txt", onShare);
  EXPECT_EQ(ResolveReference(FileReference(known), colleague, false), std::nullopt) << "a backup";

  // From here on the test plays the owner's computer again: the home folder is back and the share
  // has gone.
  std::filesystem::rename(folder / "other computer", folder / "home");
  std::filesystem::remove_all(folder / "share");
  for (const std::string text : {"Peru", "Peru and Chile"}) {
    folder.write("home/letters/trip/1.txt", text);
    for (const FileReference& next : nextOnes) EXPECT_EQ(ResolveReference(next, owner, false), letter) << text;
  }
  std::filesystem::remove(letter);
  for (const FileReference& next : nextOnes) {
    // With the file deleted, its place is still told, and the owner's disk isn't reported as away.
    EXPECT_EQ(placeOnMedium(next, owner), letter);
    EXPECT_FALSE(isDiskAway(next, owner));
  }
}

}  // namespace
