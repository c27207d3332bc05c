// Somebody who may delete some categories of a served catalog, and not others.
#include <numeric>

#include "apps/folionix/categories/category_editor.h"
#include "base/pack/pack.h"
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "interfaces/database/database.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/database/table.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/users/users_catalog.h"
#include "model/catalog/catalog_collection.h"
#include "model/session/pictara_session.h"
#include "services/permissions/permissions.h"
#include "services/users/authentication_manager.h"
#include "services/users/cached_properties.h"
#include "tests/served/client_program.h"
#include "tests/served/server_with_users.h"
#include "tests/support/gui.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"

namespace {

class ProtectedCategories : public ServerWithUsers, public StartedModel {
 protected:
  void SetUp() override {
    becomeClientProgram();
    copies("pictures", 1);
    makeCatalog("Shared", "pictures");
    ASSERT_NO_FATAL_FAILURE(start());
    administrator_ = logOn();
    CRefPtr<CAuthenticationManager> users;
    ASSERT_TRUE(CAuthenticationManager::getAuthenticationManager(administrator_, users.out()));
    ASSERT_NO_FATAL_FAILURE(makeRole(users));
    users->reset();
    ann_ = addUser("ann", "Helpers");
    ASSERT_TRUE(ann_);
  }
  void TearDown() override {
    if (ann_) ann_->reset();
    if (administrator_) administrator_->reset();
    if (server_) stop();
  }

  /// Changes categories, and deletes those whose own permissions say so.
  static void makeRole(CAuthenticationManager* users) {
    using namespace permission;
    CInterfacePtr<IPack> role;
    CInterfacePtr<IPack> permissions;
    ASSERT_TRUE(users->createRole("Helpers", role.out()));
    const CCachedProperties::NameMap names = {
        {kOpenCatalog, 1}, {kViewRecords, 2}, {kViewCategories, 3}, {kModifyRecords, 4}, {kModifyCategories, 5}};
    CCachedProperties::IDs all(names.size());
    std::iota(all.begin(), all.end(), 1);
    ASSERT_TRUE(CCachedProperties::buildProperties(names, &all, nullptr, permissions.out()));
    Pack catalogs = Pack::list();
    catalogs.appendString(u"Shared");
    ASSERT_TRUE(packs::put(role, "Cata"_fcc, newPack(catalogs.bytes()).get(), "Perm"_fcc, permissions.get()) &&
                users->saveRole("Helpers", role));
  }

  static CRefPtr<CCatalogCollection> open(CServer* server) {
    CRefPtr<CCatalogCollection> catalog;
    int32_t id = 0;
    EXPECT_TRUE(server->getIndDatabaseInfo(0, &id, nullptr, nullptr, nullptr, nullptr) &&
                server->openCatalogByID(id, nullptr, catalog.out()));
    return catalog;
  }

  /// As the window of somebody who may delete that category.
  static bool deleteBranch(CServer* server, CCatalogCollection* catalog, int32_t category) {
    CRefPtr<CPictaraSession> session;
    const auto section = std::make_shared<CCategoryRec>(catalog->peekICatalog(), 1);
    EXPECT_TRUE(server->getPictaraSession(session.out()) &&
                section->Open(catalog->peekICategories(), [](const CategoryChanges&) {}));
    CategoryEditor editor(session, section);
    EXPECT_TRUE(editor.Allows(permission::kDeleteCategories, category));
    const bool isDeleted = editor.Delete(category, DeletionMode::kFromCatalog, nullptr);
    section->Release();
    return isDeleted;
  }

  static int32_t add(CCatalogCollection* catalog, const CXString& name, int32_t parent = kTopLevelCategory) {
    int32_t id = 0;
    EXPECT_OK(catalog->peekICategories()->createCategory(parent, name, &id));
    return id;
  }

  static int32_t countExisting(ICatalog* catalog, std::initializer_list<int32_t> categories) {
    CInterfacePtr<ICategories> stored;
    EXPECT_OK(catalog->newCategories(stored.out()));
    int32_t count = 0;
    for (const int32_t id : categories) {
      bool exists = false;
      EXPECT_OK(stored->categoryExists(id, &exists));
      count += exists;
    }
    stored->close();
    return count;
  }

