// Lets the user choose how much text of a family of documents comes into the catalog.
#pragma once

#include "plugins/filters/office/text_options.h"
#include "plugins/sdk/module/plug_in_dialog.h"

class CCompDocSetupDlg : public PlugInDialog {
 public:
  bool InitDialog() override;
  void ListenForMessage(ZT_Message& message) override;
  void ExitDialog(bool ok) override;

 protected:
  /// `title` is a number in the plug-in's string list. The options change only when the user presses OK.
  CCompDocSetupDlg(tOfficeTextOptions& options, int32_t title)
      : PlugInDialog(u"DlgSetupOleDocReader"), options_(options), title_(title) {}

 private:
  enum Item : int32_t { kCopyText = 3, kNoLimit = 4, kLimit = 5, kMaximumLength = 6 };

  void enableItems();

  tOfficeTextOptions& options_;
  const int32_t title_;
};

template <int32_t kTitle>
class CFamilySetupDlg final : public CCompDocSetupDlg {
 public:
  explicit CFamilySetupDlg(tOfficeTextOptions& options) : CCompDocSetupDlg(options, kTitle) {}
};
using CWordSetupDlg = CFamilySetupDlg<412>;
using CExcelSetupDlg = CFamilySetupDlg<413>;
using CPowerPointSetupDlg = CFamilySetupDlg<10016>;
