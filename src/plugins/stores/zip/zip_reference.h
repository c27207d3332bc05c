// What a catalog keeps of a member: its path in the archive, and what it holds. The archive's own reference comes from
// another store.
#pragma once

#include "interfaces/assets/outdated_reference.h"
#include "interfaces/assets/placed_reference.h"
#include "plugins/sdk/store/pack_reference.h"
#include "plugins/stores/zip/zip_archive.h"

struct IZipMember;

class CZipAssetRef final : public ComDerived<CPackReference, IOutdatedReference, IPlacedReference> {
 public:
  explicit CZipAssetRef(ZipStoreContext context, Pack state = {});
  CZipAssetRef(ZipStoreContext context, IZipMember& member, IAssetAccess* asset);

  /// Finds the member wherever it has moved to in its archive.
  HRESULT Resolve(uint32_t flags, IAssetAccess* container, IAssetAccess** asset) override;
  bool IsOutdated(IAssetAccess* member) override;
  bool NoteGone() override;

 private:
  bool isReference(PackView record) const override;
  std::optional<CXString> location() const override;

  const ZipStoreContext context_;
};
