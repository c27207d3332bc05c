// A catalog behind its stub: over a connection on this machine, and with what any client may send.
#include <gmock/gmock.h>

#include <thread>

#include "access/database/database_error.h"
#include "access/database/remote/database_server.h"
#include "access/database/remote/protocol.h"
#include "access/layout/field_table.h"
#include "access/remote/category_protocol.h"
#include "access/remote/registration.h"
#include "access/remote/remote_error.h"
#include "base/bytes/byte_order.h"
#include "base/categories/keyword_pack.h"
#include "base/notify/updates.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/database/collection.h"
#include "interfaces/database/database_properties.h"
#include "interfaces/database/field_properties.h"
#include "interfaces/database/guarded_changes.h"
#include "interfaces/database/id_pair_table.h"
#include "interfaces/database/persistence.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/database/remote_classes.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/database/table_browsing.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/users/permission_names.h"
#include "tests/support/loopback.h"
#include "tests/support/managed_catalog.h"
#include "tests/support/notice_log.h"
#include "tests/support/open_door.h"
#include "tests/support/results.h"
#include "tests/support/test_user.h"

namespace {

using namespace std::chrono_literals;
namespace message = database_message;

constexpr CLSID kServedCatalog = "B3D1A5C2-64E7-4F90-8A1B-9C2E7D30F586"_guid;
constexpr int32_t kCatalogID = 7;

/// Shows the user "limited" one category and all below it, and one record if it is given.
class Manager final : public ComObject<IDBManagerServer3> {
 public:
  int32_t visibleCategory = 0;
  int32_t visibleRecord = 0;
  bool shared = false;

  HRESULT getDatabase(int32_t, IDatabase**) override { return E_FAIL; }
  HRESULT isShared(int32_t, bool* value) override {
    *value = shared;
    return S_OK;
  }
  HRESULT setShared(int32_t, bool value) override {
    shared = value;
    return S_OK;
  }
  HRESULT isWebShared(int32_t, bool* value) override {
    *value = false;
    return S_OK;
  }
  HRESULT setWebShared(int32_t, bool) override { return S_OK; }
  HRESULT getRecordFilter(int32_t id, IUserInfo* user, LayoutKind kind, IQuery** filter) override {
    CXString name;
    user->getUserName(&name);
    const bool ofCategories = kind == LayoutKind::kCategories;
    const int32_t& visible = ofCategories ? visibleCategory : visibleRecord;
    if (id != kCatalogID || name != u"limited" || (!ofCategories && !visible)) return S_OK;
    const auto query = newQuery(ofCategories ? table_name::kCategories : table_name::kAssetRecords);
    query->addFieldCondition(Combination::kAnd, pseudo_field::kRecordID, nullptr, QueryOperator::kEqual,
                             pack_type::kLong, &visible, sizeof visible);
    return query.handOut(filter);
  }
};

class Listener final : public ComObject<INotifyClosing, INotifyDBProperties>, public NoticeLog {
 public:
  HRESULT hasClosed() override { return note("closed"); }
  HRESULT nameChanged(const CXString& name) override { return note("name " + name.toUtf8()); }
  HRESULT writeAccessPasswordChanged() override { return note("password"); }
  HRESULT catalogPropertiesChanged() override { return note("properties"); }
  HRESULT isDamaged() override { return note("damaged"); }
  HRESULT userPermsChanged() override { return note("permissions"); }
  HRESULT accessibleHasChanged(bool) override { return note("accessible"); }

  void listenTo(IUnknown* catalog) {
    const auto source = queryInterface<IUpdateSource>(catalog);
    EXPECT_OK(source->addListener(INotifyClosing::kIID, static_cast<INotifyClosing*>(this)));
    EXPECT_OK(source->addListener(INotifyDBProperties::kIID, static_cast<INotifyDBProperties*>(this)));
  }
};

class ServedCatalog : public testing::Test {
 protected:
  ServedCatalog() {
    EXPECT_OK(stub->setBaseObject(local.get()));
    EXPECT_OK(stub->setConnectionManager(network));
    EXPECT_OK(network->registerServerObject(kServedCatalog, door));
  }
  ~ServedCatalog() override { network->shutdown(0); }

  CInterfacePtr<IDatabase> openAs(const CXString& userName) {
    CInterfacePtr<IUnknown> proxy;
    EXPECT_OK(network->connect(CLSID_DatabaseClient, kServedCatalog, address, newUser(userName, u""), proxy.out()));
    return proxy.as<IDatabase>();
  }

  /// Straight to the stub.
  HRESULT send(IUserInfo* user, int32_t code, IPack* request = nullptr) {
    reply.release();
    CInterfacePtr<IMessageSink> newSink;
    return stub->handleMessage(user, code, request, nullptr, reply.out(), newSink.out());
  }

  int32_t addCategory(const CXString& name, int32_t parentID = kTopLevelCategory) {
    int32_t id = 0;
    EXPECT_OK(local.as<IDBCategories>()->createCategory(parentID, name, &id));
    return id;
  }

