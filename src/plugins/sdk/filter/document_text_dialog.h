// Lets the user choose how much text of a family of documents comes into the catalog.
#pragma once

#include "plugins/sdk/module/plug_in_dialog.h"

struct DocumentTextOptions {
  bool copyText = false;
  bool isLimited = true;
  int32_t maximumLength = 10000;

  /// In characters; 0 when no text is wanted.
  uint32_t limit() const { return !copyText ? 0 : isLimited ? static_cast<uint32_t>(maximumLength) : UINT32_MAX; }
  bool operator==(const DocumentTextOptions&) const = default;
};

class DocumentTextDialog : public PlugInDialog {
 public:
  /// `title` is a number in the plug-in's string list. The options change only when the user presses OK.
  DocumentTextDialog(DocumentTextOptions& options, int32_t title)
      : PlugInDialog(u"DlgDocumentText"), options_(options), title_(title) {}

  bool InitDialog() override;
  void ListenForMessage(ZT_Message& message) override;
  void ExitDialog(bool ok) override;

 private:
  enum Item : int32_t { kCopyText = 3, kNoLimit = 4, kLimit = 5, kMaximumLength = 6 };

  void enableItems();

  DocumentTextOptions& options_;
  const int32_t title_;
};
