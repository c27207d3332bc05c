// The settings of one catalog. Setters change only the object until `save`. Safe to call from any thread.
#pragma once

#include "platform/com/unknown.h"

class CXString;
struct IAsset;
struct IAssetStoreMgr;
struct IDatabase;
struct IPack;

struct ICatalogProperties : IUnknown {
  static constexpr IID kIID = "1447D220-6416-11D2-BACD-008048E82F96"_guid;

  virtual HRESULT setRestrictedPermissions(bool restricted) = 0;
  virtual HRESULT getRestrictedPermissions(bool* restricted) = 0;
  virtual HRESULT getIsReadOnly(bool* readOnly) = 0;

  virtual HRESULT hasWriteAccessPassword(bool* present) = 0;
  /// For `passwordMatches` (base/security/password_hash.h): a saved password cannot be read back.
  virtual HRESULT getWriteAccessPassword(CXString* password) = 0;
  virtual HRESULT setWriteAccessPassword(const CXString& password) = 0;
  virtual HRESULT clearWriteAccessPassword() = 0;

  virtual HRESULT getName(CXString* name) = 0;
  virtual HRESULT setName(const CXString& name) = 0;
  /// Where the catalog is.
  virtual HRESULT getFullName(CXString* name) = 0;
  virtual HRESULT getKeepDeleted(bool* keep) = 0;
  virtual HRESULT setKeepDeleted(bool keep) = 0;
  virtual HRESULT getNativeThumbnailSize(int32_t* size) = 0;
  virtual HRESULT setNativeThumbnailSize(int32_t size) = 0;
  virtual HRESULT getKeepCategoryNamesUnique(bool* unique) = 0;
  virtual HRESULT setKeepCategoryNamesUnique(bool unique) = 0;

  /// 0 when the location is not used.
  virtual HRESULT getCentralAssetLocationUsage(int32_t* usage) = 0;
  virtual HRESULT setCentralAssetLocationUsage(int32_t usage) = 0;
  virtual HRESULT getCentralAssetLocation(IAssetStoreMgr* stores, IAsset** location) = 0;
  /// Null drops the location and its usage.
  virtual HRESULT setCentralAssetLocation(IAsset* location) = 0;

  /// These two reach the database at once.
  virtual HRESULT getUserPermissions(IPack** permissions) = 0;
  virtual HRESULT setUserPermissions(IPack* permissions) = 0;

  virtual HRESULT load() = 0;
  virtual HRESULT save() = 0;
  virtual HRESULT bind(IDatabase* database) = 0;

  /// 0 for never.
  virtual HRESULT getWriteMetadataToAssets(int32_t* mode) = 0;
  virtual HRESULT setWriteMetadataToAssets(int32_t mode) = 0;
};
