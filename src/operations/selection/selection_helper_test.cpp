#include "operations/selection/selection_helper.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>

#include "base/error/error.h"
#include "base/util/scope_guard.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/selection/selection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "operations/operations_error.h"
#include "operations/selection/jpeg_orientation.h"
#include "operations/selection/linked_url.h"
#include "operations/selection/versions.h"
#include "platform/com/com_object.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"
#include "tests/support/versioned_asset.h"

namespace {

using records_testing::OpenCatalog;
using records_testing::require;
using std::filesystem::exists;
namespace uid = record_field_uid;

std::string asText(const std::vector<uint8_t>& bytes) { return {bytes.begin(), bytes.end()}; }

/// Two catalogs in one collection, with their files in one folder and an empty folder to copy to.
class SelectionTest : public testing::Test {
 protected:
  SelectionTest() {
    require(session->getDefaultAppEnvByICatalog(first.catalog, &env));
    require(CMultiCatalogCollection::createLocalMultiCatalogCollection(both.out()));
    require(both->addCatalogCollection(first.collection) && both->addCatalogCollection(second.collection));
  }

  AssetPtr file(const std::string& path) {
    AssetPtr access;
    require(SUCCEEDED(env->assetStoreMgr->CreateFileAssetAccess(path, access.out())));
    return access;
  }

  int32_t add(OpenCatalog& catalog, const std::string& name, const std::string& bytes = "data",
              bool isProtected = false) {
    return catalog.add(name, [&](IAssetTag* tag) {
      CInterfacePtr<IAsset> asset;
      require(SUCCEEDED(env->assetStoreMgr->NewAsset(asset.out())));
      require(SUCCEEDED(asset->SetFromAssetAccess(file(files.write(name, bytes)))) && SUCCEEDED(tag->setAsset(asset)));
      queryInterface<IAssetInformation>(tag)->setBool(uid::kDontDelete, isProtected);
    });
  }

  CInterfacePtr<ISelection> selection() { return queryInterface<ISelection>(records()); }
  IAssetTagSuperCollection* records() { return both->peekIAssetTagSuperCollection(); }

  CSelectionHelper onAll(IAssetAccess* destination = nullptr) {
    require(SUCCEEDED(records()->findAllRecords()) && SUCCEEDED(selection()->selectAll(true)));
    return CSelectionHelper(both, nullptr, true, destination);
  }

  int32_t total() {
    int32_t count = -1;
    records()->getTotalCount(&count);
    return count;
  }

  static CInterfacePtr<IAssetInformation> stored(OpenCatalog& catalog, int32_t id) {
    CInterfacePtr<IAssetTag> tag;
    require(SUCCEEDED(catalog.collection->peekIAssetTagCollection()->getAssetTagByID(id, nullptr, tag.out())));
    return tag.as<IAssetInformation>();
  }

  std::string pathOf(OpenCatalog& catalog, int32_t id) {
    CInterfacePtr<IAsset> asset;
    AssetPtr access;
    require(SUCCEEDED(stored(catalog, id).as<IAssetTag>()->createAsset(env->assetStoreMgr, asset.out())));
    require(SUCCEEDED(asset->GetAssetAccess(0, access.out())));
    return localFilePath(access)->toUtf8();
  }

  void TearDown() override { uerResetError_func(); }

  const ErrorKeeper keeper;
  const TempFolder catalogs;
  const TempFolder files;
  const TempFolder target;
  records_testing::StartedModel model;
  CPictaraSession* const session = CPictara::peekLocalPictaraSession();
  OpenCatalog first{catalogs / "First.kcf"};
  OpenCatalog second{catalogs / "Second.kcf"};
  CRefPtr<CMultiCatalogCollection> both;
  CAppEnv* env = nullptr;
};

TEST_F(SelectionTest, WorksOnTheSelectedRowsOnly) {
  for (int i = 0; i < 6; ++i) add(i < 3 ? first : second, "file" + std::to_string(i));
  auto helper = onAll();
  const auto all = helper.CreateWorkingList(true).value();
  ASSERT_EQ(all.size(), 6u);
  selection()->setSelection(false, 0, 1);
  selection()->setSelection(false, 4, 1);
  EXPECT_EQ(helper.CreateWorkingList(false), (std::vector{all[1], all[2], all[3], all[5]}));

  bool one = true;
  EXPECT_TRUE(CSelectionHelper::selectionContainsOneCatalogOnly(session, records(), &one, nullptr));
  EXPECT_FALSE(one);
  ASSERT_TRUE(helper.RemoveSelectedAssetTags());
  EXPECT_EQ(helper.CreateWorkingList(true), (std::vector{all[0], all[4]}));
  EXPECT_EQ(total(), 6);
}

TEST_F(SelectionTest, DeletingSparesProtectedRecordsAndCopesWithMissingFiles) {
  add(first, "kept", "data", true);
  add(first, "plain");
  add(second, "missing");
  add(second, "other");
  std::filesystem::remove(files / "missing");
  auto helper = onAll();
  EXPECT_TRUE(helper.DeleteSelectedAssetTagsAndAssets());
  EXPECT_TRUE(isPendingError(DataError::kRecordProtected));
  EXPECT_EQ(helper.countFailedRecords(), 1);
  EXPECT_EQ(total(), 1);
  EXPECT_TRUE(exists(files / "kept"));
  EXPECT_FALSE(exists(files / "plain") || exists(files / "other"));
}

TEST_F(SelectionTest, AnUnansweredWarningDeletesNothingAndNoWarningKeepsTheFiles) {
  add(first, "a");
  add(second, "b");
  EXPECT_TRUE(onAll().DeleteSelectedAssetTags(true));
  EXPECT_EQ(total(), 2);
  EXPECT_TRUE(onAll().DeleteSelectedAssetTags(false));
  EXPECT_EQ(total(), 0);
  EXPECT_TRUE(exists(files / "a") && exists(files / "b"));
}

TEST_F(SelectionTest, CopyingGoesOnAfterAMissingFileAndOverwritesNothing) {
  add(first, "missing");
  add(first, "a.txt", "one");
  add(second, "b.txt", "two");
  std::filesystem::remove(files / "missing");
  target.write("b.txt", "there before");
  EXPECT_TRUE(onAll(file(target.path())).CopySelectedAssets(false, nullptr));
  EXPECT_TRUE(isPendingError(Error::kFileNotFound));
  EXPECT_EQ(target.read("a.txt"), "one");
  EXPECT_EQ(target.read("b.txt"), "there before");
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(target.path()), {}), 3);
  EXPECT_EQ(files.read("a.txt"), "one");
}

