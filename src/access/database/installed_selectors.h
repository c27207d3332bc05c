// The installed database engines, found on first use and ordered by display name, ignoring case. Safe to call from any
// thread. Failures are left in the thread's error state; without any engine everything fails with error 71.
#pragma once

#include <mutex>
#include <optional>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/database/db_commands.h"
#include "platform/com/interface_ptr.h"

struct InstalledEngine {
  CLSID id;
  CXString name;
};

class CInstalledSelectors {
 public:
  /// Null on failure. The list never changes, and lives as long as this object.
  const std::vector<InstalledEngine>* engines();

  /// Error 67 when the engine is not installed.
  bool getNameByCLSID(const CLSID& id, CXString* name);
  CInterfacePtr<IDBCommands> getDBCommandsByCLSID(const CLSID& id);

  /// Error 70 when no engine has the name. `id` may be null.
  CInterfacePtr<IDBCmdsSilentSpecific> createSelectorByName(const CXString& name, CLSID* id);
  /// The built-in engine, or else the first.
  CInterfacePtr<IDBCmdsSilentSpecific> createDefaultSelector(CLSID* id);

 private:
  std::mutex lock_;
  std::vector<InstalledEngine> engines_;  ///< Empty until a load has succeeded.
};
