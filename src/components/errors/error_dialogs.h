// The dialogs that show one error, its technical details, and a list of errors. Each holds a reference to what it
// shows. Main thread only.
#pragma once

#include "interfaces/errors/error_info.h"
#include "platform/com/interface_ptr.h"
#include "ui/dialogs/dialog.h"

class CUI_Listview;

class CSingleErrorDlg final : public CUI_Dialog {
 public:
  enum Item : int32_t { kDetailsButton = 1003, kText = 1004, kCode = 1005 };

  /// The context, which may be empty, says what the error concerns.
  CSingleErrorDlg(IOrvidErrorInfo* error, CXString context, ZT_Window* parent = nullptr);

  bool InitDialog() override;
  void DoDialog(ZT_Message& message) override;

 private:
  CInterfacePtr<IOrvidErrorInfo> error_;
  CXString context_;
};

class CErrorDetailDlg final : public CUI_Dialog {
 public:
  enum Item : int32_t { kModule = 1007, kSystemCode = 1008, kSource = 1009, kSystemMessage = 1010 };

  CErrorDetailDlg(IOrvidErrorInfo* error, ZT_Window* parent);

  bool InitDialog() override;

 private:
  CInterfacePtr<IOrvidErrorInfo> error_;
};

class CErrorListOutput final : public CUI_Dialog {
 public:
  enum Item : int32_t { kSaveButton = 1000, kDetailsButton = 1003, kList = 1102 };

  explicit CErrorListOutput(IOrvidErrorList* errors);

  bool InitDialog() override;
  void DoDialog(ZT_Message& message) override;

  /// Writes one line for each error. False, with the reason in the error state, when that fails.
  bool SaveAs(const CXString& path) const;

 private:
  void ShowSelectedError();
  void AskAndSave();

  CInterfacePtr<IOrvidErrorList> errors_;
  std::vector<CXString> rows_;
  CUI_Listview* list_ = nullptr;
};
