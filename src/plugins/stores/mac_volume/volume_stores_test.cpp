// The stores that note for other clients where files on servers lie.
#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>

#include "base/file/path.h"
#include "base/references/media_ref.h"
#include "base/system/host.h"
#include "base/system/system_paths.h"
#include "interfaces/assets/asset_store.h"
#include "interfaces/assets/remote_module.h"
#include "interfaces/plugins/plug_in_module.h"
#include "plugins/sdk/mac/mac_data.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/stores/mac_volume/mac_reference.h"
#include "plugins/stores/mac_volume/mac_reference_pack.h"
#include "plugins/stores/unix_volume/unix_reference.h"
#include "tests/support/asset_managers.h"
#include "tests/support/results.h"
#include "tests/support/second_process.h"
#include "tests/support/temp_folder.h"

namespace {

using namespace mac_reference_key;

// The file lies in the configuration folder, outside the test's own `folder`, so the test that
// writes it also has to remove it.
std::string sharingFile() { return nativePath(ospGetConfDir()) + "/FileSharing.info"; }

// Runs in a second process. The address is written under a temporary name and then renamed,
// because a rename within one folder happens in one step: whoever waits for `arguments[0]` to
// appear can't read half an address. `pause` then keeps the process, and with it `server`, alive
// until a signal arrives.
const ProcessStep kServe("serveVolumes", [](const StepArguments& arguments) {
  const CXString address = configureFreePort();
  const AssetServer server;
  writeTestFile(arguments[0] + ".new", address.toUtf8());
  rename((arguments[0] + ".new").c_str(), arguments[0].c_str());
  pause();
});

struct VolumeStores : testing::Test {
  // The body of a destructor runs before the members go, so `client` still exists while the
  // network shuts down.
  ~VolumeStores() override { network->shutdown(0); }

  CInterfacePtr<IAssetStore3> store(const CLSID& id) const {
    CInterfacePtr<IPlugInModule> module;
    EXPECT_OK(client.stores->GetModule(id, module.out()));
    return module.as<IAssetStore3>();
  }

  /// The location that a new reference shows once it was saved and loaded; empty for a path that it refuses.
  std::string locate(const CLSID& id, const CXString& path, bool mayAskServers) const {
    CInterfacePtr<IAssetRef> reference;
    EXPECT_OK(store(id)->CreateAssetRefEx(nullptr, mayAskServers, reference.out()));
    // A refused path ends here with an empty string and isn't counted as a failure, so tests can
    // compare the answer with "" to check a refusal.
    if (FAILED(reference.as<IWinFileAssetRef>()->SetPath(path))) return "";
    const auto saved = newMemoryStream();
    CInterfacePtr<IAssetRef> loaded;
    CXString kind;
    CXString location;
    EXPECT_OK(reference->SaveToPack(saved));
    EXPECT_OK(store(id).as<IAssetStore>()->NewAssetRef(saved, loaded.out()));
    EXPECT_OK(loaded->GetDisplayName(&kind, &location));
    EXPECT_FALSE(kind.isEmpty());
    return location.toUtf8();
  }

