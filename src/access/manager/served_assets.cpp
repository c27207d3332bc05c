#include "access/manager/served_assets.h"

#include "access/catalog/record_values.h"
#include "access/manager/server_volumes.h"
#include "base/file/path.h"
#include "base/system/system_paths.h"
#include "base/util/scope_guard.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/database/collection.h"
#include "interfaces/database/database.h"
#include "interfaces/database/field_properties.h"
#include "interfaces/database/table.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/table_names.h"
#include "platform/gui/composed_text.h"
#include "platform/system/file.h"
#include "platform/system/file_system.h"
#include "platform/system/mounts.h"

namespace served_assets {
namespace {

CInterfacePtr<IAsset> loadAsset(IAssetStoreMgr* stores, IRecord* record, int32_t field) {
  const auto reference = record_values::bytes(record, field);
  CInterfacePtr<IAsset> asset;
  if (!reference || FAILED(stores->NewAsset(asset.out())) ||
      FAILED(asset->LoadFromStream(newMemoryStream(*reference)))) {
    return nullptr;
  }
  return asset;
}

std::optional<int32_t> findField(IFieldProperties* fields, const GUID& guid) {
  int32_t id = 0;
  bool found = false;
  if (FAILED(fields->findFieldByGUID(guid, &id, nullptr, nullptr, nullptr, &found)) || !found) return std::nullopt;
  return id;
}

/// The file that the asset is, or in which it lies. Nothing for one that is in no file.
std::optional<std::string> fileOf(IAssetAccess* access) {
  if (const auto file = queryInterface<IWinFileAssetAccess>(access)) {
    CXString path;
    return SUCCEEDED(file->GetPath(&path)) ? std::optional(nativePath(path)) : std::nullopt;
  }
  const auto member = queryInterface<IAssetAccessInAsset>(access);
  CInterfacePtr<IAssetAccess> container;
  return member && SUCCEEDED(member->GetContainerAsset(container.out())) ? fileOf(container) : std::nullopt;
}

bool liesIn(const std::string& path, const std::string& folder) {
  const auto resolved = platform::realPath(folder);
  return resolved && platform::pathBelow(path, *resolved);
}

/// A catalog, or a journal: one that was set aside still has pages of its catalog.
bool isPartOfCatalog(const std::string& path) {
  const size_t end = path.rfind("-journal");
  const std::string catalog = path.substr(0, end);
  return server_volumes::isCatalogFile(catalog) ||
         (end != path.npos && (catalog.ends_with(".kcf") || platform::isFileHeld(catalog)));
}

/// Where no pictures lie, but the secrets of a machine and its accounts: keys, passwords and histories.
bool isHiddenPlace(const std::string& path) {
  constexpr const char* kSystemFolders[] = {"/etc", "/proc", "/sys", "/dev"};
  return path.find("/.") != std::string::npos || std::ranges::any_of(kSystemFolders, [&](const char* folder) {
           return platform::pathBelow(path, folder).has_value();
         });
}

}  // namespace

bool isOpenToUsers(IAsset* asset, AssetUse use) {
  CInterfacePtr<IAssetAccess> access;
  if (FAILED(asset->GetAssetAccess(0, access.out()))) return false;
  const auto file = fileOf(access);
  if (!file) return true;
  const auto path = platform::realPath(*file);
  return path && isFileOpenToUsers(*path, use);
}

bool isFileOpenToUsers(const std::string& path, AssetUse use) {
  if ((use != AssetUse::kModifyOn && platform::isFileHeld(path)) || isPartOfCatalog(path)) return false;
  if (!liesIn(path, nativePath(ospGetCatalogsDir()))) {
    if (liesIn(path, platform::parentPath(nativePath(ospGetUserConfDir())))) return false;
    if (isHiddenPlace(path) && !server_volumes::isOnFavorite(path)) return false;
  }
  return !modifies(use) || server_volumes::resolve(path);
}

bool isAssetOfRecord(IDatabase* catalog, IQuery* filter, IAssetStoreMgr* stores, IAsset* asset) {
  CInterfacePtr<IAssetAccess> access;
  CInterfacePtr<ITable> table;
  CXString name;
  if (FAILED(asset->GetAssetAccess(0, access.out())) || FAILED(access->GetName(&name)) ||
      FAILED(catalog->getTable(table_name::kAssetRecords, table.out()))) {
    return false;
  }
  const auto properties = table.as<IFieldProperties>();
  const auto nameField = properties ? findField(properties, record_field_uid::kAssetName) : std::nullopt;
  const auto referenceField = properties ? findField(properties, record_field_uid::kAssetRef) : std::nullopt;
  const auto query = newQuery(table_name::kAssetRecords);
  const auto restricted = queryInterface<IEnterpriseDatabase>(catalog);
  // Records hold the name in composed form, but older ones as it is on the disk.
  const auto allowName = [&](const CXString& form) {
    return SUCCEEDED(query->addFieldCondition(Combination::kOr, *nameField, nullptr, QueryOperator::kEqual,
                                              pack_type::kUnicode, form.data(),
                                              static_cast<int32_t>(form.length() * sizeof(char16_t))));
  };
  if (!nameField || !referenceField || !query || !restricted || !allowName(name) ||
      !allowName(gui::composedText(name))) {
    return false;
  }

  CInterfacePtr<ICollection> records;
  if (FAILED(restricted->createCollection(query, false, filter, records.out()))) return false;
  const ScopeGuard close([&] { records->close(); });
  const auto fields = newIDList(std::span(&*referenceField, 1));
  records->setPosition(-1);  // Each step moves first.
  for (CInterfacePtr<IRecord> record; SUCCEEDED(records->nextRecord(fields, record.out())) && record;) {
    const auto own = loadAsset(stores, record, *referenceField);
    bool same = false;
    if (own && SUCCEEDED(own->IsSameAsset(asset, 0, &same)) && same) return true;
  }
  return false;
}

CInterfacePtr<IAsset> containerOf(IAssetStoreMgr* stores, IAsset* asset) {
  CInterfacePtr<IAssetAccess> access;
  if (FAILED(asset->GetAssetAccess(0, access.out()))) return nullptr;
  const auto member = access.as<IAssetAccessInAsset>();
  CInterfacePtr<IAssetAccess> container;
  CInterfacePtr<IAsset> found;
  if (!member || FAILED(member->GetContainerAsset(container.out())) || FAILED(stores->NewAsset(found.out()))) {
    return nullptr;
  }
  return SUCCEEDED(found.as<IAsset3>()->SetFromAssetAccess2(container, false)) ? found : nullptr;
}

}  // namespace served_assets
