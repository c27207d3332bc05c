#include "cataloging/tag/tag_category_values.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/util/scope_guard.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloging_error.h"
#include "cataloging/tag/value_conversion.h"
#include "interfaces/fields/built_in_fields.h"
#include "model/fields/layout_table.h"
#include "operations/saving/category_metadata.h"

namespace cataloging {
namespace {

/// Through a view of its own, since the tag's categories are shared with the whole program.
CInterfacePtr<IUnsortedIDList> findCategories(ICatalog* catalog, IQuery* query) {
  CInterfacePtr<ICategories> categories;
  if (FAILED(catalog->newCategories(categories.out()))) return nullptr;
  const ScopeGuard close([&] { categories->close(); });
  const auto view = categories.as<IEnterpriseCategories>();
  int32_t count = 0;
  CInterfacePtr<IUnsortedIDList> found;
  if (view && SUCCEEDED(view->findCategoriesByQuery(query)) && SUCCEEDED(categories->countCategories(false, &count))) {
    view->getWriteableCategories(0, count, found.out());
  }
  return found;
}

}  // namespace

const GUID* TagCategoryValues::fieldWithValue(int32_t category, const GUID& field) {
  for (const tFieldMapEntry& target : targets(field)) {
    bool present = false;
    if (SUCCEEDED(tag_.categories->hasFieldValue(category, target.field, &present)) && present) return &target.field;
  }
  return nullptr;
}

template <class Store>
HRESULT TagCategoryValues::write(int32_t category, const GUID& field, BaseType type, const Store& store) {
  if (tag_.step == CatalogingStep::kWritingBack) return fail(Error::kNotInitialized);
  for (const tFieldMapEntry& target : targets(field)) {
    const bool again = written_.contains({category, target.field});
    if (again && !(target.combine && type == BaseType::kString)) continue;
    if (type == BaseType::kData ? !isBinaryType(target.type) : target.type != type) {
      reportError(CatalogingError::kWrongFieldType);
    } else if (SUCCEEDED(store(target.field, again))) {
      written_.emplace(category, target.field);
      duWriteCategoryMetadata(tag_.env, tag_.catalog, this, category);
    }
  }
  return S_OK;
}

template <class Setter, class... Values>
HRESULT TagCategoryValues::writePlain(int32_t category, const GUID& field, BaseType type, Setter setter,
                                      Values... values) {
  return write(category, field, type,
               [&](const GUID& target, bool) { return (tag_.categories.get()->*setter)(category, target, values...); });
}

template <class Getter, class... Results>
HRESULT TagCategoryValues::read(int32_t category, const GUID& field, Getter getter, Results... results) {
  if (tag_.step == CatalogingStep::kBaseInformation) return fail(Error::kNotInitialized);
  const GUID* source = fieldWithValue(category, field);
  if (!source) return fail(CatalogingError::kNoLinkedValue);
  return (tag_.categories.get()->*getter)(category, *source, results...);
}

HRESULT TagCategoryValues::isFieldAvailable(int32_t category, const GUID& field, bool* available) {
  *available = tag_.isWriting() && std::ranges::any_of(targets(field), [&](const tFieldMapEntry& target) {
                 return target.combine || !written_.contains({category, target.field});
               });
  return S_OK;
}

HRESULT TagCategoryValues::isFieldWrittenBack(int32_t, const GUID& field, bool* wanted) {
  *wanted = tag_.step == CatalogingStep::kWritingBack && !targets(field).empty();
  return S_OK;
}

HRESULT TagCategoryValues::hasValue(int32_t category, const GUID& field, bool* present) {
  *present = fieldWithValue(category, field) != nullptr;
  return S_OK;
}

HRESULT TagCategoryValues::deleteValue(int32_t category, const GUID& field) {
  if (tag_.step == CatalogingStep::kWritingBack) return fail(Error::kNotInitialized);
  for (const tFieldMapEntry& target : targets(field)) {
    if (written_.contains({category, target.field})) continue;
    if (const HRESULT result = tag_.categories->deleteFieldValue(category, target.field); FAILED(result)) return result;
    written_.emplace(category, target.field);
  }
  return S_OK;
}

HRESULT TagCategoryValues::setBool(int32_t category, const GUID& field, bool value) {
  return writePlain(category, field, BaseType::kBool, &ICategories::setBoolValue, value);
}

HRESULT TagCategoryValues::setLong(int32_t category, const GUID& field, int32_t value) {
  return writePlain(category, field, BaseType::kInteger, &ICategories::setLongValue, value);
}

HRESULT TagCategoryValues::setStringListValue(int32_t category, const GUID& field, int32_t entry) {
  return writePlain(category, field, BaseType::kStringList, &ICategories::setStringListValue, entry);
}

HRESULT TagCategoryValues::setDouble(int32_t category, const GUID& field, double value) {
  return writePlain(category, field, BaseType::kReal, &ICategories::setDoubleValue, value);
}

HRESULT TagCategoryValues::setDate(int32_t category, const GUID& field, uint32_t time) {
  return writePlain(category, field, BaseType::kDate, &ICategories::setDateValue, time);
}

HRESULT TagCategoryValues::setString(int32_t category, const GUID& field, const CXString& value) {
  return write(category, field, BaseType::kString, [&](const GUID& target, bool again) {
    CXString text;
    bool present = false;
    if (again && SUCCEEDED(tag_.categories->hasFieldValue(category, target, &present)) && present) {
      tag_.categories->getStringValue(category, target, &text);
    }
    if (!text.isEmpty()) text += u'\r';
    return tag_.categories->setStringValue(category, target, text + value);
  });
}

HRESULT TagCategoryValues::setBinary(int32_t category, const GUID& field, const void* data, uint32_t size) {
  std::optional<std::vector<uint8_t>> named;
  if (field == category_field_uid::kFolderReference) {
    // On another computer, another folder has that path.
    const ErrorSilencer quiet;
    const auto folder = loadAsset(tag_.env, {static_cast<const uint8_t*>(data), size});
    nameDiskIn(tag_.catalog, folder);
    named = saveAsset(folder);
  }
  if (named) {
    data = named->data();
    size = static_cast<uint32_t>(named->size());
  }
  return writePlain(category, field, BaseType::kData, &ICategories::setBinaryValue, data, size);
}

HRESULT TagCategoryValues::setPixmap(int32_t category, const GUID& field, IPixmap* picture) {
  return writePlain(category, field, BaseType::kPicture, &ICategories::setPixmapValue, picture);
}

HRESULT TagCategoryValues::getBool(int32_t category, const GUID& field, bool* value) {
  return read(category, field, &ICategories::getBoolValue, value);
}

HRESULT TagCategoryValues::getLong(int32_t category, const GUID& field, int32_t* value) {
  return read(category, field, &ICategories::getLongValue, value);
}

HRESULT TagCategoryValues::getStringListValue(int32_t category, const GUID& field, int32_t* entry) {
  return read(category, field, &ICategories::getStringListValue, entry);
}

HRESULT TagCategoryValues::getDouble(int32_t category, const GUID& field, double* value) {
  return read(category, field, &ICategories::getDoubleValue, value);
}

HRESULT TagCategoryValues::getDate(int32_t category, const GUID& field, uint32_t* time) {
  return read(category, field, &ICategories::getDateValue, time);
}

HRESULT TagCategoryValues::getString(int32_t category, const GUID& field, CXString* value) {
  return read(category, field, &ICategories::getStringValue, value);
}

HRESULT TagCategoryValues::getBinarySize(int32_t category, const GUID& field, uint32_t* size) {
  return read(category, field, &ICategories::getBinarySize, size);
}

HRESULT TagCategoryValues::getBinary(int32_t category, const GUID& field, void* buffer, uint32_t capacity,
                                     uint32_t* size) {
  return read(category, field, &ICategories::getBinaryValue, buffer, capacity, size);
}

HRESULT TagCategoryValues::getPixmap(int32_t category, const GUID& field, IPixmap** picture) {
  return read(category, field, &ICategories::getPixmapValue, picture);
}

CInterfacePtr<IUnsortedIDList> TagCategoryValues::search(const SoughtValue& value) {
  const ErrorSilencer quiet;
  const auto query = value.queryIn(tag_.catalog);
  return query ? findCategories(tag_.catalog, query) : nullptr;
}

}  // namespace cataloging
