#include "access/database/db_persistence_mgr.h"

#include <algorithm>

#include "access/database/database_direct.h"
#include "access/database/database_error.h"
#include "access/database/stored_databases.h"
#include "base/com/registry.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/security/passwords.h"
#include "base/security/scrambler.h"
#include "base/values/pack_access.h"
#include "interfaces/database/persistence.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/network/server_identity.h"
#include "interfaces/network/user_info.h"
#include "model/server/connect_to_server_dialog.h"
#include "model/server/server.h"
#include "platform/com/shared_ref.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

using namespace persist_key;

constexpr int32_t kMaxPasswordBytes = 2047;

bool putPassword(IPack* pack, const CXString& password) {
  const std::string plain = password.toUtf8();
  const OwnedHandle scrambled = OwnedHandle::create();
  return scrambled && uscEncryptText(uscPasswordKey(), plain.data(), static_cast<int32_t>(plain.size()), scrambled) &&
         SUCCEEDED(pack->recPutBytes(kPassword, scrambled.data(), scrambled.size()));
}

/// A missing one is empty: a saved collection need not hold it.
bool readPassword(IPack* pack, CXString* password) {
  password->clear();
  if (!packs::has(pack, kPassword)) return true;
  std::vector<uint8_t> bytes;
  if (!packs::read(pack, kPassword, &bytes)) return false;
  const OwnedHandle scrambled = OwnedHandle::copyOf(bytes);
  std::string plain(bytes.size(), '\0');  // Scrambling never shortens a text.
  auto length = static_cast<int32_t>(plain.size());
  if (!scrambled || !uscDecryptText(uscPasswordKey(), scrambled, plain.data(), &length)) return false;
  *password = std::string_view(plain).substr(0, std::min(length, kMaxPasswordBytes));
  return true;
}

struct ServerLogin {
  CXString address;
  CXString userName;
  CXString password;
};

/// Whether the name leads to a machine. That one is meant then, also while it refuses the log-on.
bool isKnownName(const CInterfacePtr<IConnectionManager>& connections, const CXString& address) {
  const ErrorSilencer silence;
  const auto resolver = connections.as<IConnectionMgrServices2>();
  CXString numeric;
  return !resolver || SUCCEEDED(resolver->resolveAddress(address, &numeric));
}

/// `formerAddress` is the number that the name had once; it may be empty. By now another machine may have it, or the
/// server may have moved and left its former machine running, with the same key.
CRefPtr<CServer> connect(const ServerLogin& login, const CXString& formerAddress,
                         const CInterfacePtr<IConnectionManager>& connections) {
  CXString address = login.address;
  if (!formerAddress.isEmpty() && !isKnownName(connections, address)) {
    const auto identity = connections.as<IServerIdentity>();
    if (identity && FAILED(identity->recognizeServer(CLSID_DBManagerServer, formerAddress, address))) return nullptr;
    const auto question = CXString::formatted(moduleString(DatabaseText::kAskFormerAddress), address, formerAddress);
    if (dlgShowDialog(kDlgIconQuestion, question, kDlgOK, kDlgCancel) != kDlgOK) {
      reportError(Error::kUserCancel);
      return nullptr;
    }
    address = formerAddress;
  }
  CRefPtr<CServer> server;
  CServer::connectToServer(address, login.userName, login.password, nullptr, server.out());
  return server;
}

}  // namespace

CDBPersistenceMgr::CDBPersistenceMgr() : stored_(std::make_shared<StoredDatabases>()) {}

HRESULT CDBPersistenceMgr::setConnectionManager(IConnectionManager* manager) {
  CInterfacePtr<IConnectionManager> other(manager);
  const std::scoped_lock guard(lock_);
  std::swap(connectionManager_, other);
  return S_OK;
}

CInterfacePtr<IConnectionManager> CDBPersistenceMgr::connectionManager() const {
  const std::scoped_lock guard(lock_);
  return connectionManager_;
}

HRESULT CDBPersistenceMgr::storeDatabase(IDatabase* database) { return toResult(stored_->store(database)); }

HRESULT CDBPersistenceMgr::isRemotePack(IPack* pack, bool* remote) {
  if (!pack) return fail(AccessError::kBadArgument);
  return pack->recHasKey(kAddress, remote);
}

HRESULT CDBPersistenceMgr::getConnectParams(IPack* pack, CXString* address, CXString* userName, CXString* password) {
  return toResult(packs::read(pack, kAddress, address, kUserName, userName) && readPassword(pack, password));
}

HRESULT CDBPersistenceMgr::setConnectParams(IPack* pack, const CXString& address, const CXString& userName,
                                            const CXString& password) {
  if (!pack) return fail(AccessError::kBadArgument);
  // The number of another server must not be tried with this password.
  const bool stale = packs::has(pack, kNumericAddress) && packs::find<CXString>(pack, kAddress) != address;
  return toResult((!stale || SUCCEEDED(pack->recDeleteItem(kNumericAddress))) &&
                  packs::put(pack, kAddress, address, kUserName, userName) && putPassword(pack, password));
}

