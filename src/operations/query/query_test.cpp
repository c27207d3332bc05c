#include <gmock/gmock.h>
#include <sqlite3.h>

#include <random>

#include "base/error/error_state.h"
#include "base/language/language.h"
#include "base/time/date_only.h"
#include "base/values/id_list_access.h"
#include "base/values/pack_access.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/fields/common_fields.h"
#include "model/fields/layout_table.h"
#include "operations/query/query_strings.h"
#include "tests/support/catalog_object.h"

using namespace record_field_uid;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Queries : public testing::Test, protected TestCatalogObject {
 protected:
  std::vector<int32_t> found(IQuery* query) {
    CInterfacePtr<IAssetTagCollection> records;
    CInterfacePtr<IUnsortedIDList> ids;
    int32_t count = 0;
    EXPECT_EQ(catalog->newAssetTagCollection(query, records.out()), S_OK);
    if (!records) return {};
    records->countRecords(&count);
    if (count) records->getRecordIDs(0, count, ids.out());
    records->close();
    auto sorted = *id_lists::read(ids);
    std::ranges::sort(sorted);
    return sorted;
  }

  std::vector<int32_t> find(const CXString& text, int32_t flags = 0) {
    CInterfacePtr<IQuery> query;
    EXPECT_TRUE(quFromString(text, 1, file.get(), false, flags, query.out())) << text.toUtf8() << pendingErrorCode();
    return query ? found(query) : std::vector<int32_t>();
  }
};

struct Expression {
  std::string free;
  std::string tabbed;  ///< Only while there is no group.
  std::string sql;
};

Expression randomExpression(std::mt19937& random, int depth) {
  const auto pick = [&](auto... choices) { return std::array{choices...}[random() % sizeof...(choices)]; };
  Expression whole;
  for (int i = 0, count = 1 + random() % 4; i < count; ++i) {
    Expression item;
    if (depth > 0 && random() % 3 == 0) {
      item = randomExpression(random, depth - 1);
      item.free = "(" + item.free + ")";
    } else if (random() % 2) {
      const std::string op = pick("<", "<=", "==", "!=", ">=", ">");
      const std::string size = std::to_string(random() % 10);
      item = {kDataSize.toString() + " " + op + " " + size, kDataSize.toString() + "\t" + op + "\t" + size,
              "size " + op + " " + size};
    } else {
      const std::string part = pick("red", "blue sky", "k");
      item = {"'record name' CONTAINS \"" + part + "\"", "Record Name\tcontains\t" + part,
              "name LIKE '%" + part + "%'"};
    }
    const bool isAnd = random() % 2;
    whole = i == 0 ? item
                   : Expression{whole.free + (isAnd ? " && " : " or ") + item.free,
                                whole.tabbed + (isAnd ? "\r\nand\t" : "\r18\t") + item.tabbed,
                                "(" + whole.sql + (isAnd ? ") AND (" : ") OR (") + item.sql + ")"};
  }
  return whole;
}

TEST_F(Queries, GeneratedOnesFindWhatSQLiteFindsInEveryForm) {
  sqlite3* judge = nullptr;
  sqlite3_open(":memory:", &judge);
  const auto run = [&](const std::string& sql) {
    std::vector<int32_t> ids;
    const auto note = [](void* list, int, char** row, char**) {
      static_cast<std::vector<int32_t>*>(list)->push_back(std::stoi(row[0]));
      return 0;
    };
    EXPECT_EQ(sqlite3_exec(judge, sql.c_str(), note, &ids, nullptr), SQLITE_OK) << sql;
    return ids;
  };
  run("CREATE TABLE r(id, name, size)");
  for (int i = 0; i < 40; ++i) {
    const std::string name = std::array{"red kite", "blue sky", "fred", "dusk"}[i % 4];
    const int32_t id = addRecord(name, [&](IAssetInformation* values) { values->setLong(kDataSize, i % 9); });
    run("INSERT INTO r VALUES(" + std::to_string(id) + ",'" + name + "'," + std::to_string(i % 9) + ")");
  }

  std::mt19937 random(7);
  for (int i = 0; i < 200; ++i) {
    const int depth = i % 4;
    const Expression expression = randomExpression(random, depth);
    const auto expected = run("SELECT id FROM r WHERE " + expression.sql + " ORDER BY id");
    ASSERT_EQ(find(expression.free), expected) << expression.free;
    if (depth > 0) continue;
    CXString text = expression.tabbed;
    ASSERT_FALSE(quIsComplexQuery(text));
    ASSERT_EQ(find(text), expected) << expression.tabbed;
    quConvertToComplexQuery(&text);
    ASSERT_EQ(find(text), expected) << text.toUtf8();
  }
  sqlite3_close(judge);
}

