#include "apps/folionix/info/info_window.h"

#include <algorithm>

#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/controls/choice_popup.h"
#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/info_view.h"
#include "apps/folionix/info/template_button.h"
#include "apps/folionix/info/texts.h"
#include "apps/folionix/preview/preview_texts.h"
#include "apps/folionix/preview/preview_window.h"
#include "apps/folionix/preview/window_commands.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "apps/folionix/shell/front_window.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/settings/prefs.h"
#include "base/system/desktop.h"
#include "framework/commander/commands.h"
#include "framework/controls/popup_menu.h"
#include "framework/menus/menu_enabler.h"
#include "framework/windows/desktop.h"
#include "model/session/pictara_session.h"
#include "platform/gui/input.h"
#include "platform/gui/screen.h"
#include "services/preferences/application_preferences.h"
#include "services/preferences/preferences.h"
#include "ui/helpers/windows.h"
#include "ui/toolbar/toolbar.h"

namespace {

constexpr int32_t kMostWindows = 50;
constexpr int32_t kMostStackSteps = 10;
constexpr ZT_Size kSmallestSize(400, 200);
constexpr int32_t kToolbarHeight = 37;
constexpr ZT_Size kPopupSize(160, 24);
constexpr int32_t kGap = 6;
constexpr int32_t kDefaultLabelWidth = 150;
constexpr char kLabelWidthPreference[] = "InfoWindowDividerWidth";
constexpr char kHelpTopic[] = "w_info";
constexpr std::chrono::milliseconds kTickInterval{100};

static_assert(sizeof(CInfoWindow::Placement) == 20);

/// In the order of their opening.
std::vector<CInfoWindow*>& openWindows(LayoutKind kind) {
  static std::vector<CInfoWindow*> records;
  static std::vector<CInfoWindow*> categories;
  return kind == LayoutKind::kRecords ? records : categories;
}

const char* placementPreference(LayoutKind kind) {
  return kind == LayoutKind::kRecords ? "AssetInformationRect7" : "CategoryInformationRect7";
}

/// Answers true when the preferences cannot be read.
bool prefers(const CCollectionWindow& owner, bool (CModulePreferences::*option)() const) {
  CRefPtr<CPreferences> preferences;
  CRefPtr<CApplicationPreferences> application;
  return !owner.GetSession()->getPreferences(preferences.out()) ||
         !preferences->getApplicationPreferences(application.out()) || (application.get()->*option)();
}

ZT_S_WindowProperty propertyFor(const CCollectionWindow& owner, LayoutKind kind, const CInfoWindow::Placement& place) {
  ZT_S_WindowProperty property({{place.left, place.top}, {place.width, place.height}}, kWindowLayer_Regular);
  property.minSize = kSmallestSize;
  if (prefers(owner, kind == LayoutKind::kRecords ? &CModulePreferences::getRecordInfoWindowAlwaysOnTop
                                                  : &CModulePreferences::getCategoryInfoWindowAlwaysOnTop)) {
    property.SetType(kWindowKind_Palette);
    property.style |= kWindowStyle_SizingBorder;
  }
  return property;
}

}  // namespace

// ---- Opening

int32_t CInfoWindow::Count() {
  return static_cast<int32_t>(openWindows(LayoutKind::kRecords).size() + openWindows(LayoutKind::kCategories).size());
}

