/*
 * Runs CANPAUtils over memory streams and compares the outcome as text or by the stream's size.
 * listed() puts a second CANPAUtils on the same stream, whose constructor goes back to the first
 * dataset, so a check sees what a new reader would. The edits build on one another, so their order
 * matters.
 */
#include "plugins/sdk/metadata/anpa_utils.h"

#include "base/values/stream_access.h"
#include "base/values/value_objects.h"

namespace {

using namespace std::string_view_literals;

/// "1:60=12 2:25=sea", for the datasets from the first one on.
std::string listed(IDataStream* stream) {
  CANPAUtils datasets(stream);
  std::string text;
  while (const auto next = datasets.GetNextDataSet()) {
    text += (text.empty() ? "" : " ") + std::to_string(next->record) + ':' + std::to_string(next->number) + '=';
    // Long data are shown by their size, which keeps the expected texts readable.
    text += next->data.size() < 100 ? std::string(next->data.begin(), next->data.end())
                                    : std::to_string(next->data.size()) + " bytes";
  }
  return text;
}

TEST(IptcDatasetStream, ReadsDatasetsUpToTheFirstDamage) {
  const std::string many(65536, 'a');
  // In turn: a marker, a real 1:60, a long length, a plain length with its top bit set, a wrong
  // tag, a length of nine with one byte left, and an empty stream.
  const std::pair<std::string, std::string> cases[] = {
      {std::string("\x1C\x01\x3C\0\x1C\x02\x05\0\x02ok"sv), "2:5=ok"},
      {std::string("\x1C\x01\x3C\0\x04"
                   "1230\x1C\x02\x05\0\x02ok"sv),
       "1:60=1230 2:5=ok"},
      {std::string("\x1C\x08\x0A\x80\x04\0\x01\0\0"sv) + many, "8:10=65536 bytes"},
      {std::string("\x1C\x08\x0A\x90\0"sv) + many.substr(0, 0x9000), "8:10=36864 bytes"},
      {std::string("\x1C\x02\x05\0\x01x\x1D\x02\x05\0\x01y"sv), "2:5=x"},
      {std::string("\x1C\x02\x05\0\x01x\x1C\x02\x05\0\x09y"sv), "2:5=x"},
      {"", ""},
  };
  for (const auto& [bytes, expected] : cases) EXPECT_EQ(listed(newMemoryStream(bytesOf(bytes))), expected);
}

TEST(IptcDatasetStream, EditsInPlace) {
  const auto stream = newMemoryStream();
  CANPAUtils datasets(stream);
  EXPECT_TRUE(datasets.AppendDataSet(2, 0, bytesOf("a"sv)));
  EXPECT_TRUE(datasets.AppendDataSet(2, 25, bytesOf("sea"sv)));
  // More than three blocks of 65536 bytes, so the insertions before it make moveBytes() loop.
  EXPECT_TRUE(datasets.AppendDataSet(2, 120, std::vector<uint8_t>(200000, 1)));
  EXPECT_TRUE(datasets.InsertDataSet(2, 25, bytesOf("boat"sv)));
  EXPECT_TRUE(datasets.InsertDataSet(1, 90, bytesOf("u"sv)));
  EXPECT_EQ(listed(stream), "1:90=u 2:0=a 2:25=sea 2:25=boat 2:120=200000 bytes");
  EXPECT_TRUE(datasets.HasDataSet(2, 120));

  // Only "sea" goes, being the first of the two 2:25.
  EXPECT_TRUE(datasets.RemoveDataSets(2, 25, false));
  EXPECT_EQ(listed(stream), "1:90=u 2:0=a 2:25=boat 2:120=200000 bytes");
  // Makes two of 2:25 again, so that removing all has more than one to find.
  EXPECT_TRUE(datasets.InsertDataSet(2, 25, bytesOf("tide"sv)));
  EXPECT_TRUE(datasets.RemoveDataSets(2, 25, true));
  EXPECT_TRUE(datasets.RemoveDataSets(2, 120, true));
  EXPECT_EQ(listed(stream), "1:90=u 2:0=a");
  EXPECT_FALSE(datasets.HasDataSet(2, 25));
}

TEST(IptcDatasetStream, WritesLongLengthsOnlyWhereNeeded) {
  // On either side of the limit: the header takes five bytes up to 32767 and nine from 32768.
  for (const auto& [length, size] : {std::pair(32767, 32767 + 5), std::pair(32768, 32768 + 9)}) {
    const auto stream = newMemoryStream();
    EXPECT_TRUE(CANPAUtils(stream).AppendDataSet(2, 5, std::vector<uint8_t>(length)));
    EXPECT_EQ(streams::size(stream), size);
  }
}

}  // namespace