  /// From now on, a role hides the catalog's first record by it.
  static void hideBy(CServer* server, ICatalog* catalog, int32_t category, const CXString& filter) {
    CInterfacePtr<IDatabase> database;
    CInterfacePtr<ITable> table;
    const auto filed = newRecord();
    const uint8_t stored[] = {0, 0, 0, static_cast<uint8_t>(category)};
    ASSERT_OK(filed->putBytes(pseudo_field::kCategories, stored, sizeof stored));
    ASSERT_OK(catalog->getDatabase(database.out()));
    ASSERT_OK(database->getTable(table_name::kAssetRecords, table.out()));
    ASSERT_OK(table->updateRecord(1, filed));

    CRefPtr<CAuthenticationManager> users;
    CInterfacePtr<IPack> role;
    ASSERT_TRUE(CAuthenticationManager::getAuthenticationManager(server, users.out()));
    ASSERT_TRUE(users->getRolePack("Helpers", role.out()));
    const auto query =
        packs::record("RUID"_fcc, CXString(), "QFlg"_fcc, live_filtering_flag::kHasRecordQuery, "RQer"_fcc, filter);
    const auto queries = newListPack();
    const auto catalogs = newListPack();
    ASSERT_OK(queries->listAppendPack(query));
    ASSERT_OK(catalogs->listAppendPack(packs::record("CNam"_fcc, CXString("Shared"), "Qeri"_fcc, queries)));
    ASSERT_TRUE(packs::put(role, "LQer"_fcc, catalogs.get()) && users->saveRole("Helpers", role));
    users->reset();
  }

  /// Ann may, from now on.
  void letDelete(ICatalog* catalog, int32_t category) const {
    CRefPtr<CPictaraSession> session;
    CXString id;
    CInterfacePtr<IDatabase> database;
    CInterfacePtr<ITable> table;
    ASSERT_TRUE(ann_->getPictaraSession(session.out()) && session->getUserUID(&id));
    const auto list = packs::record(permission_key::kNames,
                                    packs::record(0, CXString(u"P:") + permission::kDeleteCategories, 1, id).get(),
                                    permission_key::kGrants, packs::record(0, std::vector<int32_t>{1}).get());
    ASSERT_OK(list->swapByteOrder(true));
    const auto bytes = packs::bytes(list);
    const auto change = newRecord();
    ASSERT_OK(change->putBytes(pseudo_field::kPermissions, bytes.data(), static_cast<int32_t>(bytes.size())));
    ASSERT_OK(catalog->getDatabase(database.out()));
    ASSERT_OK(database->getTable(table_name::kCategories, table.out()));
    ASSERT_OK(table->updateRecord(category, change));
  }

  CRefPtr<CServer> administrator_;
  CRefPtr<CServer> ann_;
};

TEST_F(ProtectedCategories, KeepTheWholeBranchThatTheyBelongTo) {
  const auto catalog = open(administrator_);
  ASSERT_TRUE(catalog);
  const int32_t places = add(catalog, "Places");
  const int32_t berlin = add(catalog, "Berlin", places);
  const int32_t paris = add(catalog, "Paris", places);
  const int32_t rome = add(catalog, "Rome", places);
  for (const int32_t id : {places, berlin, rome}) ASSERT_NO_FATAL_FAILURE(letDelete(catalog->peekICatalog(), id));

  const auto annsCatalog = open(ann_);
  ASSERT_TRUE(annsCatalog);
  const auto remaining = [&] { return countExisting(catalog->peekICatalog(), {places, berlin, paris, rome}); };
  EXPECT_FALSE(deleteBranch(ann_, annsCatalog, places));
  uerIgnoreError();
  EXPECT_EQ(remaining(), 4);
  ASSERT_NO_FATAL_FAILURE(letDelete(catalog->peekICatalog(), paris));
  EXPECT_TRUE(deleteBranch(ann_, annsCatalog, places)) << pendingErrorCode();
  EXPECT_EQ(remaining(), 0);
  annsCatalog->reset();
  catalog->reset();
}

TEST_F(ProtectedCategories, KeepTheWholeBranchWhenARoleHidesRecordsByOneOfThem) {
  const auto catalog = open(administrator_);
  ASSERT_TRUE(catalog);
  const int32_t places = add(catalog, "Places");
  const int32_t secret = add(catalog, "Secret", places);
  const int32_t zurich = add(catalog, "Zurich", places);
  ASSERT_NO_FATAL_FAILURE(
      hideBy(administrator_, catalog->peekICatalog(), secret, "ID > 0 && Categories != Places:Secret"));

  EXPECT_FALSE(deleteBranch(administrator_, catalog, places));
  uerIgnoreError();
  EXPECT_EQ(countExisting(catalog->peekICatalog(), {places, secret, zurich}), 3);
  EXPECT_TRUE(deleteBranch(administrator_, catalog, zurich)) << pendingErrorCode();
  catalog->reset();
}

}  // namespace
