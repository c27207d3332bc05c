// The modules that extend a server. Initialize it before any client is served; from then on any thread may use it.
#pragma once

#include <vector>

#include "interfaces/options/options.h"
#include "interfaces/plugins/server_module.h"
#include "platform/com/interface_ptr.h"

class CTableTransactions;
struct IDatabase;
struct ITable;
struct IUserInfo;

struct tServerModuleDesc {
  CLSID classID;
  CInterfacePtr<IServerPlugInModule> module;
};

class CServerPlugIns {
 public:
  /// Starts the registered modules in the registry's order. One that cannot be created or started is left out.
  void initialize(IDBManagerServer* server);

  std::vector<tServerModuleDesc> getModulesOffering(const IID& iid) const;

  /// For the changes that `user`, who may be null, makes to the table. The caller closes it. Empty on failure.
  CInterfacePtr<CTableTransactions> createTableTransactions(IDatabase* catalog, IUserInfo* user,
                                                            const CXString& tableName, ITable* table) const;

 private:
  void discoverModules(IDBManagerServer* server);

  CInterfacePtr<IOptions> options_;
  std::vector<tServerModuleDesc> modules_;
};
