// What is cataloged into a served catalog gets one record each.
#include "base/error/error_state.h"
#include "base/values/pack_access.h"
#include "cataloging/actions/action_cataloger.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/workers/cataloger_manager.h"
#include "interfaces/assets/asset_access.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/server/server.h"
#include "model/session/app_env.h"
#include "model/session/pictara.h"
#include "operations/references/xml_asset_ref.h"
#include "services/sets/asset_handling_sets.h"
#include "services/values/asset_collections.h"
#include "tests/served/server_fixture.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"

namespace {

using testing::ElementsAre;

class AddedAssets : public ServerFixture, public StartedModel {
 protected:
  // The one photo is a record of "Team" before a test adds anything, so it counts in the totals
  // below.
  void SetUp() override {
    copies("photos", 1);
    makeCatalog("Team", "photos");
    ASSERT_NO_FATAL_FAILURE(start());
  }
};

// The same path is cataloged twice, the second time with a new scene in front of the old ones. A
// match by position would give the new scene the record of the red one.
TEST_F(AddedAssets, ANewSceneTakesNoRecordOfAnotherOne) {
  // Makes a video with one plain scene of two seconds per letter, then catalogs it with its
  // scenes. "rw" becomes
  // color=red:176x144:25:2[s0];color=white:176x144:25:2[s1];[s0][s1]concat=n=2. A letter other
  // than r and w gives gray.
  const auto add = [&](const std::string& colors) {
    std::string sources;
    std::string inputs;
    int count = 0;
    for (const char letter : colors) {
      const std::string color = letter == 'r' ? "red" : letter == 'w' ? "white" : "gray";
      const std::string label = "[s" + std::to_string(count++) + "]";
      sources += "color=" + color + ":176x144:25:2" + label + ";";
      inputs += label;
    }
    // -y lets the second video replace the first under the same name, and -nostdin keeps ffmpeg
    // from reading the test's input.
    runTool({"ffmpeg", "-nostdin", "-v", "error", "-y", "-f", "lavfi", "-i",
             sources + inputs + "concat=n=" + std::to_string(count), folder_ / "a.mp4"});
    return run({"add", served("Team"), "--set", "Standard with Video Scenes", folder_ / "a.mp4"});
  };
  // One line for the file and one for each of its two scenes.
  EXPECT_EQ(add("rw").size(), 3u);
  // Gray is new and gets the only added record. Red and white have moved from places 1 and 2 to 2
  // and 3 and are updated in their own records.
  EXPECT_THAT(add("grw"), ElementsAre("U\ta.mp4", "A\ta.mp4 - Scene 1", "U\ta.mp4 - Scene 2", "U\ta.mp4 - Scene 3"));
  stop();
}

// Two documents name each other and a third names itself, so following the references without
// noticing what was already met would never end or would add records twice.
TEST_F(AddedAssets, DocumentsMayReferToEachOther) {
  for (const auto& [name, other] : {std::pair("a.eps", "b.eps"), {"b.eps", "a.eps"}, {"c.eps", "c.eps"}}) {
    folder_.write(std::string("plans/") + name, "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 10 10\n%%DocumentFiles: " +
                                                    (folder_ / ("plans/" + std::string(other))) +
                                                    "\n%%EndComments\nshowpage\n%%EOF\n");
  }
  CRefPtr<CServer> server;
  CRefPtr<CCatalogCollection> catalog;
  CRefPtr<CPictaraSession> session;
  CRefPtr<CAssetHandlingSets> sets;
  CAppEnv* env = nullptr;
  int32_t id = 0;
  // Each step needs what the one before it filled in, and && stops at the first that fails, whose
  // error is then printed. The set "Eager" has referenced assets cataloged along with the document
  // that names them.
  ASSERT_TRUE(
      CServer::connectToServer(address_, kAdministrator, kPassword, nullptr, server.out()) &&
      server->getIndDatabaseInfo(0, &id, nullptr, nullptr, nullptr, nullptr) &&
      server->openCatalogByID(id, nullptr, catalog.out()) && server->getPictaraSession(session.out()) &&
      CAssetHandlingSets::createAssetHandlingSets(session, false, sets.out()) &&
      sets->createSet(u"Eager", false, packs::record(handling_key::kCatalogMissingReferencedAssets, int32_t{1})) &&
      session->getAppEnv(u"Eager", &env))
      << pendingErrorCode();
  CInterfacePtr<IAssetAccess> folder;
  CInterfacePtr<IAssetAccessCollection> assets;
  ASSERT_OK(env->assetStoreMgr->CreateFileAssetAccess(folder_ / "plans", folder.out()));
  // Turns the folder into the collection that CatalogAssets takes, so the documents are reached
  // through the folder as well as through each other.
  ASSERT_TRUE(duGetIAssetAccessCollection(folder, assets.out()));
  EXPECT_TRUE(CCataloger(env, catalog->peekICatalog(), catalog->peekICategories())
                  .CatalogAssets(nullptr, assets, {}, 0, nullptr, nullptr, CCataloger::kNoCategory, false, nullptr));
  // The catalog is let go before the server it came from.
  catalog->reset();
  server->reset();
  // The photo and three documents: 1 + 3 = 4, each document once however often it was referred to.
  EXPECT_EQ(run({"list", served("Team")}).size(), 4u);
  stop();
}

TEST_F(AddedAssets, AnActionCatalogsAllOfItsResultsWhicheverOfThemFails) {
  CRefPtr<CServer> server;
  CRefPtr<CMultiCatalogCollection> window;
  CRefPtr<CPictaraSession> session;
  CAppEnv* env = nullptr;
  CListOf<int32_t> ids;
  int32_t id = 0;
  // The catalog is added to the window by its ID, as the action below works on the window's
  // collection and not on a single catalog.
  ASSERT_TRUE(CServer::connectToServer(address_, kAdministrator, kPassword, nullptr, server.out()) &&
              server->getIndDatabaseInfo(0, &id, nullptr, nullptr, nullptr, nullptr) && ids.append(id) &&
              server->newMultiCatalogCollection(window.out()) && window->addRemoteDatabases(ids) &&
              server->getPictaraSession(session.out()) && session->getAppEnv({}, &env));
  const auto results = makeObject<CAssetCollection2>();
  for (const char* name : {"first.txt", "gone.txt", "last.txt"}) {
    CInterfacePtr<IAssetAccess> file;
    ASSERT_OK(env->assetStoreMgr->CreateFileAssetAccess(folder_.write(name, name), file.out()));
    results->Append(file);
  }
  // Removed only after its access is in the collection, so the second of three results fails and
  // the last one shows whether the run goes on.
  std::filesystem::remove(folder_ / "gone.txt");
  const auto action = CActionCataloger::createActionCataloger(session, window->peekIAssetTagSuperCollection());
  const ErrorKeeper unseen;
  // "CatN" names the catalog that takes the results. One missing file makes the whole action
  // report failure, even though the others are cataloged.
  EXPECT_EQ(action->RunAction(results, packs::record("CatN"_fcc, CXString(u"Team")).as<IPackSDK>(), false, nullptr),
            E_FAIL);
  EXPECT_NE(SavedError::take().code(), 0);
  // The server would wait for its idle worker.
  CPictara::g_catalogerManager.closeCatalogers(address_, kAdministrator);
  window->reset();
  server->reset();
  // The photo, first.txt and last.txt.
  EXPECT_THAT(run({"list", served("Team")}), testing::SizeIs(3));
  stop();
}

}  // namespace
