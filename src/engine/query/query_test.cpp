#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <map>
#include <random>
#include <thread>

#include "base/thread/asker_scope.h"
#include "base/time/time_value.h"
#include "base/util/scope_guard.h"
#include "engine/catalog/common_database.h"
#include "engine/query/query_test_support.h"
#include "engine/query/search_limit.h"
#include "engine/storage/btree/btree.h"
#include "engine/tables/common_table.h"
#include "engine/values/stored_lists.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/database/table_notifications.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/notify/update_source.h"
#include "services/permissions/permissions.h"
#include "services/values/asset_xref_field.h"

using namespace query_testing;

namespace {

class Query : public ::testing::Test {
 protected:
  int32_t addTo(const IDs& categories) {
    const auto values = record(kSize, 1);
    WriteRecordIDListField(values, categories);
    return catalog_.store(values);
  }

  IDs linked(QueryOperator op, int32_t category, const CXString& name = {}, int32_t flags = 0) {
    const auto query = newQuery(table_name::kAssetRecords);
    query->addLinkCondition(kOr, nullptr, table_name::kCategories, table_name::kRecordCategoryRelations, op, category,
                            &name, flags);
    const IDs found = catalog_.find(query);
    const auto kept = newIDList(catalog_.find(newQuery(table_name::kAssetRecords)));
    EXPECT_OK(catalog_.browsing()->keepFound(query, kept));
    EXPECT_EQ(id_lists::read(kept), found) << "few records are looked up one by one";
    return found;
  }

