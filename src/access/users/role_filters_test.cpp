/*
 * Checks that the filters stored in roles keep their meaning while the categories, labels, fields
 * and ratings that they name are renamed, moved, removed or made again. The tests build a small
 * catalog, grant a role, store a query for it with setFilter(), change the catalog, and mostly
 * compare what the user "ann" then sees through shown(). For categories the order is change first,
 * report after: rename() and move() alter the catalog and then pass the old and the new path to
 * follow(). For labels and ratings it is the reverse: keepFilterNames() is called while the old
 * names still stand.
 */
#include "access/users/live_queries.h"
#include "access/users/role_properties.h"
#include "access/users/user_error.h"
#include "access/users/users_test_support.h"
#include "base/language/language.h"
#include "base/values/id_list_access.h"
#include "interfaces/database/field_properties.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/database/table_browsing.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/users/permission_names.h"
#include "operations/query/category_rename.h"
#include "operations/query/query_strings.h"

using namespace testing;

namespace {

/// A user whose only role shows some records of a catalog.
class RoleFilters : public testing::Test, public UsersCatalog {
 protected:
  // The record is made first and put in its category by a second update, because addRecord() takes
  // nothing but the name.
  int32_t addRecordIn(const CXString& name, int32_t category) const {
    const int32_t id = photos.addRecord(name);
    const auto change = newRecord();
    EXPECT_TRUE(CAuthenticator::writeRecordCategories(change, {category}));
    EXPECT_OK(photos.table()->updateRecord(id, change));
    return id;
  }

  // Stores the query on the role's node for the catalog. Opening and viewing are granted as well,
  // so that the filter alone decides what is seen; without the right to view, getViewRestriction()
  // would narrow the records to those that name the role or the user. A second call takes the
  // place of the first filter, since storeQuery() clears the texts that are empty in the new one.
  void setFilter(const CCatalogLiveQuery& query, const char16_t* role = u"Press") const {
    CXString name;
    EXPECT_OK(photos->getCatalogName(&name));
    grant({role, u"$Catalogs", name.data(), u"$Permissions", permission::kOpenCatalog});
    grant({role, u"$Catalogs", name.data(), u"$Permissions", permission::kViewRecords});
    const int32_t node = grant({role, u"$Catalogs", name.data()});
    EXPECT_TRUE(RoleFields::load(users)->storeQuery(node, query));
  }

  // Connects as the user and runs the filter that the authenticator builds from all of the user's
  // roles. These tests always expect a filter, so a null one is reported as a failure and gives an
  // empty list instead of being passed on to the search.
  std::vector<int32_t> shown() const {
    CInterfacePtr<IQuery> filter;
    const auto found = newIDList();
    EXPECT_TRUE(authenticator->getCatalogFilterQuery(connect(u"ann"), photos.get(), LayoutKind::kRecords, filter.out()))
        << pendingErrorCode();
    EXPECT_TRUE(filter);
    if (!filter) return {};
    EXPECT_OK(photos.table().as<ITableBrowsing>()->findRecords(filter, found));
    return id_lists::read(found).value_or(std::vector<int32_t>());
  }

  // Gives only the verdict. The first test asks checkCategoryDeletion() directly, because it also
  // compares the error code that a refusal leaves.
  bool mayDelete(int32_t category) const {
    const ErrorSilencer theAnswerSaysIt;
    return authenticator->checkCategoryDeletion(photos.get(), category);
  }

  using Path = std::vector<CXString>;

  // Paths run from the top level down to the category itself, so the last element of the new path
  // is the new name. The catalog already has that name when the authenticator hears of it.
  void rename(int32_t category, const Path& oldPath, const Path& newPath) const {
    EXPECT_OK(photos.as<IDBCategories>()->renameCategory(category, newPath.back()));
    follow({category, oldPath, newPath});
  }
  // The name at the end of both paths stays the same here; only the parents before it differ.
  void move(int32_t category, int32_t parent, const Path& oldPath, const Path& newPath) const {
    EXPECT_OK(photos.as<IDBCategories>()->moveCategory(category, parent));
    follow({category, oldPath, newPath});
  }
  // Also called by itself, with an empty new path, to report a category that has been deleted.
  void follow(const CategoryRename& rename) const {
    EXPECT_TRUE(authenticator->followCategory(photos.get(), rename)) << pendingErrorCode();
  }

