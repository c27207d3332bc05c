/*
 * Runs the stored sets through their edits, defaults and typed readers. Tests that need stored
 * options open a PreferencesSession and reach a list through the preferences, while tests of a
 * single typed set can build it straight from a pack with no session. Edits are checked twice,
 * through the list that made them and through one fetched afterwards, and once more from another
 * process. The two helpers namedSets and contents reduce a list to sorted "name=value" strings, so
 * one expectation serves several kinds of set.
 */
#include <filesystem>
#include <fstream>

#include "base/system/system_paths.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/options/option_ids.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/files/collection_spec.h"
#include "model/session/app_env.h"
#include "platform/system/file_system.h"
#include "services/classes_error.h"
#include "services/preferences/preferences_test_support.h"
#include "services/sets/asset_actions.h"
#include "services/sets/asset_handling_sets.h"
#include "services/sets/collection_sets.h"
#include "services/sets/default_sets.h"
#include "services/sets/print_sets.h"
#include "services/sets/record_filter_sets.h"
#include "services/sets/view_sets.h"
#include "services/sets/workspace_sets.h"
#include "services/sinks/notify_prefs.h"
#include "tests/support/second_process.h"

using prefs::PackPtr;

namespace {

constexpr FourCC kValue = "Valu"_fcc;
constexpr FourCC kKinds[] = {set_kind::kCollection, set_kind::kWorkspace, set_kind::kRecordQuery};
// Mixes the slash that separates the parts of option paths with brackets, a backslash, markup
// characters, a space and a letter outside ASCII. A set must keep such a name unchanged through
// renaming, replacing and saving.
constexpr char16_t kAwkward[] = u"a/[b]: \\<&ü>";

// Asks the preferences again on each call, so a test can compare the list it edited with one
// fetched after the edits.
CRefPtr<CNamedSets> namedSets(const PreferencesSession& local, FourCC kind) {
  return made<CNamedSets>(local.preferences, &CPreferences::getNamedSets, kind);
}

/// Name and value of each set of that scope.
std::vector<CXString> contents(const CNamedSets& sets, SetScope scope) {
  std::vector<CXString> all;
  CXString name;
  PackPtr set;
  // The index runs within `scope`, but the pack is found by name alone. When both scopes hold the
  // same name, the value need not belong to `scope`, so callers use names that differ or read
  // after one of the two is gone.
  for (int32_t index = 0; sets.getIndSetName(index, &name, scope) && sets.findSetPack(name, set.out()); ++index) {
    all.push_back(name + u"=" + CXString(prefs::number(set, kValue)));
  }
  // The order in which a list numbers its sets is not part of what the tests expect.
  std::ranges::sort(all);
  return all;
}

// What the edits below must leave. "Case" keeps its 2, and "case", a different set, went from 3 to
// 30. "first" was renamed to the awkward name and went from 1 to 10. "copy" took the 2 of "Case"
// into the other scope, and "doomed" is gone.
void expectEdited(const CNamedSets& sets) {
  EXPECT_EQ(contents(sets, SetScope::kUser), (std::vector<CXString>{u"Case=2", u"case=30"}));
  EXPECT_EQ(contents(sets, SetScope::kShared), (std::vector<CXString>{CXString(kAwkward) + u"=10", u"copy=2"}));
}

// Opens a session of its own in the second process, so it can see only what the first one has
// saved by then.
const ProcessStep kSeeEditedSets("seeEditedSets", [](const StepArguments&) {
  const PreferencesSession local;
  for (const FourCC kind : kKinds) expectEdited(*namedSets(local, kind));
});

TEST(NamedSets, EditsShowAtOnceAndInANewProcess) {
  const PreferencesSession local;
  for (const FourCC kind : kKinds) {
    const auto sets = namedSets(local, kind);
    // The flag picks the scope: true makes a shared set, false one of the user's own.
    ASSERT_TRUE(sets->createSet(u"first", true, packs::record(kValue, 1)));
    ASSERT_TRUE(sets->createSet(u"Case", false, packs::record(kValue, 2)));
    ASSERT_TRUE(sets->createSet(u"case", false, packs::record(kValue, 3)));
    ASSERT_TRUE(sets->createSet(u"doomed", false, newPack()));
    ASSERT_TRUE(sets->copySet(u"Case", u"copy", true));
    ASSERT_TRUE(sets->renameSet(u"first", kAwkward));
    // Replaces under the new name straight after the rename, so the list must already find the set
    // by it.
    ASSERT_TRUE(sets->replaceSet(kAwkward, packs::record(kValue, 10)));
    ASSERT_TRUE(sets->replaceSet(u"case", packs::record(kValue, 30)));
    ASSERT_TRUE(sets->deleteSet(u"doomed"));

    // Replacing needs a set that exists, and creating needs a name that is free. Neither failure
    // may change anything: expectEdited still wants "copy=2" and no "doomed" afterwards.
    EXPECT_FALSE(sets->replaceSet(u"doomed", newRecordPack()));
    EXPECT_FALSE(sets->createSet(u"copy", true, newRecordPack()));
    // Drops the error of the two failures, so that the next check meets only its own.
    uerIgnoreError();
    PackPtr set;
    EXPECT_REFUSED(sets->findSetPack(u"doomed", set.out()), ClassesError::kNameNotFound);
    expectEdited(*sets);
    expectEdited(*namedSets(local, kind));
  }
  EXPECT_TRUE(kSeeEditedSets.run());
}

// Gives both scopes a set of the same name. Replacing and deleting by name must act on the user's
// set, and the shared one must come through both untouched.
TEST(NamedSets, TheUsersSetHidesASharedOneFromReplacingAndDeleting) {
  const PreferencesSession local;
  ASSERT_TRUE(namedSets(local, set_kind::kWorkspace)->createSet(u"same", false, packs::record(kValue, 1)));
  // Writes the shared twin straight into the options, past the list, with 2 as its value to tell
  // it from the user's 1.
  ASSERT_TRUE(local.session->saveOptionsPack(
      u"/SSET/WrkS", listOf({packs::record(option_key::kSetName, CXString(u"same"), kValue, 2)})));

  const auto sets = namedSets(local, set_kind::kWorkspace);
  // The user's set goes from 1 to 3 and is then deleted. Had either call reached the shared set,
  // its value below would not be 2 or the set would be missing.
  ASSERT_TRUE(sets->replaceSet(u"same", packs::record(kValue, 3)));
  ASSERT_TRUE(sets->deleteSet(u"same"));
  for (const auto& view : {sets, namedSets(local, set_kind::kWorkspace)}) {
    EXPECT_EQ(view->countSets(SetScope::kUser), 0);
    EXPECT_EQ(contents(*view, SetScope::kShared), std::vector<CXString>{u"same=2"});
  }
}

// With direct delivery the listener runs inside the edit that notified it, and there it reads the
// options back. The list must not then apply the same edit again to what has just been read.
TEST(NamedSets, AListenerThatReadsTheOptionsMakesNoChangeHappenTwice) {
  const PreferencesSession local;
  const CNotifyPrefs::PathProc read = [](void* session, const CXString&) {
    PackPtr root;
    getRootOptionPack(root.out(), static_cast<CPictaraSession*>(session));
  };
  const auto sink = makeObject<CNotifyPrefs>(Delivery::kDirect, CNotifyPrefs::Context{local.session}, read);
  // Has to come before the path is added, because a sink without a session refuses paths with
  // kNotRegistered.
  sink->registerTo(local.session);
  ASSERT_EQ(sink->addPreferencesChangeListenerPath(u"/SSET"), S_OK);

  const auto sets = namedSets(local, set_kind::kWorkspace);
  EXPECT_TRUE(sets->createSet(u"a", true, packs::record(kValue, 1)));
  EXPECT_TRUE(sets->copySet(u"a", u"b", true));
  EXPECT_TRUE(sets->renameSet(u"a", u"c"));
  EXPECT_TRUE(sets->replaceSet(u"b", packs::record(kValue, 2)));
  // "a" is copied to "b" with 1 and becomes "c", then "b" is replaced with 2. Comparing the whole
  // list also catches an edit that was applied twice and left an extra entry.
  EXPECT_EQ(contents(*sets, SetScope::kShared), (std::vector<CXString>{u"b=2", u"c=1"}));
  // The listener's context is a bare pointer to the session, so the sink leaves while `local`
  // still exists.
  sink->unregister();
}

TEST(DefaultSets, TakeThePlaceOfADamagedFile) {
  // Opens and closes a session on each call, so the second count starts from the files as the test
  // has left them.
  const auto viewSets = [] {
    const PreferencesSession local;
    return namedSets(local, set_kind::kRecordView)->countSets();
  };
  const int32_t defaults = viewSets();
  ASSERT_GT(defaults, 0);
  const std::filesystem::path shared = ospGetUserConfDir().toUtf8() + "/Options/Server";
  // Takes the good file away, so that the broken one written next stands in its place.
  ASSERT_TRUE(std::filesystem::remove(shared / "RecordViewSets.pack"));
  // The stream is a temporary and closes at the end of this statement, so the broken text is on
  // disk before the next session starts.
  std::ofstream(shared / "RecordViewSets.xml") << "<typo";
  EXPECT_EQ(viewSets(), defaults);
  // The unreadable file is kept under another name and not thrown away.
  EXPECT_TRUE(std::filesystem::exists(shared / "RecordViewSets.xml.damaged"));
}

// Checks what a user gets who has never saved anything: the standard views, prints and filters,
// and the cataloging options.
TEST(DefaultSets, GiveANewUserViewsFiltersAndSafeCataloging) {
  const PreferencesSession local;
  const auto views = made<CRecordViewSets>(local.preferences, &CPreferences::getRecordViewSets);
  const auto standard = made<CRecordViewSet>(views, &CRecordViewSets::getSet, views->getDefaultSetName());
  // Each view has its own field list within the set, so the record name is looked for in all six.
  for (const char16_t* view : {view_id::kThumbnailView, view_id::kDetailsView, view_id::kInfoView,
                               view_id::kPreviewView, view_id::kPreviewWindow, view_id::kPaletteMode}) {
    CRefPtr<CPrefsFieldDef> name;
    EXPECT_TRUE(made<CPrefsFieldList>(standard, &CRecordViewSet::getFieldList, view)
                    ->getPrefsFieldDefinition(record_field_uid::kRecordName, name.out()));
  }
  const auto fields = made<CPrefsFieldList>(standard, &CRecordViewSet::getFieldList, view_id::kThumbnailView);
  int32_t pixels = 0;
  // The size is changed after the field list was fetched. The first field must still answer 150,
  // so its image size follows the preference and is no fixed number.
  ASSERT_TRUE(local.preferences->setThumbnailSize(ThumbnailKind::kMedium, 150));
  EXPECT_TRUE(made<CPrefsFieldDef>(fields, &CPrefsFieldList::getPrefsIndFieldDefinition, 0)->getImageSize(&pixels));
  EXPECT_EQ(pixels, 150);

  const auto prints = made<CPrintSets>(local.preferences, &CPreferences::getPrintSets);
  EXPECT_EQ(made<CPrintSet>(prints, &CPrintSets::getSet, u"Landscape")->getTopMargin(), 15);
  EXPECT_EQ(namedSets(local, set_kind::kCategoryView)->getDefaultSetName(), u"Standard");
  const auto filters = made<CRecordFilterSets>(local.preferences, &CPreferences::getRecordFilterSets);
  const auto originals = made<CRecordFilterSet>(filters, &CRecordFilterSets::getSet, u"Originals");
  EXPECT_EQ(originals->getAssetRelationID(), kVariantRelation);
  EXPECT_EQ(originals->getDirection(), CRecordFilterSet::tDirection::kMasterAssets);
  // An empty name asks for the shared default filter, and the negative result puts that one before
  // "Originals" in menus.
  EXPECT_LT(CRecordFilterSet::compareRecordFilters(*made<CRecordFilterSet>(filters, &CRecordFilterSets::getSet, u""),
                                                   *originals),
            0);

  CAppEnv* environment = nullptr;
  ASSERT_TRUE(local.session->getDefaultAppEnvByCatalogName({}, &environment, true));
  using namespace option_id;
  // The first element spells out std::pair so that the type of the list can be deduced; the braced
  // ones then convert to it.
  for (const auto& [option, expected] : {std::pair(kThumbnailSize, 256),
                                         {kWriteMetadata, 0},
                                         {kHandleDuplicates, 0},
                                         {kCopyToCentralAssetLocation, 0},
                                         {kAddAndUpdate, 1}}) {
    // Starts at a value that no option is expected to have, so an option that cannot be read does
    // not pass for one that is 0.
    int32_t value = -1;
    environment->options->getOptionIntegerValue(option, &value);
    EXPECT_EQ(value, expected) << option.toString();
  }

  // Installing the defaults again must not bring back a default set that was deleted.
  ASSERT_TRUE(prints->deleteSet(u"Landscape"));
  ASSERT_TRUE(installDefaultSets(CPictara::g_pIOptionsMgr));
  EXPECT_FALSE(namedSets(local, set_kind::kPrint)->isSharedSet(u"Landscape"));
}

TEST(AssetHandlingSet, DecodesItsThumbnailSizeAndShrugsOffMalformedValues) {
  using namespace handling_key;
  // A stored 1 stands for 128 pixels, and 3 takes the size from the custom value, here 300. A 3
  // without that value, the numbers 4 and -1, a list in place of the number and a pack that is
  // itself a list all give no size.
  const std::pair<PackPtr, std::optional<int32_t>> cases[] = {
      {packs::record(kThumbnailSize, 1), 128},
      {packs::record(kThumbnailSize, 3, kCustomThumbnailSize, 300), 300},
      {packs::record(kThumbnailSize, 3), {}},
      {packs::record(kThumbnailSize, 4), {}},
      {packs::record(kThumbnailSize, -1), {}},
      {packs::record(kThumbnailSize, listOf({newRecordPack()})), {}},
      {listOf({}), {}},
  };
  for (const auto& [pack, size] : cases) {
    CRefPtr<CAssetHandlingSet> set;
    // A set can be made without a session here, since the values checked below come from its pack.
    ASSERT_TRUE(CAssetHandlingSet::createAssetHandlingSet(nullptr, false, pack, set.out()));
    EXPECT_EQ(set->getThumbnailSize(), size);
    // None of the packs stores this setting, so each answer is the default.
    EXPECT_TRUE(set->getCatalogUnknownFormats());
  }
  // A malformed value counts as absent and is no error, so nothing may be left pending after the
  // loop.
  EXPECT_EQ(pendingErrorCode(), 0);
}

TEST(AssetAction, FindsStepsByTheirPosition) {
  const auto step = [](int32_t position, const CXString& name) {
    return packs::record("Pos "_fcc, position, "MNam"_fcc, name, "MAct"_fcc, 0);
  };
  CRefPtr<CAssetAction> action;
  // The steps are stored with position 1 ahead of position 0. Asking for position 0 must give "a",
  // the second in the list, which shows that the stored position decides and not the place in the
  // list.
  ASSERT_TRUE(CAssetAction::createAssetAction(
      nullptr, false,
      packs::record("AAPr"_fcc, listOf({step(1, u"b"), step(0, u"a")}), "AAPa"_fcc, listOf({step(0, u"zip")})),
      action.out()));
  CXString name;
  EXPECT_TRUE(action->getModuleName(ActionLevel::kProcessing, 0, &name));
  EXPECT_EQ(name, u"a");
  EXPECT_TRUE(action->getLevelActive(ActionLevel::kProcessing));
  EXPECT_FALSE(action->getLevelActive(ActionLevel::kPackaging));
  EXPECT_FALSE(action->getLevelActive(ActionLevel::kSaving));
  // A number beyond the levels used above has no steps; it must not fail or borrow those of
  // another level.
  EXPECT_EQ(action->countSteps(ActionLevel{3}), 0);
}

// A set stores its file by name, and that name may hold "..". Both reading and deleting must
// refuse one that leads out of the collections folder.
TEST(CollectionSet, ReachesOnlyFilesInItsFolder) {
  const PreferencesSession local;
  CInterfacePtr<IFileRef> folder;
  CInterfacePtr<IFileRef> options;
  // The third argument says whether to create the folder. Without it a missing folder is an error,
  // which has to be checked before the next call creates it.
  EXPECT_REFUSED(CCollectionSet::getCollectionsFolderRef(local.session, false, false, folder.out()),
                 Error::kFileNotFound);
  ASSERT_TRUE(CCollectionSet::getCollectionsFolderRef(local.session, false, true, folder.out()));
  folder->getParent(options.out());
  CXString path;
  folder->resolve(&path);

  for (const auto& [name, allowed] : {std::pair("C0", true), {"../outside", false}}) {
    const CXString full = path + u"/" + name;
    // Creates the file even for the refused name, so the refusal cannot come from the file being
    // absent.
    ASSERT_EQ(newFileRef(full)->create(), S_OK);
    const PackPtr pack = packs::record(option_key::kCollectionFile, CXString(name));
    CRefPtr<CCollectionSet> set;
    CInterfacePtr<IFileRef> file;
    ASSERT_TRUE(CCollectionSet::createCollectionSet(local.session, false, pack, false, set.out()));
    EXPECT_EQ(set->getCollectionFile(file.out()), allowed);
    EXPECT_EQ(CCollectionSet::deleteCollectionFileOnDisk(pack, options), allowed);
    // An allowed file has been deleted by now and a refused one must still be there, so existing
    // is the opposite of `allowed` in both rounds.
    EXPECT_NE(platform::exists(full.toUtf8()), allowed);
    uerIgnoreError();
  }
}

// Follows one collection file through saving, replacing, reading and deleting, with a second set
// made from the first along the way.
TEST(CollectionSet, IsSavedReplacedReadBackAndDeletedWithItsFile) {
  const PreferencesSession local;
  const TestCatalog catalog;
  CRefPtr<CMultiCatalogCollection> collection;
  ASSERT_TRUE(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()));
  ASSERT_TRUE(collection->addCatalogCollection(local.collectionOf(catalog)));
  CRefPtr<CCollectionSets> sets;
  ASSERT_TRUE(CCollectionSets::createCollectionSets(local.session, false, sets.out()));
  const auto fileOf = [&](const CXString& name) {
    CInterfacePtr<IFileRef> file;
    CXString path;
    // Leaves the path empty when the set gives no file, so a comparison with a real path then
    // fails.
    if (made<CCollectionSet>(sets, &CCollectionSets::getSet, name)->getCollectionFile(file.out())) file->resolve(&path);
    return std::filesystem::path(path.toUtf8());
  };

