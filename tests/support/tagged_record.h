// A record for the managers to fill, without a catalog.
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/fields/common_fields.h"
#include "platform/com/answer.h"
#include "platform/com/com_object.h"

/// Takes the first value of each field, as the cataloger's record does, and notes whose turn it was.
class TaggedRecord final : public ComObject<IAssetInformation, IAssetInformationSrc2> {
 public:
  // The module that last wrote each field. An entry here makes a field count as filled, whatever
  // the type of its value.
  std::map<GUID, CLSID> writers;
  // Also holds booleans, dates, integers and list values, since a double represents 32-bit
  // integers exactly. A binary leaves only its size here, a pixmap just the number 1.
  std::map<GUID, double> numbers;
  std::map<GUID, CXString> texts;
  std::vector<CLSID> turns;
  // Stamped on the values written until the next setSource().
  CLSID source;
  // Runs before isFieldAvailable() and hasValue() look at the record, so a test can step in while
  // a manager is at work. The empty default lets them call it unchecked.
  std::function<void()> onUse = [] {};

  HRESULT setSource(const CLSID& module, IFieldSupport*) override {
    // Repeated calls for one module make a single turn: A, A, B, A is noted as A, B, A. A null
    // module gets no turn but still becomes the source.
    if (!module.isNull() && (turns.empty() || turns.back() != module)) turns.push_back(module);
    return answer(&source, module);
  }
  HRESULT getSource(CLSID* module, IFieldSupport**) override { return answer(module, source); }
  HRESULT isFieldAvailable(const GUID& field, bool* free) override {
    onUse();
    // Categories are reported as taken even before anything has written them.
    return answer(free, field != record_field_uid::kCategories && !writers.contains(field));
  }
  HRESULT hasValue(const GUID& field, bool* present) override {
    onUse();
    return answer(present, writers.contains(field));
  }
  HRESULT setBool(const GUID& field, bool value) override { return setDouble(field, value); }
  HRESULT setLong(const GUID& field, int32_t value) override { return setDouble(field, value); }
  HRESULT setStringListValue(const GUID& field, int32_t value) override { return setDouble(field, value); }
  HRESULT setDate(const GUID& field, uint32_t value) override { return setDouble(field, value); }
  HRESULT setBinary(const GUID& field, const void*, uint32_t size) override { return setDouble(field, size); }
  HRESULT setPixmap(const GUID& field, IPixmap*) override { return setDouble(field, 1); }
  // The numeric setters end here. Nothing checks whether the field is free, so a caller keeps the
  // first value by asking isFieldAvailable() beforehand.
  HRESULT setDouble(const GUID& field, double value) override {
    writers[field] = source;
    return answer(&numbers[field], value);
  }
  HRESULT setString(const GUID& field, const CXString& value) override {
    writers[field] = source;
    return answer(&texts[field], value);
  }

  // Tests read the maps directly; reading or deleting through the interface fails.
  HRESULT deleteValue(const GUID&) override { return E_FAIL; }
  HRESULT getBool(const GUID&, bool*) override { return E_FAIL; }
  HRESULT getLong(const GUID&, int32_t*) override { return E_FAIL; }
  HRESULT getStringListValue(const GUID&, int32_t*) override { return E_FAIL; }
  HRESULT getDouble(const GUID&, double*) override { return E_FAIL; }
  HRESULT getDate(const GUID&, uint32_t*) override { return E_FAIL; }
  HRESULT getString(const GUID&, CXString*) override { return E_FAIL; }
  HRESULT getBinarySize(const GUID&, uint32_t*) override { return E_FAIL; }
  HRESULT getBinary(const GUID&, void*, uint32_t, uint32_t*) override { return E_FAIL; }
  HRESULT getPixmap(const GUID&, IPixmap**) override { return E_FAIL; }
};
