// The commands, keys and menu of a preview view.
#include <algorithm>

#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/info_window.h"
#include "apps/folionix/preview/preview_commands.h"
#include "apps/folionix/preview/preview_pixmap_view.h"
#include "apps/folionix/preview/preview_view.h"
#include "apps/folionix/preview/preview_window.h"
#include "apps/folionix/preview/window_commands.h"
#include "apps/folionix/print/print_commands.h"
#include "apps/folionix/records/record_menu.h"
#include "apps/folionix/records/record_operations.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/command_state.h"
#include "base/resources/module_resources.h"
#include "base/settings/prefs.h"
#include "base/util/scope_guard.h"
#include "framework/events/event.h"
#include "ui/menus/menu.h"
#include "ui/menus/menu_loader.h"
#include "ui/toolbar/toolbar.h"

namespace {

constexpr int32_t kContextMenuID = 340;
constexpr char kWheelPreference[] = "PreviewWndWheelNav";
/// Nobody sees a picture, judges it and presses two keys within that time.
constexpr std::chrono::milliseconds kShortestJudgement{400};

// These go to whatever is shown, the movie or the picture, through `ContentCommander`. `CanDo` is
// not asked about them.
constexpr int32_t kContentCommands[] = {kCmd_Copy,
                                        kCmd_SelectAll,
                                        kCmd_DeselectAll,
                                        kCmd_LargePreview,
                                        kCmd_MediumPreview,
                                        kCmd_SmallPreview,
                                        kCmd_FitPicture,
                                        kCmd_FitWidth,
                                        kCmd_FitHeight,
                                        kCmd_ZoomIn,
                                        kCmd_ZoomOut,
                                        kCmd_ActualSize,
                                        kCmd_RotateLeft,
                                        kCmd_RotateRight,
                                        kCmd_Rotate180,
                                        kCmd_PreviewHelp,
                                        kCmd_PreviewFirstPage,
                                        kCmd_PreviewPreviousPage,
                                        kCmd_PreviewNextPage,
                                        kCmd_PreviewLastPage};

bool isForContent(int32_t command) {
  return isPrintCommand(command) || std::ranges::count(kContentCommands, command) > 0;
}
// Both range tests rest on the order of the command numbers. A command numbered between the first
// and the last step counts as a step, so a new one must not be put there unless `GoToRecord` knows
// it.
bool isStep(int32_t command) { return command >= kCmd_PreviewFirstRecord && command <= kCmd_PreviewLastRecord; }
bool isMark(int32_t command) { return command >= kCmd_LabelFirst && command <= kCmd_RatingLast; }

// The order of the tests matters. Zoom characters are looked for first, then other characters are
// let go, and only then are the codes of navigation keys compared, so that a typed character with
// the same code is not taken for one of them.
std::optional<int32_t> commandOfKey(uint16_t key, const ZT_Event& event) {
  if (key == u'+' || key == u'=') return kCmd_ZoomIn;
  if (key == u'-') return kCmd_ZoomOut;
  if (event.IsCharacter()) return std::nullopt;
  if (key == gui::kKeyHome) return kCmd_PreviewFirstRecord;
  if (key == gui::kKeyPageUp) return kCmd_PreviewPreviousRecord;
  if (key == gui::kKeyPageDown) return kCmd_PreviewNextRecord;
  if (key == gui::kKeyEnd) return kCmd_PreviewLastRecord;
  return std::nullopt;
}

}  // namespace