  const TempFolder folder;
  // Must stay above `client`, whose initializer uses it: members are set up in the order of their
  // declaration and destroyed in reverse.
  const CInterfacePtr<IConnectionManager> network = startConnectionManager(false);
  const AssetManagers client{network, newUser("ann", "")};
  const std::string user = osuGetUserName().toUtf8();
};

TEST_F(VolumeStores, AServerTranslatesTheNetworkNamesOfItsClients) {
  // No server is known yet, so the store falls back on a rule of its own: the share `ann` is
  // replaced by /home/ and the system's user name, and the rest of the path is kept.
  EXPECT_EQ(locate(CLSID_UnixVolumeStore, u"//fs1/ann/docs/a.txt", true), "fs1:/home/" + user + "/docs/a.txt");

  // Each section maps a volume name, as one kind of client knows it, to a folder of the server.
  // The checks below use the first for a Windows path and the second for a Macintosh reference.
  writeTestFile(sharingFile(),
                "[Windows]\nServer Name=fs1\nVolume Name=ann\nVolume Path=/export/home/ann/\n"
                "[Macintosh]\nServer Name=MACSRV\nVolume Name=Photos\nVolume Path=/export/photos/\n");
  StepProcess server = kServe.start({folder / "address"});
  // Waits for the other process for at most 3000 times 10 ms, which is 30 seconds plus the time of
  // the calls.
  for (int tries = 0; tries < 3000 && access((folder / "address").c_str(), F_OK) != 0; ++tries) usleep(10'000);
  const CXString address = folder.read("address");
  client.stores.as<IAssetStoreMgr4>()->AddRemoteServer(address, address);

  // Now the server's table decides: fs1 and ann match the [Windows] section, so /docs/a.txt is put
  // under /export/home/ann/. What stands before the colon isn't compared with a fixed name.
  EXPECT_THAT(locate(CLSID_UnixVolumeStore, u"//fs1/ann/docs/a.txt", true),
              testing::EndsWith(":/export/home/ann/docs/a.txt"));
  // The fallback is still used in two cases: where the reference may not ask servers, and where no
  // entry matches, as for fs2.
  EXPECT_EQ(locate(CLSID_UnixVolumeStore, u"//fs1/ann/docs/a.txt", false), "fs1:/home/" + user + "/docs/a.txt");
  EXPECT_EQ(locate(CLSID_UnixVolumeStore, u"//fs2/ann/docs/a.txt", true), "fs2:/home/" + user + "/docs/a.txt");

  // This asks the server directly, without a reference in between. /export/photos/ is the volume's
  // own path, so of /export/photos/2006/Jan/a.tif the folders 2006 and Jan remain, joined by a
  // colon and without the file name.
  Pack request = Pack::record();
  request.putString("uLcP"_fcc, u"/export/photos/2006/Jan/a.tif");
  const auto sent = newMemoryStream();
  CInterfacePtr<IDataStream> reply;
  WritePackToStream(sent, request);
  EXPECT_OK(client.stores.as<IRemoteModule>()->SendStoreRequest(address, CLSID_MacVolumeStore, sent, reply.out()));
  // Without a reply the empty pack makes the comparisons below fail, where reading a null stream
  // might end the whole test run.
  const Pack answer = reply ? ReadPackFromStream(reply) : Pack();
  EXPECT_EQ(answer.view().getString(kFolders), u"2006:Jan");
  EXPECT_EQ(answer.view().getString(kUser), osuGetUserName().view());
  std::filesystem::remove(sharingFile());
}

TEST_F(VolumeStores, OnlyFilesOnSharedVolumesGetAReference) {
  // The reference needs no server and no existing file: the parts of the network path are simply
  // joined with colons after a leading asterisk.
  EXPECT_EQ(locate(CLSID_MacVolumeStore, u"//MACSRV/Photos/2006/Jan/a.tif", false), "*:MACSRV:Photos:2006:Jan:a.tif");
  const CXString local = folder.write("a.tif", "");
  EXPECT_EQ(locate(CLSID_MacVolumeStore, local, true), "");
  EXPECT_EQ(locate(CLSID_UnixVolumeStore, local, true), "");
  // Cataloging such a file goes on with the references that there are.
  EXPECT_FALSE(client.referenceTo(folder / "a.tif").empty());
}

TEST_F(VolumeStores, AMacintoshIsToldHowToMountTheVolumeAndWhatTheFileIs) {
  // Longer than the 31 characters that the mount record has room for, so that the test sees where
  // the name is cut and where it isn't.
  const std::string longName(40, 's');
  const std::string path = folder.write("mac/A/c.tif", "");
  CFileSharingInfo sharing(folder.write(
      "info", "[Macintosh]\nServer Name=" + longName + "\nVolume Name=Photos\nVolume Path=" + folder / "mac"));
  const Pack plain = MacRefFromSFMPath(sharing, path, u"ann", nullptr);
  EXPECT_EQ(plain.view().getString(kServer)->size(), 40u);
  // The file has no Finder information yet, so the key is left out rather than filled with zeros.
  EXPECT_FALSE(plain.view().has(kType));
  const ByteSpan mount = plain.view()[kMountRecord].data();
  ASSERT_EQ(mount.size(), 167u);
  const std::string record(mount.begin(), mount.end());
  // The record starts with its own size in two bytes, high byte first: 0x00A7 is 167. The literal
  // is split after \xA7 because a hex escape takes in every hex digit that follows, and the "af"
  // of "afpm" would be read as part of it. The explicit 12 is needed since the text contains null
  // bytes.
  EXPECT_EQ(record.substr(0, 12), std::string("\0\xA7"
                                              "afpm\0\0\0\0\0\2",
                                              12));
  // Names are stored with a length byte in front: 0x1F is 31, followed by the first 31 of the 40
  // characters. The volume's name starts at 89 and the user's at 117, whatever the length of the
  // names before them.
  EXPECT_EQ(record.substr(57, 32), '\x1F' + longName.substr(0, 31));
  EXPECT_EQ(record.substr(89, 7) + record.substr(117, 4), "\6Photos\3ann");

  folder.write("mac/Icon\r", "");
  if (!mac_data::writeFinderInfo(path, u"TIFF", u"ogle")) GTEST_SKIP() << "no extended attributes here";
  const Pack typed = MacRefFromSFMPath(sharing, path, u"ann", nullptr);
  EXPECT_EQ(typed.view().getLong(kType), int32_t{"TIFF"_fcc});
  EXPECT_EQ(typed.view().getLong(kCreator), int32_t{"ogle"_fcc});

  // The path lies below both volumes. The deeper one must win, which leaves only A as a folder;
  // with the root volume alone, as in the last check, there is no reference at all.
  const Pack disc = MacRefFromLocalVolume({{{"/", "Computer"}, {folder / "mac", "DISC", DriveType::kOptical}}}, path);
  EXPECT_EQ(disc.view().getString(kFolders), u"A");
  EXPECT_EQ(disc.view()[kDriver].data().size(), 8u);
  EXPECT_FALSE(MacRefFromLocalVolume({{{"/", "Computer"}}}, path));
}

TEST_F(VolumeStores, TheSlotOfAVersion4ReferenceKeepsTheWholeReference) {
  CInterfacePtr<IAssetRef> reference;
  ASSERT_OK(store(CLSID_MacVolumeStore)->CreateAssetRefEx(nullptr, false, reference.out()));
  ASSERT_OK(reference.as<IWinFileAssetRef>()->SetPath(u"//MACSRV/Photos/2006/Jan/a.tif"));
  Pack slot;
  ASSERT_OK(reference.as<IPictara4ToAssetRef>()->SaveToMediaRefSlot(slot.out()));
  // The folders are counted and the reference is loaded after the swap, so both must cope with the
  // slot in its swapped form. The two folders are 2006 and Jan; server, volume and file name
  // aren't counted.
  ASSERT_TRUE(upkSwap(slot.get(), true));
  int32_t folders = 0;
  EXPECT_TRUE(umrSlotCountFolders(slot.get(), &folders));
  EXPECT_EQ(folders, 2);
  CInterfacePtr<IAssetRef> loaded;
  CXString kind;
  CXString location;
  ASSERT_OK(store(CLSID_MacVolumeStore)->CreateAssetRefEx(nullptr, false, loaded.out()));
  ASSERT_OK(loaded.as<IPictara4ToAssetRef>()->LoadFromMediaRefSlot(slot.get()));
  EXPECT_OK(loaded->GetDisplayName(&kind, &location));
  EXPECT_EQ(location, u"*:MACSRV:Photos:2006:Jan:a.tif");
}

}  // namespace
