/*
 * Reads JPEG files through libjpeg: once for the header, to describe the picture, and anew from
 * the start for a decoding. JpegInput hands the bytes of the source to libjpeg, JpegSession joins
 * it to a decompressor and reads the header, and JpegImporter takes size, colours, resolution and
 * profile from that. Reading the header, starting and fetching rows go through codec.run(), whose
 * answer tells whether libjpeg got through. A file whose precision libjpeg refuses goes to the
 * backend instead, and a file that is cut off gives the rows it has.
 */
#include <cstdlib>
#include <initializer_list>
#include <optional>

#include "platform/media/codecs/jpeg_guard.h"
#include "platform/media/importers/decoding_room.h"
#include "platform/media/importers/exif.h"
#include "platform/media/importers/importer.h"
#include "platform/media/importers/samples.h"

namespace media {
namespace {

using namespace std::string_view_literals;

constexpr int kExifMarker = JPEG_APP0 + 1;
constexpr int kIccMarker = JPEG_APP0 + 2;
// A segment's length field has 16 bits, so no segment is cut.
constexpr unsigned kWholeSegment = 0xFFFF;
constexpr unsigned kSmallestScale = 8;
// The suffix keeps both zeros, which makes the size 6. A conversion from a plain literal would
// stop at the first zero, and the Exif block would then be taken to begin two bytes early.
constexpr std::string_view kExifSignature = "Exif\0\0"sv;
enum DensityUnit { kPerInch = 1, kPerCentimetre = 2 };

/// Feeds libjpeg from a ByteSource. A cut-off file is ended with a marker, so that what it does
/// hold can be shown.
class JpegInput : public jpeg_source_mgr {
 public:
  // The base starts out zeroed, so no bytes are buffered and libjpeg's first read calls fill().
  // The callbacks are plain C functions without a capture; they find this object through
  // codec->src.
  explicit JpegInput(ByteSource& source) : jpeg_source_mgr{}, source_(source), buffer_(1 << 16) {
    init_source = term_source = [](j_decompress_ptr) {};
    resync_to_restart = jpeg_resync_to_restart;
    fill_input_buffer = [](j_decompress_ptr codec) -> boolean {
      static_cast<JpegInput*>(codec->src)->fill();
      return TRUE;
    };
    skip_input_data = [](j_decompress_ptr codec, long count) {
      if (count > 0) static_cast<JpegInput*>(codec->src)->skip(static_cast<size_t>(count));
    };
  }

  bool ranOut() const { return ranOut_; }

 private:
  void fill() {
    static constexpr uint8_t kEndOfImage[] = {0xFF, JPEG_EOI};
    const size_t count = source_.readAt(position_, buffer_);
    position_ += count;
    // Nothing read means the end of the file. Another request then gets the same end marker again,
    // which is static because libjpeg reads it after the call.
    ranOut_ = count == 0;
    next_input_byte = ranOut_ ? kEndOfImage : buffer_.data();
    bytes_in_buffer = ranOut_ ? sizeof kEndOfImage : count;
  }

  // `position_` is the place in the file right behind the buffer. With 100 bytes buffered,
  // skipping 300 empties the buffer and moves `position_` on by 200; the next fill() reads from
  // there.
  void skip(size_t count) {
    const size_t buffered = std::min(count, bytes_in_buffer);
    next_input_byte += buffered;
    bytes_in_buffer -= buffered;
    position_ += count - buffered;
  }

  ByteSource& source_;
  std::vector<uint8_t> buffer_;
  uint64_t position_ = 0;
  bool ranOut_ = false;
};

/// A decompressor that has read the header, keeping the segments of some kinds.
struct JpegSession {
  // A header that can't be read doesn't throw here but leaves `headerRead` false, since
  // JpegImporter still wants the precision of such a file.
  JpegSession(ByteSource& source, std::initializer_list<int> keptMarkers) : input(source) {
    require(codec.create(input), Status::kTooLarge);
    headerRead = codec.run([&] {
      // libjpeg drops application segments unless it is told beforehand, so this has to come
      // before the header is read.
      for (const int marker : keptMarkers) jpeg_save_markers(codec.get(), marker, kWholeSegment);
      jpeg_read_header(codec.get(), TRUE);
    });
  }