  const TestCatalog photos;
};

// Places holds Secret and Open, with one record in each. Every filter must show the same single
// record through the whole series of renames and moves, which ends with the tree as it began so
// that the next filter meets the same names.
TEST_F(RoleFilters, GoOnToMeanACategoryThatIsRenamedOrMoved) {
  using namespace live_filtering_flag;
  const int32_t places = photos.addCategory(u"Places");
  const int32_t secret = photos.addCategory(u"Secret", places);
  const int32_t open = photos.addCategory(u"Open", places);
  const int32_t hidden = addRecordIn(u"hidden", secret);
  const int32_t seen = addRecordIn(u"seen", open);
  grant({u"Press"});
  addUser(u"ann", u"pw", {u"Press"});

  struct Case {
    CCatalogLiveQuery query;
    int32_t shown;
    bool keepsCategory = false;  ///< Without it, the hidden record would be shown.
  };
  const auto byRecord = [](const char16_t* text, int32_t parserFlags = 0) {
    return CCatalogLiveQuery{.flags = kHasRecordQuery, .recordQuery = text, .recordQueryFlags = parserFlags};
  };
  const auto byCategory = [](const char16_t* text) {
    return CCatalogLiveQuery{.flags = kHasRecordQuery | kRecordsByCategory, .categoryQuery = text};
  };
  // The filters name the category alone, in another case, by its path, in symbols and in words,
  // and through a query for categories. With kCategoriesBelow, "Categories == Places" finds the
  // record in Open because Open lies below Places, and "!= Secret" then takes out the other one.
  // The third value is set where deleting Secret must be refused: for "ID > 0 && Categories !=
  // Secret" it is, for "ID == 0 || Categories != Secret" it is not.
  for (const auto& [query, id, keepsCategory] : {
           Case{byRecord(u"ID > 0 && Categories != Secret"), seen, true},
           Case{byRecord(u"Categories == secret || \"Record Name\" == none"), hidden},
           Case{byRecord(u"ID > 0 && Categories != :b:Secret && ID > 0"), seen, true},
           Case{byRecord(u"ID == 0 || Categories != Secret"), seen},
           Case{byRecord(u"Categories == Places:Secret"), hidden},
           Case{byRecord(u"ID > 0 && Categories != Places:Secret"), seen, true},
           Case{byRecord(u"Categories == Places && Categories != Secret", parse_flag::kCategoriesBelow), seen},
           Case{byRecord(u"ID\tis greater than\t0\r\nand\tCategories\tis not\tSecret"), seen, true},
           Case{byCategory(u"ID > 0 && \"Category Name\" != Secret && \"Category Name\" != Places"), seen},
       }) {
    // Each case sets only one of the two texts, so joining them gives the one in use.
    SCOPED_TRACE((query.recordQuery + query.categoryQuery).toUtf8());
    setFilter(query);
    EXPECT_THAT(shown(), ElementsAre(id));
    // Asked directly and not through mayDelete(), since the error code is compared next. The error
    // is then cleared, so that it cannot be taken for one of a later step.
    const bool mayBeDeleted = authenticator->checkCategoryDeletion(photos.get(), secret);
    EXPECT_EQ(mayBeDeleted, !keepsCategory);
    EXPECT_EQ(pendingErrorCode(), mayBeDeleted ? 0 : static_cast<int32_t>(UserError::kCategoryHidesRecords));
    uerIgnoreError();
    // The names form a ring that ends at Secret again. The middle one holds a colon, which
    // separates the levels of a path in a query, and quotes, which enclose a text there, so a
    // rewritten filter has to keep them apart from its own syntax.
    for (const auto& [from, to] : {std::pair(u"Secret", u"Not: \"yet\""), std::pair(u"Not: \"yet\"", u"Later"),
                                   std::pair(u"Later", u"Secret")}) {
      rename(secret, {u"Places", from}, {u"Places", to});
      EXPECT_THAT(shown(), ElementsAre(id)) << CXString(to).toUtf8();
    }
    // Secret keeps its name here and only its path changes, which matters to filters that say
    // "Places:Secret" or name Places itself.
    rename(places, {u"Places"}, {u"Sites"});
    EXPECT_THAT(shown(), ElementsAre(id));
    rename(places, {u"Sites"}, {u"Places"});
    // The path shrinks from two levels to one, then grows to three below Open, and returns to two.
    // A filter that names the category by its path has to gain and lose levels accordingly.
    move(secret, kTopLevelCategory, {u"Places", u"Secret"}, {u"Secret"});
    EXPECT_THAT(shown(), ElementsAre(id));
    move(secret, open, {u"Secret"}, {u"Places", u"Open", u"Secret"});
    EXPECT_THAT(shown(), ElementsAre(id));
    move(secret, places, {u"Places", u"Open", u"Secret"}, {u"Places", u"Secret"});
  }
}

// The filter is stored before any category Draft exists. It must follow the rename to Secret,
// outlast the deletion of that category, and then apply to a new category of that name, which has
// another ID.
TEST_F(RoleFilters, MeanACategoryThatIsMadeAgainAfterARename) {
  const int32_t seen = addRecordIn(u"seen", photos.addCategory(u"Open"));
  grant({u"Press"});
  addUser(u"ann", u"pw", {u"Press"});
  for (const auto& [filter, hides] :
       {std::pair(u"ID > 0 && Categories != :b:Draft", true), std::pair(u"Categories == Draft", false)}) {
    SCOPED_TRACE(CXString(filter).toUtf8());
    setFilter({.flags = live_filtering_flag::kHasRecordQuery, .recordQuery = filter});
    const int32_t draft = photos.addCategory(u"Draft");
    rename(draft, {u"Draft"}, {u"Secret"});
    // No record is in the category yet. The same question is asked again below for its successor,
    // once a record is in it, and then the filter that hides must refuse.
    EXPECT_TRUE(mayDelete(draft));
    ASSERT_OK(photos.as<IDBCategories>()->deleteCategory(draft));
    // The empty new path says that the category has gone. The filter has to keep the name Secret
    // all the same, or the category made next would mean nothing to it.
    follow({draft, {u"Secret"}, {}});
    const int32_t again = photos.addCategory(u"Secret");
    const int32_t record = addRecordIn(u"in it", again);
    // The filter with "!=" hides the new record and leaves the one in Open; the filter with "=="
    // shows just the new record.
    EXPECT_THAT(shown(), ElementsAre(hides ? seen : record));
    EXPECT_EQ(mayDelete(again), !hides);
    uerIgnoreError();
    rename(again, {u"Secret"}, {u"Later"});
    EXPECT_THAT(shown(), ElementsAre(hides ? seen : record));
    // Removes what this round has made, so that the second filter also starts without a Draft, a
    // Secret or a record in them.
    ASSERT_OK(photos.table()->deleteRecord(record));
    ASSERT_OK(photos.as<IDBCategories>()->deleteCategory(again));
  }
}

// A label is renamed, the field itself is renamed, a second label takes over the old text, and
// finally both labels are removed. The filter must go on treating the records of both labels as
// labelled, whether it hides them or shows only them.
TEST_F(RoleFilters, GoOnToMeanLabelsAndFieldsThatAreRenamedOrRemoved) {
  grant({u"Press"});
  addUser(u"ann", u"pw", {u"Press"});
  const auto fields = photos.table().as<IFieldProperties>();
  CInterfacePtr<IStringListTable> labels;
  ASSERT_OK(photos->getStringListTable(table_name::kLabel, labels.out()));
  // Hands the ID back through a pointer because the ASSERT macros can only be used in a function
  // that returns void. Each call appends a new entry with the text "Not yet", so the second call
  // gives another label of the same name.
  const auto addLabelled = [&](int32_t* label) {
    ASSERT_OK(labels->appendString(kLanguageNone, u"Not yet", label));
    const auto change = newRecord();
    ASSERT_OK(record_values::putNumbers(change, record_field_id::kLabel, label, 1));
    ASSERT_OK(photos.table()->updateRecord(photos.addRecord(u"labelled"), change));
  };
  for (const auto& [filter, showsLabelled] :
       {std::pair(u"ID > 0 && Label != \"Not yet\"", false), std::pair(u"ID == 0 || Label == \"Not yet\"", true),
        std::pair(u"ID > 0 && ((Label != \"Not yet\"))", false),
        std::pair(u"ID\tis greater than\t0\r\nand\tLabel\tis not\tNot yet", false)}) {
    SCOPED_TRACE(CXString(filter).toUtf8());
    // The round before ended with the field named State, while the filters are written with Label.
    ASSERT_OK(fields->setExternalName(record_field_id::kLabel, u"Label", kLanguageEnglish));
    int32_t label = 0;
    int32_t successor = 0;
    const int32_t other = photos.addRecord(u"other");
    addLabelled(&label);
    // Relies on records getting consecutive IDs in the order in which they are added. If the
    // unlabelled record is 7 and two are labelled, a filter that shows labelled records must give
    // 8 and 9, and one that hides them must give just 7.
    const auto check = [&, showsLabelled](int32_t labelled) {
      std::vector<int32_t> expected{other};
      if (showsLabelled) expected.clear();
      for (int32_t id = other + 1; showsLabelled && id <= other + labelled; ++id) expected.push_back(id);
      EXPECT_EQ(shown(), expected);
    };
    setFilter({.flags = live_filtering_flag::kHasRecordQuery, .recordQuery = filter});
    check(1);
    // Called while the label still has the text that the filter uses. Neither the new text of the
    // label nor the new name of the field is reported afterwards, so this one call has to prepare
    // the filter for both.
    EXPECT_TRUE(authenticator->keepFilterNames(photos.get()));
    ASSERT_OK(labels->setString(label, kLanguageNone, u"Embargo"));
    check(1);
    ASSERT_OK(fields->setExternalName(record_field_id::kLabel, u"State", kLanguageEnglish));
    check(1);
    // The first label is now called Embargo, so "Not yet" is free for a new one. The filter must
    // mean the two together: the old label under its new name and the new label under the old
    // name.
    addLabelled(&successor);
    check(2);
    EXPECT_TRUE(authenticator->keepFilterNames(photos.get()));
    // Needs the second call of keepFilterNames() above, made while both labels could still be
    // found. The records are expected to count as labelled even when the entries are gone.
    for (const int32_t id : {label, successor}) ASSERT_OK(labels->removeStringByID(id));
    check(2);
    for (const int32_t id : {other, other + 1, other + 2}) ASSERT_OK(photos.table()->deleteRecord(id));
  }
}

// Tests filters that compare by order. The records are rated 1, 2 and 3, and "So so" is the name
// of 2, so "greater than" must give the record rated 3, at index 2, and "less than" the one rated
// 1, at index 0.
TEST_F(RoleFilters, GoOnToCompareWithARatingThatIsRenamed) {
  grant({u"Press"});
  addUser(u"ann", u"pw", {u"Press"});
  CInterfacePtr<IStringListTable> ratings;
  ASSERT_OK(photos->getStringListTable(table_name::kRating, ratings.out()));
  std::vector<int32_t> rated;
  for (const int32_t rating : {1, 2, 3}) {
    const auto change = newRecord();
    ASSERT_OK(record_values::putNumbers(change, record_field_id::kRating, &rating, 1));
    rated.push_back(photos.addRecord(u"rated"));
    ASSERT_OK(photos.table()->updateRecord(rated.back(), change));
  }
  for (const auto& [filter, seen] : {std::pair(u"Rating > \"So so\"", 2), std::pair(u"Rating < \"So so\"", 0)}) {
    SCOPED_TRACE(CXString(filter).toUtf8());
    // Puts back the name that the filter uses, since the loop below leaves this rating called
    // Well.
    ASSERT_OK(ratings->setString(2, kLanguageNone, u"So so"));
    setFilter({.flags = live_filtering_flag::kHasRecordQuery, .recordQuery = filter});
    EXPECT_THAT(shown(), ElementsAre(rated[seen]));
    // In the alphabet Fair comes before "So so" and Well after it, so an order taken from the
    // names would shift. The result is checked after the names are kept and again after the
    // rename, as each step alone could change it.
    for (const auto* name : {u"Fair", u"Well"}) {
      EXPECT_TRUE(authenticator->keepFilterNames(photos.get()));
      EXPECT_THAT(shown(), ElementsAre(rated[seen]));
      ASSERT_OK(ratings->setString(2, kLanguageNone, name));
      EXPECT_THAT(shown(), ElementsAre(rated[seen]));
    }
  }
}

// A record in no category at all must pass "Categories != Secret", before and after a rename. The
// second filter has the same condition nested in a branch of an "or".
TEST_F(RoleFilters, GoOnToShowRecordsWithoutACategory) {
  const int32_t secret = photos.addCategory(u"Secret");
  addRecordIn(u"hidden", secret);
  const int32_t loose = photos.addRecord(u"loose");
  grant({u"Press"});
  addUser(u"ann", u"pw", {u"Press"});
  for (const auto* filter : {u"ID > 0 && Categories != Secret", u"ID == 0 || (ID > 0 && Categories != Secret)"}) {
    setFilter({.flags = live_filtering_flag::kHasRecordQuery, .recordQuery = filter});
    EXPECT_THAT(shown(), ElementsAre(loose));
    rename(secret, {u"Secret"}, {u"Confidential"});
    EXPECT_THAT(shown(), ElementsAre(loose));
    rename(secret, {u"Confidential"}, {u"Secret"});
  }
}

// Two roles add up: Press shows the record in Paris and Guides the one in Open. When Rome goes,
// the "or" of Press still finds Paris, whereas Guides needs its "!= Places:Rome" to hold and shows
// nothing any more, so only the first record is left.
TEST_F(RoleFilters, ACategoryThatHasGoneClosesNothingElse) {
  const int32_t places = photos.addCategory(u"Places");
  const int32_t rome = photos.addCategory(u"Rome", places);
  const int32_t seen = addRecordIn(u"seen", photos.addCategory(u"Paris", places));
  const int32_t other = addRecordIn(u"other", photos.addCategory(u"Open"));
  grant({u"Press"});
  grant({u"Guides"});
  addUser(u"ann", u"pw", {u"Press", u"Guides"});
  const auto filter = [](const char16_t* text) {
    return CCatalogLiveQuery{.flags = live_filtering_flag::kHasRecordQuery, .recordQuery = text};
  };
  setFilter(filter(u"Categories == Places:Rome || Categories == Places:Paris"));
  setFilter(filter(u"Categories == Open && Categories != Places:Rome"), u"Guides");
  EXPECT_THAT(shown(), ElementsAre(seen, other));
  // The check only advises. The category is deleted regardless in the next step, and without a
  // call of follow(), so the filters still name Rome.
  EXPECT_FALSE(mayDelete(rome));
  ASSERT_OK(photos.as<IDBCategories>()->deleteCategory(rome));
  EXPECT_THAT(shown(), ElementsAre(seen));
}

// Lists for each filter which categories may be deleted. "!= Places:Empty" holds on to Empty and
// to its parent Places, "==" holds on to none, and neither does a path such as Places:Gone that
// leads to no category.
TEST_F(RoleFilters, KeepTheCategoriesWithoutWhichTheyCannotHide) {
  const int32_t places = photos.addCategory(u"Places");
  const int32_t empty = photos.addCategory(u"Empty", places);
  const int32_t secret = photos.addCategory(u"Secret");
  int32_t related = 0;
  ASSERT_OK(photos.as<IDBCategories>()->createRelatedCategory(places, secret, u"Related", &related));
  addRecordIn(u"hidden", secret);
  // No user is added, because the check asks about the filters of the roles and not about anyone
  // who is connected.
  grant({u"Press"});
  struct Case {
    const char16_t* filter;
    std::vector<int32_t> mayGo;
  };
  for (const auto& [filter, mayGo] : {
           Case{u"ID > 0 && Categories != Secret", {places, empty, related}},
           Case{u"ID > 0 && Categories != Related", {empty}},
           Case{u"ID > 0 && Categories != :br:Places", {empty}},
           Case{u"ID > 0 && Categories != Places:Empty", {secret, related}},
           Case{u"Categories == Places:Empty", {places, empty, secret, related}},
           Case{u"ID > 0 && Categories != Places:Gone", {places, empty, secret, related}},
       }) {
    setFilter({.flags = live_filtering_flag::kHasRecordQuery, .recordQuery = filter});
    std::vector<int32_t> allowed;
    // The candidates are tested in a fixed order and copied in that order, so the expected lists
    // must name them as places, empty, secret, related.
    std::ranges::copy_if(std::array{places, empty, secret, related}, std::back_inserter(allowed),
                         [&](int32_t id) { return mayDelete(id); });
    EXPECT_EQ(allowed, mayGo) << CXString(filter).toUtf8();
  }
}

// The filter must stay with the category that it meant, and not pass to another one that later
// gets the old path or looks like it.
TEST_F(RoleFilters, TakeNoOtherCategoryForTheOneOfTheirPath) {
  const int32_t places = photos.addCategory(u"Places");
  const int32_t secret = photos.addCategory(u"Secret", places);
  const int32_t open = photos.addCategory(u"Open");
  addRecordIn(u"hidden", secret);
  const int32_t seen = addRecordIn(u"seen", open);
  grant({u"Press"});
  addUser(u"ann", u"pw", {u"Press"});
  setFilter({.flags = live_filtering_flag::kHasRecordQuery, .recordQuery = u"ID > 0 && Categories != Places:Secret"});
  rename(secret, {u"Places", u"Secret"}, {u"Places", u"SECRET"});
  // Added after the rename, so Places now holds SECRET and Secret, which differ only in case. The
  // filter means the first, so the record in the second has to be shown.
  const int32_t alike = addRecordIn(u"alike", photos.addCategory(u"Secret", places));
  EXPECT_THAT(shown(), ElementsAre(seen, alike));
  // Gives a name that begins with the ID of another category: if Open has the ID 5, the name is
  // "5: Secret". At the top level, this name is the whole path.
  const CXString number = CXString::fromNumber(open) + u": Secret";
  rename(secret, {u"Places", u"SECRET"}, {u"Places", number});
  move(secret, kTopLevelCategory, {u"Places", number}, {number});
  EXPECT_THAT(shown(), ElementsAre(seen, alike));
}

// One bare name in a filter stands for forty categories, each below its own parent. They are
// renamed one at a time, so midway some are called Drafts and others Sketches, and the filter must
// cover both until the last has changed.
TEST_F(RoleFilters, FollowAnyNumberOfCategoriesWithOneName) {
  constexpr int kShoots = 40;
  grant({u"Press"});
  addUser(u"ann", u"pw", {u"Press"});
  std::vector<CXString> shoots;
  std::vector<int32_t> drafts;
  std::vector<int32_t> records;
  for (int i = 0; i < kShoots; ++i) {
    shoots.push_back(u"Shoot " + CXString::fromNumber(i));
    drafts.push_back(photos.addCategory(u"Drafts", photos.addCategory(shoots.back())));
    records.push_back(addRecordIn(u"draft", drafts.back()));
  }
  const int32_t other = addRecordIn(u"other", photos.addCategory(u"Other"));
  const auto renameAll = [&](const char16_t* from, const char16_t* to) {
    // Counts down from 39 to 0, so the categories are renamed in the reverse of the order in which
    // they were made.
    for (int i = kShoots; i-- > 0;) rename(drafts[i], {shoots[i], from}, {shoots[i], to});
  };
  const auto setText = [&](const char16_t* text) {
    setFilter({.flags = live_filtering_flag::kHasRecordQuery, .recordQuery = text});
  };
  setText(u"Categories == Drafts");
  renameAll(u"Drafts", u"Sketches");
  EXPECT_EQ(shown(), records);
  renameAll(u"Sketches", u"Drafts");
  setFilter({.flags = live_filtering_flag::kHasRecordQuery | live_filtering_flag::kRecordsByCategory,
             .categoryQuery = u"\"Category Name\" == Drafts"});
  renameAll(u"Drafts", u"Sketches");
  EXPECT_EQ(shown(), records);
  renameAll(u"Sketches", u"Drafts");
  // The opposite condition: if even one of the forty were lost on the way, its record would appear
  // beside the one in Other.
  setText(u"ID == 0 || Categories != Drafts");
  renameAll(u"Drafts", u"Sketches");
  EXPECT_THAT(shown(), ElementsAre(other));
}

}  // namespace
