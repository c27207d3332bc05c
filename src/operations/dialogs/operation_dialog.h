// The base of the dialogs of the operations: built from this library's resources, with a help button. Main thread only.
#pragma once

#include <functional>

#include "ui/dialogs/dialog.h"

class CUI_Listview;

class OperationDialog : public CUI_Dialog {
 public:
  void ListenForMessage(ZT_Message& message) override;

 protected:
  using CellText = std::function<CXString(int32_t row, int32_t column)>;
  enum class Choice { kOne, kSeveral };

  explicit OperationDialog(const CXString& name, const char* helpTopic = nullptr);

  /// Makes the item a list that asks for its texts. Null when the item is no list.
  CUI_Listview* fillList(int32_t item, int32_t rows, CellText text, Choice choice = Choice::kOne);
};
