/*
 * Puts an information view under a header with a Save button and keeps it on the window's selected
 * records or categories. `initialize` builds the parts; until then `infoView_` is null. A changed
 * selection is followed in idle time and before input reaches the view, both through
 * `FollowSelection`, which lets `MayLeaveContents` pass and leaves the question about edits to
 * `SyncToSelection`. Choosing another view set asks at once. The label width goes into the layout
 * and, in `finalize`, into the preferences.
 */
#include "apps/folionix/info/info_sub_view.h"

#include "apps/folionix/controls/status_item.h"
#include "apps/folionix/info/info_view.h"
#include "apps/folionix/info/template_button.h"
#include "apps/folionix/info/texts.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/resources/module_resources.h"
#include "base/settings/prefs.h"
#include "base/values/pack_access.h"
#include "framework/controls/push_button.h"
#include "platform/gui/input.h"
#include "ui/views/layout_keys.h"
#include "ui/views/view_factory.h"

using info::Text;

namespace {

// Saved layouts carry these IDs, and the constructor that reads a layout takes any but this one
// for categories. With another value here, a stored record panel would come back as one for
// categories.
constexpr GUID kRecordViewID = "2FBBA4F5-7D08-45B6-B693-5417F5B8F54A"_guid;
constexpr GUID kCategoryViewID = "ED6E7AC0-340A-4065-9185-ADACF53BA87F"_guid;
constexpr FourCC kDividerKey = "DVIV"_fcc;
constexpr int32_t kDefaultDividerWidth = 150;
constexpr ZT_Size kSmallestSize(240, 90);
constexpr int32_t kSaveButtonWidth = 52;
constexpr int32_t kSaveButtonHeight = 20;

class CInfoSubViewFactory final : public CUI_ViewFactory {
  bool createFromLayout(ZT_View* superview, IPack* record, CUI_BaseView** panel) override {
    if (packs::find<FourCC>(record, layout::kClass) != CInfoSubView::kClass) return false;
    *panel = new CInfoSubView(superview, record);
    return true;
  }
} factory;

}  // namespace

GUID CInfoSubView::ViewID(LayoutKind kind) { return kind == LayoutKind::kRecords ? kRecordViewID : kCategoryViewID; }

CInfoSubView::CInfoSubView(LayoutKind kind, ZT_View* superview, const ZT_Size& size)
    : CGenericSubView(superview, kClass, size) {
  TakeKind(kind);
}

CInfoSubView::CInfoSubView(ZT_View* superview, IPack* layout) : CGenericSubView(superview, layout) {
  TakeKind(id_ == kRecordViewID ? LayoutKind::kRecords : LayoutKind::kCategories);
}

void CInfoSubView::finalize() {
  if (infoView_) CPrefs().setPrefInteger(DividerPreference(), infoView_->GetContents().GetLabelWidth());
  // The width has to be read before this. The member is cleared before the view's destructor runs,
  // so that nothing called from there meets a half-destroyed view.
  delete std::exchange(infoView_, nullptr);
}

void CInfoSubView::OnSubPaneRemoved(ZT_Pane* pane) {
  if (pane == infoView_) infoView_ = nullptr;
  CGenericSubView::OnSubPaneRemoved(pane);
}

void CInfoSubView::TakeKind(LayoutKind kind) {
  id_ = ViewID(kind);
  followsRecords_ = recordKind_ = tracksRecordView_ = kind == LayoutKind::kRecords;
  readsFirstRecord_ = false;
}

const char* CInfoSubView::DividerPreference() const {
  return recordKind_ ? "MiniInfoViewDividerWidth" : "MiniCatInfoViewDividerWidth";
}

bool CInfoSubView::initialize() {
  if (infoView_) return true;
  if (!CGenericSubView::initialize()) return false;
  // A width in the layout goes first, then the one remembered for this kind of panel, then 150.
  const auto remembered = static_cast<int32_t>(CPrefs().getPrefInteger(DividerPreference(), kDefaultDividerWidth));
  ZT_Rect area = getViewContentRect();
  area.SetTop(area.top() + CStatusItem::UsualHeight());
  infoView_ = new CInfoView(this, window_, {area.GetLeftTop(), area.GetSize()}, *window_,
                            recordKind_ ? LayoutKind::kRecords : LayoutKind::kCategories, GetViewSetName(),
                            packs::find<int32_t>(layout_, kDividerKey).value_or(remembered));
  info::setShown(*infoView_, true);
  infoView_->GetContents().AddListener(this);
  // A click or a key right after a change of selection is meant for the new items, though idle
  // time has not come yet.
  infoView_->GetContents().FollowBeforeInput([this] { FollowSelection(); });
  AddButtons();
  UpdateHeaderText();
  return true;
}

