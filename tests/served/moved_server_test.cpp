// A server as its guide (docs/server.md) has an administrator run it, who keeps every word of it. Whatever he does,
// each user has the catalogs of the user's roles, each once, with all that was entered, and what was saved earlier
// opens.
#include <gmock/gmock.h>

#include <cstring>
#include <filesystem>
#include <map>
#include <numeric>
#include <thread>

#include "base/product/product_codes.h"
#include "base/values/pack_access.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/database/database.h"
#include "interfaces/database/db_persistence_mgr.h"
#include "interfaces/database/super_collection.h"
#include "interfaces/users/permission_names.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/files/saved_collection.h"
#include "model/server/server.h"
#include "model/session/pictara_session.h"
#include "services/sets/collection_sets.h"
#include "services/users/authentication_manager.h"
#include "services/users/cached_properties.h"
#include "tests/served/server_fixture.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"
#include "tests/support/test_runtime.h"
#include "tests/support/unreadable_file.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::UnorderedElementsAre;

// Runs a catalog server as a separate program on a folder of the test and talks to it as its users
// would. The constructor fills the folder before the first start: Trip gets three pictures and
// Press one. The tests then stop the server with halt(), change files or the list of catalogs,
// start it with serve() and compare what the users see. Paths, commands and starts go by home_, so
// a test that moves the server has to change that before its next start. Connections are made per
// question as a rule, and whoever makes one resets it.
class MovedServer : public ServerFixture, public StartedModel {
 protected:
  // Trip is added by its bare name and Press by its whole path, so both ways of naming a file in
  // the server's folder are in use from the start.
  MovedServer() {
    ProductInfo product = testProductInfo();
    product.productCode = kClientProductCode;
    updSetInfo(product);
    copies("one", 1);
    copies("three", 3);
    configure("WaitOnShutdown", "2");
    addCatalog("Trip.kcf", "three");
    addCatalog(home_ + "/catalogs/Press.kcf", "one");
  }
  ~MovedServer() override {
    // Some tests end with the server halted, and an assertion may end others while it still runs.
    if (server_) halt();
  }

  /// What the command has printed.
  std::string command(Words words, const std::string& input = {}, int status = 0) const {
    // The port goes in before the program and its folder do, so {"--user", "ann"} becomes the
    // program, --folder, --port and then --user ann. The words must not be empty, as the first one
    // decides about the port.
    if (words.front() != "--add") words.insert(words.begin(), {"--port", port()});
    words.insert(words.begin(), {CATALOG_SERVER, "--folder", home_});
    Program program(words, input);
    std::string output;
    for (const std::string& line : program.lines()) output += line + '\n';
    // The output has been read to its end by now. A wrong status fails the test but still returns
    // the text, so that callers can compare it as well.
    EXPECT_EQ(program.waitForEnd(), status) << testing::PrintToString(words) << output;
    configurePortOf(address_);
    return output;
  }
  // The words are the user's name and then the roles. The program reads two lines: the
  // administrator's password and the one that the user gets. It has to end without printing
  // anything.
  void saveUser(Words words, const std::string& password = "pw") const {
    words.insert(words.begin(), "--user");
    EXPECT_EQ(command(words, std::string(kPassword) + '\n' + password + '\n'), "");
  }
  // The file is made first, under the stem of the path in the catalogs folder, and is listed
  // afterwards. A whole path must therefore lead to that folder too.
  void addCatalog(const std::string& path, const std::string& pictures) const {
    run({"add", file(std::filesystem::path(path).stem()), folder_ / pictures});
    EXPECT_EQ(command({"--add", path}), "");
  }
  std::string file(const std::string& name) const { return home_ + "/catalogs/" + name + ".kcf"; }

  // Waiting for this first line keeps clients from connecting too early. The assertion leaves just
  // this method, which is why the tests wrap the call in ASSERT_NO_FATAL_FAILURE.
  void serve() {
    server_.emplace(Words{CATALOG_SERVER, "--folder", home_, "--port", port()});
    ASSERT_EQ(server_->nextLine(), "Listening on port " + port());
    configurePortOf(address_);
  }
  // An empty server_ tells the destructor that there is nothing left to stop.
  void halt() {
    stop();
    server_.reset();
  }

