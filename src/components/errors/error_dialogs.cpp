#include "components/errors/error_dialogs.h"

#include <algorithm>
#include <cerrno>

#include "base/error/error_state.h"
#include "base/resources/module_resources.h"
#include "components/component_error.h"
#include "platform/system/atomic_file.h"
#include "ui/dialogs/dialog_metrics.h"
#include "ui/dialogs/modal_dialog.h"
#include "ui/helpers/file_dialog.h"
#include "ui/list/list_control.h"
#include "ui/list/list_view.h"

namespace {

enum StringID : int32_t { kProposedFileName = 500, kFileTypes = 501, kSaveTitle = 502 };

constexpr int32_t kColumnPadding = 15;

const osFileSpec* thisModule() { return &GetModuleRsrcFile()->module; }

/// The context is often the name of the file whose path the error tells anyway.
CXString fullTextOf(IOrvidErrorInfo* error, const CXString& context) {
  CXString text;
  CXString path;
  if (!error) return text;
  error->getMessageParameter(&path);
  const bool isTold = context.isEmpty() || (u"/" + path).endsWith(u"/" + context);
  error->getFullText(&text, isTold ? nullptr : &context);
  return text;
}

CXString onOneLine(CXString text) {
  std::u16string line = text.release();
  std::ranges::replace_if(
      line, [](char16_t character) { return character < u' '; }, u' ');
  return line;
}

CXString withoutFolders(const CXString& path) {
  return path.substring(std::max(path.lastIndexOf(u'\\'), path.lastIndexOf(u'/')) + 1);
}

}  // namespace

// ---- One error

CSingleErrorDlg::CSingleErrorDlg(IOrvidErrorInfo* error, CXString context, ZT_Window* parent)
    : CUI_Dialog(nullptr, "Dlg SingleError", thisModule(), nullptr, parent),
      error_(error),
      context_(std::move(context)) {}

bool CSingleErrorDlg::InitDialog() {
  int32_t code = 0;
  error_->getErrorCode(&code);
  SetItemText(kCode, CXString(code));
  SetMessageText(kText, fullTextOf(error_, context_));
  SetCancelButton(kDialogOK);
  return GetItemPane(kDetailsButton) != nullptr;
}

void CSingleErrorDlg::DoDialog(ZT_Message& message) {
  CUI_Dialog::DoDialog(message);
  if (clickedItem(message) == kDetailsButton) CErrorDetailDlg(error_, GetWindow()).DoModalDialog();
}

CErrorDetailDlg::CErrorDetailDlg(IOrvidErrorInfo* error, ZT_Window* parent)
    : CUI_Dialog(nullptr, "Dlg ErrorDetail", thisModule(), nullptr, parent), error_(error) {}

bool CErrorDetailDlg::InitDialog() {
  CXString text;
  int32_t number = 0;
  if (SUCCEEDED(error_->getModuleName(&text))) SetMessageText(kModule, text);
  if (SUCCEEDED(error_->getSystemMessage(&text))) SetMessageText(kSystemMessage, text);
  if (SUCCEEDED(error_->getSystemErrorCode(&number))) SetItemText(kSystemCode, CXString(number));
  if (SUCCEEDED(error_->getSourceFile(&text))) {
    int32_t line = 0;
    error_->getSourceLine(&line);
    SetMessageText(kSource, CXString::formatted("%s (%d)", withoutFolders(text), line));
  }
  SetCancelButton(kDialogOK);
  return true;
}

// ---- A list

CErrorListOutput::CErrorListOutput(IOrvidErrorList* errors)
    : CUI_Dialog(nullptr, "Dlg ErrorList", thisModule()), errors_(errors) {}

bool CErrorListOutput::InitDialog() {
  const auto* control = GetItemPane<CUI_ListControl>(kList);
  if (!control || !GetItemPane(kDetailsButton) || !GetItemPane(kSaveButton)) return false;
  list_ = control->GetListview();
  list_->SetNonVirtual();
  list_->SetSingleSelect();

  int32_t count = 0;
  int32_t widest = 0;
  errors_->getCount(&count);
  for (int32_t index = 0; index < count; ++index) {
    CXString context;
    CInterfacePtr<IOrvidErrorInfo> error;
    errors_->getError(index, &context, error.out());
    const CXString& row = rows_.emplace_back(onOneLine(fullTextOf(error, context)));
    list_->InsertTextItem(row, index);
    widest = std::max(widest, dialogTextWidth(row));
  }
  list_->SelectOne(0);
  list_->SetColumnInfo(1, {.width = static_cast<int16_t>(std::min(widest + kColumnPadding, INT16_MAX))});
  SetCancelButton(kDialogOK);
  return true;
}

void CErrorListOutput::DoDialog(ZT_Message& message) {
  CUI_Dialog::DoDialog(message);
  if (clickedItem(message) == kDetailsButton) ShowSelectedError();
  if (clickedItem(message) == kSaveButton) AskAndSave();
}

void CErrorListOutput::ShowSelectedError() {
  int32_t row = -1;
  CXString context;
  CInterfacePtr<IOrvidErrorInfo> error;
  if (!list_->GetNextSelect(row) || FAILED(errors_->getError(row, &context, error.out()))) return;
  CSingleErrorDlg(error, context, GetWindow()).DoModalDialog();
}

void CErrorListOutput::AskAndSave() {
  const CXString extension = u"txt";
  const CXString name = moduleString(kProposedFileName);
  const CXString filter = moduleString(kFileTypes);
  CFileDialogUnicode chooser(false, &extension, &name, kFileDialog_OverwritePrompt, &filter, GetWindow());
  chooser.SetWindowTitle(moduleString(kSaveTitle));
  if (chooser.DoModal() != CFileDialogUnicode::kConfirmed) return;

  // Shown here and now: the usual way would make it wait until the list has been closed.
  CInterfacePtr<IOrvidErrorInfo> failure;
  {
    const ErrorKeeper keepPending;
    if (SaveAs(chooser.GetPathName()) || FAILED(takePendingErrorInfo(failure.out()))) return;
  }
  failure->setShown();
  CSingleErrorDlg(failure, chooser.GetPathName(), GetWindow()).DoModalDialog();
}

bool CErrorListOutput::SaveAs(const CXString& path) const {
  std::string content;
  for (const CXString& row : rows_) content += row.toUtf8() + "\r\n";
  return platform::replaceFile(path.toUtf8(), content) ||
         reportError(ComponentError::kFileWrite, {}, SystemError{errno});
}
