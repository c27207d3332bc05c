/*
 * Puts a status bar, a strip of tabs and one tree for each tab used so far into a pane, and passes
 * on to the host what happens in them. The tree of all categories is made by initialize and lives
 * as long as the view; its outline supplies the tabs, the saved state and the news of catalog
 * changes. Other trees are made when their tab is first activated and dropped when it disappears.
 * trees_ finds them by tab ID, and currentTree_ is the one in sight. initialize must run before
 * the state is saved or restored, and finalize before the view goes.
 */
#include "apps/folionix/categories/category_view.h"

#include "apps/folionix/categories/category_search.h"
#include "apps/folionix/categories/category_tabs.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/controls/status_item.h"
#include "apps/folionix/records/named_view_sets.h"
#include "apps/folionix/shell/commands.h"
#include "apps/folionix/shell/texts.h"
#include "base/resources/module_resources.h"
#include "base/values/pack_access.h"
#include "framework/commander/commands.h"
#include "framework/mouse/cursor.h"
#include "interfaces/users/permission_names.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/files/collection_spec.h"
#include "model/session/pictara_session.h"
#include "platform/gui/input.h"
#include "services/permissions/permission_helper.h"
#include "services/preferences/application_preferences.h"
#include "services/sets/view_sets.h"
#include "services/users/user_context.h"
#include "ui/buttons/image_button.h"
#include "ui/views/layout_keys.h"

namespace {

// Both entries of the layout hold names. Tab IDs are numbered afresh in each strip and would mean
// nothing in a later one.
constexpr FourCC kSelectedTabKey = "SLMN"_fcc;
constexpr FourCC kViewSetKey = "SCVS"_fcc;
constexpr char16_t kCanAccessAllViewSets[] = u"$CanAccessAllCategoryViewSets";
// Shares a menu with the view sets, which are numbered from 1, so it must stay above their count.
constexpr int32_t kCmd_ManageCategoryViewSets = 30000;
constexpr char kViewSetsPage[] = "CATEGORY_VIEW_SETS";
constexpr ZT_Size kDefaultSize(300, 400);
constexpr ZT_Size kMinimumSize(100, 100);

int16_t tabsHeight() { return roomForText(27); }

gui::Color colorOf(uint32_t rgb) {
  ZT_RGBColor color;
  color.SetFromRGB(rgb);
  return color;
}

CInterfacePtr<IPack> defaultLayout() {
  return packs::record(layout::kClass, layout::kCategoryViewClass, layout::kWidth, kDefaultSize.Width(),
                       layout::kHeight, kDefaultSize.Height());
}

struct SearchOptionsLook {
  CXString image;
  CXString help;
};

SearchOptionsLook lookOfSearchOptions(int32_t flags) {
  using categories::Text;
  // The picture's name is put together from a letter for each option, in fixed order: with above
  // and below set and nothing else, it is "CategorySearchCompassAMB.png". M stands for a flag that
  // is not set. Related categories count only together with those below.
  const bool above = flags & search_flag::kCategoriesAbove;
  const bool inAll = !(flags & search_flag::kAllSelectedCategories);
  const bool below = flags & search_flag::kCategoriesBelow;
  const bool related = below && (flags & search_flag::kRelatedCategories);
  const auto textIf = [](bool wanted, Text text) { return wanted ? u" " + moduleString(text) : CXString(); };
  return {CXString("CategorySearchCompass") + (above ? "A" : "") + (inAll ? "M" : "") + (below ? "B" : "") +
              (related ? "R" : "") + ".png",
          moduleString(Text::kSearchOptions) + textIf(above, Text::kFindsAbove) + textIf(below, Text::kFindsBelow) +
              textIf(related, Text::kFindsRelated) + u'.' + textIf(inAll, Text::kFindsInAll)};
}

/// For each catalog, in the order of the collection, which section of the outline it has. These go by their names.
std::vector<size_t> sectionsOfCatalogs(CMultiCatalogCollection& collection, const CategoryOutline& outline) {
  std::vector<int32_t> catalogIDs;
  collection.getCatalogIDs(&catalogIDs);
  std::vector<size_t> sections;
  for (const int32_t id : catalogIDs) {
    // A catalog without a section gets the number of sections, one past the last index, so callers
    // must check the range. With sections for catalogs 1 and 2, the collection order 3, 1, 2 gives
    // 2, 0, 1.
    const auto found = std::ranges::find(outline.GetSections(), id, &CCategoryRec::GetCatalogID);
    sections.push_back(found - outline.GetSections().begin());
  }
  return sections;
}

/// These are for whichever pane has the keyboard.
bool isEditCommand(int32_t command) {
  constexpr std::array kCommands{kCmd_Cut, kCmd_Copy, kCmd_Paste, kCmd_Clear, kCmd_SelectAll, kCmd_DeselectAll};
  return std::ranges::find(kCommands, command) != kCommands.end();
}

}  // namespace