  // Null when the server refuses, with the error still pending: the caller either prints it or
  // drops it with uerIgnoreError().
  CRefPtr<CServer> logOn(const CXString& user, const CXString& password) const {
    CRefPtr<CServer> server;
    CServer::connectToServer(address_, user, password, nullptr, server.out());
    return server;
  }
  // Keyed by ID, so two catalogs of the same name both stay visible. The administrator's list also
  // has the users' catalog: with Trip and Press that makes three.
  static std::map<int32_t, std::string> catalogsOf(CServer* server) {
    int32_t count = 0;
    std::map<int32_t, std::string> names;
    EXPECT_TRUE(server->countDatabases(&count)) << pendingErrorCode();
    for (int32_t index = 0, id = 0; index < count; ++index) {
      CXString name;
      EXPECT_TRUE(server->getIndDatabaseInfo(index, &id, nullptr, &name, nullptr, nullptr));
      names[id] = name.toUtf8();
    }
    return names;
  }
  // Of several catalogs with that name it takes the one with the lowest ID, as the map is in the
  // order of IDs.
  static int32_t idOf(CServer* server, const std::string& name) {
    for (const auto& [id, found] : catalogsOf(server)) {
      if (found == name) return id;
    }
    ADD_FAILURE() << name << " is not served";
    return -1;
  }
  // A name that is served twice comes twice, so the matchers notice duplicates. The user's
  // password must still be "pw".
  std::vector<std::string> seenBy(const CXString& user) const {
    const auto server = logOn(user, u"pw");
    EXPECT_TRUE(server) << pendingErrorCode();
    std::vector<std::string> names;
    if (!server) return names;
    for (const auto& [id, name] : catalogsOf(server)) names.push_back(name);
    server->reset();
    return names;
  }
  size_t recordsIn(const std::string& name) const { return run({"list", served(name)}).size(); }

  /// As saved collections, "Open Recent" and the last session keep a served catalog.
  CInterfacePtr<IPack> savedReference(const CXString& user, const std::string& name) const {
    // The reference is made from the open database together with the user who is logged on. Both
    // are closed before it is returned, so it has to find its way to the server by itself later.
    const auto server = logOn(user, u"pw");
    CInterfacePtr<IDatabase> database;
    CInterfacePtr<IUserInfo> info;
    CInterfacePtr<IPack> reference;
    EXPECT_TRUE(server && server->getDatabaseByID(idOf(server, name), database.out()) && database &&
                server->getUserInfo(info.out()) &&
                SUCCEEDED(references()->getPersistPack(database, info, reference.out())))
        << pendingErrorCode();
    database->closeCatalog();
    server->reset();
    return reference;
  }
  /// The file that it opens now; empty when it opens none.
  static std::string opened(const CInterfacePtr<IPack>& reference) {
    CInterfacePtr<IDatabase> database;
    CRefPtr<CServer> server;
    CXString path;
    if (SUCCEEDED(references()->openDatabase(reference, database.out(), server.out(), false))) {
      EXPECT_OK(database->getFilePath(&path));
      database->closeCatalog();
    }
    // The connection is closed even when the catalog could not be opened. The error is dropped,
    // since some tests expect an empty path and go on.
    if (server) server->reset();
    uerIgnoreError();
    return path.toUtf8();
  }
  static CInterfacePtr<IDBPersistenceMgr3> references() {
    return CPictara::g_pIDBPersistenceMgr.as<IDBPersistenceMgr3>();
  }

  /// Its users open that catalog and no other.
  void makeRole(const CXString& name, const CXString& catalog) const {
    // createRole() hands out the pack of the new role, which gets its catalogs and permissions
    // here and takes effect with saveRole(). The catalog is given by its name at this time; the
    // tests rename it later and expect the role to follow.
    const auto server = logOn(kAdministrator, kPassword);
    CRefPtr<CAuthenticationManager> users;
    CInterfacePtr<IPack> role;
    CInterfacePtr<IPack> permissions;
    const auto catalogs = newListPack();
    const CCachedProperties::IDs all = {1, 2};
    ASSERT_TRUE(server && CAuthenticationManager::getAuthenticationManager(server, users.out()) &&
                users->createRole(name, role.out()) &&
                CCachedProperties::buildProperties({{permission::kOpenCatalog, 1}, {permission::kViewRecords, 2}}, &all,
                                                   nullptr, permissions.out()))
        << pendingErrorCode();
    // The size is in bytes: "Press" has 5 characters and takes 10.
    catalogs->listAppendData(pack_type::kUnicode, catalog.data(), catalog.length() * sizeof(char16_t));
    ASSERT_TRUE(packs::put(role, "Cata"_fcc, catalogs) && packs::put(role, "Perm"_fcc, permissions.get()) &&
                users->saveRole(name, role))
        << pendingErrorCode();
    users->reset();
    server->reset();
  }

