/*
 * Carries out small look-ups and chores on a catalog through its interfaces: finding records,
 * fields and categories, making category names unique, repairing and compacting, and copying
 * thumbnails. The methods of CUtils keep no state and do not use the session they are given. They
 * return false on failure and write their result through a pointer. The look-up of a record by
 * name has the longest path: a list of candidates comes from the collection itself or from a query
 * on the catalog, and chooseRecordNamed then compares the names one by one.
 */
#include "services/utilities/utils.h"

#include <map>
#include <ranges>

#include "base/com/registry.h"
#include "base/language/language.h"
#include "base/product/product_info.h"
#include "base/time/time_text.h"
#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/database/database.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/values/progress.h"
#include "model/fields/field_def.h"
#include "model/fields/field_texts.h"
#include "model/session/pictara.h"
#include "services/classes_error.h"

namespace {

/// In a larger collection the index of the catalog's names says which records to look at.
constexpr int32_t kMostRecordsToScan = 49;

// A failed request gives nullopt, which callers keep apart from an empty result: the first is an
// error, the second only means that no record is there. For a count of 0 the collection is not
// asked.
std::optional<std::vector<int32_t>> recordsOf(IAssetTagCollection* collection, int32_t count) {
  CInterfacePtr<IUnsortedIDList> list;
  if (count > 0 && FAILED(collection->getRecordIDs(0, count, list.out()))) return std::nullopt;
  return id_lists::read(list);
}

/// Those of the collection, in its order. The index knows neither case nor accents, so these may be too many.
std::optional<std::vector<int32_t>> recordsLikelyNamed(ICatalog* catalog, IAssetTagCollection* collection,
                                                       int32_t nameField, const CXString& name) {
  const auto query = newQuery(table_name::kAssetRecords);
  // The condition takes its length in bytes, without a terminating null: "Muller 2" has 8
  // characters and gives 16.
  const auto size = static_cast<int32_t>(name.length() * sizeof(char16_t));
  CInterfacePtr<IAssetTagCollection> found;
  if (!query ||
      FAILED(query->addFieldCondition(Combination::kOr, nameField, nullptr, QueryOperator::kEqual, pack_type::kUnicode,
                                      name.data(), size)) ||
      FAILED(catalog->newAssetTagCollection(query, found.out()))) {
    return std::nullopt;
  }
  int32_t count = 0;
  const auto ids = SUCCEEDED(found->countRecords(&count)) ? recordsOf(found, count) : std::nullopt;
  // Closed before the result is tested, so that the temporary collection is closed on failure too.
  found->close();
  if (!ids) return std::nullopt;

  // The query searches the whole catalog, so its records are checked against the collection, and
  // strangers are left out. The map sorts the rest by position: ID 7 at position 3 and ID 9 at
  // position 1 come out as 9, 7. This order matters because the first exact match wins.
  std::map<int32_t, int32_t> byPosition;
  for (const int32_t id : *ids) {
    int32_t position = 0;
    bool contained = false;
    if (FAILED(collection->getRecordIndex(id, &position, &contained))) return std::nullopt;
    if (contained) byPosition.emplace(position, id);
  }
  const auto ordered = std::views::values(byPosition);
  return std::vector<int32_t>(ordered.begin(), ordered.end());
}

/// The first one with exactly this name, or else, if that is allowed, the only one that differs in case.
bool chooseRecordNamed(IAssetTagCollection* collection, std::span<const int32_t> ids, int32_t nameField,
                       const CXString& name, bool mayDifferInCase, std::optional<int32_t>* id) {
  // Only the name is asked for, since nothing else of a record is read here.
  const auto fields = newIDList({&nameField, 1});
  if (!fields) return false;
  std::vector<int32_t> inOtherCase;
  for (const int32_t candidate : ids) {
    CInterfacePtr<IAssetTag> record;
    if (FAILED(collection->getAssetTagByID(candidate, fields, record.out()))) return false;
    const ErrorSilencer silence;
    const auto values = record.as<IAssetInformation>();
    CXString recordName;
    // A record whose name cannot be read is passed over, while one that cannot be fetched at all
    // ends the search as a failure.
    if (!values || FAILED(values->getString(record_field_uid::kRecordName, &recordName))) continue;
    if (recordName == name) {
      *id = candidate;
      return true;
    }
    if (mayDifferInCase && recordName.equals(name, kCompareIgnoreCase)) inOtherCase.push_back(candidate);
  }
  // Two names in another case are ambiguous: with "Set" and "set" present, "SET" chooses neither.
  // `id` then stays empty and the result is still true, because the search itself worked.
  if (inOtherCase.size() == 1) *id = inOtherCase.front();
  return true;
}

bool isCategoriesFieldName(const CXString& name) {
  if (name == fieldText(FieldText::kCategoriesField)) return true;
  // The name may come from a user of another language, so the field's text in each language is
  // tried.
  for (int32_t index = 0; index < uiuGetLanguageCount(); ++index) {
    if (name == fieldText(FieldText::kCategoriesField, uiuGetIndLanguage(index))) return true;
  }
  return false;
}

/// Null without a user interface.
CInterfacePtr<IProgress> newProgress() {
  return updGetProductHasUI() ? createInstance<IProgress>(CLSID_ProgressDialog) : nullptr;
}

/// Repairing and compacting take a served catalog off its server's lists.
struct Publication {
  explicit Publication(ICatalog* catalog) {
    // A setting that cannot be read counts as off, so it is not switched on afterwards.
    if (FAILED(catalog->getAllowSharing(&shared))) shared = false;
    if (FAILED(catalog->getPublishToWWW(&published))) published = false;
  }

