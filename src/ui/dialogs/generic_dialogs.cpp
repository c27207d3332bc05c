/*
 * Asks questions with up to four buttons and turns the button that ends them back into its label.
 * The public functions gather their arguments in a Question, which ask hands through runModally to
 * the dialog on the main thread; the caller waits meanwhile, so the dialog can keep references
 * instead of copies. Plain message boxes take a shorter path through ZT_Alert and do not count in
 * openDialogs.
 */
#include "ui/dialogs/generic_dialogs.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <thread>

#include "base/resources/module_resources.h"
#include "framework/app/environment.h"
#include "framework/controls/icon_pane.h"
#include "framework/dialogs/alert.h"
#include "framework/graphics/icon.h"
#include "platform/gui/kept_input.h"
#include "platform/gui/typing_guard.h"
#include "ui/dialogs/dialog.h"
#include "ui/dialogs/dialog_metrics.h"
#include "ui/dialogs/following_notice.h"
#include "ui/dialogs/modal_dialog.h"
#include "ui/dialogs/save_question.h"
#include "ui/helpers/drawing.h"
#include "ui/helpers/windows.h"

namespace {

enum Item : int32_t { kFirstButton = 1, kLastButton = 4, kMessageText = 5, kIconItem = 6 };
// The texts of kDlgOK to kDlgNo follow one another from kFirstStandardLabel: kDlgYes is 3, so
// textOf takes string 412 + 3 - 1 = 414.
enum StringID : int32_t { kWarningTitle = 405, kFirstStandardLabel = 412 };

constexpr std::pair<DialogIcon, int32_t> kIconNumbers[] = {
    {kDlgIconWarning, 101}, {kDlgIconQuestion, 102}, {kDlgIconError, 103}};

// A count, as one dialog can open over another: closing the upper one must not make dlgIsVisible
// answer false.
std::atomic<int32_t> openDialogs = 0;

struct Question {
  DialogIcon icon;
  const CXString& message;
  std::array<DialogLabel, kLastButton> labels;
  DialogLabel defaultLabel;
  const CXString* title;
  /// Of the program, for which closing the window stands when nobody is there any more. 0 when that decides nothing.
  int32_t unattendedButton = 0;

  // Takes 1 to 4 without a check, so whatever reaches EndDialog has to be one of these,
  // kDialogCancel included, and kDialogNotRun must be dealt with before.
  DialogLabel labelOf(int32_t button) const { return labels[button - kFirstButton]; }
  /// 0 when there is none.
  int32_t buttonWith(DialogLabel label) const {
    // Labels are equal only if both the standard label and the address of the text are. Asked for
    // kDlgNoButton, this finds the first unused place: 3 for a question with Yes and No.
    const auto found = std::ranges::find(labels, label);
    return found == labels.end() ? 0 : static_cast<int32_t>(found - labels.begin()) + kFirstButton;
  }
  /// With nothing to choose, Escape dismisses it too.
  bool isNotice() const {
    return labels[0] == kDlgOK && std::count(labels.begin() + 1, labels.end(), kDlgNoButton) == kLastButton - 1;
  }
  DialogLabel safeAnswer() const {
    return buttonWith(kDlgCancel) ? kDlgCancel : buttonWith(kDlgNo) ? kDlgNo : kDlgNoButton;
  }
};

CXString textOf(DialogLabel label) {
  return label.text ? *label.text : moduleString(kFirstStandardLabel + (label.standard - kDlgOK));
}

class CGenericDlgMainThread : public CUI_Dialog {
 public:
  explicit CGenericDlgMainThread(const Question& question)
      : CUI_Dialog(nullptr, "Dlg GenericDialog", nullptr), question_(question) {
    ++openDialogs;
  }
  ~CGenericDlgMainThread() override { --openDialogs; }

