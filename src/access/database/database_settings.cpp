/*
 * Turns the settings of a catalog into one pack and applies such a pack to the catalog again.
 * Reading gathers the name, the stored properties, the descriptions of both tables and the
 * statistics, and gives nothing if one part fails. Applying goes through name, stored properties,
 * record recovery and fields in that order, and treats most absent keys as "leave as it is".
 * `SettingsVersion::of` condenses the same settings into a number that can be compared to notice a
 * change.
 */
#include "access/database/database_settings.h"

#include <cstring>
#include <span>

#include "base/security/md5.h"
#include "base/values/pack_access.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/users/permission_names.h"
#include "services/utilities/pack_comparison.h"

namespace {

namespace stored_key = catalog_property;
using namespace settings_key;
using Bytes = std::vector<uint8_t>;

/// The pack holds its switches as numbers.
int32_t asNumber(bool on) { return on ? 1 : 0; }

bool putStoredSettings(IDatabase* database, IPack* settings) {
  CInterfacePtr<IPack> stored;
  if (FAILED(database->getCatalogProperties(stored.out()))) return false;
  // These two stay optional: if the catalog does not store them, the pack gets no entry. Mode,
  // option and location are always put, as 0, off and empty if need be.
  const auto uniqueNames = packs::find<bool>(stored, stored_key::kUniqueCategoryNames);
  const auto mirroring = packs::findPack(stored, stored_key::kMirroring);
  return packs::put(settings, kAssetLocationMode,
                    packs::find<int32_t>(stored, stored_key::kAssetLocationMode).value_or(0), kAssetLocationOption,
                    asNumber(packs::find<bool>(stored, stored_key::kAssetLocationOption).value_or(false))) &&
         (!uniqueNames || packs::put(settings, kUniqueCategoryNames, asNumber(*uniqueNames))) &&
         packs::put(settings, kAssetLocation,
                    packs::find<Bytes>(stored, stored_key::kAssetLocation).value_or(Bytes())) &&
         (!mirroring || packs::put(settings, kMirroring, mirroring));
}

bool putTables(IDatabase* database, IPack* settings) {
  const auto records = FieldTable::open(database, table_name::kAssetRecords);
  const auto categories = FieldTable::open(database, table_name::kCategories);
  bool keepsDeleted = false;
  // Both tables must open before anything is put, so a failure here leaves the pack as it was.
  if (!records || !categories || FAILED(records->table->getRecordRecovery(&keepsDeleted))) return false;
  const auto recordFields = describeTableFields(*records);
  const auto categoryFields = describeTableFields(*categories);
  return recordFields && categoryFields &&
         packs::put(settings, kKeepDeletedRecords, asNumber(keepsDeleted), kRecordFields, recordFields, kCategoryFields,
                    categoryFields);
}

bool putStatistics(IDatabase* database, IPack* settings) {
  const auto source = queryInterface<IDatabaseStatistics>(database);
  if (!source) return fail(DatabaseError::kMissingInterface);
  CInterfacePtr<IPack> statistics;
  return SUCCEEDED(source->getStatistics(statistics.out())) && packs::put(settings, kStatistics, statistics);
}

bool checkCatalogPermission(IPack* settings, IDatabase* database, const SettingsServer& server,
                            const CXString& permission) {
  // Without a permission callback the right is refused. With one, a pack that names no user is
  // allowed, and otherwise the server decides for that user and catalog.
  if (!server.hasPermission) return false;
  if (!packs::has(settings, kUserName)) return true;
  CXString user;
  CXString catalog;
  // If the user or the catalog name cannot be read, the result is false, which the caller takes as
  // a refusal and not as an error.
  return packs::read(settings, kUserName, &user) && SUCCEEDED(database->getCatalogName(&catalog)) &&
         server.hasPermission(user, catalog, permission);
}

bool applyName(IPack* settings, IDatabase* database) {
  const CXString wanted = packs::find<CXString>(settings, kName).value_or(CXString());
  CXString current;
  // An absent or empty name keeps the present one, and an equal name is not set again.
  return wanted.isEmpty() || (SUCCEEDED(database->getCatalogName(&current)) &&
                              (wanted == current || SUCCEEDED(database->setCatalogName(wanted))));
}

bool copySwitch(IPack* settings, FourCC key, IPack* stored, FourCC storedKey) {
  const auto value = packs::find<int32_t>(settings, key);
  // An absent key leaves the stored switch alone. Numbers other than 0 are stored as true, which
  // reverses `asNumber` on reading.
  return !value || packs::put(stored, storedKey, *value != 0);
}

bool copyAssetLocation(IPack* settings, IPack* stored) {
  const auto mode = packs::find<int32_t>(settings, kAssetLocationMode);
  if ((mode && !packs::put(stored, stored_key::kAssetLocationMode, *mode)) ||
      !copySwitch(settings, kAssetLocationOption, stored, stored_key::kAssetLocationOption)) {
    return false;
  }
  // An absent location is treated like an empty one, and both delete the stored location. This
  // differs from the mode and the option, which stay when their keys are absent.
  const Bytes location = packs::find<Bytes>(settings, kAssetLocation).value_or(Bytes());
  if (!location.empty()) return packs::put(stored, stored_key::kAssetLocation, location);
  return !packs::has(stored, stored_key::kAssetLocation) ||
         SUCCEEDED(stored->recDeleteItem(stored_key::kAssetLocation));
}

bool copyMirroring(IPack* settings, IPack* stored) {
  const auto mirroring = packs::findPack(settings, kMirroring);
  return !mirroring || packs::put(stored, stored_key::kMirroring, mirroring);
}

bool applyStoredSettings(IPack* settings, IDatabase* database, const SettingsServer& server) {
  CInterfacePtr<IPack> stored;
  if (FAILED(database->getCatalogProperties(stored.out()))) return false;
  // The copy functions change `stored` in place, so the comparison at the end needs its own copy
  // of the former state.
  const auto before = packs::clone(stored);
  const auto may = [&](const CXString& right) { return checkCatalogPermission(settings, database, server, right); };
  // A missing right skips its group and lets the rest go on. The switch for unique names needs no
  // right. The properties are written only if something differs, so applying unchanged settings
  // does not touch the catalog.
  return (!may(permission::kModifyCentralAssetLocation) || copyAssetLocation(settings, stored)) &&
         (!may(permission::kManageCatalogMirroring) || copyMirroring(settings, stored)) &&
         copySwitch(settings, kUniqueCategoryNames, stored, stored_key::kUniqueCategoryNames) &&
         (isSameRecordPack(before, stored) || SUCCEEDED(database->setCatalogProperties(stored)));
}

bool applyRecordRecovery(IPack* settings, IDatabase* database) {
  const auto keep = packs::find<int32_t>(settings, kKeepDeletedRecords);
  CInterfacePtr<ITable> records;
  return !keep || (SUCCEEDED(database->getTable(table_name::kAssetRecords, records.out())) &&
                   SUCCEEDED(records->setRecordRecovery(*keep != 0)));
}

bool applyFields(IPack* settings, FourCC key, IDatabase* database, const CXString& table, CTableTransactions* guard) {
  // Tells an absent list from an unreadable one: the first leaves the fields alone, the second
  // fails below. An absent list must not reach `applyFieldDescriptions`, where fields that are not
  // listed are up for removal.
  if (!packs::has(settings, key)) return true;
  const auto descriptions = packs::getPack(settings, key);
  const auto fields = FieldTable::open(database, table);
  return descriptions && fields && applyFieldDescriptions(*fields, descriptions, guard);
}

int32_t digestOf(std::span<const uint8_t> bytes) {
  int32_t digest = 0;
  // Takes the first four of the sixteen MD5 bytes in the machine's byte order. The array that
  // `md5Of` returns lives until the end of this statement, so its data is valid during the copy.
  std::memcpy(&digest, md5Of(bytes).data(), sizeof digest);
  return digest;
}

}  // namespace

