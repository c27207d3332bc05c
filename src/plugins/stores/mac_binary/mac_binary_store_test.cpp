/*
 * Runs the MacBinary store through the real asset environment on a fixture file, on copies of it
 * in a temporary folder and on byte strings in memory. The tests follow a member from the
 * container's parser to its forks, record and saved reference, then overwrite and delete it, and
 * last change single bytes of the head to find the limits of recognition. The helpers turn both
 * forks into one string, so that a single comparison covers them.
 */
#include <gmock/gmock.h>

#include "base/values/stream_access.h"
#include "cataloging/assets/environments.h"
#include "cataloging/run/asset_helpers.h"
#include "model/session/app_env.h"
#include "plugins/stores/mac_binary/mac_binary_asset.h"
#include "plugins/stores/mac_binary/mac_binary_store.h"
#include "tests/support/filter_rig.h"
#include "tests/support/results.h"
#include "tests/support/started_model.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_pictures.h"

namespace {

using AssetPtr = CInterfacePtr<IAssetAccess>;

// A missing or failing stream gives a text of its own, so that it cannot be taken for an empty
// fork.
std::string contentOf(IDataStream* stream) {
  const auto bytes = stream ? streams::readAll(stream) : std::nullopt;
  return bytes ? std::string(bytes->begin(), bytes->end()) : "(unreadable)";
}

// The results of opening are ignored here, as a stream that stays null shows up as "(unreadable)"
// in the text.
std::string forksOf(IAssetAccess* asset) {
  CInterfacePtr<IDataStream> data;
  CInterfacePtr<IDataStream> fork;
  asset->OpenDataStream(StreamMode::kRead, data.out());
  asset->OpenForkStream(StreamMode::kRead, fork.out());
  return contentOf(data) + '|' + contentOf(fork);
}

class MacBinary : public testing::Test {
 protected:
  AssetPtr file(const std::string& path) const { return cataloging::accessFromString(env_, path); }

  AssetPtr memberOf(IAssetAccess* container) const {
    const auto parser = cataloging::parserOf(env_, container);
    AssetPtr member;
    GUID type;
    // Next has to answer S_OK itself; S_FALSE is also a success code but brings no member.
    return parser && parser->Next(member.out(), &type) == S_OK ? member : nullptr;
  }

