// A served catalog through the program's own classes, as its windows use it.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/containers/list_of.h"
#include "base/settings/prefs.h"
#include "base/thread/main_thread.h"
#include "interfaces/database/db_persistence_mgr.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/database/server_databases.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/network/user_info.h"
#include "model/catalog/super_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/files/collection_file.h"
#include "model/server/activity_monitor.h"
#include "model/server/connect_to_server_dialog.h"
#include "model/server/server.h"
#include "tests/served/server_fixture.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"

namespace {

using namespace std::chrono_literals;

class ServedModel : public ServerFixture, public StartedModel {
 protected:
  void SetUp() override {
    copies("north", 3);
    copies("south", 5);
    makeCatalog("North", "north");
    makeCatalog("South", "south");
    configure("WaitOnShutdown", "2");
    ASSERT_NO_FATAL_FAILURE(start());
    ASSERT_TRUE(CServer::connectToServer(address_, kAdministrator, kPassword, nullptr, connection_.out()))
        << pendingErrorCode();
  }
  void TearDown() override {
    if (connection_) connection_->reset();
    if (server_) stop();
  }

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
    EXPECT_TRUE(connection_->newMultiCatalogCollection(both.out()) && both->addRemoteDatabases(ids))
        << pendingErrorCode();
    return both;
  }

  static int32_t countOf(CMultiCatalogCollection* records) {
    int32_t count = -1;
    records->countRecords(&count);
    return count;
  }

  CRefPtr<CServer> connection_;
};

TEST_F(ServedModel, MergesCatalogsAndKeepsThemInCollectionFiles) {
  CPrefs().setPrefBool(CConnectToServerDialog::kRememberPasswordPreference, true);
  const auto both = openBoth();
  ASSERT_EQ(countOf(both), 8);
  ASSERT_TRUE(both->setSorting(record_field_uid::kRecordName)) << pendingErrorCode();
  ASSERT_TRUE(both->find("\"Record Name\" is \"1.png\"", static_cast<uint32_t>(tQueryCombine::kReplace), nullptr))
      << pendingErrorCode();
  EXPECT_EQ(countOf(both), 2);

  CRefPtr<CMultiCatalogCollection> copy;
  ASSERT_TRUE(both->clone(copy.out())) << pendingErrorCode();
  EXPECT_EQ(countOf(copy), 2);
  copy->reset();

  const CXString path = folder_ / "both.kcc";
  ASSERT_TRUE(both->save(path)) << pendingErrorCode();
  both->reset();
  CRefPtr<CMultiCatalogCollection> opened;
  CRefPtr<CServer> server;
  CCollectionSpec spec;
  ASSERT_TRUE(CCollectionFileMCC::LoadUnicode(path, &spec, opened.out(), server.out())) << pendingErrorCode();
  EXPECT_EQ(countOf(opened), 8);
  EXPECT_TRUE(CCollectionFileMCC::loadCollectionFromPack(opened->peekIAssetTagSuperCollection(), nullptr,
                                                         &spec.catalogIDs, spec.filePack))
      << pendingErrorCode();
  EXPECT_EQ(countOf(opened), 2);
  opened->reset();
  server->reset();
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
  ASSERT_OK(manager->getPersistPack(database, user, reference.out()));

  CInterfacePtr<IDatabase> again;
  CRefPtr<CServer> server;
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
  EXPECT_TRUE(catalog->setAllowSharing(true)) << pendingErrorCode();

  EXPECT_TRUE(catalog->backup(serverFolder_ + "/catalogs/North.kbk")) << pendingErrorCode();
  EXPECT_TRUE(catalog->convertTo(serverFolder_ + "/catalogs/Whole.kcf", CLSID_DBSelector)) << pendingErrorCode();
  CRefPtr<CCatalogCollection> empty;
  ASSERT_TRUE(catalog->newEmptyCopy(serverFolder_ + "/catalogs/Empty.kcf", empty.out())) << pendingErrorCode();
  empty->reset();
  EXPECT_TRUE(catalog->compress()) << pendingErrorCode();
  EXPECT_TRUE(catalog->rebuild()) << pendingErrorCode();
  north->reset();
  EXPECT_EQ(run({"list", file("Whole")}).size(), 3u);
}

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

TEST_F(ServedModel, NoticesAServerThatHangsOrStops) {
  using Clock = std::chrono::steady_clock;
  CRefPtr<CCatalogCollection> north;
  ASSERT_TRUE(connection_->openCatalogByID(idOf("North"), nullptr, north.out())) << pendingErrorCode();
  const auto both = openBoth();
  EXPECT_TRUE(connection_->isAlive());
  server_->halt();
  const auto start = Clock::now();
  EXPECT_FALSE(connection_->isAlive());
  EXPECT_LT(Clock::now() - start, 2500ms);
  server_->signal(SIGCONT);
  EXPECT_TRUE(connection_->isAlive());

  server_->signal(SIGTERM);
  for (const auto end = Clock::now() + 20s; north->peekICatalog() && Clock::now() < end;) {
    waitAndRunMainThreadActions(50);
  }
  EXPECT_FALSE(north->peekICatalog());
  EXPECT_EQ(server_->waitForEnd(), 0);
  EXPECT_LT(Clock::now() - start, 30s);
  both->reset();
  north->reset();
  server_.reset();
}

}  // namespace
