// Imports any bytes as records and as categories into a real catalog.
#include "base/values/stream_access.h"
#include "fuzz/fuzz_target.h"
#include "model/session/pictara_session.h"
#include "operations/exchange/export.h"
#include "operations/exchange/export_format.h"
#include "operations/exchange/import.h"
#include "tests/support/catalog_object.h"
#include "tests/support/started_model.h"
#include "tests/support/test_runtime.h"

Inputs makeSeeds() {
  const StartedModel model;
  TestCatalogObject source;
  CAppEnv* env = nullptr;
  model.session->getDefaultAppEnvByICatalog(source.catalog, &env);
  CInterfacePtr<IAssetTag> record;
  source.addRecord(
      u"a.jpg",
      [&](IAssetInformation* values) {
        using namespace record_field_uid;
        values->setLong(kHorizontalPixels, 640);
        values->setString(kDescription, u"Two\rlines");
        // The callback's object is kept under its other interface, because `exportAssetTag` needs
        // the record after `addRecord` has returned.
        record = queryInterface<IAssetTag>(values);
      },
      u"Places:Europe");

  Inputs seeds;
  for (const LayoutKind kind : {LayoutKind::kRecords, LayoutKind::kCategories}) {
    const auto stream = newMemoryStream();
    CExport writer;
    if (!writer.initialize(env, source.catalog, source.categories, stream, true, kind, true) ||
        !(kind == LayoutKind::kRecords ? writer.exportAssetTag(record) : writer.exportCategories({}, 0, false))) {
      // A failed export ends the process, as a missing seed would otherwise go unnoticed and leave
      // a layout poorly covered.
      std::abort();
    }
    seeds.push_back(streams::readRange(stream, 0, streams::size(stream).value()).value());
  }

  // The older versions, with fixed columns.
  std::string line;
  // Every third column holds a 1, from 0 to 21, which makes eight; the other 16 are empty. Each
  // ends in a tab, so the category appended below lands in a 25th column.
  for (int column = 0; column < 24; ++column) line += column % 3 == 0 ? "1\t" : "\t";
  for (const std::string_view version : std::span(export_format::kRecordVersions).last(2)) {
    seeds.push_back(inputOf(std::string(version) + '\r' + line + "Places:Asia\r"));
  }
  for (const std::string_view version : std::span(export_format::kCategoryVersions).last(3)) {
    seeds.push_back(
        inputOf(std::string(version) + "\rPlaces\t\t1\t0\tN\rAsia\tPlaces\t2\t1\tA\t1\rDisk\t\t3\t0\tD\t1\t2\r"));
  }
  return seeds;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  // Starting a model for each input would be slow, so model and catalog live as long as the
  // process. What an earlier input imported can still be in the catalog, so a failure may depend
  // on the inputs before it. The model comes first, and is thus destroyed last.
  static const StartedModel model;
  static const TestCatalogObject target;
  const ErrorKeeper keepErrors;
  CAppEnv* env = nullptr;
  model.session->getDefaultAppEnvByICatalog(target.catalog, &env);
  for (const LayoutKind kind : {LayoutKind::kRecords, LayoutKind::kCategories}) {
    CImport reader;
    // Each layout gets a new stream, as the first import may have moved the position of its own. A
    // refused header just skips the import.
    if (reader.initialize(env, target.catalog, target.categories, nullptr, newMemoryStream({data, size}), kind, true)) {
      kind == LayoutKind::kRecords ? reader.ImportAssetTags(nullptr) : reader.ImportCategories(true, nullptr, nullptr);
    }
    // Clears the error of this layout, so that it does not carry over into the next import or the
    // next input.
    uerResetError_func();
  }
  return 0;
}
