// Two people who arrange the same categories of a served catalog at once.
#include <array>
#include <barrier>
#include <random>
#include <thread>

#include "base/product/product_codes.h"
#include "base/product/product_info.h"
#include "base/thread/main_thread.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "model/catalog/catalog_collection.h"
#include "model/server/server.h"
#include "tests/served/client_program.h"
#include "tests/served/server_fixture.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"
#include "tests/support/test_runtime.h"

namespace {

class MovedCategories : public ServerFixture, public StartedModel {
 protected:
  void SetUp() override {
    becomeClientProgram();
    copies("pictures", 1);
    makeCatalog("Shared", "pictures");
    ASSERT_NO_FATAL_FAILURE(start());
  }

  struct Person {
    CRefPtr<CServer> server;
    CRefPtr<CCatalogCollection> catalog;
    ICategories* tree = nullptr;
  };

  Person logOn() const {
    Person person;
    int32_t id = 0;
    EXPECT_TRUE(CServer::connectToServer(address_, kAdministrator, kPassword, nullptr, person.server.out()) &&
                person.server->getIndDatabaseInfo(0, &id, nullptr, nullptr, nullptr, nullptr) &&
                person.server->openCatalogByID(id, nullptr, person.catalog.out()))
        << pendingErrorCode();
    person.tree = person.catalog->peekICategories();
    return person;
  }

  static int32_t parentOf(ICategories* tree, int32_t id) {
    int32_t parent = -1;
    EXPECT_OK(tree->getParent(id, &parent));
    return parent;
  }
};

TEST_F(MovedCategories, LieForEverybodyWhereTheLastOneHasPutThem) {
  constexpr int kRounds = 60;
  constexpr int kMoves = 4;
  constexpr int kMostWaits = 500;
  Person people[] = {logOn(), logOn()};
  int32_t moved = 0;
  int32_t parents[3] = {};
  ASSERT_OK(people[0].tree->createCategory(kTopLevelCategory, "Moved", &moved));
  for (int32_t& parent : parents) ASSERT_OK(people[0].tree->createCategory(kTopLevelCategory, "Parent", &parent));

  for (int round = 0; round < kRounds && !HasFailure(); ++round) {
    std::barrier together(2);
    const auto move = [&](int person) {
      std::mt19937 random(2 * round + person);
      together.arrive_and_wait();
      for (int step = 0; step < kMoves; ++step) people[person].tree->moveCategory(moved, parents[random() % 3]);
    };
    { const std::array movers{std::jthread(move, 0), std::jthread(move, 1)}; }

    CInterfacePtr<ICategories> stored;
    ASSERT_OK(people[0].catalog->peekICatalog()->newCategories(stored.out()));
    const int32_t parent = parentOf(stored, moved);
    stored->close();
    for (const Person& person : people) {
      for (int wait = 0; wait < kMostWaits && parentOf(person.tree, moved) != parent; ++wait) {
        waitAndRunMainThreadActions(10);
      }
      EXPECT_EQ(parentOf(person.tree, moved), parent) << "in round " << round;
    }
  }
  for (Person& person : people) {
    person.catalog->reset();
    person.server->reset();
  }
  stop();
}

}  // namespace
