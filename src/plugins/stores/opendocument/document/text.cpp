/*
 * Turns the body of a content part into plain text of limited length. A stack with one level for
 * each open element passes down whether it is heard, lies in a table or holds text. Starts and
 * ends of elements write the tabs and line ends, and character events append the words between
 * them.
 */
#include "plugins/stores/opendocument/document/text.h"

#include <algorithm>
#include <utility>

#include "platform/system/huge_pages.h"

namespace {

constexpr size_t kSection = 2;  ///< The root's children.

// Counts the bytes that don't continue a UTF-8 sequence: of C3 A9 only C3 counts, which makes one
// character.
uint32_t countCharacters(std::string_view utf8) {
  return static_cast<uint32_t>(std::ranges::count_if(utf8, [](char byte) { return (byte & 0xC0) != 0x80; }));
}

bool isParagraph(std::string_view name) { return name == "p" || name == "h"; }
bool endsWithSeparator(std::string_view name) {
  return isParagraph(name) || name == "table-cell" || name == "table-row";
}

}  // namespace

/// The text of a long document would spend most of the time on moving to larger places.
void TextListener::startPart(uint64_t size) {
  constexpr uint64_t kMostReserved = 16 << 20;
  text_.reserve(std::min({size, uint64_t{remaining_}, kMostReserved}));
  platform::preferHugePages(text_.data(), text_.capacity() * sizeof(char16_t));
}

void TextListener::startElement(const ElementPath& path, const ElementAttributes&) {
  isInPiece_ = false;
  const Level parent = levels_.empty() ? Level() : levels_.back();
  if (!levels_.empty()) levels_.back().hasChildren = true;
  const std::string_view name = path.name();
  Level level;
  // Below the root only the body is heard, and its descendants inherit that. Once the limit is
  // used up, new elements are not heard and write no separators.
  level.isHeard = remaining_ > 0 && (path.depth() == kSection ? name == "body" : parent.isHeard || path.depth() == 1);
  if (level.isHeard && path.depth() > kSection) {
    openLines_ += endsWithSeparator(name);
    level.isInTable = parent.isInTable || name == "table";
    level.takesFields = isParagraph(name) || name == "span" || name == "a";
    // A direct child of a paragraph, span or link holds text whatever its name, so the value of a
    // field is kept. The field's own children don't inherit this.
    level.isText = level.takesFields || parent.takesFields || name == "ruby-base";
    mayJoinWords_ |= isParagraph(name) || name == "line-break" || name == "tab" || name == "s";
    if (!parent.isInTable && name == "line-break" && !text_.ends_with(u'\r')) text_ += u'\r';
    if (!parent.isInTable && name == "tab") text_ += u'\t';
  }
  levels_.push_back(level);
}

void TextListener::endElement(const ElementPath& path) {
  isInPiece_ = false;
  const Level level = levels_.back();
  levels_.pop_back();
  // The stored flag is used, not the current limit, so each count of openLines_ is taken back even
  // if the limit was reached in between.
  if (!level.isHeard || path.depth() <= kSection) return;
  const std::string_view name = path.name();
  openLines_ -= endsWithSeparator(name);
  // Paragraphs in a table write no line end; cells and rows do it. Two cells A and B give A, tab,
  // B, tab, CR.
  if (level.hasChildren && !level.isInTable && isParagraph(name)) text_ += u'\r';
  if (name == "table-cell") text_ += u'\t';
  if (name == "table-row") text_ += u'\r';
}

void TextListener::characters(const ElementPath&, std::string_view text) {
  Level& level = levels_.back();
  level.hasChildren = true;
  // The limit is not enforced within a run of text: with 5 characters left, "abcd" and "efgh" are
  // both kept in full if no element comes between them.
  if (!level.isText || (remaining_ == 0 && !isInPiece_)) return;
  isInPiece_ = true;
  // The flag is used up even when no space is needed, as after a tab or CR.
  if (std::exchange(mayJoinWords_, false) && !text_.empty() && text_.back() > u' ') text_ += u' ';
  append(text);
  // The count is unsigned, so the smaller value is subtracted to keep it from wrapping below zero.
  remaining_ -= std::min(remaining_, countCharacters(text));
}

void TextListener::append(std::string_view text) {
  const auto isPlain = [](char c) { return c >= ' ' && c <= '~'; };
  const auto plainEnd = std::ranges::find_if_not(text, isPlain);
  const size_t length = text_.size();
  // The leading run of printable ASCII is widened in place. Only the rest, from the first other
  // byte on, goes through the conversion.
  text_.resize(length + static_cast<size_t>(plainEnd - text.begin()));
  std::copy(text.begin(), plainEnd, text_.begin() + static_cast<ptrdiff_t>(length));
  if (plainEnd != text.end()) text_ += xml::toSystemText({plainEnd, text.end()});
}
