/*
 * Opens TIFF files, describes a page and decodes it. Opening describes the first directory; the
 * list of pages is built when it is first needed. Selecting a page describes it anew and remembers
 * its offset, from which decode() opens a TiffFile of its own. Decoding tries the project's sample
 * decoder first and falls back to libtiff's RGBA conversion, band by band, for colour models that
 * it declines.
 */
#include "platform/media/importers/decoding_room.h"
#include "platform/media/importers/exif.h"
#include "platform/media/importers/importer.h"
#include "platform/media/importers/samples.h"
#include "platform/media/importers/tiff_file.h"

namespace media {
namespace {

using namespace std::string_view_literals;

ColorModel modelOf(const TiffFile& file) {
  switch (file.photometric()) {
    case PHOTOMETRIC_MINISWHITE:
    case PHOTOMETRIC_MINISBLACK:
    case PHOTOMETRIC_LOGL:
      // One bit per sample leaves only two levels.
      return file.bitsPerSample() == 1 ? ColorModel::kBlackAndWhite : ColorModel::kGrey;
    case PHOTOMETRIC_PALETTE:
      return ColorModel::kPalette;
    case PHOTOMETRIC_SEPARATED:
      return ColorModel::kCmyk;
    case PHOTOMETRIC_CIELAB:
      return ColorModel::kLab;
    default:
      return ColorModel::kRgb;
  }
}

class TiffImporter final : public Importer {
 public:
  explicit TiffImporter(ByteSource& source) : source_(source) { describe(TiffFile(source)); }

  uint32_t pageCount() override { return static_cast<uint32_t>(pages().size()); }

  void selectPage(uint32_t page) override {
    require(page < pages().size());
    describe(TiffFile(source_, pages()[page]));
    // Set last, so that a page that fails to open leaves decode() on the former one.
    directoryAt_ = pages()[page];
  }

  void decode(RowSink& sink) override {
    TiffFile file(source_, directoryAt_);
    // Some writers store equal tiles once, but not a whole picture.
    constexpr uint64_t kMostUsesOfAByte = 4;
    // Strips that add up to 5 MB in a file of 1 MB give 5 uses, and the picture's size must then
    // pass a further check. The divisor is at least 1, so an empty source does not divide by zero.
    const uint64_t uses = file.storedBytes() / std::max<uint64_t>(source_.size(), 1);
    if (uses > kMostUsesOfAByte) requireDataFor(info_.size, source_, 1);
    // A refusal comes before anything is read, so the fallback can still begin the sink itself.
    if (!decodeTiffSamples(file, info_, sink)) decodeAsRgba(file, sink);
  }

 private:
  /// Where the directories of the pages lie. The first counts as a page whatever it says.
  const std::vector<uint64_t>& pages() {
    constexpr size_t kMostPages = 10'000;
    // The walk adds at least the first directory, so an empty list means that it has not run yet.
    if (!pages_.empty()) return pages_;
    const TiffFile file(source_);
    do {
      const auto kind = file.field<uint32_t>(TIFFTAG_SUBFILETYPE, 0);
      // Thumbnails and transparency masks are directories too, but not pages.
      if (pages_.empty() || (kind & (FILETYPE_REDUCEDIMAGE | FILETYPE_MASK)) == 0) {
        pages_.push_back(TIFFCurrentDirOffset(file.get()));
      }
    } while (pages_.size() < kMostPages && TIFFReadDirectory(file.get()));
    return pages_;
  }

