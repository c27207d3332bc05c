/*
 * Tests the options manager through its interfaces and the files it leaves on disk. Small helpers
 * open a manager, read sets back by path and build lists of them; to see what was stored, a test
 * opens another manager or a second process, or reads the files itself. The RemoteOptions tests
 * send requests as the user bob straight to the manager's message sink, without a network. Lists
 * are compared whole and in order, so a test needs options folders without leftovers.
 */
#include "interfaces/options/options_mgr.h"

#include <set>
#include <thread>

#include "access/access_error.h"
#include "access/options/option_files.h"
#include "access/options/options_mgr.h"
#include "base/values/pack_access.h"
#include "interfaces/network/target.h"
#include "interfaces/users/permission_names.h"
#include "platform/system/file_system.h"
#include "services/utilities/identifiers.h"
#include "services/utilities/option_path.h"
#include "tests/support/program_with_user.h"
#include "tests/support/results.h"
#include "tests/support/second_process.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_user.h"

using namespace option_key;
namespace request_key = options_request_key;

namespace {

using PackPtr = CInterfacePtr<IPack>;
using Manager = CInterfacePtr<IOptionsMgr>;
using Names = std::vector<CXString>;

constexpr FourCC kValue = "Valu"_fcc;
constexpr FourCC kViews = set_kind::kRecordView;
// Has characters that mean something in option paths and in XML. A bare carriage return would come
// back from an XML parser as a line feed, so it has to be written in another way.
constexpr char16_t kAwkward[] = u"a/[b]: \\<&ü>\r ";

// An empty user name stands for the local user, so his options are read before the manager is
// handed out.
Manager openManager() {
  const auto manager = createInstance<IOptionsMgr>(CLSID_OptionsMgr);
  PackPtr options;
  EXPECT_OK(manager->getOptions({}, options.out(), nullptr));
  return manager;
}

CXString ownKey() { return getUserUIDByName(getLocalUserName()); }
CXString ownPath(const CXString& rest) { return getUserOptionsPath(ownKey()) + rest; }
std::string ownFolder() { return *options::folderOf(options::Owner::kUser, ownKey()); }

PackPtr packAt(const Manager& manager, const CXString& path) {
  PackPtr pack;
  manager.as<IOptionsMgr2>()->getOptionAtPath(path, pack.out());
  return pack;
}

Names namesIn(IPack* list) {
  Names names;
  const packs::LockedBytes locked(list);
  for (const PackItem& set : locked.view()) names.push_back(*set.value.getString(kSetName));
  return names;
}

// Marks each set as the default, which is more than a list may keep; the import test relies on it
// to see the surplus marks cleared.
PackPtr listOf(const Names& names, int32_t value = 1) {
  const auto list = newListPack();
  for (const CXString& name : names) list->listAppendPack(packs::record(kSetName, name, kValue, value, kIsDefault, 1));
  return list;
}

const ProcessStep kSeeSets("seeSets", [](const StepArguments&) {
  const Manager manager = openManager();
  EXPECT_EQ(namesIn(packAt(manager, ownPath(u"/RCVW"))), (Names{u"copy", kAwkward}));
  EXPECT_EQ(namesIn(packAt(manager, u"/SSET/RCVW")), Names{u"shared"});
  EXPECT_EQ(namesIn(packAt(manager, u"/SSET/PrtS")), Names{});
  EXPECT_EQ(packs::get<int32_t>(packAt(manager, ownPath(u"/MLRU")), kValue), 9);
});

TEST(OptionsMgr, ANewProcessSeesTheSameFromCachesAndFromXML) {
  Manager manager = openManager();
  // XML 1.0 allows neither this control character nor half a surrogate pair, so the value has to
  // be encoded; xmllint checks the outcome below.
  const auto set = packs::record(kValue, u"not allowed in XML: \x01\xDC80");
  ASSERT_OK(manager->newSet({}, kViews, u"shared", true, set));
  ASSERT_OK(manager->newSet({}, kViews, u"own", false, set));
  // A name cannot be both private and shared: `own` exists as a private set, so a shared one is
  // refused.
  EXPECT_FAILS(manager->newSet({}, kViews, u"own", true, set), OptionsError::kSetNameInUse);
  ASSERT_OK(manager->copySet({}, kViews, u"shared", u"copy", false));
  ASSERT_OK(manager->renameSet({}, kViews, u"own", kAwkward));
  ASSERT_OK(manager->newSet({}, set_kind::kPrint, u"last", true, set));
  ASSERT_OK(manager->deleteSet({}, set_kind::kPrint, u"last"));
  ASSERT_OK(manager->setLRU({}, packs::record(kValue, 9)));
  manager.release();

  EXPECT_TRUE(kSeeSets.run());
  // The first run could use the caches. Now one is missing and one is damaged, so the second run
  // has to get the same from the XML files.
  ASSERT_TRUE(platform::removeFile(ownFolder() + "/RecordViewSets.pack"));
  writeTestFile(ownFolder() + "/LRU.pack", "reco damaged");
  EXPECT_TRUE(kSeeSets.run());
  runTool({"xmllint", "--noout", ownFolder() + "/RecordViewSets.xml"});
}

TEST(OptionsMgr, AnUnreadableFileIsKeptAndItsBackupUsedAndTheUserHearsOfIt) {
  ASSERT_OK(openManager()->newSet({}, kViews, u"saved", true, newRecordPack()));
  const std::string file = options::sharedFolder() + "/RecordViewSets";
  writeTestFile(file + ".xml.bak", readTestFile(file + ".xml"));
  writeTestFile(file + ".xml", "<broken");
  // With the cache in place the broken XML might not be looked at.
  platform::removeFile(file + ".pack");
  ProgramWithUser program;
  EXPECT_EQ(namesIn(packAt(openManager(), u"/SSET/RCVW")), Names{u"saved"});
  EXPECT_EQ(readTestFile(file + ".xml.damaged"), "<broken");
  std::string told;
  // Plays the user: each tick keeps the first text it finds and closes the box, so that a program
  // waiting in it can go on.
  gui::Timer user([&] {
    if (told.empty()) told = openMessageBoxText();
    dismissMessageBox();
  });
  user.start(std::chrono::milliseconds(20));
  EXPECT_TRUE(program.runUntil([&] { return !told.empty(); }));
  EXPECT_THAT(told, testing::HasSubstr(file + ".xml.damaged"));
}

TEST(OptionsMgr, WorksWhereItsFolderCannotBeMade) {
  const std::string folder = platform::parentPath(options::sharedFolder());
  ASSERT_TRUE(platform::createFolders(platform::parentPath(folder)));
  // A plain file where the parent folder belongs makes it impossible to create anything below it.
  // Reading must still give an empty list.
  writeTestFile(folder, "in the way");
  EXPECT_EQ(namesIn(packAt(openManager(), u"/SSET/RCVW")), Names{});
}

TEST(OptionsMgr, ReadsAFileThatIsRestoredWithItsOldTimeOrCopiedAlongWithTheCacheOfItsFormerText) {
  constexpr platform::Timestamp kTime{.seconds = 1'000'000'000};
  ASSERT_OK(openManager()->newSet({}, kViews, u"before", true, newRecordPack()));
  const std::string file = options::sharedFolder() + "/RecordViewSets";
  const std::string backup = readTestFile(file + ".xml");
  ASSERT_OK(openManager()->renameSet({}, kViews, u"before", u"after"));
  const std::string edited = readTestFile(file + ".xml");
  writeTestFile(file + ".xml", backup);
  // The text is now older than the cache, which still holds `after`. A check that rereads only
  // newer files would miss the change.
  ASSERT_TRUE(platform::setFileTimes(file + ".xml", kTime, std::nullopt));
  EXPECT_EQ(namesIn(packAt(openManager(), u"/SSET/RCVW")), Names{u"before"});

  writeTestFile(file + ".xml", edited);
  // The reverse case: the cache was last made from `before`, the text says `after` and both get
  // the same time, so the times cannot tell that they differ.
  for (const char* ending : {".xml", ".pack"}) {
    ASSERT_TRUE(platform::setFileTimes(file + ending, kTime, std::nullopt));
  }
  EXPECT_EQ(namesIn(packAt(openManager(), u"/SSET/RCVW")), Names{u"after"});
}

const ProcessStep kSaveForEver("saveForEver", [](const StepArguments&) {
  const Manager manager = openManager();
  for (int32_t value = 0;; ++value) {
    manager.as<IOptionsMgr2>()->setOptionAtPath(u"/SSET/RCVW", listOf(Names(200, u"set"), value));
    manager.as<IOptionsMgr4>()->flush();
  }
});

TEST(OptionsMgr, SurvivesAKillDuringSaves) {
  const std::string cache = options::sharedFolder() + "/RecordViewSets.pack";
  for (int round = 0; round < 4; ++round) {
    // A cache left by the round before would count as present. Without it, the first wait shows
    // that the new process has finished a save, and the second that another has begun.
    platform::removeFile(cache);
    StepProcess saver = kSaveForEver.start();
    // The cache is missing exactly while a save is under way.
    for (const bool present : {true, false}) {
      while (platform::exists(cache) != present) std::this_thread::yield();
    }
    saver.kill();
    // Either the old or the new list may be found, but it must be whole.
    EXPECT_EQ(packs::count(packAt(openManager(), u"/SSET/RCVW")), 200);
  }
}

TEST(OptionsMgr, ImportsByModeAndKeepsOneDefault) {
  const Manager manager = openManager();
  const auto import = [&](const Names& names, int32_t value, SetMergeMode mode) {
    EXPECT_OK(manager.as<IOptionsMgr5>()->importSettingsSets(packs::record(kViews, listOf(names, value)), mode));
  };
  import({u"A", u"B"}, 1, SetMergeMode::kKeep);
  import({u"A"}, 2, SetMergeMode::kKeep);
  import({u"A", u"A"}, 3, SetMergeMode::kAddAsCopy);
  import({u"B"}, 4, SetMergeMode::kReplace);

  // A and B came with 1. kKeep ignored the 2 for A, kAddAsCopy turned the two sets with 3 into `A
  // 1` and `A 2`, and kReplace gave B the 4 without moving it.
  const auto list = packAt(manager, u"/SSET/RCVW");
  EXPECT_EQ(namesIn(list), (Names{u"A", u"B", u"A 1", u"A 2"}));
  std::vector<int32_t> found;
  const packs::LockedBytes locked(list);
  for (const PackItem& set : locked.view()) {
    found.insert(found.end(), {*set.value.getLong(kValue), *set.value.getLong(kIsDefault)});
  }
  // Pairs of value and default mark, one for each set. Although each import brought marks, only
  // that of A, the first default, remains.
  EXPECT_THAT(found, testing::ElementsAre(1, 1, 4, 0, 3, 0, 3, 0));
}

TEST(OptionsMgr, DeletesACollectionsFileOnlyInItsFolder) {
  const Manager manager = openManager();
  const std::string folder = options::sharedFolder();
  ASSERT_TRUE(options::createFolder(folder + "/Collections"));
  // The second name leads out of the Collections folder, to a file in the folder above. Its set
  // can be deleted, but the file must stay.
  for (const char* file : {"own", "../outside"}) {
    writeTestFile(folder + "/Collections/" + file, "x");
    ASSERT_OK(manager->newSet({}, set_kind::kCollection, u"c", true, packs::record(kCollectionFile, CXString(file))));
    ASSERT_OK(manager->deleteSet({}, set_kind::kCollection, u"c"));
  }
  EXPECT_FALSE(platform::exists(folder + "/Collections/own"));
  EXPECT_TRUE(platform::exists(folder + "/outside"));

  writeTestFile(folder + "/Collections/shared", "x");
  // Two sets name the same file, so deleting one must not take it from the other.
  for (const char16_t* name : {u"owner", u"intruder"}) {
    ASSERT_OK(manager->newSet({}, set_kind::kCollection, name, true, packs::record(kCollectionFile, u"shared")));
  }
  ASSERT_OK(manager->deleteSet({}, set_kind::kCollection, u"intruder"));
  EXPECT_TRUE(platform::exists(folder + "/Collections/shared"));
  // As a folder name, two dots lead to the parent, so more than one role's files would be at
  // stake.
  EXPECT_FAILS(manager.as<IOptionsMgr5>()->deleteRoleFolder(u".."), AccessError::kBadArgument);
}

TEST(OptionsMgr, UsersAreTakenOverFromEarlierFoldersCopiedAndRemoved) {
  const Manager manager = openManager();
  const auto folderOf = [](const char16_t* name) {
    return *options::folderOf(options::Owner::kUser, getUserUIDByName(name));
  };
  const std::string users = options::sharedFolder() + "/../Users";
  const packs::LockedBytes list(listOf({u"old"}));
  // Puts the files in a folder with the plain name `bob`. They must move to the folder that
  // folderOf gives for Bob, as the checks below and at the end show.
  for (const char* stem : {"RecordViewSets", "Collections"}) {
    ASSERT_TRUE(options::writeKind(users + "/bob", stem, list.view()));
  }
  ASSERT_OK(manager.as<IOptionsMgr5>()->copyUserOptions(getUserUIDByName(u"Bob"), getUserUIDByName(u"eve")));
  ASSERT_OK(manager.as<IOptionsMgr4>()->flush());
  EXPECT_FALSE(platform::exists(users + "/bob"));
  const Pack copied = options::loadFolder(folderOf(u"eve"), options::FileOrigin::kForeign);
  EXPECT_EQ(copied.view()[kViews].count(), 1);
  EXPECT_EQ(copied.view()[set_kind::kCollection].count(), 0);

  // What they have saved may still be needed.
  const std::string former = users + "/../Former Users/" + std::string(platform::fileName(folderOf(u"eve")));
  // The first removal moves eve's folder to `former`. The next time that name is taken, so the
  // folder goes to the same name with 1 added.
  for (const std::string& aside : {former, former + "1"}) {
    ASSERT_TRUE(options::writeKind(folderOf(u"eve"), "RecordViewSets", list.view()));
    // The other names could be taken for a step up or for the folder of all users. They are
    // accepted, but the checks that follow show that nothing else goes.
    for (const char16_t* name : {u"eve", u"..", u".", u""}) EXPECT_OK(manager->removeUser(name));
    EXPECT_FALSE(platform::exists(folderOf(u"eve")));
    EXPECT_EQ(options::loadFolder(aside, options::FileOrigin::kForeign).view()[kViews].count(), 1);
  }
  EXPECT_TRUE(platform::exists(folderOf(u"Bob") + "/Collections.xml"));
}

TEST(OptionsMgr, TheMachinesUserKeepsHisSetsUnderANewLoginName) {
  const packs::LockedBytes list(listOf({u"copy", kAwkward}));
  const auto save = [&](const CXString& login) {
    const std::string folder = *options::folderOf(options::Owner::kUser, getUserUIDByName(login));
    EXPECT_TRUE(options::writeKind(folder, "RecordViewSets", list.view()));
    return folder;
  };
  const auto setsAtStart = [] { return namesIn(packAt(openManager(), ownPath(u"/RCVW"))); };
  // Needs a login that exists on the machine and is not the one running the test, so that its
  // folder belongs to someone else.
  const std::string ofOther = save(getLocalUserName() == u"root" ? u"nobody" : u"root");
  const std::string ofPattern = save(kDefaultUserName);
  const std::string former = save(u"no-login-any-more");
  EXPECT_EQ(setsAtStart(), (Names{u"copy", kAwkward}));
  EXPECT_FALSE(platform::exists(former));
  EXPECT_TRUE(platform::exists(ofOther) && platform::exists(ofPattern));

  // He has looked at the program before he copied his files there.
  ASSERT_TRUE(platform::removeTree(ownFolder()));
  // A stored but empty list does not count as having sets, so the former folder is taken over
  // again.
  EXPECT_TRUE(options::writeKind(ownFolder(), "RecordViewSets", packs::LockedBytes(listOf({})).view()));
  save(u"no-login-any-more");
  EXPECT_EQ(setsAtStart(), (Names{u"copy", kAwkward}));
  // Sets of his own stay.
  EXPECT_TRUE(options::writeKind(ownFolder(), "RecordViewSets", packs::LockedBytes(listOf({u"new"})).view()));
  save(u"no-login-any-more");
  EXPECT_EQ(setsAtStart(), Names{u"new"});

  // Nobody can tell whose they are.
  ASSERT_TRUE(platform::removeTree(ownFolder()) && platform::removeTree(ofPattern));
  // With two candidates neither is taken, so the first folder is still there at the end.
  for (const char16_t* login : {u"no-login-any-more", u"nor-this"}) save(login);
  EXPECT_EQ(setsAtStart(), Names{});
  EXPECT_TRUE(platform::exists(former));
}

TEST(OptionsMgr, UsersWithLongNamesHaveFoldersToo) {
  const packs::LockedBytes list(listOf({u"set"}));
  std::set<std::string> folders;
  // Both names have 61 letters and differ only in the last, so a folder name that is cut short
  // must still tell them apart.
  for (const char16_t last : {u'\u0430', u'\u0431'}) {
    const CXString name(std::u16string(60, u'\u0436') + last);
    const std::string folder = *options::folderOf(options::Owner::kUser, getUserUIDByName(name));
    EXPECT_TRUE(options::writeKind(folder, "RecordViewSets", list.view())) << pendingErrorCode();
    EXPECT_TRUE(folders.insert(folder).second) << "it is another user's";
  }
}

// Calls back into the manager from within a notice, first to read and then to remove itself. A
// manager that held a plain lock while calling listeners could hang here.
struct OneTimeListener final : ComObject<INotifyPrefsChanged> {
  HRESULT prefsChanged(const CXString& changed, const CXString& registered) override {
    heard.push_back(registered + u" " + changed);
    EXPECT_TRUE(packAt(manager, changed));
    return queryInterface<INotifyOptionsMgr>(manager)->removeListenerEverywhere(this);
  }

  IOptionsMgr* manager = nullptr;
  Names heard;
};

TEST(OptionsMgr, ListenersMayCallBack) {
  const Manager manager = openManager();
  const auto listener = makeObject<OneTimeListener>();
  listener->manager = manager;
  // The second `/` and `/sset` must not bring further notices, and neither must the path below the
  // changed list.
  for (const char16_t* path : {u"/SSET", u"/", u"/", u"/sset", u"/SSET/RCVW/x"}) {
    ASSERT_OK(manager.as<INotifyOptionsMgr>()->addListener(path, listener));
  }
  ASSERT_OK(manager->newSet({}, kViews, u"one", true, newRecordPack()));
  ASSERT_OK(manager->newSet({}, kViews, u"two", true, newRecordPack()));
  // The listener removes itself during the first call, yet still hears the second, which belongs
  // to the same change. The set `two` is a new change and is no longer heard.
  EXPECT_EQ(listener->heard, (Names{u"/ /SSET/RCVW", u"/SSET /SSET/RCVW"}));
}

struct RemoteOptions : testing::Test {
  RemoteOptions() {
    manager.as<IOptionsMgr2>()->setOptionAtPath(u"/SSET/RCVW", listOf({u"open", u"hidden", u"fixed"}));
    // bob may do anything with `open`, only view `fixed` and not even see `hidden`. All three
    // start with the value 1.
    bob->maySet = [](const CXString& name, SetOperation operation) {
      return name == u"open" || (name == u"fixed" && operation == SetOperation::kView);
    };
  }

  // Each request replaces `reply`, so its value has to be read before the next one is sent.
  HRESULT send(OptionsRequest code, IPack* request) {
    CInterfacePtr<IMessageSink> newSink;
    return manager.as<IMessageSink>()->handleMessage(bob->connection(), static_cast<int32_t>(code), request, nullptr,
                                                     reply.out(), newSink.out());
  }
  HRESULT get(const CXString& path) {
    return send(OptionsRequest::kGetAtPath, packs::record(request_key::kPath, path));
  }
  HRESULT set(const CXString& path, IPack* value) {
    return send(OptionsRequest::kSetAtPath, packs::record(request_key::kPath, path, request_key::kValue, value));
  }
  PackPtr value() { return packs::getPack(reply, request_key::kValue); }
  int32_t sharedValue(const CXString& name) {
    return packs::get<int32_t>(packAt(manager, u"/SSET/RCVW/[SNam]:[" + name + u"]"), kValue).value_or(0);
  }

  Manager manager = openManager();
  CInterfacePtr<TestUser> bob = makeObject<TestUser>(u"bob");
  PackPtr reply;
};

TEST_F(RemoteOptions, AUserReadsNeitherHiddenSetsNorOtherUsers) {
  ASSERT_OK(get(u"/"));
  EXPECT_EQ(namesIn(packs::getPack(packs::getPack(value(), kSharedSets), kViews)), (Names{u"open", u"fixed"}));
  EXPECT_EQ(packs::count(packs::getPack(value(), kUsers)), 1);
  EXPECT_FAILS(get(u"/SSET/RCVW/[SNam]:[hidden]"), AccessError::kNotAllowed);
  EXPECT_FAILS(get(ownPath({})), AccessError::kNotAllowed);
  bob->flags = kUserIsAdministrator;
  EXPECT_OK(get(ownPath({})));
}

TEST_F(RemoteOptions, NoPathOrRequestGetsAroundTheRightsOnSharedSets) {
  // Changes `fixed` and leaves out `hidden`, neither of which bob may do.
  const auto changed = packs::record(kViews, listOf({u"open", u"fixed"}, 2));
  EXPECT_FAILS(set(u"/SSET", changed), AccessError::kNotAllowed);
  EXPECT_FAILS(set(u"/", packs::record(kSharedSets, changed)), AccessError::kNotAllowed);
  EXPECT_FAILS(set(u"/SSET", newRecordPack()), AccessError::kNotAllowed);
  // Would turn `open` into a second `fixed` by writing its name as a plain value.
  EXPECT_FAILS(set(u"/SSET/RCVW/[SNam]:[open]", packs::record(kSetName, u"fixed")), AccessError::kNotAllowed);
  EXPECT_FAILS(set(ownPath(u"/WrkS"), newListPack()), AccessError::kNotAllowed);
  EXPECT_FAILS(send(OptionsRequest::kDeleteSet, packs::record(request_key::kKind, 0, request_key::kName, u"fixed")),
               AccessError::kNotAllowed);

  ASSERT_OK(get(u"/SSET"));
  // What bob read lacks `hidden`; writing it back must be allowed and must not count as deleting
  // that set.
  ASSERT_OK(set(u"/SSET", value()));
  ASSERT_OK(
      send(OptionsRequest::kWriteOptions, packs::record(request_key::kOptions, packs::record(kSharedSets, changed))));
  ASSERT_OK(send(OptionsRequest::kImportSets,
                 packs::record(request_key::kValue, changed, request_key::kMergeMode, SetMergeMode::kReplace)));
  // Writing all options and importing succeed but skip what bob may not change. Only `open` took
  // the 2; `fixed` was in both requests and `hidden` in neither, and each keeps its 1.
  EXPECT_EQ((std::array{sharedValue(u"open"), sharedValue(u"hidden"), sharedValue(u"fixed")}), (std::array{2, 1, 1}));
}

TEST_F(RemoteOptions, PreferenceGroupsNeedTheirPermissionByAnyPath) {
  const CXString application = getApplicationOptionsPath(bob->id);
  const auto general = packs::record("PRSC"_fcc, packs::record(kValue, 1));
  // PRSC lies in the general group but needs the print permission. With the general one alone it
  // is refused by its own path, within its group and within all application options.
  bob->permissions = {permission::kModifyUserSettingsGeneral};
  EXPECT_FAILS(set(application + u"/SOpG/PRSC", general), AccessError::kNotAllowed);
  EXPECT_FAILS(set(application + u"/SOpG", general), AccessError::kNotAllowed);
  EXPECT_FAILS(set(application, packs::record(kGeneralGroup, general)), AccessError::kNotAllowed);
  bob->permissions = {permission::kModifyUserSettingsPrint};
  EXPECT_OK(set(application, packs::record(kGeneralGroup, general)));
}

TEST_F(RemoteOptions, NoValueIsSoDeepThatOthersCouldNotReceiveTheirOptions) {
  PackPtr deep = newRecordPack();
  // Starts at one level and adds kMaxPackDepth - 3; with a limit of 10 the value has 8 levels. It
  // is its place inside the whole options that makes it too deep.
  for (int level = 3; level < kMaxPackDepth; ++level) deep = packs::record(kValue, deep);
  EXPECT_FAILS(set(u"/SSET/WrkS", deep), AccessError::kBadArgument);
  ASSERT_OK(send(OptionsRequest::kReadOptions, nullptr));
  EXPECT_TRUE(Pack::fromBytes(packs::LockedBytes(reply).bytes()));
}

TEST_F(RemoteOptions, AUserWhoCannotBeSavedCostsNoOtherAndIsTriedAgainWhenIdle) {
  const std::string bobsFolder = *options::folderOf(options::Owner::kUser, bob->id);
  ASSERT_OK(send(OptionsRequest::kWriteRecentValues, packs::record(request_key::kRecentValues, listOf({u"x"}))));
  ASSERT_OK(manager->setLRU({}, packs::record(kValue, 1)));
  // Recent values are not saved at once, or this name would already be taken by a file. The folder
  // keeps flush from writing bob's file, while the local user's must still be written.
  ASSERT_TRUE(options::createFolder(bobsFolder + "/LRU.xml"));
  EXPECT_EQ(manager.as<IOptionsMgr4>()->flush(), E_FAIL);
  uerIgnoreError();
  EXPECT_TRUE(platform::exists(ownFolder() + "/LRU.xml"));

  // Takes the whole folder, so the idle call has to make it again and save what flush could not.
  platform::removeTree(bobsFolder);
  bool worked = false;
  ASSERT_OK(manager.as<INotifyIdle>()->onIdle(&worked));
  EXPECT_TRUE(worked);
  EXPECT_TRUE(platform::exists(bobsFolder + "/LRU.xml"));
}

TEST_F(RemoteOptions, AChangeFailsOnlyIfItsOwnFileCannotBeWritten) {
  const std::string folder = *options::folderOf(options::Owner::kUser, bob->id);
  bob->maySet = [](const CXString&, SetOperation) { return true; };
  ASSERT_TRUE(options::createFolder(folder));
  ASSERT_OK(get(u"/"));
  const auto add = [&](int32_t kind, const CXString& name) {
    return send(OptionsRequest::kNewSet,
                packs::record(request_key::kKind, kind, request_key::kName, name, request_key::kShared, false,
                              request_key::kSet, newRecordPack()));
  };
  ASSERT_TRUE(options::createFolder(folder + "/PrintSets.xml"));
  EXPECT_OK(add(kViews, u"one"));
  EXPECT_EQ(pendingErrorCode(), 0);
  EXPECT_OK(set(getUserOptionsPath(bob->id) + u"/RCVW", listOf({u"one", u"two"})));
  EXPECT_EQ(add(set_kind::kPrint, u"page"), E_FAIL);
  uerIgnoreError();

  platform::removeTree(folder + "/PrintSets.xml");
  EXPECT_OK(manager.as<IOptionsMgr4>()->flush());
  const Pack stored = options::loadFolder(folder, options::FileOrigin::kForeign);
  EXPECT_EQ(stored.view()[kViews].count(), 2);
  // The print set whose saving failed stayed in memory, so flush writes it once the way is free.
  EXPECT_EQ(stored.view()[set_kind::kPrint].count(), 1);
}

// A host to which only the local user is connected, so bob may be unloaded. Renaming and deleting
// are both noted by the old name.
struct DesertedServer final : ComObject<IOptionsHost> {
  HRESULT isUserConnected(const CXString& key, bool* connected) override {
    *connected = key == ownKey();
    return S_OK;
  }
  HRESULT renameSettingsSetName(FourCC kind, const CXString& name, const CXString&) override {
    return removeSettingsSetName(kind, name);
  }
  HRESULT removeSettingsSetName(FourCC, const CXString& name) override {
    told.push_back(name);
    return S_OK;
  }

  Names told;
};

TEST_F(RemoteOptions, RolesFollowOnlySharedSetsAndAUserIsSavedBeforeBeingUnloaded) {
  using namespace request_key;
  const auto host = makeObject<DesertedServer>();
  manager.as<IHostedOptionsMgr>()->setHost(host);
  bob->maySet = [](const CXString&, SetOperation) { return true; };
  ASSERT_OK(send(OptionsRequest::kCopySet, packs::record(kKind, 0, kOldName, u"open", kNewName, u"a", kShared, false)));
  ASSERT_OK(send(OptionsRequest::kRenameSet, packs::record(kKind, 0, kOldName, u"a", kNewName, u"b")));
  ASSERT_OK(send(OptionsRequest::kRenameSet, packs::record(kKind, 0, kOldName, u"open", kNewName, u"c")));
  for (const char16_t* name : {u"b", u"c"}) {
    ASSERT_OK(send(OptionsRequest::kDeleteSet, packs::record(kKind, 0, request_key::kName, name)));
  }
  // bob's private copy, first `a` and then `b`, is not reported. The shared set is reported twice:
  // as `open` when renamed to `c`, and as `c` when deleted.
  EXPECT_EQ(host->told, (Names{u"open", u"c"}));

  const CXString workspaces = getUserOptionsPath(bob->id) + u"/WrkS";
  ASSERT_OK(set(workspaces, listOf({u"desk"})));
  ASSERT_OK(send(OptionsRequest::kUnloadDisconnectedUsers, nullptr));
  // Only the local user is left in memory. Asking for bob again must bring back his workspace from
  // disk.
  EXPECT_EQ(packs::count(packAt(manager, u"/USRS")), 1);
  ASSERT_OK(get(workspaces));
  EXPECT_EQ(namesIn(value()), Names{u"desk"});
  // The manager belongs to the fixture and `host` to this test, so they are parted while both
  // still exist.
  manager.as<IHostedOptionsMgr>()->setHost(nullptr);
}

TEST_F(RemoteOptions, FetchedOptionsJoinThoseOfTheMachinesUser) {
  bob->maySet = [](const CXString& name, SetOperation) { return name != u"hidden"; };
  constexpr FourCC kKinds[] = {set_kind::kWorkspace, set_kind::kCollection};
  // The managers opened below read the files, so the shared sets have to be written first.
  ASSERT_OK(manager.as<IOptionsMgr4>()->flush());
  const Manager own = openManager();
  for (const FourCC kind : kKinds) {
    ASSERT_OK(set(getUserOptionsPath(bob->id) + optionsPathStep(kind), listOf({u"both", u"desk"}, 2)));
    for (const char16_t* name : {u"mine", u"both"}) ASSERT_OK(own->newSet({}, kind, name, false, newRecordPack()));
  }
  ASSERT_OK(send(OptionsRequest::kReadOptions, nullptr));
  ASSERT_TRUE(COptionsMgr::storeFetchedOptions(packs::getPack(reply, request_key::kSet)));

  const Manager joined = openManager();
  // bob could not fetch `hidden`, so its presence shows that the shared sets here were not
  // replaced.
  EXPECT_EQ(namesIn(packAt(joined, u"/SSET/RCVW")), (Names{u"open", u"hidden", u"fixed"}));
  EXPECT_EQ(namesIn(packAt(joined, ownPath(u"/WrkS"))), (Names{u"mine", u"both", u"desk"}));
  EXPECT_EQ(packs::get<int32_t>(packAt(joined, ownPath(u"/WrkS/[SNam]:[both]")), kValue), 2);
  // Their files stay on the server.
  EXPECT_EQ(namesIn(packAt(joined, ownPath(u"/Cols"))), (Names{u"mine", u"both"}));
}

TEST_F(RemoteOptions, ANewUserStartsWithTheOptionsOfRolesAndOfTheDefaultUser) {
  const auto writeViews = [](options::Owner owner, const CXString& key, const Names& names) {
    const packs::LockedBytes list(listOf(names));
    EXPECT_TRUE(options::writeKind(*options::folderOf(owner, key), "RecordViewSets", list.view()));
  };
  writeViews(options::Owner::kRole, u"R:editors", {u"role", u"both"});
  writeViews(options::Owner::kUser, getUserUIDByName(kDefaultUserName), {u"both", u"default"});
  bob->roles = {u"R:editors"};
  // bob's options are first asked for here, after the files above were written. Sets of roles come
  // before those of the default user, and `both`, which each has, appears once.
  ASSERT_OK(get(getUserOptionsPath(bob->id) + u"/RCVW"));
  EXPECT_EQ(namesIn(value()), (Names{u"role", u"both", u"default"}));
}

}  // namespace
