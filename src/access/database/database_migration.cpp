/*
 * Brings a catalog up to the current structure by running the steps that its version stamp shows
 * to be due, and prepares catalogs that were just created. `migrateCatalog` repairs if the plan
 * says so, leaves a catalog that cannot be changed alone, reads the stamp, runs the steps in order
 * and writes the new stamp at the end. The steps find fields by GUID and add or convert what is
 * missing, so they can run again after a failure. Steps report failure by returning false, which
 * ends the migration before the stamp.
 */
#include "access/database/database_migration.h"

#include <algorithm>

#include "base/references/portable_file_ref.h"
#include "base/values/pack_access.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/database/string_list_table.h"
#include "services/databases/catalog_utilities.h"
#include "services/databases/repair_copy.h"

namespace {

using catalog_property::kStructureVersion;

constexpr int32_t kNotIndexed = 0;
// Assumed when a catalog has no stamp. It lies below the limits of the standard steps, so all of
// them are due.
constexpr int32_t kUnstampedVersion = 5;
constexpr int32_t kVersionWithRootCategories = 6;
constexpr int32_t kVersionWithRelations = 11;

// The position decides the ID: the first text gets 1, the last gets 8. Inserting one in the middle
// would shift the IDs after it, which records refer to.
constexpr std::u16string_view kLabelColors[] = {u"-34453",  u"-214440",  u"-990113",  u"-4726689",
                                                u"6597630", u"-3106083", u"-4868683", u"-1"};
constexpr std::u16string_view kRatings[] = {u"1", u"2", u"3", u"4", u"5"};

bool addFieldValueSettings(IDatabase* database) {
  using namespace field_property;
  const auto records = FieldTable::open(database, table_name::kAssetRecords);
  const auto fields = records ? records->describeAll() : std::nullopt;
  return fields && std::ranges::all_of(*fields, [&](const FieldDescription& field) {
           // A field without properties starts with an empty pack. Settings that are already there
           // are kept, so a second run does not overwrite them.
           const auto settings = field.properties ? field.properties : newRecordPack();
           return settings &&
                  (packs::has(settings, kValueInterpretation) ||
                   packs::put(settings, kValueInterpretation, fieldValueKind(field.guid))) &&
                  (packs::has(settings, kMetadataLinks) || packs::put(settings, kMetadataLinks, newListPack())) &&
                  SUCCEEDED(records->properties->setFieldProperties(field.id, settings));
         });
}

bool ensureStandardRootCategories(IDatabase* database) {
  return ensureRootCategory(database, u"$Categories") && ensureRootCategory(database, u"$Keywords") &&
         ensureRootCategory(database, u"$Sources");
}

bool addRelationField(const FieldTable& records, const GUID& guid, DatabaseText name, int32_t indexKind) {
  // Handles the names of a field that already exists and passes over a missing one. The next call
  // then creates that one with its name.
  if (!localizeFieldNames(records, guid, name)) return false;
  const auto field = addFieldIfMissing(records, guid, BaseType::kData, name);
  return field && ensureFieldIndexFlags(records, guid, indexKind, field->created);
}

/// The values get the IDs from 1.
bool addListField(const FieldTable& records, const GUID& guid, DatabaseText name,
                  std::span<const std::u16string_view> texts) {
  const auto field = addFieldIfMissing(records, guid, BaseType::kStringList, name);
  CInterfacePtr<IStringListTable> values;
  int32_t id = 0;
  // `created` is handed on so that the index step can tell a new field from one that was there
  // before. `id` is raised before each use, so the first text is checked under 1.
  return field && ensureFieldIndexFlags(records, guid, index_bits::kWholeValue, field->created) &&
         SUCCEEDED(records.database->getStringListTable(field->valueTable, values.out())) &&
         std::ranges::all_of(texts, [&](auto text) { return ensureStringListValue(values, ++id, text); });
}

bool addRelationLabelRatingFields(IDatabase* database) {
  using namespace record_field_uid;
  const auto records = FieldTable::open(database, table_name::kAssetRecords);
  return records && addRelationField(*records, kRelatedSubAssets, DatabaseText::kRelatedSubAssetsField, kNotIndexed) &&
         addRelationField(*records, kRelatedMasterAssets, DatabaseText::kRelatedMasterAssetsField,
                          index_bits::kSuffixes) &&
         addListField(*records, kLabel, DatabaseText::kLabelField, kLabelColors) &&
         addListField(*records, kRating, DatabaseText::kRatingField, kRatings);
}

// Field IDs as this catalog has them, looked up once by GUID and then used for each category.
struct FolderFields {
  int32_t type;
  int32_t windowsPath;
  int32_t url;
};

/// A path of this platform is no Windows path, and stays as it is.
std::optional<CXString> urlOfWindowsFolder(IRecord* category, const FolderFields& fields) {
  // A category without a type or path is normal here, so the failed reads must not leave an error
  // behind for the caller.
  const ErrorSilencer silence;
  int32_t type = 0;
  CXString path;
  CXString url;
  // For a folder with `\\server\Pictures` all conditions hold and a URL results. A path such as
  // `/pictures`, an empty path or another type of category gives no result.
  const bool converted = SUCCEEDED(category->getLong(fields.type, &type)) &&
                         CategoryType{type} == CategoryType::kFolder &&
                         SUCCEEDED(category->getString(fields.windowsPath, &path)) && !path.isEmpty() &&
                         !path.startsWith(u"/") && ufiGetURIfromWindowsPath(path, &url);
  return converted ? std::optional(url) : std::nullopt;
}

bool convertFolderPath(ITable* table, IRecord* category, const FolderFields& fields) {
  const auto url = urlOfWindowsFolder(category, fields);
  // Nothing to convert counts as success, or the first ordinary category would end the whole step.
  if (!url) return true;
  const auto change = newRecord();
  int32_t id = 0;
  // Clearing the path and writing the URL go into one update, so the old path is not lost in a
  // separate call before the new value is stored. A cleared path also keeps the category from
  // being converted again.
  return change && SUCCEEDED(category->getRecordID(&id)) && SUCCEEDED(change->setUndefined(fields.windowsPath)) &&
         SUCCEEDED(change->putString(fields.url, *url)) && SUCCEEDED(table->updateRecord(id, change));
}

bool addAutoSyncTemplateAndConvertFolderPaths(IDatabase* database) {
  using namespace category_field_uid;
  const auto categories = FieldTable::open(database, table_name::kCategories);
  std::optional<FieldDescription> type;
  std::optional<FieldDescription> path;
  std::optional<FieldDescription> url;
  // The template field is added first, so it exists even if the folder fields turn out to be
  // missing.
  if (!categories ||
      !addFieldIfMissing(*categories, kAutoSyncPermissionsTemplate, BaseType::kString,
                         DatabaseText::kAutoSyncTemplateField) ||
      !categories->describe(kCategoryType, &type) || !categories->describe(kWindowsFolderPath, &path) ||
      !categories->describe(kURLFolderPath, &url)) {
    return false;
  }
  // Without one of the three fields there is nothing to convert, which is no failure.
  if (!type || !path || !url) return true;

  const FolderFields fields{type->id, path->id, url->id};
  // Asks for folders directly only if the type field has a whole-value index. Otherwise all
  // categories are browsed, with the same outcome, since `urlOfWindowsFolder` checks the type
  // itself.
  const auto query = type->indexKind & index_bits::kWholeValue
                         ? categories->queryEqual(fields.type, static_cast<int32_t>(CategoryType::kFolder))
                         : newQuery(categories->name);
  return forEachRecord(categories->browse(query, {fields.type, fields.windowsPath}),
                       [&](IRecord* category) { return convertFolderPath(categories->table, category, fields); });
}

// The return value says whether the questions could be answered, and `changeable` holds the
// answer. It is not set on failure.
bool canBeChanged(IDatabase* database, bool* changeable) {
  bool damaged = false;
  bool readOnly = false;
  if (FAILED(database->queryDamaged(&damaged)) || FAILED(database->isReadOnly(&readOnly))) return false;
  *changeable = !damaged && !readOnly;
  return true;
}

bool repairIfDamaged(IDatabase* database) {
  bool damaged = false;
  const auto repair = [database] { return database->repairCatalog(nullptr); };
  // An undamaged catalog succeeds without running the repair.
  return SUCCEEDED(database->queryDamaged(&damaged)) && (!damaged || SUCCEEDED(duRepairKeepingCopy(database, repair)));
}

/// The properties are read anew, since a step may have changed them.
bool stampCurrentVersion(IDatabase* database) {
  CInterfacePtr<IPack> properties;
  return SUCCEEDED(database->getCatalogProperties(properties.out())) &&
         packs::put(properties, kStructureVersion, kCurrentStructureVersion) &&
         SUCCEEDED(database->setCatalogProperties(properties));
}

/// A new catalog must not share the folder that its template keeps for itself.
bool dropStrictAssetLocation(IPack* properties) {
  using namespace catalog_property;
  if (packs::find<int32_t>(properties, kAssetLocationMode) != kStrictAssetLocation) return true;
  const auto remove = [&](FourCC key) {
    // A key that is absent counts as removed, so a template with only some of these items is no
    // failure.
    return !packs::has(properties, key) || SUCCEEDED(properties->recDeleteItem(key));
  };
  return packs::put(properties, kAssetLocationMode, 0) && remove(kAssetLocation) && remove(kAssetLocationOption);
}

}  // namespace

