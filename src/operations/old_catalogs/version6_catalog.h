// How a version-6 catalog is carried over. It describes its own fields, so tables are copied field by field, and
// records and categories keep their IDs.
#pragma once

#include "operations/old_catalogs/old_catalog.h"
#include "operations/old_catalogs/version6_file.h"

class Version6Catalog final : public OldCatalog {
 public:
  static std::unique_ptr<Version6Catalog> open(const CXString& path);

  bool hasUsersAndRoles() override;

 private:
  bool convertInto(const Target& target, ConversionProgress* progress) override;

  tDb6File file_;
};
