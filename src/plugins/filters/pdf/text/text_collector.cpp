#include "plugins/filters/pdf/text/text_collector.h"

#include <algorithm>

#include "base/text/utf8.h"
#include "plugins/filters/pdf/text/glyph_names.h"

namespace {

int32_t roundedSize(double letterSize) {
  constexpr double kLargest = 1e9;
  return letterSize < kLargest ? static_cast<int32_t>(letterSize + 0.5) : static_cast<int32_t>(kLargest);
}

}  // namespace

TextCollector::Gap TextCollector::gapBetween(const Tail& tail, const PlacedText& next) {
  const PageMatrix& start = next.start;
  const double x = start.e - tail.end.x;
  const double y = start.f - tail.end.y;
  const double scale = std::hypot(start.a, start.b) * std::max(start.scale(), tail.letterSize);
  return {(x * start.a + y * start.b) / scale, (y * start.a - x * start.b) / scale};
}

std::string_view TextCollector::separator(const Group& group, const PlacedText& next) {
  // A letter is raised or lowered by less, and words are further apart.
  constexpr double kLineDistance = 0.5;
  constexpr double kWordDistance = 0.12;
  constexpr double kOverlap = 1;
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

void TextCollector::add(const PlacedText& shown) {
  if (shown.text.empty() || isFull()) return;
  const double size = shown.start.scale();
  const auto [found, isNew] = groups_.try_emplace(groupBySize_ ? roundedSize(size) : 0);
  Group& group = found->second;
  bytes_ += isNew && groupBySize_ ? 1 : 0;
  bytes_ -= group.text.size();
  std::u16string text(shown.text);
  if (const std::u16string letter = accentedStart(group, shown); !letter.empty()) {
    text.replace(0, 1, letter);
    group.tail = group.before;
    group.text.resize(group.tail.length);
  }
  group.before = group.tail;
  group.text += separator(group, shown);
  group.text += text::toUtf8(text);
  bytes_ += group.text.size();
  group.tail = {group.text.size(), shown.end, size, text.back()};
  group.isLineOpen = true;
  if (text.size() == 1) return;
  group.before = group.tail;
  group.before.length -= text::toUtf8({&text.back(), 1}).size();
  group.before.last = text[text.size() - 2];
}

void TextCollector::breakLine() {
  for (auto& [size, group] : groups_) group.isLineOpen = false;
}

CXString TextCollector::result() const {
  std::string all;
  for (const auto& [size, group] : groups_) {
    all += group.text;
    if (groupBySize_) all += '\r';
  }
  return text::fromUtf8(text::utf8Prefix(all, limit()));
}