  /// With an empty collection of the server.
  template <class Work>
  void withRecords(const Work& work) const {
    // Both objects are reset after the work, so it must not keep the pointers that it gets.
    const auto server = logOn(kAdministrator, kPassword);
    CRefPtr<CMultiCatalogCollection> records;
    ASSERT_TRUE(server && server->newMultiCatalogCollection(records.out())) << pendingErrorCode();
    work(server.get(), records.get());
    records->reset();
    server->reset();
  }

  /// Opened by the administrator.
  template <class Work>
  void withCatalog(const std::string& name, const Work& work) const {
    const auto server = logOn(kAdministrator, kPassword);
    CRefPtr<CCatalogCollection> collection;
    ASSERT_TRUE(server && server->openCatalogByID(idOf(server, name), nullptr, collection.out())) << pendingErrorCode();
    // The temporary pointer lives until the work has returned, and no longer.
    work(catalogIn(collection).get());
    collection->reset();
    server->reset();
  }

  /// Of the server that is at work.
  std::string home_ = serverFolder_;
};

// Leads one server through a renaming, two backups, a move to another disk and changes of its
// list. In between, ann as an editor must see both catalogs and bob as a reporter just the one of
// his role.
TEST_F(MovedServer, StaysOneServer) {
  // Press was added by its whole path. Had that been listed as it was given, a moved server would
  // look for it in its former folder.
  EXPECT_THAT(readTestFile(home_ + "/conf/databases.xml"), testing::Not(HasSubstr(home_)));
  ASSERT_NO_FATAL_FAILURE(serve());
  ASSERT_NO_FATAL_FAILURE(makeRole(u"Reporters", u"Press"));
  saveUser({"ann", "Editors"});
  saveUser({"bob", "Reporters"});
  const auto expectAll = [&](const std::string& press, size_t tripRecords, size_t pressRecords) {
    EXPECT_THAT(seenBy(u"ann"), UnorderedElementsAre("Trip", press));
    EXPECT_THAT(seenBy(u"bob"), ElementsAre(press));
    EXPECT_EQ(recordsIn("Trip"), tripRecords);
    EXPECT_EQ(recordsIn(press), pressRecords);
  };
  expectAll("Press", 3, 1);
  // Both are saved before anything changes and are opened again after the server has moved.
  const auto trip = savedReference(u"ann", "Trip");
  const auto press = savedReference(u"bob", "Press");
  // The set holds the three records that Trip has now. Trip gets a fourth one later, which tells
  // the saved set from a new search.
  withRecords([](CServer* server, CMultiCatalogCollection* records) {
    CListOf<int32_t> ids;
    CRefPtr<CPictaraSession> session;
    CInterfacePtr<CCollectionSets> sets;
    ids.append(idOf(server, "Trip"));
    EXPECT_TRUE(records->addRemoteDatabases(ids) && records->findAll() && records->getPictaraSession(session.out()) &&
                CCollectionSets::createCollectionSets(session, false, sets.out()) &&
                sets->newSetFromMultiCatalogCollection(records, {.name = u"Best", .shared = true}))
        << pendingErrorCode();
  });

  // A backup that is looked at beside its original is nobody's but the administrator's.
  withCatalog("Press", [&](CCatalog* catalog) { EXPECT_TRUE(catalog->backup(u"Old.kcf")) << pendingErrorCode(); });
  // These come after the backup: Press now has 1 + 3 = 4 records and Old.kcf still 1, so the
  // counts show which file is open.
  run({"add", served("Press"), folder_ / "three"});
  halt();
  // The backup carries the name of its original, and the program says so, where an ordinary
  // addition prints nothing.
  EXPECT_THAT(command({"--add", "Old.kcf"}), HasSubstr("\"Press\""));
  ASSERT_NO_FATAL_FAILURE(serve());
  EXPECT_THAT(seenBy(u"ann"), UnorderedElementsAre("Trip", "Press"));
  EXPECT_EQ(opened(press), file("Press"));
  const auto administrator = logOn(kAdministrator, kPassword);
  ASSERT_TRUE(administrator) << pendingErrorCode();
  for (const auto& [id, name] : catalogsOf(administrator)) {
    CInterfacePtr<IDatabase> database;
    CXString path;
    bool shared = false;
    // The administrator has two catalogs called Press here. The shared one must be the original,
    // and it alone is renamed.
    if (name != "Press" || !administrator->getSharing(id, &shared) || !shared) continue;
    ASSERT_TRUE(administrator->getDatabaseByID(id, database.out())) << pendingErrorCode();
    EXPECT_OK(database->getFilePath(&path));
    EXPECT_EQ(path, file("Press"));
    // This changes the name inside the catalog and not the file's, so News is in Press.kcf from
    // here on.
    EXPECT_OK(database->setCatalogName(u"News"));
    database->closeCatalog();
  }
  administrator->reset();
  expectAll("News", 3, 4);

  // A backup takes its catalog's place.
  withCatalog("News", [&](CCatalog* catalog) { EXPECT_TRUE(catalog->backup(u"New.kcf")) << pendingErrorCode(); });
  // The original goes on to 5 records after the backup was made with 4. Finding 4 after the
  // exchange proves that the backup is open.
  run({"add", served("News"), folder_ / "one"});
  halt();
  // The journal belongs to the content that is being replaced and must not be left beside the
  // backup. Removing a file that doesn't exist is no error here.
  std::filesystem::remove(file("Press") + "-journal");
  std::filesystem::rename(file("New"), file("Press"));
  ASSERT_NO_FATAL_FAILURE(serve());
  expectAll("News", 3, 4);
  halt();

  // Another disk. Earlier versions listed whole paths.
  const std::string former = home_;
  std::string list = readTestFile(home_ + "/conf/databases.xml");
  const std::string renewed = " relative=\"true\"";
  const size_t at = list.find("Trip.kcf");
  ASSERT_NE(at, std::string::npos) << list;
  ASSERT_NE(list.find(renewed), std::string::npos) << list;
  // The insertion is done before find() runs, as the object of a call is evaluated before its
  // arguments, so the position fits the longer text. Trip then has a whole path into the former
  // folder, and the first mark of a relative path is gone.
  list.insert(at, home_ + "/catalogs/").erase(list.find(renewed), renewed.size());
  writeTestFile(home_ + "/conf/databases.xml", list);
  // From here on the helpers work in the copy, while the former folder still exists. A server that
  // followed the old path would find a file there and go unnoticed without the checks below.
  home_ = folder_ / "disk/server";
  // The copying makes the last folder of the path but not its parent.
  std::filesystem::create_directory(folder_ / "disk");
  std::filesystem::copy(former, home_, std::filesystem::copy_options::recursive);
  {
    // A start that can't see whose paths they are leaves the question to the next one.
    const UnreadableFile unreadable(former + "/conf/databases.xml");
    ASSERT_NO_FATAL_FAILURE(serve());
    halt();
  }
  ASSERT_NO_FATAL_FAILURE(serve());
  // Trip gets its fourth record through the moved server. After the former folder has been deleted
  // there must still be 4, which shows that the record went into the new file.
  run({"add", served("Trip"), folder_ / "one"});
  EXPECT_EQ(opened(trip), file("Trip"));
  EXPECT_EQ(opened(press), file("Press"));
  halt();
  std::filesystem::remove_all(former);
  ASSERT_NO_FATAL_FAILURE(serve());
  expectAll("News", 4, 4);
  withRecords([](CServer*, CMultiCatalogCollection* records) {
    int32_t count = 0;
    // Trip has 4 records by now, but the set was saved with 3.
    EXPECT_TRUE(records->fillFromCollectionSet(u"Best", nullptr, tFillFromSetMode::kRecords, true) &&
                records->countRecords(&count));
    EXPECT_EQ(count, 3) << "in a collection that a program has saved on the server";
  });

  // The users' catalog is one like any other to whoever restores it.
  halt();
  // It is listed already. Adding it again must neither print a warning nor cost the users their
  // roles.
  EXPECT_EQ(command({"--add", "Users.kcf"}), "");
  ASSERT_NO_FATAL_FAILURE(serve());
  expectAll("News", 4, 4);
  halt();
  list = readTestFile(home_ + "/conf/databases.xml");
  const size_t mark = list.find("usersdb");
  ASSERT_NE(mark, std::string::npos) << list;
  // Now the list calls the users' catalog a shared one. The users must still be able to log on,
  // and must not see it among their catalogs.
  writeTestFile(home_ + "/conf/databases.xml", list.replace(mark, std::strlen("usersdb"), "shared"));
  ASSERT_NO_FATAL_FAILURE(serve());
  expectAll("News", 4, 4);
}

