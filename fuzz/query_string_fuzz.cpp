// Parses any text as a query, and as a permission filter, for a real catalog.
#include "base/error/error.h"
#include "operations/query/query_strings.h"
#include "tests/support/catalog_object.h"
#include "tests/support/test_runtime.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  static const TestCatalogObject catalog;
  const CXString text(std::string_view(reinterpret_cast<const char*>(data), size));
  CInterfacePtr<IQuery> query;
  quFromString(text, 1, catalog.file.get(), false, 0, query.out());
  duCreateIQueryFromRecordQueryString(nullptr, catalog.catalog, catalog.categories, text, query.out());
  uerResetError_func();
  return 0;
}
