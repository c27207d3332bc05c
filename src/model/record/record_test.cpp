#include <thread>

#include "base/values/value_objects.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "model/catalog/catalog.h"
#include "model/catalog/export_stream.h"
#include "model/categories/categories.h"
#include "model/categories/category.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/fields/field_definition.h"
#include "model/fields/field_definitions.h"
#include "model/fields/layout.h"
#include "model/fields/string_enum.h"
#include "model/fields/string_enum_list.h"
#include "model/record/catalog_fields.h"
#include "model/record/field_list.h"
#include "model/record/picture_bytes.h"
#include "model/record/record_list.h"
#include "model/record/records_test_support.h"
#include "tests/support/second_process.h"

using namespace records_testing;
using testing::ElementsAre;

namespace {

struct TypedValue {
  GUID field;
  BaseType type;
  FieldValue value;
};

std::vector<TypedValue> valuesOfEveryType() {
  return {{GUID{1}, BaseType::kString, CXString(u"Zoë 写真")},
          {GUID{2}, BaseType::kBool, true},
          {GUID{3}, BaseType::kInteger, -7},
          {GUID{4}, BaseType::kReal, 2.5},
          {GUID{5}, BaseType::kDate, DateValue{3'000'000'000}},
          {GUID{6}, BaseType::kData, BytesValue{0, 1, 255}},
          {GUID{7}, BaseType::kPicture, BytesValue{9, 8, 7, 6}},
          {record_field_uid::kRating, BaseType::kStringList, StringListValue{2}},
          {GUID{9}, BaseType::kAudio, BytesValue{4, 5}},
          {GUID{10}, BaseType::kInt64, int64_t{1} << 40}};
}

const ProcessStep kReadValuesBack("readValuesBack", [](const StepArguments& arguments) {
  const StartedModel model;
  OpenCatalog catalog(arguments[0], false);
  CRefPtr<CRecord> record;
  ASSERT_TRUE(catalog.records->getRecordByName("typed", {}, record.out()));
  for (const TypedValue& expected : valuesOfEveryType()) {
    EXPECT_TRUE(valueOf(fieldOf(record, expected.field)) == expected.value) << static_cast<int>(expected.type);
  }
});

class Records : public testing::Test {
 protected:
  CRefPtr<CField> categoryField(int32_t id, const GUID& uid) {
    const auto fields = makeObject<CFields>();
    CRefPtr<CField> field;
    require(fields->initialize(nullptr, session, catalog.collection, id) && fields->getFieldByID(uid, field.out()));
    return field;
  }

  TempFolder folder;
  StartedModel model;
  CPictaraSession* session = CPictaraSession::peekLocalPictaraSession();
  OpenCatalog catalog{folder / "a.kcf"};
  FieldValue value;
};

TEST_F(Records, ValuesOfEveryTypeAreReadBackByAnotherProcess) {
  const int32_t id = catalog.add("typed");
  for (const TypedValue& entry : valuesOfEveryType()) {
    if (entry.type == BaseType::kStringList) continue;
    ASSERT_OK(catalog.layout->createField(entry.field, CXString::fromNumber(entry.field.Data1), {entry.type, {}}));
  }
  const auto record = catalog.record(id);
  for (const TypedValue& entry : valuesOfEveryType()) {
    EXPECT_TRUE(fieldOf(record, entry.field)->setValue(entry.value)) << pendingErrorCode();
  }
  ASSERT_TRUE(record->save());
  catalog.database->closeCatalog();
  EXPECT_TRUE(kReadValuesBack.run({folder / "a.kcf"}));
}

TEST_F(Records, FieldsRefuseWhatDoesNotFitThem) {
  const auto record = catalog.record(catalog.add("a"));
  const auto rating = fieldOf(record, record_field_uid::kRating);
  ASSERT_TRUE(rating->setValue(StringListValue{3}));
  int32_t count = 0;
  EXPECT_REFUSED(rating->getValue({}, &count), Error::kBadArgument);
  EXPECT_EQ(count, 1);
  EXPECT_REFUSED(rating->setValue(CXString("three")), RecordsError::kDoesNotApply);
  ASSERT_TRUE(rating->clearValue());
  EXPECT_REFUSED(rating->getValue(&value), RecordsError::kNoValue);

  CRefPtr<CFields> fields;
  CRefPtr<CField> field;
  ASSERT_TRUE(record->getFields(fields.out()) && fields->countField(&count) && fields->getField(0, field.out()));
  EXPECT_REFUSED(field->getValue(&value), RecordsError::kNotAPlainField);
  EXPECT_EQ(count, CCatalogFields(nullptr, catalog.catalog, LayoutKind::kRecords).countFields());
  EXPECT_TRUE(fields->getField(count - 1, field.out()));
  EXPECT_FALSE(fields->getField(count, field.out()));
}

TEST_F(Records, AChangeReachesOnlyTheWrappersOfItsRecord) {
  const int32_t id = catalog.add("old");
  const auto writer = catalog.record(id);
  const auto reader = catalog.record(id);
  const auto bystander = catalog.record(catalog.add("other"));
  ASSERT_TRUE(fieldOf(bystander, record_field_uid::kRecordName)->setValue(CXString("pending")));
  ASSERT_TRUE(fieldOf(writer, record_field_uid::kRecordName)->setValue(CXString("new")));
  EXPECT_EQ(nameOf(reader), "old");
  ASSERT_TRUE(writer->save());
  EXPECT_EQ(nameOf(reader), "new");
  EXPECT_EQ(nameOf(bystander), "pending");
  EXPECT_TRUE(reader->equals(writer) && reader->hashCode() == writer->hashCode() && !reader->equals(bystander));

  int32_t index = 0;
  EXPECT_TRUE(bystander->getCollectionIndex(&index) && index == 1);
  ASSERT_TRUE(catalog.records->removeRecord(0, {}, false));
  EXPECT_TRUE(bystander->getCollectionIndex(&index) && index == 0);
  EXPECT_REFUSED(catalog.records->removeRecord(1, {}, false), RecordsError::kBadPosition);
}

TEST_F(Records, PendingValuesOutliveWhatOthersSave) {
  const int32_t id = catalog.add("old");
  const auto writer = catalog.record(id);
  const auto other = catalog.record(id);
  ASSERT_TRUE(fieldOf(writer, record_field_uid::kRecordName)->setValue(CXString("new")));
  ASSERT_TRUE(fieldOf(other, record_field_uid::kRating)->setValue(StringListValue{3}));
  ASSERT_TRUE(writer->save() && other->save());
  EXPECT_EQ(nameOf(other), "new");
  EXPECT_TRUE(valueOf(fieldOf(writer, record_field_uid::kRating)) == FieldValue(StringListValue{3}));

  ASSERT_TRUE(fieldOf(writer, record_field_uid::kRecordName)->setValue(CXString("late")));
  ASSERT_TRUE(other->deleteRecord(false));
  EXPECT_REFUSED(writer->save(), Error::kRecordNotFound);
}

TEST_F(Records, PendingValuesDoNotHideWhatOthersSave) {
  const int32_t id = catalog.add("a");
  const auto writer = catalog.record(id);
  const auto other = catalog.record(id);
  const auto save = [&](const GUID& uid, const CXString& text) {
    ASSERT_TRUE(fieldOf(other, uid)->setValue(text) && other->save());
  };
  save(record_field_uid::kCaption, "red");
  int32_t first = 0;
  int32_t second = 0;
  int32_t third = 0;
  ICategories* const tree = catalog.collection->peekICategories();
  ASSERT_OK(tree->createCategory(0, "First", &first));
  ASSERT_OK(tree->createCategory(0, "Second", &second));
  ASSERT_OK(tree->createCategory(0, "Third", &third));
  CRefPtr<CCategories> categories;
  CRefPtr<CCategories> others;
  ASSERT_TRUE(writer->getCategories(categories.out()) && other->getCategories(others.out()));
  ASSERT_TRUE(categories->addRecordCategory(first) && writer->save());

  ASSERT_TRUE(fieldOf(writer, record_field_uid::kRecordName)->setValue(CXString("b")));
  ASSERT_TRUE(categories->removeCategoryByID(first, {}) && categories->addRecordCategory(second));
  save(record_field_uid::kDescription, "from a colleague");
  save(record_field_uid::kCaption, "green");
  ASSERT_TRUE(others->addRecordCategory(third) && other->save());

  EXPECT_TRUE(valueOf(fieldOf(writer, record_field_uid::kDescription)) == FieldValue(CXString("from a colleague")));
  ASSERT_TRUE(fieldOf(writer, record_field_uid::kCaption)->setValue(CXString("red")) && writer->save());
  const auto stored = catalog.record(id);
  EXPECT_EQ(nameOf(stored), "b");
  EXPECT_TRUE(valueOf(fieldOf(stored, record_field_uid::kCaption)) == FieldValue(CXString("red")));
  int32_t count = 0;
  CRefPtr<CCategory> category;
  ASSERT_TRUE(stored->getCategories(categories.out()) && categories->countCategory(&count));
  EXPECT_EQ(count, 2);
  EXPECT_TRUE(categories->getCategoryByID(second, category.out()) &&
              categories->getCategoryByID(third, category.out()));
}

TEST_F(Records, APictureIsExportedAsAJpegFile) {
  CInterfacePtr<IPixmap> picture;
  ASSERT_OK(componentsFactory()->newPixmap(picture.out()));
  ASSERT_OK(picture.as<IPixmapOperations>()->setFormat(24, 32, 16));
  std::optional<BytesValue> jpeg;
  catalog.add("a", [&](IAssetTag* tag) {
    const auto values = queryInterface<IAssetInformation>(tag);
    EXPECT_FALSE(getPixmap(record_field_uid::kThumbnail, values));
    values->setPixmap(record_field_uid::kThumbnail, picture);
    jpeg = getPixmap(record_field_uid::kThumbnail, values);
  });
  ASSERT_TRUE(jpeg);
  folder.write("old.jpg", std::string(100'000, 'x'));
  for (const char* name : {"new.jpg", "old.jpg"}) {
    ASSERT_OK(prepareExport(folder / name)->write(jpeg->data(), jpeg->size()));
    EXPECT_EQ(folder.read(name).size(), jpeg->size());
    EXPECT_TRUE(folder.read(name).starts_with("\xFF\xD8"));
  }
}

TEST_F(Records, TheThumbnailIsFetchedWhenNeededAndCanBeRotated) {
  CInterfacePtr<IPixmap> picture;
  ASSERT_OK(componentsFactory()->newPixmap(picture.out()));
  ASSERT_OK(picture.as<IPixmapOperations>()->setFormat(24, 32, 16));
  const auto record = catalog.record(catalog.add("a", [&](IAssetTag* tag) {
    queryInterface<IAssetInformation>(tag)->setPixmap(record_field_uid::kThumbnail, picture);
  }));
  bool loaded = true;
  ASSERT_TRUE(record->withAssetTag(CRecord::TagUse::kReadWithoutThumbnail, [&](IAssetTag* tag) {
    return SUCCEEDED(queryInterface<IAssetInformation>(tag)->hasValue(record_field_uid::kThumbnail, &loaded));
  }));
  EXPECT_FALSE(loaded);

  const auto thumbnail = fieldOf(record, record_field_uid::kThumbnail);
  const FieldValue before = valueOf(thumbnail);
  EXPECT_REFUSED(record->rotateThumbnail(45), RecordsError::kBadAngle);
  ASSERT_TRUE(record->rotateThumbnail(-90));
  EXPECT_FALSE(valueOf(thumbnail) == before);
  ASSERT_TRUE(record->withAssetTag(CRecord::TagUse::kAny, [&](IAssetTag* tag) {
    int32_t turns = 0;
    queryInterface<IAssetInformation>(tag)->getStringListValue(record_field_uid::kThumbnailRotation, &turns);
    return turns == 3;
  })) << "The next update would take it back.";
}

/// More than keep their values at hand.
TEST_F(Records, ManyRecordsAreReadInTurn) {
  std::vector<CRefPtr<CRecord>> held;
  for (int32_t i = 0; i < 100; ++i) held.push_back(catalog.record(catalog.add(CXString(i))));
  ASSERT_TRUE(held[0]->deleteRecord(false));
  CRefPtr<CFields> fields;
  EXPECT_REFUSED(held[0]->getFields(fields.out()), Error::kRecordNotFound);
  for (int32_t i = 1; i < 100; ++i) EXPECT_EQ(nameOf(held[i]) + nameOf(held[1]), std::to_string(i) + "1");
}

TEST_F(Records, ARecordIsCopiedIntoAnotherCatalog) {
  OpenCatalog other(folder / "b.kcf");
  for (OpenCatalog* each : {&catalog, &other}) {
    ASSERT_OK(each->layout->createField(GUID{1}, "weight", {BaseType::kReal}));
    ASSERT_OK(each->layout->createField(GUID{2}, "labels", {BaseType::kStringList, table_name::kLabel}));
  }
  int32_t category = 0;
  ASSERT_OK(catalog.collection->peekICategories()->createCategoryPath("Places:Rome", &category, false));
  const int32_t labels[] = {2, 1};
  const auto original = catalog.record(catalog.add("写真", [&](IAssetTag* tag) {
    queryInterface<IAssetInformation>(tag)->setDouble(GUID{1}, 0.123456789);
    queryInterface<IAssetInformation4>(tag)->setStringListValues(GUID{2}, labels, 2);
    queryInterface<IAssetTagCategories>(tag)->addCategory(category);
  }));
  // A category that is hidden in a window goes along.
  ASSERT_OK(
      queryInterface<IEnterpriseCategories>(catalog.collection->peekICategories())->removeCategoryFromView(category));
  CRefPtr<CRecord> copy;
  ASSERT_TRUE(other.records->addRecord(original, {}, copy.out())) << pendingErrorCode();
  EXPECT_EQ(nameOf(copy), "写真");
  for (const uint32_t field : {1, 2}) {
    EXPECT_TRUE(valueOf(fieldOf(copy, GUID{field})) == valueOf(fieldOf(original, GUID{field}))) << field;
  }
  EXPECT_OK(other.collection->peekICategories()->findCategoryByPath("Places:Rome", 0, &category));
  int32_t count = 0;
  EXPECT_TRUE(other.records->newRecord({}, copy.out()) && other.records->countRecord(&count));
  EXPECT_EQ(count, 2);
}

TEST_F(Records, CategoryFieldsChangeTheTypeAndNoticeTheDeletion) {
  ICategories* categories = catalog.collection->peekICategories();
  int32_t id = 0;
  ASSERT_OK(categories->createCategory(0, "Trips", &id));
  const auto type = categoryField(id, category_field_uid::kCategoryType);
  const auto as = [](CategoryType kind) { return StringListValue{static_cast<int32_t>(kind)}; };
  EXPECT_REFUSED(type->setValue(as(CategoryType::kRelated)), RecordsError::kCategoryDataMissing);
  EXPECT_REFUSED(type->setValue(StringListValue{5}), RecordsError::kDoesNotApply);
  EXPECT_TRUE(type->setValue(as(CategoryType::kOrdinary)));

  const auto name = categoryField(id, category_field_uid::kName);
  ASSERT_TRUE(name->setValue(CXString("Travel")));
  EXPECT_TRUE(valueOf(name) == FieldValue(CXString("Travel")));
  ASSERT_OK(categories->deleteCategory(id));
  EXPECT_REFUSED(name->getValue(&value), Error::kCategoryNotFound);
}

TEST_F(Records, WrappersOutliveTheirFieldRecordAndCatalog) {
  ASSERT_OK(catalog.layout->createField(GUID{1}, "extra", {}));
  const int32_t id = catalog.add("a");
  const auto record = catalog.record(id);
  const auto survivor = catalog.record(catalog.add("b"));
  const auto name = fieldOf(record, record_field_uid::kRecordName);
  const auto extra = fieldOf(record, GUID{1});
  CRefPtr<CFields> fields;
  ASSERT_TRUE(record->getFields(fields.out()));
  CXString text;
  int32_t count = 0;
  const auto useWhile = [&](const std::function<void()>& change) {
    std::atomic<bool> done = false;
    const std::jthread other([&] {
      change();
      done = true;
    });
    const ErrorSilencer quiet;
    while (!done) {
      name->getValue(&value);
      survivor->getName(&text);
      fields->countField(&count);
      catalog.records->countRecord(&count);
    }
  };

  useWhile([&] { EXPECT_OK(catalog.layout->deleteField(GUID{1})); });
  EXPECT_REFUSED(extra->getValue(&value), RecordsError::kFieldGone);

  useWhile([doomed = catalog.record(id)] { EXPECT_TRUE(doomed->deleteRecord(false)); });
  EXPECT_REFUSED(record->getName(&text), Error::kRecordNotFound);
  EXPECT_REFUSED(name->getValue(&value), Error::kRecordNotFound);
  EXPECT_REFUSED(fields->countField(&count), Error::kRecordNotFound);

  useWhile([&] { catalog.database->closeCatalog(); });
  EXPECT_REFUSED(survivor->getName(&text), RecordsError::kNotOpen);
  EXPECT_REFUSED(name->getValue(&value), RecordsError::kNotOpen);
  EXPECT_REFUSED(catalog.records->countRecord(&count), RecordsError::kNotOpen);
}

TEST_F(Records, WrappersOfTheCatalogAreUsedWhileAnotherThreadClosesIt) {
  const auto record = catalog.record(catalog.add("a"));
  CRefPtr<CCatalog> owner;
  CRefPtr<CLayout> layout;
  CRefPtr<CFieldDefinitions> definitions;
  CRefPtr<CFieldDefinition> status;
  CRefPtr<CFieldList> links;
  CRefPtr<CStringEnumList> strings;
  CRefPtr<CStringEnum> entry;
  CRefPtr<CCategories> tree;
  CRefPtr<CCategories> assigned;
  CRefPtr<CCategory> category;
  CRefPtr<CMultiCatalogCollection> collection;
  ASSERT_TRUE(catalog.collection->getCatalog(owner.out()) && owner->getRecordLayout(layout.out()));
  ASSERT_TRUE(layout->getFieldDefinitions(definitions.out()));
  ASSERT_TRUE(definitions->getFieldDefinitionByID(record_field_uid::kStatus, status.out()));
  ASSERT_TRUE(status->getLinkedFieldList(links.out()) && status->getStringEnumList(strings.out()));
  int32_t count = 0;
  ASSERT_TRUE(strings->addString("Filed", &count) && strings->getString(0, entry.out()));
  ASSERT_TRUE(catalog.collection->getCategoryTree(tree.out()) && tree->newCategory("Places", category.out()));
  ASSERT_TRUE(record->getCategories(assigned.out()));
  ASSERT_TRUE(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection.out()));
  ASSERT_TRUE(collection->addCatalog(catalog.catalog, nullptr) && collection->findAll());

  CXString text;
  CRefPtr<CRecord> found;
  CRefPtr<CFieldDefinitions> others;
  const std::vector<std::function<bool()>> uses = {[&] { return owner->getName(&text); },
                                                   [&] { return layout->getFieldDefinitions(others.out()); },
                                                   [&] { return definitions->countFieldDefinition(&count); },
                                                   [&] { return status->getInitialValue(&text); },
                                                   [&] { return links->countFieldListEntry(&count); },
                                                   [&] { return strings->countString(&count); },
                                                   [&] { return entry->getString(&text); },
                                                   [&] { return tree->countCategory(&count); },
                                                   [&] { return assigned->countCategory(&count); },
                                                   [&] { return category->getName(&text); },
                                                   [&] { return collection->getRecord(0, found.out()); }};
  const auto countWorking = [&] { return std::ranges::count_if(uses, [](const auto& use) { return use(); }); };
  const ErrorSilencer quiet;
  EXPECT_EQ(countWorking(), std::ssize(uses));
  std::atomic<bool> closed = false;
  const std::jthread other([&] {
    catalog.database->closeCatalog();
    closed = true;
  });
  while (!closed) countWorking();
  EXPECT_EQ(countWorking(), 0);
}

TEST_F(Records, OnlyLinkListsAreEditableAndTheyEndWithTheirCatalog) {
  CRefPtr<CCatalog> owner;
  ASSERT_TRUE(catalog.collection->getCatalog(owner.out()));
  const auto links = makeObject<CFieldList>();
  const auto offered = makeObject<CFieldList>();
  ASSERT_TRUE(
      links->initialize(session, owner, CFieldList::Mode::kLinks, LayoutKind::kRecords, &record_field_uid::kCaption));
  ASSERT_TRUE(offered->initialize(session, nullptr, CFieldList::Mode::kModuleFields, LayoutKind::kRecords, nullptr));
  EXPECT_REFUSED(offered->removeFieldListEntry(0), RecordsError::kModuleFieldsAreFixed);
  int32_t count = 0;
  EXPECT_TRUE(links->countFieldListEntry(&count));
  catalog.database->closeCatalog();
  EXPECT_REFUSED(links->countFieldListEntry(&count), RecordsError::kNotOpen);
}

TEST(RecordList, KeepsEachRecordOnceInTheOrderOfAddition) {
  CRecordList list;
  for (const int32_t id : {5, 3, 5, 9}) list.addRecord(1, id);
  list.addRecord(2, 5);
  const CRecordList copy = list;
  list.removeRecord(1, 5);
  list.addRecord(1, 5);
  list.removeRecord(2, 5);
  EXPECT_THAT(list.recordIDs(1), ElementsAre(3, 9, 5));
  EXPECT_THAT(copy.recordIDs(1), ElementsAre(5, 3, 9));
  EXPECT_EQ(list.countCatalogs(), 2);
  int32_t id = 0;
  EXPECT_TRUE(list.getRecordID(2, 0, &id) && id == CRecordList::kNoRecord);
}

}  // namespace
