// The words of a document, for searches.
#pragma once

#include "plugins/stores/opendocument/document/part.h"

/// Gathers the text of the content: a line for each paragraph and table row, with tabs between cells.
class TextListener final : public PartListener {
 public:
  /// The text ends with the piece of the document that reaches the limit.
  explicit TextListener(uint32_t limit) : remaining_(limit) {}

  CXString takeText() { return std::move(text_); }

  void startPart(uint64_t size) override;
  void startElement(const ElementPath& path, const ElementAttributes& attributes) override;
  void endElement(const ElementPath& path) override;
  void characters(const ElementPath& path, std::string_view text) override;
  bool isSatisfied() const override { return remaining_ == 0 && openLines_ == 0; }

 private:
  struct Level {
    bool isText = false;       ///< Its own characters belong to the text.
    bool takesFields = false;  ///< So do those of names, dates and numbers in it, which a program fills in.
    bool isInTable = false;
    bool isHeard = false;
    bool hasChildren = false;
  };

  void append(std::string_view text);

  std::u16string text_;
  uint32_t remaining_;
  bool isInPiece_ = false;
  bool mayJoinWords_ = false;  ///< A new line has begun, which cells and notes do not show.
  int openLines_ = 0;          ///< Elements whose end still adds to the text.
  std::vector<Level> levels_;
};
