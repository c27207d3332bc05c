/*
 * Exercises the category tree of a catalog through its public interfaces and checks that tree,
 * table, cache and listeners agree afterwards. The fixture opens a catalog with the tree "a(b(c))
 * d", and a test changes it and compares the outcome as text: kids stand in parentheses, and "r>b"
 * is a related category r that stands for b. expectStored() closes most tests, since it reopens
 * the catalog and then rebuilds the tree from the table, so that an error in either copy shows.
 * Other tests spoil the table or the cache on purpose and check what opening or repairing makes of
 * it.
 */
#include <random>

#include "engine/catalog/catalog_test_support.h"
#include "interfaces/database/collection.h"
#include "services/permissions/permissions.h"

namespace catalog_test {
namespace {

// A fresh catalog for each test. The ids a to d belong to the tree "a(b(c)) d", whose names are
// those of the members until a test renames one.
class Categories : public testing::Test {
 protected:
  CInterfacePtr<IDBCategories> categories() const { return catalog.as<IDBCategories>(); }
  std::string tree() const { return treeOf(catalog.get()); }

  // Mind the order: the parent is given before the original here, as in createRelatedCategory(),
  // but the name comes first. The id stays 0 if the call fails.
  int32_t addRelated(const CXString& name, int32_t parentID, int32_t originalID) const {
    int32_t id = 0;
    EXPECT_OK(categories()->createRelatedCategory(parentID, originalID, name, &id));
    return id;
  }

  /// Both the cache and the table must give the tree that is in memory.
  void expectStored(const std::string& expected) {
    EXPECT_EQ(tree(), expected);
    catalog.reopen();
    // Building the tree from the table leaves the cache dirty. A clean one therefore shows that
    // reopening took the tree from the cache, and the comparison below tests the cache rather than
    // the table.
    EXPECT_FALSE(engineOf(catalog.get()).categories().isCacheDirty());
    EXPECT_EQ(tree(), expected);
    // Now the tree is read from the table again, so the last comparison tests the records
    // themselves.
    EXPECT_OK(catalog.as<IDBCategoriesPrivate>()->rebuildCategoryCache());
    EXPECT_EQ(tree(), expected);
  }

  // Goes straight to the table, past the checks in move(), so that links can be written which a
  // move would refuse. It returns void because ASSERT_OK leaves the function, which GoogleTest
  // allows only there.
  void writeBehindTheTree(int32_t id, int32_t field, int32_t value) const {
    const auto record = newRecord();
    record->putLong(field, value);
    ASSERT_OK(catalog.table(table_name::kCategories)->updateRecord(id, record));
  }

  // Reads the stored record, not the tree, to show what a change has really written.
  CInterfacePtr<IPack> valuesOf(int32_t id) const {
    CInterfacePtr<IRecord> record;
    CInterfacePtr<IPack> values;
    EXPECT_OK(catalog.table(table_name::kCategories).as<ITableBrowsing>()->getWholeRecord(id, record.out()));
    record->getValuesPack(values.out());
    return values;
  }

  // Builds the text that Listener::take() is compared with: {{"moved", 3}, {"renamed", 2}} becomes
  // "moved 3, renamed 2". The order counts.
  static std::string events(std::initializer_list<std::pair<const char*, int32_t>> list) {
    std::string text;
    for (const auto& [event, id] : list)
      text += (text.empty() ? "" : ", ") + std::string(event) + ' ' + std::to_string(id);
    return text;
  }