  bool InitDialog() override {
    ShowIcon();
    LayOutButtons();
    if (const int32_t button = question_.buttonWith(kDlgCancel)) SetCancelButton(button);
    if (question_.isNotice()) SetCancelButton(kFirstButton);
    // Without this case kDlgNoButton would make the first unused button the default.
    const int32_t preferred = question_.defaultLabel == kDlgNoButton ? 0 : question_.buttonWith(question_.defaultLabel);
    if (preferred != 0) SetDefaultButton(preferred);
    if (question_.title) GetWindow()->SetTitle_Unicode(*question_.title);
    SetMessageText(kMessageText, question_.message);
    FindAccelerators();
    return true;
  }

  void DoDialog(ZT_Message& message) override {
    CUI_Dialog::DoDialog(message);
    const int32_t item = message.GetMessage();
    const int32_t cancel = question_.buttonWith(kDlgCancel);
    // Has to come before the general case, which would cancel: a question from dlgAskToSave ends
    // here with button 1.
    if (GetWindow()->IsClosing() && question_.unattendedButton != 0 && gui::isUnattended()) {
      EndDialog(question_.unattendedButton);
    } else if (GetWindow()->IsClosing()) {
      EndDialog(cancel != 0 ? cancel : kDialogCancel);
    } else if (message.GetType() == kMessageType_Control && item >= kFirstButton && item <= kLastButton) {
      EndDialog(item);
    }
  }

 private:
  bool IsCancelled(int32_t result) const override { return question_.labelOf(result) == kDlgCancel; }

  void ShowIcon() {
    const auto* known = std::ranges::find(kIconNumbers, question_.icon, &std::pair<DialogIcon, int32_t>::first);
    auto* pane = GetItemPane<ZT_IconPane>(kIconItem);
    ZT_Icon* icon = nullptr;
    if (pane && known != std::end(kIconNumbers) && Load_ZT_Icon(known->second, GetModuleRsrcFile()->module, &icon)) {
      pane->SetIcon(icon);
    } else {
      ShowHideItem(kIconItem, false);
    }
  }

  /// Gives the button its label, and answers by how much it has grown.
  int32_t Label(int32_t button) {
    const bool present = question_.labelOf(button) != kDlgNoButton;
    const CXString text = present ? textOf(question_.labelOf(button)) : CXString();
    SetItemText(button, text);
    EnableItem(button, present);
    // A text with "!" hides the button but leaves it enabled, and LayOutButtons still reserves its
    // place.
    ShowHideItem(button, present && !text.startsWith(u"!"));
    ZT_Pane* pane = GetItemPane(button);
    // A button never shrinks: a text of 100 with a padding of 10 needs 120, so a pane of 90 grows
    // by 30 and one of 150 by 0.
    const int32_t growth = std::max(dialogTextWidth(text) + 2 * dm.buttonTextPadding - pane->Width(), 0);
    pane->ResizeBy({growth, 0});
    return growth;
  }

  /// From the right, without gaps for missing buttons. The window grows with the buttons.
  void LayOutButtons() {
    int32_t growth = 0;
    for (int32_t button = kFirstButton; button <= kLastButton; ++button) growth += Label(button);
    GetWindow()->SetSize(GetWindow()->GetSize() + ZT_Size(growth, 0));
    GetItemPane(kMessageText)->ResizeBy({growth, 0});

    // Taken only now that the window has its new width. In a window of 400 with a margin of 20 and
    // gaps of 10, button 1 of width 80 lies at 300, and button 2 ends at 290.
    int32_t right = GetWindow()->GetSize().Width() - dm.marginH;
    for (int32_t button = kFirstButton; button <= kLastButton; ++button) {
      if (question_.labelOf(button) == kDlgNoButton) continue;
      ZT_Pane* pane = GetItemPane(button);
      pane->SetLocation({right - pane->Width(), pane->GetLocation().v()}, false);
      right -= pane->Width() + dm.gapStandard;
    }
  }

