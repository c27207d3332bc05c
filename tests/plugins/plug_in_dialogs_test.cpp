/*
 * Opens the about boxes, setups and parameter dialogs of filters, stores and converters, and plays
 * the user in them. A test first arms a scripted user, then makes the call that opens the dialog;
 * the script does its steps and presses a button, and only then does the call return. The script
 * must therefore exist before the call and live until it is over. What was chosen is checked
 * through the reported change, a second dialog, the stored options or a record read with the
 * filter. Filters loaded with the fixture's options keep their settings in memory, while modules
 * from store() belong to the session's environment.
 */
#include <filesystem>
#include <future>

#include "base/pack/pack.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "cataloging/assets/environments.h"
#include "cataloging/run/asset_helpers.h"
#include "framework/controls/combo_popup_menu.h"
#include "framework/text/text_field.h"
#include "interfaces/assets/asset_processor.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/powerpoint_asset.h"
#include "interfaces/assets/zip_assets.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "model/session/app_env.h"
#include "operations/dialogs/plug_in_settings.h"
#include "operations/selection/asset_files.h"
#include "platform/system/folders.h"
#include "plugins/filters/mp3/mp3_inspector.h"
#include "plugins/filters/windows_media/wmv_inspector.h"
#include "plugins/filters/windows_media/wmv_options.h"
#include "plugins/stores/opendocument/class_ids.h"
#include "plugins/stores/video/class_ids.h"
#include "plugins/stores/video/scenes/scene_options.h"
#include "services/values/asset_collections.h"
#include "tests/support/file_dialog_input.h"
#include "tests/support/filter_rig.h"
#include "tests/support/program_with_user.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"
#include "tests/support/tagged_record.h"
#include "ui/list/list_control.h"
#include "ui/list/list_view.h"

namespace {

// These class IDs are spelled out because the tests address the modules by number alone. All but
// kSlideFilter are looked up through store(); that one is loaded as a filter.
constexpr CLSID kZipPackager = "E9E18C71-0020-11D6-B5F6-0050BAEBA6C7"_guid;
constexpr CLSID kSlideProcessor = "0EB6F116-D812-4534-8F9C-927A6EBCB3CC"_guid;
constexpr CLSID kSlideFilter = "ACEB752B-9A19-457F-879B-47237A1CC076"_guid;
constexpr CLSID kThumbnailSource = "7A6B56C4-5756-4033-8CEA-6FB92DE36931"_guid;
constexpr CLSID kMacBinaryStore = "353F0BB1-60C8-11D6-B649-0050BAEBA6C7"_guid;
constexpr CLSID kMacVolumeStore = "A5298D51-4643-11D2-8F00-0000C0E166DC"_guid;
constexpr CLSID kUnixVolumeStore = "C22551B1-11F7-11D4-9FC6-0080AD783050"_guid;

// Offers the scripted user, the lookup of modules and a started session to the tests below.
// GoogleTest builds a new fixture for each test, so the session object and the options in memory
// are not carried from one test to the next.
class PlugInDialogs : public GuiTestWithUser {
 protected:
  /// A user who does `steps` in the next dialog and then presses `button`.
  static WhenDialogShows user(std::function<void(CUI_Dialog&)> steps, int32_t button = kDialogOK) {
    // The lambda copies steps and button, because it runs after user() has returned. Variables
    // that the steps themselves capture by reference must outlive the dialog.
    return WhenDialogShows([=](CUI_Dialog& dialog) {
      steps(dialog);
      clickItem(dialog, button);
    });
  }

  /// Whether the options have changed.
  static bool setUp(IFilter* filter, int32_t format, std::function<void(CUI_Dialog&)> steps,
                    int32_t button = kDialogOK) {
    // The watcher needs a name: as an unnamed temporary it would be destroyed at the end of this
    // statement, before FormatSetup opens the dialog.
    const auto acting = user(std::move(steps), button);
    // Starts as false so that a setup which fails without setting it counts as no change.
    bool changed = false;
    EXPECT_OK(filter->FormatSetup(format, &changed));
    return changed;
  }

  // The asset store manager also hands out converters, packagers and file bridges, so this serves
  // for those as well. A failed lookup is reported here, but the test goes on.
  CInterfacePtr<IPlugInModule> store(const CLSID& id) const {
    CInterfacePtr<IPlugInModule> module;
    EXPECT_OK(env->assetStoreMgr->GetModule(id, module.out()));
    return module;
  }

  /// Of a filter in the list of those that have settings.
  int32_t rowInSettings(const CLSID& filter) const {
    // Counts the filters that come before the wanted one and have settings of their own or for at
    // least one format. With three filters before it, of which the second has none, the row is 2.
    // If the ID is not found, the loop ends with the list and the result is one past the last row.
    int32_t row = 0;
    CLSID id;
    for (int32_t index = 0; SUCCEEDED(env->filterMgr->GetModuleClassID(index, &id)) && id != filter; ++index) {
      CInterfacePtr<IPlugInModule> module;
      EXPECT_OK(env->filterMgr->GetModule(id, module.out()));
      const auto formats = module.as<IFilter>();
      int32_t count = 0;
      // Compared with S_OK and not tested with SUCCEEDED, because S_FALSE also counts as success.
      bool hasSetup = module->HasSetup() == S_OK;
      formats->GetFormatCount(&count);
      // The flag is only ever switched on, so a filter with several formats to set up still adds
      // one row and not one for each format.
      for (int32_t format = 0; format < count; ++format) hasSetup |= formats->HasFormatSetup(format) == S_OK;
      row += hasSetup;
    }
    return row;
  }

