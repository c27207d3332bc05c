// What a question about a conversion proposes must not come from another picture, or lead to other people's files.
#include <gmock/gmock.h>

#include "cataloging/assets/environments.h"
#include "cataloging/run/cataloger.h"
#include "framework/controls/combo_popup_menu.h"
#include "interfaces/assets/asset_processor.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "model/session/app_env.h"
#include "operations/references/xml_asset_ref.h"
#include "operations/selection/selection_helper.h"
#include "platform/system/file_system.h"
#include "tests/support/program_with_user.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

// Answers converters' dialogs from code and checks that what one question was told does not come
// back where it is wrong in the next. A test first creates a `user`, which acts on the next
// dialog, and then lets a converter from `module` ask, either through `convert` or through its
// parameters call. Converted files land in `results_`, where the tests read them, while the
// sources are written to `files_`. The object from `user` has to be alive while the dialog is up,
// so it is held in a local variable around the call that asks.
class ProposedAnswers : public GuiTestWithUser {
 protected:
  /// A user who does `steps` in the next dialog and then presses OK.
  static WhenDialogShows user(std::function<void(CUI_Dialog&)> steps) {
    // `steps` is copied into the handler, so it may be a temporary. Whatever the steps themselves
    // capture by reference has to live until the dialog is over.
    return WhenDialogShows([=](CUI_Dialog& dialog) {
      steps(dialog);
      clickItem(dialog, kDialogOK);
    });
  }

  CInterfacePtr<IPlugInModule> module(const CLSID& id) const {
    CInterfacePtr<IPlugInModule> found;
    EXPECT_OK(env_->assetStoreMgr->GetModule(id, found.out()));
    return found;
  }

  /// Of a picture of 64 x 64 pixels.
  CInterfacePtr<IAssetInformation> newRecord() const {
    CInterfacePtr<IAssetTag> tag;
    EXPECT_OK(collection_->peekICatalog()->newAssetTag(tag.out()));
    auto record = tag.as<IAssetInformation>();
    using namespace record_field_uid;
    // All four fields get 8: a side of 8 units at 8 pixels per unit makes 64 pixels. The
    // conversions here therefore see a record that differs from the real picture, which has 8 x 8.
    for (const GUID& field : {kWidth, kHeight, kHorizontalResolution, kVerticalResolution}) {
      EXPECT_OK(record->setDouble(field, 8));
    }
    return record;
  }

  std::string redPicture() const {
    const auto red = makePicture("-size 8x8 xc:red", "png");
    return files_.write("a.png", std::string(red.begin(), red.end()));
  }

  /// Into `results_`.
  void convert(IPlugInModule* converter, const std::string& path, IAssetInformation* record,
               const CXString& parameters) {
    CInterfacePtr<IAssetAccess> result;
    // `result` only satisfies the signature. What was written is found through `results_`, which
    // stays the same for all conversions of a test, so a second one meets the files of the first.
    EXPECT_OK(queryInterface<IAssetConvert2>(converter)->ConvertInto(access(path), record, parameters,
                                                                     access(results_.path()), result.out()));
  }

  CInterfacePtr<IAssetAccess> access(const std::string& path) const {
    return cataloging::accessFromString(env_, CXString(path));
  }

  // Members are initialised in the order of declaration: `collection_` is made from `database_`
  // and `env_` from `model_`, so neither may move above its source.
  const StartedModel model_;
  TestCatalog database_;
  const CRefPtr<CCatalogCollection> collection_ = StartedModel::collectionOf(database_);
  CAppEnv* const env_ = cataloging::environmentOf(model_.session, {});
  const TempFolder files_;
  const TempFolder results_;
};

// Packs twice with the same packer and names only the first archive. The second file must end up
// in an archive of its own, with the first one unchanged to the byte.
TEST_F(ProposedAnswers, OtherFilesAreNotAddedToTheLastArchive) {
  constexpr CLSID kZipPackager = "E9E18C71-0020-11D6-B5F6-0050BAEBA6C7"_guid;
  constexpr int32_t kArchiveName = 4;
  const auto packer = module(kZipPackager);
  const auto pack = [&](const std::string& name, const std::function<void(CUI_Dialog&)>& steps) {
    // Has to be in place before the parameters are asked for, as that call shows the dialog.
    const auto choosing = user(steps);
    CXString parameters;
    EXPECT_OK(packer.as<IAssetConvert3>()->AskConvertParameters(&parameters));
    convert(packer, files_.write(name, name), nullptr, parameters);
  };
  pack("for Ann", [](CUI_Dialog& dialog) { dialog.SetItemText(kArchiveName, u"Ann"); });
  const std::string archive = results_.read("Ann.zip");
  // Presses OK without touching the name, so the proposed one is taken. If that were "Ann" again,
  // the secret file would go to Ann.zip.
  pack("secret", [](CUI_Dialog&) {});
  EXPECT_TRUE(results_.read("Ann.zip") == archive);
  // Ann.zip and the archive with the proposed name. One entry would mean that both files had gone
  // to the same place.
  EXPECT_EQ(platform::listFolder(results_.path()).value().size(), 2u);
}