  // Declared before the codec, which reads from it, and so destroyed after it.
  JpegInput input;
  JpegDecompressor codec;
  bool headerRead = false;
};

class JpegImporter final : public Importer {
 public:
  explicit JpegImporter(ByteSource& source) : source_(source) {
    JpegSession session(source, {kExifMarker, kIccMarker});
    const jpeg_decompress_struct& header = *session.codec.get();
    // libjpeg reads the frame header of a 12-bit file before it refuses the precision.
    needsBackend_ = !session.headerRead;
    // A refused header passes only if its precision is the reason; any other counts as damage.
    require(session.headerRead || header.data_precision > BITS_IN_JSAMPLE);
    info_.format = ImageFormat::kJpeg;
    info_.size = {header.image_width, header.image_height};
    info_.bitsPerSample = static_cast<uint32_t>(header.data_precision);
    if (header.num_components == 1) info_.model = ColorModel::kGrey;
    if (header.num_components == 4) info_.model = ColorModel::kCmyk;
    readLayout(header);
    readProfile(session.codec);
  }

  void decode(RowSink& sink) override {
    if (needsBackend_) return decodeWithBackend(info_, source_, sink);
    // Declared before the session and so destroyed after it, when the coefficients that it stands
    // for are gone.
    std::optional<DecodingRoom> room;
    JpegSession session(source_, {});
    JpegDecompressor& codec = session.codec;
    require(session.headerRead);
    if (jpeg_has_multiple_scans(codec.get())) {
      // The coefficients of all scans are kept, and a Huffman code takes at least one bit for each block.
      if (!codec->arith_code) requireDataFor(info_.size, source_, DCTSIZE2 * 8);
      room.emplace(coefficientBytes(*codec.get()));
    }
    // Has to be set before jpeg_start_decompress(), which derives the output size from it.
    codec->scale_denom = reductionFor(sink.target());
    require(codec.run([&] { jpeg_start_decompress(codec.get()); }));
    sink.begin({codec->output_width, codec->output_height}, layoutOf(*codec.get()));

    std::vector<uint8_t> row(size_t{codec->output_width} * size_t(codec->output_components));
    JSAMPROW rows[] = {row.data()};
    // A progressive file has been read whole by now. Of any other, rows after its end are filler.
    const bool streaming = !jpeg_input_complete(codec.get());
    JDIMENSION lastRow = codec->output_height;
    while (codec->output_scanline < lastRow) {
      // On failure the rows already written stand, and the sink gets fewer than begin() announced.
      if (!codec.run([&] { jpeg_read_scanlines(codec.get(), rows, 1); })) break;
      sink.write(row.data());
      if (streaming && session.input.ranOut()) {
        // libjpeg works ahead by rows of blocks, so real rows may still be waiting when the input
        // ends: at most 4 * 8 = 32 more are written. If that shows at row 100, the last is 132,
        // and the minimum keeps later rounds from moving it on.
        lastRow = std::min(lastRow, codec->output_scanline + MAX_SAMP_FACTOR * DCTSIZE);
      }
    }
    // Running out alone proves no loss, since a progressive file may lack just its end marker.
    if (codec.hasMissedData() || (session.input.ranOut() && lacksScans(*codec.get()))) sink.noteMissingData();
  }

 private:
  static RowLayout layoutOf(const jpeg_decompress_struct& codec) {
    if (codec.out_color_space == JCS_GRAYSCALE) return RowLayout::kGrey;
    if (codec.out_color_space == JCS_RGB) return RowLayout::kRgb;
    require(codec.out_color_space == JCS_CMYK, Status::kUnsupported);
    // Adobe's files store CMYK inverted, with 255 for no ink.
    return codec.saw_Adobe_marker ? RowLayout::kInvertedCmyk : RowLayout::kCmyk;
  }

