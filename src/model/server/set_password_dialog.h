// Asks for the old password, and twice for a new one.
#pragma once

#include "ui/dialogs/dialog.h"

struct tPasswordRec {
  CXString server{};
  CXString userName{};
  CXString oldPassword{};
  CXString newPassword{};
};

class CDlgSetPassword final : public CUI_Dialog {
 public:
  /// Any thread may call it. With `kDialogOK` both passwords have been filled in.
  static int32_t DoDlgSetPassword(tPasswordRec* passwords);

  explicit CDlgSetPassword(tPasswordRec& passwords);

  bool InitDialog() override;
  void ExitDialog(bool ok) override;
  void ListenForMessage(ZT_Message& message) override;

 private:
  bool CheckEnteredPasswords();

  tPasswordRec& passwords_;
};
