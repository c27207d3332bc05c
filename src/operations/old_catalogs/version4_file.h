// Catalog files of version 4. One part holds a block for each record, another the settings, status names, users and
// categories.
#pragma once

#include <functional>
#include <unordered_map>

#include "base/text/cxstring.h"
#include "operations/old_catalogs/paged_file.h"

struct tDb4File {
  PagedFile file;
  PagedPart records;
  PagedPart catalog;
};

namespace db4_category {
inline constexpr uint16_t kHasKids = 2;
inline constexpr uint16_t kRelated = 4;
inline constexpr uint16_t kFolder = 8;
inline constexpr uint16_t kHasPath = 16;
}  // namespace db4_category

struct tDb4CategoryEntry {
  bool has(uint16_t flag) const { return (flags & flag) != 0; }

  int32_t id = 0;
  int32_t parentID = 0;  ///< 0 at the top level.
  uint16_t flags = 0;
  int32_t originalID = 0;   ///< Of a related category.
  int32_t volumeID = 0;     ///< Of a folder.
  int32_t directoryID = 0;  ///< Of a folder.
  CXString name;
  std::optional<CXString> path;
};

class Db4CategoryTable {
 public:
  Db4CategoryTable() = default;
  explicit Db4CategoryTable(std::vector<tDb4CategoryEntry> entries);

  size_t size() const { return entries_.size(); }
  /// Visits each category once and after its parent, kids in the order of the table, as long as `visit` answers true.
  /// Categories that no way leads to from the top level are left out.
  bool walk(const std::function<bool(const tDb4CategoryEntry&)>& visit) const;

 private:
  std::vector<tDb4CategoryEntry> entries_;
  std::unordered_map<int32_t, std::vector<size_t>> kids_;
};

bool db4IsCatalog(const CXString& path);
bool db4Open(const CXString& path, tDb4File* catalog);

// None, with no error, when the block is missing or damaged.
Pack db4LoadSettings(tDb4File* catalog);
Pack db4LoadStatusList(tDb4File* catalog);
Pack db4LoadUsers(tDb4File* catalog);
std::optional<Db4CategoryTable> db4LoadCategoryTable(tDb4File* catalog);
