#include "model/server/activity_monitor.h"

#include "base/java/java_arrays.h"
#include "base/java/java_listener.h"
#include "base/thread/main_thread.h"
#include "base/values/pack_access.h"
#include "interfaces/database/database.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/notify/activity.h"
#include "java/peers.h"
#include "model/server/server.h"

namespace {

using Catalog = CInterfacePtr<IRemoteDatabase>;

bool start(jni::This& object, CServer* server, bool* result) {
  const auto monitor = makeObject<CActivityMonitor>();
  *result = monitor->initialize(server) && object.setPeer(monitor.get());
  return *result;
}

/// Null, with the error reported, unless the user may monitor the catalog.
Catalog findCatalog(CActivityMonitor& monitor, int32_t id) {
  CRefPtr<CServer> server;
  CInterfacePtr<IDatabase> database;
  CXString name;
  if (!monitor.getServer(server.out()) || !server->getDatabaseByID(id, database.out()) ||
      FAILED(database->getCatalogName(&name)) || !monitor.hasPermission(name)) {
    return nullptr;
  }
  return database.as<IRemoteDatabase>();
}

/// The keys of a connected user.
namespace user_key {
constexpr FourCC kName = "UNam"_fcc;
constexpr FourCC kHost = "Hnam"_fcc;
constexpr FourCC kIsAdministrator = "IAdm"_fcc;
constexpr FourCC kConnection = "CoID"_fcc;
}  // namespace user_key

bool getUsers(CActivityMonitor& monitor, int32_t catalogID, std::vector<CInterfacePtr<IPack>>* users) {
  const Catalog catalog = findCatalog(monitor, catalogID);
  int32_t count = 0;
  int32_t administrators = 0;
  if (!catalog || FAILED(catalog->countClients(&count, &administrators))) return false;
  for (int32_t i = 0; i < count; ++i) {
    CXString name, host;
    bool administrator = false;
    int32_t connection = 0;
    if (FAILED(catalog->getClientInfo(i, &name, &host, &administrator, &connection))) return false;
    users->push_back(packs::record(user_key::kName, name, user_key::kHost, host, user_key::kIsAdministrator,
                                   administrator, user_key::kConnection, connection));
  }
  return true;
}

bool getActivity(CActivityMonitor& monitor, int32_t catalogID, float* activity) {
  const Catalog catalog = findCatalog(monitor, catalogID);
  double value = 0;
  if (!catalog || FAILED(catalog->getServerActivity(&value))) return false;
  *activity = static_cast<float>(value);
  return true;
}

/// Only the main thread learns how it went, since the server may take its time.
template <auto disconnect, class Who>
bool disconnectUser(CActivityMonitor& monitor, int32_t catalogID, const Who& who, int32_t seconds,
                    const CXString& message) {
  const Catalog catalog = findCatalog(monitor, catalogID);
  if (!catalog) return false;
  if (isMainThread()) return SUCCEEDED((catalog.get()->*disconnect)(who, seconds, &message));
  postToMainThread([=] { (catalog.get()->*disconnect)(who, seconds, &message); });
  return true;
}

class JActivityListener final : public JavaReporter<java::ActivityMonitor, INotifyActivity> {
 public:
  using JavaReporter::JavaReporter;

  HRESULT activityChanged(double activity) override {
    return post(Class::fireActivityChanged, static_cast<float>(activity));
  }
};

bool listen(jni::This& object) {
  const auto monitor = findPeer<CActivityMonitor>(peerHandleOf(object.env(), object.object()));
  if (!monitor) return fail(Error::kNotInitialized);
  auto listener = JavaListener::create(object.object());
  return listener && monitor.get()->registerActivityListener(makeObject<JActivityListener>(std::move(listener)));
}

using Class = java::ActivityMonitor;
constexpr JavaMethod kNatives[] = {
    {Class::initNative, native<start>()},
    {Class::finalizeNative, finalizeNative},
    {Class::getServerN, native<&CActivityMonitor::getServer>()},
    {Class::getConnectedUsersN, native<getUsers>()},
    {Class::getCatalogActivityN, native<getActivity>()},
    {Class::disconnectUserN, native<disconnectUser<&IRemoteDatabase::disconnectUser, CXString>>()},
    {Class::disconnectUser1N, native<disconnectUser<&IRemoteDatabase::disconnectClient, int32_t>>()},
    {Class::registerActivityListenerN, native<listen>()},
    {Class::unregisterActivityListenerN,
     native([](CActivityMonitor& monitor) { return monitor.registerActivityListener(nullptr); })},
};

}  // namespace

CJNIClassRegistration java::ActivityMonitor::registration = javaClass<java::ActivityMonitor, kNatives>();
