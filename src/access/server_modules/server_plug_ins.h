// The modules that extend a server. Initialize it before any client is served; from then on any thread may use it.
#pragma once

#include <vector>

#include "base/bytes/byte_order.h"
#include "base/text/cxstring.h"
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

  /// Without one nobody needs `createTableTransactions`.
  bool hasTableTransactionModules() const;

  /// For the changes that `user`, who may be null, makes to the table. The caller closes it. Empty on failure.
  CInterfacePtr<CTableTransactions> createTableTransactions(IDatabase* catalog, IUserInfo* user,
                                                            const CXString& tableName, ITable* table) const;

  // A client's message to one module, which is named by its class id or its name in the default language. Error 55
  // when there is none. The search ends with the failure of a module that cannot tell its name. `user` may be null.
  bool sendTextMessage(IDatabase* catalog, IUserInfo* user, const CXString& moduleName, const CXString& message,
                       const CXString& parameter, CXString* result) const;
  /// Without an answer the result is empty.
  bool sendDataMessage(IUserInfo* user, const CXString& moduleName, ByteSpan data, std::vector<uint8_t>* result) const;

  /// Whether a module wants more idle time.
  bool hasPendingWork() const;

 private:
  CInterfacePtr<IServerPlugInModule> findModule(const CXString& name) const;
  void discoverModules(IDBManagerServer* server);

  CInterfacePtr<IOptions> options_;
  std::vector<tServerModuleDesc> modules_;
};
