// A served catalog through the program's own classes, as its windows use it.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <memory>
#include <numeric>
#include <random>
#include <set>
#include <thread>

#include "access/access_error.h"
#include "base/containers/list_of.h"
#include "base/memory/handle.h"
#include "base/pack/pack.h"
#include "base/product/product_codes.h"
#include "base/product/product_info.h"
#include "base/settings/prefs.h"
#include "base/thread/main_thread.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "cataloging/run/cataloger.h"
#include "engine/catalog/catalog_error.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/remote_module.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/catalog_properties.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/catalog/folder_categories.h"
#include "interfaces/database/db_persistence_mgr.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/database/super_collection.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/network/user_info.h"
#include "interfaces/options/options_mgr.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "interfaces/users/authentication_manager.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/users/user_context.h"
#include "interfaces/users/users_catalog.h"
#include "model/catalog/super_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/files/collection_file.h"
#include "model/files/collection_file_reader.h"
#include "model/files/collection_file_writer.h"
#include "model/files/collection_keys.h"
#include "model/files/collection_servers.h"
#include "model/files/saved_collection.h"
#include "model/record/record.h"
#include "model/record/records.h"
#include "model/server/activity_monitor.h"
#include "model/server/connect_to_server_dialog.h"
#include "model/server/server.h"
#include "model/server/server_catalog.h"
#include "model/server/server_catalogs.h"
#include "model/session/app_env.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/references/xml_asset_ref.h"
#include "operations/selection/selection_helper.h"
#include "platform/gui/composed_text.h"
#include "platform/system/file_on_disk.h"
#include "platform/system/file_system.h"
#include "services/sets/collection_sets.h"
#include "services/users/authentication_manager.h"
#include "services/users/cached_properties.h"
#include "services/users/user_context.h"
#include "tests/served/client_program.h"
#include "tests/served/server_with_users.h"
#include "tests/support/asset_managers.h"
#include "tests/support/central_folder.h"
#include "tests/support/gui.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"
#include "tests/support/test_resources.h"
#include "tests/support/test_runtime.h"

namespace {

using namespace std::chrono_literals;

// Uses the client classes inside the test process against a server that runs as a process of its
// own. SetUp() serves "North" with three records and "South" with five and logs the administrator
// on as connection_. Tests open catalogs or merged collections through it, and connect further
// users whose roles limit what they see and may do. A change made through one connection is then
// looked for through another, in a saved file or on disk. Opened collections are reset before the
// connection they came from, and a test that ends the server itself releases server_ so that
// TearDown() doesn't stop it again.
class ServedModel : public ServerWithUsers, public StartedModel {
 protected:
  void SetUp() override {
    becomeClientProgram();
    // The files are named by number from 0.png on, so names repeat across the two catalogs:
    // "1.png" is in both, while "4.png" is in "South" only. The counts in the tests rest on these
    // 3 and 5 records.
    copies("north", 3);
    copies("south", 5);
    makeCatalog("North", "north");
    makeCatalog("South", "south");
    configure("WaitOnShutdown", "2");
    // A fatal failure inside start() leaves only start(). The macro makes SetUp() end as well,
    // before it tries to connect to a server that isn't there.
    ASSERT_NO_FATAL_FAILURE(start());
    ASSERT_TRUE(CServer::connectToServer(address_, kAdministrator, kPassword, nullptr, connection_.out()))
        << pendingErrorCode();
  }
  // Both members may be null, as some tests release them. The client disconnects before the server
  // is told to stop. A test may also have reset the connection and left it set, so reset() can
  // come here a second time.
  void TearDown() override {
    if (connection_) connection_->reset();
    if (server_) stop();
  }

  // Looks a catalog up by name, since the tests can't know which ids the server gives. The index
  // is only a place in the server's list. Gives -1 if no catalog has the name or the list can't be
  // read.
  int32_t idOf(const CXString& name) const {
    int32_t count = 0;
    connection_->countDatabases(&count);
    for (int32_t index = 0; index < count; ++index) {
      int32_t id = -1;
      CXString found;
      if (connection_->getIndDatabaseInfo(index, &id, nullptr, &found, nullptr, nullptr) && found == name) return id;
    }
    return -1;
  }

  CRefPtr<CMultiCatalogCollection> openBoth() const {
    CRefPtr<CMultiCatalogCollection> both;
    CListOf<int32_t> ids;
    ids.append(idOf("North"));
    ids.append(idOf("South"));
    // A function that returns a value can't use the fatal assertions, so a failure is recorded
    // here and the caller still gets the collection, in whatever state it is. The caller has to
    // reset it.
    EXPECT_TRUE(connection_->newMultiCatalogCollection(both.out()) && both->addRemoteDatabases(ids))
        << pendingErrorCode();
    return both;
  }

  /// Catalogs into "North".
  Words addAs(const char* user, const char* password, const std::string& folder) {
    // The command-line client takes its log-on from the environment. Both variables stay set, so
    // later commands of the same test log on as this user until the next call.
    setenv("CATALOG_USER", user, 1);
    setenv("CATALOG_PASSWORD", password, 1);
    return run({"add", served("North"), folder});
  }

  /// As the log-on dialog does.
  void rememberPassword(const CXString& password = kPassword) const {
    const CPrefs prefs;
    uint8_t scrambled[64];
    // Goes in as the room in the buffer and comes back as the number of bytes used, which is what
    // gets stored.
    int32_t length = sizeof scrambled;
    ASSERT_TRUE(CConnectToServerDialog::EncryptPassword(password, scrambled, &length));
    // A remembered password counts for one address and one user. A test that wants another user
    // must change "LastUsedUser" after this call, since the call always writes the administrator.
    prefs.setPrefString("LastUsedAddress", address_);
    prefs.setPrefString("LastUsedUser", kAdministrator);
    prefs.setPrefBinary("LastUsedPassword", scrambled, length);
    prefs.setPrefBool(CConnectToServerDialog::kRememberPasswordPreference, true);
  }

  /// Earlier versions kept in a collection the password of the time.
  void putFormerPassword(const CXString& path) const {
    const auto manager = CPictara::g_pIDBPersistenceMgr.as<IDBPersistenceMgr2>();
    // Takes the saved file apart, writes address, user and the password "former" into each
    // catalog's description, puts the descriptions back and marks the password as remembered. The
    // file then looks as if it had been saved with a password that the server no longer takes.
    const auto contents = collection_file::parse(streams::readAll(openFileStream(path)).value()).value();
    std::vector<std::vector<uint8_t>> descriptions;
    for (const auto& catalog : contents.catalogs) {
      ASSERT_OK(manager->setConnectParams(catalog, address_, kAdministrator, "former"));
      // The bytes have to be taken after the log-on has been put into the description, as they are
      // what goes back into the file.
      descriptions.push_back(packs::bytes(catalog));
    }
    ASSERT_TRUE(collection_file::putCatalogs(contents.pack, descriptions) &&
                packs::put(contents.pack, collection_file::kPasswordRemembered, int32_t{1}) &&
                collection_file::FileWriter(path).write(collection_file::kMagic, contents.pack));
  }

  static int32_t countOf(CMultiCatalogCollection* records) {
    // Stays -1 if counting fails, so a failure can't be mistaken for an empty collection.
    int32_t count = -1;
    records->countRecords(&count);
    return count;
  }

