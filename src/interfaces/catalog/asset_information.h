// The field values of one record, as plug-ins, views and operations read and write them. Fields are named by UID, and
// the accessor must match the field's type. One thread uses a record at a time.
#pragma once

#include "platform/com/unknown.h"

class CPermissions;
class CXString;
struct IFieldSupport;
struct IPixmap;

struct IAssetInformation : IUnknown {
  static constexpr IID kIID = "D734EF60-3B64-11D2-8CB2-0000C000CDD3"_guid;

  /// Whether the record takes a value for the field. Filters ask before they do costly work.
  virtual HRESULT isFieldAvailable(const GUID& field, bool* available) = 0;
  virtual HRESULT hasValue(const GUID& field, bool* present) = 0;
  virtual HRESULT deleteValue(const GUID& field) = 0;

  virtual HRESULT setBool(const GUID& field, bool value) = 0;
  virtual HRESULT setLong(const GUID& field, int32_t value) = 0;
  virtual HRESULT setStringListValue(const GUID& field, int32_t entry) = 0;
  virtual HRESULT setDouble(const GUID& field, double value) = 0;
  virtual HRESULT setDate(const GUID& field, uint32_t time) = 0;
  virtual HRESULT setString(const GUID& field, const CXString& value) = 0;
  virtual HRESULT setBinary(const GUID& field, const void* data, uint32_t size) = 0;
  virtual HRESULT setPixmap(const GUID& field, IPixmap* picture) = 0;

  virtual HRESULT getBool(const GUID& field, bool* value) = 0;
  virtual HRESULT getLong(const GUID& field, int32_t* value) = 0;
  virtual HRESULT getStringListValue(const GUID& field, int32_t* entry) = 0;
  virtual HRESULT getDouble(const GUID& field, double* value) = 0;
  virtual HRESULT getDate(const GUID& field, uint32_t* time) = 0;
  /// With every CR LF as CR.
  virtual HRESULT getString(const GUID& field, CXString* value) = 0;
  virtual HRESULT getBinarySize(const GUID& field, uint32_t* size) = 0;
  virtual HRESULT getBinary(const GUID& field, void* buffer, uint32_t capacity, uint32_t* size) = 0;
  virtual HRESULT getPixmap(const GUID& field, IPixmap** picture) = 0;
};

/// Answered by the record that is handed to a write-back.
struct IAssetInformation2 : IUnknown {
  static constexpr IID kIID = "5B2F6281-9ACD-11D5-B594-0050BAEBA6C7"_guid;

  /// Whether the catalog wants this field of the plug-in written into the asset.
  virtual HRESULT isFieldWrittenBack(const GUID& field, bool* wanted) = 0;
};

/// Reading by field ID.
struct IAssetInformation3 : IUnknown {
  static constexpr IID kIID = "E7227D31-6641-4B2E-AAAD-BB01A5CBB284"_guid;

  virtual HRESULT hasValueByID(int32_t field, bool* present) = 0;
  virtual HRESULT getBoolByID(int32_t field, bool* value) = 0;
  virtual HRESULT getLongByID(int32_t field, int32_t* value) = 0;
  virtual HRESULT getStringListValueByID(int32_t field, int32_t* entry) = 0;
  virtual HRESULT getDoubleByID(int32_t field, double* value) = 0;
  virtual HRESULT getDateByID(int32_t field, uint32_t* time) = 0;
  virtual HRESULT getStringByID(int32_t field, CXString* value) = 0;
};

struct IAssetInformation4 : IUnknown {
  static constexpr IID kIID = "CAC9322B-6B9F-4EF3-B4E3-A923ED3DA521"_guid;

  /// `count` gives the buffer's capacity and receives the number of entries; without a buffer, only that.
  virtual HRESULT getStringListValues(const GUID& field, int32_t* entries, int32_t* count) = 0;
  virtual HRESULT setStringListValues(const GUID& field, const int32_t* entries, int32_t count) = 0;
  virtual HRESULT getLong64(const GUID& field, int64_t* value) = 0;
  virtual HRESULT setLong64(const GUID& field, int64_t value) = 0;
};

struct IAssetInformation5 : IUnknown {
  static constexpr IID kIID = "CAC9322C-6B9F-4EF3-B4E3-A923ED3DA521"_guid;

  virtual HRESULT getStringListValuesByID(int32_t field, int32_t* entries, int32_t* count) = 0;
  virtual HRESULT setStringListValuesByID(int32_t field, const int32_t* entries, int32_t count) = 0;
  virtual HRESULT getLong64ByID(int32_t field, int64_t* value) = 0;
  virtual HRESULT setLong64ByID(int32_t field, int64_t value) = 0;
  virtual HRESULT getPermissions(CPermissions* permissions) = 0;
  virtual HRESULT setPermissions(CPermissions* permissions) = 0;
  /// Decoded scaled down towards the size.
  virtual HRESULT getPixmapSized(const GUID& field, int32_t width, int32_t height, IPixmap** picture) = 0;
};

/// Tells the record which plug-in's fields the next values belong to. A null id and null fields stand for none.
struct IAssetInformationSrc : IUnknown {
  static constexpr IID kIID = "8B29A740-F039-11D2-A92E-06381C000000"_guid;

  virtual HRESULT setSource(const CLSID& module, IFieldSupport* fields) = 0;
};

/// The same, for calls that nest.
struct IAssetInformationSrc2 : IUnknown {
  static constexpr IID kIID = "1C60C836-2B33-11D4-B23C-000502BBDBCD"_guid;

  virtual HRESULT setSource(const CLSID& module, IFieldSupport* fields) = 0;
  virtual HRESULT getSource(CLSID* module, IFieldSupport** fields) = 0;
};