  // The order of these members matters: env is taken from the session, so model has to be
  // constructed before it and destroyed after it.
  const StartedModel model;
  CAppEnv* const env = cataloging::environmentOf(model.session, {});
  const CInterfacePtr<MemoryOptions> options = makeObject<MemoryOptions>();
};

TEST_F(PlugInDialogs, EveryAboutBoxShowsTheVersionAndWhatThePlugInIsFor) {
  // Modules from the store manager and filters loaded one by one end up in one list, because the
  // about box belongs to IPlugInModule, which they share.
  std::vector modules{store(CLSID_WindowsFileStore), store(CLSID_TagFileBridge),  store(CLSID_ZipArchiveStore),
                      store(kZipPackager),           store(CLSID_PixelConverter), store(CLSID_DCSConverter),
                      store(CLSID_OPIConverter),     store(kThumbnailSource),     store(kMacBinaryStore),
                      store(kMacVolumeStore),        store(kUnixVolumeStore),     store(CLSID_SlideDeckStore),
                      store(kSlideProcessor),        store(CLSID_XmpFileBridge)};
  for (const CLSID& id : {CLSID_TextReader, CLSID_AnyFileReader, CLSID_QtMovieReader, CLSID_IptcReader,
                          CLSID_XmpPacketReader, CLSID_PdfInspector, CLSID_OleDocReader, CLSID_EpsReader,
                          CLSID_QuarkDocReader, CLSID_WmfReader, CLSID_InddReader, CLSID_FhDocReader, kSlideFilter}) {
    modules.push_back(loadFilter(id).as<IPlugInModule>());
  }
  modules.push_back(store(CLSID_OpenDocumentStore));
  modules.push_back(loadFilter(CLSID_OpenDocumentFilter).as<IPlugInModule>());
  modules.push_back(loadFilter(CLSID_Mp3Inspector).as<IPlugInModule>());
  modules.push_back(loadFilter(CLSID_WmvInspector).as<IPlugInModule>());
  for (const auto& module : modules) {
    CXString version;
    CXString purpose;
    // The texts are copied out while the dialog is open, since its items can no longer be asked
    // once ShowAbout has returned.
    const auto reading = user([&](CUI_Dialog& dialog) {
      version = dialog.GetItemText(2);
      purpose = dialog.GetItemText(4);
    });
    EXPECT_OK(module->ShowAbout());
    // A digit, a point and a digit must occur somewhere, as in "1.0"; text around them does not
    // matter.
    EXPECT_THAT(version.toUtf8(), testing::ContainsRegex("[0-9]\\.[0-9]"));
    EXPECT_THAT(purpose.toUtf8(), testing::EndsWith("."));
  }
}

TEST_F(PlugInDialogs, TheTextSetupKeepsOnlyAUsablePreviewSize) {
  enum Item : int32_t { kCopyText = 3, kPreviewSize = 8 };
  const auto filter = loadFilter(CLSID_TextReader, options);
  // A negative size is dropped although OK is pressed, so no change is reported.
  EXPECT_FALSE(setUp(filter, 0, [](CUI_Dialog& dialog) { dialog.SetItemText(kPreviewSize, u"-5"); }));
  EXPECT_FALSE(setUp(
      filter, 0, [](CUI_Dialog& dialog) { clickItem(dialog, kCopyText); }, kDialogCancel));
  // The size and the switch are accepted this time. The click on the switch also moves the typing
  // to the limit, so "2" becomes the limit, and "abc" is read as "ab" below.
  EXPECT_TRUE(setUp(filter, 0, [](CUI_Dialog& dialog) {
    dialog.SetItemText(kPreviewSize, u"144");
    clickItem(dialog, kCopyText);
    typeText(u"2");
  }));
  const auto record = readWith(filter, memoryAsset(u"a.txt", bytesOf(std::string("abc"))));
  EXPECT_EQ(record->texts[record_field_uid::kDocumentText], u"ab");
  EXPECT_EQ(record->numbers[record_field_uid::kWidth], 2);
}

TEST_F(PlugInDialogs, ThePdfSetupAsksForALimitOnlyWhenTextIsCopied) {
  enum Item : int32_t { kExtractText = 6, kTextLimit = 10 };
  const auto filter = loadFilter(CLSID_PdfInspector, options);
  EXPECT_FALSE(
      setUp(filter, 0, [](CUI_Dialog& dialog) { EXPECT_FALSE(dialog.GetItemPane<ZT_Pane>(kTextLimit)->IsEnabled()); }));
  // Nothing selects the limit field explicitly: switching the text on enables it and puts the
  // focus there, so the typed digits land in it. The next dialog proves that by showing 2500.
  EXPECT_TRUE(setUp(filter, 0, [](CUI_Dialog& dialog) {
    clickItem(dialog, kExtractText);
    typeText(u"2500");
  }));
  EXPECT_FALSE(setUp(filter, 0, [](CUI_Dialog& dialog) { EXPECT_EQ(dialog.GetItemText(kTextLimit), u"2500"); }));
}

TEST_F(PlugInDialogs, TheSetupsForLayoutsAskForALimitOnlyWhenTextIsCopied) {
  constexpr int32_t kExtractText = 3;
  constexpr int32_t kTextLimit = 5;
  // Each filter is paired with the index of the format whose setup has these items: 1 for EPS and
  // 0 for QuarkXPress documents.
  for (const auto& [id, format] : {std::pair(CLSID_EpsReader, 1), std::pair(CLSID_QuarkDocReader, 0)}) {
    // Hides the fixture's options on purpose, so that the second filter starts with defaults and
    // not with anything the first has stored.
    const auto options = makeObject<MemoryOptions>();
    const auto filter = loadFilter(id, options);
    EXPECT_FALSE(setUp(filter, format,
                       [](CUI_Dialog& dialog) { EXPECT_FALSE(dialog.GetItemPane<ZT_Pane>(kTextLimit)->IsEnabled()); }));
    EXPECT_TRUE(setUp(filter, format, [](CUI_Dialog& dialog) {
      clickItem(dialog, kExtractText);
      typeText(u"2500");
    }));
    EXPECT_FALSE(setUp(filter, format, [](CUI_Dialog& dialog) { EXPECT_EQ(dialog.GetItemText(kTextLimit), u"2500"); }));
  }
}

TEST_F(PlugInDialogs, ChangedSettingsTakeEffectAndOthersCanReadTheOptionsMeanwhile) {
  constexpr int32_t kPlugIns = 4;
  constexpr int32_t kCopyText = 3;
  constexpr int32_t kPreviewSize = 8;
  // Deals with the first dialog, the list of plug-ins. The row is computed by rowInSettings, and
  // the selection is announced explicitly after it has been set from code.
  const auto choosing = user([&](CUI_Dialog& dialog) {
    CUI_Listview& list = *dialog.GetItemPane<CUI_ListControl>(kPlugIns)->GetListview();
    list.SelectOne(rowInSettings(CLSID_TextReader));
    list.BroadcastSelectionChanged();
  });
  bool read = false;
  // The setup of the text filter appears while editPlugInSettings is still running, so a timer
  // looks for it. It waits until the front dialog is visible and has the item for the preview
  // size, which tells it apart from the list.
  gui::Timer settingUp([&] {
    CUI_Dialog* dialog = frontDialog();
    if (!dialog || !dialog->GetWindow()->IsVisible() || !dialog->GetItemPane(kPreviewSize)) return;
    // Stopped before anything else, so that events handled during the following steps cannot start
    // them a second time.
    settingUp.stop();
    // The options are read on another thread while the setup is open. This thread blocks in get(),
    // so the read has to finish without any help from the user interface; a lock held by the
    // dialog would stall it here.
    read = std::async(std::launch::async, [&] {
             CInterfacePtr<IPack> sets;
             return model.session->getOptionsPack("/SSET", sets.out());
           }).get();
    clickItem(*dialog, kCopyText);
    clickItem(*dialog, kDialogOK);
  });
  settingUp.start(std::chrono::milliseconds(20));
  editPlugInSettings(*model.session);
  EXPECT_TRUE(read);

  const TempFolder folder;
  const auto record = makeObject<TaggedRecord>();
  // Reads through the session's own filter manager and not through a newly loaded filter, which
  // shows that the changed setting reaches the filters already in use.
  EXPECT_OK(
      env->filterMgr->GetAssetInformation(cataloging::accessFromString(env, folder.write("a.txt", "abc")), record));
  EXPECT_EQ(record->texts[record_field_uid::kDocumentText], u"abc");
}

TEST_F(PlugInDialogs, TheSessionSetsUpFiltersStoresAndProcessors) {
  for (const CLSID& id : {CLSID_AnyFileReader, CLSID_ZipArchiveStore, kMacVolumeStore, CLSID_OPIConverter}) {
    // A cancelled setup and one that never opened both leave the pack empty, so this flag is what
    // proves that the dialog was there.
    bool shown = false;
    const auto acting = user([&](CUI_Dialog&) { shown = true; }, kDialogCancel);
    CInterfacePtr<IPack> changed;
    EXPECT_TRUE(model.session->showModuleSetupDlg(newRecordPack(), id, changed.out()));
    EXPECT_TRUE(shown) << id.toString();
    EXPECT_FALSE(changed);
  }
}

TEST_F(PlugInDialogs, TheTextLimitOfEachGroupOfOpenDocumentFilesIsOneWordOfABlock) {
  enum Format : int32_t { kSpreadsheetTemplate = 3, kFormula = 8 };
  enum Item : int32_t { kCopyText = 3, kLimit = 5 };
  const auto filter = loadFilter(CLSID_OpenDocumentFilter, options);
  // The chosen format is the template, but the title speaks of spreadsheets in general: the
  // setting belongs to the group and is shared by its formats.
  EXPECT_TRUE(setUp(filter, kSpreadsheetTemplate, [](CUI_Dialog& dialog) {
    EXPECT_EQ(dialog.GetWindow()->GetTitle_Unicode(), u"Text of Spreadsheets");
    clickItem(dialog, kCopyText);
    clickItem(dialog, kLimit);
    // Lets the click on the limit take effect before the digits are typed, since they go to
    // whatever has the focus.
    settleEvents();
    typeText(u"500");
  }));
  std::vector<uint8_t> block(40);
  uint32_t size = 0;
  // The options keep one binary block of at most 40 bytes. It is a pack whose "MTxt" entry holds a
  // 32-bit word for each of the five groups.
  EXPECT_OK(options->getOptionBinaryValue("80F9DE6C-1575-4466-876D-180EB9DF752E"_guid, block.data(), 40, &size));
  const auto words = Pack::fromBytes(block).view()["MTxt"_fcc].asArray<uint32_t>();
  // The limit sits in the low bits and the switches in the two highest: 500 is 0x1F4, so the word
  // becomes 0xC00001F4. The other four groups keep 10000 with both high bits clear.
  EXPECT_THAT(words, testing::ElementsAre(10000, 0xC0000000 + 500, 10000, 10000, 10000));
  bool changed = false;
  // No user is armed here because no dialog may open: formulas have no setup, and the call says so
  // at once.
  EXPECT_EQ(filter->FormatSetup(kFormula, &changed), E_NOTIMPL);
}

TEST_F(PlugInDialogs, EachFamilyOfOfficeDocumentsHasItsOwnTextLimit) {
  enum Format : int32_t { kPowerPoint = 13, kExcel = 16, kWord = 19 };
  enum Item : int32_t { kCopyText = 3, kNoLimit = 4, kLimit = 5, kMaximum = 6 };
  const auto filter = loadFilter(CLSID_OleDocReader, options);
  EXPECT_TRUE(setUp(filter, kWord, [](CUI_Dialog& dialog) {
    EXPECT_EQ(dialog.GetWindow()->GetTitle_Unicode(), u"Text of Word Documents");
    EXPECT_FALSE(dialog.GetItemPane<ZT_Pane>(kLimit)->IsEnabled());
    clickItem(dialog, kCopyText);
    typeText(u"2500");
  }));
  // The same format is opened again to see that the limit was stored. Choosing no limit then
  // disables the field for the maximum, once the pending events have been handled.
  EXPECT_TRUE(setUp(filter, kWord, [](CUI_Dialog& dialog) {
    EXPECT_EQ(dialog.GetItemText(kMaximum), u"2500");
    clickItem(dialog, kNoLimit);
    settleEvents();
    EXPECT_FALSE(dialog.GetItemPane<ZT_Pane>(kMaximum)->IsEnabled());
  }));
  // Word's limit was changed to 2500 above, so the default of 10000 here shows that the families
  // do not share one value.
  for (const Format other : {kExcel, kPowerPoint}) {
    EXPECT_FALSE(setUp(filter, other, [](CUI_Dialog& dialog) { EXPECT_EQ(dialog.GetItemText(kMaximum), u"10000"); }));
  }
}

TEST_F(PlugInDialogs, TheInDesignSetupCutsFractionsAndResetsAnUnknownPreview) {
  enum Item : int32_t { kPages = 10, kSnapshot = 11, kExtractText = 12, kTextLimit = 14 };
  constexpr GUID kPreview = "A29FDFAF-D4AE-4D18-B61E-9C9A0C5804FB"_guid;
  const auto filter = loadFilter(CLSID_InddReader, options);
  EXPECT_FALSE(setUp(filter, 0, [](CUI_Dialog& dialog) { EXPECT_TRUE(dialog.GetRadioValue(kPages)); }));
  // Stores a value that stands for neither of the dialog's choices. The dialog then falls back to
  // the pages, as it does when nothing is stored.
  options->setOptionIntegerValue(kPreview, 7);
  EXPECT_TRUE(setUp(filter, 0, [](CUI_Dialog& dialog) {
    EXPECT_TRUE(dialog.GetRadioValue(kPages));
    // The fraction is cut and not rounded: 2500.9 comes back as 2500 in the next dialog, where
    // rounding would give 2501.
    dialog.SetItemText(kTextLimit, u"2500.9");
  }));
  EXPECT_TRUE(setUp(filter, 0, [](CUI_Dialog& dialog) {
    EXPECT_EQ(dialog.GetItemText(kTextLimit), u"2500");
    clickItem(dialog, kSnapshot);
    // Text is extracted by default in this filter, so the click switches it off, and the next
    // dialog shows the limit disabled.
    clickItem(dialog, kExtractText);
  }));
  EXPECT_FALSE(
      setUp(filter, 0, [](CUI_Dialog& dialog) { EXPECT_FALSE(dialog.GetItemPane<ZT_Pane>(kTextLimit)->IsEnabled()); }));
  int32_t preview = 0;
  options->getOptionIntegerValue(kPreview, &preview);
  EXPECT_EQ(preview, 1);
}

TEST_F(PlugInDialogs, TheFreeHandSetupChoosesWhatAPreviewDoes) {
  enum Item : int32_t { kShow = 3, kOpen = 4 };
  const auto filter = loadFilter(CLSID_FhDocReader, options);
  EXPECT_TRUE(setUp(filter, 0, [](CUI_Dialog& dialog) {
    EXPECT_TRUE(dialog.GetRadioValue(kShow));
    clickItem(dialog, kOpen);
  }));
  // The second dialog is built from the stored options, so it shows the choice made in the first.
  // Accepting it untouched is no change.
  EXPECT_FALSE(setUp(filter, 0, [](CUI_Dialog& dialog) { EXPECT_TRUE(dialog.GetRadioValue(kOpen)); }));
}

TEST_F(PlugInDialogs, TheWindowsMediaSetupKeepsWholeSeconds) {
  enum Item : int32_t { kFirstFrame = 3, kFrameAtTime = 4, kSeconds = 5 };
  const auto filter = loadFilter(CLSID_WmvInspector, options);
  // Builds the steps for one entry of seconds. The inner lambda copies the text, because it runs
  // after the argument of this call may be gone.
  const auto type = [](const CXString& seconds) {
    return [=](CUI_Dialog& dialog) {
      clickItem(dialog, kFrameAtTime);
      dialog.SetItemText(kSeconds, seconds);
    };
  };
  EXPECT_TRUE(setUp(filter, 0, type(u"12.9")));
  EXPECT_EQ(kWmvOptions.load(options).frameTime(), 12);
  // The two formats share one option: 12 was stored through format 0, and format 1 already finds
  // the frame at a time chosen. Text that is no number leaves the 12 in place, so nothing has
  // changed.
  EXPECT_FALSE(setUp(filter, 1, type(u"abc")));
  EXPECT_TRUE(setUp(filter, 1, [](CUI_Dialog& dialog) { clickItem(dialog, kFirstFrame); }));
  // The first frame is stored as time 0 and needs no switch of its own.
  EXPECT_EQ(kWmvOptions.load(options).frameTime(), 0);
}

TEST_F(PlugInDialogs, VideosAreCutAsTheUserSays) {
  enum Item : int32_t { kDetect = 11, kFixed = 12, kSomeFrames = 20, kCatalogScenes = 21, kSeconds = 100, kStep = 102 };
  // A separate instance is initialized with the options in memory. The module from store() would
  // use the session's options, and the test could not load the result from options.
  const auto videos = createInstance<IPlugInModule>(CLSID_MPEGAssetStore);
  ASSERT_TRUE(videos);
  ASSERT_OK(videos->Initialize(env->assetStoreMgr, options));
  const auto setUpScenes = [&](std::function<void(CUI_Dialog&)> steps) {
    const auto acting = user(std::move(steps));
    bool changed = false;
    EXPECT_OK(videos->Setup(&changed));
    return changed;
  };
  EXPECT_FALSE(setUpScenes([](CUI_Dialog&) {}));
  EXPECT_TRUE(setUpScenes([](CUI_Dialog& dialog) {
    EXPECT_FALSE(dialog.GetItemPane(kSeconds)->IsEnabled());
    clickItem(dialog, kFixed);
    // Less than a second is raised to the smallest scene of 1 second, and the step of 2000 below
    // is lowered to kLargestFrameStep. Both entries are corrected and not refused.
    dialog.SetItemText(kSeconds, u"0.5");
    clickItem(dialog, kSomeFrames);
    dialog.SetItemText(kStep, u"2000");
    clickItem(dialog, kCatalogScenes);
  }));
  const SceneOptions chosen = kSceneOptions.load(options);
  EXPECT_EQ(chosen.mode(), 5);
  EXPECT_EQ(chosen.secondsPerScene, 1);
  EXPECT_EQ(chosen.frameStep, kLargestFrameStep);
  EXPECT_TRUE(chosen.catalogScenes);
  // A step that is no number keeps the stored one, so pressing OK changes nothing.
  EXPECT_FALSE(setUpScenes([](CUI_Dialog& dialog) { dialog.SetItemText(kStep, u"many"); }));
  // Types without clicking first. The step becomes exactly 7 only if its field has the focus and
  // its old text is selected, as the digit would otherwise be added to it.
  EXPECT_TRUE(setUpScenes([](CUI_Dialog&) { typeText(u"7"); }));
  EXPECT_EQ(kSceneOptions.load(options).frameStep, 7) << "the field that applies is selected";
}

TEST_F(PlugInDialogs, AFormatIsAddedWithAProposedNameAndDeleted) {
  enum Item : int32_t { kDelete = 3, kUseSample = 8 };
  const auto filter = loadFilter(CLSID_AnyFileReader, options);
  // kNoFormat in place of an index asks for a new format. The typing goes to the extension, and
  // the name is left to the dialog's proposal.
  EXPECT_TRUE(setUp(filter, kNoFormat, [](CUI_Dialog& dialog) {
    typeText(u".pdf");
    clickItem(dialog, kUseSample);
  }));
  // A second filter on the same options finds the format, so it was really stored. The asset is
  // empty, which leaves its name as the only thing to recognize it by.
  const auto record = readWith(loadFilter(CLSID_AnyFileReader, options), memoryAsset(u"a.pdf", {}));
  ASSERT_TRUE(record);
  EXPECT_THAT(record->texts[record_field_uid::kFileFormat].toUtf8(), testing::HasSubstr("PDF"));
  EXPECT_EQ(ReadPixels(record->pictures[record_field_uid::kThumbnail]).height, 128u);

  EXPECT_FALSE(setUp(filter, 0, [](CUI_Dialog&) {}));
  // The new format has index 0 because it is the only one. The dialog is closed with its delete
  // button instead of OK, and afterwards no record can be read for the extension.
  EXPECT_TRUE(setUp(
      filter, 0, [](CUI_Dialog&) {}, kDelete));
  EXPECT_FALSE(readWith(filter, memoryAsset(u"a.pdf", {})));
}

TEST_F(PlugInDialogs, TheFileStoreRemembersItsLabelCheck) {
  constexpr int32_t kLabelCheck = 3;
  // Each round checks the state it finds and then toggles it. The second round sees the switch on
  // only if the first was stored, and it leaves the switch off as it was at the start.
  for (const int16_t shown : {kCheckOff, kCheckOn}) {
    const auto toggling = user([&](CUI_Dialog& dialog) {
      EXPECT_EQ(dialog.GetCheckValue(kLabelCheck), shown);
      clickItem(dialog, kLabelCheck);
    });
    bool changed = false;
    EXPECT_OK(store(CLSID_WindowsFileStore)->Setup(&changed));
    EXPECT_TRUE(changed);
  }
}

TEST_F(PlugInDialogs, OnePasswordOpensAllFilesOfAnArchive) {
  enum Item : int32_t { kFile = 4, kPassword = 6 };
  int asked = 0;
  std::optional<WhenDialogShows> acting;
  // The second dialog says that the first password was wrong.
  const std::function<void(CUI_Dialog&)> answer = [&](CUI_Dialog& dialog) {
    // Only an empty password field for a text file counts as a question. Other dialogs, such as
    // the message about the wrong password, are just closed and do not raise the count.
    const bool isNewQuestion = dialog.GetItemText(kFile).endsWith(u".txt") && dialog.GetItemText(kPassword).isEmpty();
    if (isNewQuestion) dialog.SetItemText(kPassword, ++asked == 1 ? u"wrong" : u"secret");
    dialog.EndDialog(kDialogOK);
    // Arms the same answer for the next dialog. emplace destroys the watcher whose steps are
    // running at this moment, so it is put off until they have returned.
    thenRun([&] { acting.emplace(answer); });
  };
  acting.emplace(answer);
  const auto archive = cataloging::accessFromString(env, ZIP_FIXTURES "/locked.zip");
  const auto members = cataloging::parserOf(env, archive);
  ASSERT_TRUE(members);
  CInterfacePtr<IAssetAccess> member;
  GUID type;
  // A second parser on the same archive, told not to ask, still lists a member. Names can be read
  // without the password, so asked stays at 0.
  const auto counting = cataloging::parserOf(env, archive);
  EXPECT_OK(counting.as<IAskingAssetParser>()->AskNothing());
  EXPECT_OK(counting->Next(member.out(), &type));
  EXPECT_EQ(asked, 0);
  int readable = 0;
  // Goes through all members and reads each to its end, which is where the password is needed. A
  // member counts only if its stream opens and can be read completely.
  while (members->Next(member.out(), &type) == S_OK) {
    CInterfacePtr<IDataStream> data;
    readable += SUCCEEDED(member->OpenDataStream(StreamMode::kRead, data.out())) && streams::readAll(data);
  }
  // A watcher may still be waiting to be armed by thenRun. It has to run before the reset, or it
  // would arm a user again afterwards.
  settleEvents();
  acting.reset();
  EXPECT_EQ(readable, 5);
  // One wrong and one right answer for five files: the password that worked is used again for the
  // rest.
  EXPECT_EQ(asked, 2);
}

TEST_F(PlugInDialogs, TheZipSetupKeepsAnEncodingItKnows) {
  constexpr int32_t kEncoding = 10;
  constexpr int16_t kDos437 = 2;
  // Checks the entry that the menu shows, picks another and returns whether the setup reports a
  // change. The second call below shows that the first choice was kept and that picking it again
  // is no change.
  const auto choose = [&](int16_t shown, int16_t chosen) {
    const auto choosing = user([=](CUI_Dialog& dialog) {
      auto* const menu = dialog.GetItemPane<ZT_ComboPopupMenu>(kEncoding);
      EXPECT_EQ(menu->GetControlVal(), shown);
      menu->SetControlVal(chosen);
    });
    bool changed = false;
    EXPECT_OK(store(CLSID_ZipArchiveStore)->Setup(&changed));
    return changed;
  };
  EXPECT_TRUE(choose(1, kDos437));
  EXPECT_FALSE(choose(kDos437, kDos437));
}

TEST_F(PlugInDialogs, TheMacVolumeSetupKeepsItsSwitches) {
  enum Item : int32_t { kFirstOff = 3, kSecondOn = 6, kThirdOn = 8, kThirdNote = 9 };
  const auto module = store(kMacVolumeStore);
  const auto choose = [&](std::function<void(CUI_Dialog&)> steps) {
    const auto choosing = user(std::move(steps));
    bool changed = false;
    EXPECT_OK(module->Setup(&changed));
    return changed;
  };
  EXPECT_FALSE(choose([](CUI_Dialog& dialog) {
    EXPECT_TRUE(dialog.GetRadioValue(kFirstOff));
    EXPECT_FALSE(dialog.GetItemPane(kThirdNote)->IsVisible());
  }));
  EXPECT_TRUE(choose([](CUI_Dialog& dialog) {
    dialog.SetRadioValue(kSecondOn, 1);
    dialog.SetRadioValue(kThirdOn, 1);
    // Values set from code do not update the items that depend on them, so the dialog is told to
    // do so before the note is checked.
    dialog.EnableButtons();
    EXPECT_TRUE(dialog.GetItemPane(kThirdNote)->IsVisible());
  }));
  EXPECT_FALSE(choose([](CUI_Dialog& dialog) { EXPECT_TRUE(dialog.GetRadioValue(kSecondOn)); }));
}

TEST_F(PlugInDialogs, ThePackerTellsWhatBecomesOfMacintoshFiles) {
  enum Item : int32_t { kMacBinary = 3, kArchiveName = 4, kMacOSX = 6, kEncoding = 10, kSupport = 100 };
  const auto result = newRecordPack();
  const auto choosing = user([&](CUI_Dialog& dialog) {
    EXPECT_FALSE(dialog.GetItemPane(kMacOSX)->IsEnabled());
    dialog.SetItemText(kArchiveName, u"My Photos");
    // Support for Macintosh files has to be switched on first, since the choice between the two
    // formats is disabled without it.
    dialog.SetCheckValue(kSupport, kCheckOn);
    dialog.SetRadioValue(kMacOSX, 1);
    dialog.EnableButtons();
    EXPECT_TRUE(dialog.GetItemPane(kMacBinary)->IsEnabled());
    // The Mac OS X format leaves no choice of encoding, while the other format can still be
    // picked.
    EXPECT_FALSE(dialog.GetItemPane(kEncoding)->IsEnabled());
  });
  ASSERT_OK(store(kZipPackager).as<IParametersDialog>()->EditParameters(nullptr, result.as<IPackSDK>()));
  // The choices become one line of text under "Parm". The name is quoted because it contains a
  // space, and the two formats exclude each other, so one is 1 and the other 0.
  EXPECT_EQ(packs::find<CXString>(result, "Parm"_fcc),
            u"ZipFile=\"My Photos\" MacResourceSupport=1 MacBinary=0 MacOSXCompatible=1");
}

TEST_F(PlugInDialogs, TheDeckSetupKeepsMarginsInEachUnit) {
  enum Item : int32_t {
    kName = 11,
    kDecks = 21,
    kFirstOnly = 22,
    kOwnSettings = 31,
    kTop = 50,
    kLeft = 51,
    kRight = 52,
    kTopRight = 67,
    kUnit = 71
  };
  enum Entry : int16_t { kPercent = 1, kInches = 2, kCentimetres = 3 };
  // Sets the text and then delivers the message that typing would send, because the dialog adjusts
  // the other margins and units only in answer to it.
  const auto edit = [](CUI_Dialog& dialog, int32_t field, const char* text) {
    dialog.SetItemText(field, text);
    ZT_Message typed(nullptr, kMessageType_TextEdit, kTextMessage_Typed);
    dialog.ListenForMessage(typed);
  };
  const auto choose = [](CUI_Dialog& dialog, int16_t unit) {
    dialog.GetItemPane<ZT_ComboPopupMenu>(kUnit)->SetControlVal(unit);
  };
  const auto processor = store(kSlideProcessor).as<IAssetConvert3>();
  CXString parameters;
  {
    const auto choosing = user([&](CUI_Dialog& dialog) {
      EXPECT_FALSE(dialog.GetItemPane(kFirstOnly)->IsEnabled());
      dialog.SetCheckValue(kDecks, kCheckOn);
      dialog.EnableButtons();
      EXPECT_TRUE(dialog.GetItemPane(kFirstOnly)->IsEnabled());
      dialog.SetItemText(kName, u"My Deck");
      dialog.SetRadioValue(kTopRight, 1);
      edit(dialog, kRight, "40");
      edit(dialog, kLeft, "70");
      // Left and right may not fill the whole width. With 70 on the left, the 40 on the right is
      // lowered to 100 - 70 - 1 = 29.
      EXPECT_EQ(dialog.GetItemText(kRight), u"29");
      choose(dialog, kCentimetres);
      edit(dialog, kTop, "2.54");
      choose(dialog, kInches);
      // The margin is converted when the unit changes: 2.54 centimetres are 1 inch. Back in
      // percent, the left margin is still 70, so the conversions have not altered it.
      EXPECT_EQ(dialog.GetItemText(kTop), u"1");
      choose(dialog, kPercent);
      EXPECT_EQ(dialog.GetItemText(kLeft), u"70");
    });
    ASSERT_OK(processor->AskConvertParameters(&parameters));
  }
  // Percentages are written as fractions with three digits, so 70 becomes 0.700 and 29 becomes
  // 0.290.
  EXPECT_EQ(parameters, u"FileName=\"My Deck\" PPT ScaleD ImgHor=2 ImgVer=1 ImgLeft=0.700 ImgRight=0.290");

  // Other pictures are not added to the last deck. The choices are kept, with a name for the new one and without.
  for (const bool isChanged : {true, false}) {
    const auto accepting = user([&](CUI_Dialog& dialog) {
      if (isChanged) dialog.SetCheckValue(kOwnSettings, kCheckOn);
    });
    CXString again;
    ASSERT_OK(processor->AskConvertParameters(&again));
    EXPECT_EQ(again, u"FileName=\"_noname.ppt\" PPT ImgPreProc ScaleD ImgHor=2 ImgVer=1 ImgLeft=0.700 ImgRight=0.290");
  }

  // Nor does an asset action need a name.
  const auto allowingDecks = user([&](CUI_Dialog& dialog) { dialog.SetCheckValue(kDecks, kCheckOn); });
  const auto chosen = newRecordPack();
  // Started without earlier parameters, this way in uses the defaults: neither the margins nor
  // ImgPreProc from the conversions above appear in the result.
  ASSERT_OK(processor.as<IParametersDialog>()->EditParameters(nullptr, chosen.as<IPackSDK>()));
  EXPECT_EQ(packs::find<CXString>(chosen, "Parm"_fcc), u"FileName=\"_noname.ppt\" PPT ScaleD");
}

TEST_F(PlugInDialogs, OneAnswerConvertsABatchOfPictures) {
  enum Item : int32_t {
    kWidth = 122,
    kWidthUnit = 123,
    kHeight = 131,
    kHeightUnit = 132,
    kConstrain = 150,
    kFitBox = 151,
    kFormat = 511,
    kColorSpace = 551,
    kStoreIptc = 560,
  };
  enum Entry : int16_t { kPixels = 1, kJpeg = 1, kRgb = 3, kCmyk = 4, kPng = 6 };
  const auto choose = [](CUI_Dialog& dialog, int32_t item, int16_t entry) {
    dialog.GetItemPane<ZT_ComboPopupMenu>(item)->SetControlVal(entry);
  };
  const auto converter = store(CLSID_PixelConverter);
  const auto choosing = user([&](CUI_Dialog& dialog) {
    EXPECT_FALSE(dialog.GetItemPane(kConstrain)->IsEnabled());
    // The units are chosen before the numbers, so that 1000 is taken as pixels and not as the unit
    // shown at first.
    choose(dialog, kWidthUnit, kPixels);
    choose(dialog, kHeightUnit, kPixels);
    for (const int32_t field : {kWidth, kHeight}) {
      dialog.SetItemText(field, u"1000");
      ZT_Message typed(nullptr, kMessageType_TextEdit, kTextMessage_Typed);
      dialog.ListenForMessage(typed);
    }
    EXPECT_EQ(dialog.GetCheckValue(kFitBox), kCheckOn) << "portraits and landscapes keep their proportions";
    choose(dialog, kColorSpace, kCmyk);
    EXPECT_EQ(dialog.GetCheckValue(kStoreIptc), kCheckOn);
    // PNG cannot hold CMYK, so the color space chosen just before falls back to RGB along with the
    // switch for descriptions.
    choose(dialog, kFormat, kPng);
    EXPECT_EQ(dialog.GetCheckValue(kStoreIptc), kCheckOff) << "such a file takes no description";
    EXPECT_EQ(dialog.GetItemPane<ZT_ComboPopupMenu>(kColorSpace)->GetControlVal(), kRgb);
    // Saves a picture of the dialog for a person to look at, only when the environment variable
    // gives a path. The checks do not depend on it.
    if (const char* shot = std::getenv("SHOT")) saveScreenshot(*dialog.GetWindow()->GetShell(), shot);
  });
  CXString parameters;
  ASSERT_OK(converter.as<IAssetConvert3>()->AskConvertParameters(&parameters));
  EXPECT_THAT(parameters.toUtf8(), testing::StartsWith("Resolution=100.0% Width=1000.00 Height=1000.00 BBox=1 "));
  EXPECT_THAT(parameters.toUtf8(), testing::HasSubstr("Format=PNG Compression=None ColorSpace=RGB"));

  // The format is remembered, and the sizes are not. Neither is it forgotten that descriptions are wanted.
  const auto again = user(
      [&](CUI_Dialog& dialog) {
        EXPECT_EQ(dialog.GetItemText(kWidth), u"100");
        EXPECT_EQ(dialog.GetCheckValue(kFitBox), kCheckOff);
        EXPECT_EQ(dialog.GetItemPane<ZT_ComboPopupMenu>(kFormat)->GetControlVal(), kPng);
        choose(dialog, kFormat, kJpeg);
        // The switch was off while PNG was chosen but comes back with JPEG. The user's wish is
        // kept apart from what the current format allows.
        EXPECT_EQ(dialog.GetCheckValue(kStoreIptc), kCheckOn);
        clickItem(dialog, kStoreIptc);
        settleEvents();
        // Now the user has switched descriptions off under JPEG. A detour through PNG must not
        // bring them back on.
        choose(dialog, kFormat, kPng);
        choose(dialog, kFormat, kJpeg);
        EXPECT_EQ(dialog.GetCheckValue(kStoreIptc), kCheckOff);
      },
      kDialogCancel);
  // Cancelling is reported as a failure, which tells the caller not to convert anything.
  EXPECT_EQ(converter.as<IAssetConvert3>()->AskConvertParameters(&parameters), E_FAIL);
}

TEST_F(PlugInDialogs, TheVersionsOfPicturesAreChosenOnceForAll) {
  enum Item : int32_t { kUseLowRes = 6, kHandlePairs = 8, kLayoutExtension = 9 };
  const auto opi = store(CLSID_OPIConverter);
  const auto switching = user([](CUI_Dialog& dialog) {
    clickItem(dialog, kUseLowRes);
    clickItem(dialog, kHandlePairs);
    EXPECT_EQ(dialog.GetItemText(kLayoutExtension), u".lay");
  });
  bool changed = false;
  EXPECT_OK(opi->Setup(&changed));
  EXPECT_TRUE(changed);
  const auto reading = user([](CUI_Dialog& dialog) {
    EXPECT_NE(dialog.GetRadioValue(kUseLowRes), 0);
    EXPECT_FALSE(dialog.GetItemPane(kLayoutExtension)->IsEnabled());
  });
  // changed is still true from the first setup, so the module itself has to set it to false when
  // nothing was altered.
  EXPECT_OK(opi->Setup(&changed));
  EXPECT_FALSE(changed);
}

TEST_F(PlugInDialogs, FilesAndFoldersAreChosenOrTheChoiceIsCancelled) {
  const TempFolder folder;
  const auto files = store(CLSID_WindowsFileStore).as<IAssetStore>();
  const std::string file = folder.write("inner/a.txt", "text");
  // Each round pairs the kind of asset asked for with a path of that kind. The answer has to be
  // prepared before ChooseAsset opens the file dialog.
  for (const auto& [flag, path] : {std::pair{access_flag::kFile, file}, {access_flag::kFolder, folder / "inner"}}) {
    CInterfacePtr<IAssetAccess> chosen;
    answerFileDialog(path);
    ASSERT_OK(files->ChooseAsset(flag, {}, chosen.out()));
    bool same = false;
    // The result is compared as an asset and not as text, because only the store knows when two
    // references mean the same file.
    chosen->IsSameAsset(cataloging::accessFromString(env, path), &same);
    EXPECT_TRUE(same) << path;
  }
  CInterfacePtr<IAssetAccess> typed;
  bool same = false;
  chooseFolderInFileDialog(folder / "inner");
  // No kind is requested this time, and the folder picked in the dialog is accepted all the same.
  ASSERT_OK(files->ChooseAsset(0, {}, typed.out()));
  typed->IsSameAsset(cataloging::accessFromString(env, folder / "inner"), &same);
  EXPECT_TRUE(same);

  CInterfacePtr<IAssetAccessCollection> browsed;
  answerFileDialog("");
  EXPECT_EQ(files->BrowseAssets(0, {}, browsed.out()), E_ABORT);
  uerIgnoreError();
}

TEST_F(PlugInDialogs, CopiesGoToTheDesktopAndAreListed) {
  enum Item : int32_t { kDestination = 5, kShowList = 12 };
  const TempFolder folder;
  const TempFolder desktop;
  std::filesystem::create_directories(platform::configHome());
  // The desktop is looked up in this XDG file, so writing it redirects the copies to a temporary
  // folder. The stream is a temporary that closes at the end of the statement, so the file is
  // complete before the dialog reads it.
  std::ofstream(platform::configHome() + "/user-dirs.dirs") << "XDG_DESKTOP_DIR=\"" << desktop.path() << "\"\n";
  const auto action = store(CLSID_NativeFileStore);
  const auto parameters = newRecordPack().as<IPackSDK>();
  const auto choosing = user([&](CUI_Dialog& dialog) {
    EXPECT_EQ(dialog.GetItemText(kDestination).toUtf8(), desktop.path());
    clickItem(dialog, kShowList);
  });
  // The choices are written into parameters, and the same pack is handed to RunAction below. That
  // is how the destination and the wish for a list reach the copying.
  ASSERT_OK(action.as<IParametersDialog>()->EditParameters(nullptr, parameters));

  const auto assets = makeObject<CAssetCollection2>();
  assets->Append(cataloging::accessFromString(env, folder.write("a.txt", "text")));
  bool listed = false;
  // The list opens as a second dialog during RunAction, so its user is armed after the first
  // dialog is done and before the action starts.
  const auto reading = user([&](CUI_Dialog&) { listed = true; });
  ASSERT_OK(action.as<IAssetAction>()->RunAction(assets, parameters, true, nullptr));
  EXPECT_TRUE(listed);
  EXPECT_EQ(desktop.read("a.txt"), "text");
}

}  // namespace
