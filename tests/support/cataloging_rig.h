// A new catalog and a folder of files to put into it, on the real application classes and plug-ins.
#pragma once

#include <gtest/gtest.h>

#include "base/error/error_state.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloger.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "operations/references/xml_asset_ref.h"
#include "services/sets/asset_handling_sets.h"
#include "services/sets/metadata_templates.h"
#include "tests/support/started_model.h"

// Each test gets a started model, a catalog and a temporary folder, and catalogs files from that
// folder by name. run() passes one asset to a CCataloger and returns what was reported; the record
// IDs in those reports lead through record() to the tags that text() and categoryNames() read.
// env_ decides which environment a run works with: the constructor picks the default one for the
// catalog, and fillCaptions() replaces it, so it has to be called before the run that it should
// affect.
class CatalogingTest : public testing::Test {
 protected:
  /// What a run has reported of one asset.
  struct Report {
    assetProcessingMethod method;
    int32_t recordID;
    int32_t error;
  };

  CatalogingTest() { EXPECT_TRUE(model_.session->getDefaultAppEnvByICatalog(catalog(), &env_)); }
  // Resets the collection itself, not the pointer to it, while the database and the model still
  // exist; the members are destroyed only after this body.
  ~CatalogingTest() override { collection_->reset(); }

  ICatalog* catalog() const { return collection_->peekICatalog(); }
  ICategories* categories() const { return collection_->peekICategories(); }

  CInterfacePtr<IAssetAccess> access(const std::string& name) const {
    CInterfacePtr<IAssetAccess> asset;
    EXPECT_EQ(env_->assetStoreMgr->CreateFileAssetAccess(files_ / name, asset.out()), S_OK);
    return asset;
  }

  std::vector<Report> run(const std::string& name, int32_t category = CCataloger::kNoCategory,
                          CCatalogingProgress* progress = nullptr) {
    // Captures nothing, so the list that it fills has to come in through the data pointer given to
    // CatalogAssets.
    const auto hear = [](IAssetTagCollection*, assetProcessingMethod method, IAssetAccess*, int32_t recordID, int32_t,
                         int32_t, void* data) {
      if (method == kAssetCounted) return;
      // The pending error is read during the call, so a report holds the code as it stood at that
      // moment, not the one left at the end of the run.
      static_cast<std::vector<Report>*>(data)->push_back({method, recordID, pendingErrorCode()});
    };
    std::vector<Report> reports;
    CInterfacePtr<IAssetAccessCollection> assets;
    const ErrorKeeper unseen;
    EXPECT_TRUE(duGetIAssetAccessCollection(access(name), assets.out()));
    EXPECT_TRUE(CCataloger(env_, catalog(), categories())
                    .CatalogAssets(nullptr, assets, {}, 0, hear, &reports, category, false, progress));
    return reports;
  }

  CInterfacePtr<IAssetTag> record(int32_t id) const {
    CInterfacePtr<IAssetTag> tag;
    EXPECT_TRUE(collection_->getAssetTagByID(id, tag.out()));
    return tag;
  }

  // A missing value becomes the text "(none)", so that a test can compare it like any other.
  static CXString text(IAssetTag* tag, const GUID& field) {
    return cataloging::textOf(queryInterface<IAssetInformation>(tag), field).value_or(u"(none)");
  }

  /// Until another handling set is chosen, new records get the caption from a metadata template.
  void fillCaptions(const CXString& caption) {
    // One name serves the template set, the handling set that refers to it, and the lookup of the
    // environment.
    const CXString name = u"Scans";
    const auto entries = newListPack();
    entries->listAppendPack(packs::record("GUID"_fcc, CXString(record_field_uid::kCaption.toString()), "FTyp"_fcc,
                                          int32_t{0}, "Valu"_fcc, caption, "Fill"_fcc, int32_t{1}));
    CRefPtr<CMetadataTemplates> templates;
    CRefPtr<CAssetHandlingSets> sets;
    // The chain stops at the first step that fails. The assertion then ends only this function,
    // not the test that called it.
    ASSERT_TRUE(CMetadataTemplates::createMetadataTemplates(model_.session, false, templates.out()) &&
                templates->createSet(name, false, packs::record("Enty"_fcc, entries.get())) &&
                CAssetHandlingSets::createAssetHandlingSets(model_.session, false, sets.out()) &&
                sets->createSet(name, false,
                                packs::record(handling_key::kUseMetadataTemplate, int32_t{1},
                                              handling_key::kMetadataTemplateName, name)) &&
                model_.session->getAppEnv(name, &env_));
  }

  /// As somebody does who takes the record out of it.
  void leaveCategory(int32_t id, const CXString& name) const {
    const auto tag = record(id);
    int32_t category = 0;
    EXPECT_EQ(categories()->findCategoryByName(name, &category), S_OK);
    EXPECT_EQ(queryInterface<IAssetTagCategories>(tag.get())->removeCategory(category), S_OK);
    EXPECT_EQ(tag->saveRecord(), S_OK);
  }
  std::vector<CXString> categoryNames(IAssetTag* tag) const {
    const auto assigned = queryInterface<IAssetTagCategories>(tag);
    int32_t count = 0;
    assigned->countCategories(&count);
    // Sized beforehand, since each name is written straight into its slot.
    std::vector<CXString> names(count);
    for (int32_t index = 0, id = 0; index < count; ++index) {
      assigned->getCategoryID(index, &id);
      EXPECT_EQ(categories()->getCategoryName(id, &names[index]), S_OK);
    }
    return names;
  }

  // Members are built from here downwards and destroyed in reverse. collection_ is made from
  // database_, so it has to stay below it.
  StartedModel model_;
  TestCatalog database_;
  TempFolder files_;
  CRefPtr<CCatalogCollection> collection_ = StartedModel::collectionOf(database_);
  CAppEnv* env_ = nullptr;
};
