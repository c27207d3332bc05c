#include "access/server_modules/server_plug_ins.h"

#include "access/server_modules/module_services.h"
#include "access/server_modules/table_transactions.h"
#include "base/com/registry.h"
#include "base/error/error.h"

void CServerPlugIns::initialize(IDBManagerServer* server) {
  options_ = makeObject<CServerOptions>();
  discoverModules(server);
}

void CServerPlugIns::discoverModules(IDBManagerServer* server) {
  modules_.clear();
  const ErrorSilencer serverWorksWithoutThem;
  for (const CLSID& id : comregGetComponentsOfCategory(CATID_ServerModule)) {
    const auto module = createInstance<IServerPlugInModule>(id);
    if (module && SUCCEEDED(module->initialize(server, options_))) modules_.push_back({id, module});
  }
}

std::vector<tServerModuleDesc> CServerPlugIns::getModulesOffering(const IID& iid) const {
  std::vector<tServerModuleDesc> offering;
  for (const tServerModuleDesc& entry : modules_) {
    CInterfacePtr<IUnknown> answer;
    if (SUCCEEDED(entry.module->QueryInterface(iid, answer.outVoid()))) offering.push_back(entry);
  }
  return offering;
}

bool CServerPlugIns::hasTableTransactionModules() const {
  return !getModulesOffering(ICatalogTransaction::kIID).empty();
}

CInterfacePtr<CTableTransactions> CServerPlugIns::createTableTransactions(IDatabase* catalog, IUserInfo* user,
                                                                          const CXString& tableName,
                                                                          ITable* table) const {
  const auto transactions = makeObject<CTableTransactions>();
  const HRESULT result = transactions->initialize(table, *this, makeObject<CCatalogInfo>(catalog),
                                                  makeObject<CClientInfo>(user), catalog, tableName);
  return SUCCEEDED(result) ? transactions : nullptr;
}
