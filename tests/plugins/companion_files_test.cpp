// Pictures that consist of several files, as the cataloger and the operations on assets meet them.
#include <gmock/gmock.h>

#include <filesystem>

#include "interfaces/assets/asset_processor.h"
#include "interfaces/assets/metadata_bridge.h"
#include "interfaces/fields/plug_in_fields.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "interfaces/plugins/plug_in_module.h"
#include "interfaces/values/data_stream.h"
#include "model/fields/plug_in_fields.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/selection_helper.h"
#include "plugins/sdk/metadata/embedded_metadata.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/results.h"
#include "tests/support/test_pictures.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;
using Names = std::vector<std::string>;

// Gives the tests small EPS files to catalog and three ways to look at the outcome: which files
// got records, which files go with a picture, and which file is opened in its place. Pictures and
// plates are real files under `files_`, so a test can change the folder between two calls and see
// the next answer follow.
class CompanionFiles : public CatalogingTest {
 protected:
  // Done before any file is run, because the tests read plug-in fields such as
  // `opi_field_uid::kType` from the records.
  CompanionFiles() { addPlugInFields(catalog()); }

  // `comments` goes in front of %%EndComments without a separator, so each comment has to bring
  // its own newline, or the closing line would be glued to the last of them.
  std::string writeEps(const std::string& name, const std::string& comments = "") {
    return files_.write(name,
                        "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 9 9\n" + comments + "%%EndComments\nshowpage\n");
  }

  /// The names of the files that get records.
  Names cataloged(const std::string& folder) {
    // A run also reports files that it merely updates. These are left out, so a second call for
    // the same folder shows what is new and not what is there.
    Names names;
    for (const Report& report : run(folder)) {
      if (report.method == kAssetAdded)
        names.push_back(text(record(report.recordID), record_field_uid::kAssetName).toUtf8());
    }
    return names;
  }

  // A missing asset gives an empty name, so a failed conversion shows up as a wrong name in the
  // comparison instead of a crash.
  static std::string nameOf(IAssetAccess* asset) {
    CXString name;
    if (asset) asset->GetName(&name);
    return name.toUtf8();
  }

  // Keeps the order in which `relatedFilesOf` answers, since tests compare with ElementsAre.
  Names filesWith(const std::string& name) {
    Names names;
    for (const AssetPtr& file : relatedFilesOf(env_, access(name))) names.push_back(nameOf(file));
    return names;
  }

  /// What stands in for the asset when it is opened.
  std::string opened(const std::string& name) {
    AssetPtr converted;
    EXPECT_OK(env_->assetStoreMgr->ConvertAsset(access(name), 0, converted.out()));
    return nameOf(converted);
  }
};

// The first half has names that look like plates but no comment that names them, so all three
// files are pictures of their own. The second half has a picture with plate comments, and there
// its plates lose their records.
TEST_F(CompanionFiles, OnlyTheFilesThatASeparatedPictureNamesAreItsPlates) {
  for (const char* name : {"plain/logo.eps", "plain/logo_c.eps", "plain/logo_k.eps"}) writeEps(name);
  EXPECT_THAT(cataloged("plain"), UnorderedElementsAre("logo.eps", "logo_c.eps", "logo_k.eps"));
  EXPECT_THAT(filesWith("plain/logo.eps"), IsEmpty());

  // Three ways of naming a plate. The first has a path with colons, of which the last part counts,
  // and photo.c has to find Photo.C in spite of the case. The second names a file with escaped
  // parentheses that is not in the folder. The third names a text file that exists but is no
  // plate.
  writeEps(
      "press/photo.EPS",
      "%%CyanPlate: Disk:Job:photo.c\n%%PlateFile: (Black) EPS Local ink\\(1\\).eps\n%LINOYellowPlate: notes.txt\n");
  for (const char* name :
       {"press/Photo.C", "press/photo_M.eps", "press/photo.J", "press/photo.K", "press/photo_k.eps"}) {
    // The title ties each of these files to the picture, again in another case: photo.eps against
    // photo.EPS.
    writeEps(name, "%%Title: photo.eps\n");
  }
  files_.write("press/notes.txt", "text");
  // photo_M.eps, photo.J and photo.K count although no comment names them. The order matters too:
  // M comes before J, so it is not that of the alphabet.
  EXPECT_THAT(filesWith("press/photo.EPS"), ElementsAre("Photo.C", "photo_M.eps", "photo.J", "photo.K"));
  // The four plates get no records. photo_k.eps has the same title but stays a picture beside
  // photo.K, and notes.txt is cataloged although the picture names it.
  EXPECT_THAT(cataloged("press"), UnorderedElementsAre("photo.EPS", "photo_k.eps", "notes.txt"));
}

