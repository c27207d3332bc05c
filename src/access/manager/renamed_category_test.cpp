#include "access/database/remote/protocol.h"
#include "access/manager/manager_test_support.h"
#include "access/remote/category_protocol.h"
#include "access/tables/remote/string_list_protocol.h"
#include "access/tables/remote/table_protocol.h"
#include "access/users/authenticator.h"
#include "access/users/role_properties.h"
#include "access/users/role_tree.h"
#include "access/users/user_error.h"
#include "base/language/language.h"
#include "interfaces/fields/built_in_fields.h"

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

}  // namespace