  TestCatalog catalog;
  // Members are initialized in the order of their declaration, so the catalog must stay above the
  // ids, and a parent above its kids.
  const int32_t a = catalog.addCategory(u"a");
  const int32_t b = catalog.addCategory(u"b", a);
  const int32_t c = catalog.addCategory(u"c", b);
  const int32_t d = catalog.addCategory(u"d");
};

TEST_F(Categories, ChangesReachTableCacheAndListeners) {
  const auto listener = makeObject<Listener>(catalog.get());
  // r lies below a and stands for c. When c itself becomes related to b further down, r must
  // follow it to b, which is why the final tree shows "r>z" and not "r>c".
  const int32_t alias = addRelated(u"r", a, c);
  ASSERT_OK(categories()->moveCategory(c, d));
  // The second move and the second renaming change nothing. They must succeed, yet the list of
  // events below holds just one "moved" and one "renamed".
  ASSERT_OK(categories()->moveCategory(c, d));
  ASSERT_OK(categories()->renameCategory(b, u"z"));
  ASSERT_OK(categories()->renameCategory(b, u"z"));
  ASSERT_OK(categories()->makeFolderCategory(d, u"/pictures"));
  EXPECT_EQ(packs::find<CXString>(valuesOf(d), category_field_id::kURLFolderPath), CXString(u"///pictures"));
  ASSERT_OK(categories()->makeOrdinaryCategory(d));
  // Going back to an ordinary category must remove the folder from the record, not just change the
  // type.
  EXPECT_FALSE(packs::has(valuesOf(d), category_field_id::kWindowsFolderPath));
  ASSERT_OK(categories()->makeRelatedCategory(c, b));
  EXPECT_EQ(listener->take(),
            events({{"alias", alias}, {"moved", c}, {"renamed", b}, {"retyped", d}, {"retyped", d}, {"related", c}}));
  expectStored("a(r>z z) d(c>z)");
}

TEST_F(Categories, WhatWouldBreakTheTreeIsRefused) {
  const int32_t alias = addRelated(u"r", kTopLevelCategory, b);
  ASSERT_OK(catalog->setCatalogProperties(packs::record(catalog_property::kUniqueCategoryNames, 1)));
  // Made after the setup, so that what it hears can come only from the calls below, and all of
  // those must be refused.
  const auto listener = makeObject<Listener>(catalog.get());
  constexpr int32_t kUnknown = 999;
  int32_t id = 0;
  // c lies below a, so the move would close a cycle.
  EXPECT_FAILS(categories()->moveCategory(a, c), CatalogError::kParentNotAllowed);
  // A related category takes no kids, neither moved nor new ones.
  EXPECT_FAILS(categories()->moveCategory(d, alias), CatalogError::kParentNotAllowed);
  EXPECT_FAILS(categories()->createCategory(alias, u"x", &id), CatalogError::kParentNotAllowed);
  EXPECT_FAILS(categories()->createCategory(kUnknown, u"x", &id), CatalogError::kNoSuchCategory);
  EXPECT_FAILS(categories()->createRelatedCategory(a, kUnknown, u"x", &id), CatalogError::kNoSuchCategory);
  EXPECT_FAILS(categories()->makeRelatedCategory(a, a), CatalogError::kParentNotAllowed);
  EXPECT_FAILS(categories()->makeRelatedCategory(a, c), CatalogError::kParentNotAllowed);
  // The alias stands for b, so b would end up standing for itself, by way of the alias.
  EXPECT_FAILS(categories()->makeRelatedCategory(b, alias), CatalogError::kParentNotAllowed);
  // The name c is in use below b. Uniqueness holds for the whole catalog, not just among the kids
  // of one parent.
  EXPECT_FAILS(categories()->createCategory(d, u"c", &id), CatalogError::kCategoryNameTaken);
  EXPECT_FAILS(categories()->renameCategory(d, u"c"), CatalogError::kCategoryNameTaken);
  EXPECT_FAILS(categories()->deleteCategory(kUnknown), CatalogError::kNoSuchCategory);
  EXPECT_EQ(listener->take(), "");
  expectStored("a(b(c)) d r>b");
}

TEST_F(Categories, DeletingTakesKidsAndRelatedCategoriesFirst) {
  const int32_t alias = addRelated(u"r", d, b);
  const auto listener = makeObject<Listener>(catalog.get());
  ASSERT_OK(categories()->deleteCategory(a));
  // r lies below d, outside the deleted branch, but goes because it stands for b. It comes first,
  // then c, the kid of b, then b and a.
  EXPECT_EQ(listener->take(), events({{"deleted", alias}, {"deleted", c}, {"deleted", b}, {"deleted", a}}));
  expectStored("d");
}

TEST_F(Categories, DeletingEndsWhenAnOriginalLiesBelowItsRelatedCategory) {
  // Leads to a, which stands for d, while d lies below b and b below a. Deleting d takes a along,
  // and a takes b, c and d, so the dependencies form a ring and nothing is left.
  ASSERT_OK(categories()->makeRelatedCategory(a, d));
  ASSERT_OK(categories()->moveCategory(d, b));
  ASSERT_OK(categories()->deleteCategory(d));
  expectStored("");
}

TEST_F(Categories, RandomChangesKeepTreeCacheAndTableAlike) {
  // The fixed seed repeats the same sequence in each run, so a failing step can be reached again.
  std::mt19937 random(5);
  const auto any = [&] {
    const auto ids = id_lists::read(catalog.table(table_name::kCategories).as<IIDList>()).value();
    // With one draw in eight, and with an empty table, this is the top level. The test for an
    // empty list comes first, as the remainder by its size would divide by zero.
    return ids.empty() || random() % 8 == 0 ? kTopLevelCategory : ids[random() % ids.size()];
  };
  for (int32_t step = 1; step <= 1500; ++step) {
    const ErrorSilencer manyAreRefused;
    const CXString name(step);
    // Drawn in two statements, because the order in which function arguments are evaluated is not
    // fixed and the sequence could differ between compilers.
    const int32_t one = any();
    const int32_t other = any();
    const auto choice = random() % 20;
    int32_t id = 0;
    if (choice < 5)
      categories()->createCategory(one, name, &id);
    else if (choice < 8)
      categories()->createRelatedCategory(one, other, name, &id);
    else if (choice < 12)
      categories()->moveCategory(one, other);
    else if (choice < 14)
      categories()->makeRelatedCategory(one, other);
    else if (choice < 16)
      categories()->makeOrdinaryCategory(one);
    else if (choice < 17)
      categories()->makeFolderCategory(one, name);
    else if (choice < 19)
      categories()->renameCategory(one, name);
    else
      categories()->deleteCategory(one);
    // Reopening is slow, so the full comparison is made at every 50th step, 30 times in all. In
    // between, the calls may fail, as many random changes are not allowed.
    if (step % 50 == 0) expectStored(tree());
    // expectStored() only records its failures. This ends the test at the step that caused one and
    // names it.
    ASSERT_FALSE(HasFailure()) << step;
  }
}

TEST_F(Categories, AStaleCacheIsRebuiltAtOpening) {
  ASSERT_OK(catalog.as<IQorDB>()->commitForShutdown());
  const std::string crashed = catalog.folder() / "Crashed.kcf";
  writeTestFile(crashed, readTestFile(catalog.path()));
  // The journal is copied along and named after the copy, while the first catalog is still open.
  // The copy thus looks like one whose program ended without closing it.
  writeTestFile(crashed + "-journal", readTestFile(catalog.path() + "-journal"));
  const auto survivor = openTestCatalog(crashed);
  EXPECT_EQ(treeOf(survivor), "a(b(c)) d");
  EXPECT_FALSE(isDamaged(survivor));
}

TEST_F(Categories, IdleTimeSavesTheCacheNowAndThen) {
  using namespace std::chrono_literals;
  CCommonDatabase& engine = engineOf(catalog.get());
  // Points in time are handed in, so the test needs no waiting.
  const auto start = std::chrono::steady_clock::now() + 1h;
  // The first call saves. At 9 seconds it is too early for another save, at 11 seconds it is due
  // again, counted from the first.
  for (const auto& [later, saved] : {std::pair{0s, true}, {9s, false}, {11s, true}}) {
    catalog.addCategory(CXString::fromNumber(later.count()));
    ASSERT_OK(engine.processIdleAt(start + later, nullptr));
    // Marking the cache as stale replaces it with a record that holds nothing but the mark. So the
    // names are there only if the cache was saved after the category above was added.
    EXPECT_EQ(packs::has(engine.miscTable().getCategoryCache(), "NAM#"_fcc), saved) << later.count();
  }

  // As after a crash.
  catalog.folder().write("Copy.kcf-journal", readTestFile(catalog.path() + "-journal"));
  const auto copy = openTestCatalog(catalog.folder().write("Copy.kcf", readTestFile(catalog.path())));
  // A clean cache tells that the copy was opened from it and did not have to read the table.
  EXPECT_FALSE(engineOf(copy).categories().isCacheDirty());
  EXPECT_EQ(treeOf(copy), treeOf(catalog.get()));
}

TEST_F(Categories, CyclesAndOrphansAreFoundAndRepaired) {
  // The links now run from a to c to b and back to a, and d lies below a category that does not
  // exist.
  writeBehindTheTree(a, category_field_id::kParentID, c);
  writeBehindTheTree(d, category_field_id::kParentID, 999);
  // An empty cache lacks the lists that loading asks for, so the table with its broken links is
  // read at reopening.
  ASSERT_OK(catalog->putCategoryCacheRecord(newRecordPack()));
  catalog.reopen();
  const auto listener = makeObject<Listener>(catalog.get());
  ASSERT_OK(catalog->repairCatalog(nullptr));
  EXPECT_EQ(listener->take(), "damaged, busy, free, reset");
  EXPECT_EQ(packs::find<int32_t>(valuesOf(d), category_field_id::kParentID), 0);
  // The walk starts at a and passes c and b. There the cycle closes, so b moves to the top and the
  // links of c and a stay. With d the unknown parent is replaced by the top level.
  expectStored("b(c(a)) d");
  EXPECT_FALSE(isDamaged(catalog.get()));
}

TEST_F(Categories, ACacheWithoutNamesIsCompletedFromTheTable) {
  // Reopening leaves a cache that is saved and not dirty, so closing the catalog again in
  // expectStored() has no reason to write over the one put here.
  catalog.reopen();
  CInterfacePtr<IPack> cache;
  ASSERT_OK(catalog->getCategoryCacheRecord(cache.out()));
  ASSERT_OK(cache->recDeleteItem("NAM#"_fcc));
  ASSERT_OK(catalog->putCategoryCacheRecord(cache));
  expectStored("a(b(c)) d");
}

TEST_F(Categories, NewOnesInheritPermissions) {
  const auto grants = packs::record(permission_key::kNames, packs::record(1, CXString(u"P:$ViewCategories")).get(),
                                    permission_key::kGrants, newRecordPack().get());
  CPermissions permissions(grants);
  ASSERT_OK(
      catalog.as<IObjectPermissions>()->setObjectPermissions(catalog_property::kRootCategoryObject, &permissions));
  // The permissions of the root pass to "top" and from there to "kid". But a was made before they
  // were set and has none to pass on, so "free" gets none either.
  const int32_t kid = catalog.addCategory(u"kid", catalog.addCategory(u"top"));
  EXPECT_TRUE(packs::has(valuesOf(kid), pseudo_field::kPermissions));
  EXPECT_FALSE(packs::has(valuesOf(catalog.addCategory(u"free", a)), pseudo_field::kPermissions));
}

TEST_F(Categories, QueriesAndCollectionsSelectPartsOfTheTree) {
  const auto named = [](std::u16string_view name) {
    const auto query = newQuery(table_name::kCategories);
    // The length of the value is given in bytes, not in characters.
    query->addFieldCondition(Combination::kAnd, category_field_id::kName, nullptr, QueryOperator::kEqual,
                             pack_type::kUnicode, name.data(), static_cast<int32_t>(bytesOf(name).size()));
    return query;
  };
  const auto find = [&](std::u16string_view name, int32_t flags) {
    OwnedHandle ids;
    EXPECT_OK(catalog.as<IDBCategories3>()->findQueryCategories(named(name), flags, ids.out()));
    const auto items = handleItems<int32_t>(ids.get());
    // Copied, since the handle that holds the items goes out of scope here.
    return std::vector(items.begin(), items.end());
  };
  addRelated(u"r", d, b);
  // A related category is found by its own name, but its original is what comes back.
  EXPECT_THAT(find(u"r", 0), testing::ElementsAre(b));
  // The ancestor is d, below which r lies, and not a, below which the original lies.
  EXPECT_THAT(find(u"r", IDBCategories3::kWithAncestors), testing::ElementsAre(b, d));
  EXPECT_THAT(find(u"a", IDBCategories3::kWithDescendants), testing::ElementsAre(a, b, c));

  CInterfacePtr<ICollection> collection;
  CInterfacePtr<IPack> shown;
  ASSERT_OK(catalog->createCollection(named(u"c"), collection.out()));
  ASSERT_OK(catalog.as<IEnterpriseDatabase>()->exportCollectionCategories(collection, shown.out()));
  // Only c matches. Its ancestors b and a are exported too, so that the path to it is complete.
  EXPECT_THAT(packs::get<std::vector<int32_t>>(shown, "ID# "_fcc).value(), testing::ElementsAre(a, b, c));

  CatalogCategories& own = engineOf(catalog.get()).categories();
  ASSERT_OK(catalog->createCollection(named(u"b"), collection.out()));
  // The collection selects b, and its subcategory c is added before access is assigned. Thus c
  // stays visible while d, outside the branch, is hidden.
  ASSERT_TRUE(own.extendBySubcategories(collection) && own.assignCategoryReadAccess(collection));
  EXPECT_FALSE(own.tree().getKeyword(c)->flags & kwHidden);
  EXPECT_TRUE(own.tree().getKeyword(d)->flags & kwHidden);
}

}  // namespace
}  // namespace catalog_test