  SearchedCatalog catalog_;
};

TEST_F(Query, InvalidOneGivesItsErrorAndLeavesTheList) {
  catalog_.add(kSize, 1);
  const auto truncated = newQuery(table_name::kAssetRecords);
  truncated->addFieldCondition(kOr, kSize, nullptr, kEqual, "Long"_fcc, "ab", 2);
  const std::pair<CInterfacePtr<IQuery>, int32_t> cases[] = {
      {where(kSize, kEqual, CXString("1")), 8035},
      {where(kRemark, kEqual, CXString("a")), 8033},
      {where(kTitle, kContains, CXString("a")), 8033},
      {where(kTitle, kLess, CXString("a")), 8010},
      {where(kFlag, kGreater, true), 8010},
      {where(kSize, kEqual), 8010},
      {where(kSize, static_cast<QueryOperator>(99), 1), 8010},
      {where(777, kEqual, 1), 8028},
      {with(where(kSize, kEqual, 2), kAnd, kSize, kBeginsWith, 1), 8010},
      {newQuery(table_name::kCategories), 8010},
      {truncated, 8010},
  };
  for (const auto& [query, error] : cases) {
    const auto list = newIDList(IDs{41, 42});
    EXPECT_FAILS(catalog_.browsing()->findRecords(query, list), error);
    EXPECT_EQ(id_lists::read(list), (IDs{41, 42}));
  }
}

TEST_F(Query, TypeAndEmptinessDecideWithoutConditions) {
  const int32_t id = catalog_.add(kSize, 1);
  const auto query = newQuery(u"assetrecords");
  EXPECT_THAT(catalog_.find(query), ElementsAre(id));
  query->setQueryType(QueryType::kNoRecords);
  EXPECT_THAT(catalog_.find(query), IsEmpty());
  EXPECT_THAT(catalog_.find(newComplexQuery().as<IQuery>()), IsEmpty());
}

TEST_F(Query, DateWithoutTimeCoversItsDay) {
  const int32_t midnight = 86400 * 10000;
  IDs ids;
  for (const int32_t second : {-1, 0, 86399, 86400}) ids.push_back(catalog_.add(kDate, midnight + second));
  const auto day = [&](QueryOperator op) {
    const auto query = newQuery(table_name::kAssetRecords);
    query->addFieldCondition(kOr, kDate, nullptr, op, "Long"_fcc, &midnight, sizeof midnight);
    return catalog_.find(query);
  };
  EXPECT_THAT(day(kLess), ElementsAre(ids[0]));
  EXPECT_THAT(day(kEqual), ElementsAre(ids[1], ids[2]));
  EXPECT_THAT(day(kGreater), ElementsAre(ids[3]));
}

TEST_F(Query, EachMomentBelongsToItsLocalDayOnly) {
  const ScopeGuard restore([] {
    unsetenv("TZ");
    tzset();
  });
  constexpr char kBerlin[] = "CET-1CEST,M3.5.0,M10.5.0/3";
  constexpr char kSantiago[] = "<-04>4<-03>,M9.1.6/24,M4.1.6/24";  // where some days begin at one o'clock
  for (const auto& [zone, month, changed] :
       {std::tuple(kBerlin, 3, 26), {kBerlin, 10, 29}, {kSantiago, 4, 2}, {kSantiago, 9, 3}}) {
    setenv("TZ", zone, 1);
    tzset();
    SearchedCatalog photos;
    std::map<int32_t, IDs> taken;
    const uint32_t end = uiuTimeFromDate(2023, month, changed + 2);
    for (uint32_t time = uiuTimeFromDate(2023, month, changed - 1); time < end; time += 1800) {
      std::tm local{};
      oiuTimeToTM(time, &local);
      taken[local.tm_mday].push_back(photos.add(kDate, static_cast<int32_t>(time)));
    }
    ASSERT_EQ(taken.size(), 3u);
    for (const auto& [day, ids] : taken) {
      const uint32_t midnight = uiuTimeFromDate(2023, month, day);
      const auto query = newQuery(table_name::kAssetRecords);
      query->addFieldCondition(kOr, kDate, nullptr, kEqual, "Long"_fcc, &midnight, sizeof midnight);
      EXPECT_EQ(photos.find(query), ids) << zone << ' ' << month << '/' << day;
    }
  }
}

TEST_F(Query, AKeywordIsFoundAmongOthers) {
  constexpr int32_t kKeywords = record_field_id::kKeywords;
  const int32_t alone = catalog_.add(kKeywords, CXString("Café"));
  const int32_t first = catalog_.add(kKeywords, CXString("cafe\nred wine"));
  const int32_t last = catalog_.add(kKeywords, CXString("red\r\ncafe"));
  const int32_t longer = catalog_.add(kKeywords, CXString("cafeteria\nred wine bar"));
  const auto withoutCafe = with(where(kKeywords, kHasValue), kAnd, kKeywords, kNotEqual, CXString("cafe"));
  EXPECT_THAT(catalog_.find(where(kKeywords, kEqual, CXString("cafe"))), ElementsAre(alone, first, last));
  EXPECT_THAT(catalog_.find(withoutCafe), ElementsAre(longer));
  EXPECT_THAT(catalog_.find(where(kKeywords, kEqual, CXString("red wine"))), ElementsAre(first));
  EXPECT_THAT(catalog_.find(where(kKeywords, kEqual, CXString("cafe\nred wine"))), ElementsAre(first));
}

TEST_F(Query, ApostrophesMakeAPhraseOnlyWithAWordIndex) {
  const int32_t city = catalog_.add(kCaption, CXString("In New York."), kNotes, CXString("new york"));
  const int32_t county = catalog_.add(kCaption, CXString("new yorkshire"), kNotes, CXString("'new york'"));
  EXPECT_THAT(catalog_.find(where(kCaption, kContains, CXString("'new york'"))), ElementsAre(city));
  EXPECT_THAT(catalog_.find(where(kNotes, kContains, CXString("'new york'"))), ElementsAre(county));
}

TEST_F(Query, SeveralWordsFindTheSameWithAnIndexOfWholeValues) {
  constexpr int32_t kName = kRemark + 1;
  SearchedCatalog files;
  files.addField(kName, BaseType::kString, index_bits::kWholeValue | index_bits::kSuffixes);
  const auto add = [&](const CXString& name) { files.add(kName, name, kNotes, name); };
  const auto expectSame = [&] {
    for (const CXString part : {u".jpg", u"cafe.", u"CAFÉ.", u"CAFÉ", u"_1.j", u"g.i", u"да."}) {
      EXPECT_EQ(files.find(where(kName, kContains, part)), files.find(where(kNotes, kContains, part))) << part.toUtf8();
    }
  };
  for (const CXString name : {u"IMG_1.JPG", u"jpg.img_1.png", u"Cafe.jpg", u"Да.jpg"}) add(name);
  // The keys end before, within and after the part.
  for (const size_t length : {43, 44, 46, 60}) {
    for (const char* end : {".jpg", ".jpeg jpg"}) add(std::string(length, 'x') + end);
  }
  expectSame();

  add(u"Café.jpg");
  files.reopen();
  expectSame();
  for (const CXString part : {u"cafe", u"Café.j"}) EXPECT_EQ(files.find(where(kName, kContains, part)).size(), 2u);
  const int32_t phrase = files.add(kCaption, CXString(u"À la Carte"));
  EXPECT_THAT(files.find(where(kCaption, kContains, CXString("a la carte"))), ElementsAre(phrase));
}

// Systems and programs differ in how they write the same text.
TEST_F(Query, TextsAreFoundHoweverTheyAreSpelled) {
  std::vector<std::pair<std::u16string, std::u16string>> cases = {
      {u"re\u0301union", u"R\u00E9union"},  // an accent behind its letter
      {u"vie\u0323\u0302t", u"vi\u1EC7t"},  // two
      {u"a\u030Angstro\u0308m", u"\u00C5ngstr\u00F6m"},
      {u"\u30AB\u3099\u30BF", u"\u30AC\u30BF"},                    // Kana
      {u"\u1112\u1161\u11AB\u1100\u1173\u11AF", u"\uD55C\uAE00"},  // Hangul
      {u"\u0219coal\u0103", u"\u0218COALA"},                       // a letter that the sort map does not know
      {u"stra\u00DFen", u"STRASSEN"},
      {u"\u0915\u093C\u0932\u092E", u"\u0958\u0932\u092E"},  // a letter that is only written in two
      {u"\u0926\u0941\u0938\u0930\u093C\u094D\u092F\u093E", u"\u0926\u0941\u0938\u0931\u094D\u092F\u093E"},  // Marathi
      {u"\u0BAA\u0BC7\u0BBE\u0BA9\u0BCD", u"\u0BAA\u0BCB\u0BA9\u0BCD"},  // a vowel of two parts
      {u"l\u2019homme", u"l'homme"},
      {u"jean\u2011luc", u"Jean-Luc"},
      {u"\u05E9\u05C1\u05B8\u05DC\u05D5\u05B9\u05DD", u"\u05E9\u05DC\u05D5\u05DD"},  // Hebrew with vowel points
      {u"\uFF76\uFF9E\uFF97\uFF7D", u"\u30AC\u30E9\u30B9"},                          // half width
      {u"\u2B50\uFE0Fstar", u"\u2B50star"},
      {u"\u200Fright", u"right"},  // a mark of direction in front
  };
  // Only the first of these is longer than a key.
  auto& [apart, together] = cases.emplace_back();
  for (int i = 0; i < 30; ++i) {
    apart += u"e\u0301";
    together += u'\u00E9';
  }
  std::vector<std::tuple<int32_t, CXString, CXString>> pairs;
  for (const auto& [one, other] : cases) {
    for (const CXString text : {one, other}) {
      pairs.emplace_back(catalog_.add(kTitle, text, kNotes, u"in " + text + u"!", kCaption, u"in " + text + u"!"), one,
                         other);
    }
  }
  catalog_.add(kTitle, CXString("reuse"), kNotes, CXString("reuse"), kCaption, CXString("reuse"));
  for (const bool haveWordsEntered : {false, true}) {
    if (haveWordsEntered) catalog_.reopen();
    for (size_t i = 0; i < pairs.size(); i += 2) {
      const IDs both{std::get<0>(pairs[i]), std::get<0>(pairs[i + 1])};
      const auto& [id, one, other] = pairs[i];
      for (const CXString& text : {one, other}) {
        EXPECT_EQ(catalog_.find(where(kTitle, kEqual, text)), both) << text.toUtf8();
        EXPECT_EQ(catalog_.find(where(kTitle, kBeginsWith, text)), both) << text.toUtf8();
        EXPECT_EQ(catalog_.find(where(kNotes, kContains, text)), both) << text.toUtf8();
        EXPECT_EQ(catalog_.find(where(kNotes, kContains, u"in " + text)), both) << text.toUtf8();
        EXPECT_EQ(catalog_.find(where(kCaption, kContains, text)), both) << text.toUtf8();
        EXPECT_EQ(catalog_.find(where(kCaption, kContains, u"'in " + text + u"'")), both) << text.toUtf8();
      }
    }
  }
  EXPECT_EQ(catalog_.find(where(kNotes, kContains, CXString("eunio"))).size(), 2u);

  // Here the usual spelling has other words.
  for (const CXString text : {u"\u043C\u02BC\u044F\u0442\u0430", u"\u2764\uFE0F love"}) {
    const int32_t id = catalog_.add(kCaption, text);
    EXPECT_THAT(catalog_.find(where(kCaption, kContains, text)), ElementsAre(id)) << text.toUtf8();
  }
}

// Such texts must not keep a search busy: there are 1,024 spellings.
TEST_F(Query, TextsWithVeryManySpellingsAreToldFromOthers) {
  constexpr int kPlaces = 10;
  IDs same;
  for (int number = 0; number < 1 << kPlaces; ++number) {
    std::u16string text;
    for (int place = 0; place < kPlaces; ++place) text += number >> place & 1 ? u"ss" : u"\u00DF";
    for (const std::u16string& end : {std::u16string(), std::u16string(u"e")}) {
      const CXString value(text + end);
      const int32_t id = catalog_.add(kTitle, value, kNotes, value, kCaption, value);
      if (end.empty()) same.push_back(id);
    }
  }
  const CXString sought(std::u16string(2 * kPlaces, u's'));
  for (const bool haveWordsEntered : {false, true}) {
    if (haveWordsEntered) catalog_.reopen();
    EXPECT_EQ(catalog_.find(where(kTitle, kEqual, sought)), same);
    EXPECT_EQ(catalog_.find(where(kCaption, kContains, sought)), same);
    EXPECT_EQ(catalog_.find(where(kTitle, kBeginsWith, sought)).size(), 2 * same.size());
    EXPECT_EQ(catalog_.find(where(kNotes, kContains, sought)).size(), 2 * same.size());
    EXPECT_THAT(catalog_.find(where(kNotes, kContains, sought + u"s")), IsEmpty());
  }
}

/// Older versions cut the words of texts without blanks, and lost what lay across a cut.
class OlderCatalog : public Query {
 protected:
  static constexpr size_t kCut = 256;

