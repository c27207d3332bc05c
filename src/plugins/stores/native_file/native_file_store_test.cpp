/*
 * Runs the copy action on real files in temporary folders, with a started model supplying the
 * environment and its modules. The tests check that a failed run leaves nothing behind, that
 * companions keep a common name, and where the keyboard focus of the parameters dialog starts. Two
 * further tests cover what the action rests on: result files that appear only when kept, and the
 * registry of components.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "cataloging/assets/environments.h"
#include "model/session/app_env.h"
#include "services/values/asset_collections.h"
#include "tests/support/gui.h"
#include "tests/support/started_model.h"
#include "tests/support/temp_folder.h"

#include "base/com/registry.h"
#include "base/file/awaited_files.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "framework/controls/control.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "platform/system/file_system.h"
#include "plugins/sdk/processor/result_asset.h"

namespace {

using namespace std::string_view_literals;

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

  // The file goes after its asset was made, so the run gets as far as copying b and fails there.
  // The target must then be empty, although a could be copied.
  std::filesystem::remove(folder / "b");
  EXPECT_TRUE(FAILED(action->RunAction(assets, parameters, false, results)));
  EXPECT_TRUE(std::filesystem::is_empty(target.path()));
  uerIgnoreError();

  folder.write("b", "b");
  ASSERT_EQ(action->RunAction(assets, parameters, false, results), S_OK);
  EXPECT_EQ(target.read("a") + target.read("b"), "ab");
  results->GetCount(&count);
  // The failed run used the same collection, so a count of 2 also shows that it appended nothing;
  // otherwise there would be more.
  EXPECT_EQ(count, 2);
}

TEST(NativeFileStore, APictureKeepsItsXmpFileWhereARecordWaitsForOneOfThatName) {
  const StartedModel model;
  const TempFolder folder;
  const TempFolder target;
  CAppEnv* env = cataloging::environmentOf(model.session, {});
  const auto action = cataloging::getEnabledModule(env, CLSID_NativeFileStore, ModuleRole::kStore).as<IAssetAction>();
  const auto place = packs::record("Path"_fcc, CXString(target.path()));
  const auto assets = makeObject<CAssetCollection2>();
  assets->Append(cataloging::accessFromString(env, folder.write("a.nef", "a")));
  // Appended as a companion, the XMP file forms one family with the picture, which is why both
  // must be renamed together.
  assets->appendCompanion(cataloging::accessFromString(env, folder.write("a.xmp", "of a")));
  // Claims a.xmp in the target while no such file exists there. The name a.nef is free, but its
  // companion can't have the matching one, so both move on to a1.
  const AwaitedFiles awaited([&](const std::string& path) { return path == target / "a.xmp"; });
  ASSERT_EQ(action->RunAction(assets, packs::record("WPrm"_fcc, place.get()).as<IPackSDK>(), false, nullptr), S_OK);
  EXPECT_EQ(platform::listFolder(target.path()).value(), (std::vector<std::string>{"a1.nef", "a1.xmp"}));
  EXPECT_EQ(target.read("a1.nef") + target.read("a1.xmp"), "aof a");
}

TEST(NativeFileStore, TheKeyboardStartsWhereTheFolderIsChosen) {
  const TestProgram program;
  const StartedModel model;
  CAppEnv* env = cataloging::environmentOf(model.session, {});
  const auto action =
      cataloging::getEnabledModule(env, CLSID_NativeFileStore, ModuleRole::kStore).as<IParametersDialog>();
  CXString start;
  // Has to be set up before `EditParameters`, which doesn't return until the dialog closes. The
  // function runs while the dialog is open, notes the title of the control with the focus, and
  // ends it with Escape, so the call below reports a failure.
  thenRun([&start] {
    const auto* control = dynamic_cast<ZT_Control*>(ZT_M_Commander::GetCurrentTarget());
    if (control) start = control->GetTitle();
    pressKey("Escape");
  });
  const auto parameters = newRecordPack().as<IPackSDK>();
  EXPECT_TRUE(FAILED(action->EditParameters(parameters, newRecordPack().as<IPackSDK>())));
  EXPECT_TRUE(start.contains(u"Choose")) << start.toUtf8();
  uerIgnoreError();
}

TEST(ResultAsset, AppearsWholeOrNotAtAll) {
  const StartedModel model;
  const TempFolder folder;
  CAppEnv* env = cataloging::environmentOf(model.session, {});
  const auto target = cataloging::accessFromString(env, folder.path());
  const TargetFile file{u"a.txt", u"txt"};
  {
    ResultAsset dropped(env->assetStoreMgr, target, file);
    const auto stream = dropped.openForWriting();
    ASSERT_TRUE(stream && streams::write(stream, bytesOf("half"sv)) && SUCCEEDED(stream->flush()));
    // The name is taken by an empty file from the start, while the data written so far isn't
    // visible under it. Leaving the block without `keep` removes that file as well.
    EXPECT_EQ(folder.read("a.txt"), "");
    EXPECT_TRUE(std::filesystem::exists(folder / "a.txt"));
  }
  EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
  // The same name is free again after the dropped attempt, so this one becomes a.txt and not
  // a1.txt.
  ResultAsset kept(env->assetStoreMgr, target, file);
  ASSERT_TRUE(streams::write(kept.openForWriting(), bytesOf("whole"sv)));
  EXPECT_TRUE(kept.keep());
  EXPECT_EQ(folder.read("a.txt"), "whole");
  // Now a.txt is taken, so the same request gets a1.txt. It is kept although nothing was written
  // to it.
  EXPECT_TRUE(ResultAsset(env->assetStoreMgr, target, file).keep());
  EXPECT_TRUE(std::filesystem::exists(folder / "a.txt") && std::filesystem::exists(folder / "a1.txt"));
}

TEST(PlugIns, AreAllKnownWhicheverKindIsAskedForFirst) {
  // Only the order matters here, so the result is ignored: a lookup by category comes first, and a
  // class asked for by its id must still be found afterwards.
  comregGetComponentsOfCategory(CATID_AssetStore);
  EXPECT_TRUE(createInstance<IPlugInModule>(CLSID_TextReader));
}

}  // namespace
