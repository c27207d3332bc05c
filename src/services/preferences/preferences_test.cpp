/*
 * Checks that preferences, handling sets and the options wrappers over them agree on what is
 * stored. Values are written through one object and read through another, in places also in a
 * second process, on a second thread or while a temporary pack is set. Several tests keep a
 * wrapper across a change on purpose, since it caches settings and an outdated one would show.
 * Thumbnail sizes serve as markers: a set stored with code 0 reads as 64, one with code 1 as 128,
 * and a missing set as 256.
 */
#include <atomic>
#include <thread>

#include "base/pack/pack.h"
#include "base/values/pack_access.h"
#include "base/xml/pack_xml.h"
#include "interfaces/options/option_ids.h"
#include "model/session/app_env.h"
#include "services/classes_error.h"
#include "services/options/options_wrapper.h"
#include "services/preferences/application_preferences.h"
#include "services/preferences/preferences_test_support.h"
#include "services/sets/asset_handling_sets.h"
#include "services/utilities/option_path.h"
#include "tests/support/second_process.h"
#include "ui/application/application.h"

using prefs::PackPtr;

namespace {

CInterfacePtr<IOptions> optionsOf(const PreferencesSession& local, const CXString& handlingSet) {
  CInterfacePtr<IOptions> options;
  COptionsWrapper::createOptionsWrapper(local.preferences.get(), u"module", OptionsModuleType::kPlugIn, handlingSet,
                                        options.out());
  return options;
}

int32_t integer(IOptions* options, const GUID& option) {
  // Starts at -1, so a call that writes nothing is not mistaken for a value of 0.
  int32_t value = -1;
  options->getOptionIntegerValue(option, &value);
  return value;
}

CRefPtr<CLRUSettings> recent(const PreferencesSession& local, const CXString& name) {
  return made<CLRUSettings>(local.preferences, &CPreferences::getModuleLRUSettings, name);
}

constexpr GUID kOwnOption = "0B7E3A52-6C1D-4E8F-9A40-5D2C7B1E9F63"_guid;

// Run both in the process that stored the values and in a new one, so it must not rely on anything
// but the session it is given.
void expectStoredValues(const PreferencesSession& local) {
  const auto options = optionsOf(local, {});
  EXPECT_EQ(integer(options, option_id::kSearchFlags), search_flag::kCategoriesBelow | search_flag::kRelatedCategories);
  EXPECT_EQ(integer(options, option_id::kSimilarityStdDevRange), 7);
  EXPECT_EQ(integer(options, kOwnOption), 5);
  int32_t pixels = 0;
  EXPECT_TRUE(local.preferences->getThumbnailSize(ThumbnailKind::kLarge, &pixels));
  EXPECT_EQ(pixels, 1024);
  // Written as "dialog" and "folder" but asked for in other letters, which shows that case does
  // not matter in either name.
  const auto settings = recent(local, u"DIALOG");
  EXPECT_EQ(settings->getOptionStringValue(u"Folder"), CXString(u"/b"));
  EXPECT_FALSE(settings->optionHasValue(u"gone"));
}

const ProcessStep kSeeStoredValues("seeStoredValues",
                                   [](const StepArguments&) { expectStoredValues(PreferencesSession()); });

TEST(Preferences, WhatIsSetIsReadBackHereAndInANewProcess) {
  {
    // The inner block closes this session before the second process opens its own.
    const PreferencesSession local;
    const auto options = optionsOf(local, {});
    // Nothing has been stored yet, so this is the default. It also puts the flags into the
    // wrapper's cache, which the later check relies on.
    EXPECT_EQ(integer(options, option_id::kSearchFlags), 20);
    auto settings = recent(local, u"dialog");
    ASSERT_TRUE(settings->setOptionStringValue(u"folder", u"/a") && settings->setOptionIntegerValue(u"gone", 1));

    ASSERT_TRUE(local.preferences->setResolveRelatedCategories(true));
    ASSERT_TRUE(local.preferences->setSearchAllSelectedCategories(false));
    ASSERT_TRUE(local.preferences->setThumbnailSimilarityStdDev(7));
    ASSERT_TRUE(local.preferences->setThumbnailSize(ThumbnailKind::kLarge, 1024));
    // The refused calls come after 1024 has been stored, and expectStoredValues finds 1024
    // afterwards, so they have changed nothing.
    EXPECT_REFUSED(local.preferences->setThumbnailSize(ThumbnailKind::kLarge, 1025), ClassesError::kBadThumbnailSize);
    EXPECT_REFUSED(local.preferences->setThumbnailSize(ThumbnailKind{4}, 100), ClassesError::kBadThumbnailKind);
    // The default 20 is 16 + 4. Switching related categories on adds 8 and switching all selected
    // categories off takes 16 away, which leaves 8 + 4 = 12. The wrapper is the one that had read
    // 20, so it must have noticed the change.
    EXPECT_EQ(integer(options, option_id::kSearchFlags), 12);
    EXPECT_EQ(integer(options, kOwnOption), 0);
    // The name equals the module ID that optionsOf uses, so the wrapper reads its options from
    // these same settings.
    ASSERT_TRUE(recent(local, u"module")->setOptionIntegerValue(kOwnOption, 4));
    EXPECT_EQ(integer(options, kOwnOption), 4);
    // Nothing is written back explicitly here, yet expectStoredValues reads 5 through a new
    // wrapper: the store behind the wrapper does it at once.
    options->setOptionIntegerValue(kOwnOption, 5);

    ASSERT_TRUE(settings->setOptionStringValue(u"FOLDER", u"/b") && settings->writeBack());
    // The deletion comes after the last writeBack, and the list is then let go. That the option is
    // gone afterwards shows that no further call is needed to store it.
    ASSERT_TRUE(settings->deleteOption(u"gone"));
    settings.release();
    expectStoredValues(local);
  }
  EXPECT_TRUE(kSeeStoredValues.run());
}

TEST(Preferences, CachedOptionsFollowTheirHandlingSet) {
  const PreferencesSession local;
  const auto options = optionsOf(local, u"mine");
  const auto sets = made<CAssetHandlingSets>(local.preferences, &CPreferences::getAssetHandlingSets);
  // There is no set of this name yet. The wrapper has now looked for it in vain and must look
  // again once it exists.
  EXPECT_EQ(integer(options, option_id::kThumbnailSize), 256);
  ASSERT_TRUE(sets->createSet(u"mine", true, packs::record(handling_key::kThumbnailSize, 0)));
  EXPECT_EQ(integer(options, option_id::kThumbnailSize), 64);
  // Goes past CAssetHandlingSets and replaces the stored pack directly. The cached 64 has to give
  // way to 128 all the same.
  ASSERT_TRUE(local.session->saveOptionsPack(
      u"/SSET/AHST/[SNam]:[mine]",
      packs::record(option_key::kSetName, CXString(u"mine"), handling_key::kThumbnailSize, 1)));
  EXPECT_EQ(integer(options, option_id::kThumbnailSize), 128);

  // A new wrapper with an empty cache, first read while the temporary pack is set. The pack has no
  // sets, hence 256; if that were cached, the last check would get 256 instead of 128.
  const auto others = optionsOf(local, u"mine");
  ASSERT_TRUE(local.session->setTempOptionsPack(newRecordPack()));
  EXPECT_EQ(integer(others, option_id::kThumbnailSize), 256);
  ASSERT_TRUE(local.session->resetOptionsPack());
  EXPECT_EQ(integer(others, option_id::kThumbnailSize), 128);
}

TEST(Preferences, FormatListsComeFromTheInstalledFilters) {
  using namespace module_list_key;
  const PreferencesSession local;
  const auto formats = prefs::items(made<IPack>(local.preferences, &CPreferences::getAvailableAssetFormats, nullptr));
  // The second format is used below, so there must be at least two.
  ASSERT_GT(formats.size(), 1u);
  ASSERT_TRUE(packs::put(formats[1], kFormatActive, 0));

  // The list starts with just the format that is switched off. The update has to add the others
  // and leave this one off.
  const PackPtr own = listOf({formats[1]});
  ASSERT_TRUE(local.preferences->updateAssetFormatList(own, true, nullptr));
  EXPECT_EQ(prefs::countOf(own), std::ssize(formats));
  // Two formats of a module may share a name, but not an index.
  const auto isSwitchedOff = [&](IPack* format) {
    return prefs::text(format, option_key::kModuleID) == prefs::text(formats[1], option_key::kModuleID) &&
           prefs::number(format, kFormatIndex) == prefs::number(formats[1], kFormatIndex) &&
           !prefs::flag(format, kFormatActive, true);
  };
  // Exactly one: none would mean that the format was switched on again or lost, two that it was
  // added a second time.
  EXPECT_EQ(std::ranges::count_if(prefs::items(own), isSwitchedOff), 1);
}

TEST(Preferences, WhoeverListsTheFormatsLeavesTheSetsInForce) {
  const PreferencesSession local;
  const auto sets = made<CAssetHandlingSets>(local.preferences, &CPreferences::getAssetHandlingSets);
  ASSERT_TRUE(sets->createSet(u"mine", true, packs::record(handling_key::kThumbnailSize, 0)));
  // Declared before the thread that counts in it. Should an assertion end the test early, the
  // thread is joined before the counter, the sets and the session go.
  std::atomic<int> others = 0;
  // Listing the formats puts the session on a temporary pack for a while, where the set would be
  // missing and read as 256. A new wrapper is made each time, so no cached 64 can hide that.
  std::jthread cataloging([&](const std::stop_token& stop) {
    while (!stop.stop_requested()) others += integer(optionsOf(local, u"mine"), option_id::kThumbnailSize) != 64;
  });
  for (int round = 0; round < 20; ++round) {
    ASSERT_TRUE(made<IPack>(local.preferences, &CPreferences::getAvailableAssetFormats, nullptr));
  }
  // Assigning an empty jthread asks the old one to stop and joins it, so the counter is final when
  // it is checked.
  cataloging = {};
  EXPECT_EQ(others, 0);
}

TEST(Preferences, SetsWhoseNamesDifferByCaseAloneKeepApart) {
  const PreferencesSession local;
  const auto sets = made<CAssetHandlingSets>(local.preferences, &CPreferences::getAssetHandlingSets);
  ASSERT_TRUE(sets->createSet(u"Mine", true, packs::record(handling_key::kThumbnailSize, 0)));
  ASSERT_TRUE(sets->createSet(u"mine", true, packs::record(handling_key::kThumbnailSize, 1)));
  for (const auto& [name, pixels] : {std::pair(u"Mine", 64), std::pair(u"mine", 128)}) {
    CAppEnv* environment = nullptr;
    // Asks for both names in one session. If environments were found without regard to case, the
    // second name would get the first one's 64.
    ASSERT_TRUE(local.session->getAppEnv(name, &environment, /*optionsOnly=*/true));
    EXPECT_EQ(integer(environment->options, option_id::kThumbnailSize), pixels);
  }
}

TEST(ApplicationPreferences, DecodesStoredValuesAndFallsBackOnBadOnes) {
  using namespace option_key;
  const PreferencesSession local;
  CXString user;
  ASSERT_TRUE(local.session->getUserUID(&user));
  // A choice for one catalog. It is matched by exact name, so "photos" below does not find it and
  // gets "Standard" instead of "Raw".
  const PackPtr choice = packs::record("CNam"_fcc, CXString(u"Photos"), "AskC"_fcc, 0, "AHSC"_fcc, CXString(u"Raw"));
  ASSERT_TRUE(local.session->saveOptionsPack(
      getApplicationOptionsPath(user),
      packs::record(kModuleID, CXString(kApplicationModuleID), kGeneralGroup,
                    packs::record(general_key::kCatalogSetChoices, listOf({choice})), kDisplayGroup,
                    packs::record(display_key::kPreviewWindowSize, 2, display_key::kAlarmColor, CXString(u"red"),
                                  "pvIS"_fcc, 5, "pRdS"_fcc, 2),
                    kSearchGroup,
                    packs::record(search_key::kUseOwnFields, 1, search_key::kOwnFields,
                                  listOf({packs::record("GUID"_fcc, CXString(u"no id"))})))));

  const auto application = made<CApplicationPreferences>(local.preferences, &CPreferences::getApplicationPreferences);
  EXPECT_FALSE(application->getAskAssetHandlingSetAdvanced(u"Photos"));
  EXPECT_EQ(application->getDefaultAssetHandlingSetNameAdvanced(DefaultSetKind::kForCataloging, u"Photos"), u"Raw");
  EXPECT_EQ(application->getDefaultAssetHandlingSetNameAdvanced(DefaultSetKind::kForCataloging, u"photos"),
            u"Standard");
  int32_t pixels = -1;
  EXPECT_EQ(application->getPreviewWindowSize(&pixels), tPreviewSize::kFirstPreset);
  // The colour was stored as a name and comes back as a number, with red in the highest of three
  // bytes.
  EXPECT_EQ(application->getAlarmColor(), 0xFF0000u);
  EXPECT_EQ(application->getPreviewViewPreferences(PreviewPlace::kView).otherSize, 2);
  EXPECT_EQ(application->getPreviewPreferences().otherSize, 1024);
  // Own fields are switched on, but the only one stored has a GUID that cannot be read, so the
  // list comes back with nine fields rather than none.
  EXPECT_EQ(application->getSearchFieldList().count(), 9);
}

TEST(ApplicationPreferences, LeaveOriginalsInReachWhenTheChosenSetIsRenamed) {
  const PreferencesSession local;
  CXString user;
  const auto sets = made<CAssetHandlingSets>(local.preferences, &CPreferences::getAssetHandlingSets);
  const PackPtr choice = packs::record("AHSA"_fcc, CXString(u"Trips"), "AHSC"_fcc, CXString(u"Trips"));
  ASSERT_TRUE(local.session->getUserUID(&user) && sets->createSet(u"Trips", false, newRecordPack()) &&
              local.session->saveOptionsPack(
                  getApplicationOptionsPath(user),
                  packs::record(option_key::kModuleID, CXString(kApplicationModuleID), option_key::kGeneralGroup,
                                packs::record(general_key::kSetChoice, choice))));
  // Makes new application preferences for each question, so an answer cannot come from an object
  // made before the renaming.
  const auto chosen = [&](DefaultSetKind kind) {
    return made<CApplicationPreferences>(local.preferences, &CPreferences::getApplicationPreferences)
        ->getDefaultAssetHandlingSetNameSimple(kind);
  };
  EXPECT_EQ(chosen(DefaultSetKind::kForAccess), u"Trips");
  ASSERT_TRUE(sets->renameSet(u"Trips", u"Journeys"));
  // The stored choice still says "Trips", which no longer exists. For access the answer falls back
  // to "Standard", while for cataloging the stored name is given back as it is.
  EXPECT_EQ(chosen(DefaultSetKind::kForAccess), u"Standard");
  EXPECT_EQ(chosen(DefaultSetKind::kForCataloging), u"Trips");
}

TEST(Preferences, OpenAPageThroughTheExtensionThatHasIt) {
  // Stands in for the running program. It accepts the extension by the end of its class name and
  // turns the XML it receives back into a pack, so the test can look into the command.
  struct Program final : CUI_Application {
    Program() : CUI_Application(nullptr) {}
    bool HasPLX(const CXString& plugInClass) override { return plugInClass.endsWith(u".PreferencesPLX"); }
    bool CallPLX(const CXString& plugInClass, const CXString& text, CXString*, CXString*) override {
      EXPECT_TRUE(HasPLX(plugInClass));
      const std::string xml = text.toUtf8();
      return xmlBufferToPack(xml.data(), xml.size(), command.out());
    }
    Pack command;
  } program;
  ASSERT_TRUE(CPreferences::CanShowPrefs());
  const CXString name = u"Mine";
  CPreferences::ShowPrefs("RECORD_VIEW_SETS", &name);
  const PackPtr command = newPack(program.command.bytes());
  EXPECT_EQ(packs::find<int32_t>(command, "Comd"_fcc), 1);
  // The page and one sub-page; the second sub-page was not given and must not leave an empty
  // entry.
  EXPECT_EQ(packs::count(packs::findPack(command, "Parm"_fcc)), 2);
}

}  // namespace
