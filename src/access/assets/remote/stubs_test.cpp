// The stubs of streams, pixmaps and module lists, as any peer may call them.
#include <gmock/gmock.h>

#include "access/access_error.h"
#include "access/assets/asset/reference_pack.h"
#include "access/assets/remote/data_stream_server.h"
#include "access/assets/remote/pixmap_client.h"
#include "access/assets/remote/pixmap_server.h"
#include "interfaces/assets/zip_assets.h"
#include "platform/com/answer.h"
#include "tests/support/asset_managers.h"
#include "tests/support/results.h"
#include "tests/support/temp_folder.h"

using namespace assets;

namespace {

using Bytes = std::vector<uint8_t>;

/// Hands requests straight to a sink.
class Wire final : public ComObject<ITarget> {
 public:
  // The user goes with every request that passes this wire. Without one, the sink is handed a null
  // user.
  explicit Wire(IMessageSink* sink, IUserInfo* user = nullptr) : sink_(sink), user_(user) {}

  // Calls the sink at once on the caller's thread. The sender is null, so a stub has nobody to
  // post to, and a new sink that it hands out is released on return. The target parameter stays as
  // it was.
  HRESULT sendAndWait(int32_t code, IPack* request, IMessageSink*, IPack** reply, ITarget**, uint32_t) override {
    CInterfacePtr<IMessageSink> newSink;
    return sink_->handleMessage(user_, code, request, nullptr, reply, newSink.out());
  }
  HRESULT sendLongTask(int32_t, IPack*, IMessageSink*, IPack**, ITarget**, uint32_t) override { return E_FAIL; }
  HRESULT post(int32_t, IPack*, IMessageSink*) override { return E_FAIL; }
  HRESULT closeConnection() override { return S_OK; }
  HRESULT isConnected(bool* connected) override { return answer(connected, true); }