// A program enters the same number in two records, one after the other, while backups are made. In
// a copy of one moment the numbers are equal, or the first is one ahead; a copy of mixed moments
// would break that.
TEST_F(MovedServer, ABackupThatIsMadeDuringWorkIsOfOneMoment) {
  ASSERT_NO_FATAL_FAILURE(serve());
  saveUser({"ann", "Editors"});
  std::string work;
  for (int text = 1; text <= 400; ++text) {
    for (const char* record : {"0.png", "1.png"}) {
      work += "enter\t" + served("Trip") + '\t' + record + "\tCaption\t" + std::to_string(text) + '\n';
    }
  }
  // The sum is the number of changes that the catalog contains: captions 7 and 7 make 14, and 8
  // and 7 make 15. The records are read by two runs of the driver, so nobody may be writing
  // meanwhile.
  const auto textsIn = [&](const std::string& catalog) {
    const auto textOf = [&](const std::string& record) {
      constexpr std::string_view kCaption = "Caption\t";
      for (const std::string& line : run({"fields", catalog, record})) {
        if (line.starts_with(kCaption)) return std::stoi(line.substr(kCaption.size()));
      }
      // No caption has been entered yet, which counts as no change.
      return 0;
    };
    const std::pair texts(textOf("0.png"), textOf("1.png"));
    EXPECT_TRUE(texts.first == texts.second || texts.first == texts.second + 1) << testing::PrintToString(texts);
    return texts.first + texts.second;
  };

  Program writer({CATALOG_DRIVER, "-"}, work);
  // The listener's thread counts while this one reads.
  std::atomic<int> answers = 0;
  std::jthread listener([&] {
    while (writer.nextLine() == "done") ++answers;
  });
  int before = 0;
  int after = 0;
  withCatalog("Trip", [&](CCatalog* catalog) {
    // Repeats until changes were answered both before a backup and during it, as another one would
    // prove nothing. Each attempt writes New.kcf again, and the last one is what gets restored.
    for (int attempt = 0; attempt < 1000 && (before == 0 || after == before); ++attempt) {
      before = answers;
      EXPECT_TRUE(catalog->backup(u"New.kcf")) << pendingErrorCode();
      after = answers;
    }
  });
  // With the writer gone its output ends, and so does the listener. Joining it first makes the
  // count below final.
  writer.signal(SIGKILL);
  listener.join();
  const int all = answers;
  // At least as many, since a change may have been stored whose answer was not counted any more.
  EXPECT_GE(textsIn(served("Trip")), all);
  halt();

  std::filesystem::remove(file("Trip") + "-journal");
  std::filesystem::rename(file("New"), file("Trip"));
  ASSERT_NO_FATAL_FAILURE(serve());
  EXPECT_THAT(seenBy(u"ann"), UnorderedElementsAre("Trip", "Press"));
  const int restored = textsIn(served("Trip"));
  // What was answered before the backup began must be in it. With 40 answers before and 43 after,
  // 40 to 44 changes are right: the one more may be stored and not yet answered.
  EXPECT_GE(restored, before);
  EXPECT_LE(restored, after + 1);
  EXPECT_EQ(recordsIn("Trip"), 3);
}

