// A client and a server of assets in two processes.
#include <gmock/gmock.h>
#include <unistd.h>

#include <random>
#include <thread>

#include "access/assets/asset/reference_pack.h"
#include "access/assets/common/asset_error.h"
#include "base/pack/pack.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/remote_module.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "tests/support/asset_managers.h"
#include "tests/support/results.h"
#include "tests/support/second_process.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

// Runs in the second process. The address is announced after the server has been set up, so a
// client that finds the file can connect. The process then sleeps until a signal ends it.
const ProcessStep kServe("serveAssets", [](const StepArguments& arguments) {
  const CXString address = configureFreePort();
  const AssetServer server;
  writeTestFile(arguments[0] + ".new", address.toUtf8());
  // Renaming within a folder is atomic, so the waiting client sees either no file or the complete
  // address.
  rename((arguments[0] + ".new").c_str(), arguments[0].c_str());
  pause();
});

// Starts a server process and connects a client to it through a shared temporary folder. The names
// of the files decide what the server permits: "secret" is refused, "served" may be read, and
// "served-writable" may be written too.
class RemoteAssets : public testing::Test {
 protected:
  RemoteAssets() {
    const std::string announced = folder / "address";
    // Waits for the announcement in steps of 10 ms, for about 60 seconds at most. The server
    // process was started by the initializer of `server`, before this body runs.
    for (int tries = 0; tries < 6000 && access(announced.c_str(), F_OK) != 0; ++tries) usleep(10'000);
    address = readTestFile(announced);
    client.stores.as<IAssetStoreMgr4>()->AddRemoteServer(address, address);
  }
  // Runs before the fields are destroyed, so the network is shut down while the client's managers
  // and streams still exist.
  ~RemoteAssets() override { network->shutdown(0); }

  // Both processes see the same file system, so a file written here can be found by the server
  // through its reference.
  CInterfacePtr<IPack> referenceTo(const std::string& name, const std::string& content) {
    return assets::reference_pack::read(newMemoryStream(client.referenceTo(folder.write(name, content))));
  }
  // Leaves the access in `remote`. The file is written before the request is sent, so it exists
  // even when the server refuses it.
  HRESULT open(const std::string& name, const std::string& content) {
    return client.stores.as<IRemoteModule5>()->GetRemoteAssetAccess(referenceTo(name, content), remote.out());
  }

  const TempFolder folder;
  // The order of the fields counts: the process needs `folder` for its announcement, and `client`
  // needs `network`. Destruction goes the other way, so the folder outlasts the process object.
  StepProcess server = kServe.start({folder / "address"});
  const CInterfacePtr<IConnectionManager> network = startConnectionManager(false);
  AssetManagers client{network, newUser("ann", "secret")};
  CXString address;
  CInterfacePtr<IAssetAccess> remote;
  CInterfacePtr<IDataStream> stream;
};

TEST_F(RemoteAssets, RandomSeeksReadsAndWritesEqualALocalFile) {
  // Receives the same changes as the remote stream and says what each read must return.
  std::string model(200'000, 'x');
  ASSERT_OK(open("served-writable", model));
  ASSERT_OK(remote->OpenDataStream(StreamMode::kWrite, stream.out()));
  // A fixed seed gives the same steps in each run, so a failing step number can be reproduced.
  std::mt19937 random(7);
  for (int step = 0; step < 4000; ++step) {
    // The end itself is a valid position, hence the + 1. A write there appends.
    const size_t position = random() % (model.size() + 1);
    // Most blocks are shorter than 300 bytes, but every tenth step may take up to 39,999. An empty
    // block is possible too.
    std::string bytes(random() % (step % 10 ? 300 : 40'000), '\0');
    ASSERT_OK(stream->setPosition(position));
    if (step % 97 == 0) {
      // New sizes run from 150,000 to 249,999. The string grows with zero bytes, so the stream
      // must show zeros there as well.
      model.resize(150'000 + random() % 100'000);
      ASSERT_OK(stream->setSize(model.size()));
    } else if (random() % 2) {
      std::ranges::generate(bytes, [&] { return static_cast<char>(random()); });
      ASSERT_OK(stream->write(bytes.data(), bytes.size()));
      // Replaces what is there and appends the rest, as a write to a file does. With 200,000
      // bytes, 100 bytes at 199,990 replace ten and make the size 200,090.
      model.replace(position, bytes.size(), bytes);
    } else {
      // Cut off at the end of the model, since a read beyond it could not be filled.
      bytes.resize(std::min(bytes.size(), model.size() - position));
      ASSERT_OK(stream->read(bytes.data(), bytes.size()));
      ASSERT_TRUE(bytes == model.substr(position, bytes.size())) << "step " << step;
    }
  }
  // Writes to a stream are posted, so the server's file is compared only after the flush.
  ASSERT_OK(stream->flush());
  EXPECT_TRUE(folder.read("served-writable") == model);
}

TEST_F(RemoteAssets, AFailedReadAndADeadServerGiveErrors) {
  std::string buffer(500'000, 'x');
  ASSERT_OK(open("served", buffer));
  CInterfacePtr<IDataStream> second;
  ASSERT_OK(remote->OpenDataStream(StreamMode::kRead, stream.out()));
  ASSERT_OK(remote->OpenDataStream(StreamMode::kRead, second.out()));
  // The file shrinks under two open streams. The read of 500,000 bytes then asks for more than the
  // file still has.
  ASSERT_EQ(truncate((folder / "served").c_str(), 100'000), 0);
  EXPECT_FAILS(stream->read(buffer.data(), buffer.size()), AssetError::kConnectionBroken);
  // 4 GiB is one more than the largest unsigned 32-bit number. The file grows by a hole, so the
  // test does not write that much data.
  ASSERT_EQ(truncate((folder / "served").c_str(), int64_t{1} << 32), 0);
  EXPECT_FAILS(remote->OpenDataStream(StreamMode::kRead, stream.out()), AccessError::kBadArgument);
  server.kill();
  // This stream was opened while the server lived but has not been read, so its bytes would still
  // have to come from there.
  EXPECT_FAILS(second->read(buffer.data(), 10), AssetError::kConnectionBroken);
}

TEST_F(RemoteAssets, OnlyWhatTheServerAllowsIsServed) {
  EXPECT_FAILS(open("secret", "hidden"), AccessError::kNotAllowed);
  CInterfacePtr<IPixmap> preview;
  EXPECT_FAILS(client.stores.as<IRemoteModule6>()->GetRemotePreview(referenceTo("secret", "hidden"), IPixmap::kIID,
                                                                    preview.outVoid()),
               AccessError::kNotAllowed);
  ASSERT_OK(open("served", "shown"));
  // The right to read does not include the right to write: the same access was opened without
  // complaint a moment ago.
  EXPECT_FAILS(remote->OpenDataStream(StreamMode::kWrite, stream.out()), AccessError::kNotAllowed);

  CInterfacePtr<IAssetAccess> parent;
  CInterfacePtr<IAssetAccess> child;
  ASSERT_OK(remote->GetContainer(parent.out()));
  // The file does exist, because open() wrote it above, so this failure is not for want of a file.
  EXPECT_EQ(parent->CreateChild(kFileAssetType, u"secret", 0, child.out()), E_NOTIMPL);
  // A child's name must not carry a path. This one would climb out of the container, and it is
  // refused as an argument before the right matters.
  EXPECT_FAILS(parent->CreateChild(kFileAssetType, u"../served", 0, child.out()), AccessError::kBadArgument);
  EXPECT_OK(parent->CreateChild(kFileAssetType, u"served", 0, child.out()));

  bool yes = false;
  EXPECT_OK(client.stores.as<IRemoteModule7>()->CheckServerPermission(address, {}, u"ann", u"$Any", &yes));
  EXPECT_TRUE(yes);
  CXString found;
  EXPECT_OK(client.stores.as<IRemoteModule>()->FindServerWithModule(CLSID_WindowsFileStore, {}, &found));
  EXPECT_FALSE(found.isEmpty());

  CInterfacePtr<IPack> reply;
  CInterfacePtr<IMessageSink> stub;
  // Goes to the client's own manager, which takes messages as well, and not to the server.
  EXPECT_FAILS(client.stores.as<IMessageSink>()->handleMessage(newUser("ann", ""), "Test"_fcc, nullptr, nullptr,
                                                               reply.out(), stub.out()),
               AccessError::kNotAllowed);
}

TEST_F(RemoteAssets, APictureIsConvertedThereForThoseWhoMayHaveIt) {
  const auto png = makePicture("-size 9x9 xc:red", "png");
  const std::string picture(png.begin(), png.end());
  // Builds a fresh stream for each call, as the receiver reads it to its end. The picture is the
  // same under each name, so the name alone decides between success and refusal.
  const auto request = [&](const std::string& name) {
    Pack pack = Pack::record();
    const std::vector<uint8_t> reference = client.referenceTo(folder.write(name, picture));
    EXPECT_TRUE(pack.putLong("Mess"_fcc, static_cast<int32_t>("Conv"_fcc)) && pack.putBytes("ARef"_fcc, reference) &&
                pack.putString("Parm"_fcc, std::u16string(300, u' ') + u"Format=JPEG") && upkSwap(pack.get(), false));
    return newMemoryStream(pack.bytes());
  };
  const auto servers = client.stores.as<IRemoteModule>();
  ASSERT_OK(servers->SendStoreRequest(address, CLSID_PixelConverter, request("served.png"), stream.out()));
  const auto jpeg = streams::readAll(stream).value();
  // Decodes the answer to three bytes per pixel. 9 by 9 pixels give 243 bytes, which shows that a
  // whole picture has come back.
  EXPECT_EQ(convertPicture(jpeg, "", "rgb").size(), 9u * 9 * 3);
  ASSERT_OK(client.stores.as<IRemoteModule4>()->OpenRemoteStream(address, CLSID_PixelConverter, request("served.png"),
                                                                 StreamMode::kRead, stream.out()));
  // The two ways to send a request, one answered at once and one opened as a stream, must deliver
  // the same bytes.
  EXPECT_EQ(streams::readAll(stream).value(), jpeg);

  EXPECT_FAILS(servers->SendStoreRequest(address, CLSID_PixelConverter, request("secret.png"), stream.out()),
               AccessError::kNotAllowed);
  EXPECT_FAILS(client.stores.as<IRemoteModule4>()->OpenRemoteStream(
                   address, CLSID_PixelConverter, request("secret.png"), StreamMode::kRead, stream.out()),
               AccessError::kNotAllowed);
}

TEST_F(RemoteAssets, APreviewArrivesAndABlockOutsideItIsRefused) {
  const auto jpeg = makePicture(quadrantArguments(64, 48), "jpg");
  CInterfacePtr<IPixmap> preview;
  ASSERT_OK(client.stores.as<IRemoteModule6>()->GetRemotePreview(referenceTo("served.jpg", {jpeg.begin(), jpeg.end()}),
                                                                 IPixmap::kIID, preview.outVoid()));
  // Four bytes per pixel, 12,288 in all, which is enough for depths up to 32 bits.
  std::vector<uint8_t> pixels(64 * 48 * 4);
  const auto capacity = static_cast<uint32_t>(pixels.size());
  ASSERT_OK(preview->getPixels(0, 0, 64, 48, capacity, pixels.data()));
  // The first pixel lies in the red quadrant. JPEG shifts colours a little, hence the tolerance.
  EXPECT_LT(largestDifference(ByteSpan(pixels).first(3), std::vector<uint8_t>{255, 0, 0}), 20);
  // One column more than the 64 that the picture has.
  EXPECT_FAILS(preview->getPixels(0, 0, 65, 48, capacity, pixels.data()), AccessError::kBadArgument);
  // At 24 bits this block would take 4,800,000,000 bytes, more than 32 bits can count. The size
  // has to be refused without being cut to a smaller number.
  EXPECT_FAILS(preview.as<IPixmapClient>()->GetPixels(0, 0, 8, 8, 24, 40'000, 40'000, 0, capacity, pixels.data()),
               AccessError::kBadArgument);
}

TEST_F(RemoteAssets, AnAssetOfAStoreThatIsOffComesFromTheServerWithItsPreview) {
  const auto jpeg = makePicture(quadrantArguments(64, 48), "jpg");
  const auto reference = referenceTo("served.jpg", {jpeg.begin(), jpeg.end()});
  // Loaded while the store is still on. It is switched off afterwards, so the same asset is tried
  // without its store.
  const auto asset = assets::reference_pack::loadAsset(client.stores, reference);
  client.stores->SetStoreActive(CLSID_WindowsFileStore, false);
  EXPECT_FAILS(asset->GetAssetAccess(0, remote.out()), AssetError::kStoreSwitchedOff);
  // The flag lets the asset come from the server when the local store cannot give it.
  ASSERT_OK(asset->GetAssetAccess(resolve_flag::kMayTransfer, remote.out()));
  // The local failure on the way must not stay behind as an error once the transfer has succeeded.
  EXPECT_EQ(pendingErrorCode(), 0);

  CInterfacePtr<IFormatEntry> entry;
  // Switches off the local formats one by one, so that the preview cannot be made here. The loop
  // ends when the index passes the last entry, and the error of that last call is dropped below.
  for (int32_t index = 0; SUCCEEDED(client.filters->GetFormatEntry(index, entry.out())); ++index) {
    entry->SetActive(false);
  }
  uerIgnoreError();
  CInterfacePtr<IPixmap> preview;
  ASSERT_OK(client.filters->GetAssetObject(remote, IPixmap::kIID, 0, 0, preview.outVoid(), nullptr));
  // The interface of a proxy shows that the preview was made by the server.
  ASSERT_TRUE(preview.as<IPixmapClient>());
  server.kill();
  uint8_t pixel[4];
  EXPECT_FAILS(preview->getPixels(0, 0, 1, 1, sizeof pixel, pixel), AssetError::kConnectionBroken);
}

TEST(RemoteFormats, TheAdministratorArrangesTheServersTable) {
  const CXString address = configureFreePort();
  const AssetServer server;
  const auto stub = createInstance<ISetBaseObject>(CLSID_FilterMgrServer);
  stub->setBaseObject(server.managers.filters);

  // Stands in front of the stub at the server's address. It decides who is an administrator at
  // login and passes requests on unchanged, so the stub itself has to check the user's rights.
  class Door final : public FunctionSink {
   public:
    explicit Door(IMessageSink* stub) : FunctionSink(nullptr), stub_(stub) {}
    HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                          IMessageSink** newSink) override {
      if (code == kMessagePeerGone) return S_OK;  // The other user goes on with the stub.
      return stub_->handleMessage(user, code, request, sender, reply, newSink);
    }

   private:
    HRESULT logIn(const CXString& name, const CXString&, bool* administrator) override {
      *administrator = name == "root";
      return S_OK;
    }

    const CInterfacePtr<IMessageSink> stub_;
  };
  server.network->registerServerObject(CLSID_FilterMgrServer, makeObject<Door>(stub.as<IMessageSink>()));
  CInterfacePtr<IFormatEntry> theirs;
  CInterfacePtr<IFormatEntry> ours;
  CInterfacePtr<IUnknown> proxy;
  // Puts the new connection's proxy into `proxy` in place of the former one. Entries must then be
  // fetched again to act for the new user.
  const auto connectAs = [&](const char* name) {
    return server.network->connect(CLSID_FilterMgrClient, CLSID_FilterMgrServer, address, newUser(name, ""),
                                   proxy.out());
  };
  ASSERT_OK(connectAs("ann"));
  ASSERT_OK(proxy.as<IFilterMgr>()->GetFormatEntry(2, theirs.out()));
  EXPECT_FAILS(theirs->SetActive(false), AccessError::kNotAllowed);
  EXPECT_FAILS(proxy.as<IFilterMgr>()->MoveFormatEntry(2, 0), AccessError::kNotAllowed);

  ASSERT_OK(connectAs("root"));
  ASSERT_OK(proxy.as<IFilterMgr>()->GetFormatEntry(2, theirs.out()));
  ASSERT_OK(theirs->SetActive(false));
  ASSERT_OK(proxy.as<IFilterMgr>()->MoveFormatEntry(2, 0));
  // Entry 2 has moved to the front, so the server's own entry 0 must now be the one that the
  // client switched off.
  ASSERT_OK(server.managers.filters->GetFormatEntry(0, ours.out()));
  CXString names[2];
  // Starts as true, so the false expected below must come from the server's entry.
  bool active = true;
  // `theirs` was fetched before the move. Equal names show that it still refers to the same format
  // and not to the one now at position 2.
  EXPECT_OK(theirs->GetFormatName(0, &names[0]));
  ours->GetFormatName(0, &names[1]);
  ours->IsActive(&active);
  EXPECT_EQ(names[0], names[1]);
  EXPECT_FALSE(active);
}

}  // namespace
