#include "model/categories/category_information.h"

#include "base/values/id_list_access.h"
#include "model/fields/fields_test_support.h"
#include "services/utilities/utils.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(CategoryInformation, FindsByValueAndLeavesTheTreeWhole) {
  const BareCatalog open;
  CInterfacePtr<ICategories> tree;
  ASSERT_OK(open.catalog->newCategories(tree.out()));
  int32_t places = 0;
  int32_t rome = 0;
  int32_t people = 0;
  ASSERT_OK(tree->createCategory(0, "Places", &places));
  ASSERT_OK(tree->createCategory(places, "Rome", &rome));
  ASSERT_OK(tree->createCategory(0, "People", &people));

  const auto information = makeObject<CCategoryInformation>(tree, open.catalog, nullptr);
  ASSERT_OK(information->setString(rome, category_field_uid::kAutoSyncUser, "ada"));
  const auto find = [&](const GUID& field) {
    CInterfacePtr<IUnsortedIDList> found;
    EXPECT_OK(information->findByString(field, "ada", found.out()));
    return id_lists::read(found).value();
  };
  EXPECT_THAT(find(category_field_uid::kAutoSyncUser), ElementsAre(rome));
  EXPECT_THAT(find(GUID::generate()), IsEmpty());
  EXPECT_EQ(pendingErrorCode(), 0);

  int32_t id = 0;
  EXPECT_TRUE(CUtils::getCategoryIDFromName(nullptr, tree, "People", &id));
  EXPECT_EQ(id, people);
  tree->close();
}

}  // namespace
