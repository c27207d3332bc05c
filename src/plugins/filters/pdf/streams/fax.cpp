// Fax pictures, which libtiff decodes: the data become the only strip of a TIFF file in memory.
#include <tiffio.h>

#include <bit>

#include "base/bytes/byte_writer.h"
#include "plugins/filters/pdf/streams/stream_filters.h"

namespace pdf_streams {
namespace {

// Lets libtiff read a file that lies in bytes_. The handle that its callbacks receive is the
// address of this object, so the object must stay where it is while the file is open, and can't be
// copied.
class MemoryTiff {
 public:
  explicit MemoryTiff(Bytes bytes) : bytes_(std::move(bytes)) {
    // Needed only while the file is opened, as libtiff keeps its own copy of the handlers.
    const std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)> options(TIFFOpenOptionsAlloc(),
                                                                                   TIFFOpenOptionsFree);
    // Returning 1 tells libtiff that the message is dealt with, so its global handlers stay out of
    // it.
    const auto silence = [](TIFF*, void*, const char*, const char*, va_list) { return 1; };
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), silence, nullptr);
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), silence, nullptr);
    // The "m" turns off memory mapping, which is why the two mapping callbacks may be null. If
    // opening fails, tiff_ is null and get() passes that on.
    tiff_ = TIFFClientOpenExt("", "rm", this, read, write, seek, close, size, nullptr, nullptr, options.get());
  }
  MemoryTiff(const MemoryTiff&) = delete;
  MemoryTiff& operator=(const MemoryTiff&) = delete;
  ~MemoryTiff() {
    if (tiff_) TIFFClose(tiff_);
  }

  TIFF* get() const { return tiff_; }

 private:
  static MemoryTiff* self(thandle_t handle) { return static_cast<MemoryTiff*>(handle); }
  static tmsize_t read(thandle_t handle, void* buffer, tmsize_t count) {
    MemoryTiff& file = *self(handle);
    // seek() accepts positions behind the end; reading there gives 0 bytes.
    const size_t start = std::min<size_t>(file.position_, file.bytes_.size());
    const size_t taken = std::min<size_t>(count, file.bytes_.size() - start);
    std::copy_n(file.bytes_.begin() + start, taken, static_cast<uint8_t*>(buffer));
    file.position_ = start + taken;
    return static_cast<tmsize_t>(taken);
  }
  static tmsize_t write(thandle_t, void*, tmsize_t) { return -1; }
  static toff_t seek(thandle_t handle, toff_t offset, int origin) {
    MemoryTiff& file = *self(handle);
    if (origin == SEEK_CUR) offset += file.position_;
    if (origin == SEEK_END) offset += file.bytes_.size();
    return file.position_ = offset;
  }
  static int close(thandle_t) { return 0; }
  static toff_t size(thandle_t handle) { return self(handle)->bytes_.size(); }

  const Bytes bytes_;
  uint64_t position_ = 0;
  TIFF* tiff_ = nullptr;
};

// Lays out the header, the data, and behind them the only directory. With 5 bytes of data, one
// byte of padding follows and the directory starts at 8 + 5 + 1 = 14.
Bytes asTiff(ByteSpan data, uint32_t columns, uint32_t rows, uint16_t compression) {
  struct Field {
    uint16_t tag;
    uint32_t value;
  };
  constexpr uint32_t kHeaderBytes = 8;
  const auto length = static_cast<uint32_t>(data.size());
  // TIFF wants the entries in ascending order of their tags, so a new one must go in its place.
  const Field fields[] = {{TIFFTAG_IMAGEWIDTH, columns},
                          {TIFFTAG_IMAGELENGTH, rows},
                          {TIFFTAG_BITSPERSAMPLE, 1},
                          {TIFFTAG_COMPRESSION, compression},
                          {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE},
                          {TIFFTAG_STRIPOFFSETS, kHeaderBytes},
                          {TIFFTAG_SAMPLESPERPIXEL, 1},
                          {TIFFTAG_ROWSPERSTRIP, rows},
                          {TIFFTAG_STRIPBYTECOUNTS, length}};
  ByteWriter file(ByteOrder::kLittle);
  // A directory has to start at an even offset.
  const uint32_t padding = length & 1;
  file.text("II").u16(TIFF_VERSION_CLASSIC).u32(kHeaderBytes + length + padding).bytes(data).zeros(padding);
  file.u16(static_cast<uint16_t>(std::size(fields)));
  // One 32-bit value fits into the entry itself, so no entry points elsewhere.
  for (const Field& field : fields) file.u16(field.tag).u16(TIFF_LONG).u32(1).u32(field.value);
  return file.u32(0).take();
}

/// Whether the rows begin with the mark that ends a line.
bool hasLineMarks(ByteSpan data) {
  constexpr uint32_t kLineMarkZeros = 11;
  uint32_t head = 0;
  // Missing bytes count as 0xFF, so that short data do not look like zeros. The bytes 00 10 begin
  // with 8 + 3 = 11 zeros and pass.
  for (size_t i = 0; i < 4; ++i) head = head << 8 | (i < data.size() ? data[i] : 0xFF);
  return std::countl_zero(head) >= static_cast<int>(kLineMarkZeros);
}

}  // namespace

bool DecodeCCITT(ByteSpan data, const ImageShape& image, const tPDFFilterParams::Fax& fax, size_t limit,
                 Bytes& output) {
  constexpr uint32_t kMostColumns = 1 << 20;
  constexpr uint64_t kWorkPerRow = 16;
  const uint32_t columns = std::max(image.width, fax.columns);
  const uint32_t rows = std::max(image.height, fax.rows);
  const uint64_t rowBytes = (uint64_t{columns} + 7) / 8;
  // Mixed coding, with k above 0, is refused, as is a picture of unknown height. Each row counts
  // as at least 16 bytes, so that a very narrow picture can't ask for endless rows: at 8 columns
  // and a limit of 1 MiB, 65536 rows are the most. The size of the data is checked before asTiff()
  // narrows it to 32 bits.
  if (fax.k > 0 || rows == 0 || columns > kMostColumns || std::max(rowBytes, kWorkPerRow) * rows > limit ||
      data.size() > kLargestStream) {
    return false;
  }

  const uint16_t compression = fax.k < 0 ? COMPRESSION_CCITTFAX4 : COMPRESSION_CCITTFAX3;
  const MemoryTiff tiff(asTiff(data, columns, rows, compression));
  if (!tiff.get()) return false;
  int mode = fax.k < 0 ? FAXMODE_CLASSIC : FAXMODE_NORTC;
  // Rows without marks are legal in PDF, and the decoder must be told not to look for them.
  if (fax.k == 0 && !hasLineMarks(data)) mode |= FAXMODE_NOEOL;
  if (fax.encodedByteAlign) mode |= FAXMODE_BYTEALIGN;
  // This tag steers the decoder and is not part of the file, so it is set after opening and before
  // the strip is read.
  TIFFSetField(tiff.get(), TIFFTAG_FAXMODE, mode);

  // The file is declared as one where 0 is white, so zeros are blank paper.
  output.assign(rowBytes * rows, 0);
  // A failure leaves white what it did not reach.
  TIFFReadEncodedStrip(tiff.get(), 0, output.data(), static_cast<tmsize_t>(output.size()));
  // Unless blackIs1 is set, PDF wants 0 for black, the reverse of what was decoded: a white byte
  // turns from 0x00 to 0xFF.
  if (!fax.blackIs1) {
    for (uint8_t& byte : output) byte = static_cast<uint8_t>(~byte);
  }
  return true;
}

}  // namespace pdf_streams
