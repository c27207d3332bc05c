/*
 * Turns Photoshop resources into hexadecimal comment lines and puts such a block into an EPS file
 * in place of a byte range. The splice comes first, because the offsets in a DOS EPS header are
 * then corrected in the new copy by the difference in length.
 */
#include "plugins/filters/eps/photoshop_block.h"

#include "plugins/sdk/postscript/ps_data.h"

namespace {

// The changed range must lie within the PostScript part, since its length takes the whole
// difference. Growing by 60 turns length 5000 into 5060, while a TIFF or metafile moves by 60 only
// if it lies behind that part.
void AdjustDOSEPSHeader(std::vector<uint8_t>& file, int64_t difference) {
  constexpr size_t kPostScriptLengthAt = 8;
  constexpr size_t kMetafileAt = 12;
  constexpr size_t kTiffAt = 20;
  const auto header = DOSEPSHeader::read(file);
  if (!header) return;
  const auto move = [&](size_t at, uint32_t value) {
    storeValue(file.data() + at, static_cast<uint32_t>(value + difference), ByteOrder::kLittle);
  };
  move(kPostScriptLengthAt, header->postScript.length);
  if (header->metafile.offset > header->postScript.offset) move(kMetafileAt, header->metafile.offset);
  if (header->tiff.offset > header->postScript.offset) move(kTiffAt, header->tiff.offset);
}

}  // namespace

std::string BuildPhotoshopBlock(ByteSpan resources) {
  constexpr size_t kBytesPerLine = 32;
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  std::string block = "%BeginPhotoshop: " + std::to_string(resources.size());
  for (size_t i = 0; i < resources.size(); ++i) {
    // 33 bytes give one line of 64 digits and one of 2.
    if (i % kBytesPerLine == 0) block += "\r\n% ";
    block += kDigits[resources[i] >> 4];
    block += kDigits[resources[i] & 15];
  }
  return block + "\r\n%EndPhotoshop\r\n";
}

std::vector<uint8_t> replacePhotoshopBlock(ByteSpan file, uint64_t offset, uint64_t length, std::string_view block) {
  std::vector<uint8_t> result;
  result.reserve(file.size() - length + block.size());
  const ByteSpan rest = file.subspan(offset + length);
  result.insert(result.end(), file.begin(), file.begin() + static_cast<ptrdiff_t>(offset));
  result.insert(result.end(), block.begin(), block.end());
  result.insert(result.end(), rest.begin(), rest.end());
  AdjustDOSEPSHeader(result, static_cast<int64_t>(block.size()) - static_cast<int64_t>(length));
  return result;
}