// There are three answers. Nothing means that the command is not the view's and goes on to the
// base class, false that it is the view's but can't be carried out now, and true that it can. Menu
// status and execution both ask here, so they agree.
std::optional<bool> COrvidPreviewView::CanDo(int32_t command) const {
  switch (command) {
    // These are refused rather than left unanswered. `DoMenuCommand` then reports them as handled,
    // and they do not travel on to another commander while the user looks at the preview.
    case kCmd_Undo:
    case kCmd_Cut:
    case kCmd_Paste:
    case kCmd_Clear:
    case kCmd_RemoveFromCollection:
      return false;
    case kCmd_PreviewFirstRecord:
    case kCmd_PreviewLastRecord: {
      // Without wrapping, the first record leads to itself, and so does the last. The comparison
      // disables the button there.
      const auto end = FindRecord(command, /*wrap=*/false);
      return end && end != record_;
    }
    case kCmd_PreviewPreviousRecord:
      return FindNeighbours().before >= 0;
    case kCmd_PreviewNextRecord:
      // `after` is a position, and one equal to the count lies past the end. With 5 records, 4
      // enables the command and 5 does not.
      return FindNeighbours().after < GetData().CountRecords();
    case kCmd_OpenRecordInfo:
      // In a collection window the record is the selected one, which that window knows about.
      if (!window_) return std::nullopt;
      return record_ && !fullScreen_;
    case kCmd_SaveChanges:
      if (!window_) return std::nullopt;
      return !fullScreen_ && info::hasEdits(window_->GetOwner());
    default:
      break;
  }
  // An empty record stands in when none is shown, because the operation must be recognized even
  // then. The test of `record_` below still refuses it.
  const auto available = record_operations::isAvailable(command, GetData(), record_.value_or(tRecordRec()));
  if (!available) return std::nullopt;
  // Other programs and dialogs would open behind the full screen.
  return *available && record_ && (isMark(command) ? mayModify_ : !fullScreen_);
}

// Example: the clock moves from A to B, and B has been visible for 250 ms when a rating key is
// pressed. The rating goes to A. After 600 ms it goes to B. While B can't be seen yet,
// `seenSince_` is empty and A is meant as well. Without a step by the clock it is always the shown
// record.
const std::optional<tRecordRec>& COrvidPreviewView::GetJudgedRecord() const {
  const bool isSeen = seenSince_ && std::chrono::steady_clock::now() - *seenSince_ > kShortestJudgement;
  return beforeClock_ && !isSeen ? beforeClock_ : record_;
}

/// Whoever saves here has done with the photo that he has described, and looks at this one.
void COrvidPreviewView::SaveDescription() {
  // Saving may close the window and delete this view with it. Nothing of the view may be touched
  // afterwards until the weak handle has been asked.
  const auto alive = GetPlatformWindow()->weak();
  info::handleCommand(window_->GetOwner(), kCmd_SaveChanges);
  if (!alive.expired() && record_) SelectAfter(record_);
}

// To be called only after `CanDo` has answered true. That guarantees a window for saving and for
// the info window, and a record for everything but saving, which is why saving is dealt with
// before `record_` is dereferenced.
void COrvidPreviewView::DoOnRecord(int32_t command) {
  if (command == kCmd_SaveChanges) return SaveDescription();
  // While the user is asked something, the view may move on.
  const tRecordRec record = isMark(command) ? *GetJudgedRecord() : *record_;
  if (command == kCmd_OpenRecordInfo) {
    CInfoWindow::OpenInfoWindow(window_->GetOwner(), LayoutKind::kRecords, {record});
    return;
  }
  // `UpdateRecords` gets this as a callback, so it captures a copy of the record and a weak handle
  // to the window. It reloads only if the window still exists, a picture is shown and the user has
  // not gone to another record meanwhile.
  const auto reload = [this, record, alive = GetPlatformWindow()->weak()] {
    if (!alive.expired() && !movie_ && record_ == record) GoToRecord(kReload);
  };
  if (const auto update = record_operations::updateOf(command)) {
    if (CCollectionWindow* owner = CCollectionWindow::Containing(&recordView_)) {
      owner->UpdateRecords(owner->WithOwnIDs(GetData(), {record}), *update, reload);
    }
    return;
  }
  // Unsaved edits are settled first. If that fails, the operation is not started at all.
  if (!info::settleEditsBefore(command, CCollectionWindow::Containing(&recordView_))) return;
  record_operations::run(command, GetData(), record);
  reload();
}

int16_t COrvidPreviewView::DoMenuCommand(int32_t command) {
  // Until the picture view exists there is no content to ask, and the base class answers.
  if (!pixmapScrollView_) return ZT_M_Commander::DoMenuCommand(command);
  if (isForContent(command)) {
    // What the content does not know comes back here.
    if (std::exchange(offeringCommand_, false)) return kCommandNotHandled;
    const auto alive = GetPlatformWindow()->weak();
    // The flag breaks a circle. A movie that does not know the command passes it up the chain of
    // commanders, which leads back here. The second call finds the flag set, clears it and answers
    // that the command is not handled, instead of offering it to the movie again.
    offeringCommand_ = movie_ != nullptr;
    const int16_t answer = ContentCommander().DoMenuCommand(command);
    // The command may have closed the window, and then the flag is gone too.
    if (!alive.expired()) offeringCommand_ = false;
    return answer;
  }
  const auto possible = CanDo(command);
  if (!possible) return ZT_M_Commander::DoMenuCommand(command);
  // An impossible command does nothing but still counts as handled, so that no other commander
  // carries it out.
  if (*possible) isStep(command) ? GoToRecord(command) : DoOnRecord(command);
  return kCommandHandled;
}

