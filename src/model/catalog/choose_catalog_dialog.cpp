/*
 * Lets the user choose one catalog of a multi-catalog collection, together with an asset handling
 * set and a permission template. The constructor decides which rows appear and closes the gaps of
 * the others; InitDialog() fills the list and the menus. From then on ListenForMessage() steers: a
 * new selection in the list refills the menus, and a changed menu text updates the choice or opens
 * the preferences. The menus offer what the selected catalog, or all of the given ones, allow.
 * ExitDialog() fixes the results, fills in the choices that were hidden and saves the catalog for
 * the next time.
 */
#include "model/catalog/choose_catalog_dialog.h"

#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/settings/prefs.h"
#include "framework/controls/combo_popup_menu.h"
#include "framework/windows/window.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/users/permission_names.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/catalogs/catalog_names.h"
#include "services/preferences/options_generation.h"
#include "services/preferences/preferences.h"
#include "services/users/user_context.h"
#include "ui/dialogs/modal_dialog.h"
#include "ui/list/list_control.h"
#include "ui/list/list_view.h"

namespace {

using Usage = tModificationUsage;

enum Item : int32_t {
  kHelpButton = 3,
  kCatalogList = 4,
  kCatalogLabel = 5,
  kSetLabel = 6,
  kCustomizeButton = 7,
  kTemplateLabel = 8,
  kSetMenu = 24,
  kTemplateMenu = 25,
};

/// The rows of the dialog from the top. The first item of each is its topmost.
const std::vector<int32_t> kRows[] = {{kCatalogLabel, kCatalogList},
                                      {kSetLabel, kSetMenu, kCustomizeButton},
                                      {kTemplateLabel, kTemplateMenu},
                                      {kDialogOK, kDialogCancel, kHelpButton}};

constexpr uint32_t kCustomizeText = 32999;
constexpr char kLastCatalogPreference[] = "LastSelectedCatalogFromSC";
constexpr char kLastReferencePreference[] = "LastSelectedCatalogReferenceFromSC";

/// The title's string for each usage; 0 keeps that of the description.
constexpr uint32_t kTitles[] = {510, 510, 511, 512, 513, 514, 515, 516, 517, 518, 519, 520, 522, 0, 0, 0, 510, 521};

/// The catalog that was chosen last. Several may have its name.
struct LastChoice {
  CXString name;
  std::vector<uint8_t> reference{};

  // Answers an empty choice when there is no catalog or its name cannot be read. A missing
  // reference alone still leaves the name to go by.
  static LastChoice of(ICatalog* catalog) {
    const ErrorSilencer silence;
    LastChoice choice;
    if (!catalog || FAILED(catalog->getCatalogName(&choice.name))) return {};
    choice.reference = catalogReferenceOf(catalog).value_or(std::vector<uint8_t>());
    return choice;
  }

  static LastChoice load() {
    const CPrefs preferences;
    LastChoice choice{preferences.getPrefString(kLastCatalogPreference)};
    choice.reference.resize(preferences.getPrefBinarySize(kLastReferencePreference));
    preferences.getPrefBinary(kLastReferencePreference, choice.reference.data(),
                              static_cast<uint32_t>(choice.reference.size()));
    return choice;
  }

  void save() const {
    CPrefs().setPrefString(kLastCatalogPreference, name);
    CPrefs().setPrefBinary(kLastReferencePreference, reference.data(), static_cast<uint32_t>(reference.size()));
  }

  // Gives 1 for the same name, 2 for the same reference and 3 for both, so a match by reference
  // beats one by name alone. Two empty references do not count as equal, or unrelated catalogs
  // without one would seem alike.
  int32_t likenessOf(ICatalog* catalog) const {
    const LastChoice other = of(catalog);
    return (other.name == name) + 2 * (!reference.empty() && other.reference == reference);
  }
};

int32_t defaultKind(Usage usage) {
  const bool catalogs = usage <= Usage::kImport || CChooseCatalogDialogFromMCC::UseSetOnly(usage);
  return catalogs ? kCatalogingSetKind : 0;
}

}  // namespace

int32_t CChooseCatalogDialogFromMCC::DoChooseCatalogDialogFromMCC(const t_CatalogDialogParamMCC& parameters) {
  return runModally<CChooseCatalogDialogFromMCC>(parameters);
}

bool CChooseCatalogDialogFromMCC::UseSet(Usage usage) { return usage == Usage::kCatalogAssets || UseSetOnly(usage); }

bool CChooseCatalogDialogFromMCC::UseSetOnly(Usage usage) {
  return usage == Usage::kSetForCataloging || usage == Usage::kSetForTransfer;
}

