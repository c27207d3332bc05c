// Pictures of one name that leave the catalog together, and whose XMP files go with them.
#include <gmock/gmock.h>

#include <filesystem>

#include "base/values/pack_access.h"
#include "cataloging/actions/action_manager.h"
#include "plugins/sdk/zip/zip_entry_list.h"
#include "services/sets/asset_actions.h"
#include "tests/support/cataloging_rig.h"
#include "tests/support/results.h"
#include "tests/support/test_pictures.h"

namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

constexpr CLSID kZipPackager = "E9E18C71-0020-11D6-B5F6-0050BAEBA6C7"_guid;
constexpr CLSID kDeckPackager = "0EB6F116-D812-4534-8F9C-927A6EBCB3CC"_guid;

// Sends files through an action that stores them in `target_`, with a packager in between if the
// test asks for one. What arrives is compared by name and content.
class HandedOn : public CatalogingTest {
 protected:
  // A list with a single step at position 0, as an action takes lists of steps even where one is
  // enough.
  static CInterfacePtr<IPack> step(const CLSID& module, IPack* parameters) {
    const auto steps = newListPack();
    steps->listAppendPack(
        packs::record("Pos "_fcc, 0, option_key::kModuleID, module.toString(), "Conf"_fcc, parameters));
    return steps;
  }

  /// Runs an action on the files, in their order. Its results go to `target_`.
  bool handOn(const std::vector<std::string>& names, const CLSID* packager = nullptr, const char* text = "") {
    // A fresh name for each call, so that actions of several calls cannot meet.
    const CXString action = GUID::generate().toString();
    const auto place = packs::record("WPrm"_fcc, packs::record("Path"_fcc, CXString(target_.path())).get());
    const auto parameters = packs::record("Parm"_fcc, CXString(text));
    // Three lists: the first stays empty, the second holds the packager or nothing, the third
    // stores the results in the target folder.
    const auto levels = packs::record("AAPr"_fcc, newListPack().get(), "AAPa"_fcc,
                                      (packager ? step(*packager, parameters) : newListPack()).get(), "AASa"_fcc,
                                      step(CLSID_NativeFileStore, place).get());
    CRefPtr<CAssetActions> actions;
    EXPECT_TRUE(CAssetActions::createAssetActions(model_.session, false, actions.out()) &&
                actions->createSet(action, false, levels));
    CActionManager manager;
    CInterfacePtr<IAssetTag> tag;
    // One new record stands behind all files, so the files themselves need not be cataloged first.
    EXPECT_OK(catalog()->newAssetTag(tag.out()));
    EXPECT_OK(tag.as<IAssetInformation>()->setString(record_field_uid::kCaption, kCaption));
    EXPECT_TRUE(manager.prepareAction(model_.session, nullptr, &action, nullptr));
    for (const std::string& name : names) EXPECT_TRUE(manager.processAsset(env_, tag, access(name), nullptr));
    // Runs once all files are collected, since an archive or a deck is made of them together.
    // Nothing is stored if that fails.
    return manager.processCollectedAssets() && manager.storeResults(nullptr, nullptr);
  }

  /// Each file with what it holds.
  static std::vector<std::string> filesIn(const TempFolder& folder) {
    // A folder that cannot be listed counts as empty, and the comparison then fails.
    std::vector<std::string> found = platform::listFolder(folder.path()).value_or(std::vector<std::string>());
    for (std::string& name : found) name += ' ' + folder.read(name);
    return found;
  }

  void writePhotos() {
    // Each file holds its own path, so its content still tells where it came from after it was
    // renamed.
    for (const char* name : {"1/IMG.jpg", "2/IMG.jpg", "2/IMG.xmp", "3/IMG.jpg", "3/IMG.cr2", "3/IMG.xmp"}) {
      files_.write(name, name);
    }
  }

  /// Of the record behind all that is handed on.
  static constexpr char kCaption[] = "Harbour at dusk";

  const TempFolder target_;
};

TEST_F(HandedOn, XmpFilesStayWithTheirPicturesInAFolder) {
  writePhotos();
  // Takes the name IMG.jpg beforehand, so numbering begins with IMG1 and this file must stay as it
  // is.
  target_.write("IMG.jpg", "stranger");
  // The XMP file is chosen too, and comes before its picture.
  ASSERT_TRUE(handOn({"1/IMG.jpg", "2/IMG.xmp", "2/IMG.jpg", "3/IMG.cr2", "3/IMG.jpg"}));
  // 2/IMG.xmp was chosen by itself and still arrives once, with the number of its picture.
  // 3/IMG.xmp was not chosen but goes along. The raw file and the JPEG of folder 3 share the
  // number 3, so that the one XMP file fits both.
  EXPECT_THAT(filesIn(target_),
              UnorderedElementsAre("IMG.jpg stranger", "IMG1.jpg 1/IMG.jpg", "IMG2.jpg 2/IMG.jpg", "IMG2.xmp 2/IMG.xmp",
                                   "IMG3.cr2 3/IMG.cr2", "IMG3.jpg 3/IMG.jpg", "IMG3.xmp 3/IMG.xmp"));
}

TEST_F(HandedOn, XmpFilesStayWithTheirPicturesInAnArchive) {
  writePhotos();
  // No XMP file is chosen here. The archive starts without taken names, so the first picture stays
  // IMG and the others become IMG1 and IMG2, each XMP file with them.
  ASSERT_TRUE(handOn({"1/IMG.jpg", "2/IMG.jpg", "3/IMG.jpg", "3/IMG.cr2"}, &kZipPackager, "ZipFile=\"All\""));
  const TempFolder unpacked;
  runTool({"unzip", "-q", "-d", unpacked.path(), target_ / "All.zip"});
  EXPECT_THAT(filesIn(unpacked),
              UnorderedElementsAre("IMG.jpg 1/IMG.jpg", "IMG1.jpg 2/IMG.jpg", "IMG1.xmp 2/IMG.xmp",
                                   "IMG2.jpg 3/IMG.jpg", "IMG2.cr2 3/IMG.cr2", "IMG2.xmp 3/IMG.xmp"));
}

TEST_F(HandedOn, ADeckShowsPicturesThatHaveXmpFiles) {
  const auto picture = makePicture("-size 40x30 xc:red", "png");
  files_.write("red.png", std::string(picture.begin(), picture.end()));
  files_.write("red.xmp", "<x/>");
  // The dot in the name must not pass for the start of an extension: the result is Talk 12.08.ppt
  // and not Talk 12.ppt.
  EXPECT_TRUE(handOn({"red.png"}, &kDeckPackager, "FileName=\"Talk 12.08\""));
  // The deck is the whole result. red.xmp, which lies beside the picture, must not turn up next to
  // it.
  EXPECT_THAT(*platform::listFolder(target_.path()), ElementsAre("Talk 12.08.ppt"));
  EXPECT_THAT(target_.read("Talk 12.08.ppt"), testing::HasSubstr(kCaption));
}

}  // namespace
