#include "cataloging/modules/native_modules.h"

#include <gtest/gtest.h>

#include "base/language/language.h"
#include "cataloging/assets/asset.h"
#include "cataloging/assets/asset_error.h"
#include "cataloging/modules/native_module.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/values/data_stream.h"
#include "tests/support/started_model.h"

namespace {

class NativeModules : public testing::Test {
 protected:
  void SetUp() override { ASSERT_TRUE(modules->initialize(model.session, CXString())); }

  StartedModel model;
  const CRefPtr<CNativeModules> modules = makeObject<CNativeModules>();
};

TEST_F(NativeModules, ListTheStoresBeforeTheFilters) {
  int32_t count = 0;
  ASSERT_TRUE(modules->countNativeModules(&count));
  CRefPtr<CNativeModule> module;
  std::vector<bool> isFilter;
  for (int32_t index = 0; index < count; ++index) {
    CXString name;
    ASSERT_TRUE(modules->getNativeModule(index, module.out()));
    EXPECT_TRUE(module->getName(kLanguageEnglish, &name) && !name.isEmpty());
    isFilter.push_back(module->supportsType(ModuleKind::kFilter));
  }
  EXPECT_TRUE(count > 0 && !isFilter.front() && isFilter.back() && std::ranges::is_sorted(isFilter));
  EXPECT_EQ(errorOfCall(modules->getNativeModule(count, module.out())), static_cast<int32_t>(AssetError::kBadIndex));
  EXPECT_EQ(errorOfCall(modules->getNativeModule(CLSID{}, module.out())),
            static_cast<int32_t>(AssetError::kModuleNotFound));
}

TEST_F(NativeModules, AStoreResolvesItsOwnReferences) {
  const TempFolder folder;
  const auto asset = makeObject<CAsset>();
  ASSERT_TRUE(asset->initialize(nullptr, model.session, CXString(folder.write("a.txt", "a")), {}, true));
  CRefPtr<CNativeModule> store;
  ASSERT_TRUE(modules->getNativeModule(CLSID_WindowsFileStore, store.out()));
  EXPECT_TRUE(store->supportsType(ModuleKind::kAssetStore));

  CInterfacePtr<IDataStream> reference;
  CRefPtr<CAsset> resolved;
  bool same = false;
  ASSERT_TRUE(store->createAssetReferenceData(asset, reference.out()));
  ASSERT_TRUE(store->resolveAssetReferenceData(reference, 0, nullptr, resolved.out()));
  EXPECT_EQ(resolved->access()->IsSameAsset(asset->access(), &same), S_OK);
  EXPECT_TRUE(same);

  bool isSideFile = true;
  EXPECT_TRUE(store->isMetadataAsset(asset, &isSideFile) && !isSideFile);
  EXPECT_TRUE(store->getMetadataAsset(asset, resolved.out()) && !resolved);
}

}  // namespace
