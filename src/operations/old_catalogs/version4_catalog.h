// How a version-4 catalog is carried over. Its records have fixed fields, known by four-character codes.
#pragma once

#include "operations/old_catalogs/old_catalog.h"
#include "operations/old_catalogs/version4_file.h"

/// The new IDs of the old categories.
using CategoryIDs = std::unordered_map<int32_t, int32_t>;

class Version4Catalog final : public OldCatalog {
 public:
  static std::unique_ptr<Version4Catalog> open(const CXString& path);

 private:
  bool convertInto(const Target& target, ConversionProgress* progress) override;

  tDb4File file_;
};

// The steps, in their order. What is damaged or missing is left out, and noted as a loss.
bool db4ConvertStatusList(tDb4File* old, ICatalog* catalog, ConversionProgress* progress);
bool db4ConvertUsers(tDb4File* old, IDatabase* database, ConversionProgress* progress);
bool db4ConvertCategories(tDb4File* old, IDatabase* database, ConversionProgress* progress, CategoryIDs* ids);
bool db4ConvertRecords(tDb4File* old, ICatalog* catalog, IAssetStoreMgr* stores, const CategoryIDs& categories,
                       ConversionProgress* progress);
bool db4ConvertSettings(tDb4File* old, ICatalog* catalog, IAssetStoreMgr* stores, ConversionProgress* progress);
