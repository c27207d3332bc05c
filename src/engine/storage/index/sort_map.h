// The collation tables of the string indexes. Characters with one weight give the same key. The files fix the order
// of stored indexes and so never change. Safe to call from any thread.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class SortMap {
 public:
  /// Null unless the bytes are a sound file. What lies below the first run keeps its own code.
  static std::unique_ptr<SortMap> parse(std::span<const uint8_t> file);

  char16_t weightOf(char16_t unit) const { return weights_[unit]; }

 private:
  std::array<char16_t, 0x10000> weights_;
};

/// Loaded once and kept for the life of the process; null, with the error recorded, when that fails.
const SortMap* loadSortMap(uint8_t language);
/// Without a map the text stays as it is.
std::u16string foldText(std::u16string_view text, const SortMap* map);

/// The languages that have a sort map of their own.
std::vector<uint8_t> listSortMapLanguages();
inline std::vector<uint8_t> listSortLanguages() { return listSortMapLanguages(); }