  std::u16string randomText(size_t length, int characters) {
    std::u16string text(length, u' ');
    std::ranges::generate(text, [&] {
      const auto number = static_cast<char16_t>(random_() % characters);
      return static_cast<char16_t>((number % 2 ? u'a' + number % 26 : u'中' + number));
    });
    return text;
  }

  CInterfacePtr<IStringIndex> index() {
    CInterfacePtr<IStringIndex> found;
    bool exists = false;
    auto& table = dynamic_cast<CCommonTable&>(*catalog_.table());
    EXPECT_TRUE(table.checkReady() &&
                table.indexFiles().getStringIndex(kNotes, index_bits::kSuffixes, found.out(), &exists));
    return found;
  }

  void makeOld(const std::map<int32_t, std::u16string>& texts) {
    const auto old = index();
    for (const auto& [id, text] : texts) {
      EXPECT_OK(old->removeWordSuffixes(text, id));
      for (size_t at = 0; at < text.size(); at += kCut) EXPECT_OK(old->addWordSuffixes(text.substr(at, kCut), id));
    }
    EXPECT_OK(old->checkUsable());  // they enter
    int32_t file = 0;
    EXPECT_OK(catalog_.as<IMasterTable>()->getIndexValue(table_name::kAssetRecords, kNotes, index_bits::kSuffixes,
                                                         &file, nullptr));
    storage::Container& container = static_cast<CCommonDatabase&>(*catalog_.get()).container()->container();
    const storage::Container::Change change(container);
    storage::BTree::open(storage::LogicalFile(container, file)).setNotes({~uint64_t{0}, 0, 0});
    container.commit();
  }

