#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/bytes/byte_reader.h"
#include "base/bytes/byte_writer.h"

namespace {

TEST(Bytes, ReadsWhatWasWrittenInBigEndianOrder) {
  constexpr GUID kID = "01020304-0506-0708-090A-0B0C0D0E0F10"_guid;
  ByteWriter writer(ByteOrder::kBig);
  writer.u16(0).u8(7).alignTo(4).guid(kID).f64(-1.5).utf16(u"é€").text("end").u8(0);
  writer.patch<uint16_t>(0, 0xABCD);
  EXPECT_THAT(std::vector(writer.view().begin(), writer.view().begin() + 6),
              testing::ElementsAre(0xAB, 0xCD, 7, 0, 1, 2));

  ByteReader reader(writer.view(), ByteOrder::kBig);
  EXPECT_EQ(reader.i16(), static_cast<int16_t>(0xABCD));
  EXPECT_TRUE(reader.alignTo(4));
  EXPECT_EQ(reader.guid(), kID);
  EXPECT_EQ(reader.f64(), -1.5);
  EXPECT_EQ(reader.utf16(2), u"é€");
  EXPECT_FALSE(reader.consume("endless"));
  EXPECT_EQ(reader.zeroTerminatedText(), "end");
  EXPECT_TRUE(reader.ok() && reader.atEnd());
}

TEST(Bytes, AReadPastTheEndFailsForGood) {
  const uint8_t bytes[] = {1, 2, 3};
  const std::function<void(ByteReader&)> overruns[] = {
      [](ByteReader& reader) { reader.u32(); },
      [](ByteReader& reader) { reader.skip(UINT64_MAX); },
      [](ByteReader& reader) { reader.utf16(uint64_t{1} << 63); },
      [](ByteReader& reader) { reader.zeroTerminatedText(); },
      [](ByteReader& reader) { reader = reader.readerAt(2, UINT64_MAX); },
  };
  for (const auto& overrun : overruns) {
    ByteReader reader(bytes);
    overrun(reader);
    EXPECT_FALSE(reader.seek(0));
    EXPECT_EQ(reader.u8(), 0);
  }
}

}  // namespace
