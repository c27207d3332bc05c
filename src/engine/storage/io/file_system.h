// The one seam between the storage layer and the operating system. The crash tests plug in here.
// Everything throws StorageError. Reads may run side by side with any other call; writes must not overlap each other.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/storage/io/bytes.h"

namespace storage {

class File {
 public:
  virtual ~File() = default;

  virtual bool isWritable() const = 0;
  virtual uint64_t size() = 0;
  /// What lies beyond the end of the file reads as zeros.
  virtual void read(uint64_t offset, MutableBytes bytes) = 0;
  virtual void write(uint64_t offset, Bytes bytes) = 0;
  /// Growing claims the disk space at once, so that a full disk shows here and not in a later write.
  virtual void resize(uint64_t size) = 0;
  virtual void sync() = 0;

  /// What a file keeps when it is renamed, and no other gets, even after it has been deleted. 0 if that is unknown.
  /// The upper half tells when the file was made, the lower one is its number.
  virtual uint64_t identity() { return 0; }
  /// Where the file lies now, as others may rename it or the folders above it. Empty once it has been deleted.
  virtual std::string path() { return {}; }
  /// Free bytes on the volume, as far as this process may add them to the file.
  virtual uint64_t freeSpace() { return 0; }
};

enum class OpenMode {
  kExisting,  ///< Writable where the file and its folder allow it, else read-only.
  kCreate,    ///< A new or emptied file whose name survives a power cut.
};

class FileSystem {
 public:
  virtual ~FileSystem() = default;

  /// A writable file is locked against every other user, a read-only one against writers.
  virtual std::unique_ptr<File> open(const std::string& path, OpenMode mode) = 0;
  /// An existing file, to read it without keeping anybody from using it.
  virtual std::unique_ptr<File> peek(const std::string& path) = 0;
  /// As kCreate, for a file that takes content of `original` and so must not be readable by more people.
  virtual std::unique_ptr<File> createLike(const std::string& path, const std::string& /*original*/) {
    return open(path, OpenMode::kCreate);
  }
  /// A private file that vanishes when it is closed. `path` ends in "XXXXXX", which is replaced.
  virtual std::unique_ptr<File> createTemporary(std::string& path) = 0;
  /// Throws when nobody can tell.
  virtual bool exists(const std::string& path) = 0;
  /// Whether a file may be renamed over an open one. Elsewhere that fails, and can cost the open file.
  virtual bool canReplaceOpenFile(const std::string& /*path*/) { return true; }
  /// These two are durable when they return.
  virtual void remove(const std::string& path) = 0;
  virtual void rename(const std::string& from, const std::string& to) = 0;
  /// The path with symbolic links followed, so that every name of a file leads to the same journal.
  virtual std::string resolve(const std::string& path) { return path; }

  struct Entry {
    std::string path;
    uint32_t number;  ///< As in the file's identity.
  };
  /// Everything in the folder that holds `path`; nothing when this user may not list it. Throws when nobody can tell.
  virtual std::vector<Entry> listFolderOf(const std::string& path) = 0;
};

FileSystem& posixFileSystem();

}  // namespace storage
