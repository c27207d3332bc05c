/*
 * Folds UTF-16 units through three maps that are built at compile time from the rows of the case
 * tables. A look-up takes the page by the unit's high byte and a difference by its low byte, then
 * adds the difference. The functions for units, strings and comparisons all share these maps.
 */
#include "base/text/case_folding.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

#include "base/text/case_tables.h"

namespace text {
namespace {

/// The rows of a table, spread at compile time over pages of 256 differences.
class FoldingMap {
 public:
  enum class Direction { kForward, kBackward };

  constexpr FoldingMap(std::span<const CasePair> rows, Direction direction) {
    uint8_t usedPages = 0;
    for (auto [from, to] : rows) {
      if (direction == Direction::kBackward) std::swap(from, to);
      uint8_t& page = pageOf_[from >> 8];
      // Numbers start at 1, as page 0 serves all high bytes that no row mentions.
      if (page == 0) page = ++usedPages;
      // Where several rows share a key, the first one holds.
      char16_t& difference = pages_[page][from & 0xFF];
      // Differences wrap at 65,536: "a" to "A" is 0x41 - 0x61 = 0xFFE0, and 0x61 + 0xFFE0 cut to
      // 16 bits is 0x41 again.
      if (difference == 0) difference = static_cast<char16_t>(to - from);
    }
  }

  constexpr char16_t operator()(char16_t unit) const {
    return static_cast<char16_t>(unit + pages_[pageOf_[unit >> 8]][unit & 0xFF]);
  }

 private:
  // Page 0 included, so the rows of one map may touch 12 different high bytes. One more would
  // index past the array, which a constant expression does not allow, so the build would stop.
  static constexpr size_t kMaxPages = 13;

  std::array<uint8_t, 256> pageOf_{};
  /// Page 0 changes nothing.
  std::array<std::array<char16_t, 256>, kMaxPages> pages_{};
};

constexpr FoldingMap kUpper(kUpperCaseRows, FoldingMap::Direction::kForward);
// The same rows read backward. Where several letters share a capital, the order of the rows
// decides which one comes back.
constexpr FoldingMap kLower(kUpperCaseRows, FoldingMap::Direction::kBackward);
constexpr FoldingMap kStrip(kStripRows, FoldingMap::Direction::kForward);

std::u16string fold(std::u16string_view text, const FoldingMap& map) {
  std::u16string result(text);
  for (char16_t& unit : result) unit = map(unit);
  return result;
}

int compareFolded(std::u16string_view a, std::u16string_view b, const FoldingMap& map) {
  const size_t common = std::min(a.size(), b.size());
  for (size_t i = 0; i < common; ++i) {
    // Equal units need no look-up. The first pair that still differs after folding decides.
    if (a[i] != b[i] && map(a[i]) != map(b[i])) return map(a[i]) < map(b[i]) ? -1 : 1;
  }
  return (a.size() > b.size()) - (a.size() < b.size());
}

}  // namespace

char16_t upper(char16_t unit) noexcept { return kUpper(unit); }
char16_t lower(char16_t unit) noexcept { return kLower(unit); }
char16_t stripUpper(char16_t unit) noexcept { return kStrip(unit); }

std::u16string upper(std::u16string_view text) { return fold(text, kUpper); }
std::u16string lower(std::u16string_view text) { return fold(text, kLower); }
std::u16string stripUpper(std::u16string_view text) { return fold(text, kStrip); }

// The library promises only the sign of compare(), so it is cut to -1, 0 or 1.
int compare(std::u16string_view a, std::u16string_view b) noexcept { return std::clamp(a.compare(b), -1, 1); }
int compareUpper(std::u16string_view a, std::u16string_view b) noexcept { return compareFolded(a, b, kUpper); }
int compareStripUpper(std::u16string_view a, std::u16string_view b) noexcept { return compareFolded(a, b, kStrip); }

}  // namespace text