  void describe(const TiffFile& file) {
    info_.format = ImageFormat::kTiff;
    info_.size = {file.field<uint32_t>(TIFFTAG_IMAGEWIDTH, 0), file.field<uint32_t>(TIFFTAG_IMAGELENGTH, 0)};
    info_.model = modelOf(file);
    info_.bitsPerSample = file.bitsPerSample();
    info_.hasAlpha = file.alphaKind() != EXTRASAMPLE_UNSPECIFIED;
    info_.orientation = orientationFromTag(file.field<uint16_t>(TIFFTAG_ORIENTATION, 0));
    const auto unit = file.field<uint16_t>(TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    // Inches give a factor of 1, and 100 per centimetre becomes 254. Any other unit gives 0,
    // because the numbers then state no real size.
    const double toInches = unit == RESUNIT_CENTIMETER ? kCentimetresPerInch : unit == RESUNIT_INCH;
    info_.horizontalResolution = file.field<float>(TIFFTAG_XRESOLUTION, 0) * toInches;
    info_.verticalResolution = file.field<float>(TIFFTAG_YRESOLUTION, 0) * toInches;
    uint32_t length = 0;
    uint8_t* profile = nullptr;
    const bool hasProfile = TIFFGetField(file.get(), TIFFTAG_ICCPROFILE, &length, &profile);
    // Copied, since libtiff owns the memory. Without a profile the range is empty, which also
    // clears that of a page described before.
    profile_.assign(profile, profile + (hasProfile ? length : 0));
  }

  /// Subsampled YCbCr, old-style JPEG and LogLuv go through libtiff's own conversion.
  void decodeAsRgba(TiffFile& file, RowSink& sink) const {
    static_assert(std::endian::native == std::endian::little, "a pixel's bytes are read as RGBA");
    TIFFRGBAImage image{};
    std::array<char, 1024> message{};
    require(TIFFRGBAImageBegin(&image, file.get(), 1, message.data()), Status::kUnsupported);
    const std::unique_ptr<TIFFRGBAImage, decltype(&TIFFRGBAImageEnd)> end(&image, TIFFRGBAImageEnd);
    // Asking for the stored orientation keeps libtiff from flipping the rows; info_ reports the
    // orientation instead.
    image.req_orientation = image.orientation;

    const auto [width, height] = info_.size;
    const uint32_t bandTag = TIFFIsTiled(file.get()) ? TIFFTAG_TILELENGTH : TIFFTAG_ROWSPERSTRIP;
    // A band is one strip or one row of tiles, so none has to be decoded twice. A strip may claim
    // more rows than the picture has, and with 0 the loop below would not advance.
    const uint32_t bandRows = std::clamp(file.field(bandTag, height), 1U, height);
    // Computed in 64 bits and checked before the band is allocated.
    require(uint64_t{width} * bandRows * sizeof(uint32_t) <= kMaxBlockBytes, Status::kTooLarge);
    const DecodingRoom room(uint64_t{width} * bandRows * sizeof(uint32_t));
    const auto band = std::make_unique_for_overwrite<uint32_t[]>(size_t{width} * bandRows);
    sink.begin(info_.size, RowLayout::kPremultipliedRgba);
    for (uint32_t top = 0; top < height; top += bandRows) {
      const uint32_t rows = std::min(bandRows, height - top);
      image.row_offset = static_cast<int>(top);
      // The bands before a damaged one stay in the sink, which makes up for the missing rows.
      if (!TIFFRGBAImageGet(&image, band.get(), width, rows)) return;
      for (size_t y = 0; y < rows; ++y) sink.write(reinterpret_cast<uint8_t*>(&band[y * width]));
    }
  }

  ByteSource& source_;
  /// Of the selected page; 0 for the first directory.
  uint64_t directoryAt_ = 0;
  std::vector<uint64_t> pages_;
};

}  // namespace

std::unique_ptr<Importer> openTiff(ByteSource& source, const FileHead& head) {
  // The signatures contain zero bytes, at which an ordinary C string would end; the sv suffix
  // keeps the full four. Both byte orders are listed, for classic TIFF with * and for BigTIFF with
  // +.
  for (const std::string_view signature : {"II*\0"sv, "MM\0*"sv, "II+\0"sv, "MM\0+"sv}) {
    if (startsWith(head, signature)) return std::make_unique<TiffImporter>(source);
  }
  return nullptr;
}

}  // namespace media
