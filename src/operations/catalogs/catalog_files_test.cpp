#include "operations/catalogs/catalog_files.h"

#include <gtest/gtest.h>

#include "tests/support/started_model.h"
#include "tests/support/temp_folder.h"
#include "tests/support/unreadable_file.h"

namespace {

TEST(CatalogFiles, AreNotReplacedEvenWhenTheyCannotBeReadForAMoment) {
  const StartedModel model;
  const TempFolder folder;
  const std::string list = folder.write("list.txt", "Names"), few = folder.write("few.txt", "a");
  const std::string catalog = folder.write("a.kcf", "fck. and the rest");
  const auto errorOfReplacing = [](const std::string& path) {
    return errorOfCall(checkReplacesNoCatalog(CXString(path)));
  };
  for (const std::string& path : {list, few, folder / "new.txt", folder.path()}) EXPECT_EQ(errorOfReplacing(path), -1);
  EXPECT_EQ(errorOfReplacing(catalog), static_cast<int32_t>(CatalogFileError::kWouldReplaceCatalog));

  const UnreadableFile unreadable(catalog);
  EXPECT_EQ(errorOfReplacing(catalog), static_cast<int32_t>(Error::kReadWriteFailed));
}

}  // namespace
