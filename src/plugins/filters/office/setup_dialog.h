// The dialogs for the text of each family of documents.
#pragma once

#include "plugins/filters/office/text_options.h"

template <int32_t kTitle>
class CFamilySetupDlg final : public DocumentTextDialog {
 public:
  explicit CFamilySetupDlg(tOfficeTextOptions& options) : DocumentTextDialog(options, kTitle) {}
};
using CWordSetupDlg = CFamilySetupDlg<412>;
using CExcelSetupDlg = CFamilySetupDlg<413>;
using CPowerPointSetupDlg = CFamilySetupDlg<10016>;
