#include "plugins/stores/opendocument/document/text.h"

#include <algorithm>

namespace {

constexpr size_t kSection = 2;  ///< The root's children.

uint32_t countCharacters(std::string_view utf8) {
  return static_cast<uint32_t>(std::ranges::count_if(utf8, [](char byte) { return (byte & 0xC0) != 0x80; }));
}

bool isParagraph(std::string_view name) { return name == "p" || name == "h"; }
bool endsWithSeparator(std::string_view name) {
  return isParagraph(name) || name == "table-cell" || name == "table-row";
}

}  // namespace

void TextListener::startElement(const ElementPath& path, const ElementAttributes&) {
  isInPiece_ = false;
  const Level parent = levels_.empty() ? Level() : levels_.back();
  if (!levels_.empty()) levels_.back().hasChildren = true;
  const std::string_view name = path.name();
  Level level;
  level.isHeard = remaining_ > 0 && (path.depth() == kSection ? name == "body" : parent.isHeard || path.depth() == 1);
  if (level.isHeard && path.depth() > kSection) {
    openLines_ += endsWithSeparator(name);
    level.isInTable = parent.isInTable || name == "table";
    level.isText = isParagraph(name) || name == "span";
    if (!parent.isInTable && name == "line-break" && !text_.ends_with('\r')) text_ += '\r';
    if (!parent.isInTable && name == "tab") text_ += '\t';
  }
  levels_.push_back(level);
}

void TextListener::endElement(const ElementPath& path) {
  isInPiece_ = false;
  const Level level = levels_.back();
  levels_.pop_back();
  if (!level.isHeard || path.depth() <= kSection) return;
  const std::string_view name = path.name();
  openLines_ -= endsWithSeparator(name);
  if (level.hasChildren && !level.isInTable && isParagraph(name)) text_ += '\r';
  if (name == "table-cell") text_ += '\t';
  if (name == "table-row") text_ += '\r';
}

void TextListener::characters(const ElementPath&, std::string_view text) {
  Level& level = levels_.back();
  level.hasChildren = true;
  if (!level.isText || (remaining_ == 0 && !isInPiece_)) return;
  isInPiece_ = true;
  text_ += text;
  remaining_ -= std::min(remaining_, countCharacters(text));
}
