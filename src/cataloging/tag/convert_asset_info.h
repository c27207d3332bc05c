// The record that a converter gets when there is no catalog: what the filters have read from the asset. It lives in
// memory, takes no pictures, and one thread uses it.
#pragma once

#include <map>

#include "base/text/cxstring.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/fields/common_fields.h"
#include "platform/com/com_object.h"

// Numbers, truth values, dates and list entries share one map as doubles, so a value set as one of
// these types can be read as another. Texts have their own map, and nothing is converted between
// the two: a field set by setLong() fails in getString().
class CConvertAssetInfo final : public ComObject<IAssetInformation, IAssetInformationSrc> {
 public:
  /// A field means the same whichever filter knows it.
  HRESULT setSource(const CLSID&, IFieldSupport*) override { return S_OK; }

  // False once the field holds a value, which lets a filter that asks first leave it alone. The
  // setters do not check this: a second value replaces the first.
  HRESULT isFieldAvailable(const GUID& field, bool* available) override {
    return put(*available,
               field != record_field_uid::kThumbnail && field != record_field_uid::kCategories && !holds(field));
  }
  HRESULT hasValue(const GUID& field, bool* present) override { return put(*present, holds(field)); }
  HRESULT deleteValue(const GUID& field) override {
    // The sum makes both erasures run, since a field may be in both maps; a logical "or" would
    // stop after the first. Deleting what is not there fails.
    return numbers_.erase(field) + texts_.erase(field) > 0 ? S_OK : E_FAIL;
  }

  HRESULT setBool(const GUID& field, bool value) override { return put(numbers_[field], value); }
  HRESULT setLong(const GUID& field, int32_t value) override { return put(numbers_[field], value); }
  HRESULT setStringListValue(const GUID& field, int32_t entry) override { return put(numbers_[field], entry); }
  HRESULT setDouble(const GUID& field, double value) override { return put(numbers_[field], value); }
  HRESULT setDate(const GUID& field, uint32_t time) override { return put(numbers_[field], time); }
  HRESULT setString(const GUID& field, const CXString& value) override { return put(texts_[field], value); }
  // Binary data and pictures are accepted and dropped, so a filter sees no failure, but hasValue()
  // does not change and the getters for them fail.
  HRESULT setBinary(const GUID&, const void*, uint32_t) override { return S_OK; }
  HRESULT setPixmap(const GUID&, IPixmap*) override { return S_OK; }

  HRESULT getBool(const GUID& field, bool* value) override { return number(field, value); }
  HRESULT getLong(const GUID& field, int32_t* value) override { return number(field, value); }
  HRESULT getStringListValue(const GUID& field, int32_t* entry) override { return number(field, entry); }
  HRESULT getDouble(const GUID& field, double* value) override { return number(field, value); }
  HRESULT getDate(const GUID& field, uint32_t* time) override { return number(field, time); }
  HRESULT getString(const GUID& field, CXString* value) override {
    const auto found = texts_.find(field);
    return found == texts_.end() ? E_FAIL : put(*value, found->second);
  }
  HRESULT getBinarySize(const GUID&, uint32_t*) override { return E_FAIL; }
  HRESULT getBinary(const GUID&, void*, uint32_t, uint32_t*) override { return E_FAIL; }
  HRESULT getPixmap(const GUID&, IPixmap**) override { return E_FAIL; }

 private:
  bool holds(const GUID& field) const { return numbers_.contains(field) || texts_.contains(field); }

  template <class T>
  HRESULT number(const GUID& field, T* value) const {
    const auto found = numbers_.find(field);
    // A missing number leaves `value` untouched. The cast drops fractions, so 2.75 is read as 2 by
    // getLong(), and any number but zero is true for getBool().
    return found == numbers_.end() ? E_FAIL : put(*value, static_cast<T>(found->second));
  }
  static HRESULT put(auto& target, const auto& value) {
    target = value;
    return S_OK;
  }

  // A double holds every 32-bit integer exactly, signed or not, so numbers and dates come back
  // unchanged.
  std::map<GUID, double> numbers_;
  std::map<GUID, CXString> texts_;
};