CCategoryView::CCategoryView(ZT_View* superview, ZT_M_Commander* superCommander, CategoryHost host, IPack* layout)
    : CUI_BaseView(superview, layout ? layout : defaultLayout().get()),
      superCommander_(superCommander),
      host_(std::move(host)) {}

CCategoryView::~CCategoryView() {
  // The panes go while the members that they report to are still there, unless the superview has deleted them already.
  currentTree_ = nullptr;
  DeleteSubPanes();
}

// Calling it again does nothing. The view set is settled first, because the button's help text and
// the look of the trees depend on it: the saved or default set if it is permitted, or else the
// first permitted one, or else an empty name. The tree of all categories must exist before
// ReloadCategories, which reads the tabs from its outline.
bool CCategoryView::initialize() {
  if (tabs_) return true;
  const std::vector<CXString> permitted = PermittedViewSets();
  const auto saved = packs::find<CXString>(layout_, kViewSetKey);
  // The set of that name, or else the default one.
  const auto set = categoryViewSetNamed(host_.collection->peekPictaraSession(), saved.value_or(CXString()));
  if (CXString name; set && set->getName(&name) && std::ranges::count(permitted, name) > 0) viewSetName_ = name;
  if (viewSetName_.isEmpty() && !permitted.empty()) viewSetName_ = permitted.front();

  CreateStatusBar();
  tabs_ = new CCategoryTab(this, {ZT_ZERO_POINT, ZT_Size(Width(), tabsHeight())});
  tabs_->SetSuperCommander(superCommander_);
  tabs_->AddListener(this);
  CreateTreeForTab(CCategoryTab::kAllTabID, {});
  PlacePanes();
  ReloadCategories();
  if (const auto tab = packs::find<CXString>(layout_, kSelectedTabKey)) ShowTab(*tab);
  return true;
}

void CCategoryView::finalize() {
  // Only tears the trees down; they are deleted as panes later, by the destructor or the
  // superview.
  for (const auto& [id, tree] : trees_) tree->Teardown();
}

bool CCategoryView::GetLayout(IPack** layout) {
  const tCategoryTabRec* tab = tabs_ ? tabs_->GetSelectedRecord() : nullptr;
  return CUI_BaseView::GetLayout(layout) &&
         packs::put(*layout, kSelectedTabKey, tab ? tab->name : CXString(CCategoryTab::kAllTabName), kViewSetKey,
                    viewSetName_);
}

void CCategoryView::SaveState(CCollectionSpec* spec) const {
  SaveExpansion(spec);
  const CategoryOutline& outline = trees_.at(CCategoryTab::kAllTabID)->GetOutline();
  spec->categoryCollection.removeAll();
  const auto bySection = outline.SaveShownCategories();
  if (bySection.empty()) return;
  // The outline has its own order, so the lists are put into that of the collection. If the
  // collection has B, A and the outline A, B, the indexes are 1, 0. A catalog without a section
  // gets an empty list, which keeps the later ones in their places.
  for (const size_t section : sectionsOfCatalogs(*host_.collection, outline)) {
    spec->categoryCollection.append(section < bySection.size() ? bySection[section] : CListOf<int32_t>());
  }
}

