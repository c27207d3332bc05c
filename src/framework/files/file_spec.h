// The name of a file or a folder: a full path and what its creator said it is. A plain value that never touches the
// disk.
#pragma once

#include <memory>

#include "base/text/cxstring.h"

class ZT_Volume;

class ZT_FileSpec {
 public:
  ZT_FileSpec() = default;
  explicit ZT_FileSpec(CXString path, bool isDirectory = false) : isDirectory_(isDirectory), path_(std::move(path)) {}
  ZT_FileSpec(const ZT_FileSpec& parent, const CXString& name, bool isDirectory)
      : ZT_FileSpec(parent.GetChildSpec(name, isDirectory)) {}
  ZT_FileSpec(const ZT_FileSpec&) = default;
  ZT_FileSpec& operator=(const ZT_FileSpec&) = default;
  virtual ~ZT_FileSpec() = default;

  /// Compares the paths only.
  bool operator==(const ZT_FileSpec& other) const { return path_ == other.path_; }

  bool IsValid() const { return !path_.isEmpty(); }
  bool IsDirectory() const { return isDirectory_; }
  void SetAsDirectory(bool isDirectory = true) { isDirectory_ = isDirectory; }
  static constexpr char GetDirectorySeparator() { return '/'; }

  CXString GetFullPath() const { return path_; }
  void GetFullPath(CXString& path) const { path = path_; }
  /// The text after the last separator.
  CXString GetFileName() const;
  void GetName(CXString& name) const { name = GetFileName(); }
  /// The text before the last separator; the root keeps its own.
  CXString GetFilePath() const;
  void GetPath(CXString& path) const { path = GetFilePath(); }
  /// Invalid for the root and for a bare name.
  ZT_FileSpec GetParentDirectorySpec() const;
  ZT_FileSpec GetChildSpec(const CXString& name, bool isDirectory) const;
  /// See ZT_FileSystem::GetFileType.
  uint32_t GetType() const;
  /// Null for an invalid spec.
  std::unique_ptr<ZT_Volume> GetVolume() const;

  void WrapSpec(const CXString& path, bool isDirectory = false) { *this = ZT_FileSpec(path, isDirectory); }
  void WrapSpec(const ZT_FileSpec& parent, const CXString& name, bool isDirectory);
  void WrapSpec(const CXString& name, const CXString& directoryPath, bool isDirectory);
  void SetName(const CXString& name) { WrapSpec(name, GetFilePath(), isDirectory_); }
  void Reset() { *this = ZT_FileSpec(); }

 private:
  bool isDirectory_ = false;
  CXString path_;
};
