// Any bytes as an option file, in XML or as its cache: taken for the list of every kind, and read as the program does.
#include "base/pack/pack.h"
#include "base/xml/pack_xml.h"
#include "fuzz/fuzz_target.h"
#include "interfaces/options/option_ids.h"
#include "services/options/options_wrapper.h"
#include "services/pack/ref_pack.h"
#include "services/preferences/application_preferences.h"
#include "services/sets/asset_actions.h"
#include "services/sets/asset_handling_sets.h"
#include "services/sets/collection_sets.h"
#include "services/sets/metadata_templates.h"
#include "services/sets/print_sets.h"
#include "services/sets/record_filter_sets.h"
#include "services/sets/view_sets.h"
#include "services/sets/workspace_sets.h"
#include "tests/support/started_model.h"
#include "tests/support/test_runtime.h"

namespace {

using prefs::PackPtr;

// Calls the getters of each field definition in the list. No result is looked at, since the calls
// themselves are what is being tried.
void readFields(const CPrefsFieldList& fields) {
  for (int32_t index = 0; index < fields.countFields(); ++index) {
    CRefPtr<CPrefsFieldDef> field;
    // A definition that can't be had is skipped, so that the getters below have a field to work
    // on, and the rest of the list is still read.
    if (!fields.getPrefsIndFieldDefinition(index, field.out())) continue;
    GUID id;
    CXString text;
    int32_t size = 0;
    std::vector<int32_t> numbers;
    tPrefsFontSpec font;
    field->getFieldID(&id);
    field->getStringValue(&text);
    field->getLongArray(&numbers);
    field->getImageSize(&size);
    field->getFontSpec(&font);
  }
}

// Asks for the label colour, the name font and the fields of two views. Each view has its own
// field list, and one that is missing doesn't keep the other from being read.
void read(const CRecordViewSet& set) {
  for (const char16_t* view : {view_id::kThumbnailView, view_id::kInfoView}) {
    GUID label;
    set.getUseLabelColor(view, &label);
    set.getShowFieldNameFont(view);
    if (CRefPtr<CPrefsFieldList> fields; set.getFieldList(view, fields.out())) readFields(*fields);
  }
}

/// Category view sets and metadata templates.
void read(const auto& set) {
  // The overloads that name a set class win over this template, so it serves just the classes
  // without one. Those overloads must stand above readSets: one declared below it would not be
  // found there, and its class would come here instead.
  if (CRefPtr<CPrefsFieldList> fields; set.getFieldList(fields.out())) readFields(*fields);
}

void read(const CPrintSet& set) { set.getPageWidth(); }

void read(const CWorkspaceSet& set) { set.getIsDefaultWorkspace(); }

void read(const CRecordFilterSet& set) {
  set.getTypeRestrictions();
  set.getQueryString();
  // The filter stands on both sides, as no second one is at hand. The result is not used.
  CRecordFilterSet::compareRecordFilters(set, set);
}

// Goes through the three levels, asking for the first module of each whether or not the level is
// active.
void read(const CAssetAction& set) {
  for (const auto level : {ActionLevel::kProcessing, ActionLevel::kPackaging, ActionLevel::kSaving}) {
    GUID module;
    set.getLevelActive(level);
    set.getModuleClassID(level, 0, &module);
  }
}

void read(const CCollectionSet& set) {
  CListOf<CXString> locations;
  CInterfacePtr<IFileRef> file;
  set.getListOfCatalogLocations(&locations);
  set.getCollectionFile(file.out());
}

/// As a plug-in sees it.
void read(const CAssetHandlingSet& set) {
  CXString name;
  CRefPtr<CPreferences> preferences;
  CInterfacePtr<IOptions> options;
  // The order counts: the wrapper is made from the name and the preferences, so both must be there
  // first. If one of the three steps fails, the set is left unread.
  if (!set.getName(&name) || !CPictara::peekLocalPictaraSession()->getPreferences(preferences.out()) ||
      !COptionsWrapper::createOptionsWrapper(preferences.get(), u"module", OptionsModuleType::kPlugIn, name,
                                             options.out())) {
    return;
  }
  int32_t value = 0;
  // The null GUID makes the lookup run with an ID that is neither of the two options before it.
  for (const GUID& option : {option_id::kThumbnailSize, option_id::kThumbnailSource, GUID_NULL}) {
    options->getOptionIntegerValue(option, &value);
  }
  PackPtr list;
  // The two lists are asked of the wrapper class itself, not through IOptions as the values above
  // are.
  options.as<COptionsWrapper>()->getInactiveAssetStoreList(list.out());
  options.as<COptionsWrapper>()->getFileFormatList(list.out());
}

// Opens the sets of one kind from the session's options and reads each user set with the overload
// of read that fits its class. The classes are fixed at compile time but the kind comes as an
// argument, so the two must be paired rightly in kReaders.
template <class Sets, class Set>
void readSets(CPictaraSession* session, FourCC kind) {
  CRefPtr<Sets> sets;
  if (!prefs::create(sets.out(), session, false, kind)) return;
  sets->getDefaultSetName();
  for (int32_t index = 0; index < sets->countSets(SetScope::kUser); ++index) {
    CXString name;
    // A set is reached in two steps, from index to name and from name to set. If either fails,
    // only this index is passed over.
    if (CRefPtr<Set> set; sets->getIndSetName(index, &name) && sets->getSet(name, set.out())) read(*set);
  }
}

// Used twice: optionsOf files the input under each kind named here, and the run then calls each
// reader with its kind. A kind added here is therefore both supplied and read.
constexpr std::pair<FourCC, void (*)(CPictaraSession*, FourCC)> kReaders[] = {
    {set_kind::kRecordView, readSets<CRecordViewSets, CRecordViewSet>},
    {set_kind::kCategoryView, readSets<CCategoryViewSets, CCategoryViewSet>},
    {set_kind::kMetadataTemplate, readSets<CMetadataTemplates, CMetadataTemplate>},
    {set_kind::kPrint, readSets<CPrintSets, CPrintSet>},
    {set_kind::kWorkspace, readSets<CWorkspaceSets, CWorkspaceSet>},
    {set_kind::kRecordFilter, readSets<CRecordFilterSets, CRecordFilterSet>},
    {set_kind::kAssetAction, readSets<CAssetActions, CAssetAction>},
    {set_kind::kCollection, readSets<CCollectionSets, CCollectionSet>},
    {set_kind::kAssetHandling, readSets<CAssetHandlingSets, CAssetHandlingSet>},
};

// Reads the settings that belong to the application and not to a list of sets. They come from the
// same session, so this must run while the input's options are still set.
void readApplicationPreferences(CPictaraSession* session) {
  CRefPtr<CApplicationPreferences> application;
  if (!CApplicationPreferences::createApplicationPreferences(session, false, application.out())) return;
  application->getSearchFlags();
  application->getSearchFieldList();
  application->getSearchSortingAfterCatalogOpen();
  application->getPreviewViewPreferences(PreviewPlace::kView);
  application->getDefaultAssetHandlingSetNameAdvanced(DefaultSetKind::kForCataloging, u"Photos");
}

// Builds the options of a whole session around one file, under the ID of the session's own user.
// Gives null if the user's record can't be made.
PackPtr optionsOf(CPictaraSession* session, IPack* file) {
  using namespace option_key;
  CXString userID;
  session->getUserUID(&userID);
  const PackPtr user = packs::record(kUserID, userID, set_kind::kModulePreferences, file, kRecentValues, file);
  if (!user) return nullptr;
  // The same file goes under every kind in kReaders, so a single input is tried as nine different
  // lists.
  for (const auto& reader : kReaders) packs::put(user, reader.first, file);
  const PackPtr users = newListPack();
  users->listAppendPack(user);
  // The user's record serves a second time as the shared sets, so these hold the input too.
  return rpkClonePack(packs::record(kSharedSets, user, kUsers, users));
}

}  // namespace