TEST_F(ProposedAnswers, FilesJoinAnArchiveThatIsThereOnlyIfTheUserAgrees) {
  constexpr CLSID kSlideProcessor = "0EB6F116-D812-4534-8F9C-927A6EBCB3CC"_guid;
  constexpr int32_t kArchiveName = 4;
  enum Button : int32_t { kCancel = 1, kAdd = 2 };
  // Of several converters the user would have to choose one.
  for (const CLSID& other : {kSlideProcessor, CLSID_PixelConverter}) {
    env_->assetStoreMgr.as<IAssetStoreMgr7>()->SetModuleRole(other, ModuleRole::kProcessor, false);
  }
  ICatalog* const catalog = collection_->peekICatalog();
  std::vector<int32_t> records;
  // Captures nothing and gets the vector through `data`, which is the `&records` given to the
  // cataloger below.
  const auto hear = [](IAssetTagCollection*, assetProcessingMethod method, IAssetAccess*, int32_t id, int32_t, int32_t,
                       void* data) {
    if (method == kAssetAdded) static_cast<std::vector<int32_t>*>(data)->push_back(id);
  };
  CInterfacePtr<IAssetAccessCollection> assets;
  ASSERT_TRUE(duGetIAssetAccessCollection(access(redPicture()), assets.out()));
  // Fills `records` by way of `hear`. The ids are the selection that is converted later, so the
  // test stops here if cataloging fails.
  ASSERT_TRUE(CCataloger(env_, catalog, collection_->peekICategories())
                  .CatalogAssets(nullptr, assets, {}, 0, hear, &records, CCataloger::kNoCategory, false, nullptr));
  const auto packAnswering = [&](Button button) {
    // Declared outside the first dialog's steps because the question comes after these have
    // returned. It is filled only while the naming dialog is already up, otherwise it would be the
    // one to answer that dialog.
    std::optional<WhenDialogShows> answering;
    const auto naming = user([&](CUI_Dialog& dialog) {
      dialog.SetItemText(kArchiveName, u"Archive");  // As those without a name are called.
      answering.emplace([button](CUI_Dialog& question) { clickItem(question, button); });
    });
    CSelectionHelper(model_.session, env_, catalog, collection_->peekIAssetTagCollection(),
                     collection_->peekICategories(), &records, access(results_.path()), false)
        .ConvertSelectedAssets(nullptr, nullptr, nullptr);
    uerIgnoreError();
    return results_.read("Archive.zip").size();
  };
  // Nothing is there yet, so the cancelling answer should not be needed. If a question did come,
  // it would be cancelled and no archive would be written.
  const size_t size = packAnswering(kCancel);
  EXPECT_GT(size, 0u) << "a new archive needs no question";
  // The same name now meets an existing file: cancelling has to leave the size as it was, and
  // agreeing has to make it grow.
  EXPECT_EQ(packAnswering(kCancel), size);
  EXPECT_GT(packAnswering(kAdd), size);
}

TEST_F(ProposedAnswers, APictureKeepsItsOwnColoursAndGetsNoEffectOfTheLastOne) {
  // Values of two different menus, which is why they repeat: 1 and 2 are keep and grey in the
  // first, no effect and blur in the second.
  enum Entry : int16_t { kKeep = 1, kGrey = 2, kNoEffect = 1, kBlur = 2 };
  constexpr int32_t kColorSpace = 551;
  constexpr int32_t kEffect = 311;
  const std::string picture = redPicture();
  // Without a value the colour mode is left out of the record altogether, which is not the same as
  // any mode.
  const auto proposedFor = [&](std::optional<int32_t> colorMode) {
    const auto record = newRecord();
    if (colorMode) {
      EXPECT_OK(record->setStringListValue(record_field_uid::kColorMode, *colorMode));
    }
    int32_t proposed = 0;
    // Reads what is proposed and then leaves blur chosen, so that the check for no effect in the
    // next round would notice if the choice were carried over.
    const auto choosing = user([&](CUI_Dialog& dialog) {
      proposed = dialog.GetItemPane<ZT_ComboPopupMenu>(kColorSpace)->GetControlVal();
      auto* const effect = dialog.GetItemPane<ZT_ComboPopupMenu>(kEffect);
      EXPECT_EQ(effect->GetControlVal(), kNoEffect);
      effect->SetControlVal(kBlur);
    });
    convert(module(CLSID_PixelConverter), picture, record, {});
    return proposed;
  };
  // Grey, colour and grey again, so a proposal that sticks is noticed in either direction. The
  // record without a mode comes right after a grey one for the same reason.
  EXPECT_EQ(proposedFor(color_mode::kGrayscale), kGrey);
  EXPECT_EQ(proposedFor(color_mode::kColor), kKeep);
  EXPECT_EQ(proposedFor(color_mode::kGrayscale), kGrey);
  EXPECT_EQ(proposedFor({}), kKeep) << "a page or a slide";
}

TEST_F(ProposedAnswers, PercentagesOfSeveralPicturesAreNotThoseOfTheNextOne) {
  constexpr int32_t kUnits[] = {123, 132, 142};
  const std::string picture = redPicture();
  const auto converter = module(CLSID_PixelConverter);
  // Runs `asks` and returns what the three unit menus showed meanwhile, in the order of `kUnits`.
  // The steps change nothing, so any difference comes from the way of asking.
  const auto shownWhen = [&](const std::function<void()>& asks) {
    std::vector<int32_t> units;
    const auto choosing = user([&](CUI_Dialog& dialog) {
      for (const int32_t item : kUnits) units.push_back(dialog.GetItemPane<ZT_ComboPopupMenu>(item)->GetControlVal());
    });
    asks();
    return units;
  };
  // Each call makes a new record with the same values, so two runs for one picture can be compared
  // directly.
  const auto forOne = [&] { convert(converter, picture, newRecord(), {}); };
  const auto forSeveral = [&] {
    CXString parameters;
    EXPECT_OK(converter.as<IAssetConvert3>()->AskConvertParameters(&parameters));
  };
  const auto before = shownWhen(forOne);
  // The units for several pictures have to differ from those for one, or the last comparison would
  // prove nothing.
  EXPECT_NE(shownWhen(forSeveral), before);
  EXPECT_EQ(shownWhen(forOne), before);
}

}  // namespace
