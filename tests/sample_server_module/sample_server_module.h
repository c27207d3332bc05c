// Four server modules, in the order of their registration: a watcher, one that does not start, a second watcher and a
// directory of users.
#pragma once

#include "interfaces/plugins/server_module.h"
#include "interfaces/plugins/table_transaction.h"
#include "platform/com/interface_ptr.h"

inline constexpr CLSID CLSID_SampleDirectory = "{3B6E0C84-9A1D-4F57-B2C3-8D40E7A5F604}"_guid;

/// What a watcher was given for the table that was opened last.
struct WatchedTable {
  CInterfacePtr<ICatalogInfo> catalog;
  CInterfacePtr<IClientInfo> client;
  CInterfacePtr<ITableFields> fields;
};

struct ISampleWatcher : IUnknown {
  static constexpr IID kIID = "{3B6E0C84-9A1D-4F57-B2C3-8D40E7A5F600}"_guid;

  /// From now on every table is followed with `transaction`. Until then the module declines.
  virtual void followWith(ITableTransaction* transaction) = 0;
  virtual WatchedTable lastTable() = 0;
  virtual IOptions* options() = 0;
};
