// One record of a catalog as an editable object: the values as they are stored, and beside them the changes since.
// Reading sees the changes first; only `saveRecord` writes. One thread uses an asset tag at a time.
#pragma once

#include <optional>
#include <set>
#include <vector>

#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/catalog/unsaved_changes.h"
#include "interfaces/database/table.h"
#include "interfaces/values/pack.h"
#include "interfaces/values/record.h"
#include "platform/com/com_object.h"

class CAssetTag final : public ComObject<IAssetTag, IAssetTag2, IAssetTagCategories, IAssetInformation,
                                         IAssetTagChangeInfo, IAssetInformationSrc, IAssetInformation3,
                                         IAssetInformation4, IAssetInformation5, IUnsavedChanges> {
 public:
  /// A bound asset tag; a new record when `record` is null.
  static HRESULT create(ICatalog* catalog, ITable* table, IRecord* record, IAssetTag** tag);

  bool bindToRecord(ICatalog* catalog, ITable* table, IRecord* record);

  // IAssetTag
  HRESULT getRecordID(int32_t* id) override;
  HRESULT saveRecord() override;
  HRESULT deleteRecord() override;
  HRESULT setAsset(IAsset* asset) override;
  HRESULT createAsset(IAssetStoreMgr* stores, IAsset** asset) override;

  // IAssetTag2
  HRESULT setAssetWithRecord(IAsset* asset, IUnknown* record) override;
  HRESULT setAssetWithReference(IAsset* asset, IUnknown* reference) override;

  // IAssetTagCategories
  HRESULT countCategories(int32_t* count) override;
  HRESULT getCategoryID(int32_t index, int32_t* category) override;
  HRESULT removeAllCategories() override;
  HRESULT addCategory(int32_t category) override;
  HRESULT removeCategory(int32_t category) override;
  HRESULT removeCategoryAt(int32_t index) override;

  // IAssetTagChangeInfo
  HRESULT getCatalog(ICatalog** catalog) override;
  HRESULT isChanged(const GUID& field, bool* changed) override;
  HRESULT hadValue(const GUID& field, bool* present) override;
  HRESULT getOriginalBool(const GUID& field, bool* value) override;
  HRESULT getOriginalLong(const GUID& field, int32_t* value) override;
  HRESULT getOriginalStringListValue(const GUID& field, int32_t* entry) override;
  HRESULT getOriginalDouble(const GUID& field, double* value) override;
  HRESULT getOriginalDate(const GUID& field, uint32_t* time) override;
  HRESULT getOriginalString(const GUID& field, CXString* value) override;
  HRESULT getOriginalBinarySize(const GUID& field, uint32_t* size) override;
  HRESULT getOriginalBinary(const GUID& field, void* buffer, uint32_t capacity, uint32_t* size) override;
  HRESULT getOriginalPixmap(const GUID& field, IPixmap** picture) override;

  // IAssetInformation
  HRESULT isFieldAvailable(const GUID& field, bool* available) override;
  HRESULT hasValue(const GUID& field, bool* present) override;
  HRESULT deleteValue(const GUID& field) override;
  HRESULT setBool(const GUID& field, bool value) override;
  HRESULT setLong(const GUID& field, int32_t value) override;
  HRESULT setStringListValue(const GUID& field, int32_t entry) override;
  HRESULT setDouble(const GUID& field, double value) override;
  HRESULT setDate(const GUID& field, uint32_t time) override;
  HRESULT setString(const GUID& field, const CXString& value) override;
  HRESULT setBinary(const GUID& field, const void* data, uint32_t size) override;
  HRESULT setPixmap(const GUID& field, IPixmap* picture) override;
  HRESULT getBool(const GUID& field, bool* value) override;
  HRESULT getLong(const GUID& field, int32_t* value) override;
  HRESULT getStringListValue(const GUID& field, int32_t* entry) override;
  HRESULT getDouble(const GUID& field, double* value) override;
  HRESULT getDate(const GUID& field, uint32_t* time) override;
  HRESULT getString(const GUID& field, CXString* value) override;
  HRESULT getBinarySize(const GUID& field, uint32_t* size) override;
  HRESULT getBinary(const GUID& field, void* buffer, uint32_t capacity, uint32_t* size) override;
  HRESULT getPixmap(const GUID& field, IPixmap** picture) override;

  // IAssetInformation3
  HRESULT hasValueByID(int32_t field, bool* present) override;
  HRESULT getBoolByID(int32_t field, bool* value) override;
  HRESULT getLongByID(int32_t field, int32_t* value) override;
  HRESULT getStringListValueByID(int32_t field, int32_t* entry) override;
  HRESULT getDoubleByID(int32_t field, double* value) override;
  HRESULT getDateByID(int32_t field, uint32_t* time) override;
  HRESULT getStringByID(int32_t field, CXString* value) override;

  // IAssetInformation4
  HRESULT getStringListValues(const GUID& field, int32_t* entries, int32_t* count) override;
  HRESULT setStringListValues(const GUID& field, const int32_t* entries, int32_t count) override;
  HRESULT getLong64(const GUID& field, int64_t* value) override;
  HRESULT setLong64(const GUID& field, int64_t value) override;

  // IAssetInformation5
  HRESULT getStringListValuesByID(int32_t field, int32_t* entries, int32_t* count) override;
  HRESULT setStringListValuesByID(int32_t field, const int32_t* entries, int32_t count) override;
  HRESULT getLong64ByID(int32_t field, int64_t* value) override;
  HRESULT setLong64ByID(int32_t field, int64_t value) override;
  HRESULT getPermissions(CPermissions* permissions) override;
  HRESULT setPermissions(CPermissions* permissions) override;
  HRESULT getPixmapSized(const GUID& field, int32_t width, int32_t height, IPixmap** picture) override;

  // IUnsavedChanges
  bool hasChanges() override { return changes_ != nullptr; }
  HRESULT guardFields(std::span<const GUID> fields) override;
  IRecord* storedValues() override { return stored_; }
  HRESULT startAnew(IRecord* stored) override;
  HRESULT follow(IRecord* stored) override;

  /// The source matters only to the cataloger's own asset tag.
  HRESULT setSource(const CLSID& /*module*/, IFieldSupport* /*fields*/) override { return S_OK; }

 private:
  bool isBound() const;
  bool getFieldID(const GUID& field, int32_t* id) const;
  /// Reports nothing when the catalog lacks the field.
  std::optional<int32_t> findFieldID(const GUID& field) const;

  bool holds(int32_t field) const;
  /// The record that answers for the field.
  IRecord* recordFor(int32_t field) const;
  /// Whether a value can be read into `out`.
  bool canRead(const void* out) const;
  bool canRead(const GUID& field, int32_t* id, const void* out) const;

  bool prepareChanges();
  /// Has `put(IRecord*)` store a value as a change, unless the field has one of which `isSame(IRecord*)` holds.
  template <class IsSame, class Put>
  HRESULT change(int32_t field, IsSame isSame, Put put);
  template <class Value, class Argument>
  HRESULT changeValue(const GUID& field, const Value& value, HRESULT (IRecord::*get)(int32_t, Value*),
                      HRESULT (IRecord::*put)(int32_t, Argument));
  HRESULT setBinaryByID(int32_t field, std::span<const uint8_t> value);

  void dropChanges();
  bool addNewRecord();
  bool updateStoredRecord();
  HRESULT updateTable();
  /// Has `write(IDataStream*)` produce the asset reference.
  template <class Write>
  HRESULT storeReference(IAsset* asset, Write write);
  bool loadReferenceInto(IAsset* asset);

  std::optional<std::vector<int32_t>> readCategories() const;
  HRESULT writeCategories(std::vector<int32_t> categories);
  /// Has the changed categories differ from these stored ones as they did from the former.
  bool rebaseCategories(IRecord* stored);
  /// Lets the catalog tell additions and removals from what others have assigned meanwhile.
  bool nameFormerCategories();
  /// Lets the catalog tell whether others have changed a guarded field meanwhile.
  bool nameFormerValues();

  CInterfacePtr<ICatalog> catalog_;
  CInterfacePtr<ITableLayout> layout_;
  CInterfacePtr<ITable> table_;
  CInterfacePtr<IRecord> stored_;
  CInterfacePtr<IRecord> changes_;  ///< Null while nothing has changed.
  std::set<int32_t> deletedFields_;
  std::set<int32_t> guardedFields_;
  int32_t recordID_ = kNewRecord;
  CInterfacePtr<IPack> permissions_;  ///< Null until they are asked for.
};
