// A file whose operations throw ZT_PlfrmErrorException when they fail, and filtered listings of folders. A file belongs
// to one thread at a time, and is closed when it is destroyed.
#pragma once

#include <span>
#include <vector>

#include "base/containers/list_of.h"
#include "framework/core/reference_counted.h"
#include "framework/files/file_spec.h"
#include "platform/system/file.h"

/// Bits of an access value.
inline constexpr uint32_t kZT_FileRead = 0x80000000;
inline constexpr uint32_t kZT_FileWrite = 0x40000000;
/// The error number of a failed input or output.
inline constexpr int32_t kZT_IOError = -36;

enum ZT_E_FILE_POSITION : int32_t { kFile_FromStart = 0, kFile_FromCurrent = 1, kFile_FromEnd = 2 };

class ZT_File {
 public:
  ZT_File() = default;
  explicit ZT_File(const ZT_FileSpec& spec) : spec_(spec) {}
  virtual ~ZT_File() = default;

  ZT_FileSpec GetFileSpec() const { return spec_; }
  void SetFileSpec(const ZT_FileSpec& spec) { spec_ = spec; }
  /// The descriptor, or -1.
  int GetRefNumber() const { return file_.descriptor(); }
  bool IsOpen() const { return bool(file_); }

  /// Leaves an empty, closed file.
  virtual void Create(uint32_t access, int32_t, int32_t, bool replace);
  virtual void Create(const ZT_FileSpec& spec, uint32_t access, int32_t, int32_t, bool replace);
  /// This and Close report nothing.
  virtual void Delete();
  virtual void Open(uint32_t access);
  virtual void Close() { file_.close(); }
  virtual int64_t SetPosition(ZT_E_FILE_POSITION from, int64_t distance);
  virtual int64_t GetPosition() const;
  /// `count` becomes the number of bytes read.
  virtual void Read(void* buffer, int32_t* count);
  virtual void Write(const void* buffer, int32_t* count);
  /// Also cuts off what follows.
  virtual void WriteAll(const void* buffer, int32_t* count);
  int64_t GetLength() const;
  void SetLength(int64_t length);

 private:
  ZT_FileSpec spec_;
  platform::File file_;
};

/// A set of the codes that ZT_FileSystem::GetFileType gives.
class ZT_FileFilter : public ZT_M_ReferenceCounted {
 public:
  ZT_FileFilter() = default;
  explicit ZT_FileFilter(uint32_t type) : types_{type} {}
  explicit ZT_FileFilter(std::span<const uint32_t> types) : types_(types.begin(), types.end()) {}

  virtual bool Matches(const ZT_FileSpec& file) const;

 private:
  std::vector<uint32_t> types_;
};

/// Appends the folder's entries, sorted by name. False when it cannot be read.
bool GetFileListOfDirectory(const ZT_FileSpec& folder, CListOf<ZT_FileSpec>& list, int32_t /*flags*/ = 0,
                            const ZT_FileFilter* filter = nullptr);
