// Window positions that last between runs, the state of the keyboard, and message boxes with an answer. Main thread
// only.
#pragma once

#include "base/text/cxstring.h"
#include "framework/geometry/point.h"
#include "platform/gui/types.h"

class ZT_DialogWindow;
class ZT_Pane;
class ZT_Window;

void SaveWindowPosition(ZT_Window* window, const CXString& key);
/// Does nothing when no position was saved under the key.
void RestoreWindowPosition(ZT_Window* window, const CXString& key);
/// Moves a location from which the window could not be reached back onto the screens.
void AdjustWindowPosToScreen(ZT_Window* window, ZT_Point* location);

/// What panels leave free of the screen that the main window is on, where its other windows open first.
gui::Rect workAreaOfMainWindow();
/// The main window, or null.
ZT_Window* libAfxGetMainWnd();
ZT_DialogWindow* GetContainingZT_DialogWindow(const ZT_Pane* pane);

/// Whether a gui::VirtualKey is one of F1 to F10.
bool isFnKey(uint16_t key);
/// Whether Alt is down.
bool isOptionPressed();
/// The desktop's style always underlines access keys.
inline bool GetEffect_HideKeyboardNavigation() { return false; }

/// `style` is a ZT_E_ALERT_STYLE; the answer is the number of a gui::BoxAnswer.
int32_t MessageBox_Unicode(ZT_Window* owner, const CXString& text, const CXString& caption, uint32_t style);
/// Over the main window, under the application's name, and with a warning icon unless the style has one or offers to
/// retry.
int32_t AfxMessageBox_Unicode(const CXString& text, uint32_t style);
