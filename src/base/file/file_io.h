// Reading, writing and mapping open files, with failures left in the thread's error state.
// An open file or a mapping belongs to one thread at a time and closes itself.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>

#include "base/text/cxstring.h"
#include "platform/system/file.h"

/// Opens an existing file. Readers share it; a writer has it alone (by advisory locks).
bool ofiOpenFile(const CXString& path, platform::FileAccess access, platform::File* file);
bool ofiClose(platform::File& file);
/// A read that ends early at the end of the file succeeds.
bool ofiRead(platform::File& file, size_t count, void* buffer, size_t* bytesRead = nullptr);
bool ofiWrite(platform::File& file, size_t count, const void* bytes);
bool ofiGetPos(const platform::File& file, uint64_t* position);
bool ofiSetPos(platform::File& file, uint64_t position);
bool ofiGetEOF(const platform::File& file, uint64_t* size);
/// Appends zeros, whose room on the disk is reserved. Fails when the file is longer already.
bool ofiEnlargeFile(platform::File& file, uint64_t newSize);
/// Does nothing when the file is shorter already.
bool ofiReduceFile(platform::File& file, uint64_t newSize);
bool ofiFlushFile(platform::File& file);

/// A file made ready for mapping, and the views of it, which end with it at the latest.
class FileMapping {
 public:
  FileMapping() = default;
  FileMapping(const FileMapping&) = delete;
  FileMapping& operator=(const FileMapping&) = delete;
  ~FileMapping() { close(); }

  bool open(const platform::File& file, bool writable);
  /// A count of 0 maps up to the end of the file. Null on failure.
  void* map(uint64_t offset, size_t count, bool writable);
  bool sync(void* address, size_t count);
  bool unmap(void* address);
  bool close();

 private:
  struct View {
    void* pages;
    size_t size;
  };

  platform::File file_;
  bool writable_ = false;
  std::map<char*, View> views_;
};

bool ofiCreateMemMapping(const platform::File& file, bool writable, FileMapping* mapping);
bool ofiMemMap(FileMapping& mapping, uint64_t offset, size_t count, bool writable, void** address);
bool ofiSyncMapping(FileMapping& mapping, void* address, size_t count);
bool ofiMemUnmap(FileMapping& mapping, void* address);
bool ofiCloseMemMapping(FileMapping& mapping);
