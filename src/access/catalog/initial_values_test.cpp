#include "access/catalog/initial_values.h"

#include "access/catalog/catalog_test_support.h"
#include "base/language/language.h"
#include "base/values/pack_access.h"
#include "interfaces/database/string_list_table.h"

namespace {

class InitialValues : public testing::Test, public OpenCatalog {};

TEST_F(InitialValues, AreThoseThatWereMeant) {
  const auto categories = layout(LayoutKind::kCategories);
  const auto preset = [&](const GUID& field, const CXString& text) {
    EXPECT_OK(categories->setFieldPack(field, packs::record(field_property::kFlags, field_flag::kUseInitialValue,
                                                            field_property::kInitialValue, text)));
  };
  const GUID state = addField(1, BaseType::kStringList, LayoutKind::kCategories);
  const GUID isPublic = addField(2, BaseType::kBool, LayoutKind::kCategories);
  CInterfacePtr<IStringListTable> list;
  ASSERT_OK(categories->getStringListTable(state, nullptr, list.out()));
  int32_t draft = 0;
  ASSERT_OK(list->appendString(uiuGetModuleDefaultLanguage(), "Draft", &draft));
  preset(state, "Draft");
  preset(isPublic, "0");
  ASSERT_OK(list->setString(draft, uiuGetModuleDefaultLanguage(), "In work"));

  const auto values = initialCategoryValues(categories);
  ASSERT_TRUE(values);
  const auto idOf = [&](const GUID& field) { return ask<int32_t>(categories, &ITableLayout::getFieldID, field); };
  EXPECT_EQ(ask<int32_t>(values, &IRecord::getLong, idOf(state)), draft) << "the same entry under its new name";
  EXPECT_FALSE(ask<bool>(values, &IRecord::getBool, idOf(isPublic)));
}

}  // namespace