  // The administrator's connection, made anew for each test. A test that restarts the server has
  // to connect again, since the old connection ends with the old server.
  CRefPtr<CServer> connection_;
};

TEST_F(ServedModel, MergesCatalogsAndKeepsThemInCollectionFiles) {
  // The file is opened further down without a dialog, so the password has to be there already.
  rememberPassword();
  const auto both = openBoth();
  ASSERT_EQ(countOf(both), 8);
  ASSERT_TRUE(both->setSorting(record_field_uid::kRecordName)) << pendingErrorCode();
  // One record in each catalog has this name, so 2 of the 8 remain.
  ASSERT_TRUE(both->find("\"Record Name\" is \"1.png\"", static_cast<uint32_t>(tQueryCombine::kReplace), nullptr))
      << pendingErrorCode();
  EXPECT_EQ(countOf(both), 2);

  CRefPtr<CMultiCatalogCollection> copy;
  ASSERT_TRUE(both->clone(copy.out())) << pendingErrorCode();
  // The copy takes over the found records, not the whole catalogs, which would be 8.
  EXPECT_EQ(countOf(copy), 2);
  copy->reset();

  const CXString path = folder_ / "both.kcc";
  ASSERT_TRUE(both->save(path)) << pendingErrorCode();
  both->reset();
  CRefPtr<CMultiCatalogCollection> opened;
  CRefPtr<CServer> server;
  CCollectionSpec spec;
  CollectionServers servers(path);
  // Logs on in a thread of its own and waits for it. LoadUnicode() is then handed these servers on
  // the main thread.
  std::jthread([&] { servers.logOn(); }).join();
  ASSERT_TRUE(CCollectionFileMCC::LoadUnicode(path, &spec, opened.out(), server.out(), &servers)) << pendingErrorCode();
  // Loading opens the catalogs with their 8 records. The 2 that were shown when the file was saved
  // come back only with loadCollectionFromPack() below, from the pack that loading left in spec.
  EXPECT_EQ(countOf(opened), 8);
  EXPECT_TRUE(CCollectionFileMCC::loadCollectionFromPack(opened->peekIAssetTagSuperCollection(), nullptr,
                                                         &spec.catalogIDs, spec.filePack))
      << pendingErrorCode();
  EXPECT_EQ(countOf(opened), 2);
  opened->reset();
  server->reset();

  connection_->reset();
  stop();
  // TearDown() would otherwise stop the server a second time.
  server_.reset();
  CollectionServers gone(path);
  // A failed log-on here reports nothing. The error comes up only when the collection is loaded
  // with these servers.
  gone.logOn();
  EXPECT_EQ(pendingErrorCode(), 0);
  CRefPtr<CMultiCatalogCollection> none;
  EXPECT_FALSE(CCollectionFileMCC::LoadUnicode(path, nullptr, none.out(), nullptr, &gone));
  EXPECT_TRUE(isPendingError(NetworkError::kCannotConnect)) << pendingErrorCode();
  // Takes away the error that was expected, so that later checks don't come upon it.
  uerIgnoreError();
}

TEST_F(ServedModel, ASavedCollectionOpensWithTheRememberedPasswordUntilTheServerHasAnother) {
  const auto both = openBoth();
  const CXString path = folder_ / "both.kcc";
  ASSERT_TRUE(both->save(path)) << pendingErrorCode();
  both->reset();
  // Opens the file without servers that are logged on already, so loading has to find the password
  // by itself. Gives the number of records, or -1 if the file doesn't open.
  const auto open = [&] {
    CRefPtr<CMultiCatalogCollection> opened;
    if (!CCollectionFileMCC::LoadUnicode(path, nullptr, opened.out(), nullptr)) return -1;
    const int32_t count = countOf(opened);
    opened->reset();
    return count;
  };
  rememberPassword();
  EXPECT_EQ(open(), 8) << pendingErrorCode();
  // Same address and user, but a password that the server refuses, as if it had been changed there
  // since.
  rememberPassword("former");
  EXPECT_EQ(open(), -1);
  uerIgnoreError();
  // After the refusal the password is no longer remembered.
  EXPECT_EQ(CConnectToServerDialog::GetRememberedPassword(address_, kAdministrator), std::nullopt) << "never asks";
}

// Bob saves over a file that the administrator made, and he has only "North" open. The file must
// still describe both catalogs with the administrator's log-on, hold no password, and keep its
// permissions.
TEST_F(ServedModel, AColleagueLeavesTheLogOnOfASavedCollection) {
  const auto both = openBoth();
  const std::string path = folder_ / "both.kcc";
  ASSERT_TRUE(both->save(path)) << pendingErrorCode();
  both->reset();
  // Set explicitly, so the comparison at the end doesn't depend on the umask of whoever runs the
  // tests.
  ASSERT_TRUE(platform::setPermissions(path, 0644));

  // With this preference on, saving has an occasion to write a password into the file; the check
  // below wants none there.
  CPrefs().setPrefBool(CConnectToServerDialog::kRememberPasswordPreference, true);
  const auto colleague = addUser("bob", "Editors");
  CRefPtr<CMultiCatalogCollection> opened;
  CListOf<int32_t> ids;
  ids.append(idOf("North"));
  ASSERT_TRUE(colleague->newMultiCatalogCollection(opened.out()) && opened->addRemoteDatabases(ids) &&
              opened->createCatalogMap(&ids))
      << pendingErrorCode();
  const CCollectionSpec window;
  EXPECT_TRUE(SavedCollection(path, opened, CatalogIDList(ids), [] {}).save(&window)) << pendingErrorCode();
  opened->reset();
  colleague->reset();

  const auto contents = collection_file::parse(streams::readAll(openFileStream(path)).value()).value();
  // Two, although Bob's collection knew only one of them.
  ASSERT_EQ(contents.catalogs.size(), 2u);
  for (const auto& catalog : contents.catalogs) {
    EXPECT_EQ(CollectionServers::loginOf(catalog).second, kAdministrator);
    EXPECT_FALSE(packs::has(catalog, persist_key::kPassword));
  }
  EXPECT_EQ(platform::fileStatus(path)->permissions & 0777, 0644u);
}

TEST_F(ServedModel, ASavedCollectionAsksOnceForThePasswordOfAServer) {
  const auto both = openBoth();
  const CXString path = folder_ / "both.kcc";
  ASSERT_TRUE(both->save(path)) << pendingErrorCode();
  both->reset();
  // The stored password is refused, which brings up the dialog that this test answers.
  ASSERT_NO_FATAL_FAILURE(putFormerPassword(path));

  ProductInfo product = productInfo();
  // The test program otherwise has no windows; the dialog is to appear as in a program that has
  // them.
  product.hasUI = true;
  updSetInfo(product);
  const TestProgram program;
  const ErrorKeeper keepErrors;
  enum Item { kPasswordField = 10 };
  // With OK the 8 records open; with Cancel nothing does, for which -1 stands.
  for (const auto& [answer, shown] : {std::pair(kDialogOK, 8), {kDialogCancel, -1}}) {
    int asked = 0;
    // Plays the user. LoadUnicode() doesn't return while its dialog is open, so the answer has to
    // come from a timer that fires meanwhile.
    gui::Timer user([&, button = answer] {
      CUI_Dialog* const dialog = frontDialog();
      // A slow log-on shows its progress.
      if (!dialog || !dialog->GetWindow()->IsVisible() || !dialog->GetItemPane(kPasswordField)) return;
      // An answered dialog goes a little later.
      if (dialog->GetItemText(kPasswordField) == kPassword) return;
      ++asked;
      // The password is filled in before Cancel as well: it is the sign by which the next tick
      // knows an answered dialog and doesn't count it again.
      dialog->SetItemText(kPasswordField, kPassword);
      dialog->EndDialog(button);
    });
    user.start(20ms);
    CRefPtr<CMultiCatalogCollection> opened;
    CRefPtr<CServer> server;
    EXPECT_EQ(CCollectionFileMCC::LoadUnicode(path, nullptr, opened.out(), server.out()), shown >= 0)
        << pendingErrorCode();
    uerIgnoreError();
    // The file describes two catalogs of one server, and one question must do for both, after
    // Cancel too.
    EXPECT_EQ(asked, 1);
    if (!opened) continue;
    EXPECT_EQ(countOf(opened), shown);
    opened->reset();
    server->reset();
  }
}

// Makes one shared set and one private set from the two found records, then fills a new collection
// from each by name. That collection starts without records, so its 2 can only come from the set.
TEST_F(ServedModel, SetsOfRecordsAreKeptOnTheServer) {
  const auto both = openBoth();
  CRefPtr<CPictaraSession> remote;
  CInterfacePtr<CCollectionSets> sets;
  ASSERT_TRUE(both->find("\"Record Name\" is \"1.png\"", static_cast<uint32_t>(tQueryCombine::kReplace), nullptr));
  // The sets are made in the session that belongs to the collection, not in the local one, which
  // is how they get to the server.
  ASSERT_TRUE(both->getPictaraSession(remote.out()));
  ASSERT_TRUE(CCollectionSets::createCollectionSets(remote, false, sets.out())) << pendingErrorCode();
  for (const bool shared : {true, false}) {
    const NewCollectionSet request{.name = shared ? "Everybody's" : "Mine", .shared = shared};
    ASSERT_TRUE(sets->newSetFromMultiCatalogCollection(both, request)) << pendingErrorCode();
    CRefPtr<CMultiCatalogCollection> filled;
    ASSERT_TRUE(connection_->newMultiCatalogCollection(filled.out()));
    EXPECT_TRUE(filled->fillFromCollectionSet(request.name, nullptr, tFillFromSetMode::kRecords, true))
        << request.name.toUtf8() << pendingErrorCode();
    EXPECT_EQ(countOf(filled), 2);
    filled->reset();
  }
  both->reset();
}

TEST_F(ServedModel, OpensACatalogFromItsReference) {
  CRefPtr<CCatalogCollection> north;
  ASSERT_TRUE(connection_->openCatalogByID(idOf("North"), nullptr, north.out())) << pendingErrorCode();
  CInterfacePtr<IDatabase> database;
  CInterfacePtr<IUserInfo> user;
  CInterfacePtr<IPack> reference;
  const auto manager = CPictara::g_pIDBPersistenceMgr.as<IDBPersistenceMgr3>();
  ASSERT_OK(north->peekICatalog()->getDatabase(database.out()));
  ASSERT_TRUE(connection_->getUserInfo(user.out()));
  // Turns an open database and its user into a pack from which openDatabase() can make the
  // connection again.
  ASSERT_OK(manager->getPersistPack(database, user, reference.out()));

  CInterfacePtr<IDatabase> again;
  CRefPtr<CServer> server;
  // Gives a database and a connection of its own, apart from connection_. Both have to be closed
  // here, the catalog first.
  ASSERT_OK(manager->openDatabase(reference, again.out(), server.out(), false));
  CXString name;
  EXPECT_OK(again->getCatalogName(&name));
  EXPECT_EQ(name, "North");
  again->closeCatalog();
  server->reset();
  north->reset();
}

TEST_F(ServedModel, TheAdministratorSharesCopiesAndBacksUp) {
  CRefPtr<CCatalogCollection> north;
  ASSERT_TRUE(connection_->openCatalogByID(idOf("North"), nullptr, north.out())) << pendingErrorCode();
  const auto catalog = catalogIn(north);
  bool shared = false;
  ASSERT_TRUE(catalog->getAllowSharing(&shared)) << pendingErrorCode();
  EXPECT_TRUE(shared);
  EXPECT_TRUE(catalog->setAllowSharing(false)) << pendingErrorCode();
  EXPECT_TRUE(catalog->getAllowSharing(&shared));
  EXPECT_FALSE(shared);
  // Shared again, as it was at the start.
  EXPECT_TRUE(catalog->setAllowSharing(true)) << pendingErrorCode();

  // A bare name is taken relative to the server's folder of catalogs, as the next check shows. The
  // calls after it give whole paths.
  EXPECT_TRUE(catalog->backup(u"North.kbk")) << pendingErrorCode();
  EXPECT_TRUE(std::filesystem::exists(serverFolder_ + "/catalogs/North.kbk"));
  EXPECT_TRUE(catalog->convertTo(serverFolder_ + "/catalogs/Whole.kcf", CLSID_DBSelector)) << pendingErrorCode();
  CRefPtr<CCatalogCollection> empty;
  ASSERT_TRUE(catalog->newEmptyCopy(serverFolder_ + "/catalogs/Empty.kcf", empty.out())) << pendingErrorCode();
  empty->reset();
  // Nobody has been asked whether the one that is there may go.
  CRefPtr<CServerCatalogs> listed;
  CRefPtr<CServerCatalog> restored;
  ASSERT_TRUE(connection_->getServerCatalogs(listed.out())) << pendingErrorCode();
  // The contents before the three refused attempts, to be compared with what is there afterwards.
  const std::string whole = readTestFile(serverFolder_ + "/catalogs/Whole.kcf");
  // The list is built before the loop begins, so the three attempts are over, in this order, when
  // the first result is checked. Each of them aims at "Whole.kcf", which exists.
  for (const bool replaced :
       {catalog->newEmptyCopy("Whole.kcf", empty.out()), catalog->convertTo("Whole.kcf", CLSID_DBSelector),
        listed->restoreServerCatalog("Whole.kcf", "North.kbk", CLSID_DBSelector, restored.out())}) {
    EXPECT_FALSE(replaced);
  }
  uerIgnoreError();
  // Compared inside EXPECT_TRUE, since EXPECT_EQ would print both files when they differ.
  EXPECT_TRUE(readTestFile(serverFolder_ + "/catalogs/Whole.kcf") == whole);
  EXPECT_TRUE(catalog->compress()) << pendingErrorCode();
  EXPECT_TRUE(catalog->rebuild()) << pendingErrorCode();
  north->reset();
  EXPECT_EQ(run({"list", file("Whole")}).size(), 3u);
}

// Adds both catalogs to an empty super collection through one call. The copy must come to the same
// 3 + 5 = 8 records.
TEST_F(ServedModel, SuperCollectionsLogOnAgainForTheirCopies) {
  CRefPtr<CSuperCollection> records;
  ASSERT_TRUE(connection_->getEmptySuperCollection(records.out())) << pendingErrorCode();
  const std::array ids{idOf("North"), idOf("South")};
  ASSERT_TRUE(records->addRemoteCatalog(connection_, ids)) << pendingErrorCode();
  int32_t count = 0;
  ASSERT_TRUE(records->getTotalCount(&count));
  EXPECT_EQ(count, 8);
  CRefPtr<CSuperCollection> copy;
  ASSERT_TRUE(records->cloneSuperCollection(copy.out(), {})) << pendingErrorCode();
  ASSERT_TRUE(copy->getTotalCount(&count));
  EXPECT_EQ(count, 8);
  copy->reset();
  records->reset();
}

// A halted process keeps its connections open but answers nothing, so only a time limit can tell
// that it hangs. A server that ends is noticed in another way: its catalogs disappear from the
// client.
TEST_F(ServedModel, NoticesAServerThatHangsOrStops) {
  using Clock = std::chrono::steady_clock;
  CRefPtr<CCatalogCollection> north;
  ASSERT_TRUE(connection_->openCatalogByID(idOf("North"), nullptr, north.out())) << pendingErrorCode();
  const auto both = openBoth();
  // On a busy machine an answer may come too late.
  const auto isAlive = [&] {
    for (int tries = 0; tries < 20; ++tries) {
      if (connection_->isAlive()) return true;
    }
    return false;
  };
  EXPECT_TRUE(isAlive());
  server_->halt();
  const auto start = Clock::now();
  // Asked once and not through the helper, whose 20 tries would add up their waiting times and
  // exceed the limit below.
  EXPECT_FALSE(connection_->isAlive());
  EXPECT_LT(Clock::now() - start, 10s) << "other questions have half an hour";
  server_->signal(SIGCONT);
  EXPECT_TRUE(isAlive());

  server_->signal(SIGTERM);
  // The news that the catalog is gone is handled on the main thread, which this test occupies.
  // Without running the waiting actions here, peekICatalog() would not become null.
  for (const auto end = Clock::now() + 20s; north->peekICatalog() && Clock::now() < end;) {
    waitAndRunMainThreadActions(50);
  }
  EXPECT_FALSE(north->peekICatalog());
  EXPECT_EQ(server_->waitForEnd(), 0);
  // Counted from the moment the server was halted, so this covers the hang, the recovery and the
  // shutdown together.
  EXPECT_LT(Clock::now() - start, 30s);
  both->reset();
  north->reset();
  server_.reset();
}

TEST_F(ServedModel, ARecordPassesForDeletedOnlyWhenTheServerHasSaidSo) {
  CRefPtr<CCatalogCollection> north;
  CRefPtr<CRecords> records;
  CRefPtr<CRecord> record;
  ASSERT_TRUE(connection_->openCatalogByID(idOf("North"), nullptr, north.out()) && north->getRecords(records.out()) &&
              records->getRecord(0, {}, record.out()))
      << pendingErrorCode();
  // The server dies without a word, so the client can't know whether the record still exists.
  server_->signal(SIGKILL);
  server_->waitForEnd();
  EXPECT_FALSE(record->save());
  EXPECT_NE(pendingErrorCode(), 0);
  // Saving has to fail with some error, but not with the one that says the record is gone: a
  // caller could take that for a deletion.
  EXPECT_NE(pendingErrorCode(), static_cast<int32_t>(Error::kRecordNotFound));
  uerIgnoreError();
  north->reset();
  server_.reset();
}

/// Somebody who changes two catalogs at random.
class Editor {
 public:
  // Takes over the connection, which the destructor resets. The seed makes the sequence of random
  // numbers repeatable, though not the way in which several editors get into each other's way.
  Editor(CRefPtr<CServer> server, std::span<const int32_t> catalogs, int seed) : server_(server), random_(seed) {
    for (const int32_t id : catalogs) EXPECT_TRUE(server_->openCatalogByID(id, nullptr, opened_.emplace_back().out()));
  }
  // Catalogs are closed before the connection that they came from.
  ~Editor() {
    for (const auto& catalog : opened_) catalog->reset();
    server_->reset();
  }

