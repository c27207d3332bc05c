// What the references of imported records lead to on this computer.
#include <gtest/gtest.h>

#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/copied_sources.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/fields/common_fields.h"
#include "model/session/app_env.h"
#include "operations/catalogs/environment.h"
#include "operations/exchange/export.h"
#include "operations/exchange/import.h"
#include "operations/saving/record_finder.h"
#include "tests/support/catalog_object.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"
#include "tests/support/temp_folder.h"

namespace {

// A record that refers to a file is exported, and the list is imported twice: as it is, and with
// another disk name in the reference. The path exists in both cases, so the disk name alone
// decides whether the file is found. The reference to a source must be kept or dropped along with
// it.
TEST(ImportedReferences, LeadToNoOtherFileThatHasTheSamePlaceOnThisComputer) {
  const StartedModel model;
  TestCatalogObject source;
  CAppEnv* env = nullptr;
  ASSERT_TRUE(model.session->getDefaultAppEnvByICatalog(source.catalog, &env));
  const TempFolder folder;
  folder.write("scan0001.tif", "a letter");
  CInterfacePtr<IAssetAccess> file;
  ASSERT_OK(env->assetStoreMgr->CreateFileAssetAccess(folder / "scan0001.tif", file.out()));
  const auto record = RecordFinder(source.catalog).find(source.addRecord("scan0001.tif"));
  ASSERT_TRUE(cataloging::setReference(record, cataloging::assetOf(env, file), nullptr));
  // In a catalog with a central folder, from which people make a new one.
  constexpr uint8_t kSource[] = {1, 2};
  // The fields must exist before one of them gets a value.
  cataloging::createSourceFields(env, source.catalog);
  ASSERT_OK(record.as<IAssetInformation>()->setBinary(record_field_uid::kSourceAssetRef, kSource, sizeof kSource));
  ASSERT_OK(record->saveRecord());

  const auto stream = newMemoryStream();
  CExport writer;
  ASSERT_TRUE(writer.initialize(env, source.catalog, source.categories, stream, true, LayoutKind::kRecords, true) &&
              writer.exportAssetTag(record));
  const auto bytes = *streams::readAll(stream);
  const std::string ofThisComputer(bytes.begin(), bytes.end());
  constexpr std::string_view kDiskName = "44724E6D55436872";  // "DrNmUChr", and then the name in UTF-16.
  const size_t name = ofThisComputer.find(kDiskName);
  ASSERT_NE(name, std::string::npos);
  std::string ofAnother = ofThisComputer;
  // Four hex digits are one UTF-16 unit, so just the first character of the disk name changes and
  // all lengths stay the same.
  ofAnother.replace(name + kDiskName.size(), 4, "0058");

  // The file now has other contents at the same path, which must not keep the unchanged list from
  // finding it.
  folder.write("scan0001.tif", "another letter");
  for (const auto& [text, isFound] : {std::pair(ofThisComputer, true), {ofAnother, false}}) {
    // Each round has a new catalog, so the first import can't affect the second.
    TestCatalogObject target;
    CImport reader;
    std::vector<int32_t> added;
    const auto list = newMemoryStream({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    ASSERT_TRUE(reader.initialize(env, target.catalog, target.categories, nullptr, list, LayoutKind::kRecords, true) &&
                reader.ImportAssetTags(&added));
    // In the second round the file is expected to be missing, which is no error here.
    const ErrorSilencer mayBeMissing;
    const auto imported = RecordFinder(target.catalog).find(added.at(0));
    EXPECT_EQ(cataloging::accessOf(env, imported) != nullptr, isFound);
    EXPECT_EQ(cataloging::hasValue(imported.as<IAssetInformation>(), record_field_uid::kSourceAssetRef), isFound)
        << "or the photo would be copied there again, or not at all";
  }
}

}  // namespace