  // Must stay before env_, which is made from its session; members are initialised in the order of
  // their declaration.
  const StartedModel model_;
  CAppEnv* const env_ = cataloging::environmentOf(model_.session, {});
  const TempFolder folder_;
};

TEST_F(MacBinary, AFileFromAMacintoshDiskHasItsRecordForksAndType) {
  const auto member = memberOf(file(FIXTURES "/hafen.bin"));
  ASSERT_TRUE(member);
  std::string data;
  // 25 times 12 characters make the 300 bytes that the record must show below.
  for (int part = 0; part < 25; ++part) data += "harbour data";
  EXPECT_EQ(forksOf(member), data + "|fork bytes");
  CXString type;
  CXString creator;
  uint16_t flags = 0;
  EXPECT_OK(member->GetMacTypeCreator(&type, &creator));
  EXPECT_OK(member.as<IMacFileAssetAccess2>()->GetFinderFlags(&flags));
  EXPECT_EQ(type + creator, u"JPEGogle");
  // Just the high byte is compared, which the head keeps at byte 73.
  EXPECT_EQ(flags & 0xFF00, 0x2000);

  using namespace record_field_uid;
  const auto record = makeObject<NotingRecord>();
  CInterfacePtr<IPlugInModule> store;
  ASSERT_OK(env_->assetStoreMgr->GetModule(CLSID_MacBinStore, store.out()));
  EXPECT_OK(store.as<IAssetStore>()->GetAssetInformation(member, record));
  EXPECT_EQ(record->texts[kAssetName], u"Hafen \u00fcber");
  // This is 1'100'000'000 seconds after 1970 in UTC, so the test does not depend on the time zone
  // of the machine.
  EXPECT_EQ(record->texts[kAssetModificationID], u"2004-11-09 11:33:20");
  EXPECT_EQ(record->numbers[kAssetCreated], 1'000'000'000);
  EXPECT_EQ(record->numbers[kDataSize], 300);
  EXPECT_EQ(record->numbers[kResourceForkSize], 10);

  // A saved reference must lead back to the same member, with both forks, after it is loaded anew.
  const auto saved = cataloging::saveAsset(cataloging::assetOf(env_, member));
  ASSERT_TRUE(saved);
  const auto found = cataloging::accessOf(cataloging::loadAsset(env_, *saved), 0);
  ASSERT_TRUE(found);
  EXPECT_EQ(forksOf(found), forksOf(member));
  bool same = false;
  EXPECT_OK(found->IsSameAsset(member, &same));
  EXPECT_TRUE(same);
}

TEST_F(MacBinary, ACopyIntoAFileIsListedByOtherPrograms) {
  const std::string path = folder_.write("target.bin", readTestFile(FIXTURES "/hafen.bin"));
  const auto member = memberOf(file(path));
  ASSERT_TRUE(member);
  // Without dates nothing is copied, and the old file stays.
  EXPECT_EQ(member->CopyFrom(memoryAsset(u"x", {})), E_FAIL);
  EXPECT_EQ(readTestFile(path), readTestFile(FIXTURES "/hafen.bin"));

  const std::string name = "a_name_that_is_longer_than_a_Macintosh_allows";
  ASSERT_OK(member->CopyFrom(file(folder_.write(name, std::string(300, 'x')))));
  // The head of 128 bytes, 300 of data and 84 of padding; the source has no resource fork, so
  // nothing follows.
  EXPECT_EQ(readTestFile(path).size(), 512u);
  EXPECT_EQ(forksOf(memberOf(file(path))), std::string(300, 'x') + '|');
  // An independent program reads the head, which shows that the file is valid beyond this store's
  // own reader. Its error output goes to the list too.
  runTool({"sh", "-c", "macunpack -i '" + path + "' > '" + folder_ / "list" + "' 2>&1"});
  // The name has 45 characters, of which the head keeps the first 31.
  EXPECT_THAT(folder_.read("list"), testing::HasSubstr(name.substr(0, 31)));

  ASSERT_OK(member->Delete());
  EXPECT_FALSE(memberOf(file(path)));
}

TEST_F(MacBinary, OnlySoundHeadersAreRecognised) {
  const std::string sound = readTestFile(FIXTURES "/hafen.bin");
  // The bytes are taken by value, so each case changes one byte of an unchanged original.
  const auto isRecognised = [&](std::string bytes, size_t offset, char value) {
    bytes.at(offset) = value;
    return IsMacBinaryFile(memoryAsset(u"a.bin", bytesOf(bytes)));
  };
  // Byte 0 is zero already, so this is the unchanged fixture.
  EXPECT_TRUE(isRecognised(sound, 0, 0));
  EXPECT_FALSE(isRecognised(sound.substr(0, 128), 0, 0));
  // The last fork ends at 522, so one byte less must fail.
  EXPECT_FALSE(isRecognised(sound.substr(0, 521), 0, 0));
  // The pairs hit the first byte, an empty name, a name one above the limit of 63, a zero inside
  // the name, and the reserved bytes at both ends of their ranges. The value at 88 makes the
  // resource length 0x80000A, above kLongestFork and past the end of the file.
  for (const auto& [offset, value] :
       {std::pair<size_t, char>{0, 1}, {1, 0}, {1, 64}, {3, 0}, {74, 1}, {82, 1}, {88, '\x80'}, {102, 1}, {115, 1}}) {
    EXPECT_FALSE(isRecognised(sound, offset, value)) << offset;
  }
  // The bytes read as a name of length 1 with all reserved bytes zero; it is refused because both
  // forks are empty.
  EXPECT_FALSE(isRecognised(std::string("\0\1\x9", 3) + std::string(500, '\0'), 0, 0));  // A black TGA picture.

  // The signature alone is enough, so only the forks fail.
  std::string signedHead = sound;
  // Byte 84 is the second of the data length, which grows from 300 to 65'836 and so runs past the
  // end of the file.
  signedHead.replace(102, 4, "mBIN").at(84) = 1;
  const auto member = CreateMacBinaryAsset(memoryAsset(u"a.bin", bytesOf(signedHead)));
  ASSERT_TRUE(member);
  CInterfacePtr<IDataStream> data;
  EXPECT_EQ(member->OpenDataStream(StreamMode::kRead, data.out()), E_FAIL);
}

}  // namespace