// Two pictures called photo.eps are copied into one folder, where the second has to become
// photo1.eps. Its plate must take the same number, and each picture must still find its own plate
// and not that of the other.
TEST_F(CompanionFiles, PicturesOfOneNameKeepTheirOwnPlatesInOneFolder) {
  const struct {
    // `ending` is what follows "photo" in the name of the plate: photo.C twice and photo_C.eps
    // once. In the second case the title is no file name, so it cannot lead to the picture.
    std::string place, title, ending;
  } cases[] = {{"usual/", "photo.eps", ".C"}, {"titled/", "(Spring)", ".C"}, {"underlined/", "photo.eps", "_C.eps"}};
  for (const auto& [place, title, ending] : cases) {
    std::vector<int32_t> records;
    for (const std::string folder : {"first", "second"}) {
      const std::string picture = place + folder + "/photo";
      // The creator holds the name of the source folder, which later tells the two plates apart by
      // their contents.
      writeEps(picture + ending, "%%Title: " + title + "\n%%Creator: " + folder + "\n");
      writeEps(picture + ".eps", "%%Title: " + title + "\n%%CyanPlate: photo" + ending + "\n");
      records.push_back(run(picture + ".eps").at(0).recordID);
    }
    const std::string both = place + "both";
    // The target begins empty, so a name with a number can come only from the clash of the two
    // copies.
    std::filesystem::create_directory(files_ / both);
    CSelectionHelper helper(model_.session, env_, catalog(), collection_->peekIAssetTagCollection(), categories(),
                            &records, access(both), false);
    EXPECT_TRUE(helper.CopySelectedAssets(false, nullptr));
    EXPECT_THAT(filesWith(both + "/photo.eps"), ElementsAre("photo" + ending));
    // The comment was written as photo.C, yet the renamed picture must lead to photo1.C. Taking
    // the comment at its word would give it the plate of the first picture.
    EXPECT_THAT(filesWith(both + "/photo1.eps"), ElementsAre("photo1" + ending));
    // The right name is not enough: the plate beside photo1.eps must be the one from the second
    // folder.
    EXPECT_THAT(readTestFile(files_ / (both + "/photo1" + ending)), testing::HasSubstr("second"));
    EXPECT_THAT(cataloged(both), UnorderedElementsAre("photo.eps", "photo1.eps"));
  }
}

// The folder is asked three times, before the plate exists, while it exists and after it has gone.
// An answer kept from an earlier call would fail one of the later checks. The thousand empty files
// make the folder large enough for a shortcut of that kind to matter.
TEST_F(CompanionFiles, AreFoundAsTheyComeAndGoInALargeFolder) {
  for (int i = 0; i < 1000; ++i) files_.write("large/" + std::to_string(i), "");
  writeEps("large/photo.eps", "%%CyanPlate: photo.C\n");
  EXPECT_THAT(filesWith("large/photo.eps"), IsEmpty());
  const std::string plate = writeEps("large/photo.C");
  EXPECT_THAT(filesWith("large/photo.eps"), ElementsAre("photo.C"));
  std::filesystem::remove(plate);
  EXPECT_THAT(filesWith("large/photo.eps"), IsEmpty());
}

