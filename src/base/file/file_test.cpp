/*
 * Runs the path, file, reference and volume functions against real files in temporary folders.
 * `errorOf` and `referenceTo` serve the reference and file tests: one takes the pending error and
 * clears it, the other builds an owned reference. The volume tests read made-up share lists, mount
 * tables and device trees from such a folder, so they do not depend on how the machine is set up.
 * Steps within a test build on each other, since later checks use files, locks and fields that
 * earlier ones left.
 */
#include <gtest/gtest.h>

#include "base/error/error.h"
#include "base/file/file_io.h"
#include "base/file/file_operations.h"
#include "base/file/file_ref.h"
#include "base/file/mac_file_type.h"
#include "base/file/path.h"
#include "base/file/volumes.h"
#include "base/pack/pack.h"
#include "base/time/time_value.h"
#include "tests/support/printers.h"
#include "tests/support/temp_folder.h"

namespace {

using platform::File;
using platform::FileAccess;

/// The error of a call that must have failed.
Error errorOf(bool succeeded) {
  // The code must be read before the reset, which keeps this failure from showing up in the next
  // check. A call that wrongly succeeded gives -1 instead of a pending code.
  const auto error = static_cast<Error>(succeeded ? -1 : pendingErrorCode());
  uerResetError_func();
  return error;
}

OwnedHandle referenceTo(const CXString& path) {
  OwnedHandle reference;
  EXPECT_TRUE(ofiMakeWinFileRef(path, reference.out()));
  return reference;
}

TEST(Path, Splits) {
  // The expected text lists server, share, folders and file, then 1 for a network path. In POSIX
  // syntax a backslash is part of a name, and a bare "f.txt" lands in the share field.
  const std::tuple<const char*, PathSyntax, const char*> cases[] = {
      {R"(C:\a\b\f.txt)", PathSyntax::kWindows, R"(|C:|a\b|f.txt|0)"},
      {R"(\\srv\vol\a\f.txt)", PathSyntax::kWindows, "srv|vol|a|f.txt|1"},
      {"//srv/vol", PathSyntax::kPosix, "srv|vol|||1"},
      {"f.txt", PathSyntax::kPosix, "|f.txt|||0"},
      {R"(/a/b/c\d)", PathSyntax::kPosix, R"(||a/b|c\d|0)"},
      {"/f", PathSyntax::kPosix, "|||f|0"}};
  for (const auto& [path, syntax, expected] : cases) {
    const PathParts parts = cruSplitPath(path, syntax);
    EXPECT_EQ(CXString::formatted("%s|%s|%s|%s|%d", parts.server, parts.share, parts.folders, parts.file, parts.isUNC)
                  .toUtf8(),
              expected);
  }
  // The slash of the root stays, as it is the whole folder name.
  EXPECT_EQ(ofiGetDirName("/x"), u"/");
  EXPECT_EQ(ofiGetBaseName("/x"), u"x");
  CXString path = "/a.b/c";
  // The dot belongs to the folder, so nothing is stripped.
  ofiStripFileNameExtension(&path);
  EXPECT_EQ(ofiGetURI(path), u"///a.b/c");
}

TEST(FileRef, NamesFoldersAndFallsBackToThem) {
  Pack reference(referenceTo("/a/./b//c.jpg").detach());
  // The "." and the empty piece are dropped, which leaves "a" and "b".
  EXPECT_EQ(reference.view()[file_ref::kFoldersKey].count(), 2);
  EXPECT_EQ(reference.view().getString(file_ref::kFileNameKey), u"c.jpg");
  // Reads the path anew on every call, so each check sees the latest change to the record.
  const auto path = [&] {
    CXString result;
    EXPECT_TRUE(ofiGetPathFromWinFileRef(reference.get(), &result));
    return result;
  };
  // The path records still come first, so the server entry changes nothing yet.
  reference.putString(file_ref::kServerKey, u"");
  EXPECT_EQ(path(), u"/a/./b//c.jpg");
  // With the records emptied, the path is rebuilt from the cleaned folder list and no longer has
  // the "/./" and "//".
  reference.putPack(file_ref::kPathRecordsKey, Pack::list());
  EXPECT_EQ(path(), u"/a/b/c.jpg");
  // The volume label, written when the reference was made, now serves as the share.
  reference.putString(file_ref::kServerKey, u"srv");
  EXPECT_EQ(path(), u"//srv/Computer/a/b/c.jpg");
}

TEST(FileRef, OddPathsOfAnyLengthRoundTrip) {
  const TempFolder root;
  // Holds bytes that are not valid UTF-8, a backslash, a colon and a line break. It takes 218
  // bytes, below the usual limit of 255 for one name, but 25 such folders come to more than 5400
  // bytes, beyond the 4096 of PATH_MAX.
  const CXString name = "größe \xFF\xC3 a\\b:c\r\n" + std::string(200, 'x');
  CXString folder = root.path();
  for (int depth = 0; depth < 25; ++depth) {
    folder = ofiAppendFileOrFolder(folder, name);
    ASSERT_TRUE(ofiCreateDir(referenceTo(folder)));
  }
  const CXString path = ofiAppendFileOrFolder(folder, name);
  const OwnedHandle reference = referenceTo(path);
  ASSERT_TRUE(ofiCreate(reference));
  ASSERT_TRUE(CopyFile_Unicode(path, path + "2", true));

  CXString read;
  ASSERT_TRUE(ofiResolveWinFileRef(reference, &read));
  EXPECT_EQ(read, path);
  FolderParser parser;
  bool found = false;
  ASSERT_TRUE(ofiOpenParser(folder, &parser));
  // The folder holds the file and its copy with "2" at the end. The shorter name sorts first, so
  // one step is enough.
  ofiGetNextParserEntry(&parser, &read, &found);
  EXPECT_EQ(read, name);
  // Deletes the topmost of the nested folders, and the whole chain with it.
  EXPECT_TRUE(ofiDeleteFolder(ofiAppendFileOrFolder(root.path(), name)));
  EXPECT_FALSE(ofiFileExists(reference));
}

TEST(FileRef, ReportsTheReason) {
  const TempFolder folder;
  const OwnedHandle existing = referenceTo(folder.write("a", "kept"));
  EXPECT_EQ(errorOf(ofiCreate(existing)), Error::kFileExists);
  EXPECT_EQ(errorOf(ofiDelete(referenceTo(folder / "b"))), Error::kFileNotFound);
  EXPECT_EQ(errorOf(ofiCreate(referenceTo(folder / "no/b"))), Error::kPathNotFound);
  // A path with a null character inside must not be cut short there, or this would delete "a". The
  // content check further down would notice.
  EXPECT_FALSE(DeleteFile_Unicode(CXString(folder / "a") + u'\0' + "b"));

  File writer;
  File second;
  bool busy = false;
  // The lock belongs to the open file and not to the process, so the attempts below are refused
  // even though they come from the same test.
  ASSERT_TRUE(ofiOpen(existing, FileAccess::kWrite, &writer));
  EXPECT_EQ(errorOf(ofiOpen(existing, FileAccess::kRead, &second)), Error::kFileAccessDenied);
  EXPECT_EQ(errorOf(ofiDelete(existing)), Error::kFileAccessDenied);
  EXPECT_TRUE(ofiFileIsOpen(existing, &busy) && busy);
  EXPECT_EQ(folder.read("a"), "kept");

  uint64_t size = 0;
  // `second` was never filled, because its opening failed.
  EXPECT_EQ(errorOf(ofiGetEOF(second, &size)), Error::kFileError);
}

TEST(FileRef, TemporaryNamesLieInAPrivateFolder) {
  OwnedHandle reference;
  CXString path;
  // The slash and the dots in the prefix must not lead out of the private folder.
  ASSERT_TRUE(ofiMakeTempFileRef("../x", reference.out()));
  EXPECT_FALSE(ofiFileExists(reference));
  // `ofiResolveWinFileRef` may only follow the creation, since it fails for a missing file.
  ASSERT_TRUE(ofiCreate(reference) && ofiResolveWinFileRef(reference, &path));
  EXPECT_EQ(std::filesystem::status(ofiGetDirName(path).toUtf8()).permissions(), std::filesystem::perms::owner_all);
}

TEST(FileIo, ResizesAndMaps) {
  const TempFolder folder;
  File file;
  ASSERT_TRUE(ofiOpenFile(folder.write("a", "abc"), FileAccess::kReadWrite, &file));
  // Adds 9997 zeros behind "abc".
  ASSERT_TRUE(ofiEnlargeFile(file, 10000));
  EXPECT_EQ(errorOf(ofiEnlargeFile(file, 5)), Error::kFileBadParameter);

  FileMapping mapping;
  void* view = nullptr;
  ASSERT_TRUE(ofiCreateMemMapping(file, true, &mapping));
  // 9000 + 2000 goes beyond the 10000 bytes of the file.
  EXPECT_EQ(errorOf(ofiMemMap(mapping, 9000, 2000, false, &view)), Error::kFileError);
  // Offset 4 is not on a page boundary, so this also covers the shifted address, both in syncing
  // and in unmapping.
  ASSERT_TRUE(ofiMemMap(mapping, 4, 1, true, &view));
  *static_cast<char*>(view) = 'e';
  EXPECT_TRUE(ofiSyncMapping(mapping, view, 1) && ofiMemUnmap(mapping, view));
  // The second call asks for more than the 5 bytes left and must succeed without growing the file.
  EXPECT_TRUE(ofiReduceFile(file, 5) && ofiReduceFile(file, 50));
  // The zero at index 3 comes from the enlarging and the "e" from the mapping. The length is given
  // because the text holds a null character.
  EXPECT_EQ(folder.read("a"), std::string("abc\0e", 5));
}

TEST(FileInformation, HasLargeSizesAndSettableTimes) {
  const TempFolder folder;
  const std::string path = folder.write(".a", "");
  // 5 GiB, which does not fit into 32 bits.
  constexpr int64_t kSize = int64_t{5} << 30;
  std::filesystem::resize_file(path, kSize);
  // Comes after the resizing, which needs write permission. Setting the times below has to work on
  // a read-only file as well.
  ASSERT_TRUE(SetFileAttributes_Unicode(path, kFileAttributeReadOnly));
  // The access time stays 0 and is therefore left unchanged.
  ASSERT_TRUE(fuwSetFileInfo(path, {.lastWriteTime = oiuTimeToFileTime(1000000)}));

  FileInformation information;
  ASSERT_TRUE(fuwGetFileInfo(path, &information));
  EXPECT_EQ(information.size, kSize);
  EXPECT_EQ(information.attributes, kFileAttributeReadOnly | kFileAttributeHidden);
  EXPECT_EQ(oiuFileTimeToTime(information.lastWriteTime), 1000000u);
}

TEST(Volumes, NetworkNamesUseTheOuterShare) {
  const TempFolder folder;
  // The shares are nested, with /srv/a/b inside /srv/a. The line after ";" is a comment and must
  // not make "/" the outer share; "Path=" without blanks and the closing slash must be accepted.
  const Shares shares = platform::sharedFolders(
      folder.write("smb.conf", "[inner]\n path = /srv/a/b\n[outer]\n; path = /\n Path=/srv/a/\n"), folder / "none");
  const CXString name = fsuGetCanonicalPathname("/srv/a/b/f", shares);
  EXPECT_TRUE(name.endsWith("/outer/b/f"));
  CXString local;
  // The way back: "/outer/b/f" is looked up as /srv/a plus "b/f".
  ASSERT_TRUE(fsuUNCToLocalPathUnicode(name, &local, shares));
  EXPECT_EQ(local, u"/srv/a/b/f");
  // Others mount the share by the machine's full name, or by its address.
  for (const CXString& server : {GetLocalComputerName() + u".example", CXString("127.0.0.1")}) {
    EXPECT_TRUE(fsuUNCToLocalPathUnicode(u"//" + server + u"/outer/b/f", &local, shares)) << server.toUtf8();
  }
  EXPECT_FALSE(fsuUNCToLocalPathUnicode("//elsewhere!/outer/f", &local, shares));
  // "/srv/ab" only begins with the same letters as "/srv/a" and lies outside the share.
  EXPECT_EQ(fsuGetCanonicalPathname("/srv/ab/f", shares), u"/srv/ab/f");

  const std::string stick = folder.write("stick", "");
  std::filesystem::create_directory(folder / "labels");
  // The link's name carries the label, with bytes written as \x and two hex digits: \x20 is a
  // blank, and \xc3\xa4 is "ä" in UTF-8.
  std::filesystem::create_symlink(stick, folder / "labels/My\\x20\\xc3\\xa4");
  EXPECT_EQ((platform::Mount{stick, "/media/usb", "vfat"}).label(folder / "labels"), "My ä");
  // No link leads to this device, so it has no label.
  EXPECT_EQ((platform::Mount{folder / "other", "/media/usb", "vfat"}).label(folder / "labels"), "");
  // Blanks are written as \040 in the table. The last line shows a folder of the root's own
  // device, 8:1, at a second place.
  const std::string table = folder.write("mountinfo",
                                         "21 1 8:1 / / rw shared:1 master:2 - ext4 /dev/a rw\n"
                                         "36 21 0:40 / /mnt/my\\040p rw - cifs //s/p rw\n"
                                         "37 21 8:1 /home/my\\040pics /srv rw shared:1 - ext4 /dev/a rw\n");
  EXPECT_TRUE(platform::mountOf("/mnt/my p/f", table.c_str()).value().isNetwork());
  // "/mnt/my p" is a prefix of this path but not a folder above it, so the root mount is the right
  // one.
  EXPECT_EQ(platform::mountOf("/mnt/my pics", table.c_str()).value().folder, "/");
  EXPECT_EQ(platform::mountOf("/srv/f", table.c_str()).value().shownFolder, "/home/my pics");
}

TEST(Volumes, ADiskIsRemovableByWhatItHangsOnWhereverItIsMounted) {
  const TempFolder folder;
  // Written only to make the folder that the subsystem link below points to.
  folder.write("bus/usb/x", "");
  // The disk itself says 0, so only the USB bus above it can make it removable.
  folder.write("pci/usb2/2-1/host6/block/sdb/removable", "0\n");
  std::filesystem::create_symlink(folder / "bus/usb", folder / "pci/usb2/2-1/subsystem");
  folder.write("pci/mmc0/mmc0:aaaa/type", "SD\n");
  folder.write("pci/ata1/block/sda/removable", "0\n");
  folder.write("pci/ata2/block/sdc/removable", "1\n");
  folder.write("pci/thunderbolt/removable", "removable\n");
  folder.write("class/x", "");
  // Each device has its own sign: the bus, the card type, the drive's flag of 1, or the word
  // "removable" further up. The last one has none of them.
  const std::tuple<const char*, const char*, bool> cases[] = {{"usb", "usb2/2-1/host6/block/sdb/sdb1", true},
                                                              {"card", "mmc0/mmc0:aaaa/block/mmcblk0", true},
                                                              {"drive", "ata2/block/sdc/sdc1", true},
                                                              {"outer", "thunderbolt/nvme1/nvme1n1", true},
                                                              {"inner", "ata1/block/sda/sda1", false}};
  const auto isRemovable = [&](const std::string& device, const char* mountedOn) {
    return platform::Mount{"/dev/" + device, mountedOn, "ext4"}.isRemovable(folder / "class");
  };
  for (const auto& [name, device, expected] : cases) {
    SCOPED_TRACE(name);
    const std::string place = folder / "pci/" + device;
    std::filesystem::create_directories(place);
    std::filesystem::create_symlink(place, folder / "class/" + name);
    EXPECT_EQ(isRemovable(name, "/mnt/disk"), expected);
    // Puts a virtual device on top whose "slaves" folder links to the real one. The answer must be
    // that of the disk beneath.
    std::filesystem::create_directories(folder / "virtual/" + name + "/slaves");
    std::filesystem::create_symlink(place, folder / "virtual/" + name + "/slaves/part");
    std::filesystem::create_symlink(folder / "virtual/" + name, folder / "class/encrypted-" + name);
    EXPECT_EQ(isRemovable(std::string("encrypted-") + name, "/mnt/disk"), expected);
  }
  // The same inner disk counts as removable once it is mounted below /media.
  EXPECT_TRUE(isRemovable("inner", "/media/ann/DATA"));
}

TEST(MacFileType, PrefersTheMimeType) {
  // MIME type, extension, then the expected type and creator run together, four characters each.
  // An unknown MIME type falls back to the extension, whose case does not matter. "jp" shows that
  // part of an extension is no match.
  const std::tuple<CXString, CXString, CXString> cases[] = {{"", "JPG", "JPEG8BIM"},
                                                            {"image/png", "jpg", "PNGfogle"},
                                                            {"x/y", "png", "PNG 8BIM"},
                                                            {"", "jp", ""},
                                                            {"", "", ""}};
  for (const auto& [mimeType, extension, expected] : cases) {
    CXString type;
    CXString creator;
    // The result must be true exactly when a pair was found; otherwise both texts stay empty.
    EXPECT_EQ(utlGetMacTypeAndCreator(mimeType, extension, &type, &creator), !expected.isEmpty());
    EXPECT_EQ(type + creator, expected);
  }
}

}  // namespace
