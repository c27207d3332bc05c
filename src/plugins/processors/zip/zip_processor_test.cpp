#include "plugins/processors/zip/zip_processor.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>

#include "base/error/error_state.h"
#include "base/file/file_error.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "cataloging/assets/environments.h"
#include "interfaces/errors/error_info.h"
#include "interfaces/fields/plug_in_fields.h"
#include "model/session/app_env.h"
#include "platform/system/file_system.h"
#include "plugins/processors/zip/processor_error.h"
#include "services/values/asset_collections.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/silent_progress.h"
#include "tests/support/started_model.h"
#include "tests/support/temp_folder.h"

namespace {

using testing::ElementsAre;

TEST(ZipParameters, ReadAndWriteTheirText) {
  constexpr const char* kOff = " MacResourceSupport=0 MacBinary=0 MacOSXCompatible=0";
  const std::pair<std::string, std::string> cases[] = {
      {"", R"(ZipFile="Archive")" + std::string(kOff)},
      {"ZipFile=Photos.ZIP", R"(ZipFile="Photos.zip")" + std::string(kOff)},
      {"ZipFile=5\"-Disks", R"(ZipFile="5-Disks.zip")" + std::string(kOff)},
      {R"(  zipfile="My a.b Photos" Else=7)", R"(ZipFile="My a.b Photos.zip")" + std::string(kOff)},
      {"MacOSXCompatible=1 Encoding=MacRoman",
       R"(ZipFile="Archive" MacResourceSupport=1 MacBinary=0 MacOSXCompatible=1)"},
      {"MacResourceSupport=0 MacBinary=true",
       R"(ZipFile="Archive" MacResourceSupport=0 MacBinary=1 MacOSXCompatible=0)"},
      {"Encoding=utf8", R"(ZipFile="Archive")" + std::string(kOff) + " Encoding=UTF8"},
      {"Encoding=unknown MacBinary=x", R"(ZipFile="Archive")" + std::string(kOff)},
  };
  for (const auto& [text, written] : cases) {
    const auto parameters = ParseZipParameters(text);
    ASSERT_TRUE(parameters) << text;
    // The resources are those of the plug-in, which is not loaded here.
    ZipParameters named = *parameters;
    if (named.archiveName.isEmpty()) named.archiveName = u"Archive";
    EXPECT_EQ(FormatZipParameters(named).toUtf8(), written) << text;
  }
  EXPECT_FALSE(ParseZipParameters(u"MacBinary=-1"));
  EXPECT_TRUE(isPendingError(ZipProcessorError::kBadParameters));
  uerIgnoreError();
}

class ZipPacker : public testing::Test {
 protected:
  ZipPacker() { EXPECT_OK(packer_->Initialize(env_->assetStoreMgr, env_->options)); }

  CInterfacePtr<IAssetAccess> file(const std::string& path) const { return cataloging::accessFromString(env_, path); }

  HRESULT pack(const std::vector<CInterfacePtr<IAssetAccess>>& assets, const CXString& parameters,
               IProgress* progress = nullptr, bool* cancelled = nullptr) const {
    const auto list = makeObject<CAssetCollection2>();
    for (const auto& asset : assets) list->Append(asset);
    CInterfacePtr<IAssetAccess> result;
    return packer_->PackAssets(list, packs::record("Parm"_fcc, parameters).as<IPackSDK>(), file(folder_.path()), false,
                               progress, cancelled, result.out());
  }

  CZipEntryList members(const std::string& name) const {
    auto list = CZipEntryList::read(*newStreamSource(openFileStream(folder_ / name)));
    return list ? std::move(*list) : CZipEntryList();
  }
  std::vector<std::string> names(const std::string& name) const {
    std::vector<std::string> names;
    for (const tZipEntry& entry : members(name)) names.push_back(entry.name);
    return names;
  }
  /// Whether another program finds the archive sound.
  bool isSound(const std::string& name, const std::string& options = "") const {
    return std::system(("unzip " + options + " -tq '" + folder_ / name + "' > /dev/null").c_str()) == 0;
  }