 private:
  std::mt19937 random_{3};
};

TEST_F(OlderCatalog, AllPartsOfLongWordsAreFound) {
  constexpr size_t kPart = 9;
  const std::u16string text = randomText(700, 52);
  const int32_t id = catalog_.add(kNotes, CXString(text));
  const auto missing = [&] {
    int parts = 0;
    for (size_t at = 0; at + kPart <= text.size(); ++at) {
      parts += catalog_.find(where(kNotes, kContains, CXString(text.substr(at, kPart)))) != IDs{id};
    }
    return parts;
  };
  EXPECT_EQ(missing(), 0);
  EXPECT_THAT(catalog_.find(where(kNotes, kContains, CXString(text.substr(100, 500)))), ElementsAre(id));

  makeOld({{id, text}});
  EXPECT_EQ(missing(), 2 * (kPart - 1));
  catalog_.reopen();
  EXPECT_EQ(missing(), 0);

  ASSERT_OK(catalog_.table()->deleteRecord(id));
  int32_t left = -1;
  ASSERT_OK(index()->count(&left));
  EXPECT_EQ(left, 0);
}

// Changes that the disk has no room for would keep all later ones from being saved.
TEST_F(OlderCatalog, CanBeEditedOnANearlyFullDisk) {
  std::map<int32_t, std::u16string> texts;
  for (int i = 0; i < 500; ++i) {
    const std::u16string text = randomText(kCut + 50, 5000);
    texts[catalog_.add(kNotes, CXString(text))] = text;
  }
  makeOld(texts);

  rlimit usual{};
  ASSERT_EQ(getrlimit(RLIMIT_FSIZE, &usual), 0);
  const rlimit nearlyFull{std::filesystem::file_size(catalog_.path()) + (6 << 20), usual.rlim_max};
  std::signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &nearlyFull);
  catalog_.reopen();
  const int32_t added = catalog_.add(kNotes, CXString("entered"));
  catalog_.reopen();
  setrlimit(RLIMIT_FSIZE, &usual);
  EXPECT_THAT(catalog_.find(where(kNotes, kContains, CXString("entered"))), ElementsAre(added));

