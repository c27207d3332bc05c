// What goes on while somebody compacts or repairs a served catalog.
#include "tests/served/server_fixture.h"

namespace {

using BusyCatalog = ServerFixture;

TEST_F(BusyCatalog, GetsAllFilesThatAColleagueIsCataloging) {
  constexpr int kFiles = 500;
  copies("first", 1);
  copies("files", kFiles);
  makeCatalog("Trip", "first");
  configure("WaitOnShutdown", "2");
  ASSERT_NO_FATAL_FAILURE(start());

  // Runs beside the test, which goes on at once.
  Program adding({CATALOG_DRIVER, "add", served("Trip"), folder_ / "files"});
  const auto recordsNow = [&] { return static_cast<int>(run({"list", served("Trip")}).size()); };
  while (recordsNow() < 10) continue;
  // Starts once ten records are there, so that the work falls into the middle of adding 500 files.
  for (const char* work : {"compact", "repair", "compact"}) run({work, served("Trip")});
  const Words lines = adding.lines();
  EXPECT_EQ(adding.waitForEnd(), 0) << testing::PrintToString(lines);
  // At least, because the catalog also holds the file from "first".
  EXPECT_GE(recordsNow(), kFiles);
  stop();
}

}  // namespace