  bool shared = false;
  bool published = false;
};

}  // namespace

bool CUtils::getSelectorName(CPictaraSession* /*session*/, const CLSID& selector, CXString* name) {
  const auto commands = CPictara::g_pILocalDBMgrCommands.as<IDBCommandsSilent>();
  if (!commands) return fail(ClassesError::kNoHandler);
  return SUCCEEDED(commands->getSelectorName(selector, name));
}

bool CUtils::getDefaultSelector(CLSID* selector) {
  *selector = CLSID_DBSelector;
  return true;
}

bool CUtils::getRecordIDFromName(CPictaraSession* /*session*/, ICatalog* catalog, IAssetTagCollection* collection,
                                 const CXString& name, int32_t* id, bool mayDifferInCase) {
  // An empty name is refused before any record is looked at, with the same error as an unknown
  // one.
  if (name.isEmpty()) return fail(ClassesError::kRecordNameNotFound, name);
  const auto layout = layoutOf(catalog, LayoutKind::kRecords);
  int32_t nameField = 0;
  int32_t count = 0;
  if (!layout || FAILED(layout->getFieldID(record_field_uid::kRecordName, &nameField)) ||
      FAILED(collection->countRecords(&count))) {
    return false;
  }
  // With 49 records all of them are candidates, with 50 the query narrows them down. Either way
  // chooseRecordNamed decides, so both routes follow the same rules for case and accents.
  const auto candidates = count > kMostRecordsToScan ? recordsLikelyNamed(catalog, collection, nameField, name)
                                                     : recordsOf(collection, count);
  std::optional<int32_t> found;
  if (!candidates || !chooseRecordNamed(collection, *candidates, nameField, name, mayDifferInCase, &found)) {
    return false;
  }
  // Only here is the record known to be missing. The failures above return without this error, and
  // `id` is written only on success.
  if (!found) return fail(ClassesError::kRecordNameNotFound, name);
  *id = *found;
  return true;
}

bool CUtils::getIAssetTagCollection(CPictaraSession* /*session*/, ICatalog* catalog, tQueryType type,
                                    IAssetTagCollection** collection) {
  const auto query = newQuery(table_name::kAssetRecords);
  return query && SUCCEEDED(query->setQueryType(type)) && SUCCEEDED(catalog->newAssetTagCollection(query, collection));
}

bool CUtils::getFieldGUIDFromIndex(CPictaraSession* /*session*/, ICatalog* catalog, LayoutKind table, int32_t index,
                                   GUID* field) {
  // The categories field takes index 0 of the record table and is not in the layout, so the others
  // move down by one: index 3 asks the layout for 2. For other tables the first test fails, and
  // the index stays as it is.
  if (table == LayoutKind::kRecords && index-- == 0) return false;
  const auto layout = layoutOf(catalog, table);
  return layout && SUCCEEDED(layout->getIndFieldGUID(index, field));
}

bool CUtils::getFieldGUIDFromID(CPictaraSession* /*session*/, ICatalog* catalog, LayoutKind table, int32_t shortID,
                                GUID* field) {
  if (table == LayoutKind::kRecords && shortID == CFieldDef::kCategoriesFieldID) return false;
  const auto layout = layoutOf(catalog, table);
  return layout && SUCCEEDED(layout->getFieldGUID(shortID, field));
}

bool CUtils::getFieldGUIDFromName(CPictaraSession* /*session*/, ICatalog* catalog, LayoutKind table,
                                  const CXString& name, GUID* field, bool report) {
  const auto layout = layoutOf(catalog, table).as<ITableLayout2>();
  bool found = false;
  // A search that fails returns here whatever `report` says. That flag concerns only a name that
  // was looked for and not found.
  if (!layout || FAILED(layout->findFieldByName(name, uiuGetModuleDefaultLanguage(), &found, field))) return false;
  if (found) return true;
  // The layout is asked first, so a field of its own with the same name takes precedence over the
  // categories field.
  if (table == LayoutKind::kRecords && isCategoriesFieldName(name)) {
    *field = record_field_uid::kCategories;
    return true;
  }
  return report && reportError(ClassesError::kFieldNameNotFound, name);
}

bool CUtils::getCategoryIDFromIndex(CPictaraSession* /*session*/, ICategories* categories, int32_t index, int32_t* id) {
  // Hidden categories are counted in the index too. The details passed as null are not needed.
  return SUCCEEDED(categories->getIndCategory(/*visibleOnly=*/false, index, id, nullptr, nullptr, nullptr, nullptr)) ||
         reportError(ClassesError::kCategoryNotFound, index);
}

