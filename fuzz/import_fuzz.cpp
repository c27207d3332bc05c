// Imports any bytes as records and as categories into a real catalog.
#include "model/session/pictara_session.h"
#include "operations/exchange/import.h"
#include "tests/support/catalog_object.h"
#include "tests/support/started_model.h"
#include "tests/support/test_runtime.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  static const StartedModel model;
  static const TestCatalogObject target;
  CAppEnv* env = nullptr;
  model.session->getDefaultAppEnvByICatalog(target.catalog, &env);
  for (const LayoutKind kind : {LayoutKind::kRecords, LayoutKind::kCategories}) {
    CImport reader;
    if (reader.initialize(env, target.catalog, target.categories, nullptr, newMemoryStream({data, size}), kind, true)) {
      kind == LayoutKind::kRecords ? reader.ImportAssetTags(nullptr) : reader.ImportCategories(true, nullptr, nullptr);
    }
    uerResetError_func();
  }
  return 0;
}