  catalog_.reopen();
  const auto& [id, text] = *texts.begin();
  EXPECT_THAT(catalog_.find(where(kNotes, kContains, CXString(text.substr(kCut - 5, 10)))), ElementsAre(id));
}

TEST_F(Query, ListsAndReferencesContainEachOfTheirValues) {
  constexpr int32_t kColours = 20, kParts = 21;
  catalog_.addField(kColours, BaseType::kStringList, index_bits::kSuffixes);
  catalog_.addField(kParts, BaseType::kData, index_bits::kSuffixes, "AF4B2E71-5F6A-11D2-8F20-0000C0E166DC"_guid);
  const auto addWith = [&](const IDs& colours, const GUID& relation) {
    CAssetXRefField parts;
    parts.appendAssetXRefThisCatalog(u"part", 1, relation);
    const auto values = record(kParts, parts.getData());
    EXPECT_OK(values.as<IRecord3>()->putLongArray(kColours, colours.data(), static_cast<int32_t>(colours.size())));
    return catalog_.store(values);
  };
  const int32_t both = addWith({1, 2}, kContainmentRelation);
  const int32_t second = addWith({2}, kDefaultXRefRelation);
  const int32_t bare = catalog_.add(kSize, 1);

  EXPECT_THAT(catalog_.find(where(kColours, kContains, 2)), ElementsAre(both, second));
  EXPECT_THAT(catalog_.find(where(kColours, kDoesNotContain, 1)), ElementsAre(second));
  EXPECT_THAT(catalog_.find(where(kParts, kContains, kContainmentRelation)), ElementsAre(both));
  EXPECT_THAT(catalog_.find(where(kParts, kHasNoValue)), ElementsAre(bare));
}

