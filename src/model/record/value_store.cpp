/*
 * Reads, writes and clears one field of a record or of a category behind the same set of
 * operations. The type that a FieldValue holds picks the typed getter or setter, so whoever reads
 * must first put a value of the wanted type into it. Lists and bytes are read in two calls, one
 * for the size and one for the content, by helpers that both stores share. Writing has two special
 * routes: relations of a record are parsed and stored anew, and the type of a category is changed
 * by its own function.
 */
#include "model/record/value_store.h"

#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/fields/built_in_fields.h"
#include "model/record/category_type.h"
#include "model/record/records_error.h"
#include "services/values/asset_xref_field.h"

namespace {

// Joins several lambdas into one visitor for std::visit. The readers take references to non-const,
// so no value can slip into the case of another type by conversion; among the writers, the exact
// match wins.
template <class... Cases>
struct Overloaded : Cases... {
  using Cases::operator()...;
};
// Lets the types of the lambdas be deduced from the braces, since they have no names to write out.
template <class... Cases>
Overloaded(Cases...) -> Overloaded<Cases...>;

/// `get(buffer, &count)` takes the capacity in `count`, so a value that has grown since it was counted fails.
template <class Get>
HRESULT readStringList(StringListValue& ids, Get get) {
  // The first call has no buffer and just asks for the count. If it says 5 and the second call
  // delivers 3, the list is cut to 3. A count of zero or less gives an empty list and success,
  // without a second call.
  int32_t count = 0;
  if (FAILED(get(nullptr, &count))) return E_FAIL;
  ids.resize(std::max(count, 0));
  if (ids.empty()) return S_OK;
  if (FAILED(get(ids.data(), &count))) return E_FAIL;
  // Without this check, a reported count of 7 for a buffer of 5 would make the resize below add
  // two zeros that were never read.
  if (count < 0 || count > std::ssize(ids)) return fail(Error::kBadArgument);
  ids.resize(count);
  return S_OK;
}

template <class GetSize, class Get>
HRESULT readBytes(BytesValue& bytes, GetSize getSize, Get get) {
  uint32_t size = 0;
  if (FAILED(getSize(&size))) return E_FAIL;
  bytes.resize(size);
  if (bytes.empty()) return S_OK;
  // `size` goes in by value as the capacity, and its address takes the number of bytes delivered.
  if (FAILED(get(bytes.data(), size, &size))) return E_FAIL;
  if (size > bytes.size()) return fail(Error::kBadArgument);
  bytes.resize(size);
  return S_OK;
}

}  // namespace

// Either interface may be missing on a record. That isn't reported here but makes the methods that
// need it return false.
RecordValueStore::RecordValueStore(IAssetTag* record, const GUID& field)
    : values_(queryInterface<IAssetInformation>(record)),
      wideValues_(queryInterface<IAssetInformation4>(record)),
      field_(field) {}

RecordValueStore::~RecordValueStore() = default;

bool RecordValueStore::hasField(bool* available) {
  return values_ && SUCCEEDED(values_->isFieldAvailable(field_, available));
}

bool RecordValueStore::hasValue(bool* present) { return values_ && SUCCEEDED(values_->hasValue(field_, present)); }

bool RecordValueStore::clear() { return values_ && SUCCEEDED(values_->deleteValue(field_)); }

// The type held by `value` on entry decides which getter is called. After a failure the content
// may have changed already, as lists and bytes are resized before they are filled.
bool RecordValueStore::read(FieldValue* value) {
  const Overloaded reader{
      [&](CXString& text) { return values_->getString(field_, &text); },
      [&](bool& flag) { return values_->getBool(field_, &flag); },
      [&](int32_t& number) { return values_->getLong(field_, &number); },
      [&](double& number) { return values_->getDouble(field_, &number); },
      [&](DateValue& date) { return values_->getDate(field_, &date.seconds); },
      [&](int64_t& number) { return wideValues_->getLong64(field_, &number); },
      [&](StringListValue& ids) {
        // Binding the object and the field leaves a function of buffer and count, the form that
        // readStringList expects.
        return readStringList(ids,
                              std::bind_front(&IAssetInformation4::getStringListValues, wideValues_.get(), field_));
      },
      [&](BytesValue& bytes) {
        return readBytes(bytes, std::bind_front(&IAssetInformation::getBinarySize, values_.get(), field_),
                         std::bind_front(&IAssetInformation::getBinary, values_.get(), field_));
      }};
  // The lambdas use both pointers unchecked, but run only inside std::visit, after these tests. So
  // even a plain text needs both interfaces.
  return values_ && wideValues_ && SUCCEEDED(std::visit(reader, *value));
}

