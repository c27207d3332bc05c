// One store's way to one level of an asset. It keeps its reference alive. One thread uses it at a time.
#pragma once

#include <span>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_ref.h"
#include "services/heap/object_heap.h"

class CAssetReference;
class CPictaraSession;

class CAssetReferencePart final : public CObjectHeap {
 public:
  CAssetReferencePart();
  ~CAssetReferencePart() override;

  bool initialize(CPictaraSession* session, IAssetRef* part, CAssetReference* owner, int32_t level);
  void reset() override;

  bool getPictaraSession(CPictaraSession** session) const;
  bool getAssetStorageUID(CLSID* store) const;
  bool getLevel(int32_t* level) const;
  bool getName(CXString* name) const;
  bool getDisplayString(CXString* text) const;

  // ---- The binary form, which is the store's own
  bool getAsDataStream(IDataStream** stream) const;
  bool getData(std::vector<uint8_t>* bytes) const;
  bool getBinaryData(Handle bytes) const;
  bool setBinaryData(std::span<const uint8_t> bytes);

 private:
  bool checkConsistency() const;

  CRefPtr<CPictaraSession> session_;
  CInterfacePtr<IAssetRef> part_;
  CRefPtr<CAssetReference> owner_;
  int32_t level_ = -1;
};
