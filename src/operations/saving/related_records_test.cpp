/*
 * Edits the related assets of one photo in a test catalog and reads the outcome from the other
 * side. Changes go through editRelations on the photo's kRelatedSubAssets, while relationTo looks
 * for the photo in the partner's kRelatedMasterAssets. The steps share one catalog and build on
 * each other, so their order matters.
 */
#include "operations/saving/related_records.h"

#include <gtest/gtest.h>

#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "operations/saving/record_finder.h"
#include "tests/support/catalog_object.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"

using namespace record_field_uid;

namespace {

TEST(RelatedRecords, ThatStayRelatedAreLeftAlone) {
  const StartedModel model;
  TestCatalogObject catalog;
  CAppEnv* env = nullptr;
  ASSERT_TRUE(model.session->getDefaultAppEnvByICatalog(catalog.catalog, &env));
  const int32_t photo = catalog.addRecord("photo");
  const int32_t first = catalog.addRecord("first");
  const int32_t second = catalog.addRecord("second");
  const auto find = [&](int32_t id) { return RecordFinder(catalog.catalog).find(id); };
  const auto edit = [&](const std::function<bool(CAssetXRefField&)>& change) {
    EXPECT_TRUE(editRelations(env, find(photo), kRelatedSubAssets, tWriteMetaMode::kNeverAsk, false, change));
  };
  const auto relate = [&](int32_t id, const GUID& relation) {
    edit([&](CAssetXRefField& value) {
      value.appendAssetXRefThisCatalog("variant", id, relation);
      return true;
    });
  };
  // Nullopt means that the record doesn't list the photo among its masters. The record is found
  // anew on every call, so the answer doesn't come from an object loaded before the edit.
  const auto relationTo = [&](int32_t id) {
    CAssetXRefField masters;
    std::optional<GUID> relation;
    EXPECT_TRUE(masters.initFromAssetTagField(find(id), kRelatedMasterAssets));
    masters.enumerateXRefAssets([&](const CXString&, const CAssetXRefField::Reference& one) {
      if (one.recordID == photo) relation = one.relation;
      return true;
    });
    return relation;
  };

  // An old date serves as the probe: a needless save of the first record that renews its
  // modification date would replace 1,000,000,000.
  constexpr uint32_t kLongAgo = 1'000'000'000;
  relate(first, kVariantRelation);
  const auto record = find(first);
  ASSERT_OK(record.as<IAssetInformation>()->setDate(kRecordModified, kLongAgo));
  ASSERT_OK(record->saveRecord());
  relate(second, kVariantRelation);
  uint32_t modified = 0;
  EXPECT_OK(find(first).as<IAssetInformation>()->getDate(kRecordModified, &modified));
  EXPECT_EQ(modified, kLongAgo) << "saved without a reason";
  EXPECT_EQ(relationTo(second), kVariantRelation);

  edit([&](CAssetXRefField& value) { return value.removeAssetXRefThisCatalog(second); });
  EXPECT_EQ(relationTo(second), std::nullopt);
  edit([&](CAssetXRefField& value) { return value.removeAssetXRefThisCatalog(first); });
  // The former variant comes back under another relation, so a leftover of the old entry would
  // show here.
  relate(first, kAlternateRelation);
  EXPECT_EQ(relationTo(first), kAlternateRelation);

  const int32_t page = catalog.addRecord("page");
  edit([&](CAssetXRefField& value) {
    value.appendAssetXRefThisCatalog("page", page, kContainmentRelation);
    return true;
  });
  EXPECT_TRUE(editRelations(env, find(page), kRelatedMasterAssets, tWriteMetaMode::kNeverAsk, false,
                            [&](CAssetXRefField& value) {
                              value.appendAssetXRefThisCatalog("photo", photo, kContainmentRelation);
                              return true;
                            }));
  // The page now is both contained and a variant. Removing it from the photo's list must take back
  // the variant and leave the containment that the page itself was given above.
  relate(page, kVariantRelation);
  edit([&](CAssetXRefField& value) { return value.removeAssetXRefThisCatalog(page); });
  EXPECT_EQ(relationTo(page), kContainmentRelation) << "no variant any more, but still a page";
}

}  // namespace
