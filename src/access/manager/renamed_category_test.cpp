#include "access/catalog/record_values.h"
#include "access/collections/remote/collection_protocol.h"
#include "access/database/remote/protocol.h"
#include "access/manager/manager_test_support.h"
#include "access/notify/listening.h"
#include "access/remote/category_protocol.h"
#include "access/tables/remote/string_list_protocol.h"
#include "access/tables/remote/table_protocol.h"
#include "access/users/administration/user_administration.h"
#include "access/users/authenticator.h"
#include "access/users/grants.h"
#include "access/users/role_properties.h"
#include "access/users/role_tree.h"
#include "access/users/user_error.h"
#include "base/language/language.h"
#include "interfaces/database/table_notifications.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/users/permission_names.h"

namespace {

/// The role "Press" has a filter for the catalog.
class RenamedByAClient : public ServerWithCatalog {
 protected:
  RenamedByAClient() {
    auto tree = RoleTree::load(server->authenticator()->users());
    role_ = tree->find(kTopLevelCategory, role_node::kRoles).value();
    for (const CXString& part : {CXString(u"Press"), CXString(role_node::kCatalogs), catalogName}) {
      role_ = tree->ensure(role_, part).value();
    }
  }

  void setFilter(const char16_t* text) const {
    const CCatalogLiveQuery query{.flags = live_filtering_flag::kHasRecordQuery, .recordQuery = text};
    EXPECT_TRUE(RoleFields::load(server->authenticator()->users())->storeQuery(role_, query));
  }
  CXString filter() const {
    CCatalogLiveQuery query;
    EXPECT_TRUE(RoleFields::load(server->authenticator()->users())->readQuery(role_, &query));
    return query.recordQuery;
  }

  int32_t role() const { return role_; }

  const CInterfacePtr<IMessageSink> catalog = openCatalog(admin);

 private:
  int32_t role_ = 0;
};

TEST_F(RenamedByAClient, ACategoryIsFollowedByTheFiltersOfRoles) {
  const auto added =
      ask(admin, catalog, category_message::kAdd,
          packs::record(category_key::kParentID, kTopLevelCategory, category_key::kName, CXString(u"Secret")));
  const int32_t secret = packs::get<int32_t>(added.first, category_key::kID).value();
  setFilter(u"ID > 0 && Categories != Secret");
  ask(admin, catalog, category_message::kRename,
      packs::record(category_key::kID, secret, category_key::kName, CXString(u"Confidential")));
  EXPECT_TRUE(filter().contains(u":" + CXString::fromNumber(secret) + u":")) << filter().toUtf8();

  // Its records would be shown.
  CInterfacePtr<IDatabase> database;
  CInterfacePtr<ITable> records;
  CInterfacePtr<IPack> reply;
  CInterfacePtr<IMessageSink> none;
  const auto record = newRecord();
  int32_t recordID = 0;
  ASSERT_TRUE(CAuthenticator::writeRecordCategories(record, {secret}));
  ASSERT_OK(server->getDatabase(catalogID, database.out()));
  ASSERT_OK(database->getTable(table_name::kAssetRecords, records.out()));
  ASSERT_OK(records->addRecord(record, &recordID));
  const auto remove = packs::record(category_key::kID, secret);
  EXPECT_FAILS(catalog->handleMessage(admin, category_message::kDelete, remove, nullptr, reply.out(), none.out()),
               UserError::kCategoryHidesRecords);
  ASSERT_OK(records->deleteRecord(recordID));
  ask(admin, catalog, category_message::kDelete, remove);
}

/// Keeps the filter as it is when a category changes.
class FilterAtChange final : public ComObject<INotifyTableRecords> {
 public:
  explicit FilterAtChange(std::function<CXString()> read) : read_(std::move(read)) {}

  HRESULT recordAdded(int32_t) override { return S_OK; }
  HRESULT recordUpdated(int32_t) override { return filter = read_(), S_OK; }
  HRESULT recordDeleted(int32_t) override { return S_OK; }

  CXString filter;