CChooseCatalogDialogFromMCC::CChooseCatalogDialogFromMCC(const t_CatalogDialogParamMCC& parameters)
    : CUI_Dialog(nullptr, "Dlg ChooseCatalog Set", &GetModuleRsrcFile()->module),
      parameters_(parameters),
      sets_{false, UseSet(parameters.usage) && !parameters.hideHandlingSets, parameters.offerCustomizingSets,
            parameters.handlingSet.value_or(CXString())},
      templates_{true, parameters.showPermissionTemplates, parameters.offerCustomizingTemplates,
                 parameters.permissionTemplate.value_or(CXString())} {
  int32_t catalogs = 0;
  // The list is worth showing only from two catalogs on, and it stays hidden when they cannot be
  // counted.
  showsList_ = !UseSetOnly(parameters.usage) && parameters.collection->countCatalogs(&catalogs) && catalogs > 1;
  SetHelpID("d_SelCatAndAH");
  if (!IsBuilt()) return;
  const auto usage = static_cast<size_t>(parameters.usage);
  if (usage < std::size(kTitles) && kTitles[usage] != 0) GetWindow()->SetTitle_Unicode(moduleString(kTitles[usage]));
  AdjustItems();
}

// Works from top to bottom and adds up the height of the hidden rows. With rows at 10, 60, 90 and
// 120 and the second hidden, saved becomes 90 - 60 = 30, and the rows below move up by 30, as does
// the window's lower edge.
void CChooseCatalogDialogFromMCC::AdjustItems() {
  const bool shown[] = {showsList_, sets_.shown, templates_.shown, true};
  const auto topOf = [this](size_t row) { return GetItemPane(kRows[row].front())->GetLocation().v(); };
  int32_t saved = 0;
  for (size_t row = 0; row < std::size(kRows); ++row) {
    // The next row has not been moved yet, so both positions are still the original ones. row + 1
    // stays in range because the last row is always shown.
    if (!shown[row]) saved += topOf(row + 1) - topOf(row);
    for (const int32_t item : kRows[row]) {
      ShowHideItem(item, shown[row]);
      if (shown[row]) GetItemPane(item)->DoMove({0, static_cast<int16_t>(-saved)}, false);
    }
  }
  GetWindow()->ResizeBy({0, static_cast<int16_t>(-saved)});
}

// Can only take customizing away, never grant it, as &= keeps a false from the parameters. Either
// of the two permissions is enough. It must run before InitMenu(), which reads the flags to add
// the customizing entry.
void CChooseCatalogDialogFromMCC::limitCustomizing() {
  const bool hasPages = CPreferences::CanShowPrefs();
  CPictaraSession* const session = parameters_.collection->peekPictaraSession();
  CUserContext* const user = session ? session->peekUserContext() : nullptr;
  const auto may = [=](const CXString& permission) { return hasPages && user && user->hasPermission(permission); };
  sets_.customizable &= may(permission::kViewSharedAssetHandlingSet) || may(permission::kManageUserAssetHandlingSet);
  templates_.customizable &=
      may(permission::kViewSharedPermissionTemplate) || may(permission::kManageUserPermissionTemplates);
  ShowHideItem(kCustomizeButton, sets_.shown && sets_.customizable);
}

bool CChooseCatalogDialogFromMCC::InitDialog() {
  limitCustomizing();
  sets_.menu = GetItemPane<ZT_ComboPopupMenu>(kSetMenu);
  templates_.menu = GetItemPane<ZT_ComboPopupMenu>(kTemplateMenu);
  if (!sets_.menu || !templates_.menu || (showsList_ && !fillCatalogList())) return false;
  // Without a list no selection decides the defaults, so they are fetched once, before
  // followCatalog() builds the menus with them.
  if (!showsList_) preselectDefaults();
  followCatalog();
  // Read after the first followCatalog(), so it affects only later selections.
  if (bool advanced = true; parameters_.collection->AH_GetState(&advanced)) followsDefaults_ = advanced;
  FocusItem(showsList_ ? kCatalogList : sets_.shown ? kSetMenu : kTemplateMenu);
  return true;
}

