#include "access/catalog/asset_tag.h"

#include <thread>

#include "access/catalog/catalog_test_support.h"
#include "base/language/language.h"
#include "base/values/pack_access.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "services/permissions/permissions.h"
#include "services/values/asset_xref_field.h"
#include "tests/support/asset_managers.h"
#include "tests/support/second_process.h"

namespace {

using Values = IAssetInformation;
using record_field_uid::kRecordName;

class AssetTagTest : public testing::Test, public OpenCatalog {};

const std::vector<int32_t> kEntries = {3, 1};
const std::vector<uint8_t> kBytes(100, 0xA5);

uint32_t numberFor(BaseType type) { return static_cast<uint32_t>(type) + 1; }
GUID fieldOf(BaseType type) { return OpenCatalog::fieldNumbered(numberFor(type)); }

void setEveryKindOfValue(const CInterfacePtr<IAssetTag>& tag) {
  using enum BaseType;
  const auto values = tag.as<Values>();
  EXPECT_OK(values->setString(fieldOf(kString), u"a\r\nb\nc"));
  EXPECT_OK(values->setBool(fieldOf(kBool), true));
  EXPECT_OK(values->setLong(fieldOf(kInteger), -7));
  EXPECT_OK(values->setDouble(fieldOf(kReal), 2.5));
  EXPECT_OK(values->setDate(fieldOf(kDate), 3'000'000'000));
  EXPECT_OK(values->setBinary(fieldOf(kData), kBytes.data(), kBytes.size()));
  EXPECT_OK(tag.as<IAssetInformation4>()->setStringListValues(fieldOf(kStringList), kEntries.data(), kEntries.size()));
  EXPECT_OK(tag.as<IAssetInformation4>()->setLong64(fieldOf(kInt64), int64_t{1} << 40));
}

void expectEveryKindOfValue(const CInterfacePtr<IAssetTag>& tag, const CInterfacePtr<ICategories>& tree) {
  using enum BaseType;
  const auto values = tag.as<Values>();
  EXPECT_EQ(ask<CXString>(values, &Values::getString, fieldOf(kString)), u"a\rb\nc");
  EXPECT_TRUE(ask<bool>(values, &Values::getBool, fieldOf(kBool)));
  EXPECT_EQ(ask<int32_t>(values, &Values::getLong, fieldOf(kInteger)), -7);
  EXPECT_EQ(ask<double>(values, &Values::getDouble, fieldOf(kReal)), 2.5);
  EXPECT_EQ(ask<uint32_t>(values, &Values::getDate, fieldOf(kDate)), 3'000'000'000u);
  EXPECT_EQ(ask<int32_t>(values, &Values::getStringListValue, fieldOf(kStringList)), 3);
  EXPECT_EQ(ask<int64_t>(tag.as<IAssetInformation4>(), &IAssetInformation4::getLong64, fieldOf(kInt64)),
            int64_t{1} << 40);

  std::vector<uint8_t> buffer(200);
  buffer.resize(ask<uint32_t>(values, &Values::getBinary, fieldOf(kData), buffer.data(), buffer.size()));
  EXPECT_EQ(buffer, kBytes);
  std::vector<int32_t> ids(kEntries.size());
  int32_t count = ids.size();
  EXPECT_OK(tag.as<IAssetInformation4>()->getStringListValues(fieldOf(kStringList), ids.data(), &count));
  EXPECT_EQ(ids, kEntries);
  const auto assigned = ask<int32_t>(tag.as<IAssetTagCategories>(), &IAssetTagCategories::getCategoryID, 0);
  EXPECT_EQ(ask<CXString>(tree, &ICategories::getCategoryPath, assigned), u"Places:Rome");
}

constexpr FourCC kMarkKey = "Mark"_fcc;

const ProcessStep kReadRecord("readRecord", [](const StepArguments& arguments) {
  const auto catalog = makeObject<CCatalogObj>();
  CInterfacePtr<IAssetTagCollection> records;
  CInterfacePtr<IAssetTag> tag;
  ASSERT_OK(catalog->initialize(openTestCatalog(arguments[0]), nullptr, nullptr, nullptr));
  ASSERT_OK(catalog->newAssetTagCollection(newQuery(table_name::kAssetRecords), records.out()));
  ASSERT_OK(records->getAssetTagByID(std::stoi(arguments[1]), nullptr, tag.out()));
  CInterfacePtr<ICategories> tree;
  ASSERT_OK(catalog->getCategories(tree.out()));
  expectEveryKindOfValue(tag, tree);

  CInterfacePtr<IPixmap> picture;
  uint32_t depth = 0, width = 0, height = 0;
  ASSERT_OK(tag.as<Values>()->getPixmap(record_field_uid::kThumbnail, picture.out()));
  ASSERT_OK(picture->getDimensions(&depth, &width, &height));
  EXPECT_EQ(std::pair(width, height), std::pair(40u, 30u));
  CPermissions permissions;
  ASSERT_OK(tag.as<IAssetInformation5>()->getPermissions(&permissions));
  EXPECT_EQ(packs::find<int32_t>(permissions.peekIPermissionsPack(), kMarkKey), 0x01020304);
  records->close();
  catalog->close();
});

TEST_F(AssetTagTest, EveryKindOfValueReachesACopyAndAnotherProcess) {
  using enum BaseType;
  OpenCatalog other;
  for (const BaseType type : {kString, kBool, kInteger, kReal, kDate, kData, kStringList, kInt64}) {
    addField(numberFor(type), type);
    other.addField(numberFor(type), type);
  }
  const GUID onlyHere = addField(99, kInteger);
  CInterfacePtr<IPixmap> picture;
  ASSERT_OK(componentsFactory()->newPixmap(picture.out()));
  ASSERT_OK(picture.as<IPixmapOperations>()->setFormat(24, 40, 30));
  CPermissions permissions(packs::record(kMarkKey, 0x01020304));
  int32_t category = 0;
  ASSERT_OK(categories()->createCategoryPath("Places:Rome", &category, false));

  const auto tag = newTag();
  setEveryKindOfValue(tag);
  ASSERT_OK(tag.as<Values>()->setLong(onlyHere, 1));
  ASSERT_OK(tag.as<Values>()->setPixmap(record_field_uid::kThumbnail, picture));
  ASSERT_OK(tag.as<IAssetInformation5>()->setPermissions(&permissions));
  ASSERT_OK(tag.as<IAssetTagCategories>()->addCategory(category));
  ASSERT_OK(tag->saveRecord());
  const auto id = ask<int32_t>(tag, &IAssetTag::getRecordID);

  CInterfacePtr<IAssetTag> copy;
  ASSERT_OK(other.catalog->copyAssetTagWithCategories(storedTag(id), categories(), other.categories(), copy.out()));
  EXPECT_FALSE(ask<bool>(copy.as<Values>(), &Values::hasValue, onlyHere));
  ASSERT_OK(catalog->close());
  ASSERT_OK(other.catalog->close());
  EXPECT_TRUE(kReadRecord.run({file.path(), std::to_string(id)}));
  EXPECT_TRUE(kReadRecord.run({other.file.path(), std::to_string(ask<int32_t>(copy, &IAssetTag::getRecordID))}));
}

TEST_F(AssetTagTest, ListEntriesAreCopiedByTheirText) {
  OpenCatalog other;
  const GUID field = addField(1, BaseType::kStringList);
  other.addField(1, BaseType::kStringList);
  const auto listIn = [&](OpenCatalog& in) {
    CInterfacePtr<IStringListTable> list;
    EXPECT_OK(in.layout(LayoutKind::kRecords)->getStringListTable(field, nullptr, list.out()));
    return list;
  };
  const auto append = [](IStringListTable* list, const char* text) {
    int32_t id = 0;
    EXPECT_OK(list->appendString(0, text, &id));
    return id;
  };
  int32_t entries[] = {append(listIn(*this), "Private"), append(listIn(*this), "Only here")};
  append(listIn(other), "Press");
  const int32_t there = append(listIn(other), "Private");

  const auto tag = newTag();
  ASSERT_OK(tag.as<IAssetInformation4>()->setStringListValues(field, entries, 2));
  ASSERT_OK(tag->saveRecord());
  CInterfacePtr<IAssetTag> copy;
  ASSERT_OK(other.catalog->copyAssetTag(tag, copy.out()));
  int32_t copied[2] = {};
  int32_t count = 2;
  ASSERT_OK(copy.as<IAssetInformation4>()->getStringListValues(field, copied, &count));
  CXString text;
  ASSERT_OK(listIn(other)->getStringByID(copied[1], 0, &text, nullptr));
  EXPECT_EQ(copied[0], there);
  EXPECT_EQ(text, u"Only here");

  // The number of a removed entry is that of "Press" there.
  ASSERT_OK(listIn(*this)->removeStringByID(entries[0]));
  ASSERT_OK(other.catalog->copyAssetTag(tag, copy.out()));
  ASSERT_OK(copy.as<IAssetInformation4>()->getStringListValues(field, nullptr, &count));
  EXPECT_EQ(count, 1);
}

/// Other languages keep the former text of an entry, which another one may have got since.
TEST_F(AssetTagTest, ARenamedListEntryIsCopiedByItsNewText) {
  OpenCatalog other;
  const uint8_t language = uiuGetModuleDefaultLanguage();
  const GUID field = addField(1, BaseType::kStringList);
  other.addField(1, BaseType::kStringList);
  CInterfacePtr<IStringListTable> here, there;
  ASSERT_OK(layout(LayoutKind::kRecords)->getStringListTable(field, nullptr, here.out()));
  ASSERT_OK(other.layout(LayoutKind::kRecords)->getStringListTable(field, nullptr, there.out()));
  int32_t seen = 0, fresh = 0, untranslated = 0, id = 0;
  ASSERT_OK(here->appendString(language, "New", &seen));
  ASSERT_OK(here->setString(seen, language, "Seen"));
  ASSERT_OK(here->appendString(language, "New", &fresh));
  ASSERT_OK(here->appendString(kLanguageNone, "Color", &untranslated));
  ASSERT_OK(here->setString(untranslated, language, "Colour"));
  for (const char* text : {"New", "Other", "Color"}) ASSERT_OK(there->appendString(kLanguageNone, text, &id));
  const auto textOfCopy = [&](int32_t entry) {
    const auto tag = newTag();
    CInterfacePtr<IAssetTag> copy;
    CXString text;
    EXPECT_OK(tag.as<Values>()->setStringListValue(field, entry));
    EXPECT_OK(tag->saveRecord());
    EXPECT_OK(other.catalog->copyAssetTag(tag, copy.out()));
    EXPECT_OK(there->getStringByID(ask<int32_t>(copy.as<Values>(), &Values::getStringListValue, field), language, &text,
                                   nullptr));
    return text;
  };
  EXPECT_EQ(textOfCopy(seen), "Seen");
  EXPECT_EQ(textOfCopy(fresh), "New");
  EXPECT_EQ(textOfCopy(untranslated), "Color") << "the same entry, which has no text in this language there";
}

/// People make them in each catalog, and no two have one ID.
TEST_F(AssetTagTest, ValuesAreCopiedIntoFieldsOfTheSameName) {
  OpenCatalog other;
  const auto make = [](OpenCatalog& in, uint32_t number, const char* name, BaseType type) {
    const GUID field = fieldNumbered(number);
    const tTypedString typed{type, type == BaseType::kStringList ? table_name::kLabel : u""};
    const auto layout = in.layout(LayoutKind::kRecords);
    EXPECT_OK(layout->createField(field, name, typed));
    EXPECT_OK(layout->setFieldName(field, uiuGetModuleDefaultLanguage(), name));
    return field;
  };
  using enum BaseType;
  const GUID author = make(*this, 1, "Author", kString), twin = make(*this, 2, "Author", kString);
  const GUID price = make(*this, 3, "Price", kInteger), state = make(*this, 4, "State", kStringList);
  const GUID shared = make(*this, 5, "Note", kString);
  make(other, 5, "Remark", kString);
  const GUID authorThere = make(other, 11, "Author", kString), priceThere = make(other, 13, "Price", kString);
  const GUID stateThere = make(other, 14, "State", kStringList), noteThere = make(other, 15, "Note", kString);

  const auto tag = newTag();
  const auto values = tag.as<Values>();
  ASSERT_OK(values->setString(author, "Ann"));
  ASSERT_OK(values->setString(twin, "Bob"));
  ASSERT_OK(values->setLong(price, 7));
  ASSERT_OK(values->setStringListValue(state, 3));
  ASSERT_OK(values->setString(shared, "seen"));
  ASSERT_OK(tag->saveRecord());
  CInterfacePtr<IAssetTag> copy;
  ASSERT_OK(other.catalog->copyAssetTag(tag, copy.out()));
  const auto copied = copy.as<Values>();
  EXPECT_EQ(ask<CXString>(copied, &Values::getString, authorThere), u"Ann");
  EXPECT_EQ(ask<int32_t>(copied, &Values::getStringListValue, stateThere), 3);
  EXPECT_EQ(ask<CXString>(copied, &Values::getString, shared), u"seen") << "the field itself, whatever it is called";
  EXPECT_FALSE(ask<bool>(copied, &Values::hasValue, noteThere));
  EXPECT_FALSE(ask<bool>(copied, &Values::hasValue, priceThere)) << "which holds texts";
}

TEST_F(AssetTagTest, RelationsStayInTheirCatalog) {
  OpenCatalog other;
  const uint8_t elsewhere[] = {1, 2, 3};
  CAssetXRefField relations;
  relations.appendAssetXRefThisCatalog("slide", 1, kContainmentRelation);
  relations.appendAssetXRef("far", elsewhere, 1, kVariantRelation);
  const auto tag = newTag();
  ASSERT_TRUE(relations.saveToAssetTagField(tag, record_field_uid::kRelatedSubAssets));
  ASSERT_OK(tag->saveRecord());
  const auto relationsOfCopyIn = [&](ICatalog2* target) {
    CInterfacePtr<IAssetTag> copy;
    CAssetXRefField copied;
    EXPECT_OK(target->copyAssetTag(tag, copy.out()));
    EXPECT_TRUE(copied.initFromAssetTagField(copy, record_field_uid::kRelatedSubAssets));
    return copied.getData();
  };
  EXPECT_EQ(relationsOfCopyIn(catalog.as<ICatalog2>()), relations.getData());
  relations.removeAssetXRefThisCatalog(1);
  EXPECT_EQ(relationsOfCopyIn(other.catalog.as<ICatalog2>()), relations.getData());
}

TEST_F(AssetTagTest, ARecordAndTheCentralLocationKeepTheirAssets) {
  const AssetManagers managers;
  const auto referenceOf = [](IAsset* asset) {
    const auto stream = newMemoryStream();
    EXPECT_OK(asset->SaveToStream(stream));
    return streams::readAll(stream).value();
  };
  const auto reference = managers.referenceTo(file.path());
  CInterfacePtr<IAsset> asset;
  ASSERT_OK(managers.stores->NewAsset(asset.out()));
  ASSERT_OK(asset->LoadFromStream(newMemoryStream(reference)));

  const auto tag = newTag();
  CInterfacePtr<IAsset> again;
  CInterfacePtr<ICatalogProperties> properties;
  EXPECT_EQ(errorOf(tag->createAsset(managers.stores, again.out())), 90);
  ASSERT_OK(tag->setAsset(asset));
  ASSERT_OK(tag->saveRecord());
  ASSERT_OK(catalog->getPropertiesObject(properties.out()));
  ASSERT_OK(properties->setCentralAssetLocation(asset));
  ASSERT_OK(properties->save());

  reopen();
  ASSERT_OK(storedTag(ask<int32_t>(tag, &IAssetTag::getRecordID))->createAsset(managers.stores, again.out()));
  EXPECT_EQ(referenceOf(again), reference);
  ASSERT_OK(catalog->getPropertiesObject(properties.out()));
  ASSERT_OK(properties->getCentralAssetLocation(managers.stores, again.out()));
  EXPECT_EQ(referenceOf(again), reference);
}

TEST_F(AssetTagTest, ChangesStayPendingUntilSaved) {
  const int32_t id = file.addRecord("old");
  const auto tag = storedTag(id);
  const auto values = tag.as<Values>();
  const auto original = tag.as<IAssetTagChangeInfo>();
  const auto isChanged = [&] { return ask<bool>(original, &IAssetTagChangeInfo::isChanged, kRecordName); };

  ASSERT_OK(values->setString(kRecordName, "old"));
  EXPECT_FALSE(isChanged());
  ASSERT_OK(values->setString(kRecordName, "new"));
  EXPECT_TRUE(isChanged());
  EXPECT_EQ(ask<CXString>(original, &IAssetTagChangeInfo::getOriginalString, kRecordName), u"old");
  ASSERT_OK(tag->saveRecord());
  EXPECT_FALSE(isChanged());
  EXPECT_EQ(ask<CXString>(storedTag(id).as<Values>(), &Values::getString, kRecordName), u"new");

  ASSERT_OK(values->deleteValue(kRecordName));
  EXPECT_FALSE(ask<bool>(values, &Values::hasValue, kRecordName));
  EXPECT_TRUE(ask<bool>(original, &IAssetTagChangeInfo::hadValue, kRecordName));
  ASSERT_OK(tag->saveRecord());
  EXPECT_FALSE(ask<bool>(original, &IAssetTagChangeInfo::hadValue, kRecordName));
  EXPECT_FALSE(ask<bool>(storedTag(id).as<Values>(), &Values::hasValue, kRecordName));
}

TEST_F(AssetTagTest, TheLastCategoryCanBeRemoved) {
  const int32_t category = file.addCategory("A");
  const auto tag = newTag();
  const auto assigned = tag.as<IAssetTagCategories>();
  const auto storedCount = [&] {
    EXPECT_OK(tag->saveRecord());
    const auto stored = storedTag(ask<int32_t>(tag, &IAssetTag::getRecordID));
    return ask<int32_t>(stored.as<IAssetTagCategories>(), &IAssetTagCategories::countCategories);
  };
  ASSERT_OK(assigned->addCategory(category));
  ASSERT_OK(assigned->addCategory(category));
  EXPECT_EQ(storedCount(), 1);
  EXPECT_EQ(errorOf(assigned->removeCategoryAt(1)), 12);
  ASSERT_OK(assigned->removeCategory(category));
  EXPECT_EQ(storedCount(), 0);
}

TEST_F(AssetTagTest, CategoriesThatWereAssignedMeanwhileStay) {
  const int32_t categories[] = {file.addCategory("A"), file.addCategory("B"), file.addCategory("C")};
  const auto tag = newTag();
  ASSERT_OK(tag.as<IAssetTagCategories>()->addCategory(categories[0]));
  ASSERT_OK(tag->saveRecord());
  const int32_t id = ask<int32_t>(tag, &IAssetTag::getRecordID);
  const auto ours = storedTag(id);
  const auto theirs = storedTag(id);
  ASSERT_OK(theirs.as<IAssetTagCategories>()->addCategory(categories[1]));
  ASSERT_OK(theirs->saveRecord());
  ASSERT_OK(ours.as<IAssetTagCategories>()->removeCategory(categories[0]));
  ASSERT_OK(ours.as<IAssetTagCategories>()->addCategory(categories[2]));
  ASSERT_OK(ours->saveRecord());

  const auto stored = storedTag(id).as<IAssetTagCategories>();
  EXPECT_EQ(ask<int32_t>(stored, &IAssetTagCategories::countCategories), 2);
  EXPECT_EQ(ask<int32_t>(stored, &IAssetTagCategories::getCategoryID, 0), categories[1]);
  EXPECT_EQ(ask<int32_t>(stored, &IAssetTagCategories::getCategoryID, 1), categories[2]);
}

TEST_F(AssetTagTest, ACategoryThatOthersHaveDeletedCannotBeAssigned) {
  const int32_t kept = file.addCategory("A");
  const int32_t gone = file.addCategory("B");
  const int32_t alsoGone = file.addCategory("C");
  const auto tag = newTag();
  ASSERT_OK(tag.as<IAssetTagCategories>()->addCategory(gone));
  ASSERT_OK(tag->saveRecord());
  ASSERT_OK(categories()->deleteCategory(gone));
  ASSERT_OK(categories()->deleteCategory(alsoGone));
  // What it had before is no reason.
  ASSERT_OK(tag.as<IAssetTagCategories>()->addCategory(kept));
  ASSERT_OK(tag->saveRecord());
  ASSERT_OK(tag.as<IAssetTagCategories>()->addCategory(alsoGone));
  EXPECT_EQ(errorOf(tag->saveRecord()), static_cast<int32_t>(Error::kCategoryNotFound));
}

TEST_F(AssetTagTest, AGuardedFieldIsSavedOnlyOverTheValueThatItHad) {
  const GUID date = addField(1, BaseType::kDate);
  const GUID text = addField(2, BaseType::kString);
  const GUID other = addField(3, BaseType::kString);
  const auto made = newTag();
  ASSERT_OK(made.as<Values>()->setDate(date, 3'000'000'000));
  ASSERT_OK(made.as<Values>()->setString(text, u"old"));
  ASSERT_OK(made->saveRecord());
  const auto id = ask<int32_t>(made, &IAssetTag::getRecordID);

  const auto ours = storedTag(id);
  ASSERT_OK(ours.as<IUnsavedChanges>()->guardFields(std::array{date, text}));
  ASSERT_OK(ours.as<Values>()->setDate(date, 7));
  ASSERT_OK(ours.as<Values>()->deleteValue(text));
  ASSERT_OK(ours.as<Values>()->setString(other, u"ours"));
  const auto theirs = storedTag(id);
  ASSERT_OK(theirs.as<Values>()->setString(other, u"theirs"));
  ASSERT_OK(theirs->saveRecord());
  ASSERT_OK(ours->saveRecord());
  EXPECT_EQ(ask<CXString>(storedTag(id).as<Values>(), &Values::getString, other), u"ours");

  ASSERT_OK(theirs.as<Values>()->setString(text, u"theirs"));
  ASSERT_OK(theirs->saveRecord());
  ASSERT_OK(ours.as<Values>()->setString(text, u"ours"));
  ASSERT_OK(ours.as<Values>()->setDate(date, 8));
  EXPECT_EQ(errorOf(ours->saveRecord()), static_cast<int32_t>(SaveError::kChangedByOthers));
  const auto stored = storedTag(id).as<Values>();
  EXPECT_EQ(ask<CXString>(stored, &Values::getString, text), u"theirs");
  EXPECT_EQ(ask<uint32_t>(stored, &Values::getDate, date), 7u);
}

TEST_F(AssetTagTest, CategoriesThatSeveralAssignAtOnceAllStay) {
  constexpr int32_t kThreads = 4;
  constexpr int32_t kEach = 25;
  const auto tag = newTag();
  ASSERT_OK(tag->saveRecord());
  const int32_t id = ask<int32_t>(tag, &IAssetTag::getRecordID);
  std::vector<int32_t> categories;
  for (int32_t number = 0; number < kThreads * kEach; ++number) {
    categories.push_back(file.addCategory(CXString::fromNumber(number)));
  }
  {
    std::vector<std::jthread> threads;
    for (int32_t first = 0; first < kThreads; ++first) {
      threads.emplace_back([&, first] {
        for (int32_t number = first; number < kThreads * kEach; number += kThreads) {
          const auto own = storedTag(id);
          ASSERT_OK(own.as<IAssetTagCategories>()->addCategory(categories[number]));
          ASSERT_OK(own->saveRecord());
        }
      });
    }
  }
  EXPECT_EQ(ask<int32_t>(storedTag(id).as<IAssetTagCategories>(), &IAssetTagCategories::countCategories),
            kThreads * kEach);
}

TEST_F(AssetTagTest, AFailedSaveKeepsTheEdit) {
  const auto tag = makeObject<CAssetTag>();
  ASSERT_TRUE(tag->bindToRecord(catalog, file.table(), nullptr));
  ASSERT_OK(tag->setString(kRecordName, "kept"));
  reopen();
  EXPECT_GT(errorOf(tag->saveRecord()), 0);
  EXPECT_EQ(ask<int32_t>(tag, &IAssetTag::getRecordID), IAssetTag::kNewRecord);

  ASSERT_TRUE(tag->bindToRecord(catalog, file.table(), nullptr));
  ASSERT_OK(tag->saveRecord());
  const auto stored = storedTag(ask<int32_t>(tag, &IAssetTag::getRecordID));
  EXPECT_EQ(ask<CXString>(stored.as<Values>(), &Values::getString, kRecordName), u"kept");
}

}  // namespace