bool RecordValueStore::write(const FieldValue& value) {
  const Overloaded writer{
      [&](const CXString& text) { return values_->setString(field_, text); },
      [&](bool flag) { return values_->setBool(field_, flag); },
      [&](int32_t number) { return values_->setLong(field_, number); },
      [&](double number) { return values_->setDouble(field_, number); },
      [&](DateValue date) { return values_->setDate(field_, date.seconds); },
      [&](int64_t number) { return wideValues_->setLong64(field_, number); },
      [&](const StringListValue& ids) { return wideValues_->setStringListValues(field_, ids.data(), std::ssize(ids)); },
      [&](const BytesValue& bytes) { return writeBytes(bytes); }};
  return values_ && wideValues_ && SUCCEEDED(std::visit(writer, value));
}

HRESULT RecordValueStore::writeBytes(const BytesValue& bytes) {
  if (field_ != record_field_uid::kRelatedSubAssets && field_ != record_field_uid::kRelatedMasterAssets) {
    return values_->setBinary(field_, bytes.data(), bytes.size());
  }
  // Relations come in either byte order, and are stored in one.
  CAssetXRefField relations;
  // Bytes that can't be parsed as relations are refused before anything is stored. What is read
  // back later may differ byte for byte from what was written.
  if (!relations.setData(bytes)) return E_FAIL;
  const auto stored = relations.getData();
  return values_->setBinary(field_, stored.data(), stored.size());
}

// The category tree must not be null, as the methods call it without a check. A tree without the
// wider interface can still be asked about a field and cleared, but read and write return false.
CategoryValueStore::CategoryValueStore(ICategories* categories, int32_t categoryID, const GUID& field)
    : categories_(categories), wideValues_(queryInterface<ICategories3>(categories)), id_(categoryID), field_(field) {}

CategoryValueStore::~CategoryValueStore() = default;

// A field counts as available here if it can be edited for this category.
bool CategoryValueStore::hasField(bool* available) {
  return SUCCEEDED(categories_->canEditField(id_, field_, available));
}

bool CategoryValueStore::hasValue(bool* present) { return SUCCEEDED(categories_->hasFieldValue(id_, field_, present)); }

bool CategoryValueStore::clear() { return SUCCEEDED(categories_->deleteFieldValue(id_, field_)); }

// Like the reader for records, this goes by the type that `value` already holds, and asks for the
// wider interface even when the type wouldn't need it.
bool CategoryValueStore::read(FieldValue* value) {
  const Overloaded reader{
      [&](CXString& text) { return categories_->getStringValue(id_, field_, &text); },
      [&](bool& flag) { return categories_->getBoolValue(id_, field_, &flag); },
      [&](int32_t& number) { return categories_->getLongValue(id_, field_, &number); },
      [&](double& number) { return categories_->getDoubleValue(id_, field_, &number); },
      [&](DateValue& date) { return categories_->getDateValue(id_, field_, &date.seconds); },
      [&](int64_t& number) { return wideValues_->getInt64Value(id_, field_, &number); },
      [&](StringListValue& ids) {
        return readStringList(ids, std::bind_front(&ICategories3::getLongArrayValue, wideValues_.get(), id_, field_));
      },
      [&](BytesValue& bytes) {
        return readBytes(bytes, std::bind_front(&ICategories::getBinarySize, categories_, id_, field_),
                         std::bind_front(&ICategories::getBinaryValue, categories_, id_, field_));
      }};
  return wideValues_ && SUCCEEDED(std::visit(reader, *value));
}

bool CategoryValueStore::write(const FieldValue& value) {
  const Overloaded writer{
      [&](const CXString& text) { return categories_->setStringValue(id_, field_, text); },
      [&](bool flag) { return categories_->setBoolValue(id_, field_, flag); },
      [&](int32_t number) { return categories_->setLongValue(id_, field_, number); },
      [&](double number) { return categories_->setDoubleValue(id_, field_, number); },
      [&](DateValue date) { return categories_->setDateValue(id_, field_, date.seconds); },
      [&](int64_t number) { return wideValues_->setInt64Value(id_, field_, number); },
      [&](const StringListValue& ids) { return writeStringList(ids); },
      [&](const BytesValue& bytes) { return categories_->setBinaryValue(id_, field_, bytes.data(), bytes.size()); }};
  return wideValues_ && SUCCEEDED(std::visit(writer, value));
}

// The type of a category is passed as a list with exactly one entry. An empty list or one with two
// entries fails with kDoesNotApply, and the category stays as it was.
HRESULT CategoryValueStore::writeStringList(const StringListValue& ids) {
  if (field_ != category_field_uid::kCategoryType) {
    return wideValues_->setLongArrayValue(id_, field_, ids.data(), std::ssize(ids));
  }
  if (ids.size() != 1) return fail(RecordsError::kDoesNotApply);
  // The bool is turned into an HRESULT because std::visit needs the same return type from every
  // case.
  return toResult(changeCategoryType(categories_, id_, static_cast<CategoryType>(ids.front())));
}