  const CXString address = configureFreePort();
  const CInterfacePtr<IConnectionManager> network = startConnectionManager(true);
  ManagedCatalog local;
  const CInterfacePtr<Manager> manager = makeObject<Manager>();
  const CInterfacePtr<CDatabaseServer> stub = makeObject<CDatabaseServer>(nullptr, manager, kCatalogID);
  const CInterfacePtr<OpenDoor> door = makeObject<OpenDoor>(
      stub, std::set<CXString>{permission::kViewCategories, permission::kCreateCategories,
                               permission::kModifyCategories, permission::kDeleteCategories, permission::kViewRecords,
                               permission::kCreateRecords, permission::kModifyRecords, permission::kDeleteRecords});
  CInterfacePtr<IPack> reply;
};

template <class T>
T answerOf(IDatabase* catalog, HRESULT (IDatabase::*question)(T*)) {
  T answer{};
  EXPECT_OK((catalog->*question)(&answer));
  return answer;
}

TEST_F(ServedCatalog, AnswersAsTheLocalOneDoes) {
  const auto remote = openAs(u"admin");
  ASSERT_OK(remote->setCatalogName(u"Täglich"));
  ASSERT_OK(remote->setWriteAccessPassword(u"secret"));
  for (const auto question :
       {&IDatabase::getCatalogName, &IDatabase::getFilePath, &IDatabase::getWriteAccessPassword}) {
    EXPECT_EQ(answerOf(remote, question), answerOf(local.get(), question));
  }
  for (const auto question :
       {&IDatabase::isReadOnly, &IDatabase::queryDamaged, &IDatabase::getContainerMark,
        &IDatabase::hasWriteAccessPassword, &IDatabase::canCompact, &IDatabase::canRepair, &IDatabase::canRebuild,
        &IDatabase::canBackup, &IDatabase::hasPropertiesDialog, &IDatabase::queryWritable}) {
    EXPECT_EQ(answerOf(remote, question), answerOf(local.get(), question));
  }
  CInterfacePtr<IPack> ours;
  CInterfacePtr<IPack> theirs;
  ASSERT_OK(remote->getCatalogProperties(theirs.out()));
  ASSERT_OK(local->getCatalogProperties(ours.out()));
  EXPECT_EQ(packs::bytes(theirs), packs::bytes(ours));

  CXString name;
  ASSERT_OK(remote->makeUniqueTableName(table_name::kAssetRecords, &name));
  EXPECT_NE(name, table_name::kAssetRecords);
  CInterfacePtr<IFileRef> file;
  bool known = false;
  ASSERT_OK(remote->getFileRef(file.out(), &known));
  EXPECT_TRUE(known && file);

  CInterfacePtr<IPack> location;
  bool same = false;
  ASSERT_OK(remote.as<IPersistence>()->saveLocation(location.out()));
  packs::put(location, IPersistence::kLocationKey, CXString(u"//") + answerOf(remote, &IDatabase::getFilePath));
  ASSERT_OK(remote.as<IPersistence>()->isSameLocation(location, &same));
  EXPECT_TRUE(same);

  const std::string backup = local.folder / "Backup.kcb";
  ASSERT_OK(remote.as<IRemoteDatabase>()->backupOnServer(backup, u"full", nullptr));
  EXPECT_TRUE(std::filesystem::exists(backup));
  const std::string foreign = local.folder.write("Notes.txt", "precious");
  EXPECT_FAILS(remote.as<IRemoteDatabase>()->backupOnServer(foreign, u"full", nullptr),
               DatabaseError::kUnknownFileKind);
  EXPECT_EQ(local.folder.read("Notes.txt"), "precious");
}

TEST_F(ServedCatalog, EveryClientHearsOfChangesAndCachesNothingStale) {
  const auto first = openAs(u"admin");
  const auto second = openAs(u"reader");
  const auto listener = makeObject<Listener>();
  constexpr FourCC kRound = "Rund"_fcc;
  const auto roundIn = [&](IDatabase* catalog) {
    CInterfacePtr<IPack> properties;
    EXPECT_OK(catalog->getCatalogProperties(properties.out()));
    const auto round = packs::find<int32_t>(properties, kRound);
    packs::put(properties, kRound, -1);  // A copy, which nobody else sees.
    return round;
  };
  for (int round = 0; round < 2; ++round) {
    const CXString name = CXString(u"Round ") + CXString::fromNumber(round);
    answerOf(second, &IDatabase::getCatalogName);
    listener->listenTo(second);
    roundIn(second);
    ASSERT_OK(first->setCatalogProperties(packs::record(kRound, round)));
    ASSERT_OK(first->setCatalogName(name));
    EXPECT_TRUE(listener->waitFor("name " + name.toUtf8()));
    EXPECT_EQ(answerOf(second, &IDatabase::getCatalogName), name);
    EXPECT_EQ(roundIn(first), round);
    EXPECT_EQ(roundIn(second), round);
    // The last listener ends the registration, and with it the caches.
    const auto source = second.as<IUpdateSource>();
    source->removeListener(static_cast<INotifyClosing*>(listener.get()));
    source->removeListener(static_cast<INotifyDBProperties*>(listener.get()));
    ASSERT_OK(first->setCatalogName(name + u" again"));
    EXPECT_EQ(answerOf(second, &IDatabase::getCatalogName), name + u" again");
  }
}

TEST_F(ServedCatalog, AnAdministratorClosesItForEverybody) {
  static std::atomic<int> announcements;
  announcements = 0;
  const UpdateCallback count = [](void*, int32_t kind, intptr_t) {
    if (kind == update_kind::kServerHasClosed) ++announcements;
  };
  umsInit();
  umsInstall(nullptr, count);
  const ScopeGuard uninstall([&] { umsRemove(nullptr, count); });

  const auto admin = openAs(u"admin");
  const auto reader = openAs(u"reader");
  const auto adminsListener = makeObject<Listener>();
  const auto listener = makeObject<Listener>();
  adminsListener->listenTo(admin);
  listener->listenTo(reader);

  int32_t total = 0;
  int32_t administrators = 0;
  ASSERT_OK(reader.as<IRemoteDatabase>()->countClients(&total, &administrators));
  EXPECT_EQ(std::pair(total, administrators), std::pair(2, 1));
  const CXString message = u"now";
  EXPECT_FAILS(reader.as<IRemoteDatabase>()->closeOnServer(0, &message), AccessError::kNotAllowed);
  ASSERT_OK(admin.as<IRemoteDatabase>()->closeOnServer(0, &message));

  EXPECT_TRUE(listener->waitFor("closed") && adminsListener->waitFor("closed"));
  EXPECT_FALSE(answerOf(reader, &IDatabase::queryWritable));
  EXPECT_FAILS(reader->setCatalogName(u"x"), NetworkError::kObjectGone);
  EXPECT_FAILS(reader.as<IUpdateSource>()->addListener(INotifyClosing::kIID, listener->unknown()),
               DatabaseError::kNotAccessible);
  network->shutdown(0);
  EXPECT_EQ(listener->count("closed") + adminsListener->count("closed"), 2);
  EXPECT_EQ(announcements, 1) << "only to the one who did not ask for it";
}

TEST_F(ServedCatalog, ClosesWhenTheClientsTimeIsOver) {
  const auto reader = openAs(u"reader");
  const auto listener = makeObject<Listener>();
  listener->listenTo(reader);
  const auto localListener = makeObject<Listener>();
  localListener->listenTo(local.get());
  const CXString message = u"soon";
  ASSERT_OK(openAs(u"admin").as<IRemoteDatabase>()->closeOnServer(1, &message));
  EXPECT_EQ(localListener->count("closed"), 0);
  EXPECT_TRUE(listener->waitFor("closed"));
  EXPECT_TRUE(localListener->waitFor("closed"));
}

TEST_F(ServedCatalog, ARestrictedUserNeitherSeesNorChangesTheOtherCategories) {
  const int32_t shown = addCategory(u"Shown");
  const int32_t hidden = addCategory(u"Hidden");
  manager->visibleCategory = shown;
  const auto categories = openAs(u"limited").as<IDBCategories>();

  // Before the tree has been asked for.
  int32_t id = 0;
  EXPECT_EQ(categories->createCategory(hidden, u"x", &id), E_FAIL);
  EXPECT_EQ(categories->deleteCategory(hidden), E_FAIL);
  EXPECT_EQ(categories->moveCategory(shown, hidden), E_FAIL);
  EXPECT_EQ(categories->createRelatedCategory(shown, hidden, u"x", &id), E_FAIL);
  uerIgnoreError();
  EXPECT_OK(categories->renameCategory(shown, u"Seen"));

  CInterfacePtr<IPack> tree;
  ASSERT_OK(categories->exportCategories(tree.out()));
  const auto bytes = packs::bytes(tree);
  const auto holdsText = [&](std::u16string_view text) {
    const auto* first = reinterpret_cast<const uint8_t*>(text.data());
    return std::ranges::search(bytes, std::span(first, text.size() * 2)).begin() != bytes.end();
  };
  EXPECT_TRUE(holdsText(u"Seen"));
  EXPECT_FALSE(holdsText(u"Hidden"));

  // A record keeps the categories that its editor does not see.
  const auto user = newUser(u"limited", u"");
  const auto listOf = [](std::initializer_list<int32_t> ids) {
    std::vector<uint8_t> stored;
    for (const int32_t id : ids) {
      for (const int shift : {24, 16, 8, 0}) stored.push_back(static_cast<uint8_t>(id >> shift));
    }
    return stored;
  };
  const auto categoriesOf = [](IRecord* record) {
    std::vector<uint8_t> stored(64);
    int32_t size = 64;
    bool present = false;
    record->hasValue(pseudo_field::kCategories, &present);
    if (!present || FAILED(record->getBytes(pseudo_field::kCategories, stored.data(), &size))) size = 0;
    stored.resize(size);
    return stored;
  };
  const auto recordWith = [&](std::initializer_list<int32_t> ids) {
    const auto record = newRecord();
    const auto list = listOf(ids);
    record->putBytes(pseudo_field::kCategories, list.data(), static_cast<int32_t>(list.size()));
    return record;
  };
  CInterfacePtr<ITable> table;
  int32_t recordID = 0;
  const auto stored = recordWith({shown, hidden});
  ASSERT_OK(local->getTable(table_name::kAssetRecords, table.out()));
  ASSERT_OK(table->addRecord(stored, &recordID));
  EXPECT_OK(stub->filterVisibleCategories(user, stored));
  EXPECT_EQ(categoriesOf(stored), listOf({shown}));

  const auto without = newRecord();
  without->setUndefined(pseudo_field::kCategories);
  const auto untouched = newRecord();
  const auto other = recordWith({shown});
  for (const auto& record : {without, untouched, other}) {
    EXPECT_OK(stub->keepHiddenCategories(user, table, recordID, record));
  }
  EXPECT_EQ(categoriesOf(without), listOf({hidden}));
  EXPECT_EQ(categoriesOf(untouched), listOf({}));
  EXPECT_EQ(categoriesOf(other), listOf({shown, hidden}));
}

TEST_F(ServedCatalog, SettingsThatOthersHaveChangedAreNotOverwritten) {
  const auto first = openAs(u"admin").as<IDatabaseProperties>();
  const auto second = openAs(u"admin").as<IDatabaseProperties>();
  CInterfacePtr<IPack> settings;
  CInterfacePtr<IPack> stale;
  ASSERT_OK(first->getProperties(settings.out()));
  ASSERT_OK(second->getProperties(stale.out()));
  packs::put(settings, settings_key::kName, CXString(u"First"), settings_key::kShared, 1);
  packs::put(stale, settings_key::kName, CXString(u"Second"));
  ASSERT_OK(first->setProperties(settings));
  EXPECT_FAILS(second->setProperties(stale), DatabaseError::kSettingsChangedMeanwhile);
  EXPECT_EQ(answerOf(local.get(), &IDatabase::getCatalogName), u"First");
  EXPECT_TRUE(manager->shared);

  // A field that somebody has added in another way would be deleted with all its values.
  for (const auto& catalog : {first, local.as<IDatabaseProperties>()}) {
    ASSERT_OK(catalog->getProperties(stale.out()));
    const auto records = FieldTable::open(local.get(), table_name::kAssetRecords);
    const GUID field = GUID::generate();
    ASSERT_TRUE(records && records->addField(*records->newFieldID(), field, field.toString(), {}));
    EXPECT_FAILS(catalog->setProperties(stale), DatabaseError::kSettingsChangedMeanwhile);
    std::optional<FieldDescription> kept;
    EXPECT_TRUE(records->describe(field, &kept) && kept);
    ASSERT_OK(catalog->getProperties(stale.out()));
    EXPECT_OK(catalog->setProperties(stale));
  }
}

TEST_F(ServedCatalog, TwoWhoChangePropertiesAtOnceBothSucceed) {
  constexpr FourCC kKeys[] = {"Mine"_fcc, "Your"_fcc};
  ASSERT_OK(local->setCatalogProperties(packs::record(kKeys[0], 1, kKeys[1], 1)));
  const CInterfacePtr<IDatabase> clients[] = {openAs(u"admin"), openAs(u"admin")};
  CInterfacePtr<IPack> read[2];
  for (int i : {0, 1}) ASSERT_OK(clients[i]->getCatalogProperties(read[i].out()));
  for (int i : {0, 1}) {
    packs::put(read[i], kKeys[i], 2);
    ASSERT_OK(clients[i]->setCatalogProperties(read[i]));
  }
  // One's own change can be taken back without reading anew.
  packs::put(read[0], kKeys[0], 1);
  ASSERT_OK(clients[0]->setCatalogProperties(read[0]));
  CInterfacePtr<IPack> stored;
  ASSERT_OK(local->getCatalogProperties(stored.out()));
  EXPECT_EQ(packs::find<int32_t>(stored, kKeys[0]), 1);
  EXPECT_EQ(packs::find<int32_t>(stored, kKeys[1]), 2);
}

TEST_F(ServedCatalog, WhatChangesTheCatalogTakesARight) {
  const auto plain = makeObject<TestUser>(u"reader");
  const auto user = plain->connection();
  const auto request = packs::record(database_key::kName, CXString(u"x"), database_key::kPassword, CXString(u"x"),
                                     database_key::kTable, CXString(u"x"), database_key::kDelay, 60);
  const int32_t settings[] = {message::kSetName,
                              message::kSetPassword,
                              message::kRemovePassword,
                              message::kSetSettings,
                              message::kSetStoredProperties,
                              message::kSetUserPermissions,
                              message::kSetGroups,
                              message::kCompact,
                              message::kRepair,
                              message::kRebuild,
                              message::kStoreDefaultLayout,
                              message::kResetDefaultLayout,
                              message::kCreateTable,
                              message::kCreateFieldTable,
                              message::kCreateStringList,
                              message::kCreateIDPairs,
                              message::kDeleteTable,
                              message::kDisconnectAll};
  for (const int32_t code : settings) EXPECT_FAILS(send(user, code, request), AccessError::kNotAllowed);
  for (const int32_t code : {message::kClose, message::kDisconnectClient, message::kDisconnectUser, message::kBackup,
                             message::kBeginMirrorReload, message::kGetMirrorEntry}) {
    EXPECT_FAILS(send(user, code, request), AccessError::kNotAllowed);
  }
  plain->permissions.insert(permission::kModifyCatalogSettings);
  EXPECT_OK(send(user, message::kSetName, request));
  EXPECT_FAILS(send(user, message::kClose, request), AccessError::kNotAllowed);
}

TEST_F(ServedCatalog, OnlyWhoManagesTheMirroringGetsItsPassword) {
  using namespace mirror_key;
  const auto reader = makeObject<TestUser>(u"reader");
  const auto user = reader->connection();
  const auto configuration = packs::record(kPassword, CXString(u"secret"));
  const auto mirroring = packs::record(kConfiguration, configuration.get());
  ASSERT_OK(local->setCatalogProperties(packs::record(catalog_property::kMirroring, mirroring.get())));
  const auto getsPassword = [&](int32_t code) {
    EXPECT_OK(send(user, code));
    const auto sent = packs::getPack(reply, catalog_property::kMirroring);
    return packs::has(packs::getPack(sent, kConfiguration), kPassword);
  };
  for (const bool manages : {false, true}) {
    if (manages) reader->permissions.insert(permission::kManageCatalogMirroring);
    EXPECT_EQ(getsPassword(message::kGetStoredProperties), manages);
    EXPECT_EQ(getsPassword(message::kGetSettings), manages);
  }

  // Without it, who is given the right while connected would save the settings without the password.
  const auto remote = openAs(u"reader");
  const auto listener = makeObject<Listener>();
  listener->listenTo(remote);
  const auto hasPassword = [&] {
    CInterfacePtr<IPack> properties;
    EXPECT_OK(remote->getCatalogProperties(properties.out()));
    const auto sent = packs::getPack(properties, catalog_property::kMirroring);
    return packs::has(packs::getPack(sent, kConfiguration), kPassword);
  };
  EXPECT_FALSE(hasPassword());
  door->users[u"reader"]->permissions.insert(permission::kManageCatalogMirroring);
  ASSERT_OK(local->setUserPermissions(newRecordPack()));
  EXPECT_TRUE(listener->waitFor("permissions"));
  EXPECT_TRUE(hasPassword());
}

TEST_F(ServedCatalog, AnyMessageGetsAnAnswer) {
  const auto user = newUser(u"admin", u"");
  user->setAdministrator(true);
  const auto foreign =
      packs::record("Junk"_fcc, -5, database_key::kQuery, newRecordPack(), database_key::kClientIndex, -1,
                    database_key::kModule, CXString(u"x"), category_key::kID, -1, category_key::kParentID, INT32_MAX);
  auto codes = stub->messageCodes();
  std::erase(codes, message::kClose);
  for (const int32_t code : codes) {
    for (IPack* request : {static_cast<IPack*>(nullptr), foreign.get()}) {
      const HRESULT result = send(user, code, request);
      EXPECT_TRUE(result == S_OK || result == E_FAIL) << std::hex << code;
      uerIgnoreError();
    }
  }
  EXPECT_FAILS(send(user, "????"_fcc, foreign), AccessError::kUnknownMessage);
  EXPECT_OK(send(user, message::kGetName));
  ASSERT_OK(local->closeCatalog());
  for (const int32_t code : codes) EXPECT_EQ(send(user, code, foreign), kSinkClosed);
  EXPECT_OK(send(user, message::kClose));
}

TEST_F(ServedCatalog, OnlyItsOwnConnectionTakesARegistrationAway) {
  const auto reader = openAs(u"reader");
  makeObject<Listener>()->listenTo(reader);
  namespace registration = remote::registration;
  const auto leave = packs::record(registration::kCommand, registration::kUnregister, registration::kID, 1);
  EXPECT_OK(send(newUser(u"reader", u""), message::kRegistration, leave));
  int32_t total = 0;
  int32_t administrators = 0;
  ASSERT_OK(reader.as<IRemoteDatabase>()->countClients(&total, &administrators));
  EXPECT_EQ(total, 1);
}

TEST_F(ServedCatalog, ManagesTriggersThroughItsBuiltInModule) {
  constexpr char16_t kModule[] = u"{EFA034AD-126F-401F-A007-6D8D110DFC55}";
  const auto catalog = openAs(u"admin").as<IEnterpriseDatabase2>();
  const auto ask = [&](IPack* request) -> CInterfacePtr<IPack> {
    request->swapByteOrder(true);
    const packs::LockedBytes bytes(request);
    void* answer = nullptr;
    if (FAILED(catalog->sendServerModuleData(kModule, bytes.bytes().data(), bytes.bytes().size(), &answer))) return {};
    const std::span received(static_cast<const uint8_t*>(answer), ommGetPtrSize(answer));
    auto pack = newPack(received);
    ommDisposePtr(answer);
    pack->swapByteOrder(false);
    return pack;
  };
  const auto trigger = packs::record("Name"_fcc, CXString(u"Tell me"));
  const auto installed = ask(packs::record("Mess"_fcc, int32_t{"Inst"_fcc}, "Srce"_fcc, 4, "Trig"_fcc, trigger));
  ASSERT_TRUE(installed) << pendingErrorCode();
  EXPECT_TRUE(packs::has(installed, "ID  "_fcc));
  EXPECT_GT(packs::count(ask(packs::record("Mess"_fcc, int32_t{"List"_fcc}, "Srce"_fcc, 4))), 0);
  EXPECT_FALSE(ask(packs::record("Mess"_fcc, int32_t{"List"_fcc}, "Srce"_fcc, 7)));
  EXPECT_TRUE(isPendingError(AccessError::kBadArgument));
}

TEST_F(ServedCatalog, OpensItsPartsOnceAndForgetsThemWhenTheyClose) {
  const auto remote = openAs(u"admin");
  CInterfacePtr<ITable> table;
  CInterfacePtr<ITable> again;
  CInterfacePtr<IStringListTable> list;
  ASSERT_OK(remote->getTable(u"AssetRecords", table.out()));
  ASSERT_OK(remote->getTable(u"assetrecords", again.out()));
  EXPECT_EQ(table.get(), again.get());
  EXPECT_FAILS(remote->getStringListTable(u"AssetRecords", list.out()), DatabaseError::kOtherKindOfTable);

  // Deleted by this client, and by another one.
  for (const auto& deleter : {remote, openAs(u"admin")}) {
    ASSERT_OK(remote->createStringListTable(u"Words", list.out()));
    ASSERT_OK(deleter->deleteTable(u"Words"));
    HRESULT result = S_OK;
    for (int tries = 0; tries < 1000 && SUCCEEDED(result); ++tries) {
      result = remote->getStringListTable(u"Words", list.out());
      if (SUCCEEDED(result)) std::this_thread::sleep_for(10ms);
    }
    EXPECT_EQ(result, E_FAIL);
    uerIgnoreError();
  }
}

TEST_F(ServedCatalog, NobodyDeletesACategoryWithOthersOrRecordsThatHeDoesNotSee) {
  const int32_t shown = addCategory(u"Shown");
  const int32_t hidden = addCategory(u"Hidden", shown);
  const auto tree = local.as<IDBCategories>();
  CInterfacePtr<ITable> records;
  ASSERT_OK(local->getTable(table_name::kAssetRecords, records.out()));
  const auto add = [&](int32_t category) {
    const uint8_t stored[] = {0, 0, 0, static_cast<uint8_t>(category)};
    const auto record = newRecord();
    int32_t id = 0;
    record->putBytes(pseudo_field::kCategories, stored, sizeof stored);
    EXPECT_OK(records->addRecord(record, &id));
    return id;
  };
  const int32_t others = add(shown);
  manager->visibleRecord = add(shown);
  manager->visibleCategory = shown;
  const auto limited = openAs(u"limited");
  const auto remove = [&] { return limited.as<IDBCategories>()->deleteCategory(shown); };
  const auto removeAsRecord = [&] {
    CInterfacePtr<ITable> table;
    return SUCCEEDED(limited->getTable(table_name::kCategories, table.out())) ? table->deleteRecord(shown) : E_FAIL;
  };
  EXPECT_FAILS(remove(), AccessError::kNotAllowed);
  ASSERT_OK(tree->deleteCategory(hidden));
  EXPECT_FAILS(remove(), AccessError::kNotAllowed);
  EXPECT_FAILS(removeAsRecord(), AccessError::kNotAllowed);
  ASSERT_OK(records->deleteRecord(others));
  EXPECT_OK(remove());
}

TEST_F(ServedCatalog, CollectionsAndBrowsersShowWhatTheUserMaySee) {
  const int32_t shown = addCategory(u"Shown");
  addCategory(u"Hidden");
  manager->visibleCategory = shown;
  const auto query = newQuery(table_name::kCategories);
  query->setQueryType(QueryType::kAllRecords);
  const auto recordIDs = [&](IDatabase* catalog) {
    CInterfacePtr<ICollection> collection;
    CInterfacePtr<IUnsortedIDList> found;
    EXPECT_OK(queryInterface<IEnterpriseDatabase>(catalog)->createCollection(query, true, nullptr, collection.out()));
    EXPECT_OK(collection->getRecordIDs(0, 100, found.out()));
    std::vector<int32_t> ids(100);
    int32_t count = 0;
    EXPECT_OK(found->getIDs(0, 100, ids.data(), &count));
    ids.resize(count);
    EXPECT_OK(collection->close());
    return ids;
  };
  const auto browsed = [&](IDatabase* catalog) {
    CInterfacePtr<IRecordBrowser> browser;
    int32_t count = 0;
    EXPECT_OK(catalog->createRecordBrowser(query, newIDList(), browser.out()));
    EXPECT_OK(browser->browseCount(&count));
    return count;
  };
  const auto all = openAs(u"admin");
  const auto limited = openAs(u"limited");
  EXPECT_GT(recordIDs(all).size(), 1u);
  EXPECT_EQ(recordIDs(limited), std::vector{shown});
  EXPECT_EQ(browsed(all), std::ssize(recordIDs(all)));
  EXPECT_EQ(browsed(limited), 1);
}

/// The names of records, "-" for one that is gone.
std::u16string namesOf(ITable* records, std::span<const int32_t> ids) {
  std::u16string names;
  for (const int32_t id : ids) {
    CInterfacePtr<IRecord> record;
    CXString name = u"-";
    const ErrorSilencer someAreDeleted;
    if (SUCCEEDED(queryInterface<IEnterpriseTable>(records)->getRecord(
            id, newIDList(std::array{record_field_id::kRecordName}), record.out()))) {
      record->getString(record_field_id::kRecordName, &name);
    }
    names += name.view();
  }
  return names;
}

CInterfacePtr<IRecord> recordNamed(const CXString& name) {
  auto record = newRecord();
  record->putString(record_field_id::kRecordName, name);
  return record;
}

TEST_F(ServedCatalog, AChangeReplacesOnlyWhatItsMakerHasSeen) {
  CInterfacePtr<ITable> records;
  ASSERT_OK(openAs(u"admin")->getTable(table_name::kAssetRecords, records.out()));
  int32_t id = 0;
  ASSERT_OK(records->addRecord(recordNamed(u"old"), &id));
  const auto change = [](const CXString& before, const CXString& after) {
    auto record = recordNamed(after);
    CInterfacePtr<IPack> values;
    CInterfacePtr<IPack> former;
    EXPECT_OK(record->getValuesPack(values.out()));
    EXPECT_OK(recordNamed(before)->getValuesPack(former.out()));
    EXPECT_TRUE(packs::put(values, pseudo_field::kValuesBefore, former.get()));
    return record;
  };
  EXPECT_OK(records->updateRecord(id, change(u"old", u"new")));
  EXPECT_FAILS(records->updateRecord(id, change(u"old", u"newer")), SaveError::kChangedByOthers);
  CInterfacePtr<ITable> stored;
  ASSERT_OK(local->getTable(table_name::kAssetRecords, stored.out()));
  EXPECT_EQ(namesOf(stored, std::array{id}), u"new");
}

TEST_F(ServedCatalog, ChangesReachOnlyTheRecordsThatTheUserMaySee) {
  CInterfacePtr<ITable> records;
  ASSERT_OK(local->getTable(table_name::kAssetRecords, records.out()));
  std::array<int32_t, 3> ids{};
  for (int32_t& id : ids) ASSERT_OK(records->addRecord(recordNamed(u"old"), &id));
  manager->visibleRecord = ids[1];

  const auto everything = newQuery(table_name::kAssetRecords);
  everything->setQueryType(QueryType::kAllRecords);
  CInterfacePtr<ITable> seen;
  const auto limited = openAs(u"limited");
  ASSERT_OK(limited->getTable(table_name::kAssetRecords, seen.out()));
  EXPECT_OK(seen->updateRecordsByQuery(everything, recordNamed(u"new")));
  EXPECT_EQ(namesOf(records, ids), u"oldnewold");
  EXPECT_OK(seen->updateRecord(ids[1], recordNamed(u"1")));
  EXPECT_FAILS(seen->updateRecord(ids[0], recordNamed(u"0")), AccessError::kNotAllowed);
  EXPECT_FAILS(seen->deleteRecord(ids[2]), AccessError::kNotAllowed);
  EXPECT_EQ(namesOf(records, ids), u"old1old");
  EXPECT_OK(seen->deleteRecordsByQuery(everything));
  EXPECT_EQ(namesOf(records, ids), u"old-old");

  // The user's own new record is hidden too. Several connections may take part in cataloging it.
  int32_t own = 0;
  ASSERT_OK(seen->addRecord(recordNamed(u"mine"), &own));
  CInterfacePtr<ITable> again;
  ASSERT_OK(openAs(u"limited")->getTable(table_name::kAssetRecords, again.out()));
  EXPECT_OK(again->updateRecord(own, recordNamed(u"done")));
  EXPECT_EQ(namesOf(records, std::array{own}), u"done");
  EXPECT_OK(seen->deleteRecord(own));
}

TEST_F(ServedCatalog, AChangeByQueryPassesOverWhatSomebodyHasChangedMeanwhile) {
  /// Renames the other category as soon as the first has changed.
  class Colleague final : public ComObject<INotifyTableRecords> {
   public:
    explicit Colleague(std::function<void(int32_t)> change) : change_(std::move(change)) {}
    HRESULT recordAdded(int32_t) override { return S_OK; }
    HRESULT recordUpdated(int32_t id) override {
      if (const auto change = std::exchange(change_, nullptr)) change(id);
      return S_OK;
    }
    HRESULT recordDeleted(int32_t) override { return S_OK; }

   private:
    std::function<void(int32_t)> change_;
  };
  const std::array ids{addCategory(u"Old", addCategory(u"A")), addCategory(u"Old", addCategory(u"B"))};
  int32_t other = 0;
  const auto colleague = makeObject<Colleague>([&](int32_t id) {
    other = id == ids[0] ? ids[1] : ids[0];
    EXPECT_OK(local.as<IDBCategories>()->renameCategory(other, u"Mine"));
  });
  CInterfacePtr<ITable> stored;
  ASSERT_OK(local->getTable(table_name::kCategories, stored.out()));
  ASSERT_OK(stored.as<IUpdateSource>()->addListener(INotifyTableRecords::kIID, colleague->unknown()));

  const CXString old = u"Old";
  const auto query = newQuery(table_name::kCategories);
  ASSERT_OK(query->addFieldCondition(Combination::kAnd, category_field_id::kName, nullptr, QueryOperator::kEqual,
                                     pack_type::kUnicode, old.data(),
                                     static_cast<int32_t>(old.length() * sizeof(char16_t))));
  const auto change = newRecord();
  ASSERT_OK(change->putString(category_field_id::kName, u"New"));
  CInterfacePtr<ITable> categories;
  ASSERT_OK(openAs(u"admin")->getTable(table_name::kCategories, categories.out()));
  EXPECT_OK(categories->updateRecordsByQuery(query, change));
  stored.as<IUpdateSource>()->removeListener(colleague->unknown());

  CXString name;
  ASSERT_NE(other, 0);
  EXPECT_OK(local.as<IDBCategoriesPrivate>()->getCategoryInfo(other, nullptr, nullptr, nullptr, &name));
  EXPECT_EQ(name, u"Mine");
}

TEST_F(ServedCatalog, SearchesTellNothingOfWhatIsHidden) {
  using namespace record_field_id;
  using enum QueryOperator;
  const int32_t hidden = addCategory(u"Hidden");
  const int32_t shown = addCategory(u"Shown", hidden);
  const int32_t secret = addCategory(u"Secret", hidden);
  CInterfacePtr<ITable> records;
  ASSERT_OK(local->getTable(table_name::kAssetRecords, records.out()));
  const auto add = [&](std::vector<int32_t> categories) {
    for (int32_t& category : categories) storeValue(&category, category, ByteOrder::kBig);
    const auto record = recordNamed(categories.size() == 1 ? u"other" : u"seen");
    record->putBytes(pseudo_field::kCategories, categories.data(),
                     static_cast<int32_t>(categories.size() * sizeof(int32_t)));
    record->putLong(kHorizontalPixels, 800);
    record->putLong(kVerticalPixels, 600);
    int32_t id = 0;
    EXPECT_OK(records->addRecord(record, &id));
    return id;
  };
  const int32_t other = add({secret});
  manager->visibleRecord = add({hidden, shown, secret});
  manager->visibleCategory = shown;

  const auto limited = openAs(u"limited");
  const auto finds = [&](const auto& fill) {
    const auto query = newQuery(table_name::kAssetRecords);
    EXPECT_OK(fill(query));
    CInterfacePtr<ICollection> found;
    int32_t count = 0;
    EXPECT_OK(limited->createCollection(query, found.out()));
    EXPECT_OK(found->getCount(&count));
    EXPECT_OK(found->findByQuery(query));
    int32_t again = 0;
    EXPECT_OK(found->getCount(&again));
    EXPECT_EQ(count, again);
    return count == 1;
  };
  const auto inCategory = [&](QueryOperator op, int32_t id, const CXString& name, int32_t flags) {
    return finds([&](const CInterfacePtr<IQuery>& query) {
      return query->addLinkCondition(Combination::kOr, nullptr, table_name::kCategories,
                                     table_name::kRecordCategoryRelations, op, id, &name, flags);
    });
  };
  EXPECT_TRUE(inCategory(kEqual, shown, {}, 0));
  EXPECT_TRUE(inCategory(kBeginsWith, -1, u"Sh", 0));
  EXPECT_FALSE(inCategory(kEqual, secret, {}, 0));
  EXPECT_FALSE(inCategory(kBeginsWith, -1, u"Se", 0));
  const auto selected = [&](const char16_t* table, int32_t field, const CXString& text) {
    return finds([&](const CInterfacePtr<IQuery>& query) {
      const auto categories = newQuery(table);
      categories->addFieldCondition(Combination::kOr, field, nullptr, kBeginsWith, pack_type::kUnicode, text.data(),
                                    static_cast<int32_t>(text.length() * sizeof(char16_t)));
      return query.as<IQuery3>()->addLinkSubQueryCondition(Combination::kOr, nullptr, table_name::kCategories,
                                                           table_name::kRecordCategoryRelations, kEqual, categories, 0);
    });
  };
  EXPECT_TRUE(selected(table_name::kCategories, category_field_id::kName, u"Sh"));
  EXPECT_FALSE(selected(table_name::kCategories, category_field_id::kName, u"Se"));

  const auto like = [&](int32_t id, const CXString& name) {
    return finds([&](const CInterfacePtr<IQuery>& query) {
      return query->addPairedReferenceCondition(Combination::kOr, kHorizontalPixels, kVerticalPixels, nullptr, kSimilar,
                                                id, &name, kRecordName, 0, 0, 0);
    });
  };
  EXPECT_TRUE(like(manager->visibleRecord, {}));
  EXPECT_TRUE(like(0, u"seen"));
  EXPECT_FALSE(like(other, {}));
  EXPECT_FALSE(like(0, u"other"));
}

TEST_F(ServedCatalog, TheTreeFollowsCategoriesThatAreWrittenAsRecords) {
  using namespace category_field_id;
  const int32_t renamed = addCategory(u"Old");
  const int32_t deleted = addCategory(u"Deleted");
  CInterfacePtr<ITable> categories;
  ASSERT_OK(openAs(u"admin")->getTable(table_name::kCategories, categories.out()));
  const auto values = newRecord();
  values->putString(kName, u"New");
  EXPECT_OK(categories->updateRecord(renamed, values));
  EXPECT_OK(categories->deleteRecord(deleted));
  values->putLong(kParentID, renamed);
  int32_t added = 0;
  EXPECT_OK(categories->addRecord(values, &added));

  const auto find = [&](int32_t id, int32_t* parent, CXString* name) {
    return local.as<IDBCategoriesPrivate>()->getCategoryInfo(id, parent, nullptr, nullptr, name);
  };
  int32_t parent = 0;
  CXString name;
  EXPECT_OK(find(renamed, nullptr, &name));
  EXPECT_EQ(name, u"New");
  EXPECT_OK(find(added, &parent, nullptr));
  EXPECT_EQ(parent, renamed);
  EXPECT_EQ(find(deleted, nullptr, nullptr), E_FAIL);
  uerIgnoreError();
}

TEST_F(ServedCatalog, ValuesOfHiddenCategoriesStay) {
  const int32_t shown = addCategory(u"Shown");
  const int32_t hidden = addCategory(u"Hidden");
  manager->visibleCategory = shown;
  const auto limited = openAs(u"limited");
  CInterfacePtr<ITable> seen;
  ASSERT_OK(limited->getTable(table_name::kCategories, seen.out()));
  int32_t name = 0;
  ASSERT_OK(seen.as<IFieldProperties>()->findFieldByGUID(category_field_uid::kName, &name, nullptr, nullptr, nullptr,
                                                         nullptr));
  const auto changed = newRecord();
  ASSERT_OK(changed->putString(name, u"Changed"));
  int32_t own = 0;
  ASSERT_OK(limited.as<IDBCategories>()->createCategory(shown, u"Own", &own));
  EXPECT_OK(seen->updateRecord(own, changed));
  EXPECT_FAILS(seen->updateRecord(hidden, changed), AccessError::kNotAllowed);
  EXPECT_FAILS(seen->deleteRecord(hidden), AccessError::kNotAllowed);
  CInterfacePtr<IIDPairTable> recordsOfCategories;
  ASSERT_OK(local->createIDPairTable(u"Relations", recordsOfCategories.out()));
  recordsOfCategories.release();
  EXPECT_FAILS(limited->getIDPairTable(u"Relations", recordsOfCategories.out()), AccessError::kNotAllowed);

  const auto everything = newQuery(table_name::kCategories);
  everything->setQueryType(QueryType::kAllRecords);
  EXPECT_OK(seen->updateRecordsByQuery(everything, changed));
  CInterfacePtr<ITable> stored;
  CInterfacePtr<IRecord> record;
  CXString text;
  ASSERT_OK(local->getTable(table_name::kCategories, stored.out()));
  ASSERT_OK(stored.as<IEnterpriseTable>()->getRecord(hidden, newIDList(std::array{name}), record.out()));
  ASSERT_OK(record->getString(name, &text));
  EXPECT_EQ(text, u"Hidden");
}

}  // namespace
