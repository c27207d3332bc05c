// The asset-store manager with a store of containers, bridges and converters.
#include <gmock/gmock.h>

#include "access/assets/common/asset_error.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/remote_module.h"
#include "tests/sample_store/sample_store.h"
#include "tests/support/asset_managers.h"
#include "tests/support/results.h"
#include "tests/support/tagged_record.h"
#include "tests/support/temp_folder.h"

namespace {

using testing::ElementsAreArray;

// The result code is dropped, as callers compare the name they get.
std::string nameOf(IAssetAccess* asset) {
  CXString name;
  asset->GetName(&name);
  return name.toUtf8();
}

// Members are initialized in the order of their declaration: the sample store is registered before
// the managers are made, and the folder exists before the archive is written into it.
struct StoreRoles : testing::Test {
  const bool registered = comregRegisterModule(SAMPLE_STORE);
  const TempFolder folder;
  const std::string archive = folder.write("archive", "bytes");
  const AssetManagers managers;
  const CInterfacePtr<IAssetStoreMgr> stores = managers.stores;
};

TEST_F(StoreRoles, ChoosingDescendsIntoAContainerAndTheReferenceLeadsBackThere) {
  // With the file store off, the path is left to the sample store, so browsing yields the member
  // and not the file.
  stores->SetStoreActive(CLSID_WindowsFileStore, false);
  CInterfacePtr<IAssetAccessCollection> browsed;
  CInterfacePtr<IAssetAccess> member;
  ASSERT_OK(stores->BrowseAssets(0, archive, browsed.out()));
  ASSERT_OK(browsed->GetItem(0, member.out()));
  EXPECT_EQ(nameOf(member), "member");
  // The same member again, this time straight from the path and without browsing.
  ASSERT_OK(stores->GetAssetAccess(access_flag::kFile, archive, member.out()));
  // Needed before the asset is saved: the sample store makes references to members but refuses
  // files, so the reference to the archive itself has to come from the file store.
  stores->SetStoreActive(CLSID_WindowsFileStore, true);

  CInterfacePtr<IAsset> asset;
  const auto saved = newMemoryStream();
  stores->NewAsset(asset.out());
  ASSERT_OK(asset->SetFromAssetAccess(member));
  ASSERT_OK(asset->SaveToStream(saved));
  // Loading into the same asset replaces what it held, so the checks below see what went through
  // the stream.
  ASSERT_OK(asset->LoadFromStream(saved));
  int32_t levels = 0;
  asset->GetLevelCount(&levels);
  // One level for the archive and one for the member in it.
  EXPECT_EQ(levels, 2);
  CInterfacePtr<IDataStream> data;
  // Level 0 is the innermost one, the member, as its name and bytes show.
  ASSERT_OK(asset->GetAssetAccess(0, member.out()));
  ASSERT_OK(member->OpenDataStream(StreamMode::kRead, data.out()));
  EXPECT_EQ(nameOf(member), "member");
  EXPECT_THAT(streams::readAll(data).value(), ElementsAreArray(std::string("bytes")));
}

// The sample store's GetAssetParserOfAsset throws. The expected code is the one for "no store has
// a parser", not an error made from the exception.
TEST_F(StoreRoles, AStoreThatThrowsIsPassedOver) {
  CInterfacePtr<IAssetParser> parser;
  EXPECT_EQ(stores.as<IAssetStoreMgr2>()->GetAssetParser(managers.file(archive), parser.out()), E_NOTIMPL);
}

TEST_F(StoreRoles, EveryBridgeWritesAndTheFirstFailureCounts) {
  const auto record = makeObject<TaggedRecord>();
  // The first bridge finds no mark in the record, sets it and fails. The second finds the mark and
  // succeeds, yet the failure of the first is what the caller gets.
  EXPECT_EQ(stores->WriteMetadata({}, 1, record, managers.file(archive)), E_FAIL);
  // The second bridge as the last writer proves that the failure before it did not end the round.
  EXPECT_EQ(record->writers[CLSID_SampleStore], CLSID_SecondSampleBridge);
  EXPECT_TRUE(record->source.isNull());
  uerIgnoreError();
}

TEST_F(StoreRoles, EachActiveConverterTakesTheResultOfTheOneBefore) {
  const auto file = managers.file(folder.write("outer/inner/file", ""));
  CInterfacePtr<IAssetAccess> converted;
  ASSERT_OK(stores->ConvertAsset(file, 0, converted.out()));
  // Two bridges, two steps: file to "inner", then "inner" to "outer".
  EXPECT_EQ(nameOf(converted), "outer");
  // Switches the first bridge off. The setting is read again by ReloadModules, after which one
  // step is left and the result is "inner".
  managers.settings->listedModules.processors = {{CLSID_FirstSampleBridge, false}};
  stores.as<IModulesReload>()->ReloadModules();
  ASSERT_OK(stores->ConvertAsset(file, 0, converted.out()));
  EXPECT_EQ(nameOf(converted), "inner");
}

TEST_F(StoreRoles, AServersStoreAnswersRequestsWhileItIsOn) {
  const CXString address = configureFreePort();
  const AssetServer server;
  // A second set of managers on the server's network plays the client, so the requests pass
  // between two separate sets of stores.
  const AssetManagers client(server.network, newUser("ann", ""));
  const std::vector<uint8_t> bytes{1, 2, 3};
  CInterfacePtr<IDataStream> reply;
  // Makes a new stream for each call, because sending reads the stream to its end.
  const auto send = [&] {
    return client.stores.as<IRemoteModule>()->SendStoreRequest(address, CLSID_SampleStore, newMemoryStream(bytes),
                                                               reply.out());
  };
  ASSERT_OK(send());
  EXPECT_EQ(streams::readAll(reply), bytes);
  ASSERT_OK(client.stores.as<IRemoteModule4>()->OpenRemoteStream(address, CLSID_SampleStore, newMemoryStream(bytes),
                                                                 StreamMode::kRead, reply.out()));
  EXPECT_EQ(streams::readAll(reply), bytes);

  server.managers.stores->SetStoreActive(CLSID_SampleStore, false);
  // The client learns the particular reason, that no such store is active, and not just that the
  // request failed.
  EXPECT_FAILS(send(), AssetError::kNoAssetStore);
  // A failed request costs the connection, so this one is made anew.
  server.managers.stores->SetStoreActive(CLSID_SampleStore, true);
  EXPECT_OK(send());
}

}  // namespace