CInfoWindow::Placement CInfoWindow::GetPlacement(LayoutKind kind) {
  const gui::Rect screen = workAreaOfMainWindow();
  Placement first;
  first.left += screen.left;
  first.top += screen.top;
  if (openWindows(kind).empty()) {
    Placement saved;
    if (CPrefs().getPrefBinary(placementPreference(kind), &saved, sizeof saved) != sizeof saved) return first;
    ZT_Point corner(saved.left, saved.top);
    AdjustWindowPosToScreen(nullptr, &corner);
    const int32_t width = std::clamp<int32_t>(saved.width, kSmallestSize.Width(), INT16_MAX);
    const int32_t height = std::clamp<int32_t>(saved.height, kSmallestSize.Height(), INT16_MAX);
    const gui::Rect room = gui::workAreaAround(gui::Rect::at({corner.h(), corner.v()}, {width, height}));
    return {saved.state, corner.h(), corner.v(), std::min(width, room.width()),
            std::min(height, room.height() - gui::titleBarHeight())};
  }
  const ZT_Desktop& desktop = *ZT_Desktop::Instance();
  const CInfoWindow& last = *openWindows(kind).back();
  const ZT_Point corner = last.GetSavableLocation() + desktop.GetStackOffset();
  const ZT_Size size = last.GetSize();
  const bool fits = corner.v() < first.top + kMostStackSteps * desktop.GetStackOffset().v() &&
                    corner.h() + size.Width() <= screen.right && corner.v() + size.Height() <= screen.bottom;
  return {Placement::kNormal, fits ? corner.h() : first.left, fits ? corner.v() : first.top, size.Width(),
          size.Height()};
}

CInfoWindow* CInfoWindow::OpenInfoWindow(CCollectionWindow& owner, LayoutKind kind, std::vector<tRecordRec> items) {
  for (CInfoWindow* window : openWindows(kind)) {
    if (&window->owner_ != &owner || window->infoView_->GetShownItems().ids() != items) continue;
    window->Select();
    return window;
  }
  if (Count() >= kMostWindows) {
    reportError(info::InfoError::kTooManyWindows);
    return nullptr;
  }
  const Placement placement = GetPlacement(kind);
  auto* window = new CInfoWindow(owner, kind, placement);
  window->infoView_->ShowRecords(std::move(items));
  window->Show();
  if (placement.state == Placement::kMaximized) window->SetWindowState(gui::WindowState::kMaximized);
  window->Select();
  SwitchTarget(window->infoView_);
  // Last, since selecting a window restores it.
  if (placement.state == Placement::kMinimized) window->SetWindowState(gui::WindowState::kMinimized);
  return window;
}

void CInfoWindow::OpenForSelection(CCollectionWindow& owner, LayoutKind kind) {
  std::vector<tRecordRec> selected = CInfoView::SelectionOf(owner, kind);
  if (selected.empty() ||
      prefers(owner, kind == LayoutKind::kRecords ? &CModulePreferences::getRecordShowAllInOneWindow
                                                  : &CModulePreferences::getCategoryShowAllInOneWindow)) {
    OpenInfoWindow(owner, kind, std::move(selected));
    return;
  }
  std::ranges::all_of(selected, [&](const tRecordRec& item) { return OpenInfoWindow(owner, kind, {item}) != nullptr; });
}

CInfoWindow::CInfoWindow(CCollectionWindow& owner, LayoutKind kind, const Placement& placement)
    : ZT_Window(owner.GetSuperCommander(), propertyFor(owner, kind, placement), {}),
      owner_(owner),
      kind_(kind),
      placement_(placement),
      recordView_(owner.GetCurrentRecordView()),
      ownersViewSet_(owner.GetFirstRecordView()->GetCurrentViewSetName()) {
  CXString viewSet = ownersViewSet_;
  if (kind == LayoutKind::kCategories)
    viewSet = owner.GetCategoryView() ? owner.GetCategoryView()->GetViewSetName() : u"";
  infoView_ =
      new CInfoView(this, this, {0, kToolbarHeight, GetSize().Width(), GetSize().Height()}, owner, kind, viewSet,
                    static_cast<int32_t>(CPrefs().getPrefInteger(kLabelWidthPreference, kDefaultLabelWidth)));
  infoView_->GetContents().AddListener(this);
  infoView_->GetContents().FollowBeforeInput([this] {
    // A window that shows something else has been opened for that.
    const bool isSelected =
        kind_ == LayoutKind::kRecords && infoView_->GetShownItems().ids() == owner_.GetSelectedRecords(2);
    selectionChanged_ |= isSelected && CPreviewWindow::SelectSeenRecord(owner_);
    FollowSelection();
  });
  CreateToolbar();
  owner.AddListener(this);
  openWindows(kind).push_back(this);
  ticker_.start(kTickInterval);
}

