#include "operations/catalogs/database_groups.h"

#include <gtest/gtest.h>

#include "base/values/value_objects.h"
#include "operations/operations_error.h"
#include "tests/support/results.h"

namespace {

TEST(DatabaseGroups, KeepTheirIDsAndTheirNamesApart) {
  const auto groups = newListPack();
  int32_t id = 0;
  int32_t index = 0;
  for (const char* name : {"Guests", "Editors", "editors"}) ASSERT_TRUE(duAddDatabaseGroup(groups, name, &id));
  ASSERT_TRUE(duDeleteDatabaseGroup(groups, 1) && duDeleteDatabaseGroup(groups, 0));
  ASSERT_TRUE(duAddDatabaseGroup(groups, "Authors", &id));
  EXPECT_EQ(id, 4);

  EXPECT_FAILS(toResult(duAddDatabaseGroup(groups, "Everyone", nullptr)), DataError::kGroupNameTaken);
  EXPECT_FAILS(toResult(duRenameDatabaseGroup(groups, 1, "Authors")), DataError::kGroupNameTaken);
  EXPECT_FAILS(toResult(duRenameDatabaseGroup(groups, 0, "All")), DataError::kNotPermitted);
  ASSERT_TRUE(duRenameDatabaseGroup(groups, 2, "Readers"));
  ASSERT_TRUE(duGetDatabaseGroupIDByName(groups, "READERS", &id, &index));
  EXPECT_EQ(std::pair(id, index), std::pair(3, 2));
}

}  // namespace