// Gives each default option file in both forms that a run accepts, first all as XML and then each
// as a pack. A default file that doesn't convert ends the program, as the seeds are meant to be
// sound.
Inputs makeSeeds() {
  Inputs seeds = defaultOptionFiles();
  // The files are fetched anew because the loop appends to seeds, which must not happen to a
  // vector while it is being walked.
  for (const Input& xml : defaultOptionFiles()) {
    Pack cache;
    if (!xmlBufferToPack(xml.data(), xml.size(), cache.out())) std::abort();
    seeds.push_back(inputOf(cache.bytes()));
  }
  return seeds;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  // Started in the first run, after the runtime, and kept for all later ones. What a run changes
  // in its session would therefore still be there in the next.
  static const StartedModel model;
  const ErrorSilencer silence;
  Pack file = Pack::fromBytes({data, size});
  // The bytes are tried as a pack first and parsed as XML only if they aren't one. Input that is
  // neither ends the run.
  if (!file && !xmlBufferToPack(data, size, file.out())) return 0;
  if (!model.session->setTempOptionsPack(optionsOf(model.session, newPack(file.bytes())))) return 0;
  for (const auto& [kind, readAll] : kReaders) readAll(model.session, kind);
  readApplicationPreferences(model.session);
  // The session outlives this run, so the input's options are dropped before the next one.
  model.session->resetOptionsPack();
  return 0;
}
