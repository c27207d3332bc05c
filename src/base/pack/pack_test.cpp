/*
 * Checks packs against exact bytes, against a model and against damaged input. Most tests build a
 * pack through `Pack`, act on it with the `upk` functions and compare the resulting bytes.
 * Expected failures are followed by `tookBadArgument`, which also takes the error, so that the
 * next check starts without one.
 */
#include "base/pack/pack.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/bytes/byte_writer.h"
#include "base/error/error_state.h"
#include "base/text/iso_string.h"

namespace {

using namespace pack_type;
using namespace std::string_view_literals;
using testing::ElementsAre;
using Bytes = std::vector<uint8_t>;

constexpr FourCC kVersion = "Vers"_fcc;

Bytes copyOf(ByteSpan bytes) { return {bytes.begin(), bytes.end()}; }
bool tookBadArgument() { return SavedError::take().code() == static_cast<int32_t>(Error::kBadArgument); }

// The words are stored in the machine's own byte order, and nothing checks them, which lets tests
// build damaged packs.
Pack fromWords(std::initializer_list<uint32_t> words) { return Pack(OwnedHandle::copyOf(bytesOf(words)).detach()); }

std::vector<FourCC> keysOf(PackView record) {
  std::vector<FourCC> keys;
  for (const PackItem& item : record) keys.push_back(item.key);
  return keys;
}

Pack everyType() {
  Pack values = Pack::list();
  for (const FourCC type : {kUnicode, kLong, kInt64, kShort, kFixed, kGuid, kDouble}) {
    // Sixteen bytes divide evenly into units of 2, 4, 8 and 16, so each of these types gets a
    // value that can be swapped.
    values.append(type, bytesOf("0123456789abcdef"sv));
  }
  // Three bytes are no multiple of the 4-byte word, so these items need padding.
  for (const FourCC type : {kAlias, kFileSpec, kText, kByte, kBool, kHandle}) values.append(type, bytesOf("odd"sv));
  values.appendPack(Pack::record());
  Pack record = Pack::record();
  record.putPack("vals"_fcc, values);
  record.putString("name"_fcc, u"Zoë");
  return record;
}

TEST(Pack, HasTheStoredForm) {
  Pack record = Pack::record();
  ASSERT_TRUE(record.putLong(kVersion, 7));
  // Type, count, then one item of length, key, type and value: six words, 24 bytes, with the low
  // byte first.
  EXPECT_EQ(copyOf(record.bytes()), (Bytes{0x6F, 0x63, 0x65, 0x72, 1,    0,    0,    0,    4, 0, 0, 0,
                                           0x73, 0x72, 0x65, 0x56, 0x67, 0x6E, 0x6F, 0x4C, 7, 0, 0, 0}));
  ASSERT_TRUE(upkSwap(record.get(), false));
  EXPECT_EQ(copyOf(record.bytes()), copyOf(bytesOf("reco\0\0\0\1\0\0\0\4VersLong\0\0\0\7"sv)));
}

TEST(Pack, EveryTypeSurvivesTheOtherByteOrder) {
  const Pack original = everyType();
  const Pack swapped = Pack::copyOf(original);
  ASSERT_TRUE(upkSwap(swapped.get(), false));
  const std::string text(swapped.bytes().begin(), swapped.bytes().end());
  // Texts swap in pairs, longs in fours and doubles in eights. A GUID swaps as 4, 2 and 2 bytes
  // and keeps its last eight; plain text stays as it is.
  for (const char* value :
       {"UChr1032547698badcfe", "Long32107654ba98fedc", "Dble76543210fedcba98", "gUid3210547689abcdef", "textodd"}) {
    EXPECT_THAT(text, testing::HasSubstr(value));
  }
  bool foreign = false;
  EXPECT_TRUE(upkDetect(text.data(), text.size(), &foreign));
  EXPECT_TRUE(foreign);
  EXPECT_EQ(copyOf(Pack::fromBytes(swapped.bytes()).bytes()), copyOf(original.bytes()));
}

TEST(Pack, OnlyATypeWithoutRuleIsReportedBySwap) {
  // Three bytes are no whole number of 16-bit characters: the swap fails but leaves no error,
  // unlike the unknown type below.
  EXPECT_FALSE(upkSwap(Pack::of(kUnicode, bytesOf("odd"sv)).get(), false));
  EXPECT_EQ(pendingErrorCode(), 0);
  EXPECT_FALSE(upkSwap(Pack::of("\1ACK"_fcc, {}).get(), false));
  EXPECT_EQ(pendingErrorParameter(), u"'\\x01ACK'");
  EXPECT_TRUE(tookBadArgument());
}

TEST(Pack, ANewLengthMovesTheKeyToTheEnd) {
  Pack record = Pack::record();
  record.putLong(kVersion, 7);
  record.putBool("last"_fcc, true);
  // A value of the same length is replaced in place, so the key keeps its position.
  record.putLong(kVersion, 5);
  EXPECT_THAT(keysOf(record), ElementsAre(kVersion, "last"_fcc));
  record.putString(kVersion, u"seven");
  EXPECT_THAT(keysOf(record), ElementsAre("last"_fcc, kVersion));
  EXPECT_EQ(record.view().getString(kVersion), u"seven");
  EXPECT_TRUE(record.remove(kVersion) && record.remove("last"_fcc));
  EXPECT_EQ(copyOf(record.bytes()), copyOf(Pack::record().bytes()));
}

TEST(Pack, CanBePutIntoItself) {
  Pack record = everyType();
  const Bytes before = copyOf(record.bytes());
  // The source is the very block being changed, so the stored value must match the bytes from
  // before the call.
  ASSERT_TRUE(record.putPack("vals"_fcc, record));
  EXPECT_EQ(copyOf(record.view()["vals"_fcc].bytes()), before);
}

TEST(Pack, ReadersTakeWhatFitsAndConvertTexts) {
  Pack record = Pack::record();
  record.putLong("long"_fcc, -12);
  record.putDouble("dble"_fcc, 1.5);
  record.putBool("bool"_fcc, true);
  record.put("text"_fcc, kText, bytesOf("caf\xE9s"sv));

  // Only the low byte may change: a bool fills one byte, and the other three keep their 0x010203.
  int32_t number = 0x01020300;
  EXPECT_TRUE(upkRecGetLong(record.get(), "bool"_fcc, &number));
  EXPECT_EQ(number, 0x01020301);
  EXPECT_FALSE(upkRecGetLong(record.get(), "dble"_fcc, &number));
  EXPECT_TRUE(tookBadArgument());
  EXPECT_FALSE(upkRecGetLong(record.get(), "none"_fcc, &number));
  EXPECT_EQ(pendingErrorParameter(), u"'none'");
  EXPECT_TRUE(tookBadArgument());

  uisString255 text;
  // There is room for four characters, so "cafés" loses its last one.
  EXPECT_TRUE(upkRecGetIsoString(record.get(), "text"_fcc, uisByteSize(4), &text));
  EXPECT_EQ(uisView(&text), u"café");
  uint8_t pascal[3];
  // Three bytes hold the length byte and two characters.
  EXPECT_TRUE(upkRecGetPString(record.get(), "text"_fcc, sizeof pascal, pascal));
  EXPECT_THAT(pascal, ElementsAre(2, 'c', 'a'));
  EXPECT_FALSE(upkRecGetPString(record.get(), "long"_fcc, sizeof pascal, pascal));
  EXPECT_EQ(pendingErrorCode(), 0);
  OwnedHandle digits;
  ASSERT_TRUE(upkRecGetIsoHdl(record.get(), "long"_fcc, digits.out()));
  EXPECT_EQ(uisView(reinterpret_cast<const uisString255*>(digits.data())), u"-12");
}

TEST(Pack, ListMatchesAModelUnderMixedReadsAndChanges) {
  std::mt19937 random(2);
  const Pack list = Pack::list();
  std::vector<Bytes> model;
  for (int step = 0; step < 3000; ++step) {
    // The index may equal the size, which is valid for inserting at the end but not for deleting.
    const size_t index = random() % (model.size() + 1);
    if (random() % 3 == 0 && index < model.size()) {
      ASSERT_TRUE(upkListDeleteItem(list.get(), index));
      model.erase(model.begin() + index);
    } else {
      // Lengths from 0 to 8 cover empty values and every amount of padding.
      const Bytes& value = *model.emplace(model.begin() + index, random() % 9, static_cast<uint8_t>(step));
      ASSERT_TRUE(upkListInsertPtr(list.get(), index, kByte, value.data(), value.size()));
    }
    if (model.empty()) continue;
    // Random reads between changes leave the cursor before, at or behind the next edit, so a stale
    // position would show up as a wrong value.
    const size_t probe = random() % model.size();
    OwnedHandle value;
    ASSERT_TRUE(upkListGetIndHdl(list.get(), probe, nullptr, value.out()));
    ASSERT_EQ(copyOf(value.bytes()), model[probe]);
  }
  EXPECT_TRUE(Pack::fromBytes(list.bytes()));
  EXPECT_FALSE(upkListInsertPtr(list.get(), model.size() + 1, kByte, "", 0));
  EXPECT_TRUE(tookBadArgument());
}

TEST(Pack, WalkHandsOutNestedPacksWholeAndCanStop) {
  const Pack record = everyType();
  std::vector<Bytes> seen;
  const auto visit = [](FourCC, FourCC, int32_t length, const void* data, void* context, bool* goOn) {
    static_cast<std::vector<Bytes>*>(context)->push_back(copyOf(ByteSpan(static_cast<const uint8_t*>(data), length)));
    *goOn = false;
    return true;
  };
  // Stopping early still counts as success, and "name" is never visited.
  EXPECT_TRUE(upkRecEnumerate(record.bytes().data(), record.bytes().size(), visit, &seen));
  EXPECT_THAT(seen, ElementsAre(copyOf(record.view()["vals"_fcc].bytes())));
}

TEST(Pack, RepairCorrectsNestedCounts) {
  // Both counts are too high, 2 and 9 for one item each. The length 16 is right: it covers the
  // inner count, length, type and value.
  const Pack pack = fromWords({kRecord, 2, 16, kVersion, kList, 9, 4, kLong, 7});
  EXPECT_FALSE(upkDetect(pack.bytes().data(), pack.bytes().size(), nullptr));
  bool changed = false;
  EXPECT_TRUE(upkRepair(pack.get(), &changed) && changed);
  EXPECT_EQ(copyOf(pack.bytes()), copyOf(fromWords({kRecord, 1, 16, kVersion, kList, 1, 4, kLong, 7}).bytes()));
  EXPECT_TRUE(upkRepair(pack.get(), &changed) && !changed);
}

TEST(Pack, DamagedLengthsAreRefusedEverywhere) {
  const auto mustNotBeCalled = [](int32_t, FourCC, int32_t, const void*, void*, bool*) {
    ADD_FAILURE();
    return true;
  };
  // The value has only 4 bytes. A length of 5 pads to 8, the largest ones wrap when rounded up or
  // added to a header in 32 bits, and those from 0x80000000 turn negative as signed numbers.
  for (const uint32_t length : {5u, 0x7FFFFFFFu, 0x80000000u, 0xFFFFFFF8u, 0xFFFFFFFFu}) {
    const Pack list = fromWords({kList, UINT32_MAX, length, kByte, 0});
    Pack item;
    EXPECT_TRUE(!upkListGetIndPack(list.get(), 0, item.out()) && tookBadArgument());
    EXPECT_TRUE(!upkListEnumerate(list.bytes().data(), list.bytes().size(), mustNotBeCalled, nullptr) &&
                tookBadArgument());
    EXPECT_TRUE(!Pack::fromBytes(list.bytes()) && tookBadArgument());
    EXPECT_TRUE(!upkRepair(list.get(), nullptr) && tookBadArgument());
    EXPECT_TRUE(!upkSwap(list.get(), false) && tookBadArgument());
  }
  // Seven bytes are one short of the smallest container.
  EXPECT_FALSE(upkDetect("ocer\0\0\0", 7, nullptr));
}

TEST(Pack, EndlessNestingIsRefused) {
  constexpr uint32_t kLevels = 200'000;
  ByteWriter writer;
  // An inner list's type word doubles as the type of the item that holds it, so each level adds 12
  // bytes. The innermost item has length 4, just its count, and the one around it 16.
  for (uint32_t left = kLevels; left > 0; --left) writer.u32(kList).u32(1).u32(4 + 12 * (left - 1));
  writer.u32(kList).u32(0);
  const Pack pack = Pack::copyOf(PackView(writer.view()));
  EXPECT_TRUE(!upkRepair(pack.get(), nullptr) && tookBadArgument());
  EXPECT_TRUE(!upkSwap(pack.get(), false) && tookBadArgument());
}

}  // namespace
