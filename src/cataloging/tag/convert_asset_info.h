// The record that a converter gets when there is no catalog: it has no fields. No state.
#pragma once

#include "interfaces/catalog/asset_information.h"
#include "platform/com/com_object.h"

class CConvertAssetInfo final : public ComObject<IAssetInformation, IAssetInformation2> {
 public:
  HRESULT isFieldAvailable(const GUID&, bool* available) override { return no(available); }
  HRESULT hasValue(const GUID&, bool* present) override { return no(present); }
  HRESULT isFieldWrittenBack(const GUID&, bool* wanted) override { return no(wanted); }

  HRESULT deleteValue(const GUID&) override { return E_FAIL; }
  HRESULT setBool(const GUID&, bool) override { return E_FAIL; }
  HRESULT setLong(const GUID&, int32_t) override { return E_FAIL; }
  HRESULT setStringListValue(const GUID&, int32_t) override { return E_FAIL; }
  HRESULT setDouble(const GUID&, double) override { return E_FAIL; }
  HRESULT setDate(const GUID&, uint32_t) override { return E_FAIL; }
  HRESULT setString(const GUID&, const CXString&) override { return E_FAIL; }
  HRESULT setBinary(const GUID&, const void*, uint32_t) override { return E_FAIL; }
  HRESULT setPixmap(const GUID&, IPixmap*) override { return E_FAIL; }
  HRESULT getBool(const GUID&, bool*) override { return E_FAIL; }
  HRESULT getLong(const GUID&, int32_t*) override { return E_FAIL; }
  HRESULT getStringListValue(const GUID&, int32_t*) override { return E_FAIL; }
  HRESULT getDouble(const GUID&, double*) override { return E_FAIL; }
  HRESULT getDate(const GUID&, uint32_t*) override { return E_FAIL; }
  HRESULT getString(const GUID&, CXString*) override { return E_FAIL; }
  HRESULT getBinarySize(const GUID&, uint32_t*) override { return E_FAIL; }
  HRESULT getBinary(const GUID&, void*, uint32_t, uint32_t*) override { return E_FAIL; }
  HRESULT getPixmap(const GUID&, IPixmap**) override { return E_FAIL; }

 private:
  static HRESULT no(bool* answer) {
    *answer = false;
    return S_OK;
  }
};
