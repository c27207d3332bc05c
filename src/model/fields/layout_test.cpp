/*
 * Checks how a layout, its field definitions and its string lists act on one catalog: objects for
 * the same field share changes, guarded fields refuse edits, and operations report kNoCatalog
 * after the catalog has closed. The fixture opens a catalog, takes the record layout from it and
 * then the definitions from the layout. Each test starts with a catalog of its own and a new field
 * ID.
 */
#include "model/fields/layout.h"

#include <thread>

#include "base/values/pack_access.h"
#include "interfaces/fields/common_fields.h"
#include "model/fields/field_definition.h"
#include "model/fields/field_definitions.h"
#include "model/fields/field_options.h"
#include "model/fields/fields_test_support.h"
#include "model/fields/string_enum.h"
#include "model/fields/string_enum_list.h"

namespace {

class Layout : public SessionTest {
 protected:
  void SetUp() override {
    SessionTest::SetUp();
    collection_ = newCatalog();
    ASSERT_TRUE(collection_->getCatalog(catalog_.out()) && catalog_->getRecordLayout(layout_.out()) &&
                layout_->getFieldDefinitions(fields_.out()));
  }

  CRefPtr<CCatalogCollection> collection_;
  CRefPtr<CCatalog> catalog_;
  CRefPtr<CLayout> layout_;
  CRefPtr<CFieldDefinitions> fields_;
  const GUID uid_ = GUID::generate();
};

TEST_F(Layout, TwoObjectsOfAFieldShareItsChangesAndItsEnd) {
  CRefPtr<CFieldDefinition> first;
  CRefPtr<CFieldDefinition> second;
  ASSERT_TRUE(fields_->addFieldDefinition(uid_, BaseType::kString, "Client"));
  ASSERT_TRUE(fields_->getFieldDefinitionByID(uid_, first.out()) &&
              fields_->getFieldDefinition("Client", second.out()));
  EXPECT_TRUE(first->equals(second));
  EXPECT_EQ(first->hashCode(), second->hashCode());

  bool on = false;
  // The second object reads the setting before the first changes it, and then saves a different
  // one. Had it written back what it read, the flag would be off again.
  ASSERT_TRUE(second->getUseInitialValue(&on) && first->setUseInitialValue(true) && second->setInitialValue("none"));
  EXPECT_TRUE(first->getUseInitialValue(&on) && on);

  ASSERT_TRUE(fields_->removeFieldDefinition("Client"));
  GUID uid;
  EXPECT_REFUSED(first->getFieldUID(&uid), FieldError::kDeleted);
  EXPECT_REFUSED(fields_->getFieldDefinition("Client", first.out()), FieldError::kNoSuchField);
}

TEST_F(Layout, GuardsTheFieldsThatTheCatalogNeeds) {
  CRefPtr<CFieldDefinition> field;
  GUID uid;
  ASSERT_TRUE(fields_->getFieldDefinition(0, field.out()) && field->getFieldUID(&uid));
  EXPECT_EQ(uid, record_field_uid::kCategories);
  EXPECT_REFUSED(fields_->removeFieldDefinitionByID(record_field_uid::kAssetRef), FieldError::kNotApplicable);
  EXPECT_REFUSED(fields_->addFieldDefinition(uid_, BaseType::kStringList, "List"), FieldError::kNotApplicable);

  // From here on the members stand for the category table, where the name field refuses another
  // index kind but takes an initial value.
  ASSERT_TRUE(catalog_->getCategoryLayout(layout_.out()) && layout_->getFieldDefinitions(fields_.out()));
  ASSERT_TRUE(fields_->getFieldDefinitionByID(category_field_uid::kName, field.out()));
  EXPECT_REFUSED(field->setIndexKind(1), FieldError::kSpecialCategoryField);
  EXPECT_TRUE(field->setInitialValue("Untitled"));
}

TEST_F(Layout, StringEntriesAreEditedAndOutliveTheirCatalogSafely) {
  CRefPtr<CStringEnumList> list;
  CRefPtr<CFieldDefinition> field;
  ASSERT_TRUE(layout_->createStringEnumList("Season", list.out()) &&
              fields_->addFieldDefinition(uid_, BaseType::kStringList, "Season", list) &&
              fields_->getFieldDefinitionByID(uid_, field.out()) && field->getStringEnumList(list.out()));
  int32_t summerID = 0;
  int32_t springID = 0;
  CRefPtr<CStringEnum> summer;
  CRefPtr<CStringEnum> spring;
  ASSERT_TRUE(list->addString("Summer", &summerID) && list->getString(0, summer.out()));
  // Inserted at position 0, this entry pushes Summer to index 1: the list reads Sprung, Summer.
  ASSERT_TRUE(list->addString("Sprung", 0, &springID) && list->getString(0, spring.out()));
  CXString text;
  EXPECT_TRUE(spring->setString("Spring") && spring->getString(&text));
  EXPECT_EQ(text, u"Spring");

  // Index 1 is Summer, and Spring is named as its replacement. One entry remains, so index 1 is
  // then out of range, while the object held for Summer reports its deletion.
  ASSERT_TRUE(list->removeString(1, springID));
  EXPECT_REFUSED(summer->getString(&text), FieldError::kDeleted);
  EXPECT_REFUSED(list->getString(1, summer.out()), FieldError::kNotApplicable);

  std::jthread closer([&] {
    collection_->close();
    catalog_->reset();
  });
  int32_t count = 0;
  // The reads race with the closing thread. The loop ends at the first refusal or after 200
  // rounds, and either is fine: the checks that count come after the join, when the close has
  // surely finished.
  for (int round = 0; round < 200 && field->getName(0, &text) && spring->getString(&text); ++round) {
  }
  closer.join();
  EXPECT_REFUSED(field->getName(0, &text), FieldError::kNoCatalog);
  EXPECT_REFUSED(spring->getString(&text), FieldError::kNoCatalog);
  EXPECT_REFUSED(list->countString(&count), FieldError::kNoCatalog);
  EXPECT_REFUSED(fields_->countFieldDefinition(&count), FieldError::kNoCatalog);
  EXPECT_REFUSED(layout_->getFieldDefinitions(fields_.out()), FieldError::kNoCatalog);
}

TEST_F(Layout, AFieldTakesNoListOfAnotherCatalog) {
  const auto other = newCatalog("Other.kcf");
  CRefPtr<CCatalog> otherCatalog;
  CRefPtr<CLayout> otherLayout;
  CRefPtr<CStringEnumList> own;
  CRefPtr<CStringEnumList> foreign;
  ASSERT_TRUE(other->getCatalog(otherCatalog.out()) && otherCatalog->getRecordLayout(otherLayout.out()));
  ASSERT_TRUE(layout_->createStringEnumList("Season", own.out()) &&
              otherLayout->createStringEnumList("Season", foreign.out()));
  // Both catalogs have a list called Season, so the name cannot tell them apart. The refusal must
  // also leave no field behind, since the next call adds the same ID and name.
  EXPECT_REFUSED(fields_->addFieldDefinition(uid_, BaseType::kStringList, "Season", foreign),
                 FieldError::kNotApplicable);
  EXPECT_TRUE(fields_->addFieldDefinition(uid_, BaseType::kStringList, "Season", own));
}

TEST_F(Layout, ListsWhoseNamesDifferInCaseKeepTheirOwnEntries) {
  for (const char* name : {"Season", "season", "label"}) {
    CRefPtr<CStringEnumList> list;
    int32_t count = -1;
    int32_t id = 0;
    ASSERT_TRUE(layout_->createStringEnumList(name, list.out()) && list->countString(&count)) << name;
    // Season already holds Winter when season is made, so a lookup that ignored case would count 1
    // here.
    EXPECT_EQ(count, 0) << name;
    EXPECT_TRUE(list->addString("Winter", &id));
  }
  CRefPtr<CFieldDefinition> label;
  CRefPtr<CStringEnumList> colors;
  int32_t count = 0;
  ASSERT_TRUE(fields_->getFieldDefinitionByID(record_field_uid::kLabel, label.out()) &&
              label->getStringEnumList(colors.out()) && colors->countString(&count));
  // A Winter that went to the label field's own list would make this 9.
  EXPECT_EQ(count, 8);
}

TEST_F(Layout, RemovesTheEntryThatIsShownAtAnIndex) {
  using namespace field_option;
  CRefPtr<CStringEnumList> list;
  CRefPtr<CFieldDefinition> field;
  ASSERT_TRUE(layout_->createStringEnumList("Season", list.out()) &&
              fields_->addFieldDefinition(uid_, BaseType::kStringList, "Season", list));
  const auto ordering = packs::record(kOrderKind, OrderKind::kAlphabetical);
  const auto options = packs::record(kStringOrder, ordering.get());
  ASSERT_OK(layoutOf(collection_->peekICatalog(), LayoutKind::kRecords)->setFieldPack(uid_, options));
  // The list is fetched again after the options are written, this time from the field that carries
  // the order.
  ASSERT_TRUE(fields_->getFieldDefinitionByID(uid_, field.out()) && field->getStringEnumList(list.out()));
  int32_t id = 0;
  // The entries are added as Winter, Autumn but shown as Autumn, Winter. Index 0 therefore means
  // Autumn, and Winter stays; counting in the order of adding would remove Winter instead.
  ASSERT_TRUE(list->addString("Winter", &id) && list->addString("Autumn", &id) && list->removeString(0, 0));

  CRefPtr<CStringEnum> left;
  CXString text;
  ASSERT_TRUE(list->getString(0, left.out()) && left->getString(&text));
  EXPECT_EQ(text, u"Winter");
}

}  // namespace
