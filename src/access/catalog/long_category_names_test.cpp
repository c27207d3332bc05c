#include "access/catalog/catalog_test_support.h"

namespace {

/// Some programs write all keywords of a photo as one.
TEST(LongCategoryNames, StayWholeAndAreFoundAgain) {
  OpenCatalog open;
  const CXString name(std::u16string(700, u'k') + u" sea");
  const auto createPath = [&] {
    int32_t id = 0;
    EXPECT_OK(open.categories()->createCategoryPath(name, &id, false));
    return id;
  };
  const int32_t category = createPath();
  EXPECT_EQ(createPath(), category);
  open.reopen();
  EXPECT_EQ(createPath(), category);
  EXPECT_EQ(ask<CXString>(open.categories(), &ICategories::getCategoryPath, category), name);
}

}  // namespace