TEST_F(SelectionTest, RecordsFollowTheirMovedFiles) {
  const int32_t a = add(first, "a.txt", "one");
  const int32_t b = add(second, "b.txt", "two");
  for (int round = 0; round < 2; ++round) {
    EXPECT_TRUE(onAll(file(target.path())).MoveSelectedAssets(false, nullptr));
    EXPECT_EQ(pendingErrorCode(), 0);
    EXPECT_EQ(pathOf(first, a), target / "a.txt");
    EXPECT_EQ(pathOf(second, b), target / "b.txt");
  }
  EXPECT_EQ(target.read("b.txt"), "two");
  EXPECT_TRUE(std::filesystem::is_empty(files.path()));
}

TEST_F(SelectionTest, SetsAndClearsRatings) {
  const int32_t id = add(second, "a");
  bool present = false;
  for (const int32_t index : {2, CSelectionHelper::kClearValue}) {
    EXPECT_TRUE(onAll().LabelOrRateSelectedRecords(uid::kRating, false, index));
    EXPECT_EQ(pendingErrorCode(), 0);
    stored(second, id)->hasValue(uid::kRating, &present);
    EXPECT_EQ(present, index >= 0);
  }
}

TEST_F(SelectionTest, UpdatesAndRotatesPictures) {
  const std::string original = asText(makePicture(quadrantArguments(64, 32), "jpg"));
  const int32_t id = add(first, "a.jpg", original);
  const auto thumbnailIsWide = [&] {
    CInterfacePtr<IPixmap> picture;
    uint32_t depth = 0;
    uint32_t width = 0;
    uint32_t height = 0;
    require(SUCCEEDED(stored(first, id)->getPixmap(uid::kThumbnail, picture.out())));
    picture->getDimensions(&depth, &width, &height);
    return width > height;
  };
  ASSERT_TRUE(onAll().UpdateSelectedAssetTags(nullptr, true, false));
  EXPECT_TRUE(thumbnailIsWide());

  int32_t number = 0;
  ASSERT_TRUE(onAll().RotateSelectedThumbnails(-1));
  EXPECT_FALSE(thumbnailIsWide());
  stored(first, id)->getStringListValue(uid::kThumbnailRotation, &number);
  EXPECT_EQ(number, 3);

  ASSERT_TRUE(onAll().TransformSelectedOriginalJPEGs(JpegTransform::kRotate270));
  EXPECT_EQ(pendingErrorCode(), 0);
  EXPECT_FALSE(thumbnailIsWide());
  stored(first, id)->getLong(uid::kHorizontalPixels, &number);
  EXPECT_EQ(number, 32);
  runTool({"jpegtran", "-rotate", "270", "-copy", "all", "-outfile", target / "expected.jpg",
           target.write("a.jpg", original)});
  EXPECT_EQ(files.read("a.jpg"), target.read("expected.jpg"));
}

TEST_F(SelectionTest, AFullDiskLeavesOriginalAndFormerExportAlone) {
  const std::string original = asText(makePicture(quadrantArguments(64, 32), "jpg"));
  add(first, "a.jpg", original);
  const osFileSpec exported = target.write("records.kre", "former");
  auto helper = onAll();
  {
    rlimit limit{};
    getrlimit(RLIMIT_FSIZE, &limit);
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    const ScopeGuard restore([&] {
      setrlimit(RLIMIT_FSIZE, &limit);
      std::signal(SIGXFSZ, handler);
    });
    const rlimit tiny{16, limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &tiny);
    helper.TransformSelectedOriginalJPEGs(JpegTransform::kRotate90);
    require(helper.countFailedRecords() == 1 && !helper.ExportSelectedAssetTags(env, exported, true, false, true));
  }
  EXPECT_EQ(files.read("a.jpg"), original);
  EXPECT_EQ(target.read("records.kre"), "former");
}

