// The options of a server's users, through real connections.
#include <mutex>

#include "access/options/option_files.h"
#include "access/options/options_mgr_server.h"
#include "base/values/pack_access.h"
#include "services/utilities/option_path.h"
#include "tests/support/loopback.h"
#include "tests/support/results.h"
#include "tests/support/test_user.h"

namespace {

constexpr FourCC kValue = "Valu"_fcc;
constexpr char16_t kSharedViews[] = u"/SSET/RCVW";

/// Admits everybody, as a user who may do anything with sets.
class Door final : public ComObject<IMessageSink, IUserAuthentication, IUserAuthentication3> {
 public:
  explicit Door(IMessageSink* stub) : stub_(stub) {}

  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override {
    // The object itself outlives its clients here.
    return code == kMessagePeerGone ? S_OK : stub_->handleMessage(user, code, request, sender, reply, newSink);
  }
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }
  HRESULT logIn(const CXString&, const CXString&, bool*) override { return S_OK; }
  HRESULT setUserContext(const CXString& name, IUserInfo* user) override {
    return queryInterface<IUserInfo5>(user)->setUserContext(makeObject<TestUser>(name)->unknown());
  }
  HRESULT getUserPackByKey(const CXString&, IPack**) override { return E_FAIL; }

 private:
  const CInterfacePtr<IMessageSink> stub_;
};

class Listener final : public ComObject<INotifyPrefsChanged> {
 public:
  HRESULT prefsChanged(const CXString& changedPath, const CXString& registeredPath) override {
    const std::scoped_lock guard(lock_);
    heard_.push_back(changedPath.toUtf8() + " at " + registeredPath.toUtf8());
    return S_OK;
  }
  std::vector<std::string> heard() {
    const std::scoped_lock guard(lock_);
    return heard_;
  }

 private:
  std::mutex lock_;
  std::vector<std::string> heard_;
};

class OptionsOverTheNetwork : public testing::Test {
 protected:
  OptionsOverTheNetwork() {
    stub.as<ISetBaseObject>()->setBaseObject(served);
    network->registerServerObject(CLSID_OptionsMgr, makeObject<Door>(stub.as<IMessageSink>()));
  }
  ~OptionsOverTheNetwork() override {
    network->shutdown(0);
    endStub();
  }

  HRESULT endStub() {
    CInterfacePtr<IPack> reply;
    CInterfacePtr<IMessageSink> sink;
    return stub->handleMessage(nullptr, kMessagePeerGone, nullptr, nullptr, reply.out(), sink.out());
  }

  CInterfacePtr<IOptionsMgr> connect(const CXString& name) {
    CInterfacePtr<IUnknown> client;
    EXPECT_OK(network->connect(CLSID_OptionsMgrClient, CLSID_OptionsMgr, address, newUser(name, u""), client.out()));
    auto options = client.as<IOptionsMgr>();
    EXPECT_OK(options->getOptions({}, nullptr, nullptr));
    return options;
  }

  static CXString pathOf(const CXString& user) {
    return getUserOptionsPath(u"U:{98ca1422-0171-4d1d-8b84-8cdda4ab70ae}:" + user) + u"/RCVW";
  }
  static CInterfacePtr<IPack> views(const CXString& name) {
    const auto list = newListPack();
    list->listAppendPack(packs::record(option_key::kSetName, name, kValue, 1));
    return list;
  }

  const CXString address = configureFreePort();
  const CInterfacePtr<IConnectionManager> network = startConnectionManager(true);
  const CInterfacePtr<IOptionsMgr> served = createInstance<IOptionsMgr>(CLSID_OptionsMgr);
  const CInterfacePtr<COptionsMgrServer> stub = makeObject<COptionsMgrServer>();
};

TEST_F(OptionsOverTheNetwork, EachUserHasOptionsAndSharesSets) {
  const auto ann = connect(u"ann");
  const auto bob = connect(u"bob");
  uint32_t counter = 0;
  ASSERT_OK(bob->getOptions({}, nullptr, &counter));
  ASSERT_OK(ann->newSet({}, set_kind::kCategoryView, u"mine", false, newRecordPack()));
  ASSERT_OK(ann->newSet({}, set_kind::kCategoryView, u"ours", true, newRecordPack()));
  ASSERT_OK(ann->renameSet({}, set_kind::kCategoryView, u"ours", u"all"));
  ASSERT_OK(ann->copySet({}, set_kind::kCategoryView, u"all", u"copy", true));
  ASSERT_OK(ann->deleteSet({}, set_kind::kCategoryView, u"all"));
  ASSERT_OK(ann->setLRU({}, packs::record(kValue, 7)));

  CInterfacePtr<IPack> options;
  ASSERT_OK(bob->getOptions({}, options.out(), nullptr));
  const packs::LockedBytes locked(options);
  const PackView shared = locked.view()[option_key::kSharedSets][set_kind::kCategoryView];
  ASSERT_EQ(shared.count(), 1);
  EXPECT_EQ((*shared.begin()).value.getString(option_key::kSetName), u"copy");
  CInterfacePtr<IPack> value;
  ASSERT_OK(ann.as<IOptionsMgr2>()->getOptionAtPath(pathOf(u"ann").substring(0, pathOf(u"ann").length() - 5) + u"/CTVW",
                                                    value.out()));
  EXPECT_EQ(packs::count(value), 1);
  EXPECT_EQ(ann->removeUser(u"bob"), E_NOTIMPL);

  bool changed = false;
  EXPECT_OK(bob->hasChangedSince({}, counter, &changed));
  EXPECT_TRUE(changed);
  ASSERT_OK(bob->getOptions({}, nullptr, &counter));
  EXPECT_OK(bob->hasChangedSince({}, counter, &changed));
  EXPECT_FALSE(changed);
}

