// The field definitions of one table of a catalog, read from a cache that the table's notifications keep current.
// Safe to call from any thread, also while the catalog closes.
//
// The table holds the layout as a listener, so it lives until the table closes or `closeLayout` is called.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>

#include "access/notify/update_sources.h"
#include "interfaces/catalog/table_layout.h"
#include "platform/com/com_object.h"

class CachedFields;
struct CCachedField;
struct FieldTable;
struct IDatabase;

class CTableLayout final : public ComObject<ITableLayout, ITableLayout2, ITableLayout3, ITest, IUpdateSource,
                                            INotifyTableLayout, INotifyClosing> {
 public:
  CTableLayout() = default;
  /// Stays unbound, and refuses everything with error 14, when the catalog has no such table.
  CTableLayout(LayoutKind kind, IDatabase* database);

  HRESULT hasField(const GUID& field, bool* exists) override;
  HRESULT isFieldIDInUse(int32_t fieldID, bool* inUse) override;
  HRESULT getFieldType(const GUID& field, tTypedString* type) override;
  HRESULT getFieldName(const GUID& field, uint8_t language, CXString* name, bool* defined) override;
  HRESULT getIndexKind(const GUID& field, int32_t* kindBits) override;
  HRESULT getFieldPack(const GUID& field, IPack** pack) override;
  HRESULT getLayoutPack(IPack** pack) override;
  HRESULT setFieldName(const GUID& field, uint8_t language, const CXString& name) override;
  HRESULT setIndexKind(const GUID& field, int32_t kindBits) override;
  HRESULT setFieldPack(const GUID& field, IPack* pack) override;
  HRESULT setLayoutPack(IPack* pack) override;
  HRESULT getFieldID(const GUID& field, int32_t* fieldID) override;
  HRESULT getFieldGUID(int32_t fieldID, GUID* field) override;
  HRESULT getStringListTable(const GUID& field, CXString* listName, IStringListTable** table) override;
  HRESULT createStringList(const CXString& wantedName, CXString* actualName, IStringListTable** table) override;
  HRESULT deleteStringList(const CXString& name) override;
  HRESULT isStringListValueUsed(const CXString& listName, int32_t value, bool* used) override;
  HRESULT replaceStringListValue(const CXString& listName, int32_t oldValue, int32_t newValue) override;
  HRESULT getFieldCount(int32_t* count) override;
  HRESULT getIndFieldGUID(int32_t index, GUID* field) override;
  HRESULT createField(const GUID& field, const CXString& internalName, const tTypedString& type) override;
  HRESULT deleteField(const GUID& field) override;
  HRESULT buildIndex(const GUID& field, int32_t indexBits, IProgress* progress, bool interruptible) override;
  HRESULT needsIndexProgress(const GUID& field, int32_t indexBits) override;

  HRESULT getFieldInfo(const GUID& field, int32_t* fieldID, tTypedString* type, int32_t* indexKind,
                       CXString* internalName, uint8_t* language, CXString* name, IPack** names,
                       IPack** fieldPack) override;
  HRESULT findFieldByName(const CXString& name, uint8_t language, bool* found, GUID* field) override;
  HRESULT getAllFieldsAsPack(IPack** fields) override;
  /// Passes only on a table without fields.
  HRESULT runSelfTest() override;

  HRESULT addListener(const IID& iid, IUnknown* listener) override;
  HRESULT removeListener(IUnknown* listener) override;

  HRESULT fieldAdded(int32_t fieldID) override;
  HRESULT fieldUpdated(int32_t fieldID) override;
  HRESULT fieldDeleted(int32_t fieldID) override;
  HRESULT hasClosed() override;

  /// Leaves the table for good, without telling the listeners.
  void closeLayout();

  // For the cached string lists, which may call these until the layout closes them.
  bool forgetStringList(const CXString& name);
  /// Announces the first field that uses the list as updated. False when there is none.
  bool stringListChanged(const CXString& name);
  bool refreshField(int32_t fieldID);

 private:
  struct Binding;
  struct IgnoringCase {
    bool operator()(const CXString& a, const CXString& b) const { return a.compareTo(b, kCompareIgnoreCase) < 0; }
  };
  using CStringListTableList = std::map<CXString, CInterfacePtr<IStringListTable>, IgnoringCase>;

  void* findInterface(const IID& iid) override;
  void finalRelease() override { closeLayout(); }

  /// A call's own hold on the table. Null when closed or unbound, which only `bound` reports.
  std::shared_ptr<Binding> binding() const;
  std::shared_ptr<Binding> bound() const;
  /// Both are null on failure.
  std::shared_ptr<const CachedFields> cachedFields() const;
  std::shared_ptr<const CCachedField> findField(const GUID& field) const;
  HRESULT changeField(const GUID& field, const std::function<HRESULT(const FieldTable&, int32_t)>& change);
  /// Visits the IDs of the indexed fields that use the string list, until `visit` fails.
  HRESULT forEachListField(const CXString& listName, const std::function<bool(const FieldTable&, int32_t)>& visit);
  CInterfacePtr<IStringListTable> cachedStringList(IDatabase* database, const CXString& name);

  const LayoutKind kind_ = LayoutKind::kRecords;
  CUpdateSrcClosing closingListeners_;
  CUpdateSrcTableLayout layoutListeners_;

  mutable std::mutex lock_;  ///< Never held during a call to another object.
  bool closed_ = false;
  std::shared_ptr<Binding> binding_;
  CStringListTableList stringLists_;
};
