// The catalog of a large picture archive: 1,000,000 records with thumbnails, 40,000 folders and 10,000 subjects.
#pragma once

#include <string>

#include "model/catalog/catalog_collection.h"

namespace large_catalog {

inline constexpr int32_t kRecords = 1'000'000;

/// In the keywords of 100 records, and of every second one.
inline constexpr char kRareWord[] = "kingfisher";
inline constexpr char kCommonWord[] = "outdoor";
/// The category above all folders, the one above all subjects, and a folder of 25 pictures.
inline constexpr char kAllFolders[] = "Archive";
inline constexpr char kAllSubjects[] = "Subjects";
inline constexpr char kOneFolder[] = "Harbour festival";

/// Makes the catalog unless it is there, which takes minutes and some gigabytes. It is kept in the folder that
/// FOLIONIX_BENCH_DATA names, else in a temporary one. The model must have been started.
const std::string& path();

/// Catalogs the files of a folder with the default settings.
void catalogFolder(CCatalogCollection* catalog, const std::string& folder);

}  // namespace large_catalog
