// The content of PDF pages with its fonts, and the maps from their codes to text and glyphs. An input is a page's
// instructions, which a form and an annotation have too, and a font's map, parted by a zero byte.
#include "base/values/value_objects.h"
#include "fuzz/fuzz_target.h"
#include "plugins/filters/pdf/document/pdf_reader.h"
#include "tests/support/test_runtime.h"

namespace {

/// A sound file around the two.
std::string makeFile(std::string_view content, std::string_view map) {
  // The length is that of the data itself, so the stream's end is known even if the input contains
  // the word endstream.
  const auto stream = [](std::string_view data, std::string_view entries = {}) {
    return "<</Length " + std::to_string(data.size()) + std::string(entries) + ">>stream\n" + std::string(data) +
           "\nendstream";
  };
  // An object's number is its place here, counted from 1, and the references in the texts rely on
  // that. The content is object 4, used as the page, as the form X and as the annotation's
  // appearance. The map is object 7, used by all three fonts, each in another role.
  const std::string objects[] = {
      "<</Pages 2 0 R>>",
      "<</Kids[3 0 R]>>",
      "<</MediaBox[0 0 9 9]/Contents 4 0 R/Annots[<</Rect[0 0 9 9]/AP<</N 4 0 R>>>>]"
      "/Resources<</Font<</A 5 0 R/B 6 0 R/C 8 0 R>>/XObject<</X 4 0 R>>>>>>",
      stream(content, "/Subtype/Form/BBox[0 0 9 9]"),
      "<</BaseFont/A/Subtype/Type0/ToUnicode 7 0 R>>",
      "<</BaseFont/B/Encoding<</Differences[65/Euro/f_f_i/uni0159]>>/Widths[500]/FontDescriptor<</FontFile 7 0 R>>>>",
      stream(map),
      "<</BaseFont/C/Subtype/Type0/Encoding 7 0 R/DescendantFonts[<</CIDSystemInfo<</Ordering(Japan1)>>"
      "/W[1[500 600]3 9 700]>>]>>"};
  std::string file = "%PDF-1.4\n";
  // Nine entries: the free one here and one for each of the eight objects. This count and the Size
  // in the trailer must change if an object is added.
  std::string table = "xref\n0 9\n0 65535 f\n";
  int number = 0;
  for (const std::string& object : objects) {
    // The offset is noted before the object is appended. The first object follows the nine bytes
    // of the header line, so its entry has 9.
    table += std::to_string(file.size()) + " 0 n\n";
    file += std::to_string(++number) + " 0 obj" + object + " endobj\n";
  }
  // Taken before the table is appended, so it is the offset at which the table begins.
  const std::string start = std::to_string(file.size());
  return file + table + "trailer<</Size 9/Root 1 0 R>>startxref " + start;
}

}  // namespace

Inputs makeSeeds() {
  // As the same content is also the form X, its /X Do asks for these instructions from within
  // themselves.
  const std::string content =
      "BT /A 12 Tf 1 0 0 1 9 9 Tm [(ab)-200<0041>]TJ 0 -12 Td /B 9 Tf (A\\101)' ET BI /W 1 ID x EI "
      "q 2 0 0 2 0 0 cm /X Do Q BT /C 9 Tf 5 Tc 9 TL (ab) Tj T* <0041> Tj ET";
  const std::string map =
      "1 begincodespacerange <0000><FFFF> endcodespacerange 2 beginbfrange <0020><0022><0041> "
      "<0001><0002>[<0061><0062>] "
      "endbfrange 1 beginbfchar <0041><0048> endbfchar 1 begincidrange <0000><00FF> 1 endcidrange "
      "/Encoding 256 array dup 65 /A put def";
  return {inputOf(content + '\0' + map)};
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  constexpr uint32_t kTextLimit = 16000;
  startTestRuntime();
  const std::string_view input(reinterpret_cast<const char*>(data), size);
  // Without a zero byte, find gives npos and the whole input becomes the content. The second min
  // below then keeps the map's start within the input, where substr would otherwise throw: for
  // five bytes, both are 5 and the map is empty.
  const size_t split = std::min(input.find('\0'), size);
  const std::string file = makeFile(input.substr(0, split), input.substr(std::min(split + 1, size)));
  CPDFReader reader;
  // The file around the input is sound whatever the input holds, so a failure to open it is a
  // finding and not a reason to give up.
  if (!reader.Open(newMemoryStream(bytesOf(file)))) __builtin_trap();
  // The flag follows from whether the size is even, so the seeds and their changes reach both ways
  // of getting text.
  reader.GetText(size % 2 == 0, kTextLimit);
  return 0;
}
