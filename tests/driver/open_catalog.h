// A local catalog with all its records, open for the length of a command.
#pragma once

#include <functional>
#include <initializer_list>
#include <string>

#include "interfaces/catalog/asset_information.h"
#include "interfaces/database/database.h"
#include "model/catalog/catalog_collection.h"

namespace driver {

CXString absolutePath(const std::string& path);
/// Neither repairs it nor asks. Empty on failure.
CInterfacePtr<IDatabase> openDatabase(const std::string& path);

class OpenCatalog {
 public:
  enum Mode { kExisting, kCreateIfMissing };

  explicit OpenCatalog(const std::string& path, Mode mode = kExisting);
  OpenCatalog(const OpenCatalog&) = delete;
  OpenCatalog& operator=(const OpenCatalog&) = delete;
  ~OpenCatalog();

  explicit operator bool() const { return collection_ != nullptr; }
  CCatalogCollection* get() const { return collection_; }
  CCatalogCollection* operator->() const { return collection_; }
  /// Writes everything out, and tells whether that has worked.
  bool close();

  /// The found records, each with those of the fields that the catalog has; none stands for all.
  bool forEachRecord(std::initializer_list<GUID> fields, const std::function<bool(IAssetInformation*)>& visit) const;

 private:
  CRefPtr<CCatalogCollection> collection_;
};

}  // namespace driver
