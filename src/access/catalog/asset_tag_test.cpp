#include "access/catalog/asset_tag.h"

#include "access/catalog/catalog_test_support.h"
#include "base/values/pack_access.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "services/permissions/permissions.h"
#include "tests/support/second_process.h"

namespace {

using Values = IAssetInformation;
using record_field_uid::kRecordName;

class AssetTagTest : public testing::Test, public OpenCatalog {};

TEST_F(AssetTagTest, EveryKindOfValueSurvivesAReopenAndACopy) {
  OpenCatalog other;
  const auto inBoth = [&](BaseType type) {
    other.addField(static_cast<uint32_t>(type) + 1, type);
    return addField(static_cast<uint32_t>(type) + 1, type);
  };
  const GUID text = inBoth(BaseType::kString), flag = inBoth(BaseType::kBool), number = inBoth(BaseType::kInteger);
  const GUID real = inBoth(BaseType::kReal), date = inBoth(BaseType::kDate), data = inBoth(BaseType::kData);
  const GUID list = inBoth(BaseType::kStringList), wide = inBoth(BaseType::kInt64);
  const GUID onlyHere = addField(99, BaseType::kInteger);
  const std::vector<int32_t> entries = {3, 1};
  const std::vector<uint8_t> bytes(100, 0xA5);
  int32_t category = 0;
  ASSERT_OK(categories()->createCategoryPath("Places:Rome", &category, false));

  const auto tag = newTag();
  const auto values = tag.as<Values>();
  ASSERT_OK(values->setString(text, u"a\r\nb\nc"));
  ASSERT_OK(values->setBool(flag, true));
  ASSERT_OK(values->setLong(number, -7));
  ASSERT_OK(values->setLong(onlyHere, 1));
  ASSERT_OK(values->setDouble(real, 2.5));
  ASSERT_OK(values->setDate(date, 3'000'000'000));
  ASSERT_OK(values->setBinary(data, bytes.data(), bytes.size()));
  ASSERT_OK(tag.as<IAssetInformation4>()->setStringListValues(list, entries.data(), entries.size()));
  ASSERT_OK(tag.as<IAssetInformation4>()->setLong64(wide, int64_t{1} << 40));
  ASSERT_OK(tag.as<IAssetTagCategories>()->addCategory(category));
  ASSERT_OK(tag->saveRecord());

  reopen();
  const auto stored = storedTag(ask<int32_t>(tag, &IAssetTag::getRecordID));
  CInterfacePtr<IAssetTag> copy;
  ASSERT_OK(other.catalog->copyAssetTagWithCategories(stored, categories(), other.categories(), copy.out()));
  copy = other.storedTag(ask<int32_t>(copy, &IAssetTag::getRecordID));

  for (const auto& [read, tree] : {std::pair(stored, categories()), std::pair(copy, other.categories())}) {
    const auto back = read.as<Values>();
    EXPECT_EQ(ask<CXString>(back, &Values::getString, text), u"a\rb\nc");
    EXPECT_TRUE(ask<bool>(back, &Values::getBool, flag));
    EXPECT_EQ(ask<int32_t>(back, &Values::getLong, number), -7);
    EXPECT_EQ(ask<double>(back, &Values::getDouble, real), 2.5);
    EXPECT_EQ(ask<uint32_t>(back, &Values::getDate, date), 3'000'000'000u);
    EXPECT_EQ(ask<int32_t>(back, &Values::getStringListValue, list), 3);
    EXPECT_EQ(ask<int64_t>(read.as<IAssetInformation4>(), &IAssetInformation4::getLong64, wide), int64_t{1} << 40);

    std::vector<uint8_t> buffer(200);
    buffer.resize(ask<uint32_t>(back, &Values::getBinary, data, buffer.data(), buffer.size()));
    EXPECT_EQ(buffer, bytes);
    std::vector<int32_t> ids(entries.size());
    int32_t count = ids.size();
    EXPECT_OK(read.as<IAssetInformation4>()->getStringListValues(list, ids.data(), &count));
    EXPECT_EQ(ids, entries);
    const auto assigned = ask<int32_t>(read.as<IAssetTagCategories>(), &IAssetTagCategories::getCategoryID, 0);
    EXPECT_EQ(ask<CXString>(tree, &ICategories::getCategoryPath, assigned), u"Places:Rome");
  }
  EXPECT_FALSE(ask<bool>(copy.as<Values>(), &Values::hasValue, onlyHere));
}

constexpr FourCC kMarkKey = "Mark"_fcc;

const ProcessStep kReadPicture("readPicture", [](const StepArguments& arguments) {
  const auto catalog = makeObject<CCatalogObj>();
  CInterfacePtr<IAssetTagCollection> records;
  CInterfacePtr<IAssetTag> tag;
  ASSERT_OK(catalog->initialize(openTestCatalog(arguments[0]), nullptr, nullptr, nullptr));
  ASSERT_OK(catalog->newAssetTagCollection(newQuery(table_name::kAssetRecords), records.out()));
  ASSERT_OK(records->getAssetTagByID(std::stoi(arguments[1]), nullptr, tag.out()));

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

TEST_F(AssetTagTest, PicturesAndPermissionsReachAnotherProcess) {
  CInterfacePtr<IPixmap> picture;
  ASSERT_OK(componentsFactory()->newPixmap(picture.out()));
  ASSERT_OK(picture.as<IPixmapOperations>()->setFormat(24, 40, 30));
  CPermissions permissions(packs::record(kMarkKey, 0x01020304));
  const auto tag = newTag();
  ASSERT_OK(tag.as<Values>()->setPixmap(record_field_uid::kThumbnail, picture));
  ASSERT_OK(tag.as<IAssetInformation5>()->setPermissions(&permissions));
  ASSERT_OK(tag->saveRecord());
  ASSERT_OK(catalog->close());
  EXPECT_TRUE(kReadPicture.run({file.path(), std::to_string(ask<int32_t>(tag, &IAssetTag::getRecordID))}));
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
