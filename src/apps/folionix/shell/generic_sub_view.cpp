/*
 * Keeps a small view in step with its collection window. `initialize` finds the window, builds the
 * header, settles the view set and starts listening and idling. Messages about the selection only
 * set updateNeeded_; idling then asks for a redraw, and the subclass calls Update while drawing,
 * which clears the flag and fetches what the contents need. The view set's name comes from the
 * layout or the preferences, changes through the header's menu, and goes back to the preferences
 * in the destructor.
 */
#include "apps/folionix/shell/generic_sub_view.h"

#include "apps/folionix/controls/status_item.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/texts.h"
#include "base/resources/module_resources.h"
#include "base/settings/prefs.h"
#include "base/values/pack_access.h"
#include "framework/menus/menu.h"
#include "framework/tooltips/tool_tips_manager.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/users/permission_names.h"
#include "model/files/window_layout_keys.h"
#include "model/session/pictara_session.h"
#include "services/users/user_context.h"

namespace {

constexpr ZT_Point kButtonPlace{0, 2};
// Holds back only the redraws asked for while idling. Changes in between add up in updateNeeded_
// and cost one redraw.
constexpr std::chrono::seconds kLeastRedrawPause{2};
constexpr char kViewSetsPage[] = "RECORD_VIEW_SETS";

const osFileSpec* program() { return &GetModuleRsrcFile()->module; }

}  // namespace

CPopupImageButton::CPopupImageButton(ZT_View* superview, const ZT_Point& location, CGenericSubView* owner)
    : CUI_ImageButton(superview, location, "CategoryViewSet.png", program()), menu_(new ZT_Menu), owner_(owner) {
  menu_->CreateNewPlatformMenu(0, {});
  AttachPopupMenu(menu_.get());
}

// The menu is filled anew before each click, which also marks the current view set, so `previous`
// has to be read after that. The base class then handles the click, during which the window may
// close; the weak pointer keeps a destroyed owner from being called.
void CPopupImageButton::HandleClickSelf(ZT_Event& event, ZT_Point& point, int16_t keyState) {
  owner_->FillViewSetMenu(GetMenu());
  const int32_t previous = GetPopupValue();
  const auto alive = GetPlatformWindow()->weak();
  CUI_ImageButton::HandleClickSelf(event, point, keyState);
  if (!alive.expired()) owner_->OnViewSetChosen(GetPopupValue(), previous, GetMenu());
}

CGenericSubView::~CGenericSubView() {
  // The name is empty when `initialize` did not get as far as settling it; the remembered one is
  // then kept.
  if (!viewSetName_.isEmpty()) CPrefs().setPrefString(PreferenceName(), viewSetName_);
}

bool CGenericSubView::initialize() {
  window_ = CCollectionWindow::Containing(this);
  CreateHeader();
  // SettleViewSetName asks the window for its names, so the window is tested first. On failure the
  // view neither listens nor idles.
  if (!window_ || !SettleViewSetName()) return false;
  window_->AddListener(this);
  // Filling it now gives the button its help text and marked item before the first click.
  if (viewSetButton_) FillViewSetMenu(viewSetButton_->GetMenu());
  SetIdlerWindow(GetPlatformWindow());
  StartIdling();
  return true;
}

void CGenericSubView::CreateHeader() {
  const ZT_Rect content = getViewContentRect();
  ZT_S_PaneInfo place(content.GetLeftTop(), {content.Width(), CStatusItem::UsualHeight()});
  place.bindings = {.left = true, .top = true, .right = true};
  header_ = new CStatusItem(this, place);

  closeButton_ = new CUI_ImageButton(header_, kButtonPlace, "CloseButton.png", program());
  closeButton_->SetHelpString(moduleString(shell::Text::kCloseView));
  closeButton_->AddListener(this);
  header_->AddEntry(closeButton_);
  if (!showViewSetButton_) return;
  viewSetButton_ = new CPopupImageButton(header_, kButtonPlace, this);
  header_->AddEntry(viewSetButton_);
}

// ---- The view set

std::string CGenericSubView::PreferenceName() const { return "MiniViewSet-" + getID().toString(); }

