// What records, categories and fields keep while the layout around them changes.
#include "base/language/language.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/fields/table_names.h"
#include "model/fields/field_def.h"
#include "model/fields/field_definition.h"
#include "model/fields/field_definitions.h"
#include "model/fields/field_error.h"
#include "model/fields/fields_test_support.h"
#include "model/fields/layout.h"
#include "model/fields/string_enum.h"
#include "model/fields/string_enum_list.h"
#include "model/record/field_list.h"

namespace {

constexpr CLSID kModule = "11111111-0000-0000-0000-000000000000"_guid;

class LayoutChanges : public SessionTest {
 protected:
  void SetUp() override {
    SessionTest::SetUp();
    collection_ = newCatalog();
    ASSERT_TRUE(collection_->getCatalog(catalog_.out()) && catalog_->getRecordLayout(records_.out()) &&
                catalog_->getCategoryLayout(categories_.out()) &&
                records_->createStringEnumList("Season", list_.out()));
    // Both tables get a field with one ID over one shared list, so a change to an entry concerns
    // records and categories alike.
    for (CLayout* layout : {records_.get(), categories_.get()}) {
      CRefPtr<CFieldDefinitions> fields;
      ASSERT_TRUE(layout->getFieldDefinitions(fields.out()) &&
                  fields->addFieldDefinition(uid_, BaseType::kStringList, "Season", list_));
    }
  }