// Only GUIDs go into the digest, in the order in which the tables describe their fields. Adding or
// removing a field changes the number, but renaming one or changing its index does not.
std::optional<int32_t> versionOfFields(IDatabase* database) {
  std::vector<uint8_t> guids;
  // The order of the tables is part of the result, since the GUIDs of both run into one sequence
  // of bytes.
  for (const CXString& table : {CXString(table_name::kAssetRecords), CXString(table_name::kCategories)}) {
    const auto fields = FieldTable::open(database, table);
    const auto all = fields ? fields->describeAll() : std::nullopt;
    if (!all) return std::nullopt;
    for (const FieldDescription& field : *all) {
      const auto* const guid = reinterpret_cast<const uint8_t*>(&field.guid);
      guids.insert(guids.end(), guid, guid + sizeof field.guid);
    }
  }
  return digestOf(guids);
}

std::optional<int32_t> SettingsVersion::of(IDatabase* database) const {
  CXString name;
  bool keepsDeleted = false;
  CInterfacePtr<ITable> records;
  const auto fields = versionOfFields(database);
  if (!fields || FAILED(database->getCatalogName(&name)) ||
      FAILED(database->getTable(table_name::kAssetRecords, records.out())) ||
      FAILED(records->getRecordRecovery(&keepsDeleted))) {
    return std::nullopt;
  }
  // The statistics and the file path are left out, so a change in those alone does not give a new
  // version.
  const auto settings = packs::record(kName, name, kKeepDeletedRecords, asNumber(keepsDeleted));
  if (!settings || !putStoredSettings(database, settings)) return std::nullopt;
  // Added as unsigned numbers, because the sum may pass the signed range and must wrap. A digest
  // of 2147483647 and a field version of 1 give -2147483648 if `changes_` is 0.
  return static_cast<int32_t>(static_cast<uint32_t>(digestOf(packs::bytes(settings))) + static_cast<uint32_t>(*fields) +
                              changes_);
}