void COrvidPreviewView::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  if (!pixmapScrollView_) return ZT_M_Commander::UpdateMenuStatus(command, enabler);
  if (isForContent(command)) {
    // The same guard as in `DoMenuCommand`, but set for pictures too. A nested call leaves the
    // flag set and returns, and the outer one clears it.
    if (std::exchange(offeringCommand_, true)) return;
    ContentCommander().UpdateMenuStatus(command, enabler);
    offeringCommand_ = false;
  } else if (const auto possible = CanDo(command)) {
    *possible ? enabler->EnableMenuCommand(command) : enabler->DisableMenuCommand(command);
    // The text is chosen by the distance from the first step command, which itself gets 0.
    if (isStep(command)) SetMenuCommandText(enabler, command, command - kCmd_PreviewFirstRecord, true);
  } else {
    ZT_M_Commander::UpdateMenuStatus(command, enabler);
  }
}

void COrvidPreviewView::UpdateButtons(CUI_Toolbar& toolbar, ZT_M_Commander& commander) {
  for (int32_t index = 0; index < toolbar.countButtons(); ++index) {
    CUI_AbstractToolbarButton* item = nullptr;
    // Places without an item, and items that are not plain buttons, keep their state.
    if (!toolbar.getButton(index, &item) || !item->getButton()->isButton()) continue;
    CommandState(item->getButton()->command, &commander).enabled ? item->enableButton() : item->disableButton();
  }
}

// Keys take the way of the menu commands and so obey the same conditions. A recognized key is used
// up even if its command is impossible, such as Home on the first record.
bool COrvidPreviewView::OnKeyDown(uint16_t key, const ZT_Event& event) {
  const auto command = commandOfKey(key, event);
  if (!command) return ZT_M_Commander::OnKeyDown(key, event);
  DoMenuCommand(*command);
  return true;
}

bool COrvidPreviewView::OnWheel(int32_t delta) {
  if (!window_) return false;
  // In full screen the wheel steps if the picture fits, since there is nothing to scroll.
  // Otherwise it steps only if the preference says so.
  if (!(fullScreen_ && !GetPixmapView().NeedsScrolling()) && !CPrefs().getPrefBool(kWheelPreference, false))
    return false;
  GoToRecord(delta < 0 ? kCmd_PreviewNextRecord : kCmd_PreviewPreviousRecord);
  return true;
}

ZT_Ref<ZT_Menu> COrvidPreviewView::MakeContextMenu() const {
  // The setting is shared by all loading of menus, so the guard puts the former value back on each
  // way out, also when loading fails.
  const ScopeGuard restore(
      [previous = createAcceleratorsWhileLoading(false)] { createAcceleratorsWhileLoading(previous); });
  const CUI_MenuPtr loaded = new CUI_Menu;
  if (!loadMenuFromXML(fullScreen_ ? "Menu Context Preview Full" : "Menu Context Preview", &GetModuleRsrcFile()->module,
                       kContextMenuID, loaded.get(), MenuKind::kPopup)) {
    return nullptr;
  }
  ZT_Ref<ZT_Menu> menu = new ZT_Menu;
  menu->CreateNewPlatformMenu(0, {});
  menu->GetMenuHandle()->items = loaded->getZTMenu()->GetMenuHandle()->items;
  menu->AppendSeperator();
  addRatingAndLabelMenus(*menu, GetData());
  return menu;
}

// The menu is built anew each time, because its resource depends on full screen and its rating and
// label menus on the collection's data.
ZT_Menu* COrvidPreviewView::GetContextMenu(const ZT_Point& point) {
  AttachContextMenu(MakeContextMenu().get());
  return ZT_View::GetContextMenu(point);
}