HRESULT CDBPersistenceMgr::openLocalDatabase(const CXString& path, const CLSID& catalogClass, IDatabase** database) {
  *database = nullptr;
  const auto file = newFileRef(path);
  const auto savedFile = file ? packs::save(file) : nullptr;
  if (!savedFile) return E_FAIL;
  const auto location = packs::record(IPersistence::kClassKey, catalogClass, IPersistence::kLocationKey, path,
                                      IPersistence::kFileKey, savedFile);
  const auto pack = location ? packs::record(kLocation, location, kClass, catalogClass) : nullptr;
  return pack ? openLocal(pack, location, database) : E_FAIL;
}

HRESULT CDBPersistenceMgr::openDatabase(IPack* persistPack, IDatabase** database, CServer** server, bool askLogin) {
  *database = nullptr;
  if (server) *server = nullptr;
  const auto location = packs::getPack(persistPack, kLocation);
  if (!location) return E_FAIL;
  return packs::has(persistPack, kAddress) ? openRemote(persistPack, location, database, server, askLogin)
                                           : openLocal(persistPack, location, database);
}

HRESULT CDBPersistenceMgr::openLocal(IPack* persistPack, IPack* location, IDatabase** database) {
  const ErrorKeeper keep;  // Showing an error needs the main thread, which may be waiting for the lock.
  const std::scoped_lock guard(opening_);
  CInterfacePtr<IDatabase> catalog;
  if (!stored_->find(location, &catalog)) return E_FAIL;
  if (catalog) return catalog.handOut(database);

  CLSID catalogClass;
  if (!packs::read(persistPack, kClass, &catalogClass)) return E_FAIL;
  const auto persistence = createInstance<IPersistence>(catalogClass);
  const auto engine = persistence.as<IDatabase>();
  if (!engine) return fail(DatabaseError::kComponentNotCreated);
  if (FAILED(persistence->loadLocation(location))) return E_FAIL;
  catalog = wrapOpenedCatalog(engine);
  return catalog && stored_->store(catalog) ? catalog.handOut(database) : E_FAIL;
}

HRESULT CDBPersistenceMgr::openRemote(IPack* persistPack, IPack* location, IDatabase** database, CServer** server,
                                      bool askLogin) {
  ServerLogin login;
  CXString numericAddress;
  if (FAILED(getConnectParams(persistPack, &login.address, &login.userName, &login.password)) ||
      !packs::readIfPresent(persistPack, kNumericAddress, &numericAddress)) {
    return E_FAIL;
  }
  if (!connectionManager()) return fail(AccessError::kNotConnected);

  if (askLogin && !updGetProductHasUI()) {
    login.password =
        CConnectToServerDialog::GetRememberedPassword(login.address, login.userName).value_or(login.password);
  } else if (askLogin && !login.userName.isEmpty()) {
    const CXString storedAddress = login.address;
    if (!CConnectToServerDialog::CompleteLoginOfFile(&login.address, &login.userName, &login.password)) return E_FAIL;
    if (login.address != storedAddress) numericAddress.clear();
  }
  auto connection = connect(login, numericAddress, connectionManager());
  if (!connection) return E_FAIL;
  if (server) giveRef(connection, server);
  CInterfacePtr<IDatabase> catalog;
  if (!connection->getDatabaseByPack(location, catalog.out()) || !catalog) {
    return fail(DatabaseError::kCatalogNotOnServer);
  }
  return catalog.handOut(database);
}

HRESULT CDBPersistenceMgr::getPersistPack(IDatabase* database, IUserInfo* userInfo, IPack** pack) {
  const auto persistence = queryInterface<IPersistence>(database);
  if (!persistence) return fail(DatabaseError::kMissingInterface);
  CInterfacePtr<IPack> location;
  CLSID catalogClass;
  if (FAILED(persistence->saveLocation(location.out())) || FAILED(persistence->getClassID(&catalogClass)))
    return E_FAIL;
  const auto result = packs::record(kLocation, location, kClass, catalogClass);
  return result && (!userInfo || putLogin(userInfo, result)) ? result.handOut(pack) : E_FAIL;
}

bool CDBPersistenceMgr::putLogin(IUserInfo* user, IPack* pack) const {
  ServerLogin login;
  if (FAILED(user->getUserName(&login.userName)) || FAILED(user->getServerName(&login.address)) ||
      FAILED(user->getPassword(&login.password))) {
    return false;
  }
  CXString numeric;
  if (const auto resolver = connectionManager().as<IConnectionMgrServices2>()) {
    const ErrorSilencer silence;
    if (FAILED(resolver->resolveAddress(login.address, &numeric))) numeric.clear();
  }
  return packs::put(pack, kUserName, login.userName, kAddress, login.address) &&
         (numeric.isEmpty() || packs::put(pack, kNumericAddress, numeric)) && putPassword(pack, login.password);
}
