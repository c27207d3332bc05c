// Cataloging an asset that holds others, and cataloging it again.
#include <gmock/gmock.h>

#include <filesystem>

#include "base/com/registry.h"
#include "base/values/pack_access.h"
#include "cataloging/actions/action_manager.h"
#include "cataloging/run/sub_asset_links.h"
#include "interfaces/assets/zip_assets.h"
#include "model/record/record_list.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/selection_helper.h"
#include "platform/system/file_system.h"
#include "services/sets/asset_actions.h"
#include "services/values/asset_xref_field.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"
#include "tests/workers/sample_converter.h"

namespace {

using namespace cataloging;
using testing::ElementsAre;

// A base class and not a member, because bases are built in order: the module is registered before
// CatalogingTest is constructed.
struct SampleModule {
  const bool registered = comregRegisterModule(SAMPLE_CONVERTER);
};

// In the reports of a run the container comes first and its contents follow, so reports[0] is the
// archive or book.
class SubAssets : public SampleModule, public CatalogingTest {
 protected:
  /// Answers the records whose assets have gone.
  std::vector<int32_t> catalogAgain(int32_t container, IAssetAccess* asset) {
    CRecordList orphans;
    int32_t catalogID = 0;
    EXPECT_TRUE(duGetDatabaseID(catalog(), &catalogID));
    // Catalogs into the container's existing record with a new CCataloger, so nothing is carried
    // over from the first run except what the catalog holds.
    EXPECT_TRUE(
        CCataloger(env_, catalog(), categories())
            .CatalogAsset(model_.session, record(container), asset, nullptr, true, &orphans, CCataloger::kNoCategory));
    const auto ids = orphans.recordIDs(catalogID);
    // Copied into a vector that does not depend on the local record list.
    return {ids.begin(), ids.end()};
  }
};

// The folder "book.txt.parts" passes for the contents of book.txt, so one run gives three records.
// After 2.txt is deleted, a second run must name its record as an orphan and drop it from the
// container's links, while 1.txt stays linked.
TEST_F(SubAssets, AreLinkedBothWaysAndOfferedForDeletionOnceTheyHaveGone) {
  for (const char* name : {"book.txt", "book.txt.parts/1.txt", "book.txt.parts/2.txt"}) files_.write(name, "text");
  // Only as an active store is the sample converter asked what book.txt holds.
  ASSERT_EQ(env_->assetStoreMgr->SetStoreActive(CLSID_SampleConverter, true), S_OK);
  const auto book = access("book.txt");
  const auto reports = run("book.txt");
  ASSERT_EQ(reports.size(), 3u);
  const int32_t container = reports[0].recordID;
  const int32_t kept = reports[1].recordID;
  const int32_t gone = reports[2].recordID;
  // Looks records up by ID when asked, so the same object serves before and after the second run.
  const SubAssetLinks links(env_, [this](int32_t id) { return record(id); });
  EXPECT_THAT(links.recordsBelow(record(container)), ElementsAre(kept, gone));
  CAssetXRefField masters;
  // The link upwards: the part's field of master assets must name the container.
  EXPECT_TRUE(masters.initFromAssetTagField(record(kept), record_field_uid::kRelatedMasterAssets) &&
              masters.findAssetXRef({}, container));

  ASSERT_EQ(access("book.txt.parts/2.txt")->Delete(), S_OK);
  EXPECT_THAT(catalogAgain(container, book), ElementsAre(gone));
  EXPECT_THAT(links.recordsBelow(record(container)), ElementsAre(kept));
}

// While the store is off, nobody can look into the archive, so a member that is not found may
// still be there. No record may be offered for deletion until the store is on again.
TEST_F(SubAssets, AreLeftAloneWhileTheirStoreIsOff) {
  files_.write("a.txt", "text");
  files_.write("b.txt", "text");
  // The cd makes zip store bare names without the folder's path. A missing zip tool gives a
  // non-zero status and ends the test here.
  ASSERT_EQ(std::system(("cd '" + files_.path() + "' && zip -q x.zip a.txt b.txt").c_str()), 0);
  const auto reports = run("x.zip");
  ASSERT_EQ(reports.size(), 3u);
  ASSERT_EQ(std::system(("cd '" + files_.path() + "' && zip -qd x.zip b.txt").c_str()), 0);
  const auto archive = access("x.zip");
  env_->assetStoreMgr->SetStoreActive(CLSID_ZipArchiveStore, false);
  EXPECT_THAT(catalogAgain(reports[0].recordID, archive), ElementsAre());
  env_->assetStoreMgr->SetStoreActive(CLSID_ZipArchiveStore, true);
  // Only now does the missing b.txt count: it was the second member, so its record is reports[2].
  EXPECT_THAT(catalogAgain(reports[0].recordID, archive), ElementsAre(reports[2].recordID));
}

TEST_F(SubAssets, AreMovedOutOfAnArchiveThatKeepsThem) {
  files_.write("a.txt", "text");
  ASSERT_EQ(std::system(("cd '" + files_.path() + "' && zip -q x.zip a.txt").c_str()), 0);
  const auto reports = run("x.zip");
  ASSERT_EQ(reports.size(), 2u);
  const TempFolder target;
  CInterfacePtr<IAssetAccess> folder;
  ASSERT_EQ(env_->assetStoreMgr->CreateFileAssetAccess(target.path(), folder.out()), S_OK);
  // A named variable, because the helper gets a pointer to it.
  const std::vector ids{reports[1].recordID};
  EXPECT_TRUE(CSelectionHelper(model_.session, env_, catalog(), collection_->peekIAssetTagCollection(), categories(),
                               &ids, folder, false)
                  .MoveSelectedAssets(false, nullptr));
  // The record must point to the new file. The a.txt that was zipped still lies in the other
  // folder, so the content alone would not prove where the asset is.
  EXPECT_EQ(localFilePath(accessOf(env_, record(ids[0]))), CXString(target / "a.txt"));
  EXPECT_EQ(target.read("a.txt"), "text");
}

// The container and the file inside it give two reports, and both records must be in a category
// named after the container.
TEST_F(SubAssets, AMacBinaryFileSharesACategoryWithTheFileInIt) {
  std::filesystem::copy(MAC_BINARY_FIXTURE, files_ / "hafen.bin");
  const auto reports = run("hafen.bin");
  ASSERT_EQ(reports.size(), 2u);
  for (const Report& report : reports) {
    EXPECT_THAT(categoryNames(record(report.recordID)), testing::Contains(CXString("hafen.bin")));
  }
}

// The original is deleted before the action runs and no asset is passed on, so the saved picture
// can only come from the record.
TEST_F(SubAssets, TheThumbnailsOfRecordsAreSavedWithoutTheirOriginals) {
  const auto picture = makePicture(quadrantArguments(64, 48), "png");
  // Passed with its size, because PNG data contains zero bytes.
  files_.write("photo.png", {reinterpret_cast<const char*>(picture.data()), picture.size()});
  const auto reports = run("photo.png");
  ASSERT_EQ(reports.size(), 1u);
  ASSERT_EQ(access("photo.png")->Delete(), S_OK);

  const TempFolder target;
  const CXString action = u"Save Thumbnails";
  const CXString folder = target.path();
  CActionManager manager;
  // An action goes through fixed steps: prepare, process each record, process what was collected,
  // then store. The target folder is given only to the last one.
  ASSERT_TRUE(manager.prepareAction(model_.session, nullptr, &action, nullptr));
  ASSERT_TRUE(manager.processAsset(env_, record(reports[0].recordID), nullptr, nullptr));
  ASSERT_TRUE(manager.processCollectedAssets() && manager.storeResults(nullptr, &folder));
  const std::string saved = target.read("photo.jpg");
  // The PNG's thumbnail is saved as a JPEG; its size must still be 64x48.
  const auto size = convertPicture(bytesOf(saved), "-format %wx%h", "info");
  EXPECT_EQ(std::string(size.begin(), size.end()), "64x48");
}

// Both a.dng and a.jpg go with a.xmp. The folder must end up with exactly three files, so the
// shared one is neither lost nor stored twice under another name.
TEST_F(SubAssets, PicturesOfAnArchiveThatShareAnXmpFileKeepItInAnAssetAction) {
  for (const char* name : {"a.dng", "a.jpg", "a.xmp"}) files_.write(name, name);
  // The XMP file is put between the two pictures, so one picture comes before it and one after.
  ASSERT_EQ(std::system(("cd '" + files_.path() + "' && zip -q x.zip a.dng a.xmp a.jpg").c_str()), 0);
  const auto reports = run("x.zip");
  ASSERT_EQ(reports.size(), 4u);

  const TempFolder target;
  const CXString folder = target.path();
  // A new GUID as the name cannot clash with an action that exists already.
  const CXString action = GUID::generate().toString();
  CRefPtr<CAssetActions> actions;
  const auto store = packs::record("Pos "_fcc, 0, option_key::kModuleID, CLSID_NativeFileStore.toString());
  // The action's list has a single entry, which names the native file store as its module.
  const auto stores = newListPack();
  stores->listAppendPack(store);
  ASSERT_TRUE(CAssetActions::createAssetActions(model_.session, false, actions.out()) &&
              actions->createSet(action, false, packs::record("AASa"_fcc, stores.get())));
  CActionManager manager;
  ASSERT_TRUE(manager.prepareAction(model_.session, nullptr, &action, nullptr));
  // Skips reports[0], the archive itself, and leaves its three members.
  for (const Report& report : std::span(reports).subspan(1)) {
    const auto member = record(report.recordID);
    ASSERT_TRUE(manager.processAsset(env_, member, accessOf(env_, member), nullptr));
  }
  ASSERT_TRUE(manager.processCollectedAssets() && manager.storeResults(nullptr, &folder));
  EXPECT_THAT(platform::listFolder(target.path()).value(), ElementsAre("a.dng", "a.jpg", "a.xmp"));
}

}  // namespace
