/*
 * Checks that a callback can remove itself during a broadcast without others missing it, and that
 * a pair installed twice counts twice.
 */
#include "base/notify/updates.h"

#include <gtest/gtest.h>

namespace {

constexpr int32_t kKind = 9001;

void add(void* sum, int32_t, intptr_t value) { *static_cast<intptr_t*>(sum) += value; }

void addOnce(void* sum, int32_t kind, intptr_t value) {
  add(sum, kind, value);
  umsRemove(sum, addOnce);
}

TEST(Updates, ASubscriberThatLeavesCostsNobodyTheBroadcast) {
  intptr_t once = 0;
  intptr_t twice = 0;
  umsInstall(&once, addOnce);
  umsInstall(&twice, add);
  umsInstall(&twice, add);
  umsDoUpdate(kKind, 1);
  EXPECT_TRUE(umsRemove(&twice, add));
  umsDoUpdate(kKind, 10);
  EXPECT_EQ(once, 1);
  // Two calls with 1 and, after one removal, a single call with 10.
  EXPECT_EQ(twice, 12);
  EXPECT_TRUE(umsRemove(&twice, add));
  EXPECT_FALSE(umsRemove(&twice, add));
}

}  // namespace