TEST_F(MovedServer, ABackupFromBeforeARenamingAndAMovedFileAreForTheSameUsers) {
  ASSERT_NO_FATAL_FAILURE(serve());
  ASSERT_NO_FATAL_FAILURE(makeRole(u"Reporters", u"Press"));
  saveUser({"bob", "Reporters"});
  const auto saved = savedReference(u"bob", "Press");
  // Made before the renaming, so this file still says Press while the original becomes News.
  withCatalog("Press", [&](CCatalog* catalog) { EXPECT_TRUE(catalog->backup(u"Old.kcf")) << pendingErrorCode(); });
  withCatalog("Press", [&](CCatalog* catalog) {
    CInterfacePtr<IDatabase> database;
    EXPECT_OK(catalog->peekICatalog()->getDatabase(database.out()));
    EXPECT_OK(database->setCatalogName(u"News"));
  });
  EXPECT_THAT(seenBy(u"bob"), ElementsAre("News"));
  halt();
  // Takes the place of the existing file, and with it the old name returns. Bob's role and his
  // saved reference must fit again.
  std::filesystem::rename(file("Old"), file("Press"));
  ASSERT_NO_FATAL_FAILURE(serve());
  EXPECT_THAT(seenBy(u"bob"), ElementsAre("Press"));
  EXPECT_EQ(opened(saved), file("Press"));

  // So is one that has got another place.
  halt();
  std::filesystem::rename(file("Press"), folder_ / "Large.kcf");
  EXPECT_EQ(command({"--add", folder_ / "Large.kcf"}), "");
  ASSERT_NO_FATAL_FAILURE(serve());
  EXPECT_THAT(seenBy(u"bob"), ElementsAre("Press"));
  EXPECT_EQ(opened(saved), folder_ / "Large.kcf");
  const auto administrator = logOn(kAdministrator, kPassword);
  ASSERT_TRUE(administrator) << pendingErrorCode();
  // Trip, Press and the users' catalog: the new place has replaced the old entry and not joined
  // it.
  EXPECT_EQ(catalogsOf(administrator).size(), 3u);
  administrator->reset();

  // And so are all when their users have moved with them, whichever is added first, and once the old files have gone.
  halt();
  const std::filesystem::path disk = folder_ / "disk";
  // Copies the files of that folder without any subfolders. Press is not among them, as it is in
  // Large.kcf by now.
  std::filesystem::copy(home_ + "/catalogs", disk);
  // While the original is still there, its copy counts as a backup and is not shared.
  EXPECT_THAT(command({"--add", disk / "Trip.kcf"}), HasSubstr("not shared"));
  std::filesystem::remove_all(home_ + "/catalogs");
  // Trip comes first, before the catalog that knows its users. Neither addition may complain now
  // that the originals are gone.
  for (const char* name : {"Trip.kcf", "Users.kcf"}) EXPECT_EQ(command({"--add", disk / name}), "");
  ASSERT_NO_FATAL_FAILURE(serve());
  EXPECT_THAT(seenBy(u"bob"), ElementsAre("Press"));
  EXPECT_EQ(recordsIn("Trip"), 3);
  // is_empty() throws for a missing path, so the folder must exist again, and the server must not
  // have put new catalogs into it.
  EXPECT_TRUE(std::filesystem::is_empty(home_ + "/catalogs"));
}

