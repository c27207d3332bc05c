// The words of a document, for searches.
#pragma once

#include "plugins/stores/opendocument/document/part.h"

/// Gathers the text of the content: a line for each paragraph and table row, with tabs between cells.
class TextListener final : public PartListener {
 public:
  /// The text ends with the piece of the document that reaches the limit.
  explicit TextListener(uint32_t limit) : remaining_(limit) {}

  CXString text() const { return text_; }

  void startElement(const ElementPath& path, const ElementAttributes& attributes) override;
  void endElement(const ElementPath& path) override;
  void characters(const ElementPath& path, std::string_view text) override;

 private:
  struct Level {
    bool isText = false;  ///< Its own characters belong to the text.
    bool isInTable = false;
    bool isHeard = false;
    bool hasChildren = false;
  };

  std::u16string text_;
  uint32_t remaining_;
  bool isInPiece_ = false;
  std::vector<Level> levels_;
};
