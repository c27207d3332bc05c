// The filters of PDF streams. The first bytes choose the filter and how it was told to decode.
#include "base/bytes/byte_reader.h"
#include "fuzz/fuzz_target.h"
#include "plugins/filters/pdf/streams/stream_filters.h"
#include "tests/support/test_pictures.h"
#include "tests/support/test_runtime.h"

namespace {

using namespace pdf_streams;

// The order matters: the first byte of an input is an index into this list, and the seeds below
// are written for it.
constexpr std::string_view kFilters[] = {"Fl", "LZW", "A85", "AHx", "RL", "CCF", "DCT"};

// Puts the eight bytes of settings before the data, in the order in which the run reads them:
// filter, predictor, colors, bits, then two bytes each for columns and height. The pairs 16, 0
// stand for 16 with the low byte first.
Input seed(uint8_t filter, uint8_t predictor, ByteSpan data) {
  Input input = {filter, predictor, 1, 8, 16, 0, 16, 0};
  input.insert(input.end(), data.begin(), data.end());
  return input;
}

}  // namespace

Inputs makeSeeds() {
  const Input deflated = {0x78, 0x9C, 0xCB, 0x48, 0xCD, 0xC9, 0xC9, 0x07, 0x00, 0x06, 0x2C, 0x02, 0x15};
  return {seed(0, 1, deflated),
          seed(0, 12, deflated),
          seed(1, 2, Input{0x80, 0x0B, 0x60, 0x50, 0x22, 0x0C, 0x0C, 0x85, 0x01}),
          seed(2, 1, inputOf("87cURD]j7BEbo7~>")),
          seed(3, 1, inputOf("48656C6C6F>")),
          seed(4, 1,
               inputOf("\x02"
                       "abc\xFEx\x80")),
          seed(5, 1, Input{0x26, 0xA0, 0xBF, 0x00, 0x10, 0x01}),
          seed(6, 1, makePicture("-size 16x16 xc:gray", "jpg"))};
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  ByteReader reader({data, size});
  // Any byte names a filter: with seven of them, 9 gives 9 % 7 = 2, which is A85.
  const std::string_view filter = kFilters[reader.u8() % std::size(kFilters)];
  tPDFFilterParams parameters{.predictor = reader.u8()};
  parameters.colors = reader.u8();
  parameters.bitsPerComponent = reader.u8();
  parameters.columns = parameters.fax.columns = reader.u16();
  const uint16_t height = reader.u16();
  // The height also decides three further settings. For 16, earlyChange is true, k is -1 and the
  // model is 1 + 1 = 2; for 18, k is 0 and the model is 1.
  parameters.earlyChange = height % 2 == 0;
  parameters.fax.k = height % 3 == 0 ? 0 : -1;
  const auto model = static_cast<ColorModel>(1 + height % 3);
  WorkBudget work;
  // Input that ends within the settings is not decoded. The budget is new in each run, so no input
  // uses up that of another.
  if (reader.ok()) ApplyFilter(filter, inputOf(reader.rest()), {parameters.columns, height, model}, parameters, work);
  return 0;
}
