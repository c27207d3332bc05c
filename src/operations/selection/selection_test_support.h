// The surroundings for tests of the operations on selected records.
#pragma once

#include <gtest/gtest.h>

#include "interfaces/assets/asset.h"
#include "interfaces/selection/selection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/record/records_test_support.h"
#include "model/session/app_env.h"
#include "operations/selection/asset_files.h"
#include "operations/selection/selection_helper.h"
#include "tests/support/temp_folder.h"

namespace selection_testing {

using records_testing::OpenCatalog;
using records_testing::require;
namespace uid = record_field_uid;

/// Two catalogs in one collection, with their files in one folder and an empty folder to copy to.
class SelectionTest : public testing::Test {
 protected:
  // The members have opened both catalogs by now. The environment is that of the first catalog and
  // serves for files of both.
  SelectionTest() {
    require(session->getDefaultAppEnvByICatalog(first.catalog, &env));
    require(CMultiCatalogCollection::createLocalMultiCatalogCollection(both.out()));
    require(both->addCatalogCollection(first.collection) && both->addCatalogCollection(second.collection));
  }

  AssetPtr file(const std::string& path) {
    AssetPtr access;
    require(SUCCEEDED(env->assetStoreMgr->CreateFileAssetAccess(path, access.out())));
    return access;
  }

  // Writes the file, then catalogs it. Both catalogs share one folder, so the same name added to
  // each gives two records that name one file.
  int32_t add(OpenCatalog& catalog, const std::string& name, const std::string& bytes = "data",
              bool isProtected = false) {
    return catalog.add(name, [&](IAssetTag* tag) {
      CInterfacePtr<IAsset> asset;
      require(SUCCEEDED(env->assetStoreMgr->NewAsset(asset.out())));
      require(SUCCEEDED(asset->SetFromAssetAccess(file(files.write(name, bytes)))) && SUCCEEDED(tag->setAsset(asset)));
      queryInterface<IAssetInformation>(tag)->setBool(uid::kDontDelete, isProtected);
    });
  }

  CInterfacePtr<ISelection> selection() { return queryInterface<ISelection>(records()); }
  IAssetTagSuperCollection* records() { return both->peekIAssetTagSuperCollection(); }

  // The records have to be found before they can be selected. The helper then works on those of
  // both catalogs, whatever a test had selected before.
  CSelectionHelper onAll(IAssetAccess* destination = nullptr) {
    require(SUCCEEDED(records()->findAllRecords()) && SUCCEEDED(selection()->selectAll(true)));
    return CSelectionHelper(both, nullptr, true, destination);
  }

  // If the count fails, -1 remains, which no expected number equals.
  int32_t total() {
    int32_t count = -1;
    records()->getTotalCount(&count);
    return count;
  }

  // Reads through the catalog's own collection instead of the common one, so it doesn't depend on
  // what the window has found.
  static CInterfacePtr<IAssetInformation> stored(OpenCatalog& catalog, int32_t id) {
    CInterfacePtr<IAssetTag> tag;
    require(SUCCEEDED(catalog.collection->peekIAssetTagCollection()->getAssetTagByID(id, nullptr, tag.out())));
    return tag.as<IAssetInformation>();
  }

  // Leaves the other members at their defaults, among them the super collection and the values.
  // Code under test that needs them has to get them from the test.
  SelectedRecord recordOf(OpenCatalog& catalog, int32_t id) {
    return {.session = session,
            .env = env,
            .catalog = catalog.catalog,
            .categories = catalog.collection->peekICategories(),
            .tag = stored(catalog, id).as<IAssetTag>()};
  }

  // Where the stored record says its file is now. The file must be a local one, as the path is
  // used unchecked.
  std::string pathOf(OpenCatalog& catalog, int32_t id) {
    CInterfacePtr<IAsset> asset;
    AssetPtr access;
    require(SUCCEEDED(stored(catalog, id).as<IAssetTag>()->createAsset(env->assetStoreMgr, asset.out())));
    require(SUCCEEDED(asset->GetAssetAccess(0, access.out())));
    return localFilePath(access)->toUtf8();
  }

  // Only the first catalog gets the fields. Their types are borrowed from fields it has already:
  // that of the asset reference for the copy, that of the record name for the history. A field
  // that is present is left alone.
  void addVersionFields() {
    for (const GUID& field : {uid::kCheckOutAsset, uid::kVersionHistory}) {
      bool present = false;
      tTypedString type;
      first.layout->hasField(field, &present);
      first.layout->getFieldType(field == uid::kCheckOutAsset ? uid::kAssetRef : uid::kRecordName, &type);
      require(present ||
              SUCCEEDED(first.layout->createField(field, field == uid::kCheckOutAsset ? "Copy" : "History", type)));
    }
  }

  // Runs before the members are destroyed, so no error of the test is pending while the catalogs
  // close.
  void TearDown() override { uerResetError_func(); }

  const ErrorKeeper keeper;
  // The order matters. Members go in reverse, so the catalogs are closed before the model ends and
  // before their folders are deleted.
  const TempFolder catalogs;
  const TempFolder files;
  const TempFolder target;
  records_testing::StartedModel model;
  // Initialized after the model has started, which the catalogs below need as well.
  CPictaraSession* const session = CPictara::peekLocalPictaraSession();
  OpenCatalog first{catalogs / "First.kcf"};
  OpenCatalog second{catalogs / "Second.kcf"};
  CRefPtr<CMultiCatalogCollection> both;
  CAppEnv* env = nullptr;
};

}  // namespace selection_testing