TEST_F(Query, CategoriesAreFoundByIDNameKinshipAndSubQuery) {
  const int32_t animals = catalog_.addCategory(u"Animals");
  const int32_t cats = catalog_.addCategory(u"Cats", animals);
  int32_t pets = 0;
  ASSERT_OK(catalog_.as<IDBCategories>()->createRelatedCategory(0, cats, u"Pets", &pets));
  const int32_t animal = addTo({animals});
  const int32_t cat = addTo({cats});
  const int32_t stone = addTo({});

  EXPECT_THAT(linked(kEqual, animals), ElementsAre(animal));
  EXPECT_THAT(linked(kEqual, animals, {}, IDBCategories3::kWithDescendants), ElementsAre(animal, cat));
  EXPECT_THAT(linked(kEqual, cats, {}, IDBCategories3::kWithAncestors), ElementsAre(animal, cat));
  EXPECT_THAT(linked(kEqual, pets), ElementsAre(cat));
  EXPECT_THAT(linked(kBeginsWith, -1, u"ca"), ElementsAre(cat));
  EXPECT_THAT(linked(kNotEqual, cats), ElementsAre(animal));
  EXPECT_THAT(linked(kHasNoValue, -1), ElementsAre(stone));
  const int32_t minerals = catalog_.addCategory(u"Minerals");
  const int32_t mineral = addTo({minerals});
  ASSERT_OK(catalog_.as<IDBCategories>()->deleteCategory(minerals));
  EXPECT_THAT(linked(kHasNoValue, -1), ElementsAre(stone, mineral));
  EXPECT_THAT(linked(kEqual, minerals, {}, IDBCategories3::kWithDescendants), IsEmpty());
  EXPECT_THAT(linked(kNotEqual, minerals, {}, IDBCategories3::kWithDescendants), ElementsAre(animal, cat));

  const auto named =
      with(newQuery(table_name::kCategories), kOr, category_field_id::kName, kEqual, CXString("Animals"));
  const auto query = newQuery(table_name::kAssetRecords);
  query.as<IQuery3>()->addLinkSubQueryCondition(kOr, nullptr, table_name::kCategories,
                                                table_name::kRecordCategoryRelations, kEqual, named, 0);
  EXPECT_THAT(catalog_.find(query), ElementsAre(animal));
}