void CCategoryView::SaveExpansion(CCollectionSpec* spec) const {
  spec->expandedCategories = trees_.at(CCategoryTab::kAllTabID)->GetOutline().SaveExpansion();
}

void CCategoryView::RestoreState(const CCollectionSpec& spec) {
  CTreeView* tree = trees_.at(CCategoryTab::kAllTabID);
  CategoryCollection bySection;
  // One entry for each section, so that those for which the specification has no list stay empty.
  bySection.items().resize(tree->GetOutline().GetSections().size());
  auto shown = spec.categoryCollection.begin();
  for (const size_t section : sectionsOfCatalogs(*host_.collection, tree->GetOutline())) {
    if (shown == spec.categoryCollection.end()) break;
    // The undoing of SaveState's reordering. The list of a catalog without a section is passed
    // over but still counted, or the following catalogs would get the wrong lists.
    if (section < bySection.size()) bySection[section] = *shown;
    ++shown;
  }
  // This call takes the categories to show, as SaveState got them from SaveShownCategories. The
  // expansion is restored separately, and left alone if none was saved.
  tree->GetOutline().ApplyExpandedList(bySection);
  if (!spec.expandedCategories.empty()) tree->GetOutline().RestoreExpansion(spec.expandedCategories);
  tree->Refresh();
}

// ---- Panes

void CCategoryView::CreateStatusBar() {
  status_ = new CStatusItem(this, {ZT_ZERO_POINT, ZT_Size(Width(), CStatusItem::UsualHeight())});
  viewSetButton_ = new CUI_ImageButton(status_, ZT_ZERO_POINT, u"CategoryViewSet.png", &GetModuleRsrcFile()->module);
  viewSetButton_->SetHelpString(CXString::formatted(moduleString(shell::Text::kViewSetNamed), viewSetName_));
  viewSetButton_->AddListener(this);
  status_->AddEntry(viewSetButton_);

  // Users who can't open the preferences get no search button, so searchButton_ may be null after
  // this.
  if (!CPreferences::CanShowPrefs()) return;
  const SearchOptionsLook look = lookOfSearchOptions(categories::searchFlagsOf(host_.collection->peekPictaraSession()));
  searchButton_ = new CUI_ImageButton(status_, ZT_ZERO_POINT, look.image, &GetModuleRsrcFile()->module);
  searchButton_->SetHelpString(look.help);
  searchButton_->AddListener(this);
  status_->AddEntry(searchButton_);
}

ZT_Rect CCategoryView::TreeFrame() const {
  ZT_Rect frame = getViewContentRect();
  // In a view too low for both bars the top stops at the bottom, which gives a frame of height 0
  // and not a negative one.
  frame.SetTop(std::min<int32_t>(frame.top() + CStatusItem::UsualHeight() + tabsHeight(), frame.bottom()));
  return frame;
}

void CCategoryView::PlacePanes() {
  const ZT_Rect content = getViewContentRect();
  const ZT_Point tabsCorner = content.GetLeftTop() + ZT_Point(0, CStatusItem::UsualHeight());
  status_->SetPortBoundsRect({content.GetLeftTop(), ZT_Size(content.Width(), CStatusItem::UsualHeight())}, true);
  tabs_->SetPortBoundsRect({tabsCorner, ZT_Size(content.Width(), tabsHeight())}, true);
  // Hidden trees are placed as well, so that a change of tab need not lay anything out.
  for (const auto& [id, tree] : trees_) tree->SetPortBoundsRect(TreeFrame(), true);
}

void CCategoryView::OnSetSize(const ZT_Size& size) {
  CUI_BaseView::OnSetSize(size);
  // A size may be set before initialize has made the panes.
  if (tabs_) PlacePanes();
}

ZT_Size CCategoryView::GetMinSize() { return kMinimumSize; }

