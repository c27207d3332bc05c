// Lets the user edit the options for PDF files.
#pragma once

#include "plugins/filters/pdf/pdf_options.h"
#include "plugins/sdk/module/plug_in_dialog.h"

class CPDFSetupDlg final : public PlugInDialog {
 public:
  /// Changes the options only when the user presses OK.
  explicit CPDFSetupDlg(CPdfOptions& options) : PlugInDialog(u"DlgSetupPdfInspector"), options_(options) {}

  bool InitDialog() override;
  void ListenForMessage(ZT_Message& message) override;
  void ExitDialog(bool ok) override;

 private:
  // These numbers must match the items of the dialog resource. A message from an item carries the
  // same number, which is how kExtractText is recognised.
  enum Item : int32_t {
    kKeywordCategories = 3,
    kDrawPreviews = 4,
    kDrawThumbnails = 5,
    kExtractText = 6,
    kGroupBySize = 9,
    kTextLimit = 10,
    kLimitLabel = 11
  };

  // Filling and reading the dialog both walk this table, so an option with a check box needs just
  // an entry here and its item number.
  static constexpr std::pair<Item, bool CPdfOptions::*> kCheckBoxes[] = {
      {kKeywordCategories, &CPdfOptions::keywordCategories},
      {kDrawPreviews, &CPdfOptions::drawPreviews},
      {kDrawThumbnails, &CPdfOptions::drawThumbnails},
      {kExtractText, &CPdfOptions::extractText},
      {kGroupBySize, &CPdfOptions::groupTextBySize}};

  void enableTextItems();

  // The caller's own object, which must outlive the dialog.
  CPdfOptions& options_;
};
