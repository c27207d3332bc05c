#include "base/settings/prefs.h"
#include "base/values/pack_access.h"
#include "interfaces/options/option_keys.h"
#include "model/session/app_env.h"
#include "services/pack/ref_pack.h"
#include "services/utilities/option_path.h"
#include "tests/support/started_model.h"

namespace {

class Session : public testing::Test, public StartedModel {};

TEST_F(Session, ExitClosesWhatIsStillHeldAndTheModuleStartsAgain) {
  const TempFolder folder;
  const CRefPtr<CPictaraSession> held = session;
  CRefPtr<CCatalogCollection> collection;
  ASSERT_TRUE(held->newCatalogCollection(folder / "New.kcf", collection.out())) << pendingErrorCode();

  CPictara::exitModule();
  CXString name;
  EXPECT_EQ(errorOfCall(held->getLoginName(&name)), 0);
  EXPECT_EQ(errorOfCall(collection->findAll()), 45231);
  EXPECT_EQ(errorOfCall(makeObject<CPictaraSession>()->initialize(0, nullptr, nullptr)), 37);
  openTestCatalog(folder / "New.kcf")->closeCatalog();

  ASSERT_TRUE(CPictara::initModule());
  EXPECT_TRUE(CPictara::peekLocalPictaraSession()->getLoginName(&name) && !name.isEmpty());
}

TEST_F(Session, FollowsEveryChangeThatAnotherSessionStores) {
  const auto other = makeObject<CPictaraSession>();
  CXString id;
  ASSERT_TRUE(other->initialize(0, nullptr, nullptr) && other->getUserUID(&id));
  const CXString path = getApplicationOptionsPath(id) + optionsPathStep(option_key::kGeneralGroup);
  uint32_t seen = kOptionsNeverRead;
  ASSERT_TRUE(session->preferencesHaveChanged(seen));

  for (const uint32_t value : {5u, 6u}) {
    EXPECT_FALSE(session->preferencesHaveChanged(seen));
    ASSERT_TRUE(other->saveOptionsPack(path, packs::record("DACl"_fcc, value)));
    EXPECT_TRUE(session->preferencesHaveChanged(seen));
    CInterfacePtr<IPack> general;
    ASSERT_TRUE(session->getOptionsPack(path, general.out()));
    EXPECT_EQ(packs::find<uint32_t>(general, "DACl"_fcc), value);
    EXPECT_EQ(CPrefs().getPrefInteger("{DF77F946-E1DA-47f0-870D-2E59AA8B49E7}", 0), value);
  }
}

TEST_F(Session, OneTemporaryPackAtATimeHidesTheOptions) {
  CInterfacePtr<IPack> sets;
  ASSERT_TRUE(session->setTempOptionsPack(rpkNewRec()));
  EXPECT_FALSE(session->setTempOptionsPack(rpkNewRec()));
  EXPECT_EQ(errorOfCall(session->getOptionsPack("/SSET", sets.out())), 52013);
  EXPECT_TRUE(session->resetOptionsPack());
  EXPECT_FALSE(session->resetOptionsPack());
  EXPECT_TRUE(session->getOptionsPack("/SSET", sets.out()));
}

TEST_F(Session, CompletesOneEnvironmentForEachSet) {
  CXString name;
  CAppEnv* first = nullptr;
  CAppEnv* second = nullptr;
  ASSERT_TRUE(session->getAppEnv({}, CXString(), &name, &first, true));
  EXPECT_TRUE(first->options && !first->filterMgr);
  ASSERT_TRUE(session->getAppEnv(name, &second)) << pendingErrorCode();
  EXPECT_TRUE(first == second && first->filterMgr && first->assetStoreMgr);
  name.toUpper();
  ASSERT_TRUE(session->getAppEnv(name, CXString(), nullptr, &second, true)) << pendingErrorCode();
  EXPECT_NE(first, second) << "another set may have this name";
}

TEST_F(Session, SetupOfAModuleLeavesTheUsersOptionsInForce) {
  const auto options = newRecordPack();
  CInterfacePtr<IPack> changed;
  EXPECT_FALSE(session->showModuleSetupDlg(options, GUID::generate(), changed.out()));
  EXPECT_TRUE(packs::has(options, "SOpt"_fcc));
  EXPECT_FALSE(session->isTempOptionsPackSet());
}

}  // namespace
