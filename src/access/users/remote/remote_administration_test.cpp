// Administrators and others, who reach the users of a server through real connections.
#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>

#include <future>
#include <thread>

#include "access/tables/remote/table_protocol.h"
#include "access/tables/remote/table_server.h"
#include "access/users/administration/user_administration.h"
#include "access/users/as_server.h"
#include "access/users/remote/authentication_manager_server.h"
#include "access/users/remote/authentication_protocol.h"
#include "access/users/remote/users_door.h"
#include "access/users/user_error.h"
#include "access/users/users_test_support.h"
#include "base/memory/handle.h"
#include "base/security/scrambler.h"
#include "interfaces/database/remote_classes.h"
#include "interfaces/users/permission_names.h"
#include "platform/system/file.h"
#include "tests/support/loopback.h"

using namespace testing;

namespace {

class Listener final : public ComObject<INotifyAuthenticator> {
 public:
  HRESULT fieldAdded(const GUID&) override { return note("field"); }
  HRESULT fieldUpdated(const GUID&) override { return note("field"); }
  HRESULT fieldDeleted(const GUID&) override { return note("field"); }
  HRESULT userAdded(const CXString& name) override { return note("+" + name.toUtf8()); }
  HRESULT userUpdated(const CXString& name) override { return note("*" + name.toUtf8()); }
  HRESULT userDeleted(const CXString& name) override { return note("-" + name.toUtf8()); }
  HRESULT roleAdded(const CXString& name) override { return note("+role " + name.toUtf8()); }
  HRESULT roleUpdated(const CXString& name) override { return note("*role " + name.toUtf8()); }
  HRESULT roleDeleted(const CXString& name) override { return note("-role " + name.toUtf8()); }
  HRESULT roleRenamed(const CXString& name, const CXString& newName) override {
    return note(name.toUtf8() + ">" + newName.toUtf8());
  }
  std::vector<std::string> heard() {
    const std::scoped_lock guard(lock_);
    return heard_;
  }

 private:
  HRESULT note(const std::string& event) {
    const std::scoped_lock guard(lock_);
    heard_.push_back(event);
    return S_OK;
  }

  std::mutex lock_;
  std::vector<std::string> heard_;
};

/// Stands between one client and the server, and keeps all that passes.
class Wiretap {
 public:
  explicit Wiretap(const CXString& server) {
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    ::bind(door_.descriptor(), reinterpret_cast<sockaddr*>(&address), size);
    ::listen(door_.descriptor(), 1);
    ::getsockname(door_.descriptor(), reinterpret_cast<sockaddr*>(&address), &size);
    port_ = ntohs(address.sin_port);
    const auto text = server.toUtf8();
    const auto serverPort = static_cast<uint16_t>(std::stoi(text.substr(text.find(':') + 1)));
    pump_ = std::async(std::launch::async, [this, serverPort] { return pump(serverPort); });
  }

  CXString address() const { return "127.0.0.1:" + std::to_string(port_); }
  /// Once the client has gone.
  std::string recorded() { return pump_.get(); }

