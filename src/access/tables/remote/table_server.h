// Serves one client a record table, within the client's rights. The server's modules are asked before records of the
// catalog, its categories or their fields change.
#pragma once

#include <atomic>

#include "access/tables/remote/part_stub.h"
#include "interfaces/database/field_properties.h"
#include "interfaces/database/table_notifications.h"

class CTableServer final : public remote::PartStub<CTableServer, ITable, INotifyTableLayout, INotifyTableRecords> {
 public:
  HRESULT setBaseObject(IUnknown* object) override;

  HRESULT fieldAdded(int32_t field) override;
  HRESULT fieldUpdated(int32_t field) override;
  HRESULT fieldDeleted(int32_t field) override;
  HRESULT recordAdded(int32_t id) override;
  HRESULT recordUpdated(int32_t id) override;
  HRESULT recordDeleted(int32_t id) override;

 private:
  std::span<const Message> messages() const override;
  bool holdsAssets() const { return context().tableName == table_name::kAssetRecords; }

  // Records
  /// Makes a change of records. Those of categories are also in the catalog's tree, which is then read anew.
  template <auto change>
  HRESULT withTree(const Request& request);
  HRESULT setRecordRecovery(const Request& request);
  HRESULT getRecordRecovery(const Request& request);
  HRESULT addRecord(const Request& request);
  HRESULT updateRecord(const Request& request);
  /// Refuses what the user's roles hide.
  HRESULT checkChangeable(const Request& request, int32_t id) const;
  HRESULT storeValues(const Request& request, int32_t id);
  /// The users catalog holds no password in the clear, whoever writes it.
  bool digestPassword(const Request& request, IRecord* values) const;
  HRESULT updateByQuery(const Request& request);
  /// Nothing when the query can go to the table as it is, because the user sees all records.
  HRESULT findForUser(const Request& request, IQuery* query, std::optional<std::vector<int32_t>>* ids) const;
  HRESULT deleteRecord(const Request& request);
  HRESULT removeRecord(const Request& request, int32_t id);
  HRESULT deleteByQuery(const Request& request);
  HRESULT countRecords(const Request& request);
  HRESULT countRecoverable(const Request& request);
  HRESULT canRecover(const Request& request);
  HRESULT recoverRecords(const Request& request);

  // Fields
  HRESULT setIndexKind(const Request& request);
  HRESULT getIndexKind(const Request& request);
  HRESULT buildIndex(const Request& request);
  HRESULT addField(const Request& request);
  HRESULT deleteField(const Request& request);
  HRESULT countFields(const Request& request);
  HRESULT getFieldAt(const Request& request);
  HRESULT newFieldID(const Request& request);
  HRESULT hasFieldProperties(const Request& request);
  HRESULT setDisplayName(const Request& request);
  HRESULT getDisplayName(const Request& request);
  HRESULT setFieldGUID(const Request& request);
  HRESULT getFieldGUID(const Request& request);
  HRESULT findFieldByGUID(const Request& request);
  HRESULT setFieldProperties(const Request& request);
  HRESULT setTableProperties(const Request& request);
  HRESULT getTableProperties(const Request& request);
  HRESULT describeFields(const Request& request);

  CInterfacePtr<IPack> describeAddedField(int32_t id) const;
  CInterfacePtr<IPack> describeUpdatedField(int32_t id) const;

  std::atomic<int32_t> language_ = 0;  ///< The one that the client last asked for, and so that of the notices.
};