bool migrateCatalog(IDatabase* database) {
  // The order is that of the structure versions. A catalog stamped 8, for example, skips the two
  // steps below 6 and runs the two below 11.
  const MigrationStep steps[] = {
      {kVersionWithRootCategories, addFieldValueSettings},
      {kVersionWithRootCategories, ensureStandardRootCategories},
      {kVersionWithRelations, addRelationLabelRatingFields},
      {kVersionWithRelations, addAutoSyncTemplateAndConvertFolderPaths},
  };
  return migrateCatalog(database, {steps});
}

bool migrateCatalog(IDatabase* database, const MigrationPlan& plan) {
  bool changeable = false;
  // The repair has to come before the check, which asks about damage anew: a repaired catalog is
  // then migrated, while one that is still damaged is left alone.
  if ((plan.repairsFirst && !repairIfDamaged(database)) || !canBeChanged(database, &changeable)) return false;
  // The result is not used, so a failure here does not stop the migration.
  duGetNonEmptyCatalogName(database, nullptr, true);
  if (!changeable) return true;

  CInterfacePtr<IPack> properties;
  // Keeps this value if the catalog has no stamp.
  int32_t version = kUnstampedVersion;
  if (FAILED(database->getCatalogProperties(properties.out())) ||
      !packs::readIfPresent(properties, kStructureVersion, &version)) {
    return false;
  }
  const auto runIfDue = [&](const MigrationStep& step) { return version >= step.belowVersion || step.run(database); };
  // `all_of` stops at the first step that fails, so the stamp is not written and the same steps
  // are due next time. A version of 11 or higher is not stamped again, so a higher number is not
  // lowered.
  return std::ranges::all_of(plan.steps, runIfDue) &&
         (version >= kCurrentStructureVersion || stampCurrentVersion(database));
}

bool initializeNewCatalog(IDatabase* database) {
  bool changeable = false;
  if (!canBeChanged(database, &changeable)) return false;
  if (!changeable) return true;

  CInterfacePtr<IPack> properties;
  // A stamp that came with a template is kept. If it is 6, the steps below 11 are still due when
  // the catalog is migrated. Only a catalog without one gets the current version.
  return ensureStandardRootCategories(database) && SUCCEEDED(database->getCatalogProperties(properties.out())) &&
         (packs::has(properties, kStructureVersion) ||
          packs::put(properties, kStructureVersion, kCurrentStructureVersion)) &&
         dropStrictAssetLocation(properties) && SUCCEEDED(database->setCatalogProperties(properties));
}
