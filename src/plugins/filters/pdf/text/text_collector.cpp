#include "plugins/filters/pdf/text/text_collector.h"

#include <algorithm>

#include "base/text/utf8.h"

namespace {

int32_t roundedSize(double letterSize) {
  constexpr double kLargest = 1e9;
  return letterSize < kLargest ? static_cast<int32_t>(letterSize + 0.5) : static_cast<int32_t>(kLargest);
}

}  // namespace

std::string_view TextCollector::separator(const Group& before, const PlacedText& next) {
  // In letter sizes. A letter is raised or lowered by less, and words are further apart.
  constexpr double kLineDistance = 0.5;
  constexpr double kWordDistance = 0.12;
  constexpr double kOverlap = 1;
  if (before.text.empty() || before.text.ends_with('\r')) return {};
  if (!before.isLineOpen) return "\r";
  const Matrix& start = next.start;
  const double size = start.scale();
  const double larger = std::max(size, before.letterSize);
  const double length = std::hypot(start.a, start.b);
  const double x = start.e - before.end.x;
  const double y = start.f - before.end.y;
  const double along = (x * start.a + y * start.b) / length;
  const double across = (y * start.a - x * start.b) / length;
  if (std::abs(across) > kLineDistance * larger) return "\r";
  const bool isApart = along > kWordDistance * std::min(size, before.letterSize) || along < -kOverlap * larger;
  return isApart && !before.text.ends_with(' ') && !next.text.starts_with(u' ') ? " " : "";
}

void TextCollector::add(const PlacedText& shown) {
  if (shown.text.empty() || isFull()) return;
  const double size = shown.start.scale();
  const auto [found, isNew] = groups_.try_emplace(groupBySize_ ? roundedSize(size) : 0);
  Group& group = found->second;
  const size_t before = group.text.size();
  group.text += separator(group, shown);
  group.text += text::toUtf8(shown.text);
  group.end = shown.end;
  group.letterSize = size;
  group.isLineOpen = true;
  bytes_ += group.text.size() - before + (isNew && groupBySize_ ? 1 : 0);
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