  // A block takes 64 coefficients of two bytes. For 4000 x 3000 pixels in three full components
  // that is 500 * 375 * 3 * 128 = 72,000,000 bytes.
  static uint64_t coefficientBytes(const jpeg_decompress_struct& codec) {
    uint64_t blocks = 0;
    for (const auto& component : std::span(codec.comp_info, static_cast<size_t>(codec.num_components))) {
      blocks += uint64_t{component.width_in_blocks} * component.height_in_blocks;
    }
    return blocks * sizeof(JBLOCK);
  }

  /// Whether bits of a progressive file's coefficients never came.
  static bool lacksScans(const jpeg_decompress_struct& codec) {
    // libjpeg keeps this table for progressive files; without it there is nothing to compare.
    if (!codec.coef_bits) return false;
    const std::span components(codec.coef_bits, static_cast<size_t>(codec.num_components));
    return std::ranges::any_of(components, [](const int(&missingBits)[DCTSIZE2]) {
      // An entry is -1 for a coefficient not seen yet, above 0 while low bits are missing, and 0
      // once it is complete.
      return std::ranges::any_of(missingBits, [](int bits) { return bits != 0; });
    });
  }

  // Takes the strongest reduction that still covers the target. From 4000 x 3000 for 800 x 600, an
  // eighth gives a width of 500, too few, and a quarter gives 1000 x 750, so the answer is 4. A
  // target larger than the picture ends at 1.
  unsigned reductionFor(Size target) const {
    unsigned divisor = kSmallestScale;
    while (divisor > 1 && (info_.size.width / divisor < target.width || info_.size.height / divisor < target.height)) {
      divisor /= 2;
    }
    return divisor;
  }

  /// Editors keep the Exif resolution true and often leave a default in the JFIF header.
  void readLayout(const jpeg_decompress_struct& header) {
    // Without one of these units the two numbers give just the shape of a pixel, so the resolution
    // is left alone.
    if (header.density_unit == kPerInch || header.density_unit == kPerCentimetre) {
      const double toInches = header.density_unit == kPerInch ? 1 : kCentimetresPerInch;
      info_.horizontalResolution = header.X_density * toInches;
      info_.verticalResolution = header.Y_density * toInches;
    }
    for (auto* marker = header.marker_list; marker; marker = marker->next) {
      const std::span<const uint8_t> segment(marker->data, marker->data_length);
      // Other data, such as XMP, use the same marker. The first segment with the signature
      // decides, and later ones are not looked at.
      if (!startsWith(segment, kExifSignature)) continue;
      const ExifLayout exif = readExifLayout(segment.subspan(kExifSignature.size()));
      info_.orientation = exif.orientation;
      // Taken as a pair, so that one axis never comes from Exif and the other from JFIF.
      if (exif.horizontalResolution > 0 && exif.verticalResolution > 0) {
        info_.horizontalResolution = exif.horizontalResolution;
        info_.verticalResolution = exif.verticalResolution;
      }
      return;
    }
  }

  void readProfile(JpegDecompressor& codec) {
    JOCTET* bytes = nullptr;
    unsigned length = 0;
    if (!codec.run([&] { jpeg_read_icc_profile(codec.get(), &bytes, &length); })) return;
    // libjpeg allocates the joined profile with malloc; the owner frees it even if the copy
    // throws. Without a profile the length stays 0 and the result is empty.
    const std::unique_ptr<JOCTET, decltype(&std::free)> owner(bytes, std::free);
    profile_.assign(bytes, bytes + length);
  }

  ByteSource& source_;
  bool needsBackend_ = false;
};

}  // namespace

std::unique_ptr<Importer> openJpeg(ByteSource& source, const FileHead& head) {
  return startsWith(head, "\xFF\xD8\xFF") ? std::make_unique<JpegImporter>(source) : nullptr;
}

}  // namespace media
