// What the dialogs of the data model share.
#pragma once

#include "base/product/product_info.h"
#include "base/thread/main_thread.h"
#include "base/thread/thread_action.h"
#include "ui/dialogs/dialog.h"

/// Builds and runs a dialog on the main thread, and waits for it. `kDialogNotRun` when there is nobody to answer.
template <class Dialog, class... Arguments>
int32_t runModally(Arguments&... arguments) {
  int32_t result = kDialogNotRun;
  const auto run = [&] {
    if (CUI_Dialog::CanAskUser()) result = Dialog(arguments...).DoModalDialog();
    return true;
  };
  if (isMainThread()) {
    run();
  } else if (updGetProductHasUI()) {
    callInMainThread(run);
  }
  return result;
}

/// The number of the button that has sent the message; 0 for any other message.
inline int32_t clickedItem(ZT_Message& message) {
  return message.GetType() == kMessageType_Control ? message.GetMessage() : 0;
}
