// An open compound file, or a storage inside one. A plain value: copies lead to the same file, which stays open as long
// as any of them or a stream lives. One thread uses a file at a time.
#pragma once

#include <memory>

#include "interfaces/assets/asset_access.h"
#include "plugins/sdk/compound/property_sets.h"
#include "plugins/sdk/compound/struct_directory.h"

struct CStatStg {
  CXString name;
  StructEntryType type = StructEntryType::kEmpty;
  uint32_t size = 0;
  uint64_t modified = 0;
  uint64_t created = 0;
  CLSID classID{};
};

enum class StructMode { kRead, kWrite, kCreate };

class CStructStorage {
 public:
  /// Takes a stream or an asset. Ask `StructStgIsStorage` first, since the signature is not tested here.
  static std::optional<CStructStorage> Open(IUnknown* asset, StructMode mode = StructMode::kRead);

  /// Empty when there is no such stream, or nothing in it.
  CInterfacePtr<IDataStream> OpenStream(const CXString& name, bool writable = false) const;
  std::optional<CStructStorage> OpenStorage(const CXString& name) const;
  std::optional<CStatStg> Stat() const;
  /// Succeeds also in a file opened for reading when there is nothing to change.
  bool SetClass(const CLSID& classID);
  /// Empty for a storage inside the file, and for a file opened from a stream.
  CInterfacePtr<IAssetAccess> GetAssetAccess() const { return asset_; }

  std::optional<CStructPropertyStorage> OpenPropertySet(const GUID& format) const;

 private:
  struct File;

  explicit CStructStorage(std::shared_ptr<File> file, uint32_t entry = 0) : file_(std::move(file)), entry_(entry) {}

  std::optional<tStructEntry> find(const CXString& name) const;
  CInterfacePtr<IDataStream> openEntry(const tStructEntry& entry, bool writable) const;

  std::shared_ptr<File> file_;
  uint32_t entry_ = 0;
  CInterfacePtr<IAssetAccess> asset_;
};
