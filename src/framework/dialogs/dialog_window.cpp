#include "framework/dialogs/dialog.h"

ZT_DialogWindow::ZT_DialogWindow(ZT_Dialog* dialog, const ZT_S_WindowProperty& property, const CXString& title,
                                 ZT_Window* parent)
    : ZT_Window(dialog, property, title, true, parent), dialog_(dialog) {}

bool ZT_DialogWindow::OKToCloseWindow() { return dialog_->OKToCloseDialog(); }

void ZT_DialogWindow::DlgActivate() {
  dialog_->DlgActivate();
  ZT_Window::Activate();
}

void ZT_DialogWindow::DlgDeactivate() {
  dialog_->DlgDeactivate();
  ZT_Window::Deactivate();
}

void ZT_DialogWindow::RestoreTarget() {
  gui::post([this, alive = GetWeakPointer()] {
    if (!alive.expired() && IsActive() && !IsInputBlocked()) ZT_Window::RestoreTarget();
  });
}

ZT_E_KEY_NOTICE ZT_DialogWindow::OnAltKeyPressedWnd(const gui::Message& message) {
  // Captions may hide their access keys until Alt is first pressed.
  if (message.code == gui::MessageCode::kSysKeyDown && !std::exchange(altKeySeen_, true)) {
    dialog_->RedrawAllUserDrawnTextItems();
  }
  return dialog_->OnAltKeyPressed(message.key);
}
