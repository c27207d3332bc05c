#include "services/users/authentication_manager.h"

#include "base/security/scrambler.h"
#include "services/preferences/preferences_test_support.h"

using namespace testing;
using namespace user_pack_key;

namespace {

struct Authenticator : ComObject<IAuthenticationManager, IUpdateSource> {
  MOCK_METHOD(HRESULT, getUsersFieldValuesPack, (IPack*, IPack**));
  MOCK_METHOD(HRESULT, getFieldDefinitionGUIDsPack, (IPack**));
  MOCK_METHOD(HRESULT, getFieldDefinitionPack, (const GUID&, IPack**));
  MOCK_METHOD(HRESULT, getFieldDefinitionsPack, (IPack**));
  MOCK_METHOD(HRESULT, getUserNamesPack, (IPack**));
  MOCK_METHOD(HRESULT, getRoleNamesPack, (IPack**));
  MOCK_METHOD(HRESULT, getServerSettingsPack, (IPack**));
  MOCK_METHOD(HRESULT, getUsersPack, (IPack**));
  MOCK_METHOD(HRESULT, getUserPack, (const CXString&, IPack**));
  MOCK_METHOD(HRESULT, getRolesPack, (IPack**));
  MOCK_METHOD(HRESULT, getRolePack, (const CXString&, IPack**));
  MOCK_METHOD(HRESULT, createFieldDefinition, (const GUID&, const CXString&, uint32_t, IPack**));
  MOCK_METHOD(HRESULT, saveFieldDefinition, (const GUID&, IPack*));
  MOCK_METHOD(HRESULT, deleteFieldDefinition, (const GUID&));
  MOCK_METHOD(HRESULT, createUser, (const CXString&, IPack**));
  MOCK_METHOD(HRESULT, saveUser, (const CXString&, IPack*));
  MOCK_METHOD(HRESULT, createRole, (const CXString&, IPack**));
  MOCK_METHOD(HRESULT, renameRole, (const CXString&, const CXString&));
  MOCK_METHOD(HRESULT, saveRole, (const CXString&, IPack*));
  MOCK_METHOD(HRESULT, deleteUser, (const CXString&));
  MOCK_METHOD(HRESULT, deleteRole, (const CXString&));
  MOCK_METHOD(HRESULT, isSimpleMode, (bool*));
  MOCK_METHOD(HRESULT, isUserAdmin, (const CXString&, bool*));
  MOCK_METHOD(HRESULT, setAdvancedMode, ());
  MOCK_METHOD(HRESULT, getAvailableProductList, (IPack**));
  MOCK_METHOD(HRESULT, createOpenCatalogClientGroup, (const CXString&, IPack**));
  MOCK_METHOD(HRESULT, renameOpenCatalogClientGroup, (const CXString&, const CXString&));
  MOCK_METHOD(HRESULT, saveOpenCatalogClientGroup, (const CXString&, IPack*));
  MOCK_METHOD(HRESULT, deleteOpenCatalogClientGroup, (const CXString&));
  MOCK_METHOD(HRESULT, getOpenCatalogClientGroupNames, (IPack**));
  MOCK_METHOD(HRESULT, getOpenCatalogClientGroupData, (const CXString&, IPack**));
  MOCK_METHOD(HRESULT, hasPermission, (const CXString&, const CXString*, const CXString&, bool*));
  MOCK_METHOD(HRESULT, duplicateUser, (const CXString&, const CXString&, IPack**));
  MOCK_METHOD(HRESULT, duplicateRole, (const CXString&, const CXString&, IPack**));
  MOCK_METHOD(HRESULT, addListener, (const IID&, IUnknown*));
  MOCK_METHOD(HRESULT, removeListener, (IUnknown*));
};

TEST(AuthenticationManager, StaysClosedForWhoeverIsNoAdministrator) {
  const auto server = makeObject<StrictMock<Authenticator>>();
  EXPECT_CALL(*server, isUserAdmin(CXString(u"ann"), _)).WillOnce(DoAll(SetArgPointee<1>(false), Return(S_OK)));
  const auto manager = makeObject<CAuthenticationManager>();
  EXPECT_REFUSED(manager->initialize(nullptr, server, u"ann", false), ClassesError::kNotAdministrator);
  EXPECT_REFUSED(manager->deleteUser(u"bob"), ClassesError::kNotOpen);
}

TEST(AuthenticationManager, SendsAPasswordScrambledAndWholeOrNotAtAll) {
  const auto server = makeObject<NiceMock<Authenticator>>();
  EXPECT_CALL(*server, saveUser).Times(1);
  const auto manager = makeObject<CAuthenticationManager>();
  ASSERT_TRUE(manager->initialize(nullptr, server, u"root", true));
  const auto userWith = [](const CXString& password) {
    return packs::record(kFieldValues, listOf({packs::record(kField, kUserPasswordField, kValue, password),
                                               packs::record(kField, GUID_NULL)}));
  };
  EXPECT_REFUSED(manager->saveUser(u"ann", userWith(std::string(1024, 'x'))), Error::kBadArgument);

  const auto user = userWith(u"sécret");
  ASSERT_TRUE(manager->saveUser(u"ann", user));
  const auto sent = packs::get<std::vector<uint8_t>>(prefs::itemAt(prefs::child(user, kFieldValues), 1), kValue);
  ASSERT_TRUE(sent);
  char plain[64];
  int32_t length = sizeof plain;
  ASSERT_TRUE(uscDecryptText(0, OwnedHandle::copyOf(*sent).get(), plain, &length));
  EXPECT_EQ(std::string(plain, length), "sécret");
}

TEST(AuthenticationManager, RelaysEventsOnlyWhileItLives) {
  const auto server = makeObject<NiceMock<Authenticator>>();
  CInterfacePtr<INotifyAuthenticator> events;
  ON_CALL(*server, addListener).WillByDefault([&](const IID&, IUnknown* sink) {
    events = queryInterface<INotifyAuthenticator>(sink);
    return S_OK;
  });
  CXString heard;
  const auto onRenamed = [](void* text, const CXString& from, const CXString& to) {
    *static_cast<CXString*>(text) += from + to;
  };
  const auto listener = makeObject<CNotifyAuthenticator>(Delivery::kDirect, &heard, nullptr, nullptr, nullptr, nullptr,
                                                         nullptr, nullptr, nullptr, nullptr, nullptr, +onRenamed);
  ASSERT_EQ(listener->registerTo(static_cast<IAuthenticationManager*>(server.get())), S_OK);

  auto manager = makeObject<CAuthenticationManager>();
  ASSERT_TRUE(manager->initialize(nullptr, server, u"root", true));
  manager->registerListener(listener);
  events->roleRenamed(u"a", u"b");
  manager.release();
  events->roleRenamed(u"c", u"d");
  EXPECT_EQ(heard, u"ab");
}

}  // namespace
