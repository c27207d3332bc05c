// The categories that stand for folders.
#include "access/catalog/catalog_object_error.h"
#include "access/catalog/categories_obj.h"
#include "access/catalog/record_values.h"
#include "base/file/path.h"
#include "base/values/value_objects.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/values/query.h"

namespace {

constexpr FourCC kNumberType = "Long"_fcc;
constexpr FourCC kTextType = "UChr"_fcc;

HRESULT idOf(IRecord* category, int32_t* id) { return category ? category->getRecordID(id) : E_FAIL; }

}  // namespace

CInterfacePtr<IRecord> CCategoriesObj::folderRecord(int32_t id, CategoryType bits, CategoryType mask) {
  CInterfacePtr<IRecord> record;
  int32_t type = 0;
  if (FAILED(collection_->getRecord(id, folderFields_, record.out())) ||
      (record_values::has(record, fields_.type) && FAILED(record->getLongConverted(fields_.type, &type)))) {
    return nullptr;
  }
  if ((type & static_cast<int32_t>(mask)) == static_cast<int32_t>(bits)) return record;
  reportError(CatalogObjectError::kWrongCategoryKind);
  return nullptr;
}

HRESULT CCategoriesObj::getMacDirectory(int32_t id, int32_t* volumeID, int32_t* directoryID) {
  const auto record = folderRecord(id, CategoryType::kNumbered, CategoryType::kFolder);
  return toResult(record && allGiven(volumeID, directoryID) && SUCCEEDED(record->getLong(fields_.volume, volumeID)) &&
                  SUCCEEDED(record->getLong(fields_.directory, directoryID)));
}

HRESULT CCategoriesObj::getWindowsFolder(int32_t id, CXString* folder) {
  const auto record = folderRecord(id, CategoryType::kFolder, CategoryType::kFolder);
  return record && allGiven(folder) ? record->getString(fields_.folder, folder) : E_FAIL;
}

HRESULT CCategoriesObj::getURLFolder(int32_t id, CXString* url) {
  const auto record = folderRecord(id, CategoryType::kURI, CategoryType::kURI);
  return record && allGiven(url) ? record->getString(fields_.url, url) : E_FAIL;
}

template <class Accept>
bool CCategoriesObj::findRecord(IQuery* query, Accept accept, CInterfacePtr<IRecord>* found) {
  CInterfacePtr<IRecordBrowser> browser;
  int32_t count = 0;
  if (FAILED(binding_.database->createRecordBrowser(query, folderFields_, browser.out())) ||
      FAILED(browser->browseCount(&count))) {
    return false;
  }
  for (int32_t index = 0; index < count && !*found; ++index) {
    CInterfacePtr<IRecord> record;
    if (FAILED(index == 0 ? browser->browseFirst(record.out()) : browser->browseNext(record.out()))) return false;
    if (accept(record.get())) *found = record;
  }
  return true;
}

bool CCategoriesObj::findByText(int32_t field, const CXString& text, CInterfacePtr<IRecord>* found) {
  // The catalog's index knows neither case nor accents, but paths do.
  const auto isExact = [&](IRecord* record) {
    CXString value;
    return record_values::has(record, field) && SUCCEEDED(record->getString(field, &value)) && value == text;
  };
  if (const auto candidates = folders_ ? folders_->candidatesFor(text) : std::nullopt) {
    if (const auto match = std::ranges::find_if(*candidates, isExact); match != candidates->end()) *found = *match;
    return true;
  }
  const auto query = newQuery(table_name::kCategories);
  return query &&
         SUCCEEDED(query->addFieldCondition(Combination::kOr, field, nullptr, QueryOperator::kEqual, kTextType,
                                            text.data(), text.length() * sizeof(char16_t))) &&
         findRecord(query, isExact, found);
}

bool CCategoriesObj::findByNumbers(int32_t volumeID, int32_t directoryID, CInterfacePtr<IRecord>* found) {
  const auto query = newQuery(table_name::kCategories);
  const auto require = [&](Combination combination, int32_t field, int32_t value) {
    return SUCCEEDED(query->addFieldCondition(combination, field, nullptr, QueryOperator::kEqual, kNumberType, &value,
                                              sizeof value));
  };
  const auto any = [](IRecord*) { return true; };
  return query && require(Combination::kOr, fields_.volume, volumeID) &&
         require(Combination::kAnd, fields_.directory, directoryID) && findRecord(query, any, found);
}

void CCategoriesObj::supplyURL(IRecord* category, const CXString& url) {
  if (!category || record_values::has(category, fields_.url)) return;
  const ErrorSilencer silencer;  // The user may not be allowed to change it.
  const auto change = newRecord();
  int32_t id = 0;
  if (change && SUCCEEDED(idOf(category, &id)) && SUCCEEDED(change->putString(fields_.url, url))) {
    table_->updateRecord(id, change);
  }
}

HRESULT CCategoriesObj::afterFolderChange(HRESULT result) {
  if (found_) found_->forgetAll();
  return result;
}

template <class Find>
HRESULT CCategoriesObj::findFolder(const CXString& folder, int32_t* id, const Find& find) {
  if (!allGiven(id)) return E_FAIL;
  if (const auto known = found_ ? found_->find(folder) : std::nullopt) {
    *id = *known;
    return S_OK;
  }
  const uint32_t before = found_ ? found_->changes() : 0;
  CInterfacePtr<IRecord> found;
  if (!find(&found) || FAILED(idOf(found, id))) return E_FAIL;
  if (found_) found_->keep(before, folder, *id);
  return S_OK;
}

HRESULT CCategoriesObj::findURLDirectoryCategory(const CXString& url, int32_t* id) {
  return findFolder(url, id, [&](CInterfacePtr<IRecord>* found) { return findByText(fields_.url, url, found); });
}

HRESULT CCategoriesObj::findWindowsDirectoryCategory(const CXString& folder, int32_t* id) {
  return findFolder(folder, id, [&](CInterfacePtr<IRecord>* found) {
    const CXString url = ofiGetURI(folder);
    if (!findByText(fields_.url, url, found)) return false;
    if (!*found && !findByText(fields_.folder, folder, found)) return false;
    supplyURL(*found, url);
    return true;
  });
}

HRESULT CCategoriesObj::findMacDirectoryCategory(int32_t volumeID, int32_t directoryID, int32_t* id) {
  return findOrFixMacDirectoryCategory(nullptr, volumeID, directoryID, id);
}

HRESULT CCategoriesObj::findOrFixMacDirectoryCategory(const CXString* url, int32_t volumeID, int32_t directoryID,
                                                      int32_t* id) {
  CInterfacePtr<IRecord> found;
  if (!allGiven(id) || (url && !findByText(fields_.url, *url, &found))) return E_FAIL;
  if (!found && !findByNumbers(volumeID, directoryID, &found)) return E_FAIL;
  if (url) supplyURL(found, *url);
  return idOf(found, id);
}
