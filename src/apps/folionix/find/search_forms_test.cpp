// Random searches over two catalogs with different fields, in the dates and numbers of many countries: each as rows,
// saved and loaded again, and as text. A plain model of the records is the judge.
#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>

#include "apps/folionix/find/query_building.h"
#include "apps/folionix/find/saved_queries.h"
#include "apps/folionix/find/value_text.h"
#include "base/error/error.h"
#include "base/language/language.h"
#include "base/time/time_text.h"
#include "base/values/value_objects.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/database/string_list_table.h"
#include "model/collection/multi_catalog_collection.h"
#include "platform/system/user_locale.h"
#include "tests/support/program.h"
#include "tests/support/results.h"
#include "tests/support/second_process.h"
#include "tests/support/started_model.h"
#include "tests/support/temp_folder.h"

namespace {

using namespace finding;
using namespace record_field_uid;

constexpr GUID kClientOfFirst = "5E0B8C11-2F5D-4A9B-9C39-1C6B5E0A7711"_guid;
constexpr GUID kClientOfSecond = "5E0B8C12-2F5D-4A9B-9C39-1C6B5E0A7711"_guid;
constexpr GUID kPlace = "5E0B8C13-2F5D-4A9B-9C39-1C6B5E0A7711"_guid;
constexpr GUID kOtherPlace = "5E0B8C14-2F5D-4A9B-9C39-1C6B5E0A7711"_guid;
constexpr GUID kBudget = "5E0B8C15-2F5D-4A9B-9C39-1C6B5E0A7711"_guid;
constexpr GUID kPrice = "5E0B8C16-2F5D-4A9B-9C39-1C6B5E0A7711"_guid;

/// How people write 5 January 2024, a Friday, and its afternoon at half past two.
struct Country {
  std::string locale;
  std::vector<std::string> days;
  std::vector<std::string> times;
  char decimalPoint = '.';
};

const Country kCountries[] = {
    {"en_US", {"1/5/2024", "01/05/24", "Friday, January 5, 2024"}, {"1/5/2024, 2:30 PM"}},
    {"en_GB", {"05/01/2024", "Fri 5 January 2024"}, {"05/01/2024 14:30", "5 Jan 2024, 14:30:00"}},
    {"de_DE", {"05.01.2024", "5.1.24", "Freitag, 5. Januar 2024"}, {"05.01.2024, 14:30", "5.1.24 um 14:30 Uhr"}, ','},
    {"fr_FR", {"05/01/2024", "vendredi 5 janvier 2024"}, {"05/01/2024 14:30", "5 janvier 2024, 14:30"}, ','},
    {"es_ES", {"5/1/24", "5 de enero de 2024"}, {"5/1/2024 14:30", "vie 5 de enero de 2024 14:30"}, ','},
    {"sv_SE", {"2024-01-05", "fredag 5 januari 2024"}, {"2024-01-05 14:30", "5 januari 2024 14:30"}, ','},
    {"fi_FI", {"5.1.2024", "5. tammikuuta 2024"}, {"5.1.2024 14.30", "pe 5. tammikuuta 2024 14.30"}, ','},
    {"da_DK", {"05-01-2024", "5. januar 2024"}, {"05-01-2024 14:30:00", "05.01.2024, 14.30"}, ','},
    {"pl_PL", {"05.01.2024", "5 stycznia 2024"}, {"14:30, 5.01.2024", "5 stycznia 2024, 14:30"}, ','},
    {"zh_CN", {"2024\u5E7401\u670805\u65E5", "2024/01/05"}, {"2024\u5E741\u67085\u65E5 14:30", "2024/01/05 14:30"}},
};

struct OwnField {
  GUID uid;
  const char* name;
  BaseType type = BaseType::kString;
};

const std::vector<OwnField> kOwnFields[] = {
    {{kClientOfFirst, "Client"},
     {kPlace, "Place"},
     {kOtherPlace, "Place"},
     {kPrice, "Price", BaseType::kReal},
     {kBudget, "Budget", BaseType::kInteger}},
    {{kClientOfSecond, "Client"}, {kOtherPlace, "Place"}, {kPrice, "Price", BaseType::kReal}},
};

struct Entry {
  size_t catalog = 0;
  std::map<GUID, std::string> texts;
  std::optional<int32_t> budget;
  std::optional<double> price;
  std::string time;
  std::string status;
  std::string category;
};

class SearchForms : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(CMultiCatalogCollection::createLocalMultiCatalogCollection(collection_.out()));
    for (const TestCatalog& catalog : catalogs_) {
      ASSERT_TRUE(collection_->addCatalogCollection(StartedModel::collectionOf(catalog)));
    }
    members_ = membersOf(collection_.get());
    ASSERT_EQ(members_.size(), 2u);
    for (size_t i = 0; i < members_.size(); ++i) ASSERT_NO_FATAL_FAILURE(prepare(i));
    for (int32_t i = 0; i < 60; ++i) ASSERT_NO_FATAL_FAILURE(addRecord());
  }

  template <class T>
  T oneOf(std::initializer_list<T> choices) {
    return choices.begin()[random_() % choices.size()];
  }
  const std::string& oneOf(const std::vector<std::string>& choices) { return choices[random_() % choices.size()]; }

  void prepare(size_t index) {
    const auto layout = layoutOf(members_[index].catalog, LayoutKind::kRecords);
    for (const OwnField& field : kOwnFields[index]) {
      const int32_t kind =
          field.type == BaseType::kString ? index_bits::kWholeValue | index_bits::kSuffixes : index_bits::kWholeValue;
      ASSERT_OK(layout->createField(field.uid, field.name, {field.type, {}}));
      ASSERT_OK(layout->setFieldName(field.uid, kLanguageEnglish, field.name));
      ASSERT_OK(layout->setIndexKind(field.uid, kind));
      ASSERT_OK(layout->buildIndex(field.uid, kind, nullptr, false));
    }
    CInterfacePtr<IStringListTable> list;
    ASSERT_OK(layout->getStringListTable(kStatus, nullptr, list.out()));
    // The last one has the number of the first for its text.
    for (const char* entry : {"Ready", "ready"}) ASSERT_OK(list->appendString(0, entry, &statuses_[index][entry]));
    number_ = std::to_string(statuses_[index]["Ready"]);
    ASSERT_OK(list->appendString(0, number_, &statuses_[index][number_]));
  }

  void addRecord() {
    Entry entry{.catalog = random_() % members_.size()};
    const Member& member = members_[entry.catalog];
    CInterfacePtr<IAssetTag> record;
    ASSERT_OK(member.catalog->newAssetTag(record.out()));
    const auto values = record.as<IAssetInformation>();
    const auto setText = [&](const GUID& field, const std::string& text) {
      if (text.empty()) return;
      entry.texts[field] = text;
      ASSERT_OK(values->setString(field, text));
    };
    setText(kRecordName, oneOf({"one", "two", "one more"}));
    for (const OwnField& field : kOwnFields[entry.catalog]) {
      if (field.type == BaseType::kString) setText(field.uid, oneOf({"", "Ann", "Bob", "Ann Lee"}));
    }
    if (entry.catalog == 0 && random_() % 3 > 0) {
      entry.budget = random_() % 4;
      ASSERT_OK(values->setLong(kBudget, *entry.budget));
    }
    if (random_() % 4 > 0) {
      entry.price = oneOf({0.5, 2.125, 1234.25});
      ASSERT_OK(values->setDouble(kPrice, *entry.price));
    }
    if (random_() % 4 > 0) {
      entry.time = oneOf({"2024-01-04 23:59:59", "2024-01-05 00:00:00", "2024-01-05 14:30:00", "2024-01-06 00:00:00"});
      uint32_t time = 0;
      ASSERT_TRUE(oiuUniversalTimeStrToTime(entry.time, &time));
      ASSERT_OK(values->setDate(kAssetModified, time));
    }
    if (random_() % 4 > 0) {
      entry.status = oneOf<std::string>({"Ready", "ready", number_});
      ASSERT_OK(values->setStringListValue(kStatus, statuses_[entry.catalog][entry.status]));
    }
    // Only the first catalog has a Paris in Texas.
    entry.category = oneOf({"", "Paris", "France:Paris", entry.catalog == 0 ? "Texas:Paris" : "France:Lyon"});
    if (!entry.category.empty()) {
      int32_t category = 0;
      ASSERT_OK(member.categories->createCategoryPath(entry.category, &category, false));
      ASSERT_OK(record.as<IAssetTagCategories>()->addCategory(category));
    }
    tRecordRec id{.catalogID = member.catalogID};
    ASSERT_OK(record->saveRecord());
    ASSERT_OK(record->getRecordID(&id.recordID));
    entries_[{id.catalogID, id.recordID}] = entry;
  }

  struct Asked {
    Condition condition;
    Condition typed;  ///< With the value as it was written.
    std::function<bool(const Entry&)> matches;
    std::string text;
  };

  Asked ask(const SearchScope& scope, const GUID& field, QueryWord comparison, const std::string& typed,
            std::function<bool(const Entry&)> matches) {
    const Combination join = oneOf({Combination::kAnd, Combination::kOr});
    const Field* const found = scope.findField(field.toString());
    Condition condition{join, found, comparison};
    Condition asTyped = condition;
    if (condition.takesValue()) {
      condition.value = storedValue(scope, *found, typed).value();
      asTyped.value = typed;
    }
    return {condition, asTyped, std::move(matches),
            (join == Combination::kAnd ? " and " : " or ") + found->name.toUtf8() + ' ' +
                wordText(comparison).toUtf8() + ' ' + typed};
  }

  Asked askText(const SearchScope& scope) {
    const GUID field = oneOf({kRecordName, kClientOfFirst, kClientOfSecond, kPlace, kOtherPlace});
    const QueryWord comparison =
        oneOf({kWordIs, kWordIsNot, kWordContains, kWordDoesNotContain, kWordHasValue, kWordHasNoValue});
    const std::string typed = field == kRecordName ? oneOf({"one", "two"}) : oneOf({"Ann", "Bob"});
    return ask(scope, field, comparison, typed, [=](const Entry& entry) {
      const std::string text = textIn(entry, field);
      const bool contains = text.find(typed) != text.npos;
      return comparison == kWordIs           ? text == typed
             : comparison == kWordIsNot      ? text != typed
             : comparison == kWordHasValue   ? !text.empty()
             : comparison == kWordHasNoValue ? text.empty()
             : comparison == kWordContains   ? contains
                                             : !contains;
    });
  }

  /// Of the field itself, or in a catalog without it, of its namesake.
  static std::string textIn(const Entry& entry, const GUID& field) {
    const auto& own = kOwnFields[entry.catalog];
    const GUID namesake = field == kClientOfFirst || field == kClientOfSecond
                              ? (entry.catalog == 0 ? kClientOfFirst : kClientOfSecond)
                              : kOtherPlace;
    const bool isThere = field == kRecordName || std::ranges::count(own, field, &OwnField::uid) > 0;
    const auto found = entry.texts.find(isThere ? field : namesake);
    return found == entry.texts.end() ? std::string() : found->second;
  }

  template <class T>
  static bool compares(const T& value, QueryWord comparison, const T& low, const T& high) {
    return comparison == kWordIs                                  ? value >= low && value <= high
           : comparison == kWordIsNot                             ? value < low || value > high
           : comparison == kWordLess || comparison == kWordBefore ? value < low
           : comparison == kWordAtMost                            ? value <= high
           : comparison == kWordAtLeast                           ? value >= low
                                                                  : value > high;
  }

  Asked askAny(const SearchScope& scope) {
    switch (random_() % 7) {
      case 0: {
        const QueryWord comparison = oneOf({kWordLess, kWordAtMost, kWordIs, kWordIsNot, kWordAtLeast, kWordGreater});
        const int32_t number = random_() % 4;
        return ask(scope, kBudget, comparison, std::to_string(number), [=](const Entry& entry) {
          return entry.budget ? compares(*entry.budget, comparison, number, number) : comparison == kWordIsNot;
        });
      }
      case 1: {
        const QueryWord comparison = oneOf({kWordBefore, kWordAtMost, kWordIs, kWordIsNot, kWordAtLeast, kWordAfter});
        const bool hasTime = random_() % 4 == 0;
        const std::string typed = oneOf(hasTime ? country_.times : country_.days);
        const std::string low = hasTime ? "2024-01-05 14:30:00" : "2024-01-05 00:00:00";
        const std::string high = hasTime ? low : "2024-01-05 23:59:59";
        return ask(scope, kAssetModified, comparison, typed, [=](const Entry& entry) {
          return entry.time.empty() ? comparison == kWordIsNot : compares(entry.time, comparison, low, high);
        });
      }
      case 2: {
        const QueryWord comparison = oneOf({kWordIs, kWordIsNot});
        const std::string typed = oneOf<std::string>({"Ready", "ready", number_});
        return ask(scope, kStatus, comparison, typed,
                   [=](const Entry& entry) { return (entry.status == typed) == (comparison == kWordIs); });
      }
      case 3: {
        const QueryWord comparison = oneOf({kWordIs, kWordIsNot});
        const std::string typed = oneOf({"Paris", "France:Paris", "Texas:Paris"});
        return ask(scope, kCategories, comparison, typed, [=](const Entry& entry) {
          const bool isIn = typed == "Paris" ? entry.category.ends_with("Paris") : entry.category == typed;
          return isIn == (comparison == kWordIs);
        });
      }
      case 4: {
        const QueryWord comparison = oneOf({kWordLess, kWordAtMost, kWordIs, kWordIsNot, kWordAtLeast, kWordGreater});
        const auto& [typed, number] =
            oneOf<std::pair<std::string, double>>({{"0.5", 0.5}, {"2.125", 2.125}, {"1234.25", 1234.25}});
        std::string written = typed;
        std::ranges::replace(written, '.', country_.decimalPoint);
        return ask(scope, kPrice, comparison, written, [=, number = number](const Entry& entry) {
          return entry.price ? compares(*entry.price, comparison, number, number) : comparison == kWordIsNot;
        });
      }
      default:
        return askText(scope);
    }
  }

  using Found = std::set<std::pair<int32_t, int32_t>>;

  Found found(const Queries& queries) {
    std::vector<tRecordRec> records;
    EXPECT_TRUE(queries && collection_->findRecords(*queries, tQueryCombine::kReplace) &&
                collection_->getFoundRecords(&records))
        << pendingErrorCode();
    Found ids;
    for (const tRecordRec& record : records) ids.emplace(record.catalogID, record.recordID);
    return ids;
  }

  void searchAtRandom(int rounds) {
    const SearchScope scope(collection_.get(), LayoutKind::kRecords);
    const SavedQueries saved(model_.session, LayoutKind::kRecords);
    for (int round = 0; round < rounds; ++round) {
      std::vector<Condition> conditions;
      std::vector<Condition> typed;
      Found expected;
      std::string asked = country_.locale;
      for (int count = 1 + random_() % 4; count > 0; --count) {
        Asked next = askAny(scope);
        if (conditions.empty()) next.condition.join = next.typed.join = Combination::kOr;
        for (const auto& [id, entry] : entries_) {
          const bool matches = next.matches(entry);
          if (next.condition.join == Combination::kOr && matches) expected.insert(id);
          if (next.condition.join == Combination::kAnd && !matches) expected.erase(id);
        }
        asked += next.text;
        conditions.push_back(std::move(next.condition));
        typed.push_back(std::move(next.typed));
      }
      ASSERT_EQ(found(queriesFor(scope, conditions)), expected) << asked;
      ASSERT_EQ(found(queriesFor(scope, queryText(typed, QueryForm::kComplex))), expected) << asked << "\nas typed";
      for (const QueryForm form : {QueryForm::kStored, QueryForm::kComplex}) {
        const QueryText text{queryText(conditions, form), form == QueryForm::kComplex};
        ASSERT_TRUE(saved.save("search", text, false));
        const auto loaded = saved.load({"search"});
        ASSERT_EQ(loaded, text);
        ASSERT_EQ(found(queriesFor(scope, loaded->text)), expected) << asked << '\n' << text.text.toUtf8();
      }
    }
  }

  Country country_{.locale = "C",
                   .days = {"2024-01-05", "5 Jan 2024", "January 5, 2024", "2024 - 01 - 05"},
                   .times = {"2024-01-05 14:30:00", "5 Jan 2024 14:30"}};
  const StartedModel model_;
  const std::array<TestCatalog, 2> catalogs_;
  CRefPtr<CMultiCatalogCollection> collection_;
  std::vector<Member> members_;
  std::array<std::map<std::string, int32_t>, 2> statuses_;
  std::string number_;
  std::map<std::pair<int32_t, int32_t>, Entry> entries_;
  std::mt19937 random_{3};
};

