#include "base/java/peer_table.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

struct Counted {
  void AddRef() { ++references; }
  void Release() { --references; }
  std::atomic<int> references = 1;
};
struct Other : Counted {};

TEST(PeerTable, AHandleLeadsToItsObjectUntilItIsDropped) {
  Counted object;
  const PeerHandle handle = newPeerHandle(&object);
  EXPECT_EQ(findPeer<Counted>(handle).get(), &object);
  EXPECT_EQ(object.references, 2);

  EXPECT_FALSE(findPeer<Other>(handle)) << "an object of another type";
  for (const PeerHandle forged : {0, -1, 1, handle + 64, handle ^ (1 << 30)}) EXPECT_FALSE(findPeer<Counted>(forged));

  EXPECT_TRUE(dropPeer(handle));
  EXPECT_EQ(object.references, 1);
  EXPECT_FALSE(dropPeer(handle));
  EXPECT_FALSE(findPeer<Counted>(handle));
}

TEST(PeerTable, AnOldHandleDoesNotFitAReusedPlace) {
  Counted object;
  const PeerHandle old = newPeerHandle(&object);
  dropPeer(old);
  for (int i = 0; i < 100'000; ++i) {
    const PeerHandle next = newPeerHandle(&object);
    ASSERT_NE(next, old);
    dropPeer(next);
  }
  EXPECT_EQ(countPeers(), 0);
}

TEST(PeerTable, ServesThreadsWhileItIsEmptied) {
  Counted object;
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&object] {
      for (int round = 0; round < 20'000; ++round) {
        const PeerHandle handle = newPeerHandle(&object);
        const auto found = findPeer<Counted>(handle);
        EXPECT_TRUE(!found || found.get() == &object);
        dropPeer(handle);
      }
    });
  }
  for (int i = 0; i < 50; ++i) dropAllPeers();
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(countPeers(), 0);
  EXPECT_EQ(object.references, 1);
}

}  // namespace
