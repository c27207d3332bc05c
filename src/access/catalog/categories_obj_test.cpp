#include <random>
#include <thread>

#include "access/catalog/catalog_test_support.h"
#include "base/file/path.h"
#include "base/security/thread_context.h"
#include "base/values/pack_access.h"
#include "interfaces/database/object_permissions.h"
#include "interfaces/users/permission_names.h"
#include "services/permissions/permissions.h"
#include "tests/support/test_user.h"

namespace {

class CategoriesTest : public testing::Test, public OpenCatalog {
 protected:
  int32_t add(int32_t parentID, const CXString& name) {
    return ask<int32_t>(tree, &ICategories::createCategory, parentID, name);
  }

  CInterfacePtr<ICategories> tree = categories();
};

using Outline = std::map<int32_t, std::tuple<int32_t, uint32_t, int32_t, std::u16string>>;

Outline outlineOf(ICategories* tree) {
  Outline outline;
  tree->traverseCategories(false, 0, INT32_MAX, [&](const KeywordRecord& node, bool, std::u16string_view name) {
    outline[node.id] = {node.parentID, node.flags & kwTypeBits, node.originalID, std::u16string(name)};
    return true;
  });
  return outline;
}

TEST_F(CategoriesTest, TwoObjectsStayEqualThroughManyChangesAndAReopen) {
  CInterfacePtr<ICategories> second;
  ASSERT_OK(catalog->newCategories(second.out()));
  std::mt19937 random(1);
  std::vector<int32_t> ids = {kTopLevelCategory};
  for (int32_t step = 0; step < 3000; ++step) {
    const ErrorSilencer silencer;  // Many of these are refused.
    ICategories* const actor = random() % 2 ? tree : second;
    const int32_t one = ids[random() % ids.size()];
    const int32_t another = ids[random() % ids.size()];
    const uint32_t choice = random() % 20;
    int32_t made = 0;
    if (choice < 10) {
      actor->createCategory(choice < 3 ? kTopLevelCategory : one, CXString(step), &made);
    } else if (choice < 12) {
      actor->createRelatedCategory(one, another, CXString(step), &made);
    } else if (choice < 15) {
      actor->moveCategory(one, another);
    } else if (choice < 17) {
      actor->renameCategory(one, CXString(-step));
    } else if (choice < 19) {
      actor->setWindowsFolder(one, "/pictures");
    } else {
      actor->deleteCategory(one);
    }
    if (made != 0) ids.push_back(made);
  }
  const Outline outline = outlineOf(tree);
  EXPECT_GT(outline.size(), 300u);
  EXPECT_EQ(outline, outlineOf(second));
  second->close();
  reopen();
  EXPECT_EQ(outline, outlineOf(categories()));
}

TEST_F(CategoriesTest, PathsEscapeColonsAndReuseNames) {
  const int32_t inner = add(add(0, "A"), "B:C");
  EXPECT_EQ(ask<CXString>(tree, &ICategories::getCategoryPath, inner), u"A:B::C");
  EXPECT_EQ(ask<int32_t>(tree, &ICategories::findCategoryByPath, "A:B::C", 0), inner);
  EXPECT_EQ(ask<int32_t>(tree, &ICategories::findCategoryByPath, "B:C", 0), inner);
  int32_t id = 0;
  ASSERT_OK(tree->createCategoryPath("B::C:D", &id, true));
  EXPECT_EQ(ask<CXString>(tree, &ICategories::getCategoryPath, id), u"A:B::C:D");

  add(0, "bé");
  int32_t count = 1;
  ASSERT_OK(tree->findCategoriesByName(category_match::kBeginsWith | category_match::kIgnoreCase, "b", &id, &count));
  EXPECT_EQ(count, 2);
  add(0, u"an E\u0301te\u0301");
  ASSERT_OK(tree->findCategoriesByName(category_match::kContains | category_match::kIgnoreCase, u"\u00E9t\u00E9", &id,
                                       &count));
  EXPECT_EQ(count, 1);
}

TEST_F(CategoriesTest, ThreadsThatAskForTheSamePathsShareTheirCategories) {
  constexpr int32_t kPaths = 40;
  {
    std::vector<std::jthread> threads;
    for (int32_t number = 0; number < 4; ++number) {
      threads.emplace_back([&] {
        CInterfacePtr<ICategories> own;
        ASSERT_OK(catalog->newCategories(own.out()));
        int32_t id = 0;
        for (int32_t path = 0; path < kPaths; ++path) {
          EXPECT_OK(own->createCategoryPath(CXString::formatted("Top:%d", path), &id, false));
        }
        own->close();
      });
    }
  }
  EXPECT_EQ(outlineOf(tree).size(), 1u + kPaths);
}

TEST_F(CategoriesTest, PermissionsAreThoseOfTheMoment) {
  const int32_t id = add(kTopLevelCategory, "Shared");
  const auto own = tree.as<ICategories3>();
  CInterfacePtr<ITable> table;
  ASSERT_OK(file.get()->getTable(table_name::kCategories, table.out()));
  const auto owner = makeObject<TestUser>(u"owner");
  owner->permissions = {permission::kModifyCategoryPermissions};
  for (const char16_t* name : {u"ann", u"bob"}) {
    const auto names = packs::record(0, CXString(u"P:") + permission::kViewRecords, 1, CXString(name));
    const auto holders = packs::record(0, std::vector<int32_t>{1});
    CPermissions granted(packs::record(permission_key::kNames, names, permission_key::kGrants, holders));
    uscSetCurrentUserInfo(owner->connection());
    const HRESULT stored = table.as<IObjectPermissions>()->setObjectPermissions(id, &granted);
    uscSetCurrentUserInfo(nullptr);
    ASSERT_OK(stored);
    CPermissions found;
    ASSERT_OK(own->getCategoryPermissions(id, &found));
    const auto foundNames = packs::findPack(found.peekIPermissionsPack(), permission_key::kNames);
    EXPECT_EQ(packs::find<CXString>(foundNames, 1), CXString(name));
  }
}

TEST_F(CategoriesTest, SharedOnesLastAsLongAsTheLastWindow) {
  ASSERT_OK(catalog->addOpenReference());
  ASSERT_OK(catalog->addOpenReference());
  ASSERT_OK(catalog->close());
  int32_t id = 0;
  EXPECT_OK(tree->createCategory(0, "Still open", &id));
}

TEST_F(CategoriesTest, FoldersAreFoundExactly) {
  const auto lower = ask<int32_t>(tree, &ICategories::createWindowsDirectoryCategory, 0, "/p/a b", "a b");
  const auto upper = ask<int32_t>(tree, &ICategories::createWindowsDirectoryCategory, 0, "/p/A B", "A B");
  EXPECT_EQ(ask<int32_t>(tree, &ICategories::findWindowsDirectoryCategory, "/p/a b"), lower);
  EXPECT_EQ(ask<int32_t>(tree, &ICategories::findURLDirectoryCategory, ofiGetURI("/p/A B")), upper);
  int32_t id = 0;
  CXString url;
  EXPECT_EQ(errorOf(tree->findWindowsDirectoryCategory("/p/a B", &id)), 0);
  EXPECT_EQ(errorOf(tree->getURLFolder(lower, &url)), 19);

  const int32_t numbered = add(0, "numbered");
  ASSERT_OK(tree->setLongValue(numbered, category_field_uid::kMacintoshVolumeID, 4));
  EXPECT_EQ(ask<int32_t>(tree, &ICategories::findMacDirectoryCategory, 4, -1), numbered);
}

TEST_F(CategoriesTest, FoldersAreFoundAfterChangesThatOthersMake) {
  const auto found = [&](const CXString& folder) {
    int32_t id = 0;
    return errorOf(tree->findWindowsDirectoryCategory(folder, &id)) < 0 ? id : -1;
  };
  CInterfacePtr<ICategories> other;
  ASSERT_OK(catalog->newCategories(other.out()));
  ASSERT_OK(tree.as<IEnterpriseCategories>()->findCategoriesByQuery(newQuery(table_name::kCategories)));
  EXPECT_EQ(found("/p/one"), -1);

  const auto one = ask<int32_t>(other, &ICategories::createWindowsDirectoryCategory, 0, "/p/one", "one");
  EXPECT_EQ(found("/p/one"), one);
  const auto two =
      ask<int32_t>(file.as<IDBCategories>(), &IDBCategories::createFolderCategory, one, "/p/one/two", "two");
  EXPECT_EQ(found("/p/one/two"), two);
  ASSERT_OK(other->setWindowsFolder(one, "/p/moved"));
  EXPECT_EQ(found("/p/moved"), one);
  EXPECT_EQ(found("/p/one"), -1);
  ASSERT_OK(other->deleteCategory(one));
  EXPECT_EQ(found("/p/one/two"), -1);
  other->close();
}

TEST_F(CategoriesTest, NewCategoriesGetTheLayoutsInitialValues) {
  add(0, "before the field");
  const GUID note = addField(1, BaseType::kString, LayoutKind::kCategories);
  const auto properties =
      packs::record(field_property::kFlags, field_flag::kUseInitialValue, "fIVl"_fcc, CXString("abc"));
  ASSERT_OK(layout(LayoutKind::kCategories)->setFieldPack(note, properties));
  const GUID height = addField(2, BaseType::kInt64, LayoutKind::kCategories);
  ASSERT_OK(layout(LayoutKind::kCategories)
                ->setFieldPack(height, packs::record(field_property::kFlags, field_flag::kUseInitialValue, "fIVl"_fcc,
                                                     CXString("-5"))));
  const int32_t id = add(0, "A");
  EXPECT_EQ(ask<CXString>(tree, &ICategories::getStringValue, id, note), u"abc");
  EXPECT_EQ(ask<int64_t>(tree.as<ICategories3>(), &ICategories3::getInt64Value, id, height), -5);
  ASSERT_OK(tree->deleteFieldValue(id, note));
  EXPECT_FALSE(ask<bool>(tree, &ICategories::hasFieldValue, id, note));
  EXPECT_EQ(errorOf(tree->deleteFieldValue(id, category_field_uid::kName)), 9);
}

TEST_F(CategoriesTest, MasterCategoriesAreUniqueAndLimitTheView) {
  const auto masters = tree.as<ICategories2>();
  const int32_t places = add(0, "Places");
  const int32_t rome = add(places, "Rome");
  const int32_t namesake = add(0, "PLACES");
  ASSERT_OK(masters->makeMasterCategory(places, true));
  EXPECT_EQ(errorOf(masters->makeMasterCategory(namesake, true)), 97);
  EXPECT_EQ(errorOf(masters->makeMasterCategory(rome, true)), 98);
  EXPECT_EQ(errorOf(tree->renameCategory(places, "$all")), 97);

  const CXString name = "Places";
  ASSERT_OK(tree.as<IMasterCategories>()->showAllCategories(&name));
  EXPECT_TRUE(outlineOf(tree).contains(rome));
  EXPECT_FALSE(outlineOf(tree).contains(namesake));
  const auto view = tree.as<IEnterpriseCategories>();
  ASSERT_OK(view->showAllCategories());
  EXPECT_GT(errorOf(view->findCategoriesByQuery(nullptr)), 0);
  EXPECT_TRUE(outlineOf(tree).contains(namesake));
}

}  // namespace
