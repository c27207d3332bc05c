// Four server modules, in the order of their registration: a watcher, one that does not start, a second watcher and a
// directory of users.
#pragma once

#include <functional>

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
  /// From now on it fails to tell its name.
  virtual void forgetName() = 0;
};

/// A number that the directory knows of its users.
inline constexpr GUID kSampleFloor = "{3B6E0C84-9A1D-4F57-B2C3-8D40E7A5F605}"_guid;

struct ISampleDirectory : IUnknown {
  static constexpr IID kIID = "{3B6E0C84-9A1D-4F57-B2C3-8D40E7A5F606}"_guid;

  /// Called for each password, before it is judged.
  virtual void whileChecking(std::function<void()> step) = 0;
};
