// One catalog record as an editable object. Changes stay pending until `saveRecord`. Its values are reached through
// the interfaces of asset_information.h. One thread uses an asset tag at a time.
#pragma once

#include "platform/com/unknown.h"

class CXString;
struct IAsset;
struct IAssetInformation;
struct IAssetStoreMgr;
struct ICatalog;
struct IPixmap;

struct IAssetTag : IUnknown {
  static constexpr IID kIID = "D9B99160-3B4B-11D2-8CB2-0000C000CDD3"_guid;
  static constexpr int32_t kNewRecord = -1;

  virtual HRESULT getRecordID(int32_t* id) = 0;
  /// Adds a new record, or updates a changed one. After a failure the changes are still pending.
  virtual HRESULT saveRecord() = 0;
  /// The asset tag keeps its values and its ID.
  virtual HRESULT deleteRecord() = 0;
  virtual HRESULT setAsset(IAsset* asset) = 0;
  virtual HRESULT createAsset(IAssetStoreMgr* stores, IAsset** asset) = 0;
};

/// As `setAsset`; an argument that is not null goes to the asset's IAsset4 while it writes its reference.
struct IAssetTag2 : IUnknown {
  static constexpr IID kIID = "00550895-A798-4E20-A431-01512BA3CCE9"_guid;

  virtual HRESULT setAssetWithRecord(IAsset* asset, IUnknown* record) = 0;
  virtual HRESULT setAssetWithReference(IAsset* asset, IUnknown* reference) = 0;
};

/// The record's categories, in the order of their assignment.
struct IAssetTagCategories : IUnknown {
  static constexpr IID kIID = "7111C9A0-3BFA-11D2-8CB2-0000C000CDD3"_guid;

  virtual HRESULT countCategories(int32_t* count) = 0;
  virtual HRESULT getCategoryID(int32_t index, int32_t* category) = 0;
  virtual HRESULT removeAllCategories() = 0;
  virtual HRESULT addCategory(int32_t category) = 0;
  virtual HRESULT removeCategory(int32_t category) = 0;
  virtual HRESULT removeCategoryAt(int32_t index) = 0;
};

/// The values as they were loaded or last saved.
struct IAssetTagChangeInfo : IUnknown {
  static constexpr IID kIID = "F71FE49C-24F9-11D4-B5DE-000502BBDBCD"_guid;

  virtual HRESULT getCatalog(ICatalog** catalog) = 0;
  virtual HRESULT isChanged(const GUID& field, bool* changed) = 0;
  virtual HRESULT hadValue(const GUID& field, bool* present) = 0;
  virtual HRESULT getOriginalBool(const GUID& field, bool* value) = 0;
  virtual HRESULT getOriginalLong(const GUID& field, int32_t* value) = 0;
  virtual HRESULT getOriginalStringListValue(const GUID& field, int32_t* entry) = 0;
  virtual HRESULT getOriginalDouble(const GUID& field, double* value) = 0;
  virtual HRESULT getOriginalDate(const GUID& field, uint32_t* time) = 0;
  virtual HRESULT getOriginalString(const GUID& field, CXString* value) = 0;
  virtual HRESULT getOriginalBinarySize(const GUID& field, uint32_t* size) = 0;
  virtual HRESULT getOriginalBinary(const GUID& field, void* buffer, uint32_t capacity, uint32_t* size) = 0;
  virtual HRESULT getOriginalPixmap(const GUID& field, IPixmap** picture) = 0;
};