 private:
  std::string pump(uint16_t serverPort) {
    std::string all;
    const platform::File client(::accept(door_.descriptor(), nullptr, nullptr));
    const platform::File server(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
    const sockaddr_in address{
        .sin_family = AF_INET, .sin_port = htons(serverPort), .sin_addr = {htonl(INADDR_LOOPBACK)}};
    if (::connect(server.descriptor(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) return all;
    pollfd ends[] = {{client.descriptor(), POLLIN}, {server.descriptor(), POLLIN}};
    while (::poll(ends, 2, 60'000) > 0) {
      for (int from = 0; from < 2; ++from) {
        if (!ends[from].revents) continue;
        char bytes[4096];
        const ssize_t count = ::recv(ends[from].fd, bytes, sizeof bytes, 0);
        if (count <= 0) return all;
        all.append(bytes, count);
        ::send(ends[1 - from].fd, bytes, count, MSG_NOSIGNAL);
      }
    }
    return all;
  }

  const platform::File door_{::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)};
  uint16_t port_ = 0;
  std::future<std::string> pump_;
};

/// Lets the roles follow the sets, as a server does.
class Host final : public ComObject<IOptionsHost> {
 public:
  explicit Host(CAuthenticator& authenticator) : authenticator_(authenticator) {}

  HRESULT isUserConnected(const CXString&, bool*) override { return E_FAIL; }
  HRESULT renameSettingsSetName(FourCC kind, const CXString& oldName, const CXString& newName) override {
    return toResult(authenticator_.renameSettingsSetName(kind, oldName, newName));
  }
  HRESULT removeSettingsSetName(FourCC kind, const CXString& name) override {
    return toResult(authenticator_.removeSettingsSetName(kind, name));
  }

 private:
  CAuthenticator& authenticator_;
};

class RemoteAdministration : public testing::Test, public UsersCatalog {
 protected:
  RemoteAdministration() : UsersCatalog(createInstance<IOptionsMgr>(CLSID_OptionsMgr)) {
    queryInterface<IHostedOptionsMgr>(authenticator->options())->setHost(makeObject<Host>(*authenticator));
    addUser(u"admin", u"pw", {u"Managers"});
    addUser(u"viewer", u"pw", {u"Viewers"});
    EXPECT_OK(network->registerServerObject(UsersDoor::kClass, makeObject<UsersDoor>(authenticator)));
  }
  ~RemoteAdministration() override {
    network->shutdown(0);
    queryInterface<IHostedOptionsMgr>(authenticator->options())->setHost(nullptr);
  }

  CInterfacePtr<IAuthenticationManager> logOnAs(const CXString& name, const CXString& password = u"pw") {
    return logOnAt(address, name, password);
  }
  CInterfacePtr<IAuthenticationManager> logOnAt(const CXString& server, const CXString& name,
                                                const CXString& password) {
    CInterfacePtr<IUnknown> client;
    network->connect(CLSID_AuthenticationManagerClient, UsersDoor::kClass, server, newUser(name, password),
                     client.out());
    return client.as<IAuthenticationManager>();
  }

  static CInterfacePtr<IPack> userWithPassword(std::span<const uint8_t> scrambled) {
    const auto values = newListPack();
    values->listAppendPack(packs::record(user_pack_key::kField, kUserPasswordField, user_pack_key::kValue, scrambled));
    return packs::record(user_pack_key::kFieldValues, values, "Rols"_fcc, newListPack());
  }

  /// All that the administration can tell of users and roles, and the passwords.
  std::vector<std::vector<uint8_t>> content() {
    std::vector<std::vector<uint8_t>> content;
    const auto local = makeObject<UserAdministration>(authenticator, nullptr);
    for (const auto ask : {&IAuthenticationManager::getUsersPack, &IAuthenticationManager::getRolesPack,
                           &IAuthenticationManager::getFieldDefinitionsPack}) {
      CInterfacePtr<IPack> pack;
      EXPECT_OK((local.get()->*ask)(pack.out()));
      content.push_back(packs::bytes(pack));
    }
    return content;
  }

  const CXString address = configureFreePort();
  const CInterfacePtr<IConnectionManager> network = startConnectionManager(true);
};

TEST_F(RemoteAdministration, AViewerMayAskAndChangesNothing) {
  const auto viewer = logOnAs(u"viewer");
  ASSERT_TRUE(viewer) << pendingErrorCode();
  const auto before = content();
  CInterfacePtr<IPack> pack;
  const GUID field = user_field_uid::kNameParts[0];
  const auto any = newRecordPack();
  constexpr auto kNotAllowed = AccessError::kNotAllowed;
  EXPECT_FAILS(viewer->createUser(u"eve", pack.out()), kNotAllowed);
  EXPECT_FAILS(viewer->saveUser(u"admin", any), kNotAllowed);
  EXPECT_FAILS(viewer->deleteUser(u"admin"), kNotAllowed);
  EXPECT_FAILS(viewer->duplicateUser(u"admin", u"eve", pack.out()), kNotAllowed);
  EXPECT_FAILS(viewer->createRole(u"Gods", pack.out()), kNotAllowed);
  EXPECT_FAILS(viewer->saveRole(u"Viewers", any), kNotAllowed);
  EXPECT_FAILS(viewer->deleteRole(u"Managers"), kNotAllowed);
  EXPECT_FAILS(viewer->renameRole(u"Managers", u"Gods"), kNotAllowed);
  EXPECT_FAILS(viewer->duplicateRole(u"Managers", u"Gods", pack.out()), kNotAllowed);
  EXPECT_FAILS(viewer->createFieldDefinition(GUID::generate(), u"New", 0, pack.out()), kNotAllowed);
  EXPECT_FAILS(viewer->saveFieldDefinition(field, any), kNotAllowed);
  EXPECT_FAILS(viewer->deleteFieldDefinition(field), kNotAllowed);
  EXPECT_FAILS(viewer->setAdvancedMode(), kNotAllowed);
  EXPECT_EQ(content(), before);

  bool answer = false;
  EXPECT_OK(viewer->isUserAdmin(u"admin", &answer));
  EXPECT_TRUE(answer);
  const CXString photos = u"Photos";
  EXPECT_OK(viewer->hasPermission(u"viewer", &photos, permission::kViewRecords, &answer));
  EXPECT_TRUE(answer);
  EXPECT_OK(viewer->hasPermission(u"viewer", nullptr, permission::kUserAdmin, &answer));
  EXPECT_FALSE(answer);
  EXPECT_OK(viewer->getUserPack(u"admin", pack.out()));
  EXPECT_OK(viewer->getServerSettingsPack(pack.out()));
}

TEST_F(RemoteAdministration, RightsEndWithTheRoleAndTheAccount) {
  const auto admin = logOnAs(u"admin");
  const int32_t id = [&] {
    int32_t found = 0;
    EXPECT_OK(authenticator->findUserRecord(u"admin").value()->getRecordID(&found));
    return found;
  }();
  CInterfacePtr<IPack> pack;
  ASSERT_OK(admin->createUser(u"first", pack.out()));
  change(id, [&](IRecord* record) { put(record, user_field_uid::kActive, false); });
  EXPECT_FAILS(admin->createUser(u"second", pack.out()), AccessError::kNotAllowed);
  EXPECT_FAILS(admin->getUsersPack(pack.out()), AccessError::kNotAllowed);
  change(id, [&](IRecord* record) { put(record, user_field_uid::kActive, true); });
  ASSERT_OK(admin->createUser(u"second", pack.out()));
  change(id, [](IRecord* record) { CAuthenticator::writeRecordCategories(record, {}); });
  EXPECT_FAILS(admin->createUser(u"third", pack.out()), AccessError::kNotAllowed);
  EXPECT_OK(admin->getUsersPack(pack.out()));
  EXPECT_OK(table()->deleteRecord(id));
  EXPECT_FAILS(admin->getUsersPack(pack.out()), AccessError::kNotAllowed);
}

TEST_F(RemoteAdministration, EveryClientHearsOfChanges) {
  const auto admin = logOnAs(u"admin");
  const auto viewer = logOnAs(u"viewer");
  const auto listener = makeObject<Listener>();
  ASSERT_OK(viewer.as<IUpdateSource>()->addListener(INotifyAuthenticator::kIID, listener));
  CInterfacePtr<IPack> pack;
  ASSERT_OK(admin->createRole(u"Press", pack.out()));
  ASSERT_OK(admin->renameRole(u"Press", u"News"));
  ASSERT_OK(admin->createUser(u"ann", pack.out()));
  ASSERT_OK(admin->deleteUser(u"ann"));
  ASSERT_OK(admin->deleteRole(u"News"));
  // Notices come before the answers that follow them.
  ASSERT_OK(viewer->getRoleNamesPack(pack.out()));
  EXPECT_THAT(listener->heard(), ElementsAre("+role Press", "Press>News", "+ann", "-ann", "-role News"));
}

TEST_F(RemoteAdministration, NobodyOnTheLineReadsANewPassword) {
  const std::string password = "correct horse battery";
  const OwnedHandle scrambled = OwnedHandle::create();
  ASSERT_TRUE(uscEncryptText(uscPasswordKey(), password.data(), static_cast<int32_t>(password.size()), scrambled));
  Wiretap wiretap(address);
  auto admin = logOnAt(wiretap.address(), u"admin", u"pw");
  ASSERT_TRUE(admin) << pendingErrorCode();
  ASSERT_OK(admin->saveUser(u"viewer", userWithPassword(scrambled.bytes())));
  EXPECT_EQ(logOn(u"viewer", password), 0);
  admin.release();
  const std::string line = wiretap.recorded();
  ASSERT_GT(line.size(), 500u);
  const CXString wide = password;
  const auto secrets = {password, std::string(reinterpret_cast<const char*>(wide.data()), 2 * wide.length()),
                        std::string(scrambled.bytes().begin(), scrambled.bytes().end()), std::string("UsrN"),
                        std::string("NrsU")};
  for (const std::string& secret : secrets) EXPECT_EQ(line.find(secret), line.npos);
}

/// Straight to the stub, as a client that keeps to no rule would.
/// Programs may write the catalog itself.
TEST_F(RemoteAdministration, APasswordThatIsWrittenAsAFieldIsStoredAsItsDigest) {
  const auto stub = makeObject<CTableServer>();
  ASSERT_OK(stub->initialize({.tableName = table_name::kAssetRecords}));
  ASSERT_OK(stub->setBaseObject(table()));
  const int32_t user = addUser(u"ann", u"old", {u"Viewers"});
  const auto store = [&](const CXString& password) {
    const auto values = newRecord();
    CInterfacePtr<IPack> pack;
    CInterfacePtr<IPack> reply;
    CInterfacePtr<IMessageSink> sink;
    put(values, user_field_uid::kPassword, password);
    ASSERT_OK(values->saveRecordToPack(pack.out()));
    EXPECT_OK(stub->handleMessage(nullptr, table_message::kUpdateRecord,
                                  packs::record(table_key::kChangedRecordID, user, table_key::kValues, pack.get()),
                                  nullptr, reply.out(), sink.out()));
  };
  store(u"new");
  EXPECT_EQ(logOn(u"ann", u"new"), 0);
  CXString digest;
  ASSERT_TRUE(uscHashString(u"newer", kHashGuard, &digest));
  store(digest);
  EXPECT_EQ(logOn(u"ann", u"newer"), 0) << "programs could store digests only";
}

TEST_F(RemoteAdministration, BadRequestsChangeNothing) {
  const auto stub = makeObject<CAuthenticationManagerServer>();
  const auto admin = connect(u"admin");
  CInterfacePtr<IPack> reply;
  const auto send = [&](int32_t code, IPack* pack) {
    return stub->handleMessage(admin, code, pack, nullptr, reply.out(), nullptr);
  };
  EXPECT_EQ(send(authentication_message::kGetUsers, nullptr), kSinkClosed);
  ASSERT_OK(stub->setBaseObject(makeObject<UserAdministration>(authenticator, nullptr)->unknown()));
  EXPECT_FAILS(send("Acuz"_fcc, nullptr), AccessError::kUnknownMessage);

  const auto before = content();
  const CXString huge(std::u16string(1 << 20, u'x'));
  const auto mistyped = newRecordPack();
  const auto hugeNames = newRecordPack();
  for (const FourCC key : {"UsrN"_fcc, "NUsN"_fcc, "User"_fcc, "RolN"_fcc, "NRoN"_fcc, "Role"_fcc, "FGUI"_fcc,
                           "FiNa"_fcc, "FiTy"_fcc, "Fidf"_fcc}) {
    packs::put(mistyped, key, 7.5);
    packs::put(hugeNames, key, huge);
  }
  for (const int32_t code : stub->messageCodes()) {
    if (code == authentication_message::kSetAdvancedMode) continue;
    SCOPED_TRACE(code);
    for (const auto& pack : {CInterfacePtr<IPack>(), newPack(), newRecordPack(), newListPack(), mistyped, hugeNames}) {
      send(code, pack);
      uerIgnoreError();
    }
  }
  EXPECT_EQ(content(), before);

  EXPECT_EQ(send(kMessagePeerGone, nullptr), kSinkClosed);
  EXPECT_TRUE(authenticator->listeners().getListeners()->empty());
}

TEST_F(RemoteAdministration, SeveralAdministratorsWorkAtOnce) {
  constexpr int kClients = 8;
  IOptionsMgr* const sets = authenticator->options();
  ASSERT_OK(sets->getOptions({}, CInterfacePtr<IPack>().out(), nullptr));
  std::vector<std::future<void>> working;
  for (int client = 0; client < kClients; ++client) {
    working.push_back(std::async(std::launch::async, [this, client, sets] {
      const CXString name = "user" + std::to_string(client);
      const auto admin = logOnAs(u"admin");
      ASSERT_TRUE(admin) << pendingErrorCode();
      CInterfacePtr<IPack> pack;
      for (int round = 0; round < 3; ++round) {
        ASSERT_OK(admin->createUser(name, pack.out()));
        ASSERT_OK(admin->createRole(name, pack.out()));
        ASSERT_OK(admin->getRolePack(name, pack.out()));
        ASSERT_OK(admin->saveRole(name, pack));
        ASSERT_OK(sets->newSet({}, set_kind::kPrint, name, true, newRecordPack()));
        ASSERT_OK(sets->renameSet({}, set_kind::kPrint, name, name + u" 2"));
        ASSERT_OK(sets->deleteSet({}, set_kind::kPrint, name + u" 2"));
        ASSERT_OK(admin->getUsersPack(pack.out()));
        ASSERT_OK(admin->deleteRole(name));
        ASSERT_OK(admin->deleteUser(name));
      }
    }));
  }
  for (auto& client : working) client.get();
  CInterfacePtr<IPack> names;
  ASSERT_OK(logOnAs(u"viewer")->getUserNamesPack(names.out()));
  EXPECT_EQ(packs::count(names), 2);
}

}  // namespace