bool CUtils::getCategoryIDFromName(CPictaraSession* /*session*/, ICategories* categories, const CXString& name,
                                   int32_t* id) {
  // Whoever asks for the category itself may mean a folder's too.
  int32_t count = 1;
  // The broader search runs only if the first one fails. It has room for one ID, and its count is
  // tested as well, since a search may succeed without a match.
  return SUCCEEDED(categories->findCategoryByName(name, id)) ||
         (SUCCEEDED(categories->findCategoriesByName(category_match::kEquals, name, id, &count)) && count > 0) ||
         reportError(ClassesError::kCategoryNotFound, name);
}

bool CUtils::makeUniqueName(ICatalog* catalog, ICategories* categories, CXString* name) {
  CInterfacePtr<ICatalogProperties> properties;
  bool unique = false;
  // If the setting cannot be read or is off, the name stays as it is, and this is no failure.
  if (FAILED(catalog->getPropertiesObject(properties.out())) ||
      FAILED(properties->getKeepCategoryNamesUnique(&unique)) || !unique) {
    return true;
  }
  const CXString original = *name;
  bool taken = false;
  // Each number is added to the original name, so after "Name 1" comes "Name 2" and not "Name 1
  // 2". The loop also ends when the query fails, with the name tried last.
  for (int32_t number = 1; SUCCEEDED(categories->categoryNameExists(*name, &taken)) && taken; ++number) {
    *name = original + u' ' + CXString(number);
  }
  return true;
}

bool CUtils::rebuildCatalog(CPictaraSession* /*session*/, ICatalog* catalog) {
  // Must be read before the repair, which changes these settings.
  const Publication before(catalog);
  bool succeeded = SUCCEEDED(catalog->repairCatalog(newProgress()));
  // Both settings are restored even if the repair failed. `&=` does not short-circuit, so a
  // failure to share does not keep the catalog from being published, yet still makes the result
  // false.
  if (before.shared) succeeded &= SUCCEEDED(catalog->allowSharing());
  if (before.published) succeeded &= SUCCEEDED(catalog->setPublishToWWW(true));
  return succeeded;
}

bool CUtils::compressCatalog(CPictaraSession* /*session*/, ICatalog* catalog) {
  const Publication before(catalog);
  CInterfacePtr<IDatabase> database;
  const bool compacted = SUCCEEDED(catalog->getDatabase(database.out())) && SUCCEEDED(database->compact(newProgress()));
  if (before.shared) catalog->allowSharing();
  return compacted;
}

bool CUtils::getThumbnailDataFromAssetTag(IAssetTag* record, Handle* data) {
  const auto values = queryInterface<IAssetInformation>(record);
  bool present = false;
  uint32_t size = 0;
  // A record without a thumbnail, or with one of 0 bytes, gives false, and `data` is not touched.
  if (!values || FAILED(values->hasValue(record_field_uid::kThumbnail, &present)) || !present ||
      FAILED(values->getBinarySize(record_field_uid::kThumbnail, &size)) || size == 0) {
    return false;
  }
  auto bytes = OwnedHandle::create(static_cast<int32_t>(size));
  // The handle is given to the caller only after the bytes were read. Until then `bytes` owns it,
  // so a failed read leaves the caller nothing to dispose of.
  return bytes.get() && SUCCEEDED(values->getBinary(record_field_uid::kThumbnail, bytes.data(), size, &size)) &&
         bytes.handOut(data);
}

bool CUtils::setVersionThumbnailFromAssetTag(IAssetAccess* access, int32_t version, IAssetTag* record) {
  // Replaces 0 by the number of the version that stands last: with 3 versions, the one at index 2.
  // Without versions there is nothing to give a thumbnail to.
  if (version == 0) {
    const auto versions = queryInterface<IAssetAccessVersions>(access);
    int32_t count = 0;
    if (!versions || FAILED(versions->CountVersions(&count)) || count == 0 ||
        FAILED(versions->GetVersionAt(count - 1, &version))) {
      return false;
    }
  }
  const auto thumbnails = queryInterface<IAssetAccessVersions3>(access);
  if (!thumbnails) return false;
  bool present = false;
  // An existing thumbnail is kept, and that counts as success. If the question itself fails, the
  // record's thumbnail is written.
  if (SUCCEEDED(thumbnails->HasThumbnail(version, &present)) && present) return true;
  OwnedHandle bytes;
  return getThumbnailDataFromAssetTag(record, bytes.out()) &&
         SUCCEEDED(thumbnails->SetThumbnail(version, bytes.data(), bytes.size()));
}

bool CUtils::StringToDate(const CXString& text, uint32_t* time) { return oiuStrToTime(text, time); }

bool CUtils::stringToOsFileSpec(const CXString& path, osFileSpec* file) {
  *file = path;
  return true;
}