TEST_F(SearchForms, AllFindWhatIsMeant) { searchAtRandom(250); }

class SearchFormsAbroad : public SearchForms {
 public:
  explicit SearchFormsAbroad(const Country& country) { country_ = country; }
  void TestBody() override {
    ASSERT_FALSE(platform::userLocale().monthNames.empty()) << country_.locale;
    ASSERT_NO_FATAL_FAILURE(SetUp());
    searchAtRandom(60);
    // Where people write a comma, it means a thousand and more.
    const SearchScope scope(collection_.get(), LayoutKind::kRecords);
    const ErrorSilencer silence;
    const bool isAmbiguous = country_.decimalPoint == ',';
    EXPECT_EQ(!storedValue(scope, {{}, "Price", BaseType::kReal}, "1.250"), isAmbiguous) << country_.locale;
    EXPECT_EQ(!storedValue(scope, {{}, "Size", BaseType::kInteger, ValueInterpretation::kDataSize}, "1.250 KB"),
              isAmbiguous)
        << country_.locale;
  }
};

// The user's locale is read once in a process.
const ProcessStep kSearchAbroad("searchAbroad", [](const StepArguments& arguments) {
  SearchFormsAbroad(*std::ranges::find(kCountries, arguments[0], &Country::locale)).TestBody();
});

