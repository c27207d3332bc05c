#include "operations/catalogs/catalog_names.h"

#include <algorithm>

#include "base/error/error.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/database.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/network/connection_manager.h"
#include "interfaces/network/user_info.h"
#include "model/session/pictara.h"

CXString catalogPathOf(ICatalog* catalog) {
  CXString path;
  CInterfacePtr<IDatabase> database;
  if (!catalog || FAILED(catalog->getDatabase(database.out())) || !database) return path;
  if (FAILED(database->getFilePath(&path)) || !database.as<IRemoteDatabase>()) return path;
  CInterfacePtr<IUserInfo> user;
  CXString userName;
  CXString address;
  if (SUCCEEDED(catalog->getUserInfo(user.out())) && user) {
    user->getUserName(&userName);
    user->getServerName(&address);
  }
  if (!userName.isEmpty()) userName += u"@";
  return u"//" + userName + address + (path.view().starts_with(u'/') ? u"" : u"/") + path;
}

CXString placeOnServer(ICatalog* catalog) {
  const ErrorSilencer quiet;
  CInterfacePtr<IDatabase> database;
  CInterfacePtr<IUserInfo> user;
  CXString path;
  CXString address;
  if (!catalog || FAILED(catalog->getDatabase(database.out())) || !database.as<IRemoteDatabase>() ||
      FAILED(database->getFilePath(&path)) || FAILED(catalog->getUserInfo(user.out())) || !user ||
      FAILED(user->getServerName(&address))) {
    return {};
  }
  const auto resolver = CPictara::g_pIConnectionManager.as<IConnectionMgrServices2>();
  if (CXString number; resolver && SUCCEEDED(resolver->resolveAddress(address, &number))) address = number;
  return u"//" + address + u'/' + path;
}

std::vector<CXString> distinctCatalogNames(IAssetTagSuperCollection& records) {
  int32_t count = 0;
  if (FAILED(records.countCatalogs(&count))) return {};
  std::vector<CXString> names(count);
  std::vector<CInterfacePtr<ICatalog>> catalogs(count);
  for (int32_t index = 0; index < count; ++index) {
    if (FAILED(records.getIndCatalog(index, catalogs[index].out(), nullptr, nullptr, nullptr)) ||
        FAILED(catalogs[index]->getCatalogName(&names[index]))) {
      return {};
    }
  }
  std::vector<CXString> distinct = names;
  for (int32_t index = 0; index < count; ++index) {
    if (std::ranges::count(names, names[index]) > 1) distinct[index] += u" (" + catalogPathOf(catalogs[index]) + u")";
  }
  return distinct;
}
