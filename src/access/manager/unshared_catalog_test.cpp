#include "access/access_error.h"
#include "access/database/remote/protocol.h"
#include "access/manager/manager_error.h"
#include "access/manager/manager_test_support.h"
#include "access/users/administration/user_administration.h"
#include "access/users/user_rights.h"

namespace {

class UnsharedCatalog : public ServerWithCatalog {};

TEST_F(UnsharedCatalog, IsClosedToWhoeverHasItOpen) {
  const auto users = makeObject<UserAdministration>(server->authenticator(), nullptr);
  const auto ann = newUser(u"ann", u"");
  const auto roles = newListPack();
  ASSERT_OK(users->createUser(u"ann", nullptr));
  const CXString role = u"Viewers";
  ASSERT_OK(roles->listAppendData(pack_type::kUnicode, role.data(), role.length() * sizeof(char16_t)));
  ASSERT_OK(users->saveUser(u"ann", packs::record(user_pack_key::kFieldValues, newListPack().get(),
                                                  user_context_key::kRoleNames, roles.get())));
  ASSERT_OK(server->setUserContext(u"ann", ann));
  const auto catalog = openCatalog(ann);
  ASSERT_TRUE(catalog);
  const auto records = ask(ann, catalog, database_message::kOpenTable,
                           packs::record(database_key::kTable, CXString(table_name::kAssetRecords)))
                           .second;
  ASSERT_TRUE(records);
  ask(ann, catalog, database_message::kGetName);

  const auto setShared = [&](bool shared) {
    ask(admin, server, manager_message::kSetShared,
        packs::record(manager_key::kDatabaseID, catalogID, manager_key::kShared, shared));
  };
  setShared(false);
  CInterfacePtr<IPack> reply;
  CInterfacePtr<IMessageSink> none;
  EXPECT_FAILS(catalog->handleMessage(ann, database_message::kGetName, nullptr, nullptr, reply.out(), none.out()),
               ManagerError::kNoAccess);
  ask(admin, openCatalog(admin), database_message::kGetName);
  setShared(true);
  ask(ann, catalog, database_message::kGetName);
}

}  // namespace
