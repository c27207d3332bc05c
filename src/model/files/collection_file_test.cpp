#include "model/files/collection_file.h"

#include <filesystem>

#include "base/product/product_info.h"
#include "base/util/scope_guard.h"
#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/fields/fields_test_support.h"

namespace {

using testing::ElementsAre;

/// The file lists the second record of B, then the first of A, then the first of B.
class CollectionFile : public SessionTest {
 protected:
  void SetUp() override {
    SessionTest::SetUp();
    ASSERT_TRUE(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection_.out()));
    int32_t a = 0;
    int32_t b = 0;
    for (const auto& [name, id] : {std::pair{"A.kcf", &a}, {"B.kcf", &b}}) {
      const auto member = newCatalog(name);
      for (int32_t* recordID : {&first_, &second_}) {
        CInterfacePtr<IAssetTag> record;
        ASSERT_OK(member->peekICatalog()->newAssetTag(record.out()));
        ASSERT_OK(record->saveRecord());
        ASSERT_OK(record->getRecordID(recordID));
      }
      ASSERT_TRUE(collection_->addCatalogCollection(member, id));
    }
    IAssetTagSuperCollection* records = collection_->peekIAssetTagSuperCollection();
    const auto none = newQuery(table_name::kAssetRecords);
    const tRecordRec order[] = {{b, second_}, {a, first_}, {b, first_}};
    ASSERT_OK(none->setQueryType(QueryType::kNoRecords));
    ASSERT_OK(records->findRecords({tQueryRec{kAllCatalogs, none}}, tQueryCombine::kReplace));
    ASSERT_OK(records->setFreesorted());
    int32_t added = 0;
    ASSERT_OK(records->addRecords(order, std::ssize(order), &added));
    ASSERT_TRUE(CCollectionFileMCC::SaveUnicode(nullptr, collection_, path_));
    collection_->reset();
    collection_.release();
  }

  bool load() { return CCollectionFileMCC::LoadUnicode(path_, &spec_, collection_.out(), nullptr); }

  std::vector<int32_t> restore() {
    IAssetTagSuperCollection* records = collection_->peekIAssetTagSuperCollection();
    int32_t count = 0;
    CInterfacePtr<IUnsortedIDList> ids;
    EXPECT_TRUE(CCollectionFileMCC::loadCollectionFromPack(records, nullptr, &spec_.catalogIDs, spec_.filePack));
    EXPECT_OK(records->getCount(&count));
    EXPECT_OK(records->getCatalogRecordIDs(0, 2 * count, ids.out()));
    return id_lists::read(ids).value();
  }

  const CXString path_ = folder_ / "Saved.kfe";
  CRefPtr<CMultiCatalogCollection> collection_;
  CCollectionSpec spec_;
  int32_t first_ = 0;
  int32_t second_ = 0;
};

TEST_F(CollectionFile, KeepsTheFreeOrderAcrossCatalogs) {
  ASSERT_TRUE(load()) << "error " << pendingErrorCode();
  const int32_t a = spec_.catalogIDs[0];
  const int32_t b = spec_.catalogIDs[1];
  EXPECT_THAT(restore(), ElementsAre(b, second_, a, first_, b, first_));
}

TEST_F(CollectionFile, SkipsAMissingCatalogOnlyWhereAUserIsTold) {
  std::filesystem::remove(folder_ / "A.kcf");
  EXPECT_FALSE(load());
  uerIgnoreError();

  ProductInfo product = productInfo();
  const ScopeGuard restoreProduct([before = product] { updSetInfo(before); });
  product.hasUI = true;
  updSetInfo(product);
  const ErrorKeeper keeper;
  ASSERT_TRUE(load()) << "error " << pendingErrorCode();
  EXPECT_TRUE(isPendingError(FieldError::kCollectionIncomplete));
  uerIgnoreError();
  const int32_t b = spec_.catalogIDs[1];
  EXPECT_THAT(restore(), ElementsAre(b, second_, b, first_));
}

}  // namespace