  CCollectionSpec spec;
  ASSERT_TRUE(sets->newSetFromMultiCatalogCollection(collection, {.name = u"Trip", .spec = &spec}));
  const auto file = fileOf(u"Trip");
  // Passing the file name together with `replace` saves over the same file, so the set must still
  // point to it.
  ASSERT_TRUE(sets->newSetFromMultiCatalogCollection(
      collection, {.name = u"Trip", .spec = &spec, .replace = true, .fileName = file.filename().string()}));
  EXPECT_EQ(fileOf(u"Trip"), file);
  // Without `replace` a taken name is refused. The count below shows that neither this attempt nor
  // the replacement left a second file in the folder.
  EXPECT_FALSE(
      sets->newSetFromMultiCatalogCollection(collection, {.name = u"Trip", .fileName = file.filename().string()}));
  uerIgnoreError();
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(file.parent_path()), {}), 1);

  const auto set = made<CCollectionSet>(sets, &CCollectionSets::getSet, CXString(u"Trip"));
  CListOf<CXString> locations;
  EXPECT_TRUE(set->getListOfCatalogLocations(&locations) && set->getCollectionSpec(collection, &spec));
  EXPECT_EQ(locations.count(), 1);

  // "Alias" is made with "Trip" as its original. Deleting it must leave the file that "Trip" still
  // needs; the file goes when "Trip" itself is deleted.
  ASSERT_TRUE(sets->newSetFromMultiCatalogCollection(collection, {.name = u"Alias", .originalName = u"Trip"}));
  ASSERT_TRUE(sets->deleteSet(u"Alias"));
  EXPECT_TRUE(std::filesystem::exists(file));
  ASSERT_TRUE(sets->deleteSet(u"Trip"));
  EXPECT_FALSE(std::filesystem::exists(file));
}

TEST(WorkspaceSets, OnlyTheUsersOwnCanBeTheDefault) {
  // Spelled out here and not taken from workspace_key, so the test notices if the key in stored
  // sets changes.
  constexpr FourCC kIsDefaultWorkspace = "IUDW"_fcc;
  const PreferencesSession local;
  CRefPtr<CWorkspaceSets> sets;
  ASSERT_TRUE(CWorkspaceSets::createWorkspaceSets(local.session, false, sets.out()));
  ASSERT_TRUE(sets->createSet(u"shared", true, packs::record(kIsDefaultWorkspace, true)));
  ASSERT_TRUE(sets->createSet(u"plain", false, newRecordPack()));
  CXString name;
  // The marked set is shared and the user's own one is not marked, so neither qualifies.
  EXPECT_FALSE(sets->getUserDefaultWorkspaceLayout(&name));
  ASSERT_TRUE(sets->createSet(u"mine", false, packs::record(kIsDefaultWorkspace, true)));
  EXPECT_TRUE(sets->getUserDefaultWorkspaceLayout(&name));
  EXPECT_EQ(name, u"mine");
}

}  // namespace
