/*
 * Tests assets and asset references on real files in a temporary folder: the right to delete,
 * renaming together with tag and XMP files, copying, and the XML form of references. Each test has
 * its own started model and folder. The helpers assetAt and referenceTo create initialized objects
 * from a path or an XML text. Tests of a refused call compare the error code, and several also
 * check that the files are as they were.
 */
#include "cataloging/assets/asset.h"

#include <gtest/gtest.h>

#include "cataloging/assets/asset_enumeration.h"
#include "cataloging/assets/asset_error.h"
#include "cataloging/assets/asset_reference.h"
#include "cataloging/assets/asset_reference_part.h"
#include "interfaces/assets/asset_store.h"
#include "platform/system/file_system.h"
#include "services/classes_error.h"
#include "tests/support/started_model.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

class Assets : public testing::Test {
 protected:
  // EXPECT in a helper records a failed initialize but lets the test go on, as ASSERT can't be
  // used in a function that returns a value.
  CRefPtr<CAsset> assetAt(const CXString& reference, bool mayDelete = true) {
    auto asset = makeObject<CAsset>();
    EXPECT_TRUE(asset->initialize(nullptr, model.session, reference, {}, mayDelete));
    return asset;
  }

  CRefPtr<CAssetReference> referenceTo(const CXString& text) {
    auto reference = makeObject<CAssetReference>();
    EXPECT_TRUE(reference->initialize(nullptr, model.session, text, CXString()));
    return reference;
  }

  StartedModel model;
  TempFolder folder;
};

// Only the folder's asset is created with mayDelete false; the item gets the restriction through
// the enumeration.
TEST_F(Assets, SubAssetsInheritTheRightToDelete) {
  folder.write("a.txt", "a");
  CRefPtr<CAssetEnumeration> items;
  CRefPtr<CAsset> item;
  ASSERT_TRUE(assetAt(folder.path(), false)->getSubAssets(items.out()));
  ASSERT_TRUE(items->getNextAsset(item.out()) && item);
  EXPECT_EQ(errorOfCall(item->deleteAsset()), static_cast<int32_t>(ClassesError::kPermissionDenied));
  EXPECT_EQ(folder.read("a.txt"), "a");
  // Starts as true, so a call that succeeds without writing an answer fails the test.
  bool more = true;
  EXPECT_TRUE(items->hasMoreAssets(&more) && !more);
}

TEST_F(Assets, RenamingNeedsAName) {
  const auto asset = assetAt(folder.write("a", "data"));
  EXPECT_EQ(errorOfCall(asset->rename({}, false)), static_cast<int32_t>(ClassesError::kDoesNotApply));
  // The refused call must leave the asset usable, since the same object is renamed here.
  ASSERT_TRUE(asset->rename(u"b", false));
  EXPECT_EQ(folder.read("b"), "data");
}

// The tag file's name is the full asset name plus ".tag", so a.txt.tag has to become b.txt.tag.
TEST_F(Assets, ATagFileFollowsItsAssetToANewName) {
  folder.write("a.txt.tag", "tags");
  ASSERT_TRUE(assetAt(folder.write("a.txt", "data"))->rename(u"b.txt", false));
  EXPECT_EQ(folder.read("b.txt.tag"), "tags");
}

// a.xmp serves both a.jpg and a.raw, while a.jpg.xmp belongs to the JPEG alone.
TEST_F(Assets, APictureAndItsRawFileKeepTheirXmpFileUnderNewNames) {
  folder.write("a.raw", "raw");
  folder.write("a.xmp", "both");
  folder.write("a.jpg.xmp", "JPEG");
  ASSERT_TRUE(assetAt(folder.write("a.jpg", "data"))->rename(u"b.jpg", false));
  // a.raw still needs a.xmp after the first rename, so the shared file is copied and the JPEG's
  // own file is moved.
  EXPECT_EQ(folder.read("a.xmp") + folder.read("b.xmp") + folder.read("b.jpg.xmp"), "bothbothJPEG");
  // Nothing else uses a.xmp now. The raw file joins b.jpg, and one b.xmp remains for the two.
  ASSERT_TRUE(assetAt(folder / "a.raw")->rename(u"b.raw", false));
  EXPECT_EQ(platform::listFolder(folder.path()).value(),
            (std::vector<std::string>{"b.jpg", "b.jpg.xmp", "b.raw", "b.xmp"}));
}

