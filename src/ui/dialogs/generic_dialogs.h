// Questions with up to four buttons, and plain message boxes.
#pragma once

#include <cstdint>

#include "base/text/cxstring.h"

class ZT_Window;
struct tRsrcFileRec;

enum DialogIcon : int32_t { kDlgIconNone = 0, kDlgIconWarning = 1, kDlgIconError = 2, kDlgIconQuestion = 3 };
enum StandardLabel : int32_t { kDlgNoButton = 0, kDlgOK = 1, kDlgCancel = 2, kDlgYes = 3, kDlgNo = 4 };

/// What a button says: a standard label, or the caller's text, which is known by its address. A text that begins with
/// "!" makes an invisible button.
struct DialogLabel {
  constexpr DialogLabel(StandardLabel standard = kDlgNoButton) : standard(standard) {}
  constexpr DialogLabel(const CXString* text) : text(text) {}
  bool operator==(const DialogLabel&) const = default;

  StandardLabel standard = kDlgNoButton;
  const CXString* text = nullptr;
};

/// Asks in the main thread and waits; any thread may call it. Button 1 is the rightmost and the default. Answers the
/// label of the pressed button. Closing the window presses kDlgCancel, or else button 2. With nobody to ask, the
/// answer is kDlgCancel or kDlgNo, if offered, and else kDlgNoButton.
DialogLabel dlgShowDialog(DialogIcon icon, const CXString& message, DialogLabel label1, DialogLabel label2 = {},
                          DialogLabel label3 = {}, DialogLabel label4 = {}, const CXString* title = nullptr);
DialogLabel dlgShowDialog2(DialogIcon icon, const CXString& message, DialogLabel label1, DialogLabel label2,
                           DialogLabel label3, DialogLabel label4, DialogLabel defaultLabel,
                           const CXString* title = nullptr);
/// Whether such a question is open.
bool dlgIsVisible();
/// To be called before a dialog with a text field. What another thread asks opens by itself, and would get the rest of
/// what somebody is typing, so it waits until he pauses.
void dlgWaitWhileTyping();

/// Boxes with one button. Without an owner the last two lie over the main window. Any thread may call them.
void dlgShowWarning(const tRsrcFileRec* strings, uint32_t number);
void dlgMessageBox(ZT_Window* owner, const tRsrcFileRec* strings, uint32_t number);
void dlgMessageBox2(ZT_Window* owner, const CXString& text);
