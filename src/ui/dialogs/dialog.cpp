// Building and running a dialog.
#include "ui/dialogs/dialog.h"

#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "framework/app/application.h"
#include "framework/controls/control.h"
#include "framework/controls/default_button.h"
#include "framework/controls/native_button.h"
#include "framework/controls/radio_button_group.h"
#include "framework/windows/mdi_main_window.h"
#include "platform/gui/application.h"
#include "platform/gui/kept_input.h"
#include "platform/gui/typing_guard.h"
#include "ui/dialogs/control_maker.h"
#include "ui/dialogs/dialog_loader.h"
#include "ui/dialogs/item_cache.h"
#include "ui/helpers/windows.h"

/// The time for which a dialog is the innermost of those that run.
class CUI_Dialog::RunningScope {
 public:
  explicit RunningScope(CUI_Dialog& dialog) : dialog_(dialog), outer_(std::exchange(innermost_, &dialog)) {
    if (ZT_Application* application = ZT_Application::Instance()) {
      menusWereEnabled_ = application->SetMenuBarEnablingState(true);
    }
    dialog.OfferButtons();
    dialog.SetIdlerWindow(dialog.GetWindow()->GetPlatformWindow());
    dialog.StartIdling();
  }

  ~RunningScope() {
    dialog_.StopIdling();
    dialog_.EndModalRun();
    if (ZT_Application* application = ZT_Application::Instance()) {
      application->SetMenuBarEnablingState(menusWereEnabled_);
    }
    innermost_ = outer_;
    if (!outer_) return;
    outer_->GetWindow()->GetShell()->activate();
    outer_->GetWindow()->Activate();
  }

 private:
  static inline CUI_Dialog* innermost_ = nullptr;

  CUI_Dialog& dialog_;
  CUI_Dialog* outer_;
  bool menusWereEnabled_ = true;
};

CUI_Dialog::CUI_Dialog(ZT_M_Commander* commander) : ZT_Dialog(commander), commander_(commander) {}

CUI_Dialog::CUI_Dialog(ZT_M_Commander* commander, const CXString& name, const osFileSpec* module,
                       IComponentsFactory* factory, ZT_Window* owner, bool useMainWindow, bool resizable)
    : CUI_Dialog(commander) {
  resizable_ = resizable;
  CreateDialogUI(name, module, factory, owner, useMainWindow);
}

CUI_Dialog::~CUI_Dialog() { StopIdling(); }

bool CUI_Dialog::CanAskUser() { return (updGetProductHasUI() || ZT_MDIMainWindow::Instance()) && gui::isInteractive(); }

// ---- Building

bool CUI_Dialog::CreateDialogUI(const CXString& name, const osFileSpec* module, IComponentsFactory*, ZT_Window* owner,
                                bool useMainWindow) {
  if (!module) module = &GetModuleRsrcFile()->module;
  if (!owner && useMainWindow) owner = ZT_MDIMainWindow::Instance();
  if (GetWindow() || !Describe(name, *module) || !CreateTheDialog(owner)) return false;

  dialogs::ControlMaker maker(*this, *module, pictureModule_.isEmpty() ? *module : pictureModule_, radioGroups_);
  maker.CreateDialogItems(description_.items);
  maker.NameControls(description_.items);
  GetWindow()->InitGrip();
  OfferButtons();
  itemsCreated_ = true;
  return true;
}

bool CUI_Dialog::Describe(const CXString& name, const osFileSpec& module) {
  if (!dialogs::isDeveloperMode() && dialogs::LoadItemList(name, module, &description_)) return true;
  if (!dialogs::LoadDialogItems(name, module, &description_)) return false;
  dialogs::layOut(description_);
  FindAccelerators();
  dialogs::SaveItemList(name, module, description_);
  return true;
}

bool CUI_Dialog::CreateTheDialog(ZT_Window* owner) {
  ZT_S_WindowProperty property({ZT_ZERO_POINT, ZT_Size(description_.size)}, kWindowLayer_Modal);
  property.resizable = property.hasSizeGrip = resizable_;
  property.minSize = ZT_ZERO_SIZE;
  Create(commander_, property, description_.title.toUtf8(), owner);
  if (!GetWindow()) return false;
  GetWindow()->SetDeleteOnClose(false);
  GetWindow()->SetUseBackgroundColor(true);
  return true;
}

