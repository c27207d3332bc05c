// Catalog files of version 6, whose parts have numbers. The definitions and settings are records with a name. Other
// parts hold the records of a table, or plain numbers.
#pragma once

#include <map>
#include <string>

#include "base/text/cxstring.h"
#include "operations/old_catalogs/paged_file.h"

struct tDb6File {
  static constexpr int32_t kDefinitions = 1;
  static constexpr int32_t kSettings = 4;

  /// The records of a part by their names, up to the first that is damaged.
  using NamedRecords = std::map<std::u16string, tDbBlockHeader, std::less<>>;

  /// A part without pages for a number that the file does not have.
  const PagedPart& part(int32_t number) const;

  PagedFile file;
  std::vector<PagedPart> parts;
  std::map<int32_t, NamedRecords> named;
};

bool db6IsCatalog(const CXString& path);
/// Refuses a file whose lists of pages contradict one another.
bool db6Open(const CXString& path, tDb6File* catalog);

/// None, with `OldCatalogError::kDamaged`, when it is missing or lies behind damage.
Pack db6FindNamedRecord(tDb6File* catalog, int32_t part, std::u16string_view name);
/// The number of a table's part; -1, with no error, without one.
int32_t db6GetFileIndex(PackView definition, FourCC key);
