#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "plugins/sdk/pdf/xref.h"

namespace {

template <class Write>
std::string written(Write write) {
  const auto stream = newMemoryStream();
  EXPECT_TRUE(write(stream));
  const auto bytes = streams::readAll(stream);
  return {bytes->begin(), bytes->end()};
}

TEST(PdfWriting, EscapesWhatEachKindOfTextNeeds) {
  using enum PDFTextKind;
  const std::tuple<std::string, PDFTextKind, std::string> cases[] = {
      {"A(\n\xFF\x0B", kLiteral, R"((A\(\n\377\013))"},
      {"\x01\xAB", kHex, "<01AB>"},
      {"A B\r\xE4", kName, "/A#20B#0D\xE4"},
      {"note", kComment, "%note\r"},
      {"12", kToken, "12"},
  };
  for (const auto& [bytes, kind, expected] : cases) EXPECT_EQ(CPDFText(bytes, kind).toSyntax(), expected);
}

TEST(PdfWriting, WritesNumbersAsShortAsTheyAre) {
  const std::tuple<double, int32_t, std::string> cases[] = {
      {1.05, 5, "1.05"}, {612, 5, "612"}, {0.5, 5, "0.5"}, {1.999999, 5, "2"}, {1.00001, 5, "1.00001"},
      {2.5, 0, "3"},     {-2.5, 0, "-3"}, {-0.1, 0, "-0"}, {612.96, 1, "613"}, {1e20, 5, "100000000000000000000"},
  };
  for (const auto& [value, decimals, expected] : cases) EXPECT_EQ(FormatPDFNumber(value, decimals), expected);
  EXPECT_EQ(CPDFRect(0, 0, 612, 792).toSyntax(), "[ 0 0 612 792 ]");
}

TEST(PdfWriting, ListsOnlyObjectsInUseWhenCompact) {
  CXRefList list(4);
  list[1] = {.offset = 17, .newNumber = 2, .kind = CXRefEntry::Kind::kInUse};
  list[3] = {.offset = 99, .newNumber = 1, .kind = CXRefEntry::Kind::kInUse};
  EXPECT_EQ(written([&](IDataStream* stream) { return list.Write(stream, true); }),
            "xref\r0 3\r0000000000 65535 f \r0000000099 00000 n \r0000000017 00000 n \r");
  list[3].newNumber = 5;
  EXPECT_FALSE(list.Write(newMemoryStream(), true)) << "a number is missing";
}

TEST(PdfWriting, LeavesOutOfTheTrailerWhatTheFileLacks) {
  CXRefTrailer trailer{.size = 4, .root = {70000, 0}};
  const auto write = [&](IDataStream* stream) { return trailer.Write(stream); };
  EXPECT_EQ(written(write), "trailer\r<<\r/Size 4\r/Root 70000 0 R\r>>\r");
  trailer.info = {2, 1};
  trailer.ids[0] = CPDFText("\x0A", PDFTextKind::kHex);
  EXPECT_EQ(written(write), "trailer\r<<\r/Size 4\r/Root 70000 0 R\r/Info 2 1 R\r/ID [<0A>]\r>>\r");
}

}  // namespace
