// A catalog object with its categories over a real catalog, reached by class id.
#pragma once

#include <functional>

#include "base/values/value_objects.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/values/query.h"
#include "tests/support/managed_catalog.h"

// The catalog object works on the file that the struct itself owns. The file is declared first, so
// it outlives the catalog and the categories.
struct TestCatalogObject {
  TestCatalogObject() {
    // The categories come from the catalog, so it has to be initialized first; a failure of either
    // ends the constructor.
    if (FAILED(catalog->initialize(file.get(), nullptr, nullptr, nullptr)) ||
        FAILED(catalog->newCategories(categories.out()))) {
      throw std::runtime_error("The test's catalog object could not be set up.");
    }
  }
  // The categories are closed while the catalog and its file still exist.
  ~TestCatalogObject() { categories->close(); }

  /// Answers the new record's ID.
  int32_t addRecord(const CXString& name, const std::function<void(IAssetInformation*)>& fill = {},
                    const CXString& category = {}) {
    CInterfacePtr<IAssetTag> record;
    int32_t id = 0;
    catalog->newAssetTag(record.out());
    // The name is set before `fill` runs, so `fill` may replace it. Name, other fields and
    // category are all in place before the one save.
    record.as<IAssetInformation>()->setString(record_field_uid::kRecordName, name);
    if (fill) fill(record.as<IAssetInformation>());
    // Here `id` is the category's; after the save the same variable takes the record's ID. Without
    // a category this step is left out.
    if (!category.isEmpty() && SUCCEEDED(categories->createCategoryPath(category, &id, false))) {
      record.as<IAssetTagCategories>()->addCategory(id);
    }
    if (FAILED(record->saveRecord()) || FAILED(record->getRecordID(&id)))
      throw std::runtime_error("A record was not saved.");
    return id;
  }

  ManagedCatalog file;
  CInterfacePtr<ICatalog> catalog = createInstance<ICatalog>(CLSID_Catalog);
  CInterfacePtr<ICategories> categories;
};
