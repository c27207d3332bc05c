// A real catalog with the default layout, made by class id. The test program must need the module PcDBEngine.
#pragma once

#include <string>

#include "interfaces/database/database.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/database/table.h"
#include "tests/support/temp_folder.h"

/// These throw when they fail, which fails the test.
CInterfacePtr<IDatabase> createTestCatalog(const std::string& path);
CInterfacePtr<IDatabase> openTestCatalog(const std::string& path);

/// Lies in a folder of its own, and is closed and removed with the object.
class TestCatalog {
 public:
  TestCatalog() : catalog_(createTestCatalog(path())) {}
  ~TestCatalog();

  const TempFolder& folder() const { return folder_; }
  std::string path() const { return folder_ / "Test.kcf"; }

  IDatabase* get() const { return catalog_; }
  IDatabase* operator->() const { return catalog_; }
  template <class Interface>
  CInterfacePtr<Interface> as() const {
    return catalog_.as<Interface>();
  }

  CInterfacePtr<ITable> table(const CXString& name = table_name::kAssetRecords) const;
  /// Both answer the new ID.
  int32_t addRecord(const CXString& recordName) const;
  int32_t addCategory(const CXString& name, int32_t parentID = 0) const;

  /// Closes the catalog, if it is open, and opens its file with a new object.
  void reopen();

 private:
  TempFolder folder_;
  CInterfacePtr<IDatabase> catalog_;
};