void CCategoryView::UpdateStatusBar() {
  if (currentTree_) status_->SetText(currentTree_->GetOutline().GetCountText());
}

void CCategoryView::ListenForMessage(ZT_Message& message) {
  if (message.GetSender() == static_cast<ZT_TabbedView*>(tabs_)) {
    // The newly selected tab now shows its whole title and the former one may be cut, so the
    // widths have changed.
    tabs_->FitTabTitles();
    ActivateTab();
    // Keys may be on their way to the next tab.
    if (gui::currentKeyState() & gui::kLeftButton) currentTree_->TakeKeyboard();
    // Only a tab change that arrives as a message marks the state as changed; ShowTab and
    // ReloadCategories select without doing so.
    host_.markChanged();
  } else if (message.GetSender() == currentTree_) {
    UpdateStatusBar();
    if (message.GetType() == kMessageType_Selection) host_.selectionChanged();
  } else if (message.GetSender() == viewSetButton_) {
    ChooseViewSet();
  } else if (searchButton_ && message.GetSender() == searchButton_) {
    const CXString searchPage = "TAB_SEARCH";
    CPreferences::ShowPrefs("USER_SETTINGS", &searchPage);
    // Releases the button again without telling its listeners.
    searchButton_->SetValue(false, false);
  } else {
    CUI_BaseView::ListenForMessage(message);
  }
}

// ---- Tabs and their trees

CTreeView* CCategoryView::CreateTreeForTab(int32_t tabID, const CXString& master) {
  const ZT_Cursor waiting(gui::Cursor::kWait, true);
  CategoryOutline::ChangeHandler onChange;
  // Only the tree of all categories reports changes here. With a handler on each tree, one change
  // in a catalog would reload the tabs several times.
  if (tabID == CCategoryTab::kAllTabID) {
    onChange = [this](CCategoryRec& section, const CategoryChanges& changes) {
      OnCategoriesChanged(section.GetCatalogID(), changes);
    };
  }
  const ZT_Rect frame = TreeFrame();
  // Each tree gets its own copy of the host, marked with its tab. The tree starts invisible, and
  // ActivateTab shows it.
  CategoryHost host = host_;
  host.tabID = tabID;
  auto* tree = new CTreeView(this, superCommander_, {frame.GetLeftTop(), frame.GetSize(), /*visible=*/false},
                             std::move(host), master, std::move(onChange));
  tree->SetAppearance(Appearance());
  tree->AddListener(this);
  gui::setAccessibleName(*tree->GetPlatformWindow(),
                         master.isEmpty() ? moduleString(categories::Text::kTabCategories) : master);
  return trees_[tabID] = tree;
}

CTreeView* CCategoryView::GetTreeOfTab(int32_t tabID) {
  // Null for an ID that has neither a tree nor a tab.
  if (const auto made = trees_.find(tabID); made != trees_.end()) return made->second;
  const tCategoryTabRec* tab = tabs_ ? tabs_->FindTabRecordById(tabID) : nullptr;
  return tab ? CreateTreeForTab(tab->id, tab->name) : nullptr;
}

void CCategoryView::ActivateTab() {
  const tCategoryTabRec* tab = tabs_->GetSelectedRecord();
  if (!tab) return;
  CTreeView* tree = GetTreeOfTab(tab->id);
  // Does nothing more when the tree stays the same, as after a reload that kept the selected tab.
  CTreeView* previous = std::exchange(currentTree_, tree);
  if (previous == tree) return;
  tree->Show();
  // The keyboard moves on before the old tree is hidden, and only if that tree had it, so that
  // another pane doesn't lose it. The first activation has no previous tree and reports no change
  // of selection.
  if (previous && (previous->IsCurrentTarget() || previous->IsEditing())) tree->TakeKeyboard();
  if (previous) previous->Hide();
  UpdateStatusBar();
  // Each tab has a selection of its own.
  if (previous) host_.selectionChanged();
}