TEST_F(Queries, ReadCategoriesDatesAndAwkwardTexts) {
  const int32_t paris = addRecord(
      "say \"a\\b\"", [](IAssetInformation* values) { values->setDate(kAssetModified, 1'000'000'000); },
      "Places:Europe:Paris");
  const int32_t texas = addRecord(
      "ranch", [](IAssetInformation* values) { values->setDate(kAssetModified, 1'500'000'000); }, "Places:A::B:Paris");

  EXPECT_THAT(find("Categories == Paris"), ElementsAre(paris, texas));
  EXPECT_THAT(find("19 == Places:A::B:Paris"), ElementsAre(texas));
  EXPECT_THAT(find("Categories == Places:Europe"), IsEmpty());
  EXPECT_THAT(find("Categories == :b:Places:Europe"), ElementsAre(paris));
  EXPECT_THAT(find("Categories == :b: (" + category_field_uid::kName.toString() + " == Europe)"), ElementsAre(paris));
  EXPECT_THAT(find(kAssetModified.toString() + " 'is before' 2010-01-01"), ElementsAre(paris));
  for (const char16_t* name : {u"Müller", u"Muller", u"muller"}) {
    const int32_t own = addRecord(name, {}, CXString(u"Names:") + name);
    EXPECT_THAT(find(CXString(u"Categories == Names:") + name), ElementsAre(own)) << CXString(name).toUtf8();
  }
  EXPECT_THAT(find("Nonsense == 1 || ID > 0", parse_flag::kUnknownFieldFindsNothing), IsEmpty());
  EXPECT_THAT(find(" () "), IsEmpty());

  CXString tabbed = "Record Name\tis\tsay \"a\\b\"";
  CInterfacePtr<IQuery> filter;
  ASSERT_TRUE(duCreateIQueryFromRecordQueryString(nullptr, catalog, categories,
                                                  tabbed + "\ror\tCategories\tis\tPlaces:A::B:Paris", filter.out()));
  EXPECT_THAT(found(filter), ElementsAre(paris, texas));
  ASSERT_TRUE(duCreateIQueryFromRecordQueryString(nullptr, catalog, categories,
                                                  "Asset Modification Date\tis after\t2010-01-01", filter.out()));
  EXPECT_THAT(found(filter), ElementsAre(texas));
  quConvertToComplexQuery(&tabbed);
  EXPECT_THAT(find(tabbed), ElementsAre(paris));
}

TEST_F(Queries, AFilterShowsNoOtherEntryInPlaceOfOneThatTheListLacks) {
  const GUID place = GUID::generate();
  const auto layout = layoutOf(catalog, LayoutKind::kRecords);
  CXString name;
  CInterfacePtr<IStringListTable> list;
  int32_t attic = 0;
  ASSERT_EQ(layout->createStringList("Places", &name, list.out()), S_OK);
  ASSERT_EQ(list->appendString(kLanguageEnglish, u"Attic", &attic), S_OK);
  ASSERT_EQ(layout->createField(place, "Place", {BaseType::kStringList, name}), S_OK);
  ASSERT_EQ(layout->setFieldName(place, kLanguageEnglish, "Place"), S_OK);
  ASSERT_EQ(layout->setIndexKind(place, index_bits::kWholeValue), S_OK);
  ASSERT_EQ(layout->buildIndex(place, index_bits::kWholeValue, nullptr, false), S_OK);
  const int32_t record = addRecord("a", [&](IAssetInformation* values) { values->setStringListValue(place, attic); });
  const auto shownBy = [&](const char* text) {
    CInterfacePtr<IQuery> filter;
    EXPECT_TRUE(duCreateIQueryFromRecordQueryString(nullptr, catalog, categories, text, filter.out()));
    return found(filter);
  };
  EXPECT_THAT(shownBy("Place\tis\tAttic"), ElementsAre(record));
  EXPECT_THAT(shownBy("Place\tis\tCellar"), IsEmpty());
}

TEST_F(Queries, TakeAShortYearForARecentOneUnlessItIsStored) {
  const GUID day = GUID::generate();
  const auto layout = layoutOf(catalog, LayoutKind::kRecords);
  const auto properties = packs::record(field_property::kValueInterpretation, ValueInterpretation::kDateOnly);
  ASSERT_EQ(layout->createField(day, "Day", {BaseType::kInteger, {}}), S_OK);
  ASSERT_EQ(layout->setFieldPack(day, properties), S_OK);
  ASSERT_EQ(layout->setIndexKind(day, index_bits::kWholeValue), S_OK);
  ASSERT_EQ(layout->buildIndex(day, index_bits::kWholeValue, nullptr, false), S_OK);
  const auto add = [&](int32_t year) {
    uint32_t date = 0;
    uiuMakeDateOnly(year, 5, 5, &date);
    return addRecord("a", [&](IAssetInformation* values) { values->setLong(day, static_cast<int32_t>(date)); });
  };
  const int32_t recent = add(2005);
  const int32_t ancient = add(5);
  const std::string condition = day.toString() + " == ";
  for (const char* typed : {"05-05-05", "2005-5-5"}) EXPECT_THAT(find(condition + typed), ElementsAre(recent)) << typed;
  EXPECT_THAT(find(condition + "0005-5-5"), ElementsAre(ancient));
  EXPECT_THAT(find(condition + "5-5-5", parse_flag::kEntriesByText), ElementsAre(ancient));
}

TEST_F(Queries, MalformedOnesGiveTheirError) {
  const std::string date = kAssetModified.toString();
  const std::pair<std::string, int32_t> cases[] = {
      {"Nonsense == 1", 45217},
      {"ID ? 1", 45239},
      {"(ID == 1", 45215},
      {"ID == 1 )", 45215},
      {"ID == 1 xor ID == 2", 45215},
      {"Categories == No:Such", 45230},
      {"Categories == :0:x", 45215},
      {date + " > $today+1h", 45253},
      {date + " > soon", 45253},
      {"Rating == eleven", 45215},
      {kDataSize.toString() + " > 1,200", 45215},
      {kDataSize.toString() + " > 3000000000", 45215},
      {kDataSize.toString() + " > '5 MB'", 45215},
      {std::string(100'000, '('), 45215},
  };
  for (const auto& [text, error] : cases) {
    CInterfacePtr<IQuery> query;
    EXPECT_FALSE(quFromString(text, 1, file.get(), false, 0, query.out())) << text.substr(0, 40);
    EXPECT_EQ(SavedError::take().code(), error) << text.substr(0, 40);
  }
}

}  // namespace
