/*
 * Handles what the dialogs of the operations share: the help button is caught before the message
 * reaches the base class, and a list asks back for the text of each cell instead of storing it.
 */
#include "operations/dialogs/operation_dialog.h"

#include "base/resources/module_resources.h"
#include "ui/dialogs/modal_dialog.h"
#include "ui/list/list_control.h"
#include "ui/list/list_view.h"

namespace {

constexpr int32_t kHelpButton = 3;

}  // namespace

OperationDialog::OperationDialog(const CXString& name, const char* helpTopic)
    : CUI_Dialog(nullptr, name, &GetModuleRsrcFile()->module) {
  if (helpTopic) SetHelpID(helpTopic);
}

void OperationDialog::ListenForMessage(ZT_Message& message) {
  if (clickedItem(message) == kHelpButton) return ShowDialogHelp();
  CUI_Dialog::ListenForMessage(message);
}

CUI_Listview* OperationDialog::fillList(int32_t item, int32_t rows, CellText text, Choice choice) {
  auto* const control = GetItemPane<CUI_ListControl>(item);
  if (!control) return nullptr;
  CUI_Listview* const list = control->GetListview();
  if (choice == Choice::kOne) list->SetSingleSelect();
  // The function outlives this call, so it owns `text`; whatever `text` refers to has to live as
  // long as the list.
  list->SetItemInfoFuncs([text = std::move(text)](int32_t row, int32_t column, tListItemRec*, CXString& cell,
                                                  tItemInfo*, bool, void*) { cell = text(row, column); });
  // Clearing first lets a second call replace the rows rather than add to them.
  list->DeleteAllItems();
  list->InsertItems(0, rows);
  return list;
}
