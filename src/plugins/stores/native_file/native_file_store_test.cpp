#include <gtest/gtest.h>

#include <filesystem>

#include "cataloging/assets/environments.h"
#include "services/values/asset_collections.h"
#include "tests/support/started_model.h"
#include "tests/support/temp_folder.h"

#include "base/values/pack_access.h"

namespace {

TEST(NativeFileStore, CopiesAllOfTheAssetsOrNone) {
  const StartedModel model;
  const TempFolder folder;
  const TempFolder target;
  CAppEnv* env = cataloging::environmentOf(model.session, {});
  const auto action = cataloging::getEnabledModule(env, CLSID_NativeFileStore, ModuleRole::kStore).as<IAssetAction>();
  ASSERT_TRUE(action);
  const auto place = packs::record("Path"_fcc, CXString(target.path()));
  const auto parameters = packs::record("WPrm"_fcc, place.get()).as<IPackSDK>();
  const auto assets = makeObject<CAssetCollection2>();
  const auto results = makeObject<CAssetCollection2>();
  for (const char* name : {"a", "b"}) assets->Append(cataloging::accessFromString(env, folder.write(name, name)));
  int32_t count = 0;

  std::filesystem::remove(folder / "b");
  EXPECT_TRUE(FAILED(action->RunAction(assets, parameters, false, results)));
  EXPECT_TRUE(std::filesystem::is_empty(target.path()));
  uerIgnoreError();

  folder.write("b", "b");
  ASSERT_EQ(action->RunAction(assets, parameters, false, results), S_OK);
  EXPECT_EQ(target.read("a") + target.read("b"), "ab");
  results->GetCount(&count);
  EXPECT_EQ(count, 2);
}

}  // namespace
