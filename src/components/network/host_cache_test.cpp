#include "components/network/host_cache.h"

#include <gtest/gtest.h>

namespace {

TEST(HostCache, FindsByNameOnlyForwardAnswersAndOnlyWhileTheyLast) {
  hostCacheStore("files", 1, HostOrigin::kReverse, 1000);
  hostCacheStore("files", 2, HostOrigin::kForward, 1000);
  hostCacheStore("0.0.0.3", 3, HostOrigin::kFailedReverse, 1000);

  HostAddress address = 0;
  CXString name;
  EXPECT_TRUE(hostCacheFindAddress("files", &address, 4600));
  EXPECT_EQ(address, 2u);
  EXPECT_FALSE(hostCacheFindAddress("files", &address, 4601));
  EXPECT_FALSE(hostCacheFindAddress("Files", &address, 1000));
  hostCacheStore("files", 4, HostOrigin::kForward, 1000);
  EXPECT_TRUE(hostCacheFindAddress("files", &address, 4600));
  EXPECT_EQ(address, 4u) << "where the host is now";
  EXPECT_TRUE(hostCacheFindName(3, &name, 1020));
  EXPECT_FALSE(hostCacheFindName(3, &name, 1021));

  for (HostAddress other = 10; other < 32; ++other) hostCacheStore("other", other, HostOrigin::kReverse, 1001);
  EXPECT_FALSE(hostCacheFindName(3, &name, 1001)) << "a full table gives up what expires first";
  EXPECT_TRUE(hostCacheFindName(1, &name, 1001));
}

}  // namespace
