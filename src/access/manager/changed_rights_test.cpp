#include "access/database/remote/protocol.h"
#include "access/manager/manager_error.h"
#include "access/manager/manager_test_support.h"
#include "access/users/administration/user_administration.h"
#include "access/users/user_rights.h"

namespace {

/// The rights of the connected Ann change while she has a catalog open.
class ChangedRights : public ServerWithCatalog {
 protected:
  ChangedRights() {
    const auto users = makeObject<UserAdministration>(server->authenticator(), nullptr);
    Pack roles = Pack::list();
    EXPECT_TRUE(roles.appendString(u"Managers"));
    EXPECT_OK(users->createUser(u"ann", nullptr));
    EXPECT_OK(users->saveUser(u"ann", packs::record(user_pack_key::kFieldValues, newListPack().get(),
                                                    user_context_key::kRoleNames, newPack(roles.bytes()).get())));
    EXPECT_OK(server->setUserContext(u"ann", ann));
    catalog = openCatalog(ann);
  }

  const CInterfacePtr<IUserInfo> ann = newUser(u"ann", u"");
  CInterfacePtr<IMessageSink> catalog;
};

TEST_F(ChangedRights, ACatalogThatIsNoLongerSharedCloses) {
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

TEST_F(ChangedRights, CatalogPropertiesKeepWhatOthersHaveChanged) {
  constexpr FourCC kOfAnn = "TstA"_fcc;
  constexpr FourCC kOfOthers = "TstO"_fcc;
  const auto read = [&](IUserInfo* user) { return ask(user, catalog, database_message::kGetStoredProperties).first; };
  const auto readByAnn = read(ann);
  const auto readByAdmin = read(admin);
  server->authenticator()->rightsHaveChanged();
  ASSERT_TRUE(packs::put(readByAdmin, kOfOthers, 1));
  ask(admin, catalog, database_message::kSetStoredProperties, readByAdmin);
  ASSERT_TRUE(packs::put(readByAnn, kOfAnn, 2));
  ask(ann, catalog, database_message::kSetStoredProperties, readByAnn);
  const auto stored = read(admin);
  EXPECT_EQ(packs::find<int32_t>(stored, kOfOthers), 1);
  EXPECT_EQ(packs::find<int32_t>(stored, kOfAnn), 2);
}

}  // namespace