int32_t CCategoryView::GetCurrentTabID() const {
  const tCategoryTabRec* tab = tabs_->GetSelectedRecord();
  return tab ? tab->id : CCategoryTab::kAllTabID;
}

void CCategoryView::ShowTab(const CXString& name) {
  const tCategoryTabRec* tab = tabs_->FindTabByName(name);
  tabs_->SelectTabById(tab ? tab->id : CCategoryTab::kAllTabID);
  ActivateTab();
}

void CCategoryView::ReloadCategories() {
  // Without a user there is no limit. Otherwise, for a user who lacks the permission, the names of
  // the permitted view sets decide which tabs appear.
  const CUserContext* user = host_.collection->peekPictaraSession()->peekUserContext();
  const bool limited = user && !user->hasPermission(kCanAccessAllViewSets);
  const std::vector<CXString> permitted = limited ? PermittedViewSets() : std::vector<CXString>();
  tabs_->ReloadCategories(trees_[CCategoryTab::kAllTabID]->GetOutline(), limited ? &permitted : nullptr);
  // Comes before the loop that deletes trees: currentTree_ then already belongs to a tab that
  // exists, and can't be left pointing to a deleted tree.
  ActivateTab();
  // Walks over a copy, because erasing from trees_ would invalidate the loop's position. A tab
  // that was renamed kept its ID, so its tree stays and only gets the new name and masters.
  for (const auto& [id, tree] : std::map(trees_)) {
    if (id == CCategoryTab::kAllTabID) continue;
    if (const tCategoryTabRec* tab = tabs_->FindTabRecordById(id)) {
      tree->GetOutline().SetMasters(tab->name, tab->categories);
      tree->Refresh();
    } else {
      trees_.erase(id);
      DeleteSubPane(tree);
    }
  }
}

void CCategoryView::UpdateTreeTabs() {
  // The sections come first, since the tabs are read from them.
  for (const auto& [id, tree] : trees_) tree->RebuildSections();
  ReloadCategories();
}

void CCategoryView::OnCategoriesChanged(int32_t catalogID, const CategoryChanges& changes) {
  const CategoryOutline& outline = trees_[CCategoryTab::kAllTabID]->GetOutline();
  const auto anyMaster = [&](const std::vector<int32_t>& ids) {
    return std::ranges::any_of(ids, [&](int32_t id) {
      const auto row = outline.Describe({id, catalogID});
      // Two tests are needed. A deleted master can no longer be described, but the tabs still know
      // its key; one that has just become a master has no tab yet, but the outline can describe
      // it.
      return tabs_->HoldsCategory({id, catalogID}) || (row && row->isMaster());
    });
  };
  // When the last catalog closes, no sections are left to make tabs from, and the old ones stay.
  if (changes.catalogClosed && outline.GetSections().empty()) return;
  if (changes.catalogClosed || changes.reset || changes.typesChanged || anyMaster(changes.deleted) ||
      anyMaster(changes.renamed) || anyMaster(changes.moved)) {
    ReloadCategories();
  }
  if (changes.reset || !changes.deleted.empty() || !changes.renamed.empty()) host_.namesChanged();
  if (!host_.categoriesChanged) return;
  // As there is one handler for all trees, the host is told once for each tree made so far, with
  // its tab ID. This handler is optional.
  for (const auto& [tabID, tree] : trees_) host_.categoriesChanged(tabID, catalogID, changes);
}

// ---- View sets

std::vector<CXString> CCategoryView::PermittedViewSets() const {
  CListOf<CXString> names;
  CPermissionHelper::getAllowedSets(set_kind::kCategoryView, host_.collection->peekPictaraSession(), host_.collection,
                                    &names);
  return {names.begin(), names.end()};
}