 private:
  const std::function<CXString()> read_;
};

TEST_F(RenamedByAClient, ACategoryStaysHiddenAlsoIfTheServerFailsMeanwhile) {
  const auto added =
      ask(admin, catalog, category_message::kAdd,
          packs::record(category_key::kParentID, kTopLevelCategory, category_key::kName, CXString(u"Secret")));
  const int32_t secret = packs::get<int32_t>(added.first, category_key::kID).value();
  CInterfacePtr<IDatabase> database;
  CInterfacePtr<ITable> categories;
  ASSERT_OK(server->getDatabase(catalogID, database.out()));
  ASSERT_OK(database->getTable(table_name::kCategories, categories.out()));
  const auto watch = makeObject<FilterAtChange>([this] { return filter(); });
  ASSERT_TRUE(listening::start<INotifyTableRecords>(categories, watch.get()));
  const CXString known = u":" + CXString::fromNumber(secret) + u":";

  setFilter(u"ID > 0 && Categories != Secret");
  ask(admin, catalog, category_message::kRename,
      packs::record(category_key::kID, secret, category_key::kName, CXString(u"Confidential")));
  EXPECT_TRUE(watch->filter.contains(known)) << watch->filter.toUtf8();

  setFilter(u"ID > 0 && Categories != Confidential");
  const auto table = ask(admin, catalog, database_message::kOpenTable,
                         packs::record(database_key::kTable, CXString(table_name::kCategories)))
                         .second;
  const auto values = newRecord();
  ASSERT_OK(values->putString(category_field_id::kName, u"Private"));
  CInterfacePtr<IPack> pack;
  ASSERT_OK(values->saveRecordToPack(pack.out()));
  ask(admin, table, table_message::kUpdateRecord,
      packs::record(table_key::kChangedRecordID, secret, table_key::kValues, pack.get()));
  EXPECT_TRUE(watch->filter.contains(known)) << watch->filter.toUtf8();
  listening::stop<INotifyTableRecords>(categories, watch.get());
}

TEST_F(RenamedByAClient, ACategoryOfABackupChangesNoRole) {
  const auto copied =
      ask(admin, server, manager_message::kAddCopy,
          packs::record(manager_key::kDatabaseID, catalogID, manager_key::kLocation, CXString(u"Backup.kcf")));
  const int32_t copyID = packs::get<int32_t>(copied.first, manager_key::kDatabaseID).value();
  CInterfacePtr<IDatabase> copy;
  ASSERT_OK(server->getDatabase(copyID, copy.out()));
  ASSERT_OK(copy->setCatalogName(catalogName));
  const auto backup =
      ask(admin, server, manager_message::kOpenDatabase, packs::record(manager_key::kDatabaseID, copyID)).second;
  setFilter(u"Categories == :Places");
  for (const auto& [changed, expected] :
       {std::pair(backup, "Categories == :Places"), std::pair(catalog, "Categories == \":Sites\"")}) {
    const auto added =
        ask(admin, changed, category_message::kAdd,
            packs::record(category_key::kParentID, kTopLevelCategory, category_key::kName, CXString(u"Places")));
    const int32_t places = packs::get<int32_t>(added.first, category_key::kID).value();
    ask(admin, changed, category_message::kRename,
        packs::record(category_key::kID, places, category_key::kName, CXString(u"Sites")));
    EXPECT_EQ(filter().toUtf8(), expected);
  }
}

TEST_F(RenamedByAClient, AFieldOrLabelIsStillMeantByTheFiltersOfRoles) {
  const auto open = [&](int32_t code, const char16_t* table) {
    return ask(admin, catalog, code, packs::record(database_key::kTable, CXString(table))).second;
  };
  const auto labels = open(database_message::kOpenStringList, table_name::kLabel);
  const auto table = open(database_message::kOpenTable, table_name::kAssetRecords);
  ASSERT_TRUE(labels && table);
  const auto added = ask(admin, labels, string_list_message::kAppend,
                         packs::record(string_list_key::kText, CXString(u"Embargo"), string_list_key::kLanguage, 0));
  const int32_t label = packs::get<int32_t>(added.first, string_list_key::kID).value();
  const CXString field = record_field_uid::kLabel.toString();
  const CXString lasting =
      u"ID > 0 && \"" + field + u":Label\" != Embargo && " + field + u" != " + CXString::fromNumber(label) + u":";
  const auto expectKept = [&](const char16_t* way, IMessageSink* sink, int32_t code,
                              const CInterfacePtr<IPack>& request) {
    setFilter(u"ID > 0 && Label != Embargo");
    ask(admin, sink, code, request);
    EXPECT_EQ(filter().toUtf8(), lasting.toUtf8()) << CXString(way).toUtf8();
  };
  expectKept(u"the name of a field", table, table_message::kSetDisplayName,
             packs::record(field_key::kID, record_field_id::kLabel, field_key::kDisplayName, CXString(u"Label"),
                           field_key::kLanguage, int32_t{kLanguageEnglish}));
  expectKept(u"the settings", catalog, database_message::kSetSettings,
             ask(admin, catalog, database_message::kGetSettings).first);
  expectKept(u"the text of a label", labels, string_list_message::kSetText,
             packs::record(string_list_key::kID, label, string_list_key::kText, CXString(u"Embargo"),
                           string_list_key::kLanguage, 0));
  expectKept(u"a deleted label", labels, string_list_message::kRemove, packs::record(string_list_key::kID, label));
}

TEST_F(RenamedByAClient, WhatComesUnderANameOfAFilterIsHiddenFromThoseWhoAreConnected) {
  const auto users = server->authenticator()->users();
  auto tree = RoleTree::load(users);
  const int32_t permissions = tree->ensure(role(), grant::findKind(grant::kPermissions)->node).value();
  for (const auto* name : {permission::kOpenCatalog, permission::kViewRecords})
    ASSERT_TRUE(tree->ensure(permissions, name));
  setFilter(u"ID > 0 && Label != Embargo && Categories != :b:Secret");
  const auto administration = makeObject<UserAdministration>(server->authenticator(), nullptr);
  const auto ann = newUser(u"ann", u"");
  ASSERT_OK(administration->createUser(u"ann", nullptr));
  Pack roles = Pack::list();
  ASSERT_TRUE(roles.appendString(u"Press"));
  ASSERT_OK(
      administration->saveUser(u"ann", packs::record(user_pack_key::kFieldValues, newListPack().get(),
                                                     user_context_key::kRoleNames, newPack(roles.bytes()).get())));
  ASSERT_OK(server->setUserContext(u"ann", ann));
  const auto all = newQuery(table_name::kAssetRecords);
  ASSERT_OK(all->setQueryType(QueryType::kAllRecords));
  const auto shown = ask(ann, openCatalog(ann), database_message::kNewCollection,
                         packs::record(database_key::kQuery, packs::save(all).get()))
                         .second;
  ASSERT_TRUE(shown);
  const auto count = [&] {
    return packs::get<int32_t>(ask(ann, shown, collection_message::kCount).first, collection_key::kCount);
  };

  CInterfacePtr<IDatabase> database;
  CInterfacePtr<ITable> records;
  ASSERT_OK(server->getDatabase(catalogID, database.out()));
  ASSERT_OK(database->getTable(table_name::kAssetRecords, records.out()));
  const auto add = [&](const std::function<void(IRecord*)>& fill) {
    const auto record = newRecord();
    int32_t id = 0;
    fill(record);
    ASSERT_OK(records->addRecord(record, &id));
    ask(ann, shown, collection_message::kFindAll);
  };
  add([](IRecord*) {});
  EXPECT_EQ(count(), 1);
  const auto labels = ask(admin, catalog, database_message::kOpenStringList,
                          packs::record(database_key::kTable, CXString(table_name::kLabel)))
                          .second;
  const auto label = ask(admin, labels, string_list_message::kAppend,
                         packs::record(string_list_key::kText, CXString(u"Embargo"), string_list_key::kLanguage, 0))
                         .first;
  add([&](IRecord* record) {
    const int32_t id = packs::get<int32_t>(label, string_list_key::kID).value();
    EXPECT_TRUE(record_values::putNumbers(record, record_field_id::kLabel, &id, 1) == S_OK);
  });
  EXPECT_EQ(count(), 1) << "label";
  const auto nameLabel = [&](int32_t id, const char16_t* name) {
    ask(admin, labels, string_list_message::kSetText,
        packs::record(string_list_key::kID, id, string_list_key::kText, CXString(name), string_list_key::kLanguage, 0));
  };
  const auto lilac = ask(admin, labels, string_list_message::kAppend,
                         packs::record(string_list_key::kText, CXString(u"Lilac"), string_list_key::kLanguage, 0));
  const int32_t lilacID = packs::get<int32_t>(lilac.first, string_list_key::kID).value();
  add([&](IRecord* record) {
    EXPECT_TRUE(record_values::putNumbers(record, record_field_id::kLabel, &lilacID, 1) == S_OK);
  });
  EXPECT_EQ(count(), 2);
  nameLabel(packs::get<int32_t>(label, string_list_key::kID).value(), u"Secret");
  nameLabel(lilacID, u"Embargo");
  EXPECT_EQ(count(), 1) << "label that has got the name";
  const auto addCategory = [&](const char16_t* name) {
    const auto added =
        ask(admin, catalog, category_message::kAdd,
            packs::record(category_key::kParentID, kTopLevelCategory, category_key::kName, CXString(name)));
    return packs::get<int32_t>(added.first, category_key::kID).value();
  };
  const int32_t secret = addCategory(u"Secret");
  const int32_t party = addCategory(u"Party");
  const auto addIn = [&](int32_t category) {
    add([&](IRecord* record) { EXPECT_TRUE(CAuthenticator::writeRecordCategories(record, {category})); });
  };
  addIn(secret);
  EXPECT_EQ(count(), 1) << "category";
  addIn(party);
  EXPECT_EQ(count(), 2);
  ask(admin, catalog, category_message::kMove,
      packs::record(category_key::kID, party, category_key::kParentID, secret));
  EXPECT_EQ(count(), 1) << "moved category";

  const int32_t open = addCategory(u"Open");
  const auto added = ask(admin, catalog, category_message::kAdd,
                         packs::record(category_key::kParentID, open, category_key::kName, CXString(u"Drafts")));
  const int32_t drafts = packs::get<int32_t>(added.first, category_key::kID).value();
  setFilter(u"Categories == :b:Open");
  addIn(open);
  addIn(drafts);
  EXPECT_EQ(count(), 2);
  ask(admin, catalog, category_message::kDelete, packs::record(category_key::kID, drafts));
  EXPECT_EQ(count(), 1) << "deleted category";
}

}  // namespace
