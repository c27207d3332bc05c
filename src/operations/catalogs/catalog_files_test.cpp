#include "operations/catalogs/catalog_files.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include "tests/support/started_model.h"
#include "tests/support/temp_folder.h"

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

  rlimit usual{};
  ASSERT_EQ(::getrlimit(RLIMIT_NOFILE, &usual), 0);
  const rlimit noMore{0, usual.rlim_max};
  ASSERT_EQ(::setrlimit(RLIMIT_NOFILE, &noMore), 0);
  const int32_t errorWhileUnreadable = errorOfReplacing(catalog);
  ::setrlimit(RLIMIT_NOFILE, &usual);
  EXPECT_EQ(errorWhileUnreadable, static_cast<int32_t>(Error::kReadWriteFailed));
}

}  // namespace
