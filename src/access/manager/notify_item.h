// One catalog that a server has open for its clients.
#pragma once

#include <atomic>

#include "access/manager/catalog_list.h"
#include "access/manager/record_numbers.h"
#include "interfaces/database/database.h"
#include "interfaces/network/target.h"
#include "interfaces/notify/update_source.h"
#include "platform/com/com_object.h"

class CDBManagerServer;

/// Tells its manager when the catalog closes. Safe to call from any thread.
class CDBNotifyItem final : public ComObject<INotifyClosing> {
 public:
  /// The manager outlives the item's subscription.
  CDBNotifyItem(CDBManagerServer* manager, int32_t id, IDatabase* database, const ListedCatalog& origin);

  HRESULT hasClosed() override;

  /// How the catalog is listed at the moment.
  ListedCatalog listed() const;

  const int32_t id;
  const CInterfacePtr<IDatabase> database;
  const CLSID engine;
  const CXString location;
  const bool holdsUsers;
  std::atomic<bool> shared;
  std::atomic<bool> webShared;
  /// Whether it closes only to be opened anew.
  std::atomic<bool> reopens = false;
  /// The catalog's stub. Set before the item is shared.
  CInterfacePtr<IMessageSink> sink;
  /// The same. Null for the users catalog.
  CInterfacePtr<RecordNumbers> numbers;

 private:
  CDBManagerServer* const manager_;
};
