// The desktop's standard message box. Main thread only.
#pragma once

#include <string_view>

namespace gui {

class Widget;

enum class BoxIcon { kNone, kError, kQuestion, kWarning, kInformation };
enum class BoxButtons { kOk, kOkCancel, kAbortRetryIgnore, kYesNoCancel, kYesNo, kRetryCancel };
enum class BoxAnswer { kOk = 1, kCancel, kAbort, kRetry, kIgnore, kYes, kNo };

struct MessageBox {
  std::u16string_view title;
  std::u16string_view text;  ///< Plain text; CR, LF and CR LF each break a line.
  BoxIcon icon = BoxIcon::kNone;
  BoxButtons buttons = BoxButtons::kOk;
  Widget* owner = nullptr;
};

/// Waits for the answer. Where nobody could give one, the text goes to standard error and the answer is the one that
/// declines.
BoxAnswer showMessageBox(const MessageBox& box);

/// Closes the innermost of the desktop's own boxes and dialogs, as the user would. False when none is open.
bool dismissBox();

}  // namespace gui