  void work(int changes) {
    // Two may change one record at once, and one of them then comes too late.
    const ErrorSilencer quiet;
    // Chooses between the first two catalogs, so an Editor needs at least two.
    for (; changes > 0; --changes) change(opened_[below(2)]);
  }

 private:
  // Gives 0 to limit - 1, so limit must be above 0. The generator's numbers are unsigned, and the
  // remainder is never negative.
  int below(int limit) { return static_cast<int>(random_() % limit); }
  CXString newName() { return CXString(std::to_string(below(1000000)) + ".png"); }

  // Of ten equally likely kinds, 0 to 2 make a new record, 3 to 8 rename one and 9 deletes one. On
  // average the catalogs grow. A step that fails ends this change quietly, since other editors may
  // have taken the record away meanwhile.
  void change(CCatalogCollection* catalog) {
    const int kind = below(10);
    CInterfacePtr<IAssetTag> record;
    if (kind < 3) {
      if (FAILED(catalog->peekICatalog()->newAssetTag(record.out()))) return;
    } else {
      int32_t count = 0;
      CInterfacePtr<IUnsortedIDList> ids;
      IAssetTagCollection* const records = catalog->peekIAssetTagCollection();
      // An empty catalog has nothing to choose from, and below(0) would divide by zero.
      if (FAILED(records->countRecords(&count)) || count == 0) return;
      if (FAILED(records->getRecordIDs(below(count), 1, ids.out()))) return;
      const auto id = id_lists::read(ids);
      // The id was valid a moment ago, but another editor may have deleted its record since.
      if (!id || id->empty() || !catalog->getAssetTagByID(id->front(), record.out())) return;
    }
    if (kind == 9) {
      record->deleteRecord();
    } else if (SUCCEEDED(record.as<IAssetInformation>()->setString(record_field_uid::kRecordName, newName()))) {
      // Reached only if the name could be set, so a new record isn't saved without one.
      record->saveRecord();
    }
  }

