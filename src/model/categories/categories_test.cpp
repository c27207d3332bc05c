#include "model/categories/categories.h"

#include <array>
#include <vector>

#include "model/categories/category.h"
#include "model/fields/fields_test_support.h"
#include "model/record/record.h"
#include "model/record/records.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class Categories : public SessionTest {
 protected:
  void SetUp() override {
    SessionTest::SetUp();
    collection_ = newCatalog();
    ASSERT_TRUE(collection_->getCategories(all_.out()) && collection_->getCategoryTree(top_.out()));
    ASSERT_TRUE(top_->newCategory("Places", places_.out()) && places_->getSubCategories(belowPlaces_.out()) &&
                belowPlaces_->newCategory("Rome", rome_.out()) &&
                top_->newRelatedCategory("Roma", rome_, alias_.out()));
  }

  CRefPtr<CCatalogCollection> collection_;
  CRefPtr<CCategories> all_, top_, belowPlaces_;
  CRefPtr<CCategory> places_, rome_, alias_;
};

TEST_F(Categories, ASetKnowsOnlyItsMembersAndNoCategoryMovesBelowItself) {
  CRefPtr<CCategory> found;
  EXPECT_TRUE(all_->getCategory("Rome", found.out()) && found->equals(rome_));
  EXPECT_REFUSED(top_->getCategory("Rome", found.out()), FieldError::kCategoryGone);
  EXPECT_REFUSED(top_->getCategoryByID(rome_->id(), found.out()), FieldError::kNotApplicable);
  EXPECT_TRUE(alias_->getOriginalCategory(found.out()) && found->equals(rome_));
  EXPECT_REFUSED(rome_->getOriginalCategory(found.out()), FieldError::kNoOriginal);

  EXPECT_REFUSED(places_->setParentCategory(rome_), FieldError::kParentNotAllowed);
  EXPECT_TRUE(rome_->setParentCategory(nullptr) && top_->getCategory("Rome", found.out()));
}

TEST_F(Categories, DeletingTakesAliasesAndKidsAlongButNeverTheRoot) {
  CXString name;
  EXPECT_REFUSED(all_->removeCategoryByID(CCategory::kRoot, {}), FieldError::kNotPossible);
  ASSERT_TRUE(top_->removeCategory("Places", {})) << "error " << pendingErrorCode();
  for (CCategory* category : {places_.get(), rome_.get(), alias_.get()}) {
    EXPECT_REFUSED(category->getName(&name), FieldError::kCategoryGone);
  }
  collection_->close();
  EXPECT_REFUSED(rome_->getName(&name), FieldError::kNoCatalog);
}

TEST_F(Categories, KeepWhatLiesBelowOneThatASearchKeepsFromDeletion) {
  int32_t count = 0;
  bool exists = false;
  ASSERT_TRUE(collection_->findCategories("Category Name\tis\tRome", tFindBarMode::kReplace, &count))
      << "error " << pendingErrorCode();
  EXPECT_REFUSED(all_->removeCategoryByID(places_->id(), {}), FieldError::kNotPossible);
  EXPECT_TRUE(SUCCEEDED(collection_->peekICategories()->categoryExists(rome_->id(), &exists)) && exists);
}

TEST_F(Categories, ARecordGetsOriginalsOfItsOwnCatalogOnly) {
  CRefPtr<CRecords> records;
  CRefPtr<CRecord> record;
  CRefPtr<CCategories> assigned;
  ASSERT_TRUE(collection_->getRecords(records.out()) && records->newRecord({}, record.out()) &&
              record->getCategories(assigned.out()));
  CRefPtr<CCategory> found;
  EXPECT_TRUE(assigned->addCategory({}, alias_, nullptr) && assigned->getCategory(0, found.out()) &&
              found->equals(rome_));
  EXPECT_REFUSED(assigned->newCategory(found.out()), FieldError::kCannotCreateInRecord);

  const auto other = newCatalog("Other.kcf");
  ASSERT_TRUE(other->getCategoryTree(top_.out()) && top_->newCategory(found.out()));
  EXPECT_REFUSED(assigned->addCategory({}, found, nullptr), FieldError::kNotApplicable);
}

/// Also when it was filed there before the category became a related one.
TEST_F(Categories, ARecordIsTakenOutThroughAnyThatStandsForItsCategory) {
  CRefPtr<CRecords> records;
  CRefPtr<CCategory> milan, third;
  ASSERT_TRUE(collection_->getRecords(records.out()) && top_->newCategory("Milan", milan.out()) &&
              top_->newRelatedCategory("Third", alias_, third.out()));
  std::vector<CRefPtr<CRecord>> filed(4);
  for (auto& record : filed) {
    CRefPtr<CCategories> assigned;
    ASSERT_TRUE(records->newRecord({}, record.out()) && record->getCategories(assigned.out()) &&
                assigned->addRecordCategory(milan->id()) && record->save());
  }
  ASSERT_TRUE(milan->setOriginalCategory(rome_));
  const std::array through{milan, rome_, alias_, third};
  for (size_t index = 0; index < filed.size(); ++index) {
    CRefPtr<CCategories> assigned;
    int32_t count = 0;
    ASSERT_TRUE(filed[index]->getCategories(assigned.out()) && assigned->countCategory(&count));
    EXPECT_EQ(count, 1);
    EXPECT_TRUE(assigned->removeCategoryByID(through[index]->id(), {}) && assigned->countCategory(&count));
    EXPECT_EQ(count, 0) << index;
  }
}

TEST_F(Categories, AreCopiedAndExportedWithThoseBelowThem) {
  const auto other = newCatalog("Other.kcf");
  CRefPtr<CCategory> copy;
  CRefPtr<CCategories> below;
  ASSERT_TRUE(other->getCategoryTree(top_.out()) && top_->addCategory({}, places_, copy.out()))
      << "error " << pendingErrorCode();
  EXPECT_TRUE(copy->getSubCategories(below.out()) && below->getCategory("Rome", copy.out()));

  ASSERT_TRUE(all_->exportCategories(folder_ / "All.kce", true));
  EXPECT_THAT(folder_.read("All.kce"), HasSubstr("Roma"));
  EXPECT_FALSE(all_->exportCategories(folder_ / "missing/All.kce", true));
  uerIgnoreError();
}

TEST_F(Categories, AURLDoesNotContainItsNamesakes) {
  CRefPtr<CCategory> category;
  for (const char* url : {"ftp://host/a", "ftp://host/ab", "ftp://host/a/b"}) {
    ASSERT_TRUE(top_->newURLDirectoryCategory(url, url, category.out()));
  }
  CListOf<int32_t> ids;
  ASSERT_TRUE(all_->findURLSubCategoryIDs("ftp://host/a", &ids)) << "error " << pendingErrorCode();
  EXPECT_THAT(ids, ElementsAre(category->id()));
}

}  // namespace