// Whoever forgets to stop the server would else have people work in the file that he has moved away, until the next
// start.
TEST_F(MovedServer, GoesOnWithBackupsThatTakeThePlacesOfOpenCatalogs) {
  ASSERT_NO_FATAL_FAILURE(serve());
  ASSERT_NO_FATAL_FAILURE(makeRole(u"Reporters", u"Press"));
  saveUser({"bob", "Reporters"});
  withCatalog("Trip", [&](CCatalog* catalog) { EXPECT_TRUE(catalog->backup(u"Old Trip.kcf")) << pendingErrorCode(); });
  // The fourth record is in the open file alone, so a count of 3 at the end means that the backup
  // is being served.
  run({"add", served("Trip"), folder_ / "one"});
  EXPECT_EQ(recordsIn("Trip"), 4u);
  withCatalog("Press", [&](CCatalog* catalog) {
    EXPECT_TRUE(catalog->backup(u"Old Press.kcf")) << pendingErrorCode();
    CInterfacePtr<IDatabase> database;
    EXPECT_OK(catalog->peekICatalog()->getDatabase(database.out()));
    EXPECT_OK(database->setCatalogName(u"News"));
  });
  // The server is running during all three renamings. Trip is replaced in one step, whereas Press
  // is first moved aside and its place is empty for a moment.
  std::filesystem::rename(file("Old Trip"), file("Trip"));
  std::filesystem::rename(file("Press"), file("Former"));
  std::filesystem::rename(file("Old Press"), file("Press"));

  const auto limit = std::chrono::steady_clock::now() + std::chrono::seconds(60);
  // The name tells which file is open: News is the one moved aside, Press the backup. Should the
  // time run out, the expectation after the loop fails.
  while (seenBy(u"bob") != std::vector<std::string>{"Press"} && std::chrono::steady_clock::now() < limit) {
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
  }
  EXPECT_THAT(seenBy(u"bob"), ElementsAre("Press"));
  EXPECT_EQ(recordsIn("Trip"), 3u);
}