TEST_F(CompanionFiles, PlatesMoveWithTheirPicture) {
  writeEps("press/photo.eps", "%%CyanPlate: photo.C\n");
  writeEps("press/photo.C");
  // Resembles a plate by its name, but it is a text file that the picture does not name, so it has
  // to stay behind.
  writeEps("press/photo_k.txt");
  // Only the picture is run and chosen. The plate has to follow without a record of its own.
  const int32_t id = run("press/photo.eps").at(0).recordID;
  const TempFolder target;
  AssetPtr folder;
  EXPECT_OK(env_->assetStoreMgr->CreateFileAssetAccess(target.path(), folder.out()));
  const std::vector<int32_t> records{id};
  CSelectionHelper helper(model_.session, env_, catalog(), collection_->peekIAssetTagCollection(), categories(),
                          &records, folder, false);
  EXPECT_TRUE(helper.MoveSelectedAssets(false, nullptr));
  using std::filesystem::exists;
  EXPECT_TRUE(exists(target / "photo.eps") && exists(target / "photo.C") && exists(files_ / "press/photo_k.txt"));
  // Checked apart from the target, because a plate that was copied and not moved would pass the
  // line above.
  EXPECT_FALSE(exists(files_ / "press/photo.C"));
}

// Three pictures name one plate, which may leave only with the last of them. This is checked for
// deleting and for moving, each in a folder of its own so that leftovers of one round cannot
// affect the other.
TEST_F(CompanionFiles, PlatesStayForACopyOfTheirPictureThatNamesThemToo) {
  const TempFolder target;
  AssetPtr folder;
  EXPECT_OK(env_->assetStoreMgr->CreateFileAssetAccess(target.path(), folder.out()));
  const auto isThere = [&](const std::string& name) { return std::filesystem::exists(files_ / name); };
  for (const bool isDeleted : {true, false}) {
    const std::string place = isDeleted ? "deleted/" : "moved/";
    writeEps(place + "photo.C", "%%Title: photo.eps\n");
    // Catalogs one picture and removes it at once. The pictures still to come have not been run at
    // that point, so it is their files, not their records, that must hold the plate back.
    const auto remove = [&](const std::string& name) {
      const std::vector<int32_t> records{run(place + name).at(0).recordID};
      CSelectionHelper helper(model_.session, env_, catalog(), collection_->peekIAssetTagCollection(), categories(),
                              &records, folder, false);
      EXPECT_TRUE(isDeleted ? helper.DeleteSelectedAssetTagsAndAssets() : helper.MoveSelectedAssets(false, nullptr));
      EXPECT_FALSE(isThere(place + name));
    };
    for (const std::string name : {"photo.eps", "photo copy.eps", "cover.eps"}) {
      writeEps(place + name, "%%CyanPlate: photo.C\n");
    }
    // After this one, photo.eps and cover.eps still name the plate. After photo.eps, whose name is
    // the title of the plate, cover.eps alone keeps it. Once that has gone too, nothing names the
    // plate and it goes along.
    remove("photo copy.eps");
    EXPECT_TRUE(isThere(place + "photo.C"));
    remove("photo.eps");
    EXPECT_TRUE(isThere(place + "photo.C"));
    remove("cover.eps");
    EXPECT_FALSE(isThere(place + "photo.C"));
  }
}

// The order is the point: the plate is cataloged while no picture names it and so gets a record.
// The picture that is written afterwards must not take a file with a record along when it is
// deleted.
TEST_F(CompanionFiles, APlateThatGotARecordBeforeItsPictureStays) {
  const std::string plate = writeEps("press/photo.C");
  EXPECT_THAT(cataloged("press"), ElementsAre("photo.C"));
  const std::string picture = writeEps("press/photo.eps", "%%CyanPlate: photo.C\n");
  const std::vector<int32_t> records{run("press/photo.eps").at(0).recordID};
  CSelectionHelper helper(model_.session, env_, catalog(), collection_->peekIAssetTagCollection(), categories(),
                          &records, nullptr, false);
  EXPECT_TRUE(helper.DeleteSelectedAssetTagsAndAssets());
  EXPECT_FALSE(std::filesystem::exists(picture));
  EXPECT_TRUE(std::filesystem::exists(plate));
}

