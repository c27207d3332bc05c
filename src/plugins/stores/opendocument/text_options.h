// How much text of which documents comes into the catalog. The options of all groups are stored as one block.
#pragma once

#include <array>

#include "plugins/sdk/filter/document_text_dialog.h"

struct IOptions;

enum class OdfTextGroup : size_t { kText, kSpreadsheet, kPresentation, kDrawing, kOther };

class OdfTextOptions {
 public:
  /// The defaults, when nothing sound is stored. `options` may be null. Reports nothing.
  static OdfTextOptions load(IOptions* options);
  bool save(IOptions* options) const;

  DocumentTextOptions& operator[](OdfTextGroup group) { return groups_[static_cast<size_t>(group)]; }

 private:
  std::array<DocumentTextOptions, 5> groups_;
};
