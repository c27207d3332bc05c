// The settings of one catalog, changed in memory and saved all at once. Safe to call from any thread. Its lock is
// never held during a call to the database, which has it reload from inside a notification.
#pragma once

#include <mutex>
#include <optional>
#include <vector>

#include "access/catalog/bound_database.h"
#include "interfaces/catalog/catalog_properties.h"
#include "platform/com/com_object.h"

class CCatalogProperties final : public ComObject<ICatalogProperties> {
 public:
  CCatalogProperties(IUserInfo* user, ITable* records) : binding_{nullptr, user, nullptr, records} {}

  // ICatalogProperties
  HRESULT setRestrictedPermissions(bool restricted) override;
  HRESULT getRestrictedPermissions(bool* restricted) override;
  HRESULT getIsReadOnly(bool* readOnly) override;
  HRESULT hasWriteAccessPassword(bool* present) override;
  HRESULT getWriteAccessPassword(CXString* password) override;
  HRESULT setWriteAccessPassword(const CXString& password) override;
  HRESULT clearWriteAccessPassword() override;
  HRESULT getName(CXString* name) override;
  HRESULT setName(const CXString& name) override;
  HRESULT getFullName(CXString* name) override;
  HRESULT getKeepDeleted(bool* keep) override;
  HRESULT setKeepDeleted(bool keep) override;
  HRESULT getNativeThumbnailSize(int32_t* size) override;
  HRESULT setNativeThumbnailSize(int32_t size) override;
  HRESULT getKeepCategoryNamesUnique(bool* unique) override;
  HRESULT setKeepCategoryNamesUnique(bool unique) override;
  HRESULT getCentralAssetLocationUsage(int32_t* usage) override;
  HRESULT setCentralAssetLocationUsage(int32_t usage) override;
  HRESULT getCentralAssetLocation(IAssetStoreMgr* stores, IAsset** location) override;
  HRESULT setCentralAssetLocation(IAsset* location) override;
  HRESULT getUserPermissions(IPack** permissions) override;
  HRESULT setUserPermissions(IPack* permissions) override;
  HRESULT load() override;
  HRESULT save() override;
  HRESULT bind(IDatabase* database) override;
  HRESULT getWriteMetadataToAssets(int32_t* mode) override;
  HRESULT setWriteMetadataToAssets(int32_t mode) override;

 private:
  struct Settings {
    static constexpr int32_t kDefaultThumbnailSize = 256;

    bool readFrom(const BoundDatabase& catalog);
    bool writeTo(const BoundDatabase& catalog, const Settings& loaded) const;
    bool readPack(IPack* pack);
    bool writePack(IPack* pack, const Settings& loaded) const;
    void follow(const Settings& known, const Settings& present);

    bool restrictedPermissions = false;
    bool keepDeleted = true;
    bool uniqueCategoryNames = false;
    int32_t thumbnailSize = kDefaultThumbnailSize;
    int32_t writeMetadata = 1;
    int32_t locationUsage = 0;
    CXString password;  ///< As it is stored, or as it was typed when it has been set since.
    CXString name;
    CXString fullName;
    std::optional<std::vector<uint8_t>> location;
  };

  template <class T>
  HRESULT get(T Settings::*setting, T* value) const;
  template <class T>
  HRESULT set(T Settings::*setting, const std::type_identity_t<T>& value);
  /// Null, with the reason reported, while none is bound.
  CInterfacePtr<IDatabase> database() const;

  mutable std::mutex lock_;
  BoundDatabase binding_;
  Settings settings_;
  Settings loaded_;
  int32_t saving_ = 0;
  uint64_t begun_ = 0;   ///< So many times somebody has begun to read, or has saved.
  uint64_t latest_ = 0;  ///< The one of these that `loaded_` comes from.
};