TEST_F(Query, CategoriesMayBeDeletedWhileTheirKinIsSought) {
  const int32_t animals = catalog_.addCategory(u"animals");
  IDs others;
  for (int i = 0; i < 100; ++i) others.push_back(catalog_.addCategory(CXString::formatted(u"another %d", i)));
  const int32_t animal = addTo({animals});
  std::jthread writer;
  const AskerScope::IsWaiting slowly = [&] {
    if (!writer.joinable()) {
      writer = std::jthread([&] {
        for (; !others.empty(); others.pop_back())
          EXPECT_OK(catalog_.as<IDBCategories>()->deleteCategory(others.back()));
      });
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return true;
  };
  const AskerScope asker(&slowly);
  EXPECT_THAT(linked(kBeginsWith, -1, u"an", IDBCategories3::kWithDescendants), ElementsAre(animal));
}

TEST_F(Query, BoxLiesAroundValuesOrAReferenceRecord) {
  const int32_t centre = catalog_.add(kSize, 10, kDate, 100, kTitle, CXString("centre"));
  const int32_t corner = catalog_.add(kSize, 12, kDate, 95);
  catalog_.add(kSize, 13, kDate, 100);
  catalog_.add(kSize, 10, kDate, 106);

  const auto given = newQuery(table_name::kAssetRecords);
  given->addPairedCondition(kOr, kSize, kDate, nullptr, kSimilar, 10, 100, 5, 10, 0);
  EXPECT_THAT(catalog_.find(given), ElementsAre(centre, corner));
  const auto around = [&](int32_t id, const CXString& name) {
    const auto query = newQuery(table_name::kAssetRecords);
    query->addPairedReferenceCondition(kOr, kSize, kDate, nullptr, kSimilar, id, &name, kTitle, 5, 10, 0);
    return catalog_.find(query);
  };
  EXPECT_THAT(around(centre, {}), ElementsAre(centre, corner));
  EXPECT_THAT(around(0, u"Centre"), ElementsAre(centre, corner));
  EXPECT_THAT(around(centre, u"nobody"), IsEmpty());
}

TEST_F(Query, ViewersWhoseKeysAreCutAlikeStayApart) {
  const auto viewer = [](const char* id) { return CXString(u"U:{") + id + u"}:" + std::u16string(60, u'n'); };
  const auto addFor = [&](const CXString& user) {
    const auto values = record(kSize, 1);
    const auto list = packs::record(permission_key::kNames, packs::record(0, CXString("P:$ViewRecords"), 1, user),
                                    permission_key::kGrants, packs::record(0, IDs{1}));
    writeStoredList(values, pseudo_field::kPermissions, list);
    return catalog_.store(values);
  };
  const int32_t first = addFor(viewer("1"));
  addFor(viewer("2"));
  const int32_t third = addFor(u"R:{3}:staff");
  const int32_t open = catalog_.add(kSize, 1);
  EXPECT_THAT(catalog_.find(where(pseudo_field::kPermissions, kContains, viewer("1"))), ElementsAre(first));
  EXPECT_THAT(catalog_.find(where(pseudo_field::kPermissions, kEqual, CXString("R:{3}:staff"))), ElementsAre(third));
  EXPECT_THAT(catalog_.find(where(pseudo_field::kPermissions, kHasNoValue)), ElementsAre(open));
}

TEST_F(Query, EndsWhenNobodyWaitsForItAndWhenItsTimeIsUp) {
  catalog_.add(kSize, 1);
  bool waits = true;
  const AskerScope::IsWaiting isWaiting = [&] { return waits; };
  const AskerScope asker(&isWaiting);
  const auto query = where(kSize, kEqual, 1);
  EXPECT_EQ(catalog_.find(query).size(), 1u);

  const auto list = newIDList(IDs{41});
  {
    const query::SearchLimit outerSearch(std::chrono::seconds(0));
    EXPECT_FAILS(catalog_.browsing()->findRecords(query, list), 8071);
  }
  waits = false;
  EXPECT_FAILS(catalog_.browsing()->findRecords(query, list), 8068);
  EXPECT_EQ(id_lists::read(list), IDs{41});
}

/// Searches whenever it hears of a new record, as collections and caches do.
class Searcher final : public ComObject<INotifyTableRecords> {
 public:
  explicit Searcher(const SearchedCatalog& catalog) : catalog_(catalog) {}

  HRESULT recordAdded(int32_t id) override {
    EXPECT_THAT(catalog_.find(where(kSize, kEqual, 1)), ElementsAre(id));
    ++searches;
    return S_OK;
  }
  HRESULT recordUpdated(int32_t) override { return S_OK; }
  HRESULT recordDeleted(int32_t) override { return S_OK; }

  int searches = 0;

 private:
  const SearchedCatalog& catalog_;
};

TEST_F(Query, OfAListenerIsCarriedOutAlsoWhenTheClientThatMadeTheChangeHasGone) {
  const auto searcher = makeObject<Searcher>(catalog_);
  const auto source = catalog_.table().as<IUpdateSource>();
  ASSERT_OK(source->addListener(INotifyTableRecords::kIID, searcher->unknown()));
  const AskerScope::IsWaiting isWaiting = [] { return false; };
  const AskerScope asker(&isWaiting);
  catalog_.add(kSize, 1);
  EXPECT_EQ(searcher->searches, 1);
  EXPECT_OK(source->removeListener(searcher->unknown()));
}

TEST(OldFormatQuery, FindsCategoriesInTheRelationTable) {
  const TempFolder folder;
  const auto catalog = makeObject<CCommonDatabase>();
  catalog->setFormatForCreation({.version = kOldFormatVersion});
  ASSERT_OK(catalog->createWithLayout(nullptr, newFileRef(folder / "Old.kcf")));
  CInterfacePtr<ITable> table;
  ASSERT_OK(catalog->getTable(table_name::kAssetRecords, table.out()));
  int32_t cats = 0, cat = 0, stone = 0;
  ASSERT_OK(catalog->createCategory(0, u"Cats", &cats));
  const auto values = record(record_field_id::kRecordName, CXString("any"));
  ASSERT_OK(table->addRecord(values, &stone));
  WriteRecordIDListField(values, IDs{cats});
  ASSERT_OK(table->addRecord(values, &cat));

  for (const auto& [op, id] : {std::pair{kEqual, cat}, {kNotEqual, stone}, {kHasValue, cat}, {kHasNoValue, stone}}) {
    const auto query = newQuery(table_name::kAssetRecords);
    query->addLinkCondition(kOr, nullptr, table_name::kCategories, table_name::kRecordCategoryRelations, op, cats,
                            nullptr, 0);
    const auto list = newIDList();
    ASSERT_OK(table.as<ITableBrowsing>()->findRecords(query, list));
    EXPECT_EQ(id_lists::read(list), IDs{id});
  }
}

}  // namespace
