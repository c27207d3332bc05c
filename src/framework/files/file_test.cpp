/*
 * Takes one file through creation, writing, cutting and reading, then looks for it in its folder's
 * listing. The steps build on each other, so their order matters.
 */
#include "framework/files/file.h"

#include <gtest/gtest.h>

#include "framework/core/exceptions.h"
#include "framework/files/file_system.h"
#include "platform/system/folders.h"

namespace {

TEST(FrameworkFile, IsWrittenCutAndListedUnderALongPath) {
  const ZT_FileSpec folder =
      ZT_FileSystem::CreateDirectoryA(ZT_FileSpec(platform::homeFolder(), true), std::string(250, 'd'));
  ZT_File file(folder.GetChildSpec(u"日本.jpg", false));
  // Opening does not create: the file is missing here and must throw. Create in turn refuses a
  // file that is already there.
  EXPECT_THROW(file.Open(kZT_FileRead), ZT_PlfrmErrorException);
  file.Create(kZT_FileWrite, 0, 0, false);
  EXPECT_THROW(file.Create(kZT_FileWrite, 0, 0, false), ZT_PlfrmErrorException);
  file.Open(kZT_FileRead | kZT_FileWrite);
  int32_t count = 10;
  file.Write("0123456789", &count);
  // Eight back from the end of ten bytes is position 2. WriteAll puts "ab" there and ends the file
  // after it, so four bytes remain and the read lowers count from 10 to 4.
  file.SetPosition(kFile_FromEnd, -8);
  file.WriteAll("ab", &(count = 2));
  file.SetPosition(kFile_FromStart, 0);
  char bytes[10];
  file.Read(bytes, &(count = sizeof bytes));
  EXPECT_EQ(std::string(bytes, count), "01ab");

  ZT_FileSystem::CreateDirectoryA(folder, u"sub");
  // The upper-case code must find the lower-case ".jpg" and pass over the folder "sub".
  const ZT_FileFilter pictures(ZT_FileTypeCode('.', 'J', 'P', 'G'));
  CListOf<ZT_FileSpec> found;
  EXPECT_TRUE(GetFileListOfDirectory(folder, found, 0, &pictures));
  EXPECT_TRUE(found == CListOf<ZT_FileSpec>{file.GetFileSpec()});
  EXPECT_FALSE(GetFileListOfDirectory(file.GetFileSpec(), found));
}

}  // namespace