// Takes the first name that still exists: the one from the layout, or from the preferences if
// there is no layout; then that of the current record view; then the first of all. A remembered
// "Dates" that has since been deleted thus gives way to the set that the records are shown with.
bool CGenericSubView::SettleViewSetName() {
  CXString remembered = layout_ ? CXString() : CPrefs().getPrefString(PreferenceName());
  if (!packs::readIfPresent(layout_, window_layout::kViewSet, &remembered)) return false;
  const CListOf<CXString> names = window_->GetViewSetNames(recordKind_);
  if (names.begin() == names.end()) return false;
  // A view for categories skips this step, since a record view's set is of the other kind.
  const CRecordView* records = recordKind_ ? window_->GetCurrentRecordView() : nullptr;
  if (names.contains(remembered)) {
    viewSetName_ = remembered;
  } else if (records && names.contains(records->GetCurrentViewSetName())) {
    viewSetName_ = records->GetCurrentViewSetName();
  } else {
    viewSetName_ = *names.begin();
  }
  return true;
}

// Written under the key that SettleViewSetName reads.
bool CGenericSubView::GetLayout(IPack** layout) {
  return CUI_BaseView::GetLayout(layout) && packs::put(*layout, window_layout::kViewSet, viewSetName_);
}

// Without a user context there are no permissions to ask for and managing is allowed. Otherwise
// one of the two permissions for the view's kind is enough.
bool CGenericSubView::MayManageViewSets() const {
  if (!CPreferences::CanShowPrefs()) return false;
  const CPictaraSession* session = window_->GetSession();
  const CUserContext* user = session ? session->peekUserContext() : nullptr;
  using namespace permission;
  return !user || user->hasPermission(recordKind_ ? kViewSharedRecordViewSet : kViewSharedCategoryViewSet) ||
         user->hasPermission(recordKind_ ? kManageUserRecordViewSet : kManageUserCategoryViewSet);
}

// Commands number the names as the window lists them, while the items are sorted. Listed as
// "Places", "dates", they get the commands 1 and 2 but stand as items 2 and 1, so the current item
// has to be looked up by its command.
void CGenericSubView::FillViewSetMenu(ZT_Menu* menu) {
  menu->RemoveAllItems();
  int32_t command = 0;
  int32_t current = 0;
  for (const CXString& name : window_->GetViewSetNames(recordKind_)) {
    menu->InsertItemSorted(name, ++command, kCompareIgnoreCase);
    if (name == viewSetName_) current = command;
  }
  if (MayManageViewSets()) menu->AppendItem_Unicode(moduleString(shell::Text::kManageViewSets), kCmd_ManageViewSets);
  if (!viewSetButton_) return;
  viewSetButton_->SetHelpString(CXString::formatted(moduleString(shell::Text::kViewSetNamed), viewSetName_));
  if (current > 0) viewSetButton_->SetPopupValue(menu->GetItemFromCommand(current));
}

void CGenericSubView::OnViewSetChosen(int32_t item, int32_t previousItem, ZT_Menu* menu) {
  const int32_t command = menu->GetCommand(static_cast<int16_t>(item));
  if (command == kCmd_ManageViewSets) {
    // The entry for managing is not a view set, so the button goes back to the item it had.
    if (viewSetButton_) viewSetButton_->SetPopupValue(previousItem);
    const CXString kind = GetViewSetKindName();
    CPreferences::ShowPrefs(kViewSetsPage, &viewSetName_, &kind);
  } else if (command > 0) {
    // The name is read from the item itself, as its place in the sorted menu says nothing about
    // its place in the window's list. It must be set before ApplyViewSet, where a subclass can ask
    // for it.
    menu->GetItemTextIdx_Unicode(static_cast<uint16_t>(item), &viewSetName_);
    ApplyViewSet();
    if (viewSetButton_)
      viewSetButton_->SetHelpString(CXString::formatted(moduleString(shell::Text::kViewSetNamed), viewSetName_));
  }
}

// ---- Following the window

