/*
 * Runs whole asset actions, from processing through packaging to the destination, and checks the
 * files they leave. The fixture stores an action under a new name; a CActionManager then prepares
 * it, takes the assets one by one, processes what it has collected and stores the results, in that
 * order. Sample modules that fail, cancel or hand back their input on request bring about the
 * awkward cases. The originals hold `1` and `2`, so `12` shows that both arrived, in order.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "base/com/registry.h"
#include "base/values/pack_access.h"
#include "cataloging/actions/action_manager.h"
#include "cataloging/assets/asset.h"
#include "cataloging/assets/environments.h"
#include "platform/system/folders.h"
#include "services/sets/asset_actions.h"
#include "services/values/asset_collections.h"
#include "tests/support/started_model.h"
#include "tests/support/temp_folder.h"
#include "tests/workers/sample_converter.h"

namespace {

namespace fs = std::filesystem;
using Packs = std::vector<CInterfacePtr<IPack>>;

CInterfacePtr<IPack> stepsOf(const CLSID& module, const Packs& configurations) {
  const auto steps = newListPack();
  for (const auto& configuration : configurations) {
    // The count is taken before the step is added, so positions run 0, 1, 2.
    steps->listAppendPack(packs::record("Pos "_fcc, packs::count(steps), option_key::kModuleID, module.toString(),
                                        "Conf"_fcc, configuration.get()));
  }
  return steps;
}

int countActionFolders() {
  int count = 0;
  for (const auto& entry : fs::directory_iterator(platform::temporaryFolder())) {
    // Links are left out, because a test puts one there under such a name itself.
    count += entry.path().filename().string().starts_with("PictaraAction_") && !entry.is_symlink();
  }
  return count;
}

// Members are made in the order of their declaration: the converter is registered before the model
// starts, and the folder exists before the originals are written into it.
class AssetActions : public testing::Test {
 protected:
  /// The steps are given by their parameters. By default the results go to `target`.
  CXString define(const Packs& processors, const Packs& packagers, const CLSID& destination = CLSID_NativeFileStore) {
    // A new name each time lets one test define several actions.
    const CXString name = GUID::generate().toString();
    const auto place = packs::record("WPrm"_fcc, packs::record("Path"_fcc, CXString(target.path())));
    const auto levels =
        packs::record("AAPr"_fcc, stepsOf(CLSID_SampleConverter, processors), "AAPa"_fcc,
                      stepsOf(CLSID_SamplePackager, packagers), "AASa"_fcc, stepsOf(destination, {place}));
    CRefPtr<CAssetActions> actions;
    EXPECT_TRUE(CAssetActions::createAssetActions(model.session, false, actions.out()) &&
                actions->createSet(name, false, levels));
    return name;
  }

  /// Takes both originals through all but the destination.
  bool process(CActionManager& manager, const CXString& action) {
    CInterfacePtr<IAssetTag> record;
    EXPECT_EQ(collection->peekICatalog()->newAssetTag(record.out()), S_OK);
    EXPECT_TRUE(manager.prepareAction(model.session, nullptr, &action, nullptr));
    CAppEnv* env = cataloging::environmentOf(model.session, {});
    for (const std::string& path : originals) {
      // Stops at the first asset that fails, without processing those collected so far.
      if (!manager.processAsset(env, record, cataloging::accessFromString(env, path), nullptr)) return false;
    }
    return manager.processCollectedAssets();
  }

  // Call this after the manager is gone: while it lives, its temporary folders do too.
  void expectNoTraces() const {
    EXPECT_EQ(countActionFolders(), 0);
    EXPECT_EQ(folder.read("one") + folder.read("two"), "12");
  }

  const bool registered = comregRegisterModule(SAMPLE_CONVERTER);
  StartedModel model;
  const TestCatalog catalog;
  const CRefPtr<CCatalogCollection> collection = model.collectionOf(catalog);
  TempFolder folder;
  TempFolder target;
  const std::string originals[2] = {folder.write("one", "1"), folder.write("two", "2")};
  const CInterfacePtr<IPack> plain = newRecordPack();
};

TEST_F(AssetActions, LeaveTheOriginalsAndNoTemporaryFolderAlsoAfterACancel) {
  // Somebody else has taken the first name.
  fs::create_directory_symlink(folder.path(), platform::temporaryFolder() + "/PictaraAction_0");
  const CXString action =
      define({plain, plain, packs::record(kHandBackKey, true), packs::record(kHandBackKey, false)}, {});
  // The cancelled run must come first, as the target is still empty then; the second run fills it.
  for (const bool cancel : {true, false}) {
    {
      // The inner scope ends the manager's life, and with it its folders, before the traces are
      // looked for.
      CActionManager manager;
      ASSERT_TRUE(process(manager, action));
      // The planted link is not among the two.
      EXPECT_EQ(countActionFolders(), 2);
      if (cancel) manager.cancel();
      EXPECT_EQ(manager.storeResults(nullptr, nullptr), !cancel);
    }
    expectNoTraces();
    EXPECT_EQ(fs::is_empty(target.path()), cancel);
  }
  EXPECT_EQ(target.read("one") + target.read("two"), "12");
}

TEST_F(AssetActions, LeaveNoTracesWhateverTheirModulesDo) {
  const struct {
    const char* what;
    Packs processors, packagers;
    bool succeeds;
  } cases[] = {
      {"a processor fails half way", {plain, packs::record(kGiveUpKey, true)}, {}, false},
      {"the packager fails half way", {plain}, {packs::record(kGiveUpKey, true)}, false},
      {"the packager is cancelled", {plain}, {packs::record(kGiveUpKey, false)}, false},
      {"an original is said to be new", {packs::record(kHandBackKey, false, kClaimNewKey, true)}, {plain}, true},
  };
  // Only the last case succeeds. It has to stay last, since the target must be empty after each of
  // the others.
  for (const auto& run : cases) {
    SCOPED_TRACE(run.what);
    {
      CActionManager manager;
      // A failure may come from either call, and nothing is stored once processing has failed.
      EXPECT_EQ(process(manager, define(run.processors, run.packagers)) && manager.storeResults(nullptr, nullptr),
                run.succeeds);
    }
    expectNoTraces();
    EXPECT_EQ(fs::is_empty(target.path()), !run.succeeds);
  }
  EXPECT_EQ(target.read("package"), "12");
}

TEST_F(AssetActions, StoreAllOthersWhicheverAssetFails) {
  const CXString action = define({plain}, {plain});
  CInterfacePtr<IAssetTag> record;
  ASSERT_EQ(collection->peekICatalog()->newAssetTag(record.out()), S_OK);
  CAppEnv* env = cataloging::environmentOf(model.session, {});
  // The file must exist while its access is made; it is removed right after, so that the failure
  // comes in processAsset.
  const std::string gone = folder.write("gone", "3");
  const auto missing = cataloging::accessFromString(env, gone);
  fs::remove(gone);
  // Puts the missing file before, between and behind the two originals, at positions 0, 1 and 2.
  for (size_t failing = 0; failing <= std::size(originals); ++failing) {
    CActionManager manager;
    ASSERT_TRUE(manager.prepareAction(model.session, nullptr, &action, nullptr));
    std::vector assets{cataloging::accessFromString(env, originals[0]),
                       cataloging::accessFromString(env, originals[1])};
    assets.insert(assets.begin() + failing, missing);
    for (const auto& asset : assets) {
      // The return value tells about this one asset only; the manager goes on with the rest.
      EXPECT_EQ(manager.processAsset(env, record, asset, nullptr), !isSameObject(asset, missing));
    }
    EXPECT_TRUE(manager.processCollectedAssets() && manager.storeResults(nullptr, nullptr)) << failing;
    EXPECT_EQ(target.read("package"), "12") << failing;
    // Otherwise the next round could find this round's package and pass without storing one.
    fs::remove(target / "package");
  }
  CActionManager manager;
  ASSERT_TRUE(manager.prepareAction(model.session, nullptr, &action, nullptr));
  EXPECT_FALSE(manager.processAsset(env, record, missing, nullptr));
  // With no asset collected at all, there is nothing to process, and that counts as a failure.
  EXPECT_FALSE(manager.processCollectedAssets());
  // Drops the error that the expected failure has left pending.
  uerIgnoreError();
}

TEST_F(AssetActions, HandOutLastingCopiesWhenTheDestinationNamesNoResultsOrFail) {
  const CXString action = define({plain}, {plain}, CLSID_SamplePackager);
  const auto results = makeObject<CAssetCollection2>();
  const auto run = [&](const CXString* into) {
    CActionManager manager;
    int32_t count = 0;
    const bool stored = process(manager, action) && manager.storeResults(results, into);
    // `stored` counts as 0 or 1. The collection serves all three runs, so the last one also shows
    // that earlier results do not add up.
    EXPECT_TRUE(SUCCEEDED(results->GetCount(&count)) && count == stored);
    return stored;
  };
  const std::string desktop = platform::homeFolder() + "/Desktop";
  // A plain file in the place of the desktop folder makes storing fail when no folder is given.
  std::ofstream(desktop) << "no folder";
  EXPECT_FALSE(run(nullptr));
  uerIgnoreError();

  fs::remove(desktop);
  fs::create_directory(desktop);
  const CXString chosen = target.path();
  // A given folder takes precedence, and the desktop stays empty; the next run without one uses
  // the desktop.
  EXPECT_TRUE(run(&chosen) && fs::is_empty(desktop));
  EXPECT_EQ(target.read("package"), "12");
  EXPECT_TRUE(run(nullptr) && fs::exists(desktop + "/package"));
  // The copies must last although the manager's temporary folders are gone.
  expectNoTraces();
}

TEST_F(AssetActions, CountAsCancelledWhenNobodyCanChooseAmongModules) {
  CActionManager manager;
  // Neither an action nor a user interface to choose one: the prepared manager then reports a
  // cancel, not an ordinary error.
  ASSERT_TRUE(manager.prepareAction(model.session, nullptr, nullptr, nullptr));
  EXPECT_EQ(errorOfCall(manager.storeResults(nullptr, nullptr)), static_cast<int32_t>(Error::kUserCancel));
  EXPECT_TRUE(manager.isCancelled());
}

TEST_F(AssetActions, RenamingChangesOnlyTheStartOfASideFilesName) {
  const auto asset = makeObject<CAsset>();
  folder.write("a.tag", "side");
  ASSERT_TRUE(asset->initialize(nullptr, model.session, folder.write("a", "data"), {}, true));
  // The name `a.tag` holds a second `a`. Replacing each of them would give `b.tbg`, not `b.tag`.
  ASSERT_TRUE(asset->rename(u"b", false));
  EXPECT_EQ(folder.read("b.tag"), "side");
}

}  // namespace