  CRefPtr<CServer> server_;
  std::vector<CRefPtr<CCatalogCollection>> opened_;
  std::mt19937 random_;
};

using Rows = std::vector<std::string>;

// Describes each row as catalog id and record name, such as "2 1.png", so that records of the same
// name in two catalogs stay apart. The count is taken once; a row that can't be read, because it
// has gone since, becomes "?".
Rows rowsOf(CMultiCatalogCollection* collection) {
  Rows rows;
  IAssetTagSuperCollection* const records = collection->peekIAssetTagSuperCollection();
  int32_t count = 0;
  records->getCount(&count);
  for (int32_t index = 0; index < count; ++index) {
    CInterfacePtr<IAssetTag> record;
    int32_t catalogID = 0;
    CXString name;
    const bool read = SUCCEEDED(records->getIndAssetTag(index, nullptr, record.out(), &catalogID)) &&
                      SUCCEEDED(record.as<IAssetInformation>()->getString(record_field_uid::kRecordName, &name));
    rows.push_back(read ? std::to_string(catalogID) + ' ' + name.toUtf8() : "?");
  }
  return rows;
}

// Four editors change both catalogs while a merged list is open and being read. Afterwards that
// list must show the same rows in the same order as one opened only then.
TEST_F(ServedModel, AMergedListFollowsWhatOthersChange) {
  const std::array ids{idOf("North"), idOf("South")};
  const auto followed = openBoth();
  ASSERT_TRUE(followed->setSorting(record_field_uid::kRecordName));
  ASSERT_EQ(rowsOf(followed).size(), 8u);

  std::vector<std::unique_ptr<Editor>> editors;
  for (int seed = 1; seed <= 4; ++seed) {
    CRefPtr<CServer> server;
    ASSERT_TRUE(CServer::connectToServer(address_, kAdministrator, kPassword, nullptr, server.out()));
    editors.push_back(std::make_unique<Editor>(server, ids, seed));
  }
  {
    // The threads are joined at the end of this block, so the comparison begins only when the
    // editing is over.
    std::vector<std::jthread> threads;
    for (const auto& editor : editors) threads.emplace_back([&] { editor->work(60); });
    // Reads while rows come and go. The results don't matter here, only that reading during the
    // changes does no harm to the list.
    for (int round = 0; round < 20; ++round) {
      const ErrorSilencer rowsComeAndGo;
      rowsOf(followed);
    }
  }
  const auto fresh = openBoth();
  ASSERT_TRUE(fresh->setSorting(record_field_uid::kRecordName));
  const Rows expected = rowsOf(fresh);
  // Shows that the editors did something. Of 4 x 60 = 240 changes about 72 add a record and 24
  // delete one, so the 8 should grow to more than 50.
  EXPECT_GT(expected.size(), 20u);
  EXPECT_THAT(expected, testing::Not(testing::Contains("?")));
  // The followed list has been neither searched nor sorted again since the changes.
  EXPECT_EQ(rowsOf(followed), expected);
  editors.clear();
  fresh->reset();
  followed->reset();
}

TEST_F(ServedModel, RefusesStrangersAndLetsAViewerOnlyLook) {
  CRefPtr<CServer> bob;
  // The user exists and only the password is wrong.
  EXPECT_FALSE(CServer::connectToServer(address_, kAdministrator, "wrong", nullptr, bob.out()));
  uerIgnoreError();
  bob = addUser("bob", "Viewers");
  ASSERT_TRUE(bob);

  int32_t id = 0;
  EXPECT_FALSE(bob->addNew_silent({}, nullptr, "Bob.kcf", &id));
  uerIgnoreError();
  CRefPtr<CCatalogCollection> north;
  CInterfacePtr<IUnsortedIDList> ids;
  CInterfacePtr<IAssetTag> record;
  ASSERT_TRUE(bob->openCatalogByID(idOf("North"), nullptr, north.out())) << pendingErrorCode();
  ASSERT_OK(north->peekIAssetTagCollection()->getRecordIDs(0, 1, ids.out()));
  ASSERT_TRUE(north->getAssetTagByID(id_lists::read(ids)->front(), record.out())) << pendingErrorCode();
  // Setting a value changes only the client's copy, so a viewer can do that. The refusal comes
  // with saveRecord().
  ASSERT_OK(record.as<IAssetInformation>()->setString(record_field_uid::kRecordName, "mine"));
  EXPECT_FALSE(SUCCEEDED(record->saveRecord()));
  uerIgnoreError();
  north->reset();
  bob->reset();
}

TEST_F(ServedModel, AGuestLooksAndMakesNoCatalogs) {
  connection_->reset();
  stop();
  // Changed while the server is down; the start that follows runs with it.
  configure("Guest", "visitor");
  ASSERT_NO_FATAL_FAILURE(start());
  CRefPtr<CServer> guest;
  // An empty name and password ask for the guest's access. The setting alone doesn't grant it, as
  // the guest's rights come from a user of that name, who is created next.
  EXPECT_FALSE(CServer::connectToServer(address_, "", "", nullptr, guest.out())) << "no record has the guest's name";
  uerIgnoreError();
  createUser("visitor", "Viewers");
  ASSERT_TRUE(CServer::connectToServer(address_, "", "", nullptr, guest.out())) << pendingErrorCode();
  int32_t id = 0;
  EXPECT_FALSE(guest->addNew_silent({}, nullptr, "Guest.kcf", &id));
  EXPECT_EQ(pendingErrorCode(), static_cast<int32_t>(AccessError::kNotAllowed));
  uerIgnoreError();
  EXPECT_FALSE(std::filesystem::exists(file("Guest")));
  int32_t count = 0;
  EXPECT_TRUE(guest->countDatabases(&count));
  EXPECT_EQ(count, 2) << "without the users catalog";
  guest->reset();
  // It belonged to the server that was stopped above, and TearDown() passes over a null
  // connection.
  connection_ = nullptr;
}

TEST_F(ServedModel, PassesMessagesToTheServersModules) {
  stop();
  connection_->reset();
  // Modules are found beside the base library, so the server runs with a copy of it.
  namespace fs = std::filesystem;
  const fs::path program = CATALOG_SERVER;
  const fs::path site = folder_ / "site";
  fs::create_directories(site / "ServerModules");
  // Builds a folder that looks like the server's own. Its files are linked, except for the base
  // library: a link to that could lead back to the original folder, where the sample module isn't.
  for (const auto& entry : fs::directory_iterator(program.parent_path())) {
    if (entry.path().filename() != "Orvid_Lib.so") fs::create_symlink(entry.path(), site / entry.path().filename());
  }
  fs::copy_file(program.parent_path() / "Orvid_Lib.so", site / "Orvid_Lib.so");
  fs::copy_file(SAMPLE_SERVER_MODULE, site / "ServerModules/SampleServerModule.so");
  // Lets the loader find the copied library when the server starts. It is removed right after the
  // start, so programs started later don't inherit it.
  setenv("LD_LIBRARY_PATH", site.c_str(), 1);
  ASSERT_NO_FATAL_FAILURE(start());
  unsetenv("LD_LIBRARY_PATH");
  // The connection from SetUp() ended with the first server, so a new one takes its place.
  ASSERT_TRUE(CServer::connectToServer(address_, kAdministrator, kPassword, nullptr, connection_.out()));

  CRefPtr<CCatalogCollection> north;
  ASSERT_TRUE(connection_->openCatalogByID(idOf("North"), nullptr, north.out())) << pendingErrorCode();
  CXString reply;
  EXPECT_TRUE(catalogIn(north)->sendMessage("Watcher", "hello", "you", &reply)) << pendingErrorCode();
  // The reply contains both the message and its argument, so both have reached the module.
  EXPECT_EQ(reply, "pictara: hello you");
  north->reset();
}

TEST_F(ServedModel, TellsAMonitorsLatestListenerHowBusyItIs) {
  struct Listener : ComObject<INotifyActivity> {
    HRESULT activityChanged(double) override {
      ++heard;
      return S_OK;
    }
    // Atomic because the calls don't come on the test's thread, which only sleeps and looks at the
    // number.
    std::atomic<int> heard = 0;
  };
  const auto replaced = makeObject<Listener>();
  const auto listener = makeObject<Listener>();
  const auto monitor = makeObject<CActivityMonitor>();
  ASSERT_TRUE(monitor->initialize(connection_) && monitor->registerActivityListener(replaced)) << pendingErrorCode();
  ASSERT_TRUE(monitor->registerActivityListener(listener));
  // Read after the second registration, since the first listener may have heard something until
  // then.
  const int before = replaced->heard;
  for (const auto end = std::chrono::steady_clock::now() + 20s; listener->heard == 0;) {
    ASSERT_LT(std::chrono::steady_clock::now(), end);
    std::this_thread::sleep_for(20ms);
  }
  // By now the new listener has been told at least once, so there was news that the former one
  // could have got.
  EXPECT_EQ(replaced->heard, before);
  monitor->reset();
}

// Collects whole paths such as "People:Bergen", so a renamed or moved category shows as another
// entry. A row that can't be read becomes "?". Rows are found by position, and paths by the id
// found there.
std::set<std::string> pathsOf(ICategories* categories) {
  std::set<std::string> paths;
  int32_t count = 0;
  categories->countCategories(false, &count);
  for (int32_t row = 0; row < count; ++row) {
    int32_t id = 0;
    CXString path;
    const bool read = SUCCEEDED(categories->getIndCategory(false, row, &id, nullptr, nullptr, nullptr, nullptr)) &&
                      SUCCEEDED(categories->getCategoryPath(id, &path));
    paths.insert(read ? path.toUtf8() : "?");
  }
  return paths;
}

TEST_F(ServedModel, CategoriesFollowWhatOthersChange) {
  CRefPtr<CServer> other;
  CRefPtr<CCatalogCollection> edited;
  CRefPtr<CCatalogCollection> followed;
  ASSERT_TRUE(CServer::connectToServer(address_, kAdministrator, kPassword, nullptr, other.out()));
  ASSERT_TRUE(other->openCatalogByID(idOf("North"), nullptr, edited.out())) << pendingErrorCode();
  ASSERT_TRUE(connection_->openCatalogByID(idOf("North"), nullptr, followed.out())) << pendingErrorCode();
  // Reads the categories before anything changes, so the client has a tree that can go out of
  // date.
  const std::set<std::string> before = pathsOf(followed->peekICategories());

  ICategories* const categories = edited->peekICategories();
  int32_t places = 0;
  int32_t oslo = 0;
  int32_t people = 0;
  int32_t gone = 0;
  ASSERT_OK(categories->createCategory(0, "Places", &places));
  ASSERT_OK(categories->createCategory(places, "Oslo", &oslo));
  ASSERT_OK(categories->createCategory(0, "People", &people));
  ASSERT_OK(categories->createCategory(people, "Gone", &gone));
  ASSERT_OK(categories->renameCategory(oslo, "Bergen"));
  // Renaming and moving keep the id, so "Places:Oslo" ends up as "People:Bergen" under the same
  // number.
  ASSERT_OK(categories->moveCategory(oslo, people));
  ASSERT_OK(categories->deleteCategory(gone));

  bool shared = false;
  connection_->getSharing(0, &shared);  // Notices come before later answers.
  const std::set<std::string> after = pathsOf(followed->peekICategories());
  EXPECT_EQ(after, pathsOf(categories));
  // "Places", "People" and "People:Bergen" are new. "Gone" was created and deleted again, so it
  // doesn't count.
  EXPECT_EQ(after.size(), before.size() + 3);
  EXPECT_TRUE(after.contains("People:Bergen"));

  // A folder is looked up anew once another category may stand for it.
  ICategories* const watched = followed->peekICategories();
  // Asks the server something first, so that notices sent before the answer have arrived, and then
  // looks the folder up. Gives 0 if no category stands for it.
  const auto found = [&] {
    const ErrorSilencer mayBeNone;
    int32_t id = 0;
    connection_->getSharing(0, &shared);
    return SUCCEEDED(watched->findWindowsDirectoryCategory(u"/far/away", &id)) ? id : 0;
  };
  EXPECT_EQ(found(), 0);
  ASSERT_OK(categories->setWindowsFolder(oslo, u"/far/away"));
  // Asked repeatedly, as the first answer may be remembered and the later ones must not differ
  // from it.
  for (int repeated = 0; repeated < 3; ++repeated) EXPECT_EQ(found(), oslo);
  ASSERT_OK(categories->setWindowsFolder(oslo, u"/elsewhere"));
  EXPECT_EQ(found(), 0);
  // Now the watching client makes the change itself, which has to replace the "none" just found in
  // the same way as a change by others.
  ASSERT_OK(watched->setWindowsFolder(places, u"/far/away"));
  EXPECT_EQ(found(), places);
  ASSERT_OK(watched->deleteCategory(places));
  EXPECT_EQ(found(), 0);
  followed->reset();
  edited->reset();
  other->reset();
}

TEST_F(ServedModel, ClientsThatAskForTheSameNewCategoriesShareThem) {
  constexpr int32_t kPaths = 30;
  CRefPtr<CServer> other;
  ASSERT_TRUE(CServer::connectToServer(address_, kAdministrator, kPassword, nullptr, other.out()));
  std::array<CRefPtr<CCatalogCollection>, 2> clients;
  ASSERT_TRUE(connection_->openCatalogByID(idOf("North"), nullptr, clients[0].out())) << pendingErrorCode();
  ASSERT_TRUE(other->openCatalogByID(idOf("North"), nullptr, clients[1].out())) << pendingErrorCode();
  int32_t before = 0;
  ASSERT_OK(clients[0]->peekICategories()->countCategories(false, &before));
  {
    std::vector<std::jthread> threads;
    for (const auto& client : clients) {
      // The threads hold a reference into the array, which outlives them because they are joined
      // at the end of this block.
      threads.emplace_back([&client] {
        int32_t id = 0;
        for (int32_t path = 0; path < kPaths; ++path) {
          // Both clients ask for the same paths in the same order, so they often want to create
          // one category at the same moment. The second to come must be given the existing one and
          // no error.
          EXPECT_OK(client->peekICategories()->createCategoryPath(CXString::formatted("Top:%d", path), &id, false));
          const auto folders = queryInterface<IFolderCategories>(client->peekICategories());
          EXPECT_OK(folders->findOrCreateFolderCategory(kTopLevelCategory, CXString::formatted("/photos/%d", path),
                                                        CXString::formatted("%d", path), &id));
        }
      });
    }
  }
  // Opened after the race, so it shows what the server holds and not what either client believes.
  CRefPtr<CCatalogCollection> fresh;
  ASSERT_TRUE(connection_->openCatalogByID(idOf("North"), nullptr, fresh.out())) << pendingErrorCode();
  int32_t count = 0;
  ASSERT_OK(fresh->peekICategories()->countCategories(false, &count));
  // One "Top", 30 categories below it and 30 for folders make 61 more. Had each client made its
  // own, there would be up to 122.
  EXPECT_EQ(count, before + 1 + 2 * kPaths);
  fresh->reset();
  for (const auto& client : clients) client->reset();
  other->reset();
}

CInterfacePtr<IPack> textList(std::initializer_list<const char16_t*> texts) {
  Pack list = Pack::list();
  for (const char16_t* text : texts) list.appendString(text);
  return newPack(list.bytes());
}

/// Opens the catalog "North", and shows one of its records and one category there.
void makeRole(CAuthenticationManager* users, const CXString& name, const CXString& record, const CXString& category,
              const std::vector<CXString>& rights = {}) {
  constexpr FourCC kCatalogs = "Cata"_fcc;
  CInterfacePtr<IPack> role;
  ASSERT_TRUE(users->createRole(name, role.out())) << pendingErrorCode();
  CInterfacePtr<IPack> permissions;
  // Numbers the permissions from 1 on without gaps, because the granted ids are simply 1 to n.
  CCachedProperties::NameMap names = {
      {permission::kOpenCatalog, 1}, {permission::kViewRecords, 2}, {permission::kViewCategories, 3}};
  // The first further right gets 4, the next 5. A right that is in the map already is not added
  // again, so the numbers stay without gaps.
  for (const CXString& right : rights) names.emplace(right, static_cast<int32_t>(names.size()) + 1);
  CCachedProperties::IDs all(names.size());
  std::iota(all.begin(), all.end(), 1);
  ASSERT_TRUE(CCachedProperties::buildProperties(names, &all, nullptr, permissions.out()));
  const auto queries = newListPack();
  const auto inNorth = newListPack();
  // With no category given, the flag for that query stays off, and the role limits records only.
  // The query's text is still written, but the flag decides.
  const int32_t ofCategories = category.isEmpty() ? 0 : live_filtering_flag::kHasCategoryQuery;
  queries->listAppendPack(packs::record("RUID"_fcc, CXString(), "QFlg"_fcc,
                                        ofCategories | live_filtering_flag::kHasRecordQuery, "CQer"_fcc,
                                        CXString(category_field_uid::kName.toString()) + " == " + category, "RQer"_fcc,
                                        CXString("\"Record Name\" ^ ") + record));
  // The queries belong to the catalog of this name, so the role filters "North" and nothing else.
  inNorth->listAppendPack(packs::record("CNam"_fcc, CXString(u"North"), "Qeri"_fcc, queries));
  ASSERT_TRUE(packs::put(role, kCatalogs, textList({u"North"}).get()) &&
              packs::put(role, "Perm"_fcc, permissions.get()) && packs::put(role, "LQer"_fcc, inNorth.get()));
  ASSERT_TRUE(users->saveRole(name, role)) << pendingErrorCode();
}

// Replaces the user's whole list of roles, so roles that aren't named are taken away and an empty
// list leaves none. The user's pack is fetched first and saved back, which keeps the other
// entries.
void giveRoles(CAuthenticationManager* users, const CXString& name, std::initializer_list<const char16_t*> roles) {
  CInterfacePtr<IPack> user;
  ASSERT_TRUE(users->getUserPack(name, user.out()) && packs::put(user, "Rols"_fcc, textList(roles).get()) &&
              users->saveUser(name, user))
      << pendingErrorCode();
}

/// What a new search finds in a catalog that is open already.
std::string seenBy(CCatalogCollection* catalog) {
  int32_t count = 0;
  CInterfacePtr<IUnsortedIDList> ids;
  // The server may just have closed it.
  const CInterfacePtr<IAssetTagCollection> records = catalog->peekIAssetTagCollection();
  // Searches anew, since the records found earlier would not show what the roles allow now. An
  // error at any of these steps counts as refused.
  if (!records || FAILED(records->findAll()) || FAILED(records->countRecords(&count))) return "refused";
  // With no records the list stays unread, and the result is an empty text, which differs from
  // "refused".
  if (count > 0 && FAILED(records->getRecordIDs(0, count, ids.out()))) return "refused";
  // Puts the names in order and names equal ones once, so the result can be compared as text.
  std::set<std::string> seen;
  for (const int32_t id : id_lists::read(ids).value_or(std::vector<int32_t>())) {
    CInterfacePtr<IAssetTag> record;
    CXString name;
    if (catalog->getAssetTagByID(id, record.out())) {
      record.as<IAssetInformation>()->getString(record_field_uid::kRecordName, &name);
    }
    seen.insert(name.toUtf8());
  }
  std::string text;
  // A space follows each name, the last one too, which is why the expected texts end in one.
  for (const std::string& name : seen) text += name + " ";
  return text;
}

/// Makes a user, a role and a shared set that the role grants, changes them, logs on as that user, and removes them.
void administer(CServer* server, const CXString& address, const CXString& name) {
  constexpr FourCC kKind = set_kind::kRecordView;
  CRefPtr<CAuthenticationManager> users;
  CRefPtr<CPictaraSession> session;
  ASSERT_TRUE(CAuthenticationManager::getAuthenticationManager(server, users.out())) << pendingErrorCode();
  ASSERT_TRUE(server->getPictaraSession(session.out()));
  const CInterfacePtr<IOptionsMgr> sets(session->peekIOptionsMgr());
  // Set, role and user share one name, which the caller makes different for each thread.
  ASSERT_OK(sets->newSet({}, kKind, name, true, newRecordPack()));

  const CCachedProperties::IDs all = {1};
  CInterfacePtr<IPack> role;
  CInterfacePtr<IPack> granted;
  ASSERT_TRUE(users->createRole(name, role.out())) << pendingErrorCode();
  ASSERT_TRUE(CCachedProperties::buildProperties({{name, 1}}, &all, nullptr, granted.out()) &&
              packs::put(role, kKind, granted.get()) && packs::put(role, "Cata"_fcc, textList({u"North"}).get()) &&
              users->saveRole(name, role))
      << pendingErrorCode();

  CInterfacePtr<IPack> user;
  ASSERT_TRUE(users->createUser(name, user.out())) << pendingErrorCode();
  const auto values = newListPack();
  // The user's password is the name again, with which the log-on below is made.
  values->listAppendPack(packs::record(user_pack_key::kField, kUserPasswordField, user_pack_key::kValue, name));
  ASSERT_TRUE(packs::put(user, user_pack_key::kFieldValues, values) &&
              packs::put(user, "Rols"_fcc, textList({name.data()}).get()) && users->saveUser(name, user))
      << pendingErrorCode();

  // The role was saved with the set's old name. The user logs on after the renaming and must be
  // allowed the set under its new name, so the grant has to follow.
  const CXString newName = name + u" (new)";
  ASSERT_OK(sets->renameSet({}, kKind, name, newName));
  CRefPtr<CServer> own;
  ASSERT_TRUE(CServer::connectToServer(address, name, name, nullptr, own.out())) << pendingErrorCode();
  CRefPtr<CPictaraSession> ownSession;
  bool allowed = false;
  ASSERT_TRUE(own->getPictaraSession(ownSession.out()));
  EXPECT_OK(queryInterface<IUserContext2>(ownSession->peekIUserContext())->isSetAllowed(kKind, newName, &allowed));
  EXPECT_TRUE(allowed);
  own->reset();

  // Everything made here is removed, so the next round can use the same names and the caller can
  // count what is left.
  EXPECT_OK(sets->deleteSet({}, kKind, newName));
  EXPECT_TRUE(users->deleteRole(name)) << pendingErrorCode();
  EXPECT_TRUE(users->deleteUser(name)) << pendingErrorCode();
  users->reset();
}

TEST_F(ServedModel, EightAdministratorsChangeUsersRolesAndSharedSetsAtOnce) {
  {
    std::vector<std::jthread> administrators;
    for (int number = 0; number < 8; ++number) {
      // Each thread keeps its own copy of its name, as the loop's variable changes while the
      // threads run.
      administrators.emplace_back([this, name = CXString("user" + std::to_string(number))] {
        CRefPtr<CServer> server;
        ASSERT_TRUE(CServer::connectToServer(address_, kAdministrator, kPassword, nullptr, server.out()))
            << pendingErrorCode();
        // Stops early after a failure anywhere, as leftovers of a broken round would only bring
        // further errors.
        for (int round = 0; round < 3 && !testing::Test::HasFailure(); ++round) administer(server, address_, name);
        server->reset();
      });
    }
  }
  CRefPtr<CAuthenticationManager> users;
  CInterfacePtr<IPack> left;
  ASSERT_TRUE(CAuthenticationManager::getAuthenticationManager(connection_, users.out()) &&
              users->getUserNamesPack(left.out()))
      << pendingErrorCode();
  // The administrator isn't listed among the users, so nobody may be left.
  EXPECT_EQ(packs::count(left), 0);
  ASSERT_TRUE(users->getRoleNamesPack(left.out()));
  // Three roles are there without this test; those of the eight threads have to be gone.
  EXPECT_EQ(packs::count(left), 3);
  users->reset();
}

TEST_F(ServedModel, WhatAUserSeesFollowsTheRolesAtOnce) {
  CRefPtr<CCatalogCollection> whole;
  ASSERT_TRUE(connection_->openCatalogByID(idOf("North"), nullptr, whole.out())) << pendingErrorCode();
  for (const char* name : {"Oslo", "Bergen"}) {
    int32_t id = 0;
    ASSERT_OK(whole->peekICategories()->createCategory(0, name, &id));
  }
  CRefPtr<CAuthenticationManager> users;
  ASSERT_TRUE(CAuthenticationManager::getAuthenticationManager(connection_, users.out())) << pendingErrorCode();
  // East shows record 0.png and the category Oslo; West shows 1.png and Bergen. They share
  // nothing, so each change of roles is visible in both lists.
  ASSERT_NO_FATAL_FAILURE(makeRole(users, u"East", "0", "Oslo"));
  ASSERT_NO_FATAL_FAILURE(makeRole(users, u"West", "1", "Bergen"));

  struct Seat {
    CRefPtr<CServer> server;
    CRefPtr<CCatalogCollection> north;
  };
  std::map<std::string, Seat> seats;
  for (const auto& [name, role] : {std::pair("ann", "East"), {"bob", "West"}}) {
    Seat& seat = seats[name];
    seat.server = addUser(name, role);
    ASSERT_TRUE(seat.server && seat.server->openCatalogByID(idOf("North"), nullptr, seat.north.out()))
        << pendingErrorCode();
  }
  // Opens the catalog again for each look, so it tells what a newly opened catalog shows. The pair
  // stands for Oslo and Bergen, in this order.
  const auto categoriesOf = [&](const char* name) {
    CRefPtr<CCatalogCollection> opened;
    EXPECT_TRUE(seats[name].server->openCatalogByID(idOf("North"), nullptr, opened.out())) << pendingErrorCode();
    std::set<std::string> seen;
    if (opened) seen = pathsOf(opened->peekICategories());
    if (opened) opened->reset();
    return std::pair(seen.contains("Oslo"), seen.contains("Bergen"));
  };
  CCatalogCollection* const ann = seats["ann"].north;
  // Watches the tree that Ann has had open all along. It only looks at what the client has and
  // waits up to a minute for the server's notice to arrive.
  const auto openTreeComesToShow = [&](const char* category, bool shown) {
    const auto end = std::chrono::steady_clock::now() + 60s;
    const auto isRight = [&] { return pathsOf(ann->peekICategories()).contains(category) == shown; };
    while (!isRight() && std::chrono::steady_clock::now() < end) std::this_thread::sleep_for(10ms);
    return isRight();
  };
  EXPECT_EQ(seenBy(ann), "0.png ");
  EXPECT_EQ(seenBy(seats["bob"].north), "1.png ");
  EXPECT_EQ(categoriesOf("ann"), std::pair(true, false));
  EXPECT_EQ(categoriesOf("bob"), std::pair(false, true));

  ASSERT_NO_FATAL_FAILURE(giveRoles(users, "ann", {u"East", u"West"}));
  EXPECT_TRUE(openTreeComesToShow("Bergen", true)) << "although the client asks for nothing";
  // Two roles add up: she sees what either of them shows. The search needs no waiting, as the
  // server answers it by the present roles.
  EXPECT_EQ(seenBy(ann), "0.png 1.png ");
  EXPECT_EQ(categoriesOf("ann"), std::pair(true, true));
  ASSERT_NO_FATAL_FAILURE(giveRoles(users, "ann", {u"West"}));
  EXPECT_TRUE(openTreeComesToShow("Oslo", false));
  EXPECT_EQ(seenBy(ann), "1.png ");
  EXPECT_EQ(categoriesOf("ann"), std::pair(false, true));
  // Without a role even the open catalog answers no more.
  ASSERT_NO_FATAL_FAILURE(giveRoles(users, "ann", {}));
  EXPECT_EQ(seenBy(ann), "refused");
  ASSERT_TRUE(users->deleteUser("bob")) << pendingErrorCode();
  EXPECT_EQ(seenBy(seats["bob"].north), "refused");
  uerIgnoreError();

  for (auto& [name, seat] : seats) {
    seat.north->reset();
    seat.server->reset();
  }
  users->reset();
  whole->reset();
}

// Gives the server's own interface behind a connection, or null if there is none to be had.
CInterfacePtr<IServerDatabases> serverOf(CServer* connection) {
  CInterfacePtr<IServerDatabases> server;
  connection->getServerDatabases(server.out());
  return server;
}

/// Sends a message to a module of the server in the form in which programs exchange packs.
template <class Send>
HRESULT tell(const CXString& module, IPack* message, const Send& send) {
  void* reply = nullptr;
  // Changes the message itself and not a copy, so a message can be sent only once. The callers
  // build a new one for each call.
  if (FAILED(message->swapByteOrder(true))) return E_FAIL;
  const auto bytes = packs::bytes(message);
  const HRESULT result = send(module, bytes.data(), static_cast<uint32_t>(bytes.size()), &reply);
  // The reply's memory is ours to free, whatever the result was.
  ommDisposePtr(reply);
  return result;
}

/// Nobody would find the file any more, and who wants both gone would think so.
TEST_F(ServedModel, TheRecordsOfWhoMayNotDeleteTheirFilesStay) {
  CRefPtr<CCatalogCollection> whole;
  CInterfacePtr<ICatalogProperties> properties;
  ASSERT_TRUE(connection_->openCatalogByID(idOf("North"), nullptr, whole.out())) << pendingErrorCode();
  ASSERT_OK(whole->peekICatalog()->getPropertiesObject(properties.out()));
  CRefPtr<CAuthenticationManager> users;
  ASSERT_TRUE(CAuthenticationManager::getAuthenticationManager(connection_, users.out())) << pendingErrorCode();
  // The clerks may delete records but lack the right to delete assets. They see only 0.png.
  ASSERT_NO_FATAL_FAILURE(makeRole(users, u"Clerks", "0", "x",
                                   {permission::kDeleteRecords, permission::kModifyRecords, permission::kTransferAssets,
                                    u"$CanAccessAllAssetHandlingSets"}));

  const auto clerk = addUser("clerk", "Clerks");
  // The second round repeats the attempt after the catalog's use of its central location has been
  // changed; the outcome must be the same.
  for (const bool isStrict : {false, true}) {
    if (isStrict) {
      ASSERT_OK(properties->setCentralAssetLocationUsage(3));
      ASSERT_OK(properties->save());
    }
    CRefPtr<CCatalogCollection> north;
    CRefPtr<CPictaraSession> session;
    CInterfacePtr<IUnsortedIDList> list;
    ASSERT_TRUE(clerk->openCatalogByID(idOf("North"), nullptr, north.out()) && clerk->getPictaraSession(session.out()));
    ASSERT_OK(north->peekIAssetTagCollection()->getRecordIDs(0, 1, list.out()));
    const auto ids = id_lists::read(list);
    ASSERT_TRUE(ids && ids->size() == 1);
    CSelectionHelper helper(session, nullptr, north->peekICatalog(), north->peekIAssetTagCollection(),
                            north->peekICategories(), &*ids, nullptr, false);
    EXPECT_TRUE(helper.DeleteSelectedAssetTagsAndAssets());
    // The call as a whole succeeds, and the refusal shows only in this count.
    EXPECT_EQ(helper.countFailedRecords(), 1);
    EXPECT_TRUE(std::filesystem::exists(folder_ / "north/0.png"));
    // Looked at through the administrator's catalog, as the clerk sees only one of the three
    // records anyway.
    EXPECT_EQ(seenBy(whole), "0.png 1.png 2.png ");
    north->reset();
  }
  clerk->reset();
  whole->reset();
}

TEST_F(ServedModel, AssetsStayForWhoMayOnlyDescribeThem) {
  CRefPtr<CAuthenticationManager> users;
  ASSERT_TRUE(CAuthenticationManager::getAuthenticationManager(connection_, users.out())) << pendingErrorCode();
  // The writers may change records and transfer assets, but kModifyRecordAssetReference isn't
  // among their rights, and both attempts below would have to change where a record finds its
  // file.
  ASSERT_NO_FATAL_FAILURE(makeRole(users, u"Writers", "0", "",
                                   {permission::kModifyRecords, permission::kTransferAssets,
                                    permission::kCreateCategories, u"$CanAccessAllAssetHandlingSets"}));
  const auto writer = addUser("writer", "Writers");
  CRefPtr<CCatalogCollection> north;
  CRefPtr<CPictaraSession> session;
  ASSERT_TRUE(writer->openCatalogByID(idOf("North"), nullptr, north.out()) && writer->getPictaraSession(session.out()));
  folder_.write("away/keep", "");
  CAppEnv* env = nullptr;
  CInterfacePtr<IAssetAccess> away;
  ASSERT_TRUE(session->getAppEnv({}, north->peekICatalog(), nullptr, &env));
  ASSERT_OK(env->assetStoreMgr->CreateFileAssetAccess(CXString(folder_ / "away"), away.out()));
  const std::vector<int32_t> first{1};
  // Uses a new helper for each attempt, so failures of one don't add to the next.
  const auto failuresOf = [&](const std::function<bool(CSelectionHelper&)>& work) {
    CSelectionHelper helper(session, env, north->peekICatalog(), north->peekIAssetTagCollection(),
                            north->peekICategories(), &first, away, false);
    work(helper);
    return helper.countFailedRecords();
  };
  EXPECT_EQ(failuresOf([](CSelectionHelper& helper) { return helper.MoveSelectedAssets(false, nullptr); }), 1);
  EXPECT_EQ(failuresOf([](CSelectionHelper& helper) { return helper.UpdateSelectedAssetReferences(); }), 1);
  // The refusal has to come before the file is moved, or the record would point to nothing.
  EXPECT_TRUE(std::filesystem::exists(folder_ / "north/0.png"));
  uerIgnoreError();
  north->reset();
  writer->reset();
  users->reset();
}

TEST_F(ServedModel, AFileStaysForARecordThatItsUserDoesNotSee) {
  CRefPtr<CCatalogCollection> whole;
  CRefPtr<CAuthenticationManager> users;
  ASSERT_TRUE(connection_->openCatalogByID(idOf("North"), nullptr, whole.out())) << pendingErrorCode();
  ASSERT_TRUE(CAuthenticationManager::getAuthenticationManager(connection_, users.out())) << pendingErrorCode();
  // The clerks may delete files, but see only records named "again". The original records of the
  // same files are hidden from them.
  ASSERT_NO_FATAL_FAILURE(makeRole(users, u"Clerks", "again", "x",
                                   {permission::kDeleteRecords, permission::kModifyRecords, permission::kTransferAssets,
                                    permission::kDeleteAssets, u"$CanAccessAllAssetHandlingSets"}));
  CInterfacePtr<IDatabase> database;
  CInterfacePtr<ITable> table;
  ASSERT_OK(whole->peekICatalog()->getDatabase(database.out()));
  ASSERT_OK(database->getTable(table_name::kAssetRecords, table.out()));
  // Adds a second record for the file of an existing one, with the same reference and asset number
  // but the name "again". It goes into the table directly, as cataloging the file would find the
  // record that is there.
  const auto catalogAgain = [&](int32_t id, int32_t* again) {
    CInterfacePtr<IAssetTag> former;
    const auto record = newRecord();
    ASSERT_TRUE(whole->getAssetTagByID(id, former.out()));
    const auto values = former.as<IAssetInformation>();
    const auto reference = readBinaryValue(values, record_field_uid::kAssetRef);
    int32_t number = 0;
    ASSERT_TRUE(reference);
    ASSERT_OK(values->getLong(record_field_uid::kAssetID, &number));
    ASSERT_OK(record->putLong(record_field_id::kAssetID, number));
    ASSERT_OK(record->putString(record_field_id::kRecordName, "again"));
    ASSERT_OK(record->putBytes(record_field_id::kAssetRef, reference->data(), static_cast<int32_t>(reference->size())));
    ASSERT_OK(table->addRecord(record, again));
  };
  int32_t needed = 0;
  int32_t free = 0;
  ASSERT_NO_FATAL_FAILURE(catalogAgain(1, &needed));
  ASSERT_NO_FATAL_FAILURE(catalogAgain(2, &free));
  // As if another computer had cataloged the one, which has its own path to the files of the server, and a copy of the
  // other.
  for (const int32_t id : {1, 2}) {
    CInterfacePtr<IAssetTag> former;
    ASSERT_TRUE(whole->getAssetTagByID(id, former.out()));
    const auto values = former.as<IAssetInformation>();
    // The original gets another asset number and file identifier than its double, so these can no
    // longer show that the two mean one file.
    ASSERT_OK(values->setLong(record_field_uid::kAssetID, id));
    ASSERT_OK(values->setLong(record_field_uid::kUnixFileIdentifier, id));
    // The second original also claims another folder, so it stands for a copy elsewhere and
    // doesn't need this file.
    if (id == 2) {
      ASSERT_OK(values->setString(record_field_uid::kFolderName, "Copies"));
    }
    ASSERT_OK(former->saveRecord());
  }

  const auto clerk = addUser("clerk", "Clerks");
  CRefPtr<CCatalogCollection> north;
  CRefPtr<CPictaraSession> session;
  ASSERT_TRUE(clerk->openCatalogByID(idOf("North"), nullptr, north.out()) && clerk->getPictaraSession(session.out()));
  const std::vector<int32_t> both{needed, free};
  CSelectionHelper helper(session, nullptr, north->peekICatalog(), north->peekIAssetTagCollection(),
                          north->peekICategories(), &both, nullptr, false);
  helper.DeleteSelectedAssetTagsAndAssets();
  // The hidden record still needs 0.png. 1.png may go, as its hidden namesake is in another
  // folder.
  EXPECT_TRUE(std::filesystem::exists(folder_ / "north/0.png"));
  EXPECT_FALSE(std::filesystem::exists(folder_ / "north/1.png"));
  // Both records named "again" are deleted, also the one whose file stayed, and the three
  // originals remain.
  EXPECT_EQ(seenBy(whole), "0.png 1.png 2.png ");
  uerIgnoreError();
  north->reset();
  clerk->reset();
  whole->reset();
  users->reset();
}

TEST_F(ServedModel, ASavedCollectionKeepsWhatARoleHidesFromWhoeverSavesIt) {
  const CXString path = folder_ / "Fair.kfe";
  const auto guide = addUser("guide", "Editors");
  CRefPtr<CMultiCatalogCollection> north;
  ASSERT_TRUE(guide->newMultiCatalogCollection(north.out()) && north->addRemoteDatabase(idOf("North"), nullptr) &&
              north->save(path))
      << pendingErrorCode();
  north->reset();
  guide->reset();
  CRefPtr<CAuthenticationManager> users;
  ASSERT_TRUE(CAuthenticationManager::getAuthenticationManager(connection_, users.out())) << pendingErrorCode();
  // From now on the guide sees one record of the three that the file was saved with.
  ASSERT_NO_FATAL_FAILURE(
      makeRole(users, u"Guides", "0", "",
               {u"$CanAccessAllAssetHandlingSets", u"$CanAccessAllRecordViewSets", u"$CanAccessAllCategoryViewSets"}));
  ASSERT_NO_FATAL_FAILURE(giveRoles(users, "guide", {u"Guides"}));
  users->reset();
  rememberPassword("pw");
  // Has to follow rememberPassword(), which has just written the administrator's name.
  CPrefs().setPrefString("LastUsedUser", "guide");

  const auto countStored = [&] {
    const auto contents = collection_file::parse(streams::readAll(openFileStream(path)).value());
    // The list holds two numbers for each record, so 6 numbers mean 3 records. A file that can't
    // be parsed counts as 0.
    return contents ? packs::get<std::vector<int32_t>>(contents->pack, collection_file::kRecords)->size() / 2 : 0;
  };
  ASSERT_EQ(countStored(), 3u);
  CRefPtr<CMultiCatalogCollection> opened;
  ASSERT_TRUE(CPictara::peekLocalPictaraSession()->openCollection(path, opened.out())) << pendingErrorCode();
  ASSERT_EQ(countOf(opened), 1);
  // As Java programs do, and then as a window does.
  EXPECT_TRUE(opened->save(path)) << pendingErrorCode();
  EXPECT_EQ(countStored(), 3u);
  // Empties what is shown, as if the user had taken the one visible record out of the collection.
  ASSERT_TRUE(opened->findNoRecords());
  {
    std::vector<int32_t> catalogs;
    ASSERT_TRUE(opened->getCatalogIDs(&catalogs));
    CatalogIDList ids;
    ids.append(catalogs.at(0));
    SavedCollection saved(path, opened, ids, [] {});
    EXPECT_TRUE(saved.takeShownRecords() && saved.save(nullptr)) << pendingErrorCode();
  }
  // 3 stored less the 1 that the user saw and removed; the 2 hidden ones stay.
  EXPECT_EQ(countStored(), 2u) << "What the user sees has been taken out";
  opened->reset();
}

TEST_F(ServedModel, CatalogingAFolderAgainAddsNothingThatIsThereUnseen) {
  CRefPtr<CCatalogCollection> whole;
  CRefPtr<CAuthenticationManager> users;
  ASSERT_TRUE(connection_->openCatalogByID(idOf("North"), nullptr, whole.out()) &&
              CAuthenticationManager::getAuthenticationManager(connection_, users.out()))
      << pendingErrorCode();
  ASSERT_NO_FATAL_FAILURE(
      makeRole(users, u"Guides", "0", "",
               {permission::kCreateRecords, permission::kModifyRecords, u"$CanAccessAllAssetHandlingSets"}));
  const auto guide = addUser("guide", "Guides");
  CRefPtr<CCatalogCollection> north;
  CRefPtr<CPictaraSession> session;
  CAppEnv* env = nullptr;
  ASSERT_TRUE(guide->openCatalogByID(idOf("North"), nullptr, north.out()) && guide->getPictaraSession(session.out()) &&
              session->getAppEnv({}, &env))
      << pendingErrorCode();
  EXPECT_EQ(seenBy(north), "0.png ");
  folder_.write("north/new.txt", "new");
  // Removed first, so what is written next is another file under the same path and not the old one
  // with new contents.
  std::filesystem::remove(folder_ / "north/2.png");
  folder_.write("north/2.png", "as on another computer");
  CInterfacePtr<IAssetAccess> folder;
  ASSERT_OK(env->assetStoreMgr->CreateFileAssetAccess(folder_ / "north", folder.out()));
  for (int run = 0; run < 2; ++run) {
    CInterfacePtr<IAssetAccessCollection> assets;
    ASSERT_TRUE(duGetIAssetAccessCollection(folder, assets.out()));
    CCataloger(env, north->peekICatalog(), north->peekICategories())
        .CatalogAssets(nullptr, assets, {}, 0, nullptr, nullptr, CCataloger::kNoCategory, false, nullptr);
    int32_t count = 0;
    // The administrator's collection keeps its earlier records until it searches again.
    ASSERT_OK(whole->peekIAssetTagCollection()->findAll());
    ASSERT_OK(whole->peekIAssetTagCollection()->countRecords(&count));
    // The three of "North", new.txt and the new 2.png. The unseen 1.png gets no second record, and
    // the second run adds nothing, although the guide doesn't see what the first one added.
    EXPECT_EQ(count, 5);
    // Some disks keep no birth times, and don't tell that it is the same file.
    const bool canTell = !platform::lastingIdentityOnDisk(folder_ / "north/1.png").empty();
    // Takes effect in the second run, which meets the hidden record's file under another name.
    if (canTell) std::filesystem::rename(folder_ / "north/1.png", folder_ / "north/renamed.png");
  }
  north->reset();
  guide->reset();
  whole->reset();
  users->reset();
}

TEST_F(ServedModel, WhatARoleHidesKeepsItsOnlyRecordWhenItsFileChanges) {
  CRefPtr<CAuthenticationManager> users;
  ASSERT_TRUE(CAuthenticationManager::getAuthenticationManager(connection_, users.out())) << pendingErrorCode();
  ASSERT_NO_FATAL_FAILURE(
      makeRole(users, u"Guides", "0", "",
               {permission::kCreateRecords, permission::kModifyRecords, u"$CanAccessAllAssetHandlingSets"}));
  createUser("guide", "Guides");
  // Makes a photo whose date of taking is the only thing that tells two calls apart.
  const auto take = [&](const char* day) {
    const auto picture = makePicture("-size 60x40 xc:red", "jpg");
    const std::string photo =
        folder_.write("trip/1.jpg", {reinterpret_cast<const char*>(picture.data()), picture.size()});
    runTool({"exiftool", "-q", "-overwrite_original", std::string("-DateTimeOriginal=2024:05:") + day, photo});
  };
  // Writes a minimal PDF. The first part of its ID stays with a document through its versions, so
  // the same number with other text means a changed document, and another number means another
  // one.
  const auto print = [&](const std::string& number, const std::string& text) {
    std::filesystem::remove(folder_ / "trip/2.pdf");
    folder_.write("trip/2.pdf", "%PDF-1.4\n%" + text + "\ntrailer<</ID[<" + number + "><01>]>>\n%%EOF\n");
  };
  take("01 10:00:00");
  print("0A0B", "Dear");
  const std::string letter = folder_.write("trip/3.txt", "Dear");
  EXPECT_THAT(addAs(kAdministrator, kPassword, folder_ / "trip"),
              testing::ElementsAre("A\t1.jpg", "A\t2.pdf", "A\t3.txt"));

  // Two come as new files, as most programs save them, and one stays the same to its disk, if that can tell.
  runTool({"exiftool", "-q", "-overwrite_original", "-Keywords=Harbour", folder_ / "trip/1.jpg"});
  print("0A0B", "Dear Ann");
  // Written over in place, so the file keeps its identity on disk. Where the disk can't tell that,
  // the file is left as it was, as nothing else would link the new text to the record.
  if (!platform::lastingIdentityOnDisk(letter).empty()) folder_.write("trip/3.txt", "Dear Ann");
  // The names don't begin with 0, so the guide sees none of the three records. The files still
  // count as known and are left alone.
  EXPECT_THAT(addAs("guide", "pw", folder_ / "trip"), testing::ElementsAre("I\t1.jpg", "I\t2.pdf", "I\t3.txt"));
  // Without this the new photo would be written into the old file and keep its identity.
  std::filesystem::remove(folder_ / "trip/1.jpg");
  take("02 11:00:00");
  print("0C0D", "Dear Ben");
  // Photo and PDF are now different ones under old names and get records. The text file hasn't
  // changed since and stays ignored.
  EXPECT_THAT(addAs("guide", "pw", folder_ / "trip"), testing::ElementsAre("A\t1.jpg", "A\t2.pdf", "I\t3.txt"));
  users->reset();
}

TEST_F(ServedModel, WhatARoleHidesInAnArchiveKeepsItsOnlyRecord) {
  CRefPtr<CAuthenticationManager> users;
  ASSERT_TRUE(CAuthenticationManager::getAuthenticationManager(connection_, users.out())) << pendingErrorCode();
  ASSERT_NO_FATAL_FAILURE(
      makeRole(users, u"Guides", "0", "",
               {permission::kCreateRecords, permission::kModifyRecords, permission::kModifyRecordAssetReference,
                permission::kCreateCategories, u"$CanAccessAllAssetHandlingSets"}));
  createUser("guide", "Guides");
  // Writing a file creates the folder "archives"; the file is removed again before cataloging so
  // that it doesn't get a record.
  folder_.write("packed/archives/keep", "");
  for (const char* name : {"0.txt", "1.txt"}) {
    // The second call adds to the archive that the first one made. With -j the entries have no
    // folders in their names.
    runTool({"zip", "-qj", folder_ / "packed/0.zip", folder_.write(std::string("texts/") + name, name)});
  }
  std::filesystem::remove(folder_ / "packed/archives/keep");
  const auto catalogAs = [&](const char* user, const char* password) {
    return addAs(user, password, folder_ / "packed");
  };
  EXPECT_THAT(catalogAs(kAdministrator, kPassword), testing::ElementsAre("A\t0.zip", "A\t0.txt", "A\t1.txt"));
  // The guide sees 0.zip and 0.txt but not 1.txt, which must be recognized all the same, before
  // and after the archive is moved.
  const auto ignored = testing::ElementsAre("I\t0.zip", "I\t0.txt", "I\t1.txt");
  EXPECT_THAT(catalogAs("guide", "pw"), ignored);
  std::filesystem::rename(folder_ / "packed/0.zip", folder_ / "packed/archives/0.zip");
  EXPECT_THAT(catalogAs("guide", "pw"), ignored);
  EXPECT_THAT(catalogAs(kAdministrator, kPassword), ignored);
  users->reset();
}

TEST_F(ServedModel, WhatARoleHidesInTheCentralFolderKeepsItsOnlyRecord) {
  CRefPtr<CAuthenticationManager> users;
  CRefPtr<CCatalogCollection> north;
  CRefPtr<CPictaraSession> session;
  CAppEnv* env = nullptr;
  ASSERT_TRUE(CAuthenticationManager::getAuthenticationManager(connection_, users.out()) &&
              connection_->openCatalogByID(idOf("North"), nullptr, north.out()) &&
              connection_->getPictaraSession(session.out()) && session->getAppEnv({}, &env))
      << pendingErrorCode();
  ASSERT_NO_FATAL_FAILURE(
      makeRole(users, u"Guides", "0", "", {permission::kCreateRecords, u"$CanAccessAllAssetHandlingSets"}));
  createUser("guide", "Guides");
  // From now on, files cataloged into "North" are copied to this folder, so a record's file is no
  // longer the one on the card.
  ASSERT_NO_FATAL_FAILURE(setCentralFolder(env, north->peekICatalog(), folder_ / "central"));
  for (const char* name : {"0.txt", "1.txt"}) folder_.write(std::string("card/") + name, name);
  EXPECT_THAT(addAs(kAdministrator, kPassword, folder_ / "card"), testing::ElementsAre("A\t0.txt", "A\t1.txt"));
  const auto ignored = testing::ElementsAre("I\t0.txt", "I\t1.txt");
  EXPECT_THAT(addAs("guide", "pw", folder_ / "card"), ignored);

  // The copy in the central folder changes and no longer equals the file on the card. Cataloging
  // the folder brings the record up to date.
  folder_.write("central/1.txt", "with a caption");
  addAs(kAdministrator, kPassword, folder_ / "central");
  // The card's 1.txt must still be known as the source of that copy, although the contents now
  // differ and the guide doesn't see the record.
  EXPECT_THAT(addAs("guide", "pw", folder_ / "card"), ignored);
  folder_.write("card/1.txt", "the next one");
  // The card now has another file called 1.txt. The name is taken in the central folder, so the
  // new copy gets a number.
  EXPECT_THAT(addAs("guide", "pw", folder_ / "card"), testing::ElementsAre("I\t0.txt", "A\t1 (1).txt"));
  north->reset();
  users->reset();
}

TEST_F(ServedModel, GivesUsersTheAssetsOfRecordsButNoneOfTheServersFiles) {
  const auto ed = addUser("ed", "Editors");
  const auto eve = addUser("eve", "Viewers");
  const auto network = startConnectionManager(false);
  AssetManagers client(network, newUser("ed", "pw"));
  client.stores.as<IAssetStoreMgr4>()->AddRemoteServer(address_, address_);
  CInterfacePtr<IAssetAccess> asset;
  CInterfacePtr<IDataStream> stream;
  // Asks the server for a file by its path, as a client does with the reference from a record. On
  // success the file is in asset.
  const auto open = [&](const std::string& path) {
    const auto reference = newPack(Pack::fromBytes(client.referenceTo(path)).bytes());
    return client.stores.as<IRemoteModule5>()->GetRemoteAssetAccess(reference, asset.out());
  };

  CRefPtr<CCatalogCollection> north;
  CInterfacePtr<IDatabase> database;
  CInterfacePtr<ITable> records;
  ASSERT_TRUE(ed->openCatalogByID(idOf("North"), nullptr, north.out())) << pendingErrorCode();
  ASSERT_OK(north->peekICatalog()->getDatabase(database.out()));
  ASSERT_OK(database->getTable(table_name::kAssetRecords, records.out()));
  // Adds a record that names any path, directly to the table. An editor can do that, so a record
  // alone must not open the server's own files.
  const auto addRecordOf = [&](const std::string& path) {
    const auto reference = client.referenceTo(path);
    const auto record = newRecord();
    int32_t id = 0;
    // The name is stored composed, while the path may hold a letter and its accent as two
    // characters, as in the picture below.
    EXPECT_OK(
        record->putString(record_field_id::kAssetName, gui::composedText(CXString(path.substr(path.rfind('/') + 1)))));
    EXPECT_OK(record->putBytes(record_field_id::kAssetRef, reference.data(), static_cast<int32_t>(reference.size())));
    EXPECT_OK(records->addRecord(record, &id));
  };

  // "North" has a record of this file, so it can be read, but writing to it is refused.
  EXPECT_OK(open(folder_ / "north/1.png"));
  EXPECT_OK(asset->OpenDataStream(StreamMode::kRead, stream.out()));
  EXPECT_FAILS(asset->OpenDataStream(StreamMode::kWrite, stream.out()), AccessError::kNotAllowed);
  copies("server/catalogs/pictures", 1);
  // The name is an o followed by a combining diaeresis, and its record has the single letter. The
  // two forms must be taken for the same name.
  const std::string picture = serverFolder_ + "/catalogs/pictures/o\u0308.png";
  std::filesystem::rename(serverFolder_ + "/catalogs/pictures/0.png", picture);
  addRecordOf(picture);
  EXPECT_OK(open(picture));
  EXPECT_OK(asset->OpenDataStream(StreamMode::kWrite, stream.out())) << "on a volume of the server";
  // These files get records just like the picture, and are refused nevertheless.
  for (const char* file : {"/preferences", "/conf/server.xml", "/conf/server.key", "/catalogs/Users.kcf"}) {
    addRecordOf(serverFolder_ + file);
    EXPECT_FAILS(open(serverFolder_ + file), AccessError::kNotAllowed);
  }

  const auto conversion = packs::record("Mess"_fcc, "Conv"_fcc, "ARef"_fcc, client.referenceTo(folder_ / "south/4.png"),
                                        "Parm"_fcc, CXString(std::u16string(300, u' ') + u"Format=JPEG"));
  // Eve, a viewer, asks a module of the server to convert a file, which would be another way to
  // its contents.
  EXPECT_FAILS(tell(CLSID_PixelConverter.toString(), conversion,
                    [&](const auto&... arguments) {
                      return serverOf(eve).as<IServerDatabases5>()->sendPlugInMessage(arguments...);
                    }),
               AccessError::kNotAllowed);
  // Stream and asset use the network connection, so they go before it is shut down.
  stream.release();
  asset.release();
  north->reset();
  ed->reset();
  eve->reset();
  network->shutdown(0);
}

TEST_F(ServedModel, HiddenRecordsKeepTheirPermissionsAndTriggers) {
  CRefPtr<CAuthenticationManager> users;
  ASSERT_TRUE(CAuthenticationManager::getAuthenticationManager(connection_, users.out())) << pendingErrorCode();
  // The role allows both kinds of changes, but shows only 0.png, which is record 1. What is
  // refused for record 2 is therefore refused because it is hidden.
  ASSERT_NO_FATAL_FAILURE(
      makeRole(users, u"East", "0", "Oslo", {permission::kModifyRecordPermissions, permission::kManageRecordTriggers}));
  const auto ann = addUser("ann", "East");
  CRefPtr<CCatalogCollection> north;
  CInterfacePtr<IDatabase> database;
  ASSERT_TRUE(ann->openCatalogByID(idOf("North"), nullptr, north.out())) << pendingErrorCode();
  ASSERT_OK(north->peekICatalog()->getDatabase(database.out()));

  const auto setPermissions = [&](int32_t record) {
    const auto entries = newListPack();
    entries->listAppendPack(packs::record("ctID"_fcc, idOf("North"), "ID  "_fcc, record));
    const auto data = packs::record("Srce"_fcc, 1, "Data"_fcc, entries.get());
    const auto message = packs::record("Mess"_fcc, "SetP"_fcc, "Data"_fcc, data.get());
    // Goes through the server, while the triggers below go through the open database. Each way
    // needs its own check of what the user sees.
    return tell(u"{EFA034AE-126F-401F-A007-6D8D110DFC55}", message, [&](const auto&... arguments) {
      return serverOf(ann).as<IServerDatabases5>()->sendPlugInMessage(arguments...);
    });
  };
  const auto installTrigger = [&](int32_t record) {
    const auto message =
        packs::record("Mess"_fcc, "Inst"_fcc, "Srce"_fcc, 3, "ID  "_fcc, record, "Trig"_fcc, newRecordPack().get());
    return tell(u"{EFA034AD-126F-401F-A007-6D8D110DFC55}", message, [&](const auto&... arguments) {
      return database.as<IEnterpriseDatabase2>()->sendServerModuleData(arguments...);
    });
  };
  EXPECT_OK(setPermissions(1));
  EXPECT_FAILS(setPermissions(2), AccessError::kNotAllowed);
  EXPECT_OK(installTrigger(1));
  EXPECT_FAILS(installTrigger(2), AccessError::kNotAllowed);
  north->reset();
  ann->reset();
  users->reset();
}

TEST_F(ServedModel, AConnectedUserIsOfferedWhatTheRolesAllowNow) {
  // Adds the user by running the server's program a second time while the server is at work. It
  // reads the administrator's password and then the new user's, one on each line.
  Program adding({CATALOG_SERVER, "--folder", serverFolder_, "--port", port(), "--user", "ann", "Viewers"},
                 std::string(kPassword) + "\npw\n");
  ASSERT_EQ(adding.waitForEnd(), 0) << testing::PrintToString(adding.lines());
  CRefPtr<CAuthenticationManager> users;
  CRefPtr<CServer> server;
  CRefPtr<CCatalogCollection> north;
  CRefPtr<CPictaraSession> session;
  ASSERT_TRUE(CAuthenticationManager::getAuthenticationManager(connection_, users.out()) &&
              CServer::connectToServer(address_, "ann", "pw", nullptr, server.out()) &&
              server->getPictaraSession(session.out()) && server->openCatalogByID(idOf("North"), nullptr, north.out()))
      << pendingErrorCode();
  const CInterfacePtr<ICatalog> catalog(north->peekICatalog());
  // Pairs two things that a client looks at before it offers a command: the user's permission and
  // the catalog's write access. They have to change together.
  const auto isOffered = [&] {
    int32_t rights = 0;
    EXPECT_OK(catalog->getAccessRights(&rights));
    const bool permitted = session->peekUserContext()->hasPermission(permission::kCreateCategories, catalog.get());
    return std::pair(permitted, (rights & catalog_rights::kWrite) != 0);
  };
  // Waits up to a minute until both say the same as wanted, as the client learns of new roles a
  // little later than the server.
  const auto comesToBe = [&](bool offered) {
    const auto end = std::chrono::steady_clock::now() + 60s;
    const std::pair wanted(offered, offered);
    while (isOffered() != wanted && std::chrono::steady_clock::now() < end) std::this_thread::sleep_for(10ms);
    return isOffered() == wanted;
  };
  int32_t id = 0;
  EXPECT_EQ(isOffered(), std::pair(false, false));
  ASSERT_NO_FATAL_FAILURE(giveRoles(users, "ann", {u"Editors"}));
  EXPECT_TRUE(comesToBe(true));
  EXPECT_OK(north->peekICategories()->createCategory(0, "Oslo", &id));
  ASSERT_NO_FATAL_FAILURE(giveRoles(users, "ann", {u"Viewers"}));
  // Tried without waiting: the server must refuse at once, even while the client may still offer
  // the command.
  EXPECT_FAILS(north->peekICategories()->createCategory(0, "Bergen", &id), CatalogError::kPermissionDenied);
  EXPECT_TRUE(comesToBe(false));
  ASSERT_NO_FATAL_FAILURE(giveRoles(users, "ann", {u"Managers"}));
  EXPECT_TRUE(comesToBe(true));
  // The managers' role also allows work on the whole catalog, through the connection that was made
  // when the user was only a viewer.
  EXPECT_TRUE(catalogIn(north)->backup(u"North.kbk")) << pendingErrorCode();
  EXPECT_TRUE(catalogIn(north)->compress()) << pendingErrorCode();

  north->reset();
  session->reset();
  server->reset();
  users->reset();
}

}  // namespace
