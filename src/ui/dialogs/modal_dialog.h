// Running a dialog from any thread.
#pragma once

#include "base/product/product_info.h"
#include "base/thread/main_thread.h"
#include "base/thread/thread_action.h"
#include "ui/dialogs/dialog.h"

/// Does the work on the main thread, and waits for it. In a program without a user interface the main thread need not
/// be listening, so other threads leave the work undone.
template <class Work>
void whereWindowsAre(const Work& work) {
  if (isMainThread()) return work();
  if (!updGetProductHasUI()) return;
  callInMainThread([&work] {
    work();
    return true;
  });
}

/// Builds and runs a dialog on the main thread, and waits for it. `kDialogNotRun` when there is nobody to answer.
template <class Dialog, class... Arguments>
int32_t runModally(Arguments&... arguments) {
  int32_t result = kDialogNotRun;
  whereWindowsAre([&] {
    if (CUI_Dialog::CanAskUser()) result = Dialog(arguments...).DoModalDialog();
  });
  return result;
}

/// The number of the button that has sent the message; 0 for any other message.
inline int32_t clickedItem(const ZT_Message& message) {
  return message.GetType() == kMessageType_Control ? message.GetMessage() : 0;
}