void CInfoSubView::AddButtons() {
  if (recordKind_ && CTemplateButton::HasChoice(window_->GetSession())) {
    header_->AddEntry(new CTemplateButton(header_, infoView_->GetContents()));
  }
  const ZT_Size size(roomForText(kSaveButtonWidth), roomForText(kSaveButtonHeight));
  saveButton_ = new ZT_PushButton(header_, {ZT_ZERO_POINT, size}, moduleString(Text::kSave));
  saveButton_->SetHelpString(moduleString(Text::kSaveHelp), kHelpString_ShowToolTip);
  saveButton_->SetSuperCommander(infoView_);
  saveButton_->AddListener(this);
  saveButton_->Disable();
  header_->AddEntry(saveButton_);
}

bool CInfoSubView::GetLayout(IPack** layout) {
  // Before `initialize` there is no width to add, which is no failure.
  return CGenericSubView::GetLayout(layout) &&
         (!infoView_ || packs::put(*layout, kDividerKey, infoView_->GetContents().GetLabelWidth()));
}

ZT_Size CInfoSubView::GetMinSize() { return kSmallestSize; }

void CInfoSubView::OnViewSetChosen(int32_t item, int32_t previousItem, ZT_Menu* menu) {
  if (item != previousItem && MayLeaveContents()) CGenericSubView::OnViewSetChosen(item, previousItem, menu);
}

void CInfoSubView::ApplyViewSet() {
  infoView_->SwitchViewSet(GetViewSetName());
  window_->MarkChanged();
}

bool CInfoSubView::MayLeaveContents() {
  return following_ || !infoView_ || infoView_->GetContents().ConfirmSaveChanges();
}

bool CInfoSubView::UpdateContents() {
  // Cleared before the view is synchronized, so that `MayLeaveContents` asks again if it is called
  // from there.
  following_ = false;
  if (infoView_->GetContents().HoldsItems()) {
    RequireUpdate();
  } else {
    infoView_->SyncToSelection(true);
  }
  return true;
}

void CInfoSubView::OnIdleSelf(ZT_Event&) {
  if (!infoView_ || infoView_->GetContents().IsBusy() || CInfoContents::WaitsForRun()) return;
  const bool modified = infoView_->GetContents().IsModified();
  // The button's state also serves as the memory of what was last seen, so the menus are updated
  // only on a change.
  if (modified != saveButton_->IsEnabled()) {
    modified ? saveButton_->Enable() : saveButton_->Disable();
    ZT_M_Commander::UpdateMenus();
    // The edits may have outlived a change of selection, which is followed now.
    if (!modified) RequireUpdate();
  }
  // A press may be the start of a drag to this view, whose items must stay meanwhile.
  if ((gui::currentKeyState() & gui::kLeftButton) || infoView_->GetContents().IsBeingTyped()) return;
  FollowSelection();
}

void CInfoSubView::FollowSelection() {
  following_ = true;
  Update();
  // `UpdateContents` has done this already, unless `Update` did not get that far.
  following_ = false;
}

void CInfoSubView::UpdateHeaderText() {
  const ShownItems& shown = infoView_->GetShownItems();
  // A single item is named; otherwise the text gives the number, also for none.
  const auto item = shown.only();
  header_->SetText(item ? CXString::formatted(moduleString(Text::kOneItem), item->name())
                        : CXString::formatted(moduleString(recordKind_ ? Text::kSomeRecords : Text::kSomeCategories),
                                              static_cast<int32_t>(shown.size())));
}

void CInfoSubView::ListenForMessage(ZT_Message& message) {
  if (infoView_ && message.GetSender() == &infoView_->GetContents()) return UpdateHeaderText();
  if (!saveButton_ || message.GetSender() != saveButton_) return CGenericSubView::ListenForMessage(message);
  CInfoContents& contents = infoView_->GetContents();
  // A click takes the keyboard from the field, which is still the target.
  auto* const field = dynamic_cast<ZT_Pane*>(ZT_M_Commander::GetSafeCurrentTarget());
  if (field && contents.FindFocusedRow()) field->SetFocus(true);
  // `OnIdleSelf` disables the button once nothing is modified, so the keyboard must not stay
  // there. If the save does not succeed, the target is left as it is.
  if (contents.SaveChanges() && saveButton_->IsCurrentTarget()) ZT_M_Commander::SwitchTarget(infoView_);
}