// ---- Running

int32_t CUI_Dialog::DoModalDialog() {
  result_ = kDialogNotRun;
  done_ = false;
  if (!itemsCreated_ || !CanAskUser() || !InitDialog()) return kDialogNotRun;
  ZT_Window* window = GetWindow();
  if (window->GetLatentTarget() == window) window->SetLatentTarget(FirstTarget());
  {
    // Where there is something to type or to choose, the dialog takes what is typed.
    std::optional<gui::TypingGuard> guard;
    ZT_M_Commander* const target = window->GetLatentTarget();
    if (target == window || dynamic_cast<ZT_NativeButton*>(target)) {
      guard.emplace(window->GetShell()->native(), true, [this] { return HasResult(); });
    }
    const RunningScope running(*this);
    RunSteps();
    if (IsCancelled(result_)) gui::dropWaitingKeys();
  }
  ExitDialog(result_ == kDialogOK);
  return result_;
}

void CUI_Dialog::RunSteps() {
  while (!done_) {
    EnableButtons();
    ZT_Message message;
    DoDialog(message);
    // Other kinds of message carry values, which may be 1 or 2 as well.
    const bool fromItem = message.GetType() == kMessageType_Control || message.GetType() == kMessageType_None;
    const int32_t item = message.GetMessage();
    if (!done_ && fromItem && (item == kDialogOK || item == kDialogCancel)) EndDialog(item);
  }
}

void CUI_Dialog::EndDialog(int32_t result) {
  result_ = result;
  done_ = true;
}

void CUI_Dialog::DoDialog(ZT_Message& message) {
  ZT_Dialog::DoDialog(message);
  // What comes after a question that nobody answers may still have to be saved.
  if (gui::isUnattended() && GetWindow()) GetWindow()->GetPlatformWindow()->send({.code = gui::MessageCode::kClose});
  if (!GetWindow() || GetWindow()->IsClosing()) message = {nullptr, kMessageType_Control, kDialogCancel};
}

/// The first field or list that the user can work in, or else the default button.
ZT_M_Commander* CUI_Dialog::FirstTarget() {
  const auto isUsable = [](const tDialogItemRec& item) {
    return item.pane && item.pane->GetEnableState() != kTriState_Off && item.pane->GetVisibleState() != kTriState_Off;
  };
  for (const tDialogItemRec& item : description_.items) {
    const bool takesInput = (item.type == DialogItemKind::kEdit && !item.readOnly) ||
                            (item.type == DialogItemKind::kPopup && item.editable) ||
                            item.type == DialogItemKind::kList;
    if (takesInput && isUsable(item)) return dialogs::keyboardTargetOf(item);
  }
  const tDialogItemRec* button = description_.find(defaultItem_);
  return button && isUsable(*button) ? dialogs::keyboardTargetOf(*button) : GetWindow();
}

// ---- The default and the cancel button

void CUI_Dialog::OfferButtons() {
  ZT_DefaultButton::SetButton(GetItemPane<ZT_Control>(defaultItem_));
  ZT_DefaultButton::SetCancelButton(GetItemPane<ZT_Control>(cancelItem_));
}

void CUI_Dialog::SetDefaultButton(int32_t id) {
  if (auto* previous = GetItemPane<ZT_Control>(std::exchange(defaultItem_, id))) {
    previous->RemoveDefaultButton(previous->GetTitle());
    previous->SetIsDefaultButton(false);
  }
  if (auto* button = GetItemPane<ZT_Control>(id)) {
    button->MakeDefaultButton(button->GetTitle());
    button->SetIsDefaultButton(true);
  }
  OfferButtons();
}

void CUI_Dialog::SetCancelButton(int32_t id) {
  cancelItem_ = id;
  OfferButtons();
}

// ---- Placing

void CUI_Dialog::SetAlwaysOnTop() {
  if (GetWindow()) GetWindow()->GetShell()->makeTopmost();
}

void CUI_Dialog::SavePosition(const CXString& name) { SaveWindowPosition(GetWindow(), name); }

void CUI_Dialog::RestorePosition(const CXString& name) { RestoreWindowPosition(GetWindow(), name); }
