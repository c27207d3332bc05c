// Operations on files and folders by their specs. Those without a result do not report failure. Any thread, except for
// the icons, which need the main thread.
#pragma once

#include <bit>
#include <memory>

#include "framework/files/file_spec.h"
#include "platform/gui/image.h"

/// Four characters, in the order in which they lie in memory.
constexpr uint32_t ZT_FileTypeCode(char a, char b, char c, char d) {
  const char characters[] = {a, b, c, d};
  return std::bit_cast<uint32_t>(characters);
}

inline constexpr uint32_t kZT_DirectoryType = ZT_FileTypeCode('D', 'I', 'R', ' ');

class ZT_FileSystem {
 public:
  static std::unique_ptr<ZT_FileSpec> GetTempFolder_DeleteMe();
  static ZT_FileSpec CreateDirectoryA(const ZT_FileSpec& parent, const CXString& name);
  /// 0, or 1 when the folder is missing or not empty.
  static int16_t RemoveDirectoryA(const ZT_FileSpec& folder);
  static bool DirectoryExists(const ZT_FileSpec& folder);
  static void CopyFileA(const ZT_FileSpec& source, const ZT_FileSpec& destination, bool replace);
  static void DeleteFileA(const ZT_FileSpec& file);
  /// 0 for a folder and for a missing file.
  static int64_t GetFileSize(const ZT_FileSpec& file);

  /// ".JPG" for a name with a three-letter extension, kZT_DirectoryType for a folder's spec, else 0.
  static uint32_t GetFileType(const ZT_FileSpec& file);
  // A file's type follows from its name, and it has no creator.
  static uint32_t GetFileCreator(const ZT_FileSpec&) { return 0; }
  static void SetFileTypeAndCreator(const ZT_FileSpec&, uint32_t, uint32_t) {}
  static void SetFileType(const ZT_FileSpec&, uint32_t) {}
  static void SetFileCreator(const ZT_FileSpec&, uint32_t) {}

  /// The desktop's icon for the file.
  static gui::Image GetLargeIcon_Win(const ZT_FileSpec& file);
  static gui::Image GetSmallIcon_Win(const ZT_FileSpec& file);
  /// Names have only one form, so this copies the path: 0, or -1 and only the part that exists.
  static int16_t ShortToLongPath(const char* path, std::string* destination);
};
