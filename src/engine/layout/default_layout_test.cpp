#include "base/product/product_info.h"
#include "base/settings/registry.h"
#include "engine/catalog/catalog_test_support.h"
#include "engine/layout/layout.h"

namespace catalog_test {
namespace {

std::string layoutKey(const std::string& below = {}) {
  return "Software\\Orvid\\" + std::string(productInfo().name()) + "\\Preferences\\DefaultLayout_UTF8x(v9)" + below;
}

bool isUserDefined() {
  bool userDefined = false;
  EXPECT_TRUE(isDefaultLayoutUserDefined(&userDefined));
  return userDefined;
}

/// Each new catalog has an origin of its own.
Dump dumpWithoutOrigin(const TestCatalog& catalog) {
  CInterfacePtr<IPack> properties;
  EXPECT_OK(catalog->getCatalogProperties(properties.out()));
  if (packs::has(properties, catalog_property::kOrigin)) {
    EXPECT_OK(properties->recDeleteItem(catalog_property::kOrigin));
  }
  EXPECT_OK(catalog->setCatalogProperties(properties));
  return dumpOf(catalog.get());
}

TEST(DefaultLayout, ASavedOneShapesNewCatalogsUntilItIsReset) {
  const TestCatalog model;
  const Dump builtIn = dumpWithoutOrigin(model);
  int32_t id = 0;
  for (const char16_t* name : {u"In\\Out", u"in/out", u"Größe"}) {
    ASSERT_OK(model.table()->newFieldID(&id));
    ASSERT_OK(model.table()->addField(id, name, {}));
  }
  ASSERT_OK(model.table().as<IFieldProperties>()->setExternalName(id, u"$hex-> 41", 0));
  const auto mirroring = packs::record(mirror_key::kWanted, 0);
  ASSERT_OK(model->setCatalogProperties(packs::record("Note"_fcc, 7, catalog_property::kMirroring, mirroring.get())));

  ASSERT_OK(model->storeAsDefaultLayout());
  EXPECT_TRUE(isUserDefined());
  EXPECT_FALSE(PackView(layout::loadDefaultLayout()->properties).has(catalog_property::kMirroring));
  EXPECT_EQ(dumpWithoutOrigin(TestCatalog()), dumpOf(model.get()));

  ASSERT_OK(model->reloadDefaultLayout());
  EXPECT_FALSE(isUserDefined());
  EXPECT_EQ(dumpWithoutOrigin(TestCatalog()), builtIn);
}

TEST(DefaultLayout, HasTheTablesThatEachCatalogNeeds) {
  for (const char16_t* name : {table_name::kAssetRecords, table_name::kCategories}) {
    const TestCatalog model;
    ASSERT_OK(model->deleteTable(name));
    EXPECT_FAILS(model->storeAsDefaultLayout(), layout::LayoutError::kLacksTable);
  }
  const TestCatalog users;
  int32_t reference = 0;
  ASSERT_OK(users.table().as<IFieldProperties>()->findFieldByGUID(record_field_uid::kAssetRef, &reference, nullptr,
                                                                  nullptr, nullptr, nullptr));
  ASSERT_OK(users.table()->removeField(reference));
  EXPECT_FAILS(users->storeAsDefaultLayout(), layout::LayoutError::kLacksTable);
  EXPECT_FALSE(isUserDefined());

  // An earlier version has stored one.
  ASSERT_TRUE(CRegistry().deleteKey(HKEY_CURRENT_USER, layoutKey("\\Tables\\AssetRecords")));
  EXPECT_EQ(layout::loadDefaultLayout().value().tables.size(), layout::builtInLayout().tables.size());
  ASSERT_TRUE(layout::storeDefaultLayout(layout::builtInLayout()));
}

TEST(DefaultLayout, AnOutdatedOneIsReplacedAndCategoryFieldsAreNeverMissing) {
  const CRegistry registry;
  const auto fieldsOf = [](const CXString& name) {
    const auto tables = layout::loadDefaultLayout().value().tables;
    return std::ranges::find(tables, name, &layout::Table::name)->fields.size();
  };
  EXPECT_EQ(fieldsOf(table_name::kAssetRecords), 39u);
  ASSERT_TRUE(registry.deleteKey(HKEY_CURRENT_USER, layoutKey("\\Tables\\Categories\\ParentID")));
  ASSERT_TRUE(registry.deleteKey(HKEY_CURRENT_USER, layoutKey("\\Tables\\Categories\\AutoSync On")));
  EXPECT_EQ(fieldsOf(table_name::kCategories), 14u);

  ASSERT_TRUE(registry.setValue(HKEY_CURRENT_USER, layoutKey(), "Version", uint32_t{0x00050015}));
  EXPECT_EQ(fieldsOf(table_name::kCategories), 15u);
}

}  // namespace
}  // namespace catalog_test
