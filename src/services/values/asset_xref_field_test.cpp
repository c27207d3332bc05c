#include "services/values/asset_xref_field.h"

#include <gtest/gtest.h>

namespace {

TEST(AssetXRefField, SurvivesStoringAndLosesAnAssetWithItsLastReference) {
  const std::vector<uint8_t> elsewhere = {1, 2};
  CAssetXRefField built;
  built.appendAssetXRefThisCatalog(u"a", 1, kContainmentRelation);
  built.appendAssetXRefThisCatalog(u"a", 1, kDefaultXRefRelation);
  built.appendAssetXRef(u"a", elsewhere, 2, kDefaultXRefRelation);
  built.appendAssetXRefThisCatalog(u"A", 3, kContainmentRelation);

  CAssetXRefField field;
  ASSERT_TRUE(field.setData(built.getData()));
  size_t references = 0;
  field.countXRefIndAssetRefs(0, &references);
  EXPECT_EQ(std::pair(field.countXRefAssets(), references), std::pair(size_t{2}, size_t{2}));
  EXPECT_FALSE(field.findAssetXRef({}, 2));

  field.removeXRefAssetByReleation(kContainmentRelation);
  EXPECT_EQ(field.countXRefAssets(), 1U);
  EXPECT_TRUE(field.removeAssetXRef(elsewhere, CAssetXRefField::kAnyRecord));
  EXPECT_TRUE(field.getData().empty());
}

}  // namespace
