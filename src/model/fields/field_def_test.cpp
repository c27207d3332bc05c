/*
 * Tests fields against a real catalog, mostly by changing one object and reading the result
 * through another. A second object has an empty cache, so what it shows must have come from the
 * catalog. The fixture's helpers open stored fields, make drafts and save them. The last two tests
 * cover the link cache and the display order, which work on the same layouts and string lists.
 */
#include "model/fields/field_def.h"

#include "base/time/date_only.h"
#include "base/values/pack_access.h"
#include "cataloging/modules/catalog_field_support.h"
#include "model/fields/display_order.h"
#include "model/fields/field_link_cache.h"
#include "model/fields/field_options.h"
#include "model/fields/fields_test_support.h"

namespace {

using testing::ElementsAre;
using enum LayoutKind;

// Identifies the module in stored links and in queries; the module's fields come from an object
// passed beside it.
constexpr CLSID kModule = "11111111-0000-0000-0000-000000000000"_guid;

class FieldDef : public testing::Test, protected BareCatalog {
 protected:
  // Each call gives an object of its own, which sees nothing of another's unsaved changes.
  std::unique_ptr<CFieldDef> open(const GUID& uid, tLayoutTable table = kRecords) const {
    auto field = std::make_unique<CFieldDef>();
    EXPECT_TRUE(field->initialize(nullptr, catalog, table, uid));
    return field;
  }

  // The name is set before the type, because a string list takes its name from the field at that
  // moment.
  std::unique_ptr<CFieldDef> draft(const CXString& name, BaseType type) const {
    auto field = std::make_unique<CFieldDef>();
    EXPECT_TRUE(field->initialize(nullptr, catalog, kRecords, GUID_NULL, true) && field->setName(name) &&
                field->setType(type));
    return field;
  }

  GUID add(const CXString& name, BaseType type) const {
    const auto field = draft(name, type);
    EXPECT_TRUE(field->Save()) << "error " << pendingErrorCode();
    // Read after `Save`, which replaces the null GUID of the draft with a generated one.
    return field->uid();
  }

  bool hasStringList(const CXString& name) const {
    // A missing list is an expected answer here, so its error is silenced.
    const ErrorSilencer silence;
    CInterfacePtr<IStringListTable> list;
    return SUCCEEDED(catalog->getStringListTable(name, list.out()));
  }

