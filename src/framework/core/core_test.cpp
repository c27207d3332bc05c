#include <gtest/gtest.h>

#include <latch>

#include "framework/core/exceptions.h"
#include "framework/core/idler.h"
#include "framework/core/thread.h"
#include "framework/core/utilities.h"

namespace {

TEST(Idler, APassEndsWhenTheListChanges) {
  struct Once : ZT_M_Idler {
    void OnIdleSelf(ZT_Event&) override {
      ++calls;
      StopIdling();
    }
    int calls = 0;
  } first, second;
  for (Once* idler : {&first, &first, &second}) idler->StartIdling();
  ZT_Event event;
  ZT_M_Idler::HandleIdlers(event);
  EXPECT_EQ(std::pair(first.calls, second.calls), std::pair(1, 0));
  ZT_M_Idler::HandleIdlers(event);
  EXPECT_EQ(std::pair(first.calls, second.calls), std::pair(1, 1));
}

TEST(Thread, RunsOnlyOnceResumedAndStopsWhenKilled) {
  struct Worker : ZT_M_Thread {
    uint32_t ThreadMain() override {
      running.count_down();
      while (!ShouldStop()) std::this_thread::yield();
      throw 1;
    }
    std::latch running{1};
  } resumed, neverResumed;
  resumed.Resume();
  resumed.running.wait();
  resumed.Suspend();
  EXPECT_FALSE(resumed.HasCompleted());
  resumed.Kill();
  neverResumed.Kill();
  EXPECT_TRUE(resumed.HasCompleted());
  EXPECT_FALSE(neverResumed.running.try_wait());
}

TEST(Utilities, TextsAreCutAtTheirLimits) {
  const std::string text(300, 'x');
  EXPECT_EQ(std::string(ZT_BaseException(text.c_str()).what()).size(), 254U);
  uint8_t prefixed[256];
  ZT_CToPString(text.c_str(), prefixed);
  EXPECT_EQ(prefixed[0], 254);
  ZT_AppendPString(std::array<uint8_t, 3>{2, 'y', 'z'}.data(), prefixed);
  EXPECT_EQ(ZT_PToStdString(prefixed), text.substr(0, 254) + "y");
  char terminated[10];
  ZT_PToCString(prefixed, terminated, sizeof terminated);
  EXPECT_STREQ(terminated, "xxxxxxxxx");
  EXPECT_EQ(ZT_HexToByte("3f"), 0x30);
}

}  // namespace
