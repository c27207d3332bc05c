// Cataloging leaves alone what a colleague has at hand.
#include <filesystem>
#include <functional>
#include <map>

#include "base/pack/pack.h"
#include "base/values/pack_access.h"
#include "cataloging/run/asset_helpers.h"
#include "cataloging/run/cataloger.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/users/permission_names.h"
#include "model/fields/layout_table.h"
#include "model/server/server.h"
#include "operations/references/xml_asset_ref.h"
#include "operations/saving/related_records.h"
#include "operations/selection/selection_helper.h"
#include "services/users/authentication_manager.h"
#include "services/users/cached_properties.h"
#include "tests/served/client_program.h"
#include "tests/served/server_with_users.h"
#include "tests/support/central_folder.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"
#include "tests/support/versioning_stores.h"

namespace {

using namespace record_field_uid;

// Combines a server that has user accounts with a model in the test itself, so several users can
// work on one catalog from here.
class ColleaguesWork : public ServerWithUsers, public StartedModel {
 protected:
  // Opens the first catalog the server lists. It uses EXPECT because ASSERT cannot leave a
  // function that returns a value.
  static CRefPtr<CCatalogCollection> open(CServer* server) {
    int32_t id = 0;
    CRefPtr<CCatalogCollection> catalog;
    EXPECT_TRUE(server->getIndDatabaseInfo(0, &id, nullptr, nullptr, nullptr, nullptr) &&
                server->openCatalogByID(id, nullptr, catalog.out()))
        << pendingErrorCode();
    return catalog;
  }
  // Adds the two fields that mark a record as checked out: the reference to the working copy and
  // the name of who has it. A failed ASSERT ends just this function, so callers wrap it in
  // ASSERT_NO_FATAL_FAILURE.
  static void addCheckOutFields(CServer* server) {
    const auto catalog = open(server);
    const auto layout = layoutOf(catalog->peekICatalog(), LayoutKind::kRecords);
    ASSERT_OK(layout->createField(kCheckOutAsset, u"Copy", {BaseType::kData, {}}));
    ASSERT_OK(layout->createField(kCheckOutUser, u"By", {BaseType::kString, {}}));
    // Choosing the kind of index comes first, then building it for the records that exist.
    ASSERT_OK(layout->setIndexKind(kCheckOutUser, index_bits::kWholeValue));
    ASSERT_OK(layout->buildIndex(kCheckOutUser, index_bits::kWholeValue, nullptr, false));
    catalog->reset();
  }
};

// Bob catalogs a file that is Ann's working copy of a record. That must neither check her
// unfinished work in nor change either file.
TEST_F(ColleaguesWork, IsNotCheckedInWithTheFolderOfItsWorkingCopy) {
  becomeClientProgram();
  folder_.write("plans/plan.txt", "first");
  makeCatalog("Team", "plans");
  ASSERT_NO_FATAL_FAILURE(start());
  const auto administrator = logOn();
  ASSERT_NO_FATAL_FAILURE(addCheckOutFields(administrator));
  const auto ann = addUser("ann");
  const auto bob = addUser("bob");
  const auto inUse = open(ann);
  CInterfacePtr<IAssetTag> record;
  // plan.txt is the only file the catalog was made from, so its record has ID 1.
  ASSERT_TRUE(inUse->getAssetTagByID(1, record.out()));
  CAppEnv* env = nullptr;
  CRefPtr<CPictaraSession> session;
  ASSERT_TRUE(bob->getPictaraSession(session.out()) && session->getAppEnv({}, &env));
  const auto access = [&](const std::string& path) {
    CInterfacePtr<IAssetAccess> asset;
    EXPECT_OK(env->assetStoreMgr->CreateFileAssetAccess(path, asset.out()));
    return asset;
  };
  const auto copy = access(folder_.write("share/plan.txt", "half done"));
  // The field holds a saved reference, not a path, so the copy is turned into the same form here.
  const auto reference = cataloging::saveAsset(cataloging::assetOf(env, copy));
  const auto values = record.as<IAssetInformation>();
  // Puts the record into the checked-out state by hand, without a check-out. Saving it is what
  // lets Bob's connection see that state.
  ASSERT_OK(values->setString(kCheckOutUser, u"ann"));
  ASSERT_OK(values->setBinary(kCheckOutAsset, reference->data(), static_cast<uint32_t>(reference->size())));
  ASSERT_OK(record->saveRecord());

  const auto catalog = open(bob);
  {
    // Watches the original for new versions, and lives only as long as this block, so it is gone
    // before the catalogs are closed.
    const VersioningStores versions(env, access(folder_ / "plans/plan.txt"));
    const ErrorKeeper unseen;
    CInterfacePtr<IAssetAccessCollection> assets;
    ASSERT_TRUE(duGetIAssetAccessCollection(copy, assets.out()));
    // The result is left unchecked on purpose: what counts is what happened to the files and the
    // versions.
    CCataloger(env, catalog->peekICatalog(), catalog->peekICategories())
        .CatalogAssets(nullptr, assets, {}, 0, nullptr, nullptr, CCataloger::kNoCategory, false, nullptr);
    // Still the one version from before; a check-in would have added a second.
    EXPECT_EQ(versions.asset->versions.size(), 1u);
  }
  EXPECT_EQ(readTestFile(folder_ / "plans/plan.txt"), "first");
  EXPECT_EQ(readTestFile(folder_ / "share/plan.txt"), "half done");
  // Catalogs go first, then the servers they were opened from.
  for (const auto& each : {catalog, inUse}) each->reset();
  for (const auto& each : {ann, bob, administrator}) each->reset();
  stop();
}

/// Nor with a file that lies at its place on another computer of the same person.
TEST_F(ColleaguesWork, IsCheckedInWhereItWasCheckedOut) {
  becomeClientProgram();
  folder_.write("plans/plan.txt", "first");
  // Writing any file into it makes the folder exist, so that it can take the working copy.
  folder_.write("home/keep", "");
  folder_.write("laptop/plan.txt", "private");
  makeCatalog("Team", "plans");
  ASSERT_NO_FATAL_FAILURE(start());
  const auto administrator = logOn();
  ASSERT_NO_FATAL_FAILURE(addCheckOutFields(administrator));
  const auto ann = addUser("ann");
  const auto catalog = open(ann);
  CAppEnv* env = nullptr;
  CRefPtr<CPictaraSession> session;
  CInterfacePtr<IAssetAccess> plan;
  CInterfacePtr<IAssetAccess> home;
  ASSERT_TRUE(ann->getPictaraSession(session.out()) && session->getAppEnv({}, &env));
  ASSERT_OK(env->assetStoreMgr->CreateFileAssetAccess(folder_ / "plans/plan.txt", plan.out()));
  ASSERT_OK(env->assetStoreMgr->CreateFileAssetAccess(folder_ / "home", home.out()));
  // Optional so that it can be ended by hand further down, before the catalog and the server are
  // let go.
  std::optional<VersioningStores> versions(std::in_place, env, plan);
  const std::vector<int32_t> ids{1};
  // Makes a new helper for each operation, always on record 1 and with "home" as the folder for
  // working copies.
  const auto records = [&] {
    return CSelectionHelper(session, env, catalog->peekICatalog(), catalog->peekIAssetTagCollection(),
                            catalog->peekICategories(), &ids, home, false);
  };
  ASSERT_TRUE(records().CheckOutSelectedAssets()) << pendingErrorCode();
  ASSERT_TRUE(std::filesystem::exists(folder_ / "home/plan.txt"));

  const std::string id = folder_.write("id", "another computer");
  // Plays the other computer. unshare -rm gives the shell its own mounts and the rights to make
  // them, unseen by the rest of the system. There another machine ID covers /etc/machine-id and
  // "laptop" covers "home", so home/plan.txt has the same path as the working copy but holds
  // "private". Then the driver adds that file.
  Program adding({"/usr/bin/env", "CATALOG_USER=ann", "CATALOG_PASSWORD=pw", "/usr/bin/unshare", "-rm", "sh", "-c",
                  "mount --bind \"$1\" /etc/machine-id && mount --bind \"$2\" \"$3\" && echo mounted && "
                  "exec \"$4\" add \"$5\" \"$3/plan.txt\"",
                  "sh", id, folder_ / "laptop", folder_ / "home", CATALOG_DRIVER, served("Team")});
  const Words lines = adding.lines();
  adding.waitForEnd();
  // Some systems do not allow such mounts. The shell then stops before "mounted", and the check of
  // its output is left out.
  const bool mayMount = !lines.empty() && lines[0] == "mounted";
  if (mayMount) {
    // "A" stands for a record of its own: the file was added, not checked in over the one that is
    // checked out.
    EXPECT_EQ(lines, (Words{"mounted", "A\tplan.txt"}));
  }
  // Editors put a new file in its place.
  std::filesystem::rename(folder_.write("draft", "second"), folder_ / "home/plan.txt");
  const CXString user = u"ann";
  // On the right computer the same path is the working copy, even though the file there was
  // replaced since the check-out.
  EXPECT_TRUE(records().CheckInSelectedAssets(env, &user, &user, false)) << pendingErrorCode();
  // "second" comes from the working copy; "private" would mean that the other computer's file had
  // been taken.
  EXPECT_EQ(readTestFile(folder_ / "plans/plan.txt"), "second");
  versions.reset();
  catalog->reset();
  for (const auto& each : {ann, administrator}) each->reset();
  stop();
  // Comes last because it leaves the test: the check-in is still tested and the server is stopped
  // even where mounting is not allowed.
  if (!mayMount) GTEST_SKIP() << "may not mount";
}

// A link made by hand has to survive when the document is read again and its own references have
// changed.
TEST_F(ColleaguesWork, StaysRelatedToADocumentThatIsReadAgain) {
  becomeClientProgram();
  // Writes the document so that it names one file. A second call overwrites it at the same path
  // with another reference.
  const auto referTo = [&](const std::string& file) {
    return folder_.write("plans/document.eps", "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 10 10\n%%DocumentFiles: " +
                                                   (folder_ / ("plans/" + file)) +
                                                   "\n%%EndComments\nshowpage\n%%EOF\n");
  };
  for (const char* name : {"1.txt", "2.txt", "variant.txt"}) folder_.write(std::string("plans/") + name, "text");
  const std::string path = referTo("1.txt");
  makeCatalog("Team", "plans");
  ASSERT_NO_FATAL_FAILURE(start());
  const auto server = logOn();
  const auto catalog = open(server);
  CAppEnv* env = nullptr;
  CRefPtr<CPictaraSession> session;
  ASSERT_TRUE(server->getPictaraSession(session.out()) && session->getAppEnv({}, &env));

  std::map<CXString, int32_t> ids;
  // Three texts and the document make four records, numbered 1 to 4. Which file got which ID is
  // not relied on, hence the map by name.
  for (int32_t id = 1; id <= 4; ++id) {
    CInterfacePtr<IAssetTag> record;
    ASSERT_TRUE(catalog->getAssetTagByID(id, record.out()));
    ids[cataloging::textOf(record.as<IAssetInformation>(), kRecordName).value_or(CXString())] = id;
  }
  const int32_t document = ids[u"document.eps"];
  const int32_t variant = ids[u"variant.txt"];
  CInterfacePtr<IAssetTag> record;
  ASSERT_TRUE(catalog->getAssetTagByID(document, record.out()));
  // The variant is linked by the user's doing; nothing in the document's text mentions it.
  ASSERT_TRUE(addSubRecord(env, catalog->peekICatalog(), document, variant, u"variant", kVariantRelation));
  // From here on the file names 2.txt, while the record still stems from the reading that found
  // 1.txt.
  referTo("2.txt");
  CInterfacePtr<IAssetAccess> file;
  ASSERT_OK(env->assetStoreMgr->CreateFileAssetAccess(path, file.out()));
  {
    CCataloger cataloger(env, catalog->peekICatalog(), catalog->peekICategories());
    // The update has to be started before an asset can be cataloged in it, and the surrounding
    // block ends the cataloger before the record is looked at.
    EXPECT_TRUE(cataloger.StartUpdatingAssetTags(1, true, false) &&
                cataloger.CatalogAsset(session, record, file, nullptr, true, nullptr, CCataloger::kNoCategory));
  }
  // Fetched again, so that the links are those in the catalog after the update.
  ASSERT_TRUE(catalog->getAssetTagByID(document, record.out()));
  CAssetXRefField links;
  EXPECT_TRUE(links.initFromAssetTagField(record, kRelatedSubAssets));
  // The variant shows that the link made by hand was kept, and 2.txt that the new reference was
  // taken up.
  for (const int32_t id : {variant, ids[u"2.txt"]}) EXPECT_TRUE(links.findAssetXRef({}, id)) << id;
  catalog->reset();
  server->reset();
  stop();
}

// A user who may create records but not change them catalogs a file that has changed. The central
// copy must stay as it is until somebody with more rights does the same.
TEST_F(ColleaguesWork, StaysInTheCentralFolderWhenSomebodyElseMayOnlyAdd) {
  becomeClientProgram();
  folder_.write("others/a.txt", "text");
  const std::string central = folder_ / "central/plan.txt";
  const std::string plan = folder_.write("plans/plan.txt", "first");
  // Made from another folder, so plan.txt is not in the catalog until the first add.
  makeCatalog("Team", "others");
  ASSERT_NO_FATAL_FAILURE(start());
  // Catalogs plan.txt as the given user, over a catalog opened for this run alone. prepare, if
  // given, runs after the catalog is open and before anything is cataloged.
  const auto add = [&](CServer* server, const std::function<void(CAppEnv*, ICatalog*)>& prepare = {}) {
    const auto catalog = open(server);
    CAppEnv* env = nullptr;
    CRefPtr<CPictaraSession> session;
    CInterfacePtr<IAssetAccess> file;
    CInterfacePtr<IAssetAccessCollection> assets;
    ASSERT_TRUE(server->getPictaraSession(session.out()) && session->getAppEnv({}, &env));
    if (prepare) prepare(env, catalog->peekICatalog());
    ASSERT_OK(env->assetStoreMgr->CreateFileAssetAccess(plan, file.out()));
    ASSERT_TRUE(duGetIAssetAccessCollection(file, assets.out()));
    const ErrorKeeper unseen;
    CCataloger(env, catalog->peekICatalog(), catalog->peekICategories())
        .CatalogAssets(nullptr, assets, {}, 0, nullptr, nullptr, CCataloger::kNoCategory, false, nullptr);
    catalog->reset();
  };
  const auto administrator = logOn();
  // Only this first run sets the central folder; the later ones pass no prepare.
  add(administrator, [&](CAppEnv* env, ICatalog* catalog) { setCentralFolder(env, catalog, folder_ / "central"); });
  ASSERT_EQ(readTestFile(central), "first");

  CRefPtr<CAuthenticationManager> users;
  CInterfacePtr<IPack> role;
  CInterfacePtr<IPack> permissions;
  // Rights to open, view and create, and to use the handling sets, but none to change a record
  // that is there. The numbers pair each name with an entry of the list of IDs below, which here
  // takes in all five.
  const CCachedProperties::NameMap rights = {{permission::kOpenCatalog, 1},
                                             {permission::kViewRecords, 2},
                                             {permission::kViewCategories, 3},
                                             {permission::kCreateRecords, 4},
                                             {u"$CanAccessAllAssetHandlingSets", 5}};
  const CCachedProperties::IDs all{1, 2, 3, 4, 5};
  // The role holds for the catalogs in this list, which is just "Team".
  Pack names = Pack::list();
  names.appendString(u"Team");
  const auto catalogs = newPack(names.bytes());
  // The role has to be saved under its name before addUser can give it to somebody.
  ASSERT_TRUE(CAuthenticationManager::getAuthenticationManager(administrator, users.out()) &&
              users->createRole(u"Scanners", role.out()) &&
              CCachedProperties::buildProperties(rights, &all, nullptr, permissions.out()) &&
              packs::put(role, "Cata"_fcc, catalogs.get()) && packs::put(role, "Perm"_fcc, permissions.get()) &&
              users->saveRole(u"Scanners", role))
      << pendingErrorCode();
  const auto scanner = addUser("sue", "Scanners");
  folder_.write("plans/plan.txt", "changed");
  add(scanner);
  // The source now reads "changed", but replacing the central copy would alter a record that this
  // user may only look at.
  EXPECT_EQ(readTestFile(central), "first");
  add(administrator);
  // The same call with the same file succeeds for the administrator, so it was the missing right
  // that held the copy back before.
  EXPECT_EQ(readTestFile(central), "changed");
  users->reset();
  for (const auto& each : {scanner, administrator}) each->reset();
  stop();
}

}  // namespace
