// Asks for the character encoding of an export file.
#pragma once

#include "operations/dialogs/operation_dialog.h"

class CExportFormatDialog final : public OperationDialog {
 public:
  /// From any thread. A cancel answers false and leaves the value.
  static bool ask(bool* utf8);

  explicit CExportFormatDialog(bool* utf8) : OperationDialog("Dlg ExportFormat", "d_CharCode"), utf8_(utf8) {}
  bool InitDialog() override;
  void ExitDialog(bool ok) override;

 private:
  bool* const utf8_;
};
