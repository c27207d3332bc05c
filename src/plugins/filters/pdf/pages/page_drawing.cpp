#include "plugins/filters/pdf/pages/page_drawing.h"

#include <cmath>

#include "base/file/path.h"
#include "platform/system/file.h"
#include "platform/system/process.h"
#include "plugins/sdk/pixmaps/row_pixmap.h"

namespace {

constexpr char kProgram[] = "pdftoppm";
constexpr double kMostPixels = 16e6;
constexpr double kSmallestSide = 117;

/// The pixels of a picture in the program's output.
class DrawnPage final : public RowPixmap {
 public:
  DrawnPage(std::string output, size_t pixels, uint32_t width, uint32_t height)
      : output_(std::move(output)), pixels_(pixels) {
    setShape({24, width, height});
  }

 private:
  bool copyRow(uint32_t y, uint32_t left, uint32_t count, uint8_t* target) override {
    const size_t first = pixels_ + (size_t{y} * shape().width + left) * 3;
    std::copy_n(output_.begin() + static_cast<ptrdiff_t>(first), size_t{count} * 3, target);
    return true;
  }

  const std::string output_;
  const size_t pixels_;
};

CInterfacePtr<IPixmap> readPicture(std::string output) {
  PdfParser header(bytesOf(output));
  if (!header.consumeWord("P6")) return nullptr;
  const uint64_t width = header.readUnsigned().value_or(0);
  const uint64_t height = header.readUnsigned().value_or(0);
  const uint64_t white = header.readUnsigned().value_or(0);
  header.skip(1);
  const size_t start = header.position();
  if (white != 255 || width == 0 || height == 0 || width > kMostPixels || height > kMostPixels ||
      (output.size() - start) / 3 < width * height) {
    return nullptr;
  }
  return makeObject<DrawnPage>(std::move(output), start, static_cast<uint32_t>(width), static_cast<uint32_t>(height));
}

}  // namespace

PageCanvas::PageCanvas(const std::optional<CPDFReader::PageBox>& known, uint32_t boxWidth, uint32_t boxHeight) {
  constexpr double kLongSideOfA4 = 842;
  const CPDFReader::PageBox page = known.value_or(CPDFReader::PageBox{{0, 0, kLongSideOfA4, kLongSideOfA4}});
  const double pageWidth = std::max(page.box.Width(), 1.0);
  const double pageHeight = std::max(page.box.Height(), 1.0);
  double scale = 1;
  if (boxWidth > 0 && boxHeight > 0) scale = std::min(boxWidth / pageWidth, boxHeight / pageHeight);
  scale = std::max(scale, kSmallestSide / std::min(pageWidth, pageHeight));
  // Whole percents, so that text keeps its shape.
  scale = std::floor(scale * 100 + 0.99) / 100;
  scale = std::min(scale, std::sqrt(kMostPixels / pageWidth / pageHeight));
  width = std::max(1.0, std::floor(pageWidth * scale + 0.5));
  height = std::max(1.0, std::floor(pageHeight * scale + 0.5));
  if (page.quarterTurns % 2 != 0) std::swap(width, height);
}

bool canDrawPages() { return platform::findProgram(kProgram).has_value(); }

CInterfacePtr<IPixmap> drawPage(const CXString& path, uint32_t page, PageCanvas canvas) {
  constexpr uint64_t kMemory = 1 << 30;
  constexpr double kHeaderBytes = 64;
  const std::string number = std::to_string(page + 1);
  const std::string side = std::to_string(static_cast<int64_t>(std::max(canvas.width, canvas.height)));
  // The program rounds each side in its own way.
  const double limit = (canvas.width + 2) * (canvas.height + 2) * 3 + kHeaderBytes;
  // The program gets the open file: links on the path may lead elsewhere a moment later.
  const auto file = platform::File::open(nativePath(path), platform::FileAccess::kRead);
  if (!file) return nullptr;
  auto result = platform::runForOutput(
      {kProgram, "-f", number, "-l", number, "-cropbox", "-scale-to", side, platform::kInputPath},
      {.time = std::chrono::seconds(10), .memory = kMemory, .output = static_cast<size_t>(limit)}, file);
  return result && result->status == 0 ? readPicture(std::move(result->output)) : nullptr;
}
