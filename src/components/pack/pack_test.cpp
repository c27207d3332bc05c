/*
 * Tests the pack component through its interfaces, from packs without data to typed values,
 * merging, locking, hex text and XML. Expected failures are checked by their error code, and whole
 * packs by comparing their binary forms. The lock tests append 100,000 bytes, which doesn't fit
 * without moving the data, so that the append fails exactly while a lock is held.
 */
#include <thread>

#include "base/com/registry.h"
#include "base/text/system_string.h"
#include "base/values/pack_access.h"
#include "components/component_error.h"
#include "interfaces/dom/dom.h"
#include "tests/support/results.h"

using testing::ElementsAre;

namespace {

constexpr FourCC kA = "AAAA"_fcc;
constexpr FourCC kB = "BBBB"_fcc;
constexpr FourCC kC = "CCCC"_fcc;

// Nests a record in a list in a record. The text has letters beyond ASCII and the last number
// needs more than 32 bits, so a lossy conversion would show.
CInterfacePtr<IPack> nestedSample() {
  auto list = newListPack();
  list->listAppendPack(packs::record(kA, u"größe"));
  return packs::record(kA, 7, kB, list, kC, int64_t{1} << 40);
}

TEST(PackObject, WithoutDataAnswersEmptyOrFails) {
  const auto pack = newPack();
  // Starts at -1 to prove that `countItems` writes the 0 itself.
  int32_t number = -1;
  void* data = nullptr;
  CInterfacePtr<IPack> nested;
  EXPECT_OK(pack->countItems(&number));
  EXPECT_EQ(number, 0);
  EXPECT_OK(pack->swapByteOrder(true));
  EXPECT_TRUE(packs::bytes(packs::clone(pack)).empty());

  EXPECT_FAILS(pack->recGetLong(kA, &number), ComponentError::kNoData);
  EXPECT_FAILS(pack->recGetData(kA, nullptr, &number), ComponentError::kNoData);
  EXPECT_FAILS(pack->lockData(&data), ComponentError::kNoData);
  EXPECT_FAILS(pack->listGetPack(0, nested.out()), ComponentError::kNoData);
  EXPECT_FAILS(pack->listDeleteItem(0), ComponentError::kNoData);
  // The null visitor does no harm, because the missing data are noticed before it could be called.
  EXPECT_FAILS(pack.as<IPack5>()->recEnumerate(nullptr, nullptr), ComponentError::kNoData);

  // Appending first makes this pack a list. The nested pack has no data either and is stored as an
  // empty record, which is what comes back.
  ASSERT_OK(pack->listAppendPack(newPack()));
  ASSERT_OK(pack->listGetPack(0, nested.out()));
  EXPECT_EQ(packs::bytes(nested), packs::bytes(newRecordPack()));
}

TEST(PackObject, TypedValuesRoundTrip) {
  enum class Colour : int32_t { kRed = 3 };
  const GUID id = GUID::generate();
  const std::vector<int32_t> numbers{1, -2};
  const CXString longText(std::u16string(1000, u'ü'));
  const auto pack = packs::record(1, true, 2, Colour::kRed, 3, 0.5, 4, id, 5, longText, 6, numbers, 7, UINT64_MAX);
  EXPECT_EQ(packs::get<bool>(pack, 1), true);
  EXPECT_EQ(packs::get<Colour>(pack, 2), Colour::kRed);
  // A number can also be read as text.
  EXPECT_EQ(packs::get<CXString>(pack, 2), CXString("3"));
  EXPECT_EQ(packs::get<double>(pack, 3), 0.5);
  EXPECT_EQ(packs::get<GUID>(pack, 4), id);
  EXPECT_EQ(packs::get<CXString>(pack, 5), longText);
  EXPECT_EQ(packs::get<std::vector<int32_t>>(pack, 6), numbers);
  EXPECT_EQ(packs::get<uint64_t>(pack, 7), UINT64_MAX);

  // `find` leaves no error pending for a missing key, whereas `get` does.
  EXPECT_FALSE(packs::find<int32_t>(pack, kA));
  EXPECT_EQ(pendingErrorCode(), 0);
  EXPECT_FALSE(packs::get<int32_t>(pack, kA));
  EXPECT_TRUE(isPendingError(Error::kBadArgument));
}

TEST(PackObject, ShortBuffersGetTheStartAndTheFullLength) {
  // In memory the lowest byte comes first, so the item's bytes are 1 to 8 in order.
  const auto pack = packs::record(kA, int64_t{0x0807060504030201});
  std::array<uint8_t, 5> buffer{};
  // One less than the buffer holds: the fifth element must stay 0, while the length comes back as
  // 8.
  int32_t length = 4;
  FourCC type = 0;
  ASSERT_OK(pack->recGetTypedData(kA, &type, buffer.data(), &length));
  EXPECT_EQ(std::pair(type, length), std::pair(pack_type::kInt64, 8));
  EXPECT_THAT(buffer, ElementsAre(1, 2, 3, 4, 0));

  length = 4;
  ASSERT_OK(pack->copyData(buffer.data(), &length));
  // The size of the whole binary form, although only 4 bytes were copied. Those are the type code
  // of the record, lowest byte first.
  EXPECT_EQ(length, 28);
  EXPECT_THAT(buffer, ElementsAre('o', 'c', 'e', 'r', 0));
}

TEST(PackObject, LongArraysWidenWithinTheirCapacity) {
  // As shorts these are -1, 2 and 3. As single bytes they are six values, of which the first two
  // are -1 when signed and 255 when unsigned.
  const uint8_t bytes[] = {0xFF, 0xFF, 2, 0, 3, 0};
  const struct {
    FourCC type;
    int32_t count, first, second;
  } cases[] = {{pack_type::kShort, 3, -1, 2}, {pack_type::kByte, 6, -1, -1}, {pack_type::kBool, 6, 255, 255}};
  const auto pack = newPack();
  // The 99 lies beyond the capacity of 2 and must survive each call.
  std::array<int32_t, 3> values{0, 0, 99};
  int32_t count = 0;
  for (const auto& expected : cases) {
    // Set anew each time, because the call replaces the capacity with the full count.
    count = 2;
    ASSERT_OK(pack->recPutData(kA, expected.type, bytes, sizeof bytes));
    ASSERT_OK(pack->recGetLongArray(kA, values.data(), &count));
    EXPECT_EQ(count, expected.count);
    EXPECT_THAT(values, ElementsAre(expected.first, expected.second, 99));
  }
  ASSERT_OK(pack->recPutDouble(kA, 1));
  // Null is allowed for the values, so the failure comes from the type of the item alone.
  EXPECT_FAILS(pack->recGetLongArray(kA, nullptr, &count), ComponentError::kOutOfRange);
}

TEST(PackObject, MergingReplacesAndKeepsNestedPacksWhole) {
  const auto source = nestedSample();
  // The key `kA` exists on both sides with different types, and "Kept" only here. Three keys from
  // the source and the kept one make 4.
  const auto target = packs::record(kA, u"old", "Kept"_fcc, 1);
  ASSERT_OK(target->mergeFrom(source));
  // Merging a pack into itself succeeds and changes nothing.
  ASSERT_OK(target->mergeFrom(target));
  EXPECT_EQ(packs::count(target), 4);
  EXPECT_EQ(packs::get<int32_t>(target, kA), 7);
  EXPECT_EQ(packs::bytes(packs::getPack(target, kB)), packs::bytes(packs::getPack(source, kB)));
  EXPECT_FAILS(target->mergeFrom(newListPack()), Error::kBadArgument);
}

TEST(PackObject, CanBeStoredInItself) {
  const auto pack = packs::record(kA, std::vector<uint8_t>(1000, 5));
  // Taken before the pack grows, since the nested pack must equal the state before the call.
  const auto before = packs::bytes(pack);
  ASSERT_OK(pack->recPutPack(kB, pack));
  EXPECT_EQ(packs::bytes(packs::getPack(pack, kB)), before);
}

TEST(PackObject, StaysInPlaceUntilTheLastUnlock) {
  const auto list = newListPack();
  const std::vector<uint8_t> large(100'000);
  void* data = nullptr;
  ASSERT_OK(list->lockData(&data));
  ASSERT_OK(list->lockData(&data));
  // One of two locks remains, so the data still can't move and the append fails for lack of room.
  list->unlockData();
  EXPECT_FAILS(list->listAppendData(pack_type::kByte, large.data(), large.size()), Error::kOutOfMemory);
  list->unlockData();
  EXPECT_OK(list->listAppendData(pack_type::kByte, large.data(), large.size()));
}

TEST(PackObject, CountsTheLocksOfSeveralReaders) {
  const auto list = newListPack();
  const std::vector<uint8_t> large(100'000);
  ASSERT_OK(list->listAppendData(pack_type::kByte, large.data(), 1));
  void* data = nullptr;
  // This lock is held throughout, so the count must be back at exactly 1 when the readers are
  // done.
  ASSERT_OK(list->lockData(&data));
  std::vector<std::jthread> readers(4);
  for (std::jthread& reader : readers) {
    reader = std::jthread([&] {
      // The temporary locks and unlocks at once, so that the four threads keep changing the count
      // at the same time.
      for (int time = 0; time < 200'000; ++time) packs::LockedBytes{list};
    });
  }
  // Destroying the threads joins them, so the count has settled before it is tested.
  readers.clear();
  // Would succeed if the count had ended too low; the append after the unlock would fail if it had
  // ended too high.
  EXPECT_FAILS(list->listAppendData(pack_type::kByte, large.data(), large.size()), Error::kOutOfMemory);
  list->unlockData();
  EXPECT_OK(list->listAppendData(pack_type::kByte, large.data(), large.size()));
}

TEST(PackObject, HexText) {
  const auto pack = newPack();
  // Six digits and the terminator, so a capacity of 6 is just too small.
  char text[7];
  ASSERT_OK(pack->fromHexString("0aFf10"));
  EXPECT_FAILS(pack->toHexString(text, 6), ComponentError::kBadIndex);
  ASSERT_OK(pack->toHexString(text, 7));
  EXPECT_STREQ(text, "0aff10");
  // An odd number of digits, a letter that is no digit, a sign and a blank.
  for (const char* bad : {"abc", "0g", "-1", " 1"}) EXPECT_FAILS(pack->fromHexString(bad), ComponentError::kBadHexText);
}

TEST(PackObject, RoundTripsThroughADocument) {
  CInterfacePtr<IDOMDocument> document;
  ASSERT_OK(createInstance<IDOMImplementation>(CLSID_DOMImplementation)->createDocument(nullptr, document.out()));
  CInterfacePtr<IDOMNode> node;
  ASSERT_OK(nestedSample().as<IPack3>()->toXMLNode(document, node.out()));
  const auto copy = newPack();
  ASSERT_OK(copy.as<IPack3>()->fromXMLNode(node));
  // The sample is built anew here, and equal content must give equal bytes.
  EXPECT_EQ(packs::bytes(copy), packs::bytes(nestedSample()));
}

TEST(PackObject, PlugInInterfaceWorksOnTheSameData) {
  const auto pack = createInstance<IPackSDK>(CLSID_Pack);
  ASSERT_OK(pack->recPutPack(kA, packs::record(kB, u"text")));
  // A stream is no pack, so `asPack` gives null and the call is refused. The count of 1 below
  // shows that no item was added for it.
  EXPECT_EQ(pack->recPutPack(kC, newMemoryStream()), E_FAIL);

  CInterfacePtr<IPackSDK> nested;
  char16_t* text = nullptr;
  ASSERT_OK(pack->recGetPack(kA, nested.out()));
  ASSERT_OK(nested->recGetUString(kB, &text));
  EXPECT_EQ(std::u16string(UStringPtr(text).get()), u"text");
  EXPECT_EQ(packs::count(pack.as<IPack>()), 1);
}

}  // namespace
