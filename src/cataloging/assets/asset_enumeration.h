// Yields, once, the assets of a container or of a list. One thread uses an object at a time.
#pragma once

#include "interfaces/assets/asset_action.h"
#include "services/heap/object_heap.h"

class CAsset;
class CPictaraSession;

class CAssetEnumeration final : public CObjectHeap {
 public:
  CAssetEnumeration();
  ~CAssetEnumeration() override;

  /// `mayDelete` passes on to the assets.
  bool initialize(CPictaraSession* session, IAssetParser* parser, bool mayDelete = true);
  bool initialize(CPictaraSession* session, IAssetAccessCollection2* collection);
  void reset() override;

  bool getPictaraSession(CPictaraSession** session) const;
  bool hasMoreAssets(bool* more);
  /// Succeeds with null at the end.
  bool getNextAsset(CAsset** asset);

 private:
  bool loadNextAsset();
  HRESULT fetchNext();

  CRefPtr<CPictaraSession> session_;
  CInterfacePtr<IAssetParser> parser_;
  CInterfacePtr<IAssetAccessCollection2> collection_;
  CInterfacePtr<IAssetAccess> pending_;
  bool mayDelete_ = true;
  bool ended_ = false;
  int32_t count_ = 0;
  int32_t next_ = 0;
};
