/*
 * Makes picture files by running ImageMagick in a temporary folder, and turns pixel maps into
 * plain bytes and back for comparison. makePicture is convertPicture without an input; the result
 * is read into memory before the folder object goes. A failed tool or an impossible map ends in an
 * exception.
 */
#include "tests/support/test_pictures.h"

#include <sstream>
#include <stdexcept>

#include "interfaces/pixmap/pixmap.h"
#include "platform/system/process.h"
#include "tests/support/temp_folder.h"

void runTool(const std::vector<std::string>& arguments) {
  if (platform::runProgram(arguments) != 0) throw std::runtime_error(arguments.front() + " failed");
}

std::vector<uint8_t> makePicture(const std::string& arguments, const std::string& format) {
  return convertPicture({}, arguments, format);
}

std::vector<uint8_t> convertPicture(ByteSpan input, const std::string& arguments, const std::string& format) {
  const TempFolder folder;
  std::vector<std::string> command{"convert"};
  if (!input.empty()) command.push_back(folder.write("in", std::string(input.begin(), input.end())));
  // Splits at blanks alone: a parenthesis must be a word of its own, and quotes do not keep words
  // together.
  std::istringstream words(arguments);
  for (std::string word; words >> word;) command.push_back(word);
  // The prefix decides the format, since the name `out` has no extension.
  command.push_back(format + ':' + folder / "out");
  runTool(command);
  const std::string output = folder.read("out");
  return {output.begin(), output.end()};
}

std::string quadrantArguments(int width, int height) {
  // Two rows of two pixels, then enlarged: 8 and 4 give quadrants of 4 by 2. -sample repeats
  // pixels without blending them, and `!` permits other proportions.
  return "( xc:red xc:lime +append ) ( xc:blue xc:white +append ) -append -sample " + std::to_string(width) + 'x' +
         std::to_string(height) + "! +repage -depth 8 ";
}

OwnedPixelMap makePixelMap(int32_t width, int32_t height, int32_t depth, const std::vector<uint8_t>& bytes) {
  OwnedPixelMap map;
  if (!upmNewPixelMap(width, height, depth, RowAlignment::kByte, depth > 8, false, map) ||
      bytes.size() > map.byteCount()) {
    throw std::invalid_argument("no such pixel map");
  }
  std::ranges::copy(bytes, map.row(0));
  return map;
}

std::vector<uint8_t> packedBytes(const PixelMap& map) {
  std::vector<uint8_t> bytes;
  const size_t count = packedRowBytes(map.depth, map.width);
  for (int32_t y = 0; y < map.height; ++y) bytes.insert(bytes.end(), map.row(y), map.row(y) + count);
  return bytes;
}

int largestDifference(ByteSpan a, ByteSpan b) {
  // Two bytes differ by 255 at most, so 256 cannot be mistaken for a real difference.
  if (a.size() != b.size()) return 256;
  int largest = 0;
  for (size_t at = 0; at < a.size(); ++at) largest = std::max(largest, std::abs(a[at] - b[at]));
  return largest;
}