  const StartedModel model_;
  CAppEnv* const env_ = cataloging::environmentOf(model_.session, {});
  const CInterfacePtr<CZipProcessor> packer_ = makeObject<CZipProcessor>();
  const TempFolder files_;
  const TempFolder folder_;
};

TEST_F(ZipPacker, AddsToAnArchiveAndKeepsWhatItHolds) {
  files_.write("old", "old text");
  ASSERT_EQ(std::system(("cd '" + files_.path() + "' && zip -q -fd -P pw '" + folder_ / "a.zip" +
                         "' old && echo Remark | zip -qz '" + folder_ / "a.zip" + "'")
                            .c_str()),
            0);
  const std::string before = folder_.read("a.zip");
  const std::vector assets{file(files_.write("empty", "")),         file(files_.write("1/photo.jpg", "one")),
                           file(files_.write("2/photo.jpg", "2")),  file(files_.write("Gr\u00fc\u00dfe.txt", "text")),
                           file(files_.write("inner.zip", before)), file(files_.write("Gr\xFC\xDF.txt", "text"))};
  folder_.write(".incomplete-a.zip", "what a packer that died has left");
  {
    const ErrorCollector collector;
    CInterfacePtr<IOrvidErrorList> remarks;
    ASSERT_OK(pack(assets, u"ZipFile=a"));
    ASSERT_TRUE(uerGetCollectedErrors(remarks.out()));
    CInterfacePtr<IOrvidErrorInfo> remark;
    EXPECT_OK(remarks->getError(0, nullptr, remark.out())) << "The new ones have no password.";
    remarks->clear();
  }
  EXPECT_THAT(*platform::listFolder(folder_.path()), ElementsAre("a.zip"));
  EXPECT_THAT(names("a.zip"), ElementsAre("old", "empty", "photo.jpg", "photo1.jpg", "Gr\u00fc\u00dfe.txt", "inner.zip",
                                          "Gr\xFC\xDF.txt"));
  EXPECT_TRUE(isSound("a.zip", "-P pw"));
  EXPECT_EQ(folder_.read("a.zip").substr(0, 40), before.substr(0, 40));
  EXPECT_THAT(folder_.read("a.zip"), testing::EndsWith("Remark"));
  const CZipEntryList packed = members("a.zip");
  EXPECT_EQ(packed[4].flags, zip::kUtf8Flag);
  EXPECT_EQ(packed[5].method, zip::kStored);
  EXPECT_EQ(packed[6].flags, 0) << "its name is no UTF-8";
}

TEST_F(ZipPacker, AddsToNoArchiveThatNobodyHasNamed) {
  const std::vector assets{file(files_.write("a", "text")), file(files_.write("b", "text"))};
  for (const char16_t* unnamed : {u"", u"MacBinary=0 ZipFile=\"\""}) ASSERT_OK(pack(assets, unnamed));
  const auto archives = *platform::listFolder(folder_.path());
  ASSERT_EQ(archives.size(), 2u);
  for (const std::string& archive : archives) EXPECT_THAT(names(archive), ElementsAre("a", "b"));
}

TEST_F(ZipPacker, NamesXmpFilesThatComeOneByOneAfterTheirPictures) {
  CInterfacePtr<IConversionBatch> batch;
  ASSERT_OK(packer_->NewBatch(batch.out()));
  const auto destination = file(folder_.path());
  for (const char* name : {"1/a.jpg", "2/a.jpg", "2/a.xmp", "3/a.jpg", "3/a.jpg.xmp", "4/a.xmp"}) {
    CInterfacePtr<IAssetAccess> archive;
    EXPECT_OK(batch->ConvertInto(file(files_.write(name, name)), nullptr, u"ZipFile=a", destination, archive.out()));
  }
  ASSERT_OK(batch->Finish());
  EXPECT_THAT(names("a.zip"), ElementsAre("a.jpg", "a1.jpg", "a1.xmp", "a2.jpg", "a2.jpg.xmp", "a3.xmp"));
}

TEST_F(ZipPacker, NamesPicturesLikeTheirXmpFilesThatComeFirst) {
  const std::vector<std::string> sources{"1/a.xmp", "2/a.xmp", "2/a.jpg", "1/a.tif", "3/a.png"};
  for (const std::string& name : sources) files_.write(name, name);
  CInterfacePtr<IConversionBatch> batch;
  ASSERT_OK(packer_->NewBatch(batch.out()));
  const auto destination = file(folder_.path());
  for (const std::string& name : sources) {
    CInterfacePtr<IAssetAccess> archive;
    EXPECT_OK(batch->ConvertInto(file(files_ / name), nullptr, u"ZipFile=a", destination, archive.out()));
  }
  ASSERT_OK(batch->Finish());
  EXPECT_THAT(names("a.zip"), ElementsAre("a.xmp", "a1.xmp", "a1.jpg", "a.tif", "a2.png"));
}

TEST_F(ZipPacker, NamesARawPictureLikeItsJpegWhereOtherPhotosHaveTheirNames) {
  const auto packOneByOne = [&](const std::vector<std::string>& sources) {
    CInterfacePtr<IConversionBatch> batch;
    ASSERT_OK(packer_->NewBatch(batch.out()));
    const auto destination = file(folder_.path());
    for (const std::string& name : sources) {
      CInterfacePtr<IAssetAccess> archive;
      EXPECT_OK(batch->ConvertInto(file(files_ / name), nullptr, u"ZipFile=a", destination, archive.out()));
    }
    ASSERT_OK(batch->Finish());
  };
  for (const char* name : {"1/a.jpg", "2/a.cr2", "2/a.jpg", "3/a.cr2", "3/a.jpg", "4/b.jpg", "4/b.cr2", "5/a.jpg",
                           "5/a.jpg.json", "6/c.eps", "7/c.eps", "7/c_K.eps", "8/c.eps", "8/c_K.eps"}) {
    files_.write(name, std::string(name[0], 'x'));
  }
  packOneByOne({"1/a.jpg"});
  packOneByOne({"2/a.cr2", "2/a.jpg"});
  ASSERT_OK(pack({file(files_ / "3/a.cr2"), file(files_ / "3/a.jpg")}, u"ZipFile=a"));
  EXPECT_THAT(names("a.zip"), ElementsAre("a.jpg", "a1.cr2", "a1.jpg", "a2.cr2", "a2.jpg"));

  packOneByOne({"5/a.jpg", "5/a.jpg.json"});
  EXPECT_THAT(names("a.zip"), testing::IsSupersetOf({"a3.jpg", "a3.jpg.json"}));

  packOneByOne({"6/c.eps", "7/c.eps", "7/c_K.eps", "8/c.eps", "8/c_K.eps"});
  EXPECT_THAT(names("a.zip"), testing::IsSupersetOf({"c.eps", "c1.eps", "c1_K.eps", "c2.eps", "c2_K.eps"}));

  // The raw picture may also follow later.
  packOneByOne({"4/b.jpg"});
  packOneByOne({"4/b.cr2"});
  EXPECT_THAT(names("a.zip"), testing::IsSupersetOf({"b.jpg", "b.cr2"}));
}

TEST_F(ZipPacker, LeavesWhatAnotherProgramSavesMeanwhile) {
  const auto asset = file(files_.write("a", "text"));
  ASSERT_OK(pack({asset}, u"ZipFile=a"));
  CInterfacePtr<IConversionBatch> batch;
  CInterfacePtr<IAssetAccess> archive;
  ASSERT_OK(packer_->NewBatch(batch.out()));
  ASSERT_OK(batch->ConvertInto(asset, nullptr, u"ZipFile=a", file(folder_.path()), archive.out()));
  folder_.write("a.zip", "theirs");
  EXPECT_FAILS(batch->Finish(), FileError::kHasChanged);
  EXPECT_EQ(folder_.read("a.zip"), "theirs");
}

TEST_F(ZipPacker, TwoWhoStartOneArchiveAtOnceGetTwo) {
  CInterfacePtr<IConversionBatch> slow;
  CInterfacePtr<IAssetAccess> archive;
  ASSERT_OK(packer_->NewBatch(slow.out()));
  ASSERT_OK(
      slow->ConvertInto(file(files_.write("a", "a")), nullptr, u"ZipFile=x", file(folder_.path()), archive.out()));
  ASSERT_OK(pack({file(files_.write("b", "b"))}, u"ZipFile=x"));
  ASSERT_OK(slow->Finish());
  EXPECT_THAT(names("x.zip"), ElementsAre("a"));
  EXPECT_THAT(names("x1.zip"), ElementsAre("b"));
}

TEST_F(ZipPacker, LeavesTheOldArchiveAfterAFailure) {
  const std::string path = files_.write("a.txt", "text");
  ASSERT_OK(pack({file(path)}, u"ZipFile=a"));
  const std::string before = folder_.read("a.zip");
  const auto gone = file(files_.write("gone", "x"));
  std::filesystem::remove(files_ / "gone");
  EXPECT_EQ(pack({gone}, u"ZipFile=a"), E_FAIL);
  EXPECT_EQ(folder_.read("a.zip"), before);
  EXPECT_EQ(pack({gone}, u"ZipFile=new"), E_FAIL);
  EXPECT_FALSE(std::filesystem::exists(folder_ / "new.zip"));
  uerIgnoreError();

  folder_.write("text.zip", "no archive");
  EXPECT_FAILS(pack({file(path)}, u"ZipFile=text"), ZipProcessorError::kNoArchive);
  EXPECT_EQ(folder_.read("text.zip"), "no archive");

  EXPECT_EQ(pack({file(path), gone}, u"ZipFile=a"), E_FAIL);
  EXPECT_THAT(names("a.zip"), ElementsAre("a.txt", "a1.txt")) << "the first was complete";
  uerIgnoreError();
}

/// The archives of Macs count their files in 16 bits, however many there are.
TEST_F(ZipPacker, LeavesAnArchiveThatHoldsMoreFilesThanItSays) {
  constexpr size_t kCount = 65'536 + 2;
  ByteWriter archive;
  const tZipEntry entry{.name = "a"};
  entry.writeLocal(archive);
  const auto offset = static_cast<uint32_t>(archive.size());
  for (size_t i = 0; i < kCount; ++i) entry.writeCentral(archive);
  const auto size = static_cast<uint32_t>(archive.size() - offset);
  archive.u32(zip::kEndSignature).u16(0).u16(0).u16(2).u16(2).u32(size).u32(offset).u16(0);
  const std::string before(archive.view().begin(), archive.view().end());
  folder_.write("a.zip", before);
  EXPECT_EQ(members("a.zip").size(), kCount);
  EXPECT_FAILS(pack({file(files_.write("b", "text"))}, u"ZipFile=a"), ZipProcessorError::kNotPacked);
  EXPECT_EQ(folder_.read("a.zip"), before);
}

TEST_F(ZipPacker, AFullDiskLeavesTheOldArchive) {
  const std::vector assets{file(files_.write("a.txt", "text"))};
  ASSERT_OK(pack(assets, u"ZipFile=a"));
  const std::string before = folder_.read("a.zip");
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit usual{};
  getrlimit(RLIMIT_FSIZE, &usual);
  const auto packInto = [&](size_t room) {
    const rlimit full{room, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    const HRESULT result = pack(assets, u"ZipFile=a");
    setrlimit(RLIMIT_FSIZE, &usual);
    return result;
  };
  // There is room for no copy, for a copy and half a member, and for all but the directory.
  for (const size_t room : {before.size() / 4, before.size() / 2, before.size()}) {
    EXPECT_FAILS(packInto(room), Error::kReadWriteFailed);
    EXPECT_EQ(folder_.read("a.zip"), before) << room;
  }
}

TEST_F(ZipPacker, ACancelDropsTheUnfinishedMember) {
  int left = 4;
  const auto progress = makeObject<SilentProgress>([&] { return --left < 0; });
  const auto small = file(files_.write("small", "text"));
  const auto large = file(files_.write("large", std::string(1 << 20, 'x')));
  bool cancelled = false;
  EXPECT_OK(pack({small, large, small}, u"ZipFile=a", progress, &cancelled));
  EXPECT_TRUE(cancelled);
  EXPECT_THAT(names("a.zip"), ElementsAre("small"));
  EXPECT_TRUE(isSound("a.zip"));
}

TEST_F(ZipPacker, CarriesBothHalvesOfAMacintoshFile) {
  const auto photo = memoryAsset(u"Report", bytesOf(std::string("data")), bytesOf(std::string("fork")));
  ASSERT_OK(pack({photo}, u"ZipFile=a MacOSXCompatible=1"));
  EXPECT_THAT(names("a.zip"), ElementsAre("Report", "__MACOSX/._Report"));
  ASSERT_OK(pack({photo}, u"ZipFile=b MacBinary=1"));
  const CZipEntryList packed = members("b.zip");
  ASSERT_EQ(packed.size(), 1u);
  EXPECT_EQ(packed[0].name, "Report.bin");
  EXPECT_EQ(packed[0].size, 3u * 128);
  EXPECT_EQ(std::string(packed[0].extra.begin() + 4, packed[0].extra.end()), "ZPIT\x06ReportBINASITx");
  ASSERT_OK(pack({file(files_.write("plain", "text"))}, u"ZipFile=c MacBinary=1"));
  EXPECT_TRUE(isSound("a.zip") && isSound("b.zip") && isSound("c.zip"));
}

}  // namespace
