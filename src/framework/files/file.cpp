/*
 * Turns failed outcomes of the platform's file calls into exceptions by passing them through
 * require, which otherwise hands the outcome on. Reading, writing and seeking share the position
 * of the open file. Listing a folder is different: it answers false instead of throwing.
 */
#include "framework/files/file.h"

#include <cerrno>

#include "framework/core/exceptions.h"
#include "framework/files/file_system.h"
#include "platform/system/file_system.h"

namespace {

// As a default argument, __builtin_LINE() gives the line of the call, so the exception names the
// operation that failed and not this helper.
template <class Outcome>
Outcome require(Outcome outcome, int32_t error = kZT_IOError, int line = __builtin_LINE()) {
  if (!outcome) throw ZT_PlfrmErrorException(__FILE__, line, error);
  return outcome;
}

/// The same, with the system's own error number.
template <class Outcome>
Outcome requireOfSystem(Outcome outcome, int line = __builtin_LINE()) {
  // Reads errno straight after the failed call; anything done in between could overwrite it.
  return require(outcome, errno, line);
}

platform::FileAccess accessOf(uint32_t access) {
  // Without the write bit a file is opened for reading, even when the read bit is missing too.
  if (!(access & kZT_FileWrite)) return platform::FileAccess::kRead;
  return access & kZT_FileRead ? platform::FileAccess::kReadWrite : platform::FileAccess::kWrite;
}

}  // namespace

void ZT_File::Create(uint32_t, int32_t, int32_t, bool replace) {
  const auto creation = replace ? platform::FileCreation::kCreateOrTruncate : platform::FileCreation::kCreateNew;
  // The opened file is a temporary that is not kept in file_, so it is closed again at the end of
  // this statement.
  require(platform::File::open(spec_.GetFullPath().toUtf8(), platform::FileAccess::kWrite, creation));
}

void ZT_File::Create(const ZT_FileSpec& spec, uint32_t access, int32_t, int32_t, bool replace) {
  spec_ = spec;
  Create(access, 0, 0, replace);
}

void ZT_File::Delete() { ZT_FileSystem::DeleteFileA(spec_); }

void ZT_File::Open(uint32_t access) {
  file_ = require(platform::File::open(spec_.GetFullPath().toUtf8(), accessOf(access)));
}

int64_t ZT_File::SetPosition(ZT_E_FILE_POSITION from, int64_t distance) {
  // In a file of 100 bytes, -10 from the end gives 90. At position 40, -50 from the current place
  // gives -10, which throws before anything has moved.
  const int64_t position = distance + (from == kFile_FromEnd       ? GetLength()
                                       : from == kFile_FromCurrent ? GetPosition()
                                                                   : 0);
  require(position >= 0, EINVAL);
  requireOfSystem(file_.seek(position));
  return position;
}

int64_t ZT_File::GetPosition() const { return static_cast<int64_t>(*requireOfSystem(file_.position())); }
int64_t ZT_File::GetLength() const { return static_cast<int64_t>(*require(file_.size())); }

void ZT_File::Read(void* buffer, int32_t* count) {
  // The count goes in as the room in the buffer and comes out as what was read: 100 becomes 30
  // when only 30 bytes are left.
  require(buffer && count && *count >= 0);
  *count = static_cast<int32_t>(*require(file_.read(buffer, *count)));
}

void ZT_File::Write(const void* buffer, int32_t* count) {
  require(buffer && count && *count >= 0);
  require(file_.write(buffer, *count));
}

void ZT_File::WriteAll(const void* buffer, int32_t* count) {
  Write(buffer, count);
  // The position is now just behind the written bytes: 10 bytes written at the start of a file of
  // 50 leave 10.
  require(file_.resize(GetPosition()));
}

// Seeking comes first, so a negative length throws before the file is resized, and the position
// ends up at the new end.
void ZT_File::SetLength(int64_t length) { requireOfSystem(file_.resize(SetPosition(kFile_FromStart, length))); }

bool ZT_FileFilter::Matches(const ZT_FileSpec& file) const {
  // A filter without types matches nothing, whereas a null filter lets every entry through.
  return std::ranges::count(types_, ZT_FileSystem::GetFileType(file)) != 0;
}

bool GetFileListOfDirectory(const ZT_FileSpec& folder, CListOf<ZT_FileSpec>& list, int32_t,
                            const ZT_FileFilter* filter) {
  const auto names = platform::listFolder(folder.GetFullPath().toUtf8());
  if (!names) return false;
  for (const std::string& name : *names) {
    ZT_FileSpec entry = folder.GetChildSpec(name, false);
    // Marked before the filter is asked, so that it sees the entry as it will be listed.
    entry.SetAsDirectory(ZT_FileSystem::DirectoryExists(entry));
    if (!filter || filter->Matches(entry)) list.append(entry);
  }
  return true;
}
