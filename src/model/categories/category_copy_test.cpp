// Copies of categories that stand below others.
#include "model/categories/categories.h"
#include "model/categories/category.h"
#include "model/fields/fields_test_support.h"
#include "model/fields/layout_table.h"

namespace {

class CategoryCopy : public SessionTest {};

TEST_F(CategoryCopy, HoldsWhatWasCopiedAndNothingFromAboveIt) {
  const auto source = newCatalog();
  const auto target = newCatalog("Other.kcf");
  CRefPtr<CCategories> tops, below, targetTops, deeper;
  CRefPtr<CCategory> places, italy, rome, copy, found;
  ASSERT_TRUE(source->getCategoryTree(tops.out()) && tops->newCategory("Places", places.out()) &&
              places->getSubCategories(below.out()) && below->newCategory("Italy", italy.out()) &&
              italy->getSubCategories(deeper.out()) && deeper->newCategory("Rome", rome.out()));
  int32_t before = 0;
  int32_t after = 0;
  ASSERT_TRUE(target->getCategoryTree(targetTops.out()) && targetTops->countCategory(&before) &&
              targetTops->addCategory({}, italy, copy.out()))
      << "error " << pendingErrorCode();
  CXString name;
  EXPECT_TRUE(copy->getName(&name));
  EXPECT_EQ(name, "Italy");
  EXPECT_TRUE(copy->getSubCategories(below.out()) && below->getCategory("Rome", found.out()));
  EXPECT_TRUE(targetTops->countCategory(&after));
  EXPECT_EQ(after, before + 1);
}

TEST_F(CategoryCopy, LeadsToTheOriginalsThatTheCatalogHas) {
  const auto source = newCatalog();
  const auto target = newCatalog("Other.kcf");
  CRefPtr<CCategory> trips;
  for (CCatalogCollection* catalog : {target.get(), source.get()}) {
    CRefPtr<CCategories> tops, below;
    CRefPtr<CCategory> places, rome, alias;
    ASSERT_TRUE(catalog->getCategoryTree(tops.out()) && tops->newCategory("Places", places.out()) &&
                places->getSubCategories(below.out()) && below->newCategory("Rome", rome.out()) &&
                tops->newCategory("Trips", trips.out()) && trips->getSubCategories(below.out()) &&
                below->newRelatedCategory("Roma", rome, alias.out()));
  }
  for (CCatalogCollection* catalog : {target.get(), source.get()}) {
    CRefPtr<CCategories> tops, below;
    CRefPtr<CCategory> places, rome, copy, alias, original;
    int32_t before = 0;
    int32_t after = 0;
    ASSERT_TRUE(catalog->getCategoryTree(tops.out()) && tops->getCategory("Places", places.out()) &&
                places->getSubCategories(below.out()) && below->getCategory("Rome", rome.out()) &&
                tops->countCategory(&before));
    ASSERT_TRUE(tops->addCategory({}, trips, copy.out())) << "error " << pendingErrorCode();
    EXPECT_TRUE(copy->getSubCategories(below.out()) && below->getCategory("Roma", alias.out()) &&
                alias->getOriginalCategory(original.out()));
    EXPECT_TRUE(original && original->equals(rome));
    EXPECT_TRUE(tops->countCategory(&after));
    EXPECT_EQ(after, before + 1);
  }
}

TEST_F(CategoryCopy, StandsWhereItWasWantedAlsoWithoutAValueThatHasNoFieldThere) {
  constexpr int32_t kValuesLeftOut = 52025;
  const auto source = newCatalog();
  const auto target = newCatalog("Other.kcf");
  const GUID note = GUID::generate();
  CRefPtr<CCategories> tops, below, targetTops;
  CRefPtr<CCategory> italy, own, europe, copy;
  ASSERT_TRUE(source->getCategoryTree(tops.out()) && tops->newCategory("Italy", italy.out()));
  ASSERT_OK(
      layoutOf(source->peekICatalog(), LayoutKind::kCategories)->createField(note, "Note", {BaseType::kString, {}}));
  ASSERT_OK(source->peekICategories()->setStringValue(italy->id(), note, "hello"));
  ASSERT_TRUE(target->getCategoryTree(targetTops.out()) && targetTops->newCategory("Italy", own.out()) &&
              targetTops->newCategory("Europe", europe.out()) && europe->getSubCategories(below.out()));
  int32_t before = 0;
  int32_t after = 0;
  ASSERT_TRUE(targetTops->countCategory(&before));
  EXPECT_REFUSED(below->addCategory({}, italy, copy.out()), kValuesLeftOut);
  EXPECT_TRUE(below->getCategory("Italy", copy.out()));
  EXPECT_TRUE(targetTops->countCategory(&after));
  EXPECT_EQ(after, before);
}

/// A folder has one category in a catalog.
TEST_F(CategoryCopy, LeavesTheCategoryOfAFolderWhereItIs) {
  const auto collection = newCatalog();
  CRefPtr<CCategories> tops, below;
  CRefPtr<CCategory> places, folder, copy;
  ASSERT_TRUE(collection->getCategoryTree(tops.out()) && tops->newCategory("Places", places.out()) &&
              tops->newWindowsDirectoryCategory("Photos", "/photos", folder.out()) &&
              places->getSubCategories(below.out()));
  EXPECT_REFUSED(below->addCategory({}, folder, copy.out()), FieldError::kNotPossible);
  EXPECT_TRUE(tops->getCategory("Photos", copy.out()));

  const auto other = newCatalog("Other.kcf");
  EXPECT_TRUE(other->getCategoryTree(tops.out()) && tops->addCategory({}, folder, copy.out()));
}

}  // namespace