TreeAppearance CCategoryView::Appearance() const {
  const ErrorSilencer silence;
  TreeAppearance appearance;
  const auto set = categoryViewSetNamed(host_.collection->peekPictaraSession(), viewSetName_);
  if (!set) return appearance;
  // If the set gives no colours, both values stay 0 and it counts as plain below.
  uint32_t background = 0;
  uint32_t text = 0;
  set->getBackgroundColor(&background);
  set->getFontColor(&text);
  // A set without colours of its own has black on white or, if nobody ever chose any, black on black.
  const bool isPlain = colorOf(text) == gui::kBlack && (background == text || colorOf(background) == gui::kWhite);
  // A plain set leaves the colours of a default TreeAppearance in place.
  if (!isPlain) {
    appearance.background = ThemedColor::stored(colorOf(background), gui::kWhite, gui::SystemColor::kWindow);
    appearance.text = colorOf(text);
  }
  if (CXString name; set->getFontName(&name)) appearance.font.family = name.view();
  if (uint32_t points = 0; set->getFontSize(&points)) {
    // Multiplies before dividing, as the division is in whole numbers: at 96 pixels and 72 points
    // to the inch, 9 points make 12 pixels, while dividing first would give 9.
    appearance.font.pixelSize = static_cast<int32_t>(points) * gui::kPixelsPerInch / gui::kPointsPerInch;
  }
  return appearance;
}

void CCategoryView::SwitchViewSet(const CXString& name) {
  // Stored first, because Appearance looks the set up by this name. Hidden trees get the new look
  // too.
  viewSetName_ = name;
  viewSetButton_->SetHelpString(CXString::formatted(moduleString(shell::Text::kViewSetNamed), name));
  const TreeAppearance appearance = Appearance();
  for (const auto& [id, tree] : trees_) tree->SetAppearance(appearance);
  host_.markChanged();
}

void CCategoryView::ChooseViewSet() {
  const std::vector<CXString> names = PermittedViewSets();
  const ZT_Ref<ZT_Menu> menu(new ZT_Menu);
  menu->CreateNewPlatformMenu(static_cast<int16_t>(CUI_Menu::getNextMenuID()), {});
  for (int32_t number = 1; number <= std::ssize(names); ++number) {
    // Sorting moves the entry but not its number, which still leads back to names. For "Zoo" and
    // "Art" the menu lists Art first, yet choosing it gives 2 and so names[1].
    menu->InsertItemSorted(names[number - 1], number, kCompareIgnoreCase);
    menu->SetItemMark(number, 0, names[number - 1] == viewSetName_);
  }
  const CUserContext* user = host_.collection->peekPictaraSession()->peekUserContext();
  if (CPreferences::CanShowPrefs() && (!user || user->hasPermission(permission::kViewSharedCategoryViewSet) ||
                                       user->hasPermission(permission::kManageUserCategoryViewSet))) {
    menu->AppendItem_Unicode(moduleString(shell::Text::kManageViewSets), kCmd_ManageCategoryViewSets);
  }
  menu->EnableAllCommands();
  // The menu opens at the button's lower left corner.
  ZT_Point where(0, viewSetButton_->Height());
  viewSetButton_->PortToGlobal(where);
  const int32_t chosen = menu->GetCommand(menu->DoPopup(GetContainingWindow(), where));
  viewSetButton_->SetValue(false, false);
  // Must be tested before the sets, because this command is above 0 too and would index far past
  // the end of names.
  if (chosen == kCmd_ManageCategoryViewSets) return CPreferences::ShowPrefs(kViewSetsPage, &viewSetName_);
  if (chosen > 0) SwitchViewSet(names[chosen - 1]);
}

// ---- Commands

bool CCategoryView::HandleCommand(int32_t command) {
  // Edit commands are turned down here, so that a command sent to this view can't cut or delete
  // categories while the keyboard is elsewhere.
  return currentTree_ && !isEditCommand(command) && currentTree_->HandleCommand(command);
}

bool CCategoryView::UpdateCommandStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  // Leaves out the same commands as HandleCommand, so that the menu doesn't offer through this
  // view what it would turn down.
  return currentTree_ && !isEditCommand(command) && currentTree_->UpdateCommandStatus(command, enabler);
}