bool CChooseCatalogDialogFromMCC::fillCatalogList() {
  auto* const control = GetItemPane<CUI_ListControl>(kCatalogList);
  IAssetTagSuperCollection* const records = parameters_.collection->peekIAssetTagSuperCollection();
  if (!control || !records) return false;
  const std::vector<CXString> names = distinctCatalogNames(*records);
  if (names.empty()) return false;
  CUI_Listview* const list = control->GetListview();
  list->SetNonVirtual();
  list->SetSingleSelect();
  list->SetSorted(true);
  list->DeleteAllItems();
  // Records which catalog ID stood at each index while the list was filled; selectedCatalogIndex()
  // needs it when catalogs close later.
  if (!CMultiCatalogCollection::createCatalogMap(records, &listed_)) return false;
  const LastChoice last = LastChoice::load();
  int32_t likeness = -1;
  int32_t chosen = 0;
  for (int32_t index = 0; index < std::ssize(names); ++index) {
    CInterfacePtr<ICatalog> catalog;
    if (FAILED(records->getIndCatalog(index, catalog.out(), nullptr, nullptr, nullptr))) return false;
    if (parameters_.filter && !parameters_.filter(catalog, parameters_.usage)) continue;
    // The list sorts itself and the filter skips catalogs, so a row says nothing about the index;
    // the index travels along as the item's data.
    list->SetItemData(list->InsertTextItem(names[index], list->GetItemCount()), index);
    // Takes a catalog only when it is more alike than those before it, so the first of equals
    // stays. Starting at -1 lets even a likeness of 0 set a choice. For 1, 3, 3 the second one
    // wins.
    if (const int32_t found = last.likenessOf(catalog); std::exchange(likeness, std::max(likeness, found)) < found) {
      chosen = index;
    }
  }
  const int32_t wanted = parameters_.catalogIndex.value_or(chosen);
  // Searches from the last row upwards and stops at row 0, which is thereby the fallback when the
  // wanted catalog was filtered out. An empty list gives -1 and no selection.
  int32_t row = list->GetItemCount() - 1;
  while (row > 0 && list->GetItemData(row) != wanted) --row;
  if (row >= 0) list->SelectOne(row);
  list_ = list;
  return true;
}

// Translates the row to the index at filling time, then to the catalog's ID and at last to its
// present index. If the IDs 7, 8, 9 were listed and 7 has closed, the row of 9 holds index 2 and
// yields 1. No list or no selection gives 0.
int32_t CChooseCatalogDialogFromMCC::selectedCatalogIndex() {
  const int32_t row = list_ ? list_->GetTheOnlySelectedItem() : kNoItem;
  if (row == kNoItem) return 0;
  // When one has closed since, the others have moved up.
  CListOf<int32_t> present;
  int32_t catalogID = 0;
  const bool known = listed_.getAt(static_cast<int32_t>(list_->GetItemData(row)), &catalogID) &&
                     parameters_.collection->createCatalogMap(&present);
  return known ? present.getIndex(catalogID) : kNoCatalog;
}

CInterfacePtr<ICatalog> CChooseCatalogDialogFromMCC::GetSelectedCatalog() {
  if (!showsList_ && parameters_.fixedCatalog) return parameters_.fixedCatalog;
  CInterfacePtr<ICatalog> catalog;
  if (auto* const records = parameters_.collection->peekIAssetTagSuperCollection()) {
    records->getIndCatalog(selectedCatalogIndex(), catalog.out(), nullptr, nullptr, nullptr);
  }
  return catalog;
}

std::vector<CXString> CChooseCatalogDialogFromMCC::allowedNames(const Choice& choice, ICatalog* catalog) {
  const auto getName =
      choice.ofTemplates ? &CMultiCatalogCollection::PT_GetIndSet : &CMultiCatalogCollection::AH_GetIndSet;
  const ErrorSilencer silence;
  std::vector<CXString> names;
  // The number of names found so far is the next index to ask for, and the first call that fails
  // ends the loop. That failure is expected, hence the silenced errors.
  for (CXString name; (parameters_.collection->*getName)(static_cast<uint32_t>(names.size()), catalog, &name);) {
    names.push_back(name);
  }
  return names;
}

// Given catalog IDs, only names allowed in all of them remain, in the order of the first: A, B, C
// and C, A leave A, C. One catalog that cannot be reached empties the offer. Without IDs the
// selected catalog decides.
std::vector<CXString> CChooseCatalogDialogFromMCC::offeredNames(const Choice& choice) {
  IAssetTagSuperCollection* const records = parameters_.collection->peekIAssetTagSuperCollection();
  std::optional<std::vector<CXString>> common;
  for (const int32_t id : parameters_.catalogIDs) {
    CInterfacePtr<ICatalog> catalog;
    if (!records || FAILED(records->getCatalogByID(id, catalog.out(), nullptr, nullptr))) return {};
    const auto names = allowedNames(choice, catalog);
    if (!common) common = names;
    std::erase_if(*common, [&](const CXString& name) { return std::ranges::find(names, name) == names.end(); });
  }
  return common ? *common : allowedNames(choice, GetSelectedCatalog());
}