 private:
  const CInterfacePtr<IMessageSink> sink_;
  const CInterfacePtr<IUserInfo> user_;
};

// The stub's own HRESULT is lost here, since ask() keeps just whether the call succeeded. A null
// request would fail in ask() and not reach the stub.
HRESULT send(IMessageSink* stub, int32_t code, IPack* request) {
  return toResult(ask(makeObject<Wire>(stub), code, request).succeeded);
}

TEST(StreamStub, RefusesSizesThatDoNotHold) {
  const auto stream = newMemoryStream(Bytes(100, 7));
  const auto stub = makeObject<CDataStreamServer>(stream, true, nullptr, nullptr);
  // A negative size, a size of 1 GiB against the limit of 16 MiB in kLargestBlock, and a negative
  // position. In the last pair the size agrees with the two bytes of data, so the position alone
  // is wrong.
  for (const auto& [position, size] : {std::pair{0, -1}, {0, 1 << 30}, {-1, 2}}) {
    const auto request = packs::record(key::kPosition, position, key::kSize, size, key::kData, Bytes(2));
    for (const int32_t code : {message::kReadNow, message::kRead, message::kWrite}) {
      EXPECT_FAILS(send(stub, code, request), AccessError::kBadArgument);
    }
  }
  // Nine bytes would fit into the stream of 100, but the request brings two. The size must be
  // compared with the data as well as with the limits.
  EXPECT_FAILS(send(stub, message::kWrite, packs::record(key::kPosition, 0, key::kSize, 9, key::kData, Bytes(2))),
               AccessError::kBadArgument);
  // A refused write must not have changed a single byte before it failed.
  EXPECT_EQ(streams::readAll(stream), Bytes(100, 7));
}

/// The link leads elsewhere only while the archive is opened, and not when the user's rights are checked.
TEST(AssetStub, OpensNothingThroughLinksThatHaveChanged) {
  // Judges files by the path it is given. The name of the link itself does not contain "hidden",
  // so a refusal depends on being asked about the place where the link leads.
  class Host final : public ComObject<IAssetHost> {
   public:
    HRESULT IsLoggedOn(IUserInfo*, bool* loggedOn) override { return answer(loggedOn, true); }
    HRESULT HasPermission(const CXString&, const CXString&, const CXString&, bool* granted) override {
      return answer(granted, true);
    }
    // Grants whatever can be resolved, so a refusal in this test has to come from the path and not
    // from the asset.
    HRESULT MayUseAsset(IUserInfo*, IAsset* asset, AssetUse, bool* allowed) override {
      CInterfacePtr<IAssetAccess> access;
      return answer(allowed, SUCCEEDED(asset->GetAssetAccess(0, access.out())));
    }
    HRESULT MayReachFile(IUserInfo*, const CXString& path, AssetUse, bool* allowed) override {
      return answer(allowed, !path.contains(u"hidden"));
    }
  };
  const TempFolder folder;
  folder.write("member", "text");
  // Both archives have the same bytes, so one reference finds its member in either. They differ in
  // their names alone.
  const std::string packing = "cd '" + folder.path() + "' && zip -q0 shown.zip member && cp shown.zip hidden.zip";
  ASSERT_EQ(std::system(packing.c_str()), 0);
  const AssetManagers managers;
  managers.stores.as<IHostedAssetStoreMgr>()->SetHost(makeObject<Host>());
  ASSERT_OK(managers.stores->SetStoreActive(CLSID_ZipArchiveStore, true));
  const std::string link = folder / "link.zip";
  // The old link has to go first, because symlink() fails on a name that exists. The target is
  // relative and is looked up in the folder of the link.
  const auto lead = [&](const char* target) {
    unlink(link.c_str());
    ASSERT_EQ(symlink(target, link.c_str()), 0);
  };
  lead("shown.zip");
  CInterfacePtr<IAssetParser> members;
  CInterfacePtr<IAssetAccess> member;
  GUID type;
  ASSERT_OK(managers.stores.as<IAssetStoreMgr2>()->GetAssetParser(managers.file(link), members.out()));
  // Compared with S_OK exactly, because S_FALSE would count as a success too.
  ASSERT_EQ(members->Next(member.out(), &type), S_OK);
  CInterfacePtr<IAsset> asset;
  const auto reference = newMemoryStream();
  ASSERT_OK(managers.stores->NewAsset(asset.out()));
  ASSERT_OK(asset->SetFromAssetAccess(member));
  ASSERT_OK(asset->SaveToStream(reference));

  // Fetches the asset while the link leads to `archive`, then opens its stream after the link has
  // been put back. The answer is false if either step fails.
  const auto canReadFrom = [&](const char* archive) {
    lead(archive);
    // Saving, or the call before this one, has left the stream at its end.
    reference->setPosition(0);
    const auto user = newUser("ann", "");
    const auto named = packs::record(key::kMessage, reference_pack::read(reference).get());
    CInterfacePtr<IPack> reply;
    CInterfacePtr<IMessageSink> served;
    CInterfacePtr<IMessageSink> stream;
    const auto stores = managers.stores.as<IMessageSink>();
    // The result is kept and not tested at once, since the link must lead back even after a
    // failure. `served` may be used only if this succeeded, which the && below ensures.
    const HRESULT opened = stores->handleMessage(user, message::kGetAsset, named, nullptr, reply.out(), served.out());
    lead("shown.zip");
    return SUCCEEDED(opened) && SUCCEEDED(served->handleMessage(user, message::kOpenStream,
                                                                packs::record(key::kFork, false, key::kWritable, false),
                                                                nullptr, reply.out(), stream.out()));
  };
  // Shows that the steps work for an allowed archive, so that the failure below is due to the
  // changed link.
  EXPECT_TRUE(canReadFrom("shown.zip"));
  EXPECT_FALSE(canReadFrom("hidden.zip"));
}

/// The stub of a client on another machine, which has no local address.
TEST(StreamStub, CompressedBlocksReachADistantClient) {
  // Runs of 77 equal bytes, which compress well. Offset 77 holds 1, and the values start again
  // from 0 at offset 19,712, which is 256 times 77.
  Bytes content(100'000);
  for (size_t index = 0; index < content.size(); ++index) content[index] = static_cast<uint8_t>(index / 77);

  class Opener final : public FunctionSink {
   public:
    explicit Opener(IDataStream* stream) : FunctionSink(nullptr), stream_(stream) {}
    // Makes a stub for the one message that opens a stream and agrees to the others without doing
    // anything. The stub gets the sender, so that it can post blocks back to it.
    HRESULT handleMessage(IUserInfo*, int32_t code, IPack*, ITarget* sender, IPack**, IMessageSink** stub) override {
      if (code != message::kOpenStream) return S_OK;
      return makeObject<CDataStreamServer>(stream_, false, sender, nullptr).handOut(stub);
    }

   private:
    const CInterfacePtr<IDataStream> stream_;
  };
  const CXString address = configureFreePort();
  const auto network = startConnectionManager(true);
  network->registerServerObject(CLSID_AssetStoreMgr, makeObject<Opener>(newMemoryStream(content)));
  CInterfacePtr<IUnknown> proxy;
  CInterfacePtr<IDataStream> stream;
  ASSERT_OK(network->connect(CLSID_AssetStoreMgrClient, CLSID_AssetStoreMgr, address, newUser("a", ""), proxy.out()));
  ASSERT_OK(proxy.as<IRemoteASM2>()->OpenStream({}, {}, newRecordPack(), false, stream.out()));
  // This read also brings the whole content over, which the read after the shutdown relies on.
  EXPECT_EQ(streams::readAll(stream), content);
  network->shutdown(0);
  EXPECT_EQ(streams::readAll(stream), content) << "from the local copy";
}

/// 8 by 8 pixels, every byte of which is `kByte`.
class PlainPixmap final : public ComObject<IPixmap> {
 public:
  static constexpr uint8_t kByte = 0x5A;

  explicit PlainPixmap(uint32_t depth) : depth_(depth) {}

  HRESULT getDimensions(uint32_t* depth, uint32_t* width, uint32_t* height) override {
    *width = *height = 8;
    return answer(depth, depth_);
  }
  // Ignores the rectangle and fills as many bytes as the caller says the buffer has.
  HRESULT getPixels(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t size, void* buffer) override {
    std::fill_n(static_cast<uint8_t*>(buffer), size, kByte);
    return S_OK;
  }
  HRESULT getQuality(int32_t* quality) override { return answer(quality, quality_); }
  HRESULT setQuality(int32_t quality) override { return answer(&quality_, quality); }

 private:
  const uint32_t depth_;
  int32_t quality_ = 1;
};

// Links a proxy to a real stub without a network. The offer is written after serve() has filled
// the description, so it replaces what the stub would offer and decides which transfers the proxy
// may choose.
CInterfacePtr<IPixmap> proxyOf(IPixmap* pixmap, int32_t offered) {
  Reply reply{true, {}, {}};
  CInterfacePtr<IMessageSink> stub;
  CPixmapServer::serve(pixmap, reply.pack.out(), stub.out());
  packs::put(reply.pack, key::kTransfer, offered);
  reply.target = makeObject<Wire>(stub);
  CInterfacePtr<IPixmap> proxy;
  CPixmapClient::open(reply, proxy.outVoid());
  return proxy;
}

TEST(PixmapStub, EveryDepthArrivesByEveryTransfer) {
  for (const uint32_t depth : {1, 8, 24, 32}) {
    for (const int32_t offered : {kTransferRaw, kTransferZLib, kTransferJpeg}) {
      SCOPED_TRACE(testing::Message() << depth << " bits, transfer " << offered);
      // 64 pixels of `depth` bits are 8 * depth bytes: 8 bytes for 1 bit, 192 bytes for 24 bits.
      Bytes pixels(8 * depth);
      ASSERT_OK(proxyOf(makeObject<PlainPixmap>(depth), offered)->getPixels(0, 0, 8, 8, 8 * depth, pixels.data()));
      // Not the first or the last byte of a pixel, which may be padding.
      EXPECT_NEAR(pixels[pixels.size() - 2], PlainPixmap::kByte, 2);
    }
  }
}

TEST(PixmapStub, AnEnlargedBlockIsFilledWithZerosAndAQualityIsOneByte) {
  const auto served = makeObject<PlainPixmap>(8);
  const auto proxy = proxyOf(served, kTransferRaw);
  // Filled with ones, so that a byte which the proxy leaves untouched counts neither as a zero nor
  // as a pixel.
  Bytes pixels(64 * 64, 1);
  // Asks for 2 by 2 pixels in a block of 64 by 64 at 8 bits. Four bytes carry pixels and the other
  // 4,092 must be zero.
  ASSERT_OK(proxy.as<IPixmapClient>()->GetPixels(0, 0, 2, 2, 8, 64, 64, 0, 64 * 64, pixels.data()));
  EXPECT_EQ(std::ranges::count(pixels, 0), 64 * 64 - 4);
  // The block needs 64 bytes, so a buffer of 63 is one too small.
  EXPECT_EQ(proxy->getPixels(0, 0, 8, 8, 63, pixels.data()), E_FAIL);
  uerIgnoreError();

  int32_t quality = 0;
  // 300 is 0x12C, and its low byte 0x2C is 44.
  ASSERT_OK(proxy->setQuality(300));
  served->getQuality(&quality);
  EXPECT_EQ(quality, 44);
}

TEST(ModuleListStub, EveryClientListsTheServersStoresAndItsAdministratorSwitchesThem) {
  const AssetManagers server;
  const auto stub = createInstance<IMessageSink>(CLSID_AssetStoreMgrServer);
  stub.as<ISetBaseObject>()->setBaseObject(server.stores);
  const auto user = newUser("ann", "");
  const auto proxy = createInstance<IAssetStoreMgr>(CLSID_AssetStoreMgrClient);
  // The wire holds the same user object as the test, so making that user an administrator later
  // takes effect without a new connection.
  proxy.as<IMessageClient>()->attachTarget(makeObject<Wire>(stub, user));

  int32_t count = 0;
  CLSID last;
  ASSERT_OK(proxy->GetModuleCount(&count));
  ASSERT_OK(proxy->GetModuleClassID(count - 1, &last));
  EXPECT_FAILS(proxy->SetStoreActive(last, false), AccessError::kNotAllowed);
  user->setAdministrator(true);
  for (const bool wanted : {false, true}) {
    // Starts as the opposite of what is wanted, so a call that succeeds but writes nothing is
    // noticed.
    bool active = !wanted;
    ASSERT_OK(proxy->SetStoreActive(last, wanted));
    ASSERT_OK(proxy->IsModuleActive(last, &active));
    EXPECT_EQ(active, wanted);
  }
  // The indexes end at count - 1. The proxy answers for the first one beyond, while the negative
  // index below goes straight to the stub.
  EXPECT_EQ(proxy->GetModuleClassID(count, &last), E_FAIL);
  EXPECT_FAILS(send(stub, message::kGetModuleID, packs::record(key::kModuleIndex, -1)), AccessError::kBadArgument);

  CInterfacePtr<IPack> reply;
  CInterfacePtr<IMessageSink> sink;
  // Calls the stub directly, because send() would stop a null request in ask().
  EXPECT_FAILS(stub->handleMessage(user, message::kGetModuleID, nullptr, nullptr, reply.out(), sink.out()),
               AccessError::kBadArgument);
  // The order matters: once the peer is gone, even the count, which was answered before, finds the
  // sink closed.
  for (const int32_t code : {kMessagePeerGone, message::kCountModules}) {
    EXPECT_EQ(stub->handleMessage(user, code, nullptr, nullptr, reply.out(), sink.out()), kSinkClosed);
  }
}

}  // namespace
