// What a catalog keeps of a member: its path in the archive. The archive's own reference comes from another store.
#pragma once

#include "plugins/sdk/store/pack_reference.h"
#include "plugins/stores/zip/zip_archive.h"

class CZipAssetRef final : public CPackReference {
 public:
  explicit CZipAssetRef(ZipStoreContext context, Pack state = {});
  /// `path` is the stored name of a member, and `repetition` tells it from others with that name.
  CZipAssetRef(ZipStoreContext context, std::string_view path, size_t repetition);

  HRESULT Resolve(uint32_t flags, IAssetAccess* container, IAssetAccess** asset) override;

 private:
  bool isReference(PackView record) const override;
  std::optional<CXString> location() const override;

  const ZipStoreContext context_;
};
