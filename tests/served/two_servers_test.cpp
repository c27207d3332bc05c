// A program that works with two servers at once. Each numbers its catalogs from one.
#include <gtest/gtest.h>

#include "base/containers/list_of.h"
#include "interfaces/fields/built_in_fields.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/record.h"
#include "model/record/records.h"
#include "model/server/server.h"
#include "tests/served/client_program.h"
#include "tests/served/server_fixture.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"

namespace {

constexpr int32_t kOnAnotherServer = 68;

/// A server with one catalog, and somebody who has logged on to it.
struct Office : ServerFixture {
  // The pictures and the catalog are there before the server starts.
  Office(const std::string& name, int pictures) {
    copies("pictures", pictures);
    makeCatalog(name, "pictures");
    configure("WaitOnShutdown", "2");
    start();
  }
  // The connection is given up while its server still runs. It is missing if logOn() was not
  // called or failed.
  ~Office() override {
    if (server) server->reset();
    stop();
  }
  // Defined only so that a fixture can be made as a plain object. A test can then hold two of them
  // at once, which TEST_F would not allow.
  void TestBody() override {}
  using ServerFixture::port;

  // A failed assertion leaves this method only, not the test that called it. The catalog is looked
  // up by its position, 0, because its id is given by the server.
  void logOn() {
    int32_t id = 0;
    ASSERT_TRUE(CServer::connectToServer(address_, kAdministrator, kPassword, nullptr, server.out()));
    ASSERT_TRUE(server->getIndDatabaseInfo(0, &id, nullptr, nullptr, nullptr, nullptr));
    ASSERT_TRUE(server->openCatalogByID(id, nullptr, catalog.out()));
  }

  CRefPtr<CServer> server;
  CRefPtr<CCatalogCollection> catalog;
};

TEST(TwoServers, ACollectionTakesNoCatalogOfTheOtherServerForOneOfItsOwn) {
  Office north("North", 3);
  Office south("South", 2);
  becomeClientProgram();
  const StartedModel model;
  north.logOn();
  south.logOn();

  CRefPtr<CMultiCatalogCollection> records;
  ASSERT_TRUE(north.server->newMultiCatalogCollection(records.out()));
  // Refused while the collection is still empty, and again below when it holds a catalog of its
  // own server. It is bound to a server from the moment it is made.
  EXPECT_EQ(errorOfCall(records->addCatalogCollection(south.catalog)), kOnAnotherServer);
  ASSERT_TRUE(records->addCatalogCollection(north.catalog));
  EXPECT_EQ(errorOfCall(records->addCatalogCollection(south.catalog)), kOnAnotherServer);

  CRefPtr<CRecords> others;
  CRefPtr<CRecord> other;
  int32_t index = 0;
  ASSERT_TRUE(south.catalog->getRecords(others.out()) && others->getRecord(1, {}, other.out()));
  // A record that is not in the collection is no error: the call succeeds and answers -1.
  EXPECT_TRUE(records->indexOf(other, &index));
  EXPECT_EQ(index, -1);
  // Removing a catalog that is not a member does fail, and the error it leaves is dropped before
  // the next calls.
  EXPECT_FALSE(records->removeCatalogCollection(south.catalog));
  uerIgnoreError();

  // Another log-on to the same server, by another of its names, has objects of its own for the same catalog.
  CRefPtr<CServer> again;
  CRefPtr<CCatalogCollection> same;
  int32_t id = 0;
  ASSERT_TRUE(
      CServer::connectToServer("localhost:" + CXString(north.port()), "pictara", "secret", nullptr, again.out()));
  ASSERT_TRUE(north.catalog->getCatalogID(&id) && again->openCatalogByID(id, nullptr, same.out()));
  ASSERT_TRUE(same->getRecords(others.out()) && others->getRecord(1, {}, other.out()));
  EXPECT_TRUE(records->indexOf(other, &index));
  // The record was taken from position 1 of the second log-on's catalog and is found at 1 here,
  // though the objects differ. What counts is the server and the ids, not the object.
  EXPECT_EQ(index, 1);
  EXPECT_TRUE(records->removeCatalogCollection(same));
  // The variable now takes the number of catalogs. It is 0 because the catalog was removed by
  // means of its other object.
  EXPECT_TRUE(records->countCatalogs(&index));
  EXPECT_EQ(index, 0);
  records->reset();
  again->reset();
}

}  // namespace