TEST_F(MovedServer, IsNotMistakenForTheMachineThatItHasLeft) {
  ASSERT_NO_FATAL_FAILURE(serve());
  saveUser({"ann", "Editors"});
  const auto trip = savedReference(u"ann", "Trip");
  // Taken before the other address in the reference is overwritten, to lead back to the first
  // server at the end.
  const CXString formerAddress = packs::find<CXString>(trip, persist_key::kNumericAddress).value();
  const std::string former = home_;
  home_ = folder_ / "machine";
  std::filesystem::copy(former, home_, std::filesystem::copy_options::recursive);

  // The name leads to the new machine, which has another password by now. The old one would take this one.
  const CXString newAddress = configureFreePort();
  // Both servers run at once from here on. serve() would not do, as server_ holds the first one,
  // and command() would speak to that one's port.
  Program moved({CATALOG_SERVER, "--folder", home_, "--port", portOf(newAddress)});
  ASSERT_EQ(moved.nextLine(), "Listening on port " + portOf(newAddress));
  Program changing({CATALOG_SERVER, "--folder", home_, "--port", portOf(newAddress), "--user", "ann"},
                   std::string(kPassword) + "\nnew\n");
  ASSERT_EQ(changing.waitForEnd(), 0);
  configurePortOf(address_);
  ASSERT_TRUE(packs::put(trip, persist_key::kAddress, newAddress));
  // The saved password is wrong on the new machine. The reference must open nothing then, although
  // the first server still runs and would accept it.
  EXPECT_EQ(opened(trip), "");
  // Nobody is there to be asked.
  ASSERT_TRUE(packs::put(trip, persist_key::kAddress, CXString("nowhere.invalid:" + port())));
  // Names that end in .invalid are reserved and lead nowhere.
  EXPECT_EQ(opened(trip), "");
  ASSERT_TRUE(packs::put(trip, persist_key::kAddress, formerAddress));
  EXPECT_EQ(opened(trip), former + "/catalogs/Trip.kcf");
  moved.signal(SIGTERM);
  EXPECT_EQ(moved.waitForEnd(), 0);
}

TEST_F(MovedServer, ItsClientsWaitWhileItIsStopped) {
  ASSERT_NO_FATAL_FAILURE(serve());
  const auto client = logOn(kAdministrator, kPassword);
  CRefPtr<CCatalogCollection> trip;
  ASSERT_TRUE(client && client->openCatalogByID(idOf(client, "Trip"), nullptr, trip.out())) << pendingErrorCode();
  halt();
  // The client has to know this without having asked the server for anything.
  EXPECT_TRUE(client->wasCutOff());
  ASSERT_NO_FATAL_FAILURE(serve());
  CRefPtr<CServer> again;
  // Logging on again makes a second connection object. The first one and its collection still have
  // to be reset.
  ASSERT_TRUE(client->logOnAgain(std::chrono::seconds(10), again.out())) << pendingErrorCode();
  EXPECT_EQ(catalogsOf(again).size(), 3u);
  trip->reset();
  client->reset();
  again->reset();
}

TEST_F(MovedServer, AWindowThatGoesOnKnowsItsCollectionOnceAColleagueHasSavedThat) {
  ASSERT_NO_FATAL_FAILURE(serve());
  const std::string path = folder_ / "Yearbook.kfe";
  const auto open = [&](CServer* server) {
    CRefPtr<CMultiCatalogCollection> collection;
    CListOf<int32_t> ids;
    ids.append(idOf(server, "Trip"));
    EXPECT_TRUE(server->newMultiCatalogCollection(collection.out()) && collection->addRemoteDatabases(ids));
    return collection;
  };
  const auto idsOf = [](CMultiCatalogCollection* collection) {
    CListOf<int32_t> ids;
    EXPECT_TRUE(collection->createCatalogMap(&ids)) << pendingErrorCode();
    return ids;
  };
  const auto client = logOn(kAdministrator, kPassword);
  ASSERT_TRUE(client) << pendingErrorCode();
  const auto shown = open(client);
  ASSERT_TRUE(shown->save(CXString(path))) << pendingErrorCode();
  // Kept for the renumbering below, because the collection may have other IDs once it goes on with
  // the new connection.
  const CListOf<int32_t> former = idsOf(shown);
  SavedCollection window(path, shown, CatalogIDList(former), [] {});

  halt();
  std::filesystem::rename(home_, folder_ / "another computer");
  home_ = folder_ / "another computer";
  ASSERT_NO_FATAL_FAILURE(serve());
  CRefPtr<CServer> again;
  CRefPtr<CMultiCatalogCollection> cutOff;
  // The collection now works with the new connection. What it hands out as cut off needs a reset
  // of its own.
  ASSERT_TRUE(client->logOnAgain(std::chrono::seconds(10), again.out()) &&
              shown->goOnWith(again, {idOf(again, "Trip")}, cutOff.out()))
      << pendingErrorCode();
  // Pairs the former ID of Trip with its present one, so that the window can still match its
  // catalog.
  window.renumber({{former[0], idsOf(shown)[0]}});

  const auto colleagues = open(again);
  // The colleague saves to the same path from a collection of his own. The window must then
  // recognise its three records in a file that it has not written itself.
  EXPECT_TRUE(SavedCollection(path, colleagues, CatalogIDList(idsOf(colleagues)), [] {}).save(nullptr));
  const auto records = window.getRecords();
  ASSERT_TRUE(records) << pendingErrorCode();
  EXPECT_EQ(records->size(), 3u);
  for (const auto& collection : {colleagues, shown, cutOff}) collection->reset();
  client->reset();
  again->reset();
}

