// The object model's handle on one asset: a file, a member of a container, or what a URL names.
//
// One thread uses an object at a time. An empty asset fails with `Error::kFileNotFound`. Objects that are handed out
// carry a reference, and keep the asset that made them alive.
#pragma once

#include <vector>

#include "base/memory/handle.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "platform/com/shared_ref.h"
#include "services/heap/object_heap.h"

class CAssetEnumeration;
class CDataStream;
class CPictaraSession;
struct CAppEnv;

class CAsset final : public CObjectHeap {
 public:
  CAsset();
  ~CAsset() override;

  /// `parent` may be null.
  bool initialize(IRef* parent, CPictaraSession* session, IAssetAccess* access, bool mayDelete);
  /// `reference` is an XML asset reference, an ftp or http URL, or a path. An empty set name is the default set.
  bool initialize(IRef* parent, CPictaraSession* session, const CXString& reference, const CXString& handlingSet,
                  bool mayDelete);
  void reset() override;

  /// Null, with the error reported, for an empty asset.
  CInterfacePtr<IAssetAccess> access() const;
  bool getPictaraSession(CPictaraSession** session) const;
  bool getParent(IRef** parent) const;
  uint32_t hashCode() const;

  // ---- Reading
  bool getNameInContainer(CXString* name) const;
  /// The name under which the asset was stored.
  bool getOriginalName(CXString* name) const;
  bool getFileNameExtension(CXString* extension) const;
  bool getMacFileInfo(CXString* type, CXString* creator) const;
  bool getAssetDates(uint32_t* created, uint32_t* modified) const;
  bool hasDataStream(bool* has) const;
  bool isSameAsset(const CAsset* other, bool* same) const;
  bool getFilePath(CXString* path) const;
  /// Without `data`, the resource fork.
  bool openStream(bool data, StreamMode mode, CDataStream** stream) const;

  // ---- Changing
  bool deleteAsset();
  bool copyFrom(const CAsset* source);
  /// The asset's metadata side files follow.
  bool rename(const CXString& name, bool makeUnique);
  bool createSubAsset(const CAsset* source, CAsset** created);
  bool createSubAsset(const StreamAssetDescription& description, CAsset** created);

  // ---- Related assets
  /// Succeeds with null for an asset that has none.
  bool getContainer(CAsset** container);
  bool getSubAssets(CAssetEnumeration** assets);
  bool getSubAssetByName(const CXString& name, CAsset** asset);
  /// In a worker process.
  bool convert(const CAsset* destination, const CXString& parameters, const CLSID& converter, CAsset** converted);
  bool redirect(const CXString& conversion, const CLSID& converter, CAsset** redirected);

  // ---- The check-in history. For an asset that is not `versioned`, these succeed and do nothing.
  bool getVersionNumbers(bool* versioned, std::vector<int32_t>* versions) const;
  bool useVersion(int32_t version, bool* versioned, int32_t* previous);
  bool getCheckinDate(bool* versioned, uint32_t* date) const;
  bool getCheckinUser(bool* versioned, CXString* user) const;
  bool getCheckinComment(bool* versioned, CXString* comment) const;
  bool setCheckinComment(const CXString& comment, bool* versioned);
  /// The caller disposes of the handle.
  bool getCheckinThumbnail(bool* versioned, Handle* thumbnail) const;

 private:
  CAppEnv* environment() const;
  bool wrap(IAssetAccess* access, bool mayDelete, CAsset** asset);
  bool copyIntoNewChild(IAssetAccess* source, CAsset** created);
  bool getVersionInfo(bool* versioned, uint32_t* date, CXString* user, CXString* comment) const;

  SharedRef<CPictaraSession> session_;
  SharedRef<IAssetAccess> access_;
  SharedRef<IRef> parent_;
  bool mayDelete_ = true;
  CXString handlingSet_;
};
