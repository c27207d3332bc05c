// The number formats of workbooks. An input is a number and a format.
#include "base/bytes/byte_reader.h"
#include "base/bytes/byte_writer.h"
#include "fuzz/fuzz_target.h"
#include "plugins/filters/office/excel_format.h"
#include "tests/support/test_runtime.h"

Inputs makeSeeds() {
  Inputs seeds;
  for (const char16_t* format :
       {u"[h]:mm:ss.00", u"D-MMM-YY", u"[>=100]0.00\"K\";[Red](0.0#%)", u"# #/8", u"##0.0E+0"}) {
    // The number goes before the format, the order in which the target reads them back.
    seeds.push_back(ByteWriter().f64(1234.5).utf16(format).take());
  }
  return seeds;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  startTestRuntime();
  ByteReader reader({data, size});
  const double value = reader.f64();
  // A UTF-16 unit takes two bytes, so seven remaining bytes give three units and the last byte is
  // dropped.
  const std::u16string format = reader.utf16(reader.remaining() / 2);
  FormatExcelNumber(ExcelDates::kFrom1900, format, value);
  // The opposite sign reaches the format's other sections, such as the bracketed one in the third
  // seed.
  FormatExcelNumber(ExcelDates::kFrom1904, format, -value);
  return 0;
}
