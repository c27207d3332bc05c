// Where a record's asset lives: one part for each store that reaches it, and for each container around it.
// One thread uses a reference and its parts at a time. Objects that are handed out carry a reference.
#pragma once

#include <functional>

#include "base/text/cxstring.h"
#include "interfaces/assets/asset.h"
#include "platform/com/shared_ref.h"
#include "services/heap/object_heap.h"

class CAsset;
class CAssetReferencePart;
class CCatalog;
class CPictaraSession;
class CRecord;
struct ICatalog;

class CAssetReference final : public CObjectHeap {
 public:
  CAssetReference();
  ~CAssetReference() override;

  /// `reference` is an XML asset reference or a path. `parent` and `record` may be null.
  bool initialize(IRef* parent, CPictaraSession* session, const CXString& reference, const CXString& handlingSet);
  bool initialize(IRef* parent, CPictaraSession* session, CAsset* asset, const CXString& handlingSet);
  bool initialize(IRef* parent, CPictaraSession* session, IAsset* asset, CRecord* record);
  void reset() override;

  bool getParent(IRef** parent) const;
  bool getPictaraSession(CPictaraSession** session) const;
  IAsset* peekIAsset() const { return asset_.peek(); }
  bool getAsXML(CXString* text) const;
  uint32_t hashCode() const;
  bool equals(const CAssetReference* other) const;

  /// Parts are counted level by level.
  bool countParts(int32_t* count) const;
  bool getPart(int32_t index, CAssetReferencePart** part);
  bool getPart(const CXString& name, CAssetReferencePart** part);
  bool getPart(const CLSID& store, CAssetReferencePart** part);

  /// With `transfer`, the server may deliver the asset if the user has that right. A reference without a record takes
  /// its rights from `catalog`, which may be null.
  bool getAsset(bool transfer, CCatalog* catalog, CAsset** asset);

 private:
  void bind(IRef* parent, CPictaraSession* session, const CXString& handlingSet);
  bool pointAt(IAssetAccess* access);
  /// `matches` answers S_OK, S_FALSE or a failure.
  bool findPart(const std::function<HRESULT(IAssetRef*)>& matches, CAssetReferencePart** part);
  bool hasPermission(const CXString& permission, ICatalog* catalog, CPictaraSession* catalogSession) const;

  SharedRef<CPictaraSession> session_;
  SharedRef<CRecord> record_;
  SharedRef<IAsset> asset_;
  SharedRef<IRef> parent_;
  CXString handlingSet_;
};