void CInfoWindow::CreateToolbar() {
  const int32_t width = GetSize().Width();
  toolbar_ = new CUI_Toolbar(this, this, {0, 0, width, kToolbarHeight}, "InfoToolbar", {}, &GetModuleRsrcFile()->module,
                             false);
  toolbar_->SetBindings({.left = true, .top = true, .right = true});
  toolbar_->SetCommandHandler(infoView_);
  toolbar_->LoadButtons();

  int32_t right = width;
  const auto place = [&right](ZT_Pane& pane) {
    right -= pane.Width() + kGap;
    pane.SetLocation({right, (kToolbarHeight - pane.Height()) / 2}, true);
    pane.SetBindings({.top = true, .right = true});
  };
  viewSetPopup_ = makeChoicePopup(toolbar_, kPopupSize, this);
  for (const CXString& name : owner_.GetViewSetNames(kind_ == LayoutKind::kRecords)) viewSetNames_.push_back(name);
  setChoices(*viewSetPopup_, viewSetNames_);
  viewSetPopup_->SetHelpString(moduleString(PreviewText::kViewSetHelp), kHelpString_ShowToolTip);
  ShowViewSetName();
  place(*viewSetPopup_);
  if (kind_ == LayoutKind::kRecords && CTemplateButton::HasChoice(owner_.GetSession())) {
    place(*new CTemplateButton(toolbar_, infoView_->GetContents()));
  }
}

// ---- Keeping up

void CInfoWindow::ShowViewSetName() {
  const auto found = std::ranges::find(viewSetNames_, infoView_->GetViewSetName());
  viewSetPopup_->SetControlVal(
      static_cast<int16_t>(found == viewSetNames_.end() ? 1 : found - viewSetNames_.begin() + 1), false);
}

bool CInfoWindow::SharesViewSet() const {
  const auto preferences = infoView_->GetContents().GetPreferences();
  return kind_ == LayoutKind::kRecords && preferences && preferences->getSynchViewSets();
}

void CInfoWindow::OnViewSetPopupChanged() {
  const CXString name = viewSetPopup_->GetSelectionAsString_Unicode();
  if (infoView_->SwitchViewSet(name) && SharesViewSet()) owner_.GetFirstRecordView()->SwitchViewSet(name);
  ShowViewSetName();
}

void CInfoWindow::FollowViewSet() {
  const CXString name = owner_.GetFirstRecordView()->GetCurrentViewSetName();
  if (std::exchange(ownersViewSet_, name) == name || !SharesViewSet()) return;
  infoView_->SwitchViewSet(name);
  ShowViewSetName();
}

void CInfoWindow::UpdateTitle() {
  SetTitle_Unicode(infoView_->BuildTitle() +
                   CXString::formatted(moduleString(info::Text::kTitleSuffix), owner_.GetCollectionTitle()));
}

void CInfoWindow::ListenForMessage(ZT_Message& message) {
  if (!infoView_) return;
  if (message.GetSender() == &infoView_->GetContents()) {
    UpdateTitle();
  } else if (message.GetSender() == viewSetPopup_) {
    OnViewSetPopupChanged();
  } else if (message.GetSender() == &owner_) {
    const bool records = kind_ == LayoutKind::kRecords;
    // What the connection takes away and brings back, nobody has selected.
    const bool isSelected = !owner_.IsCutOff() && !owner_.BringsSelectionBack();
    selectionChanged_ |=
        isSelected && message.GetType() == (records ? kMessageType_RecordSelection : kMessageType_CategorySelection);
  }
}

void CInfoWindow::NotePlacement() {
  if (IsWindowMaximized() || IsWindowMinimized()) {
    placement_.state = IsWindowMaximized() ? Placement::kMaximized : Placement::kMinimized;
    return;
  }
  const ZT_Point corner = GetSavableLocation();
  placement_ = {Placement::kNormal, corner.h(), corner.v(), GetSize().Width(), GetSize().Height()};
}

