// What a window shows of a served catalog.
#pragma once

#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "model/server/server.h"
#include "tests/served/server_fixture.h"

/// All records of the server's first catalog, for an administrator.
class ServedCollection : public ServerFixture {
 protected:
  static CRefPtr<CMultiCatalogCollection> connect(const CXString& address, CRefPtr<CServer>* server) {
    using records_testing::require;
    require(CServer::connectToServer(address, kAdministrator, kPassword, nullptr, server->out()));
    CRefPtr<CMultiCatalogCollection> collection;
    int32_t id = 0;
    require((*server)->getIndDatabaseInfo(0, &id, nullptr, nullptr, nullptr, nullptr) &&
            (*server)->newMultiCatalogCollection(collection.out()));
    CListOf<int32_t> ids;
    ids.append(id);
    require(collection->addRemoteDatabases(ids));
    return collection;
  }
};