TEST(SearchesAbroad, FindWhatIsMeant) {
  if (!std::filesystem::exists("/usr/share/i18n/locales/zh_CN")) GTEST_SKIP() << "needs the package locales";
  const TempFolder locales;
  setenv("LOCPATH", std::string(locales / "").c_str(), 1);
  for (const Country& country : kCountries) {
    const std::string name = country.locale + ".UTF-8";
    // The searches ask only for these two parts, and the others take long to make.
    const std::string source = locales.write(country.locale,
                                             "comment_char %\nescape_char /\n"
                                             "LC_CTYPE\ncopy \"POSIX\"\nEND LC_CTYPE\n"
                                             "LC_NUMERIC\ncopy \"" +
                                                 country.locale +
                                                 "\"\nEND LC_NUMERIC\n"
                                                 "LC_TIME\ncopy \"" +
                                                 country.locale + "\"\nEND LC_TIME\n");
    Program({"/usr/bin/localedef", "-c", "-i", source, "-f", "UTF-8", locales / name}).waitForEnd();
    setenv("LC_ALL", name.c_str(), 1);
    EXPECT_TRUE(kSearchAbroad.run({country.locale})) << name;
  }
  setenv("LC_ALL", "C.UTF-8", 1);
  unsetenv("LOCPATH");
}