  const CInterfacePtr<ITableLayout> layout_ = layoutOf(catalog, kRecords);
};

TEST_F(FieldDef, ChangesReachTheCatalogOnlyWithSave) {
  const GUID uid = add("Client", BaseType::kString);
  const auto field = open(uid);
  ASSERT_TRUE(field->setName("Customer") && field->SetIsMandatory(true) && field->SetInitialValue("none"));
  // The change is not saved yet, so a second object still sees the default flags.
  EXPECT_EQ(open(uid)->GetFlags(), 0x8C);

  // Reading the name again must not lose the new one.
  CXString name;
  // Loading language 2 overwrites the cached name, but the pending one is held apart and is what
  // `Save` writes.
  ASSERT_TRUE(field->getName(&name, 2, true) && field->Save());
  const auto saved = open(uid);
  EXPECT_TRUE(saved->getName(&name));
  EXPECT_EQ(name, u"Customer");
  // The defaults 0x8C together with the mandatory flag 0x200.
  EXPECT_EQ(saved->GetFlags(), 0x28C);
  EXPECT_EQ(saved->GetInitialValue(), u"none");
}

TEST_F(FieldDef, AnInitialDateIsTheSameInEveryLocale) {
  const auto field = open(add("Due", BaseType::kDate));
  // The first text is read with the day in front and stored with the year in front; the second is
  // no date and stays as it is.
  for (const auto& [typed, stored] : {std::pair{u"05.01.2024", u"2024-01-05 00:00:00"}, {u"some day", u"some day"}}) {
    ASSERT_TRUE(field->SetInitialValue(typed));
    EXPECT_EQ(field->GetInitialValue(), stored);
  }
  const auto day = open(add("Day", BaseType::kInteger));
  ASSERT_TRUE(day->setValueInterpretation(ValueInterpretation::kDateOnly));
  uint32_t packed = 0;
  ASSERT_TRUE(uiuMakeDateOnly(2024, 1, 5, &packed));
  // The second round enters the stored number itself, which must come back unchanged.
  for (const CXString& typed : {CXString("05.01.2024"), CXString::fromNumber(packed)}) {
    ASSERT_TRUE(day->SetInitialValue(typed));
    EXPECT_EQ(day->GetInitialValue(), CXString::fromNumber(packed));
  }
}

TEST_F(FieldDef, TheCategoriesFieldKeepsItsOptionsInTheLayout) {
  const auto field = open(record_field_uid::kCategories);
  // That is 0xED, the ordinary 0x8C and another 0x61 for editing and for reading all when adding
  // or updating.
  EXPECT_EQ(field->GetFlags(), 237);
  // All three have to be refused: the first one to succeed would end the chain and fail the test.
  EXPECT_FALSE(field->setName("Other") || field->setIndexKind(1) || field->Delete());
  ASSERT_TRUE(field->SetWhenSaving(true) && field->Save()) << "error " << pendingErrorCode();
  EXPECT_TRUE(open(record_field_uid::kCategories)->GetWhenSaving());
}

TEST_F(FieldDef, SavesOnlyIndexesThatTheTypeCanHave) {
  // Kind 3 asks for both indexes. A string keeps them, an integer loses the suffix bit 2, and data
  // loses both.
  for (const auto& [type, stored] : {std::pair{BaseType::kString, 3}, {BaseType::kInteger, 1}, {BaseType::kData, 0}}) {
    const GUID uid = add(CXString("Field ") + CXString(stored), type);
    const auto field = open(uid);
    ASSERT_TRUE(field->setIndexKind(3) && field->Save()) << "error " << pendingErrorCode();
    int32_t kind = -1;
    EXPECT_TRUE(open(uid)->getIndexKind(&kind));
    EXPECT_EQ(kind, stored);
  }
  EXPECT_REFUSED(open(category_field_uid::kName, kCategories)->setIndexKind(2), FieldError::kNotApplicable);
}

TEST_F(FieldDef, AFailedSaveCanBeRepeatedAndAFailedReadIsNoEmptyPack) {
  const GUID uid = add("First", BaseType::kString);
  CFieldDef twin;
  // The twin is a draft that keeps the GUID of an existing field, so creating it fails for as long
  // as that field exists.
  ASSERT_TRUE(twin.initialize(nullptr, catalog, kRecords, uid, true, false) && twin.setName("Second"));
  EXPECT_FALSE(twin.Save());
  // The failed attempt left the twin a draft, so this one tries to create the field again instead
  // of passing over it.
  EXPECT_FALSE(twin.Save());

  // Opened before the deletion but with no options read yet, so the setter below has to read them
  // from a field that is gone.
  const auto stale = open(uid);
  ASSERT_TRUE(open(uid)->Delete());
  EXPECT_FALSE(stale->SetIsMandatory(true));
  // The GUID is free again, and the name set before the failures is still pending. This comes
  // after the check of the stale object, because it brings the GUID back.
  EXPECT_TRUE(twin.Save());
  uerIgnoreError();
}

TEST_F(FieldDef, AStringListLivesAsLongAsAFieldOfEitherTableUsesIt) {
  // The draft is destroyed at the end of this statement, and its destructor removes the list.
  EXPECT_EQ(draft("Unsaved", BaseType::kStringList)->stringListName(), u"Unsaved");
  EXPECT_FALSE(hasStringList("Unsaved"));

  const GUID recordField = add("Season", BaseType::kStringList);
  const GUID categoryField = GUID::generate();
  // Created through the layout because a `CFieldDef` draft would make a list of its own, while
  // this field has to share the existing one.
  ASSERT_OK(layoutOf(catalog, kCategories)->createField(categoryField, "Season", {BaseType::kStringList, "Season"}));
  EXPECT_TRUE(open(recordField)->Delete());
  EXPECT_TRUE(hasStringList("Season"));
  EXPECT_TRUE(open(categoryField, kCategories)->Delete());
  EXPECT_FALSE(hasStringList("Season"));
}

TEST_F(FieldDef, LinksAreEditedAndAnInactiveOneHidesAMatch) {
  using namespace field_option;
  // The catalog's own fields stand in for a module's; one of them has the name of the category field.
  const auto module = makeObject<CCatalogFieldSupport>(nullptr, catalog, kRecords);
  const GUID namesake = add("SHOOT", BaseType::kString);
  const GUID uid = GUID::generate();
  const auto layout = layoutOf(catalog, kCategories);
  ASSERT_OK(layout->createField(uid, "Shoot", {}));
  ASSERT_OK(layout->setFieldName(uid, 0, "Shoot"));
  CListOf<GUID> feeding;
  ASSERT_TRUE(open(uid, kCategories)->GetAllMatchingFieldsForModule(kModule, module, feeding));
  // No link is stored yet, so the field is found by its name alone, with case ignored.
  EXPECT_THAT(feeding, ElementsAre(namesake));

  const auto migrated = newListPack();
  ASSERT_OK(migrated->listAppendPack(packs::record(kLinkModule, kModule, kLinkField, namesake, kLinkActive, 0)));
  // Only the migrated list is stored. Until the field has a list of its own, this link is not
  // counted.
  ASSERT_OK(layout->setFieldPack(uid, packs::record(kMigratedLinks, migrated.get())));
  const auto field = open(uid, kCategories);
  // The count runs 0, 2, 3, because the migrated link joins in after the first addition. Cutting
  // the index to the end of the own list gives title, author, source.
  for (const GUID& linked : {record_field_uid::kTitle, record_field_uid::kAuthor, record_field_uid::kSource}) {
    int32_t count = 0;
    ASSERT_TRUE(field->CountLinks(&count) && field->AddLink(count, kModule, linked));
  }
  // The namesake is already linked by the inactive record, so nothing is added. The move gives
  // source, title, author, and the removal leaves source, author.
  ASSERT_TRUE(field->AddLink(0, kModule, namesake) && field->MoveIndLink(2, 0) && field->RemoveIndLink(1));
  // Position 9 is past the end. The link has by then been taken out of the copy only, so source
  // must still be there after saving.
  EXPECT_FALSE(field->MoveIndLink(0, 9));
  uerIgnoreError();
  ASSERT_TRUE(field->Save());
  ASSERT_TRUE(open(uid, kCategories)->GetAllMatchingFieldsForModule(kModule, module, feeding));
  // The namesake still matches by name, but its inactive link keeps it out.
  EXPECT_THAT(feeding, ElementsAre(record_field_uid::kSource, record_field_uid::kAuthor));
}

TEST_F(FieldDef, CachedLinksLastUntilTheLayoutChangesOrTheCatalogCloses) {
  const GUID field = record_field_uid::kCaption;
  // Starts with an entry, so the empty list checked below proves that the cached result was
  // written over it.
  CListOf<GUID> links{field};
  const auto isCached = [&] { return getCachedFieldLinks(links, layout_, field, kModule); };
  ASSERT_TRUE(cacheFieldLinks(layout_, field, catalog, kModule, {}));
  EXPECT_TRUE(isCached());
  EXPECT_TRUE(links.empty());

  // Adding any field changes the layout, which must end the cached entry even though the entry
  // belongs to another field.
  add("Client", BaseType::kString);
  EXPECT_FALSE(isCached());
  ASSERT_TRUE(cacheFieldLinks(layout_, field, catalog, kModule, {field}));
  EXPECT_TRUE(isCached());
  ASSERT_OK(catalog->close());
  EXPECT_FALSE(isCached());
}

TEST_F(FieldDef, ADisplayOrderHasEveryEntryOnce) {
  using namespace field_option;
  CInterfacePtr<IStringListTable> list;
  ASSERT_TRUE(open(add("Fruit", BaseType::kStringList))->getStringEnum(list.out()));
  for (const auto& [id, text] : {std::pair{1, "pear"}, {2, "Quince"}, {3, "apple"}}) {
    ASSERT_OK(list->appendStringWithID(0, text, id));
  }
  // Entry 99 does not exist, 2 appears twice and 3 is missing, so the usable order is 2, 1, with 3
  // put last.
  const std::vector<int32_t> stored{2, 99, 2, 1};
  const auto orderOf = [&](OrderKind kind, FourCC key, uint8_t language) {
    const auto orders = packs::record(key, std::span(stored));
    const auto ordering = packs::record(kOrderKind, kind, kOrders, orders.get());
    return displayOrder(list, packs::record(kStringOrder, ordering.get()), language).value();
  };
  // A stored order without a language applies to whichever one is asked for, here 2.
  EXPECT_THAT(orderOf(OrderKind::kStored, 0, 2), ElementsAre(2, 1, 3));
  // Apple, pear, Quince: a comparison by character code would put the capital Q first.
  EXPECT_THAT(orderOf(OrderKind::kAlphabetical, 0, 1), ElementsAre(3, 1, 2));
  EXPECT_THAT(orderOf(OrderKind::kStoredPerLanguage, 1, 1), ElementsAre(2, 1, 3));
  // The orders hold only language 1, so language 2 gets the table's own order.
  EXPECT_THAT(orderOf(OrderKind::kStoredPerLanguage, 1, 2), ElementsAre(1, 2, 3));
}

}  // namespace
