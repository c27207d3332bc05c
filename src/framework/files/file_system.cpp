/*
 * Turns specs into UTF-8 paths and hands them to the platform layer, which does the work on the
 * disk. It also holds the two spec methods that need more than path text, GetType and GetVolume.
 * The type comes from the spec's flag and name alone, so it can be asked for a file that does not
 * exist, while sizes and existence are looked up at each call.
 */
#include "framework/files/file_system.h"

#include "framework/core/utilities.h"
#include "framework/files/file_request.h"
#include "framework/files/volume.h"
#include "platform/system/file_system.h"
#include "platform/system/folders.h"

namespace {

constexpr int32_t kLargeIconEdge = 32;
constexpr int32_t kSmallIconEdge = 16;

std::string pathOf(const ZT_FileSpec& spec) { return spec.GetFullPath().toUtf8(); }

}  // namespace

uint32_t ZT_FileSpec::GetType() const { return ZT_FileSystem::GetFileType(*this); }

std::unique_ptr<ZT_Volume> ZT_FileSpec::GetVolume() const {
  // Every valid spec gets the root volume, whatever its path, because all files lie in one tree.
  return IsValid() ? std::make_unique<ZT_Volume>(ZT_Volume::kRoot) : nullptr;
}

std::unique_ptr<ZT_FileSpec> ZT_FileSystem::GetTempFolder_DeleteMe() {
  return std::make_unique<ZT_FileSpec>(platform::absolutePath(platform::temporaryFolder()), true);
}

ZT_FileSpec ZT_FileSystem::CreateDirectoryA(const ZT_FileSpec& parent, const CXString& name) {
  const ZT_FileSpec folder = parent.GetChildSpec(name, true);
  // An existing folder is reused. The spec is returned without a word on whether creation worked;
  // DirectoryExists tells.
  if (!DirectoryExists(folder)) platform::createFolder(pathOf(folder));
  return folder;
}

int16_t ZT_FileSystem::RemoveDirectoryA(const ZT_FileSpec& folder) {
  return platform::removeEmptyFolder(pathOf(folder)) ? 0 : 1;
}

bool ZT_FileSystem::DirectoryExists(const ZT_FileSpec& folder) {
  return folder.IsValid() && platform::isFolder(pathOf(folder));
}

void ZT_FileSystem::CopyFileA(const ZT_FileSpec& source, const ZT_FileSpec& destination, bool replace) {
  platform::copyFile(pathOf(source), pathOf(destination),
                     replace ? platform::Existing::kReplace : platform::Existing::kKeep);
}

void ZT_FileSystem::DeleteFileA(const ZT_FileSpec& file) { platform::removeFile(pathOf(file)); }

int64_t ZT_FileSystem::GetFileSize(const ZT_FileSpec& file) {
  const auto status = file.IsDirectory() ? std::nullopt : platform::fileStatus(pathOf(file));
  // The spec's flag is only its creator's word, so the kind on disk is checked too: a folder or a
  // device under an unflagged spec counts as 0.
  return status && status->kind == platform::FileKind::kRegular ? static_cast<int64_t>(status->size) : 0;
}

uint32_t ZT_FileSystem::GetFileType(const ZT_FileSpec& file) {
  constexpr size_t kCodeLength = 4;
  if (file.IsDirectory()) return kZT_DirectoryType;
  const std::string name = ZT_UpperCase(file.GetFileName().toUtf8());
  if (name.size() < kCodeLength) return 0;
  // The length check above keeps this pointer inside the name. "a.jpg" ends in ".JPG" and gets a
  // code; "a.jpeg" ends in "JPEG" and "a.gz" in "A.GZ", so both give 0.
  const char* code = name.data() + name.size() - kCodeLength;
  return code[0] == '.' ? ZT_FileTypeCode(code[0], code[1], code[2], code[3]) : 0;
}

gui::Image ZT_FileSystem::GetLargeIcon_Win(const ZT_FileSpec& file) {
  return fileIcon(file.GetFullPath(), kLargeIconEdge);
}

gui::Image ZT_FileSystem::GetSmallIcon_Win(const ZT_FileSpec& file) {
  return fileIcon(file.GetFullPath(), kSmallIconEdge);
}

int16_t ZT_FileSystem::ShortToLongPath(const char* path, std::string* destination) {
  if (!path || !destination) return 0;
  *destination = path;
  if (platform::exists(path)) return 0;
  while (!destination->empty() && !platform::exists(*destination)) {
    // Dropping the last character first removes a trailing separator, so that rfind finds the one
    // before it. With only "/a/" present, "/a/b/c" becomes "/a/b/" and then "/a/". Without any
    // separator rfind gives npos, which plus 1 is 0, so the text empties and the loop ends.
    destination->pop_back();
    destination->resize(destination->rfind('/') + 1);
  }
  return -1;
}