TEST_F(SelectionTest, ExportsSeveralCatalogsIntoOneFile) {
  add(first, "alpha");
  add(second, "omega");
  ASSERT_TRUE(onAll().ExportSelectedAssetTags(env, target / "records.kre", false, false, true));
  const std::string text = target.read("records.kre");
  EXPECT_LT(text.find("%Data"), text.find("alpha"));
  EXPECT_NE(text.find("alpha"), std::string::npos);
  EXPECT_NE(text.find("omega"), std::string::npos);
  EXPECT_TRUE(both->exportCategories(target / "categories.kce", true));
  EXPECT_FALSE(onAll().ExportSelectedAssetTags(env, target / "no/folder.kre", false, false, true));
  EXPECT_TRUE(isPendingError(Error::kFileNotFound));
}

TEST_F(SelectionTest, ChecksOutAndIn) {
  for (const GUID& field : {uid::kCheckOutAsset, uid::kVersionHistory}) {
    bool present = false;
    tTypedString type;
    first.layout->hasField(field, &present);
    first.layout->getFieldType(field == uid::kCheckOutAsset ? uid::kAssetRef : uid::kRecordName, &type);
    require(present ||
            SUCCEEDED(first.layout->createField(field, field == uid::kCheckOutAsset ? "Copy" : "History", type)));
  }
  const int32_t id = add(first, "plan.txt");
  const auto asset = makeObject<VersionedAsset>();
  const auto record = [&] {
    const auto values = stored(first, id);
    return SelectedRecord{.session = session,
                          .env = env,
                          .catalog = first.catalog,
                          .tag = values.as<IAssetTag>(),
                          .values = values,
                          .asset = asset};
  };
  const auto isFree = [&] {
    return CSelectionHelper::isNotCheckedOut(first.catalog, record().tag, false) &&
           std::filesystem::is_empty(target.path());
  };
  const AssetPtr folder = file(target.path());

  asset->refuses = true;
  EXPECT_FALSE(checkOutAssetToContainer(record(), folder, true));
  EXPECT_TRUE(isFree());
  asset->refuses = false;
  ASSERT_TRUE(checkOutAssetToContainer(record(), folder, true));
  EXPECT_FALSE(checkOutAssetToContainer(record(), folder, true));
  EXPECT_TRUE(UndoCheckOutAsset(record()) && isFree());

  const AssetPtr copy = checkOutAssetToContainer(record(), folder, true);
  ASSERT_TRUE(copy && checkinAsset(record(), copy, {"ann", "draft", true}, true));
  EXPECT_FALSE(isFree());
  EXPECT_TRUE(checkinAsset(record(), copy, {"ann", "final"}, true) && isFree());
  CXString history;
  record().values->getString(uid::kVersionHistory, &history);
  EXPECT_TRUE(history.startsWith("3\t") && history.contains("\r2\t") && history.contains("\r1\t")) << history.toUtf8();
}

TEST(JpegOrientationTest, ATaggedPictureIsTurnedOnceAsItIsShown) {
  const auto plain = makePicture(quadrantArguments(64, 32), "jpg");
  for (uint8_t orientation = 1; orientation <= 8; ++orientation) {
    const uint8_t exif[] = {0xFF, 0xE1, 0, 34, 'E', 'x', 'i', 'f', 0, 0, 'M', 'M',         0, 42, 0, 0, 0, 8,
                            0,    1,    1, 18, 0,   3,   0,   0,   0, 1, 0,   orientation, 0, 0,  0, 0, 0, 0};
    auto tagged = plain;
    tagged.insert(tagged.begin() + 2, std::begin(exif), std::end(exif));
    const auto turned = transformShownPicture(tagged, JpegTransform::kRotate90).value();
    EXPECT_LT(largestDifference(convertPicture(turned, "-auto-orient -depth 8", "gray"),
                                convertPicture(tagged, "-auto-orient -rotate 90 -depth 8", "gray")),
              8)
        << int{orientation};
  }
}

TEST(SelectionTextsTest, LinksAndHistoryLines) {
  EXPECT_EQ(linkedURL("host", "Caf\xC3\xA9 & Scans: #1+", 7).toUtf8(),
            "ShowRecord.jsp?server=host&catalogName=Caf%C3%A9%20%26%20Scans%3A%20#1+&recordID=7&encoding=UTF-8");
  EXPECT_TRUE(versionHistoryLine(3, 0, {"ann", "retouched"}, 3725).endsWith("\tann\tretouched\t1:02:05\r"));
}

}  // namespace
