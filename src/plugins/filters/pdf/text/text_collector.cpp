/*
 * Joins placed texts into words and lines by measuring how far each new text begins from the end
 * of the last one in its group. add picks the group, settles accents and separators, and appends
 * UTF-8; drawn texts are also kept as parts of the open line. When a line ends, endLine uses these
 * parts to rewrite it if it holds right-to-left letters. result closes the open lines before it
 * joins the groups.
 */
#include "plugins/filters/pdf/text/text_collector.h"

#include <algorithm>

#include "base/text/utf8.h"
#include "plugins/filters/pdf/text/glyph_names.h"
#include "plugins/filters/pdf/text/right_to_left.h"

namespace {

// A letter is raised or lowered by less, and words are further apart.
constexpr double kLineDistance = 0.5;
constexpr double kWordDistance = 0.12;
constexpr double kOverlap = 1;

// Sizes 9.6 and 10.4 share group 10. The cap keeps the cast within int32_t, and NaN, which fails
// the comparison, takes it too.
int32_t roundedSize(double letterSize) {
  constexpr double kLargest = 1e9;
  return letterSize < kLargest ? static_cast<int32_t>(letterSize + 0.5) : static_cast<int32_t>(kLargest);
}

}  // namespace

// Projects the step between both texts onto the writing direction (a, b) and its normal, so turned
// lines are measured alike. Dividing by the larger letter size keeps a small raised digit close to
// the word it follows.
TextCollector::Gap TextCollector::gapBetween(const Tail& tail, const PlacedText& next) {
  const PageMatrix& start = next.start;
  const double x = start.e - tail.end.x;
  const double y = start.f - tail.end.y;
  const double scale = std::hypot(start.a, start.b) * std::max(start.scale(), tail.letterSize);
  return {(x * start.a + y * start.b) / scale, (y * start.a - x * start.b) / scale};
}

std::string_view TextCollector::separator(const Group& group, const PlacedText& next) {
  if (group.text.empty() || group.tail.last == u'\r') return {};
  if (!group.isLineOpen) return "\r";
  const Gap gap = gapBetween(group.tail, next);
  if (std::abs(gap.across) > kLineDistance) return "\r";
  const bool isApart = gap.along > kWordDistance || gap.along < -kOverlap;
  return isApart && group.tail.last != u' ' && !next.text.starts_with(u' ') ? " " : "";
}

std::u16string TextCollector::accentedStart(const Group& group, const PlacedText& next) {
  constexpr double kLeastOverlap = 0.15;
  constexpr double kMostOverlap = 0.9;
  const double overlap = group.isLineOpen ? -gapBetween(group.tail, next).along : 0;
  if (overlap < kLeastOverlap || overlap > kMostOverlap) return {};
  return pdf_text::accentedLetter(group.tail.last, next.text.front());
}

/// What directly continues a word belongs to it, even if it is raised and smaller.
TextCollector::Group& TextCollector::groupFor(const PlacedText& shown) {
  // separator is also empty next to a space, hence the extra checks: a space ends the word, and
  // the next text goes to the group of its own size.
  if (groupBySize_ && latest_ && latest_->isLineOpen && latest_->tail.last != u' ' && !shown.text.starts_with(u' ') &&
      separator(*latest_, shown).empty()) {
    return *latest_;
  }
  const auto [found, isNew] = groups_.try_emplace(groupBySize_ ? roundedSize(shown.start.scale()) : 0);
  // This byte stands for the line end that result puts behind the group, and balances the growth
  // of limit().
  bytes_ += isNew && groupBySize_ ? 1 : 0;
  return found->second;
}

void TextCollector::add(const PlacedText& shown) {
  if (shown.text.empty() || isFull()) return;
  std::u16string text(shown.text);
  std::erase(text, u'\0');
  if (text.empty()) return addSilent(shown);
  const double size = shown.start.scale();
  Group& group = groupFor(shown);
  latest_ = &group;
  const std::u16string accented = accentedStart(group, shown);
  if (!accented.empty()) text.replace(0, 1, accented);
  const std::string_view parting = accented.empty() ? separator(group, shown) : "";
  // endLine corrects bytes_ itself, so it has to run before the old size is subtracted below.
  if (!group.isLineOpen || parting == "\r") endLine(group);
  bytes_ -= group.text.size();
  if (!accented.empty()) {
    // Takes back the accent, along with a space that may have been put before it. The separator is
    // then measured again from what came before the accent.
    group.tail = group.before;
    group.text.resize(group.tail.length);
    if (!group.line.empty()) group.line.back().text.pop_back();
  }
  group.before = group.tail;
  group.text += accented.empty() ? parting : separator(group, shown);
  if (group.line.empty()) group.lineStart = group.text.size();
  group.text += text::toUtf8(text);
  bytes_ += group.text.size();
  group.tail = {group.text.size(), shown.end, size, text.back()};
  group.isLineOpen = true;
  if (!shown.isInReadingOrder) addPart(group, shown, text);
  if (text.size() == 1) return;
  // With several letters, the state without the last one lies inside this text, not before it.
  group.before = group.tail;
  group.before.length -= text::toUtf8({&text.back(), 1}).size();
  group.before.last = text[text.size() - 2];
}

void TextCollector::addSilent(const PlacedText& shown) {
  if (!latest_ || !latest_->isLineOpen || !separator(*latest_, shown).empty()) return;
  latest_->tail.end = shown.end;
  std::vector<Part>& line = latest_->line;
  if (line.empty()) return;
  // The part is added only to compute its extent, which then widens the part before it, so that
  // endLine sees no gap there.
  addPart(*latest_, shown, {});
  const Part silent = std::move(line.back());
  line.pop_back();
  line.back().start = std::min(line.back().start, silent.start);
  line.back().end = std::max(line.back().end, silent.end);
}

void TextCollector::addPart(Group& group, const PlacedText& shown, std::u16string text) {
  const PageMatrix& start = shown.start;
  const double scale = std::hypot(start.a, start.b);
  const auto along = [&](PagePoint point) { return (point.x * start.a + point.y * start.b) / scale; };
  group.line.push_back({std::move(text), along(start.origin()), along(shown.end), start.scale()});
}

void TextCollector::endLine(Group& group) {
  std::vector<Part> parts = std::exchange(group.line, {});
  // Other lines already stand in group.text in the order in which they came, and stay like that.
  if (std::ranges::none_of(parts, pdf_text::hasRightToLeft, &Part::text)) return;
  std::ranges::stable_sort(parts, {}, &Part::start);
  std::u16string line;
  const Part* last = nullptr;
  for (const Part& part : parts) {
    const bool isApart = last && part.start - last->end > kWordDistance * std::max(part.letterSize, last->letterSize);
    if (isApart && !line.ends_with(u' ') && !part.text.starts_with(u' ')) line += u' ';
    line += part.text;
    last = &part;
  }
  bytes_ -= group.text.size();
  group.text.resize(group.lineStart);
  group.text += text::toUtf8(pdf_text::inReadingOrder(line));
  group.tail.length = group.text.size();
  bytes_ += group.text.size();
}

void TextCollector::breakLine() {
  for (auto& [size, group] : groups_) {
    endLine(group);
    group.isLineOpen = false;
  }
}

CXString TextCollector::result() {
  breakLine();
  std::string all;
  for (const auto& [size, group] : groups_) {
    all += group.text;
    if (groupBySize_) all += '\r';
  }
  return text::fromUtf8(text::utf8Prefix(all, limit()));
}