  const Question& question_;
};

// Asks for its text again whenever it gets an idle call, so the function runs often, on the main
// thread, and should return quickly.
class CFollowingNotice final : public CGenericDlgMainThread {
 public:
  CFollowingNotice(const Question& question, const std::function<CXString()>& text)
      : CGenericDlgMainThread(question), text_(text), shown_(question.message) {}

  void OnIdleSelf(ZT_Event&) override {
    CXString text = text_();
    if (text.isEmpty()) return EndDialog(kFirstButton);
    // shown_ starts as the message that InitDialog has set, so the pane is touched only when the
    // text differs.
    if (text != shown_) SetMessageText(kMessageText, shown_ = std::move(text));
  }

 private:
  const std::function<CXString()>& text_;
  CXString shown_;
};

DialogLabel ask(const Question& question) {
  const int32_t button = runModally<CGenericDlgMainThread>(question);
  // Nothing has run if CanAskUser said no, or if another thread asked in a program without a user
  // interface; then there is no button to look up.
  return button == kDialogNotRun ? question.safeAnswer() : question.labelOf(button);
}

void showInformation(ZT_Window* owner, bool overMainWindow, const CXString& text, const CXString& title) {
  whereWindowsAre([&] {
    ZT_Alert::Ask(text, title, kAlert_IconInformation, !owner && overMainWindow ? libAfxGetMainWnd() : owner);
  });
}

}  // namespace

DialogLabel dlgShowDialog(DialogIcon icon, const CXString& message, DialogLabel label1, DialogLabel label2,
                          DialogLabel label3, DialogLabel label4, const CXString* title) {
  return dlgShowDialog2(icon, message, label1, label2, label3, label4, kDlgNoButton, title);
}

DialogLabel dlgShowDialog2(DialogIcon icon, const CXString& message, DialogLabel label1, DialogLabel label2,
                           DialogLabel label3, DialogLabel label4, DialogLabel defaultLabel, const CXString* title) {
  return ask({icon, message, {label1, label2, label3, label4}, defaultLabel, title});
}

DialogLabel dlgAskToSave(const CXString& message, DialogLabel label1, DialogLabel label2, DialogLabel label3,
                         DialogLabel label4) {
  return ask({kDlgIconQuestion, message, {label1, label2, label3, label4}, kDlgNoButton, nullptr, kFirstButton});
}

void dlgShowFollowingNotice(const std::function<CXString()>& text, const CXString& title) {
  // The question keeps a reference to its message, so the first text needs a variable that
  // outlives the dialog. With OK alone it is a notice, which Escape closes too.
  const CXString first = text();
  const Question notice{kDlgIconNone, first, {kDlgOK}, kDlgNoButton, &title};
  if (!first.isEmpty()) runModally<CFollowingNotice>(notice, text);
}

bool dlgIsVisible() { return openDialogs > 0; }

// Returns at once on the main thread, where sleeping would hold up the keys themselves. Elsewhere
// it looks again every 100 ms, without a limit.
void dlgWaitWhileTyping() {
  constexpr std::chrono::milliseconds kCheck{100};
  const auto isTyping = [] {
    // Stays false when whereWindowsAre leaves the work undone, so a program without a user
    // interface does not wait.
    bool typing = false;
    whereWindowsAre([&typing] { typing = gui::isTypingText(); });
    return typing;
  };
  while (!isMainThread() && isTyping()) std::this_thread::sleep_for(kCheck);
}

void dlgShowWarning(const tRsrcFileRec* strings, uint32_t number) {
  showInformation(nullptr, false, CXString::fromRsrc(strings, number), moduleString(kWarningTitle));
}

void dlgMessageBox(ZT_Window* owner, const tRsrcFileRec* strings, uint32_t number) {
  dlgMessageBox2(owner, CXString::fromRsrc(strings, number));
}

void dlgMessageBox2(ZT_Window* owner, const CXString& text) {
  showInformation(owner, true, text, ZT_Environment::GetAppName_Unicode());
}
