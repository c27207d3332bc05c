/*
 * Checks CTagPack and writeTagFile against Pack, which serves as the reference for the stored
 * form. everyType builds a sample and inFileOrder turns it into the bytes that a file would hold;
 * the tests load, change and store these with CTagPack and read the outcome back with Pack. The
 * last test does the same with real files in a temporary folder.
 */
#include "addins/page_sentry/common/tag_pack.h"

#include <gtest/gtest.h>

#include "addins/page_sentry/common/tag_file.h"
#include "base/pack/pack.h"
#include "tests/support/temp_folder.h"

namespace {

// upkSwap changes the bytes in place, so a copy is swapped and the caller's pack stays in this
// machine's order.
std::vector<uint8_t> inFileOrder(const Pack& pack) {
  const Pack swapped = Pack::copyOf(pack);
  EXPECT_TRUE(upkSwap(swapped.get(), false));
  return {swapped.bytes().begin(), swapped.bytes().end()};
}

// The inner list makes the byte swapping go down a level, and the five bytes of "Raw " bring
// padding into play.
Pack everyType() {
  Pack inner = Pack::list();
  inner.appendString(u"odd");
  inner.appendGUID("01234567-89AB-CDEF-0123-456789ABCDEF"_guid);
  Pack pack = Pack::record();
  pack.putPack("Kids"_fcc, inner);
  pack.putLongs("Numb"_fcc, std::vector{1, -2});
  pack.putDouble("Real"_fcc, 0.5);
  pack.putInt64("Big "_fcc, 1ll << 40);
  pack.putBytes("Raw "_fcc, bytesOf(std::string_view("12345")));
  pack.putBool("Flag"_fcc, true);
  pack.put("Odd "_fcc, pack_type::kText, bytesOf(std::string_view("1234")));
  return pack;
}

TEST(TagPack, ReadsAndWritesWhatPacksAre) {
  const Pack original = everyType();
  const std::vector<uint8_t> stored = inFileOrder(original);
  CTagPack pack;
  ASSERT_TRUE(pack.loadBytes(stored));
  EXPECT_EQ(pack.storeBytes(), stored);
  ASSERT_TRUE(pack.loadBytes(original.bytes()));  // In this machine's order.
  EXPECT_EQ(pack.storeBytes(), stored);

  // "Kids" held a list until now. The text has another type and length, so the items behind it
  // must move while it stays first.
  pack.recPutUString("Kids"_tag, u"longer than it was before, in the old place");
  pack.recDelete("Real"_tag);
  pack.recPutLong("Last"_tag, 7);
  const Pack changed = Pack::fromBytes(pack.storeBytes());
  std::vector<FourCC> keys;
  for (const PackItem& item : changed.view()) keys.push_back(item.key);
  EXPECT_EQ(keys,
            (std::vector<FourCC>{"Kids"_fcc, "Numb"_fcc, "Big "_fcc, "Raw "_fcc, "Flag"_fcc, "Odd "_fcc, "Last"_fcc}));
  EXPECT_EQ(changed.view().getString("Kids"_fcc), u"longer than it was before, in the old place");
  EXPECT_EQ(changed.view().getLong("Last"_fcc), 7);
}

TEST(TagPack, RefusesDamageAndEndlessNesting) {
  const std::vector<uint8_t> sound = inFileOrder(everyType());
  CTagPack pack;
  // Each shorter prefix must be refused, from no bytes at all to one byte too few, and must leave
  // no items behind.
  for (size_t size = 0; size < sound.size(); ++size) {
    EXPECT_FALSE(pack.loadBytes({sound.data(), size})) << size;
    EXPECT_TRUE(pack.items().empty());
  }
  std::vector<uint8_t> deep = inFileOrder(Pack::list());
  for (int depth = 0; depth < 300; ++depth) {
    // Wraps the list so far as the one item of a new list. Its type code stands in front of the
    // item's data and isn't part of the length, hence the 4 less. Each level is well formed, so
    // only the depth of 300 can be the reason for refusing.
    const auto length = static_cast<uint32_t>(deep.size() - 4);
    std::vector<uint8_t> outer{'l',
                               'i',
                               's',
                               't',
                               0,
                               0,
                               0,
                               1,
                               uint8_t(length >> 24),
                               uint8_t(length >> 16),
                               uint8_t(length >> 8),
                               uint8_t(length)};
    outer.insert(outer.end(), deep.begin(), deep.end());
    deep = std::move(outer);
  }
  EXPECT_FALSE(pack.loadBytes(deep));
}

TEST(TagFile, IsStartedAfreshOnlyWhenNothingIsLost) {
  const TempFolder folder;
  // The name goes in without ".tag", which writeTagFile adds, while `has` takes the whole file
  // name.
  const auto write = [&](const char* name) {
    const std::string path = folder / name;
    return writeTagFile({path.begin(), path.end()}, CTagPack::newRecord());
  };
  const auto has = [&](const char* name, FourCC key) {
    const std::string bytes = folder.read(name);
    return Pack::fromBytes(bytesOf(bytes)).view().has(key);
  };
  folder.write("empty.tag", "");
  // Begins like a record but cannot be loaded as one, so it may be replaced.
  folder.write("damaged.tag", "reco damaged");
  for (const char* name : {"new", "empty", "damaged"}) {
    EXPECT_TRUE(write(name)) << name;
    EXPECT_TRUE(has((std::string(name) + ".tag").c_str(), "CMet"_fcc)) << name;
  }
  const std::vector<uint8_t> stored = inFileOrder(everyType());
  // A sound pack must keep its own items, here "Kids", and gain the new ones.
  folder.write("ours.tag", std::string(stored.begin(), stored.end()));
  EXPECT_TRUE(write("ours"));
  EXPECT_TRUE(has("ours.tag", "Kids"_fcc) && has("ours.tag", "Indd"_fcc));

  // Doesn't begin like a pack, so it must stay as it is, byte for byte.
  folder.write("foreign.tag", "price: 7");
  EXPECT_FALSE(write("foreign"));
  EXPECT_EQ(folder.read("foreign.tag"), "price: 7");
  folder.write("folder.tag/x", "");
  EXPECT_FALSE(write("folder"));  // It cannot be read.
}

}  // namespace
