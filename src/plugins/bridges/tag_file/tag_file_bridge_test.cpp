#include "plugins/bridges/tag_file/tag_file_bridge.h"
#include "base/pack/pack.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"

namespace {

CInterfacePtr<IAssetConvert> bridge() {
  comregGetComponentsOfCategory(CATID_AssetStore);
  return createInstance<IAssetConvert>(CLSID_TagFileBridge);
}

CXString convert(IAssetAccess* asset, const CXString& conversion) {
  CInterfacePtr<IAssetAccess> result;
  CXString name;
  if (SUCCEEDED(bridge()->Convert(asset, 0, conversion, result.out()))) result->GetName(&name);
  return name;
}

TEST(TagFileBridge, LeadsBothWaysButOnlyForRealTagFiles) {
  Pack tags = Pack::record();
  ASSERT_TRUE(tags.putPack("CMet"_fcc, Pack::list()));
  const auto tagFile = memoryAsset(u"a.indd.tag", tags.bytes());
  const auto lookAlike = memoryAsset(u"price.tag", bytesOf(std::string("12 euros")));

  EXPECT_EQ(convert(lookAlike, u"GetMetadata"), u"price.tag.tag");
  EXPECT_EQ(convert(lookAlike, u"GetAsset"), u"");
  EXPECT_EQ(convert(tagFile, u"GetMetadata"), u"");
  EXPECT_EQ(convert(tagFile, u"GetAsset"), u"a.indd");
  EXPECT_FAILS(bridge()->Convert(tagFile, 0, u"Other", nullptr), TagFileError::kUnknownConversion);
}

}  // namespace