void CChooseCatalogDialogFromMCC::InitMenu(Choice& choice) {
  if (!choice.shown) return;
  const auto names = offeredNames(choice);
  choice.menu->RemoveAllMenuItems();
  for (const CXString& name : names) choice.menu->AppendMenuItem_Unicode(name);
  // A choice that is no longer offered gives way to the first entry; menu items count from 1.
  if (std::ranges::find(names, choice.chosen) == names.end()) choice.chosen = choice.menu->GetMenuItemText_Unicode(1);
  if (!names.empty()) choice.menu->SetText_Unicode(choice.chosen);
  // Added after the choice is settled, and as the last entry, which is how followMenu() recognizes
  // it.
  if (choice.customizable) {
    choice.menu->InsertMenuItem_Unicode(moduleString(kCustomizeText), choice.menu->CountItemsInMenu());
  }
  EnableItem(choice.ofTemplates ? kTemplateMenu : kSetMenu, choice.menu->CountItemsInMenu() > 0);
}

void CChooseCatalogDialogFromMCC::preselectDefaults() {
  const ErrorSilencer silence;
  CMultiCatalogCollection& collection = *parameters_.collection;
  if (!parameters_.handlingSet) collection.AH_GetDefaultSet(defaultKind(parameters_.usage), CXString(), &sets_.chosen);
  if (!parameters_.permissionTemplate) collection.PT_GetDefaultSet(nullptr, &templates_.chosen);
}

void CChooseCatalogDialogFromMCC::followCatalog() {
  if (showsList_ && followsDefaults_) {
    const ErrorSilencer silence;
    parameters_.collection->AH_GetDefaultSet(defaultKind(parameters_.usage), GetSelectedCatalog(), &sets_.chosen);
  }
  InitMenu(sets_);
  InitMenu(templates_);
}

void CChooseCatalogDialogFromMCC::followMenu(Choice& choice) {
  if (choice.customizable && choice.menu->GetControlVal() == choice.menu->CountItemsInMenu())
    return DoCustomize(choice);
  choice.chosen = choice.menu->GetText_Unicode();
}

void CChooseCatalogDialogFromMCC::DoCustomize(Choice& choice) {
  CPreferences::ShowPrefs(choice.ofTemplates ? "PERMISSION_TEMPLATES" : "ASSET_HANDLING_SETS", &choice.chosen);
  // The generation of the options is noted so that EnableButtons() can see when they have changed
  // since and rebuild the menu.
  choice.optionsAtCustomizing = optionsGeneration();
  InitMenu(choice);
}

void CChooseCatalogDialogFromMCC::EnableButtons() {
  EnableItem(kDialogOK, !list_ || (list_->CountSelected() == 1 && selectedCatalogIndex() != kNoCatalog));
  // The preferences window stays open beside the dialog, and stores its sets at any later time.
  for (Choice* choice : {&sets_, &templates_}) {
    if (!choice->optionsAtCustomizing || choice->optionsAtCustomizing == optionsGeneration()) continue;
    choice->optionsAtCustomizing = optionsGeneration();
    InitMenu(*choice);
  }
}

void CChooseCatalogDialogFromMCC::ListenForMessage(ZT_Message& message) {
  const bool hasCatalog = list_ && list_->CountSelected() == 1;
  if (message.GetType() == kMessageType_Selection && hasCatalog) return followCatalog();
  if (message.GetType() == kMessageType_ListClick && message.GetMessage() == kListMessage_DoubleClick && hasCatalog) {
    return EndDialog(kDialogOK);
  }
  const int32_t item = clickedItem(message);
  if (item == kHelpButton) return ShowDialogHelp();
  if (item == kCustomizeButton) return DoCustomize(sets_);
  for (Choice* choice : {&sets_, &templates_}) {
    // The menu texts are compared with the stored choices on each message that gets this far, so a
    // change is noticed without knowing which message announces it.
    if (choice->shown && choice->menu && choice->menu->GetText_Unicode() != choice->chosen) followMenu(*choice);
  }
  CUI_Dialog::ListenForMessage(message);
}

void CChooseCatalogDialogFromMCC::ExitDialog(bool ok) {
  if (!ok) return;
  catalogIndex_ = selectedCatalogIndex();
  // Without a list the user has picked no catalog, so the remembered one stays.
  if (list_) LastChoice::of(GetSelectedCatalog()).save();
  for (Choice* choice : {&sets_, &templates_}) {
    // A hidden row gets a result too: the first allowed name, or an empty one when there is none.
    if (choice->shown) continue;
    const auto names = allowedNames(*choice, GetSelectedCatalog());
    choice->chosen = names.empty() ? CXString() : names.front();
  }
}