void CInfoWindow::OnTick() {
  NotePlacement();
  UpdateGoToButtons();
  // A press may be the start of a drag to this window, whose items must stay meanwhile.
  if (infoView_->GetContents().IsBusy() || CInfoContents::WaitsForRun() || (gui::currentKeyState() & gui::kLeftButton))
    return;
  FollowViewSet();
  if (!infoView_->GetContents().IsBeingTyped()) FollowSelection();
}

void CInfoWindow::FollowSelection() {
  // Another record view has its own selection, which nobody has changed when the keyboard goes there.
  if (kind_ == LayoutKind::kRecords && owner_.IsCollectionOpen()) {
    const CRecordView* current = owner_.GetCurrentRecordView();
    selectionChanged_ |= std::exchange(recordView_, current) != current;
  }
  if (!owner_.IsCutOff() && !infoView_->GetContents().HoldsItems() && std::exchange(selectionChanged_, false))
    infoView_->SyncToSelection(false);
}

void CInfoWindow::UpdateGoToButtons() {
  for (const int32_t command : {kCmd_FirstItem, kCmd_PreviousItem, kCmd_NextItem, kCmd_LastItem, kCmd_SaveChanges}) {
    CUI_AbstractToolbarButton* button = nullptr;
    if (!toolbar_->getButtonByID(command, &button)) continue;
    const bool enabled = !infoView_->GetContents().IsBusy() && infoView_->CanDo(command).value_or(false);
    enabled ? button->enableButton() : button->disableButton();
  }
}

// ---- Commands

int16_t CInfoWindow::DoMenuCommand(int32_t command) {
  if (infoView_ && infoView_->CanDo(command)) return infoView_->DoMenuCommand(command);
  if (infoView_ && doOwnersCommand(owner_, command)) return kCommandHandled;
  // Otherwise the words would be typed into a field here.
  if (command == kCmd_QuickSearch) return owner_.DoMenuCommand(command);
  if (command == kCmd_WindowHelp || command == kCmd_Help) {
    CApplicationMgr().ShowHelp(kHelpTopic);
    return kCommandHandled;
  }
  return ZT_Window::DoMenuCommand(command == kCmd_CloseWindow ? kCmd_Close : command);
}

void CInfoWindow::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  const bool isAlwaysThere = command == kCmd_CloseWindow || command == kCmd_WindowHelp || command == kCmd_QuickSearch;
  if (isAlwaysThere) return enabler->EnableMenuCommand(command);
  if (infoView_ && infoView_->CanDo(command)) return infoView_->UpdateMenuStatus(command, enabler);
  if (!updateOwnersCommand(command, enabler)) ZT_Window::UpdateMenuStatus(command, enabler);
}

bool CInfoWindow::OnKeyDown(uint16_t key, const ZT_Event& event) {
  if (key == gui::kKeyTab && infoView_) {
    SwitchTarget(&infoView_->GetContents());
    return true;
  }
  if (key != gui::kKeyEscape) return ZT_Window::OnKeyDown(key, event);
  DoClose();
  return true;
}

// ---- Closing

void CInfoWindow::Activate() {
  ZT_Window::Activate();
  shell::noteInFront(owner_);
}

bool CInfoWindow::OKToCloseWindow() { return !infoView_ || infoView_->GetContents().ConfirmSaveChanges(); }

void CInfoWindow::CloseForOwner() {
  Detach();
  if (!IsClosing()) DoClose();
}

void CInfoWindow::CleanupWindowContent() {
  // The view may still be handling the key that has closed the window, so it goes later.
  Retire();
  CleanupWindowContentFinished();
}

void CInfoWindow::Retire() {
  ticker_.stop();
  if (std::erase(openWindows(kind_), this) == 0) return;
  CPrefs().setPrefInteger(kLabelWidthPreference, infoView_->GetContents().GetLabelWidth());
  NotePlacement();
  if (openWindows(kind_).empty()) CPrefs().setPrefBinary(placementPreference(kind_), &placement_, sizeof placement_);
}

void CInfoWindow::Detach() {
  Retire();
  delete std::exchange(infoView_, nullptr);
}

CInfoWindow::~CInfoWindow() { Detach(); }
