#include "services/databases/list_entries.h"

#include "access/catalog/catalog_test_support.h"
#include "base/language/language.h"
#include "interfaces/database/string_list_table.h"

namespace {

class ListEntries : public testing::Test, public OpenCatalog {};

TEST_F(ListEntries, AreNotDoubledByTwoWhoAddThemAtOnce) {
  CInterfacePtr<IStringListTable> list;
  ASSERT_OK(catalog->getStringListTable(table_name::kLabel, list.out()));
  const auto searched = ask<int32_t>(list, &IStringListTable::countStrings);
  const auto first = duAddListEntry(list, kLanguageNone, "Teal", searched);
  const auto second = duAddListEntry(list, kLanguageNone, "Teal", searched);
  const auto other = duAddListEntry(list, kLanguageNone, "Red", searched);
  EXPECT_TRUE(first && second == first && other && other != first);
  EXPECT_EQ(ask<int32_t>(list, &IStringListTable::countStrings), searched + 2);
}

}  // namespace