TEST_F(MovedServer, ANewPasswordEndsWhatTheOldOneHasOpened) {
  ASSERT_NO_FATAL_FAILURE(serve());
  saveUser({"ann", "Editors"});
  const auto laptop = logOn(u"ann", u"pw");
  CRefPtr<CCatalogCollection> trip;
  ASSERT_TRUE(laptop && laptop->openCatalogByID(idOf(laptop, "Trip"), nullptr, trip.out())) << pendingErrorCode();
  const auto canSearch = [&] {
    const CInterfacePtr<IAssetTagCollection> records = trip->peekIAssetTagCollection();
    return records && SUCCEEDED(records->findAll());
  };
  // Another role with the same password must not end the connection.
  saveUser({"ann", "Viewers"});
  EXPECT_TRUE(canSearch()) << "the password is the same";
  // Without roles among the words just the password changes: ann still has her two catalogs at the
  // end.
  saveUser({"ann"}, "new");
  EXPECT_FALSE(canSearch());
  uerIgnoreError();
  // Windows log on again then, and keep what has been typed there.
  const auto limit = std::chrono::steady_clock::now() + std::chrono::minutes(1);
  // The client may learn of it a little later than the failed search, so it gets a minute.
  while (!laptop->wasCutOff() && std::chrono::steady_clock::now() < limit) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  EXPECT_TRUE(laptop->wasCutOff());
  trip->reset();
  laptop->reset();
  EXPECT_FALSE(logOn(u"ann", u"pw"));
  uerIgnoreError();
  const auto ann = logOn(u"ann", u"new");
  ASSERT_TRUE(ann) << pendingErrorCode();
  EXPECT_EQ(catalogsOf(ann).size(), 2u);
  ann->reset();

  // The password of this account can't be changed in this way: the program ends with status 1 and
  // names the option that does it.
  EXPECT_THAT(command({"--user", "Pictara"}, "secret\nother\n", 1), HasSubstr("--set-password"));
}

TEST_F(MovedServer, ACatalogWhoseDiskComesLateIsStillSharedAndThoseOfOtherServersStay) {
  // The server starts while this listed file is missing. It must serve the others and not forget
  // that Trip is shared.
  std::filesystem::rename(file("Trip"), folder_ / "Trip.kcf");
  std::filesystem::create_directories(folder_ / "else/catalogs");
  run({"add", folder_ / "else/catalogs/Far.kcf", folder_ / "one"});
  std::filesystem::copy(folder_ / "else/catalogs/Far.kcf", file("Far"));
  // An empty list is enough to make this the folder of another server. The copy of Far in the own
  // folder must not be preferred to the file there.
  folder_.write("else/conf/databases.xml", "");
  EXPECT_EQ(command({"--add", folder_ / "else/catalogs/Far.kcf"}), "");
  ASSERT_NO_FATAL_FAILURE(serve());
  saveUser({"ann", "Editors"});
  EXPECT_THAT(seenBy(u"ann"), UnorderedElementsAre("Press", "Far"));
  EXPECT_EQ(opened(savedReference(u"ann", "Far")), folder_ / "else/catalogs/Far.kcf") << "the own one is a backup";

  std::filesystem::rename(folder_ / "Trip.kcf", file("Trip"));
  const auto administrator = logOn(kAdministrator, kPassword);
  int32_t id = 0;
  // Added by a client while the server runs. Ann must see it at once, without a new role or a
  // restart.
  ASSERT_TRUE(administrator && administrator->addExisting_silent({}, file("Trip"), &id)) << pendingErrorCode();
  administrator->reset();
  EXPECT_THAT(seenBy(u"ann"), UnorderedElementsAre("Trip", "Press", "Far"));
  halt();

  // A single byte FC is the letter in Latin-1 but not valid UTF-8, so the path can't be listed and
  // must be refused.
  const std::string odd = folder_ / "B\xFCro";
  std::filesystem::create_directory(odd);
  std::filesystem::copy(file("Far"), odd + "/Odd.kcf");
  EXPECT_THAT(command({"--add", odd + "/Odd.kcf"}, {}, 1), HasSubstr("UTF-8"));
}

}  // namespace
