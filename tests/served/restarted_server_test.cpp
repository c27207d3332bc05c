// Programs that go on after their server has been restarted.
#include <gtest/gtest.h>

#include <filesystem>

#include "cataloging/workers/cataloger_job.h"
#include "cataloging/workers/cataloger_manager.h"
#include "model/server/server.h"
#include "tests/served/client_program.h"
#include "tests/served/server_fixture.h"
#include "tests/support/started_model.h"

namespace {

class RestartedServer : public ServerFixture, public StartedModel {
 protected:
  void SetUp() override {
    becomeClientProgram();
    copies("pictures", 1);
    copies("new", 1);
    configure("WaitOnShutdown", "2");
    for (const char* name : {"North", "South", "West"}) makeCatalog(name, "pictures");
    ASSERT_NO_FATAL_FAILURE(start());
  }
  void TearDown() override { stop(); }

  int32_t idOf(const CXString& name) const {
    CRefPtr<CServer> server;
    int32_t count = 0;
    EXPECT_TRUE(CServer::connectToServer(address_, kAdministrator, kPassword, nullptr, server.out()) &&
                server->countDatabases(&count))
        << pendingErrorCode();
    for (int32_t index = 0, id = 0; index < count; ++index) {
      CXString found;
      server->getIndDatabaseInfo(index, &id, nullptr, &found, nullptr, nullptr);
      if (found == name) return id;
    }
    return -1;
  }
  size_t recordsIn(const std::string& name) const { return run({"list", served(name)}).size(); }
};

TEST_F(RestartedServer, GetsNoRecordsIntoAnotherCatalogThanTheyWereMeantFor) {
  // It waits until a worker is free.
  const CatalogerJob job{.logOn = {address_, kAdministrator, kPassword, idOf("South")}, .path = folder_ / "new/0.png"};
  stop();
  std::filesystem::rename(file("North"), folder_ / "North.kcf");  // As when its disk comes late.
  ASSERT_NO_FATAL_FAILURE(start());

  EXPECT_FALSE(CPictara::g_catalogerManager.catalogAsset(job, nullptr, nullptr, nullptr));
  uerIgnoreError();
  EXPECT_EQ(recordsIn("South"), 1u);
  EXPECT_EQ(recordsIn("West"), 1u);
}

}  // namespace