// A full picture and its layout version are linked in two ways, by equal names with the layout in
// a subfolder, or by a comment in the layout. In both cases opening leads to the full picture.
TEST_F(CompanionFiles, OneOfTwoVersionsOfAPictureIsCatalogedAndOpened) {
  const auto tiff = makePicture("-size 9x9 xc:red", "tiff");
  const std::string picture(tiff.begin(), tiff.end());
  files_.write("byName/photo.tif", picture);
  writeEps("byName/Layouts/photo.eps");
  // The full picture stands for itself here. The layout is reached only by asking the converter
  // for it with "getlowres".
  EXPECT_EQ(opened("byName/photo.tif"), "photo.tif");
  EXPECT_EQ(text(record(run("byName/photo.tif").at(0).recordID), opi_field_uid::kType), u"Helios");
  CInterfacePtr<IPlugInModule> opi;
  EXPECT_OK(env_->assetStoreMgr->GetModule(CLSID_OPIConverter, opi.out()));
  AssetPtr layout;
  EXPECT_OK(opi.as<IAssetConvert>()->Convert(access("byName/photo.tif"), 0, u"getlowres", layout.out()));
  EXPECT_EQ(nameOf(layout), "photo.eps");

  files_.write("named/photo.tif", picture);
  // The names page and photo differ, so the comment alone links the two files. Its {srv} prefix
  // must not keep photo.tif in the folder above from being found.
  writeEps("named/layouts/page.eps", "%%HeliosRefID: ({srv}photo.tif)\n");
  EXPECT_EQ(opened("named/layouts/page.eps"), "photo.tif");
  EXPECT_THAT(cataloged("named"), ElementsAre("photo.tif"));

  // Nothing is lost where the full picture is out of reach, and no other file of this machine is taken for one.
  const std::string secret = files_.write("secret", "a text that is long enough to be looked into");
  // The first name leads to no file, the second is the path of a file that does exist outside the
  // folder of the layout. In both cases page.eps has to be opened itself.
  for (const std::string name : {"elsewhere.tif", secret.c_str()}) {
    writeEps("alone/layouts/page.eps", "%%HeliosIncludeEPS: (" + name + ")\n");
    EXPECT_EQ(opened("alone/layouts/page.eps"), "page.eps");
  }
  EXPECT_THAT(cataloged("alone"), ElementsAre("page.eps"));
}

// Only page.eps is run, and it has no headline of its own. The text can reach the record only
// through source.eps, which the comment names with a colon path whose last part exists here.
TEST_F(CompanionFiles, ACompositionBringsItsDescriptionAndCategory) {
  // The resource block holds the headline "Fair".
  const std::string block =
      "3842494D0404000000000009"
      "1C026900044661697200";
  writeEps("composed/source.eps", "%BeginPhotoshop: 22\n% " + block + "\n%EndPhotoshop\n");
  writeEps("composed/page.eps", "%%CompFileName: Disk:Job:source.eps\n");
  const auto tag = record(run("composed/page.eps").at(0).recordID);
  EXPECT_EQ(text(tag, press_field_uid::kHeadline), u"Fair");
  EXPECT_THAT(categoryNames(tag), testing::Contains(CXString("Composed Pictures")));
}

// The caption is set in the record but not saved, and the PNG does not have it. The converter
// therefore has to take it from the record that it is handed.
TEST_F(CompanionFiles, AConvertedPictureKeepsTheCaptionOfItsRecord) {
  const auto png = makePicture("-size 9x9 xc:red", "png");
  files_.write("photo.png", std::string(png.begin(), png.end()));
  const auto tag = record(run("photo.png").at(0).recordID);
  EXPECT_OK(tag.as<IAssetInformation>()->setString(record_field_uid::kCaption, u"Café by the lake"));
  CInterfacePtr<IPlugInModule> converter;
  EXPECT_OK(env_->assetStoreMgr->GetModule(CLSID_PixelConverter, converter.out()));
  for (const char* format : {"Format=JPEG", "Format=TIFF"}) {
    AssetPtr result;
    CInterfacePtr<IDataStream> stream;
    ASSERT_OK(converter.as<IAssetConvert2>()->ConvertInto(access("photo.png"), tag.as<IAssetInformation>(), format,
                                                          access("."), result.out()));
    EXPECT_OK(result->OpenDataStream(StreamMode::kRead, stream.out()));
    // Read from the converted file itself. The comparison is by bytes, so the é must arrive in
    // UTF-8 in both formats.
    const auto iptc = metadata::findIptcDatasets(stream);
    EXPECT_THAT(std::string(iptc.begin(), iptc.end()), testing::HasSubstr("Café by the lake")) << format;
  }
}

}  // namespace
