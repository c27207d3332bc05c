#include "plugins/stores/opendocument/document/text.h"

#include "base/text/utf8.h"

namespace {

constexpr size_t kSection = 2;  ///< The root's children.

bool isParagraph(std::string_view name) { return name == "p" || name == "h"; }

}  // namespace

void TextListener::startElement(const ElementPath& path, const ElementAttributes&) {
  isInPiece_ = false;
  const Level parent = levels_.empty() ? Level() : levels_.back();
  if (!levels_.empty()) levels_.back().hasChildren = true;
  const std::string_view name = path.name();
  Level level;
  level.isHeard = remaining_ > 0 && (path.depth() == kSection ? name == "body" : parent.isHeard || path.depth() == 1);
  if (level.isHeard && path.depth() > kSection) {
    level.isInTable = parent.isInTable || name == "table";
    level.isText = isParagraph(name) || name == "span";
    if (!parent.isInTable && name == "line-break" && !text_.ends_with(u'\r')) text_ += u'\r';
    if (!parent.isInTable && name == "tab") text_ += u'\t';
  }
  levels_.push_back(level);
}

void TextListener::endElement(const ElementPath& path) {
  isInPiece_ = false;
  const Level level = levels_.back();
  levels_.pop_back();
  if (!level.isHeard || path.depth() <= kSection) return;
  const std::string_view name = path.name();
  if (level.hasChildren && !level.isInTable && isParagraph(name)) text_ += u'\r';
  if (name == "table-cell") text_ += u'\t';
  if (name == "table-row") text_ += u'\r';
}

void TextListener::characters(const ElementPath&, std::string_view text) {
  Level& level = levels_.back();
  level.hasChildren = true;
  if (!level.isText || (remaining_ == 0 && !isInPiece_)) return;
  isInPiece_ = true;
  const CXString piece = xml::toSystemText(text);
  text_ += piece.view();
  remaining_ -= std::min(remaining_, piece.length());
}
