/*
 * Keeps window positions in the preferences, finds the main window and enclosing dialogs, tests
 * keys and shows message boxes. A position is stored as two 32-bit integers, horizontal first, and
 * saving and restoring must agree on that layout and on the name made from the key. Restoring
 * adjusts the location to the present screens before it moves the window.
 */
#include "ui/helpers/windows.h"

#include "base/bytes/byte_reader.h"
#include "base/bytes/byte_writer.h"
#include "base/settings/prefs.h"
#include "framework/app/environment.h"
#include "framework/dialogs/alert.h"
#include "framework/dialogs/dialog.h"
#include "framework/windows/mdi_main_window.h"
#include "platform/gui/accelerators.h"
#include "platform/gui/input.h"
#include "platform/gui/screen.h"

namespace {

constexpr uint32_t kPositionBytes = 2 * sizeof(int32_t);

std::string positionName(const CXString& key) { return "WindowPosition_" + key.toUtf8(); }

}  // namespace

void SaveWindowPosition(ZT_Window* window, const CXString& key) {
  if (!window) return;
  const ZT_Point location = window->GetWindowLocation();
  ByteWriter value;
  value.i32(location.h()).i32(location.v());
  CPrefs().setPrefBinary(positionName(key), value.view().data(), kPositionBytes);
}

void RestoreWindowPosition(ZT_Window* window, const CXString& key) {
  uint8_t bytes[kPositionBytes];
  // An entry of another size counts as no saved position, and the window stays where it is.
  if (!window || CPrefs().getPrefBinary(positionName(key), bytes, kPositionBytes) != kPositionBytes) return;
  ByteReader value(bytes);
  // Braces fix the evaluation order from left to right, so the first integer read becomes the
  // horizontal one; function arguments in parentheses would not guarantee that.
  ZT_Point location{value.i32(), value.i32()};
  AdjustWindowPosToScreen(window, &location);
  window->DoMoveTo(location);
}

void AdjustWindowPosToScreen(ZT_Window*, ZT_Point* location) {
  constexpr int32_t kVisiblePart = 100;
  const gui::Size screen = gui::virtualScreenSize();
  // On a screen 1920 wide, 1820 is kept and 1821 resets both coordinates to 100.
  if (location->h() < 0 || location->h() > screen.width - kVisiblePart) location->Set(kVisiblePart, kVisiblePart);
  location->SetV(std::min<int32_t>(location->v(), screen.height - kVisiblePart));
}

gui::Rect workAreaOfMainWindow() {
  const ZT_Window* frame = ZT_MDIMainWindow::Instance();
  return frame && frame->GetShell() ? frame->GetShell()->workAreaOfScreen() : gui::workArea();
}

ZT_Window* libAfxGetMainWnd() { return ZT_MDIMainWindow::Instance(); }

ZT_DialogWindow* GetContainingZT_DialogWindow(const ZT_Pane* pane) {
  // The search begins at the parent, so a pane that is itself a dialog window does not find
  // itself.
  for (ZT_View* view = pane ? pane->GetSuperview() : nullptr; view; view = view->GetSuperview()) {
    if (auto* window = dynamic_cast<ZT_DialogWindow*>(view)) return window;
  }
  return nullptr;
}

bool isFnKey(uint16_t key) {
  constexpr int kCount = 10;
  return key >= gui::kVirtualF1 && key < gui::kVirtualF1 + kCount;
}

bool isOptionPressed() { return (gui::currentKeyState() & gui::kAlt) != 0; }

int32_t MessageBox_Unicode(ZT_Window* owner, const CXString& text, const CXString& caption, uint32_t style) {
  return static_cast<int32_t>(ZT_Alert::Ask(text, caption, static_cast<int16_t>(style), owner));
}

int32_t AfxMessageBox_Unicode(const CXString& text, uint32_t style) {
  constexpr uint32_t kButtonBits = 0x0F;
  constexpr uint32_t kIconBits = 0xF0;
  const uint32_t buttons = style & kButtonBits;
  const bool wantsIcon = buttons <= kAlert_YesNo && buttons != kAlert_AbortRetryIgnore;
  if (wantsIcon && (style & kIconBits) == 0) style |= kAlert_IconWarning;
  return MessageBox_Unicode(libAfxGetMainWnd(), text, ZT_Environment::GetAppName_Unicode(), style);
}