TEST_F(SearchForms, WhatNoCatalogHasIsAnErrorAndARemovedEntryFindsNothing) {
  const SearchScope scope(collection_.get(), LayoutKind::kRecords);
  const ErrorSilencer silence;
  EXPECT_FALSE(queriesFor(scope, "Nonsense == 1 || 'Record Name' == one"));
  EXPECT_FALSE(queriesFor(scope, "Budget < 3 && 'Asset Modification Date' == soon"));
  EXPECT_FALSE(queriesFor(scope, "Categories == No:Such"));
  CXString unknownName;
  EXPECT_TRUE(queriesFor(scope, "Label != Green", &unknownName));
  EXPECT_EQ(unknownName, "Green") << "as the user must hear that this finds the green ones, too";
  EXPECT_TRUE(queriesFor(scope, "Budget == 1 || 'Record Name' == one"));

  int32_t category = 0;
  const CXString isNotKept = "\tCategories\tis not\tWork:Keep";
  const auto unknownIn = [&](const CXString& query) {
    CXString unknown;
    EXPECT_TRUE(queriesFor(scope, query, &unknown));
    return unknown.toUtf8();
  };
  ASSERT_OK(members_[0].categories->createCategoryPath("Work:Keep", &category, false));
  EXPECT_EQ(unknownIn(isNotKept), "");
  ASSERT_OK(members_[0].categories->renameCategory(category, "16:9"));
  EXPECT_EQ(unknownIn(isNotKept), "Work:Keep") << "which another catalog than the query's may never have had";
  EXPECT_EQ(unknownIn("\tCategories\tis not\t16:9"), "");

  for (size_t i = 0; i < members_.size(); ++i) {
    CInterfacePtr<IStringListTable> list;
    ASSERT_OK(layoutOf(members_[i].catalog, LayoutKind::kRecords)->getStringListTable(kStatus, nullptr, list.out()));
    ASSERT_OK(list->removeStringByID(statuses_[i][number_]));
    int32_t id = 0;
    ASSERT_OK(list->appendString(0, i == 0 ? "Sold" : "Lent", &id));
  }
  EXPECT_EQ(found(queriesFor(scope, "Status != Sold")).size(), 60u) << "also in the catalog that has no such entry";
  EXPECT_TRUE(found(queriesFor(scope, "\tStatus\tis\t" + number_)).empty());
  EXPECT_FALSE(found(queriesFor(scope, "Status == " + number_)).empty());
  EXPECT_EQ(unknownIn("Status != '99:On loan'"), "On loan") << "without the number, which only the program knows";

  CInterfacePtr<IAssetTag> rated;
  ASSERT_OK(members_[0].catalog->newAssetTag(rated.out()));
  ASSERT_OK(rated.as<IAssetInformation>()->setStringListValue(record_field_uid::kRating, 2));
  ASSERT_OK(rated->saveRecord());
  for (const char* query : {"Rating > 0", "Rating < 6"}) EXPECT_EQ(found(queriesFor(scope, query)).size(), 1u) << query;
}

}  // namespace