// The server may be killed the next moment.
TEST_F(OptionsOverTheNetwork, AChangedSetIsOnTheDiskBeforeTheClientIsAnswered) {
  const auto ann = connect(u"ann");
  const CXString key = u"U:{98ca1422-0171-4d1d-8b84-8cdda4ab70ae}:ann";
  const std::string folders[] = {options::sharedFolder(), options::folderOf(options::Owner::kUser, key).value()};
  for (const bool isShared : {true, false}) {
    const CXString name = isShared ? u"ours" : u"mine";
    const CXString path = (isShared ? CXString(kSharedViews) : pathOf(u"ann")) + u"/[SNam]:[" + name + u"]";
    ASSERT_OK(ann->newSet({}, set_kind::kRecordView, name, isShared, packs::record(kValue, 1)));
    ASSERT_OK(ann.as<IOptionsMgr2>()->setOptionAtPath(path, packs::record(option_key::kSetName, name, kValue, 2)));
    const Pack stored = options::loadFolder(folders[isShared ? 0 : 1], options::FileOrigin::kForeign);
    const PackView views = stored.view()[set_kind::kRecordView];
    ASSERT_EQ(views.count(), 1) << name.toUtf8();
    EXPECT_EQ((*views.begin()).value.getLong(kValue), 2) << name.toUtf8();
  }
}

TEST_F(OptionsOverTheNetwork, AListenerHearsOfSharedOptionsAndOfItsOwn) {
  const auto ann = connect(u"ann");
  const auto bob = connect(u"bob");
  const auto everything = makeObject<Listener>();
  const auto views = makeObject<Listener>();
  ASSERT_OK(ann.as<INotifyOptionsMgr>()->addListener(u"/", everything));
  ASSERT_OK(ann.as<INotifyOptionsMgr>()->addListener(kSharedViews, views));
  ASSERT_OK(bob.as<IOptionsMgr2>()->setOptionAtPath(pathOf(u"bob"), OptionsOverTheNetwork::views(u"secret")));
  ASSERT_OK(bob.as<IOptionsMgr2>()->setOptionAtPath(kSharedViews, OptionsOverTheNetwork::views(u"shared")));
  ASSERT_OK(ann.as<IOptionsMgr2>()->setOptionAtPath(pathOf(u"ann"), OptionsOverTheNetwork::views(u"own")));
  // Posts come before the answers that follow them.
  ASSERT_OK(ann->getOptions({}, nullptr, nullptr));
  EXPECT_THAT(everything->heard(), testing::ElementsAre("/SSET/RCVW at /", pathOf(u"ann").toUtf8() + " at /"));
  EXPECT_THAT(views->heard(), testing::ElementsAre("/SSET/RCVW at /SSET/RCVW"));

  ASSERT_OK(ann.as<INotifyOptionsMgr>()->removeListener(kSharedViews, views));
  ASSERT_OK(ann.as<INotifyOptionsMgr>()->removeListenerEverywhere(everything));
  ASSERT_OK(ann.as<INotifyOptionsMgr>()->addListener(kSharedViews, views));
  ASSERT_OK(bob.as<IOptionsMgr2>()->setOptionAtPath(kSharedViews, OptionsOverTheNetwork::views(u"again")));
  ASSERT_OK(ann->getOptions({}, nullptr, nullptr));
  EXPECT_EQ(views->heard().size(), 2u);
  EXPECT_EQ(everything->heard().size(), 2u);
}

TEST_F(OptionsOverTheNetwork, AListenerAtAnEndlessPathIsNotKept) {
  const auto ann = connect(u"ann");
  const CXString name(std::string(2000, 'a'));
  const CXString endless = kSharedViews + CXString(u"/[SNam]:[") + name + u"]";
  const auto listener = makeObject<Listener>();
  ASSERT_OK(ann.as<INotifyOptionsMgr>()->addListener(endless, listener));
  ASSERT_OK(ann.as<IOptionsMgr2>()->setOptionAtPath(endless, packs::record(option_key::kSetName, name)));
  ASSERT_OK(ann->getOptions({}, nullptr, nullptr));
  EXPECT_THAT(listener->heard(), testing::IsEmpty());
}

TEST_F(OptionsOverTheNetwork, TheStubEndsWithItsClient) {
  const auto ann = connect(u"ann");
  EXPECT_EQ(endStub(), kSinkClosed);
  EXPECT_EQ(ann->getOptions({}, nullptr, nullptr), E_FAIL);
  EXPECT_EQ(ann.as<INotifyOptionsMgr>()->addListener(u"/", makeObject<Listener>()), E_FAIL);
  uerIgnoreError();
  ASSERT_TRUE(stub.as<ISetBaseObject>()->setBaseObject(served) == S_OK);
  EXPECT_EQ(createInstance<IOptionsMgr>(CLSID_OptionsMgrClient)->getOptions({}, nullptr, nullptr), E_FAIL);
}

}  // namespace
