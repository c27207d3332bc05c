#include "base/containers/handle_list.h"

#include <gtest/gtest.h>

namespace {

TEST(HandleList, KeepsItemsInOrder) {
  const OwnedHandle list(HLnew());
  ASSERT_TRUE(HLappend(list, OwnedHandle::create(0)) && HLappend(list, OwnedHandle::create(3)));
  ASSERT_TRUE(HLinsert(list, OwnedHandle::create(5), 1) && HLinsert(list, OwnedHandle::create(1), 3));
  ASSERT_TRUE(HLdelete(list, 2));
  EXPECT_FALSE(HLinsert(list, OwnedHandle::create(1), 4) || HLdelete(list, 3) || HLget(list, -1));

  std::vector<int32_t> sizes;
  for (int32_t i = 0; i < HLsize(list); ++i) sizes.push_back(OwnedHandle(HLget(list, i)).size());
  EXPECT_EQ(sizes, (std::vector<int32_t>{0, 5, 1}));
}

}  // namespace