CInterfacePtr<IPack> readCatalogProperties(IDatabase* database, const CatalogSharing& sharing) {
  CXString name;
  CXString location;
  if (FAILED(database->getCatalogName(&name)) || FAILED(database->getFilePath(&location))) return nullptr;
  auto settings = packs::record(kCatalogID, sharing.catalogID, kShared, asNumber(sharing.shared), kWebShared,
                                asNumber(sharing.webShared), kName, name, kLocation, location);
  const bool complete = settings && putStoredSettings(database, settings) && putTables(database, settings) &&
                        putStatistics(database, settings);
  // A partly filled pack is not handed out, since a caller could not tell a missing part from a
  // setting that does not exist.
  return complete ? settings : nullptr;
}

bool applyCatalogProperties(IPack* properties, IDatabase* database, const SettingsServer& server) {
  if (!properties) return fail(AccessError::kBadArgument);
  bool readOnly = false;
  if (FAILED(database->isReadOnly(&readOnly))) return false;
  // Checked before the first change, so a read-only catalog is refused as a whole.
  if (readOnly) return fail(DatabaseError::kCatalogReadOnly);
  // Each part takes effect on its own, and the chain stops at the first failure. Parts before it
  // are not undone here: if the record fields fail, a new name is already set. The category fields
  // come last and are not reached then.
  return applyName(properties, database) && applyStoredSettings(properties, database, server) &&
         applyRecordRecovery(properties, database) &&
         applyFields(properties, kRecordFields, database, table_name::kAssetRecords, server.recordFields) &&
         applyFields(properties, kCategoryFields, database, table_name::kCategories, server.categoryFields);
}