  CRefPtr<CCatalogCollection> collection_;
  CRefPtr<CCatalog> catalog_;
  CRefPtr<CLayout> records_;
  CRefPtr<CLayout> categories_;
  CRefPtr<CStringEnumList> list_;
  const GUID uid_ = GUID::generate();
};

TEST_F(LayoutChanges, CategoriesGetTheReplacementOfARemovedEntryToo) {
  ICategories* const tree = collection_->peekICategories();
  int32_t spring = 0;
  int32_t summer = 0;
  int32_t category = 0;
  int32_t value = 0;
  ASSERT_TRUE(list_->addString("Spring", &spring) && list_->addString("Summer", &summer));
  ASSERT_OK(tree->createCategory(kTopLevelCategory, "Holidays", &category));
  ASSERT_OK(tree->setStringListValue(category, uid_, spring));
  // The second argument names the entry that takes over. The category held the ID of Spring and
  // must now read as that of Summer, although the list was made through the record layout.
  ASSERT_TRUE(list_->removeStringByID(spring, summer));
  EXPECT_OK(tree->getStringListValue(category, uid_, &value));
  EXPECT_EQ(value, summer);

  bool present = true;
  // With 0 there is no successor, so the value goes away altogether instead of keeping the ID of
  // an entry that is gone.
  ASSERT_TRUE(list_->removeStringByID(summer, 0));
  EXPECT_OK(tree->hasFieldValue(category, uid_, &present));
  EXPECT_FALSE(present);
}

TEST_F(LayoutChanges, AListMeansTheSameEntryByANumberAsAnyOther) {
  CRefPtr<CFieldDefinitions> fields;
  CRefPtr<CFieldDefinition> field;
  CRefPtr<CStringEnumList> kept;
  CRefPtr<CStringEnum> entry;
  CXString text;
  int32_t summer = 0;
  int32_t autumn = 0;
  ASSERT_TRUE(list_->addString("Spring", &summer) && list_->addString("Summer", &summer));
  // This is a second object for the same list. Reading index 1 here makes it use the list before
  // the other object changes it.
  ASSERT_TRUE(records_->getFieldDefinitions(fields.out()) && fields->getFieldDefinitionByID(uid_, field.out()) &&
              field->getStringEnumList(kept.out()) && kept->getString(1, entry.out()));
  // Through the first object the list goes from Spring, Summer to Spring and then to Spring,
  // Autumn. Index 1 of the second object must follow; an entry remembered from the earlier read
  // would be the deleted one.
  ASSERT_TRUE(list_->removeStringByID(summer, 0) && list_->addString("Autumn", &autumn));
  ASSERT_TRUE(kept->getString(1, entry.out())) << "error " << pendingErrorCode();
  EXPECT_TRUE(entry->getString(&text));
  EXPECT_EQ(text, u"Autumn");
}

/// Each search means one entry.
TEST_F(LayoutChanges, AListHasOneEntryForEachText) {
  int32_t spring = 0;
  int32_t summer = 0;
  int32_t again = -1;
  int32_t count = 0;
  CRefPtr<CStringEnum> entry;
  ASSERT_TRUE(list_->addString("Spring", &spring) && list_->addString("Summer", &summer));
  EXPECT_TRUE(list_->addString("Spring", &again));
  EXPECT_EQ(again, spring);
  // The form that takes a position follows the same rule: no second Summer is put at 0, so the
  // count stays 2.
  EXPECT_TRUE(list_->addString("Summer", 0, &again) && list_->countString(&count));
  EXPECT_EQ(again, summer);
  EXPECT_EQ(count, 2);
  ASSERT_TRUE(list_->getStringByID(spring, uiuGetModuleDefaultLanguage(), entry.out()));
  // Another entry has this text, so the change is refused. The first call on the next line gives
  // the entry the text it already has, which must not count as a clash.
  EXPECT_REFUSED(entry->setString("Summer"), FieldError::kEntryExists);
  EXPECT_TRUE(entry->setString("Spring") && entry->setString("Autumn"));
}

TEST_F(LayoutChanges, ListsInUseAndOtherTablesAreNoListsToRemove) {
  int32_t id = 0;
  int32_t count = 0;
  ASSERT_TRUE(list_->addString("Spring", &id));
  // Season is in use by two fields, season differs from it in case and names no list, and the last
  // is the name of a table that is no string list.
  for (const CXString& name : {CXString("Season"), CXString("season"), CXString(table_name::kAssetRecords)}) {
    EXPECT_FALSE(records_->removeStringEnumList(name)) << name.toUtf8();
    uerIgnoreError();
  }
  EXPECT_TRUE(list_->countString(&count));
  EXPECT_EQ(count, 1);

  for (CLayout* layout : {records_.get(), categories_.get()}) {
    CRefPtr<CFieldDefinitions> fields;
    ASSERT_TRUE(layout->getFieldDefinitions(fields.out()) && fields->removeFieldDefinitionByID(uid_));
  }
  EXPECT_TRUE(records_->removeStringEnumList("Season")) << "error " << pendingErrorCode();
}

TEST_F(LayoutChanges, EditedLinksUndoNothingThatWasSavedMeanwhile) {
  // Each link is saved through a CFieldDef of its own, so it bypasses the objects that the test
  // already holds.
  const auto addLink = [&](const GUID& moduleField) {
    CFieldDef field;
    return field.initialize(nullptr, collection_->peekICatalog(), LayoutKind::kRecords, uid_) &&
           field.AddLink(INT32_MAX, kModule, moduleField) && field.Save();
  };
  CRefPtr<CFieldDefinitions> fields;
  CRefPtr<CFieldDefinition> field;
  CRefPtr<CFieldList> links;
  int32_t count = 0;
  ASSERT_TRUE(addLink(record_field_uid::kTitle) && records_->getFieldDefinitions(fields.out()) &&
              fields->getFieldDefinitionByID(uid_, field.out()) && field->getLinkedFieldList(links.out()) &&
              links->countFieldListEntry(&count));
  // The second link is saved after the list object has counted one. Removing entry 0 must work on
  // the saved two and leave one; written back from the older state, the list would end with none.
  ASSERT_TRUE(addLink(record_field_uid::kAuthor) && field->setInitialValue("Spring") && links->removeFieldListEntry(0));

  CXString value;
  EXPECT_TRUE(field->getInitialValue(&value) && links->countFieldListEntry(&count));
  EXPECT_EQ(value, u"Spring");
  EXPECT_EQ(count, 1);
}

}  // namespace