// The name b.txt is free, but its tag file is not: taking the name would attach foreign tags to
// the asset. A plain rename is refused, and one that may choose a unique name moves on to "b
// (1).txt".
TEST_F(Assets, ARenamedAssetTakesOverNoForeignTagFile) {
  folder.write("b.txt.tag", "of something else");
  const auto asset = assetAt(folder.write("a.txt", "data"));
  EXPECT_EQ(errorOfCall(asset->rename(u"b.txt", false)), static_cast<int32_t>(Error::kFileExists));
  EXPECT_EQ(folder.read("a.txt"), "data");
  ASSERT_TRUE(asset->rename(u"b.txt", true));
  EXPECT_EQ(folder.read("b (1).txt"), "data");
}

// No sea.tif exists, yet a sea.xmp would also describe sea.jpg, which is another picture. The base
// name therefore counts as taken, and picture and XMP file get the same number.
TEST_F(Assets, TheXmpFileOfARenamedPictureDescribesNoStranger) {
  folder.write("sea.jpg", "another picture");
  folder.write("a.xmp", "of a");
  const auto asset = assetAt(folder.write("a.tif", "data"));
  EXPECT_EQ(errorOfCall(asset->rename(u"sea.tif", false)), static_cast<int32_t>(Error::kFileExists));
  EXPECT_EQ(folder.read("a.tif") + folder.read("a.xmp"), "dataof a");
  ASSERT_TRUE(asset->rename(u"sea.tif", true));
  EXPECT_EQ(platform::listFolder(folder.path()).value(),
            (std::vector<std::string>{"sea (1).tif", "sea (1).xmp", "sea.jpg"}));
}

// b.tif and b.jpg share the time 11:30:07 and count as one photo; sea.tif, taken at 10:00:11, is
// another. Although sea.jpg is free, the JPEG must go to "sea (1)" beside its raw picture, or it
// would pair up with sea.tif and sea.xmp.
TEST_F(Assets, AUniqueNameKeepsARawPictureAndItsJpegApartFromOtherPhotos) {
  // The capture time is stored inside the file, so these have to be real images; convert and
  // exiftool must be installed.
  const auto take = [&](const std::string& name, const std::string& time) {
    runTool({"convert", "-size", "8x8", "xc:teal", folder / name});
    runTool({"exiftool", "-q", "-overwrite_original", "-DateTimeOriginal=2024:05:01 " + time, folder / name});
  };
  take("sea.tif", "10:00:11");
  folder.write("sea.xmp", "of the first photo");
  for (const char* name : {"b.tif", "b.jpg"}) take(name, "11:30:07");
  ASSERT_TRUE(assetAt(folder / "b.tif")->rename(u"sea.tif", true));
  ASSERT_TRUE(assetAt(folder / "b.jpg")->rename(u"sea.jpg", true));
  EXPECT_EQ(platform::listFolder(folder.path()).value(),
            (std::vector<std::string>{"sea (1).jpg", "sea (1).tif", "sea.tif", "sea.xmp"}));
}

TEST_F(Assets, ACopyGoesIntoAFolder) {
  const TempFolder other;
  CRefPtr<CAsset> copy;
  ASSERT_TRUE(assetAt(other.path())->createSubAsset(assetAt(folder.write("a.txt", "a")).get(), copy.out()));
  EXPECT_EQ(other.read("a.txt"), "a");
}

TEST_F(Assets, ReferencesSurviveXMLAndAreComparedByText) {
  const std::string path = folder.write("img12", "");
  const auto reference = referenceTo(path);
  CXString xml;
  ASSERT_TRUE(reference->getAsXML(&xml));
  EXPECT_TRUE(reference->equals(referenceTo(xml)));
  // Both names hold the same characters in a different order, so a comparison that ignores order
  // would fail here.
  EXPECT_FALSE(reference->equals(referenceTo(folder.write("img21", ""))));

  CRefPtr<CAssetReferencePart> part;
  int32_t count = 0;
  EXPECT_TRUE(reference->getPart(CLSID_WindowsFileStore, part.out()) && reference->countParts(&count));
  // Indexes start at 0, which makes the count itself the first invalid one.
  EXPECT_EQ(errorOfCall(reference->getPart(count, part.out())), static_cast<int32_t>(AssetError::kNoSuchPart));

  CRefPtr<CAsset> asset;
  CXString resolved;
  ASSERT_TRUE(referenceTo(xml)->getAsset(false, nullptr, asset.out()) && asset->getFilePath(&resolved));
  EXPECT_EQ(resolved.toUtf8(), path);
}

}  // namespace
