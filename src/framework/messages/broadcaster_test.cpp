#include "framework/messages/broadcaster.h"

#include <gtest/gtest.h>

#include "framework/messages/listener.h"

namespace {

struct Listener : ZT_M_Listener {
  Listener(char letter, std::string& calls) : name(letter), log(calls) {}
  void ListenForMessage(ZT_Message&) override {
    log += name;
    if (const auto once = std::exchange(reaction, nullptr)) once();
  }

  char name;
  std::string& log;
  std::function<void()> reaction;
};

struct BroadcasterTest : testing::Test {
  BroadcasterTest() {
    for (Listener* listener : {&a, b.get(), &a, &c}) broadcaster->AddListener(listener);
  }
  std::string broadcast() {
    broadcaster->BroadcastMessage(ZT_Message());
    return std::exchange(log, "");
  }

  std::string log;
  std::unique_ptr<ZT_M_Broadcaster> broadcaster = std::make_unique<ZT_M_Broadcaster>();
  Listener a{'a', log};
  std::unique_ptr<Listener> b = std::make_unique<Listener>('b', log);
  Listener c{'c', log};
};

TEST_F(BroadcasterTest, NeverCallsAListenerThatLeftDuringTheBroadcast) {
  EXPECT_EQ(broadcast(), "abc");
  a.reaction = [&] {
    broadcaster->RemoveListener(&a);
    b.reset();
  };
  EXPECT_EQ(broadcast(), "ac");
  EXPECT_EQ(broadcast(), "c");
}

TEST_F(BroadcasterTest, CallsAnAppendedListenerUnlessTheLastOneAppendedIt) {
  Listener d('d', log);
  Listener e('e', log);
  a.reaction = [&] { broadcaster->AddListener(&d); };
  d.reaction = [&] { broadcaster->AddListener(&e); };
  EXPECT_EQ(broadcast(), "abcd");
  EXPECT_EQ(broadcast(), "abcde");
}

TEST_F(BroadcasterTest, StopsWhenAListenerDestroysTheBroadcaster) {
  b->reaction = [&] { broadcaster.reset(); };
  EXPECT_EQ(broadcast(), "ab");
}

}  // namespace