void CGenericSubView::ListenForMessage(ZT_Message& message) {
  const auto followed = followsRecords_ ? kMessageType_RecordSelection : kMessageType_CategorySelection;
  // A frozen view does not even note the change. The message still goes on to the base class
  // below.
  if (message.GetType() == followed && !frozen_) updateNeeded_ = true;
  if (message.GetType() != kMessageType_Control || message.GetSender() != closeButton_) {
    return CUI_BaseView::ListenForMessage(message);
  }
  // Released before the question, as the user may decide to keep the view.
  closeButton_->SetValue(false, false);
  if (!MayLeaveContents()) return;
  // From the event loop, since the button is still at work.
  gui::post([this, alive = GetPlatformWindow()->weak()] {
    if (!alive.expired()) Close();
  });
}

void CGenericSubView::Close() {
  if (auto* toolTips = ZT_ToolTipsManager::Instance()) toolTips->HideToolTip();
  // Comes last, so that nothing here touches the view after the window has removed it.
  window_->RemovePanel(this);
}

// Only a change away from a known view counts: from A to B, or from A to none, asks for an update,
// while the first view seen is just remembered. The old pointer is compared but never followed, so
// its view may be gone by then.
void CGenericSubView::FollowRecordView() {
  if (!tracksRecordView_) return;
  const CRecordView* current = window_->GetCurrentRecordView();
  const CRecordView* previous = std::exchange(lastRecordView_, current);
  if (previous && previous != current) updateNeeded_ = true;
}

// Only asks for the redraw. The flag stays set until Update runs, so nothing is lost while the
// pause lasts or the collection is not open.
void CGenericSubView::OnIdleSelf(ZT_Event&) {
  FollowRecordView();
  const bool due = std::chrono::steady_clock::now() - lastUpdate_ >= kLeastRedrawPause;
  if (updateNeeded_ && due && window_->IsCollectionOpen()) DoRefresh();
}

void CGenericSubView::GoOn() {
  // It was fetched over the earlier connection; the next Update fetches it anew.
  firstRecord_ = nullptr;
  RequireUpdate();
}

// Returns early without touching the flag while the window is closed or cut off, so that the
// update is made up for later. After that the flag is cleared first: a change that arrives during
// the update asks for another one.
bool CGenericSubView::Update() {
  if (!window_ || !window_->IsCollectionOpen() || window_->IsCutOff()) return false;
  FollowRecordView();
  if (!std::exchange(updateNeeded_, false)) return false;
  bool updated = MayLeaveContents();
  // Before the fields are cleared, so a frozen view keeps its record and name.
  if (frozen_) return updated;
  firstName_.clear();
  firstRecord_ = nullptr;
  selectionCount_ = 0;
  const CRecordView* records = window_->GetCurrentRecordView();
  if (!followsRecords_) {
    updated = updated && UpdateContents();
  } else if (records && records->IsVisible()) {
    selectionCount_ = records->GetCollectionData()->CountSelected();
    // With nothing selected there is nothing to read, but UpdateContents still runs, with a count
    // of 0 and no record, so that a subclass can show the empty state. If MayLeaveContents
    // refused, neither is called.
    const bool reads = readsFirstRecord_ && selectionCount_ > 0;
    updated = updated && (!reads || ReadSelection(*records)) && UpdateContents();
  }
  // Set after failures too, so that a failing update is not repeated at once by idling.
  lastUpdate_ = std::chrono::steady_clock::now();
  return updated;
}

// Asks for one record at most, however many are selected. False means that there was none or that
// reading failed.
bool CGenericSubView::ReadSelection(const CRecordView& view) {
  const CCollectionData& data = *view.GetCollectionData();
  const auto selected = data.GetSelectedRecords(1);
  const auto record = selected.empty() ? nullptr : data.GetAssetTag(selected.front());
  if (!record) return false;
  firstRecord_ = record;
  const auto values = firstRecord_.as<IAssetInformation>();
  bool named = false;
  // A record without a name is no failure; firstName_ then stays as Update has left it, empty.
  return values && SUCCEEDED(values->hasValue(record_field_uid::kRecordName, &named)) &&
         (!named || SUCCEEDED(values->getString(record_field_uid::kRecordName, &firstName_)));
}
