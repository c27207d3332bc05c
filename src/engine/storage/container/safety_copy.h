// A second copy of what everything else in a container hangs on: its header area, and the files of the table
// definitions and of the settings. It lies in a logical file that nothing names, and its pages can be recognised
// without the page maps. The layout is in docs/catalog-format.md.
#pragma once

#include <optional>
#include <vector>

#include "engine/storage/io/journaled_file.h"

namespace storage {

struct SafetyCopy {
  uint64_t generation = 0;
  std::vector<uint8_t> headerArea;
  std::vector<uint8_t> definitions;
  std::vector<uint8_t> settings;

  bool hasContentOf(const SafetyCopy& other) const {
    return headerArea == other.headerArea && definitions == other.definitions && settings == other.settings;
  }
  uint32_t pagesNeeded() const;
  /// As `pages` whole pages, which may be more than needed.
  std::vector<uint8_t> encode(uint32_t pages) const;
  /// Nothing unless every page is there and intact.
  static std::optional<SafetyCopy> decode(Bytes pages);
  static bool isPageOfOne(Bytes page);
  /// The newest whole copy in the file, wherever its pages lie.
  static std::optional<SafetyCopy> find(const JournaledFile& file);
};

}  // namespace storage
