/*
 * Feeds libjpeg from memory or a stream and turns its output into a pixel map. The reader is
 * itself the libjpeg source: the callbacks set here cast `codec->src` back to it and call refill()
 * and skip(). readHeader() has to succeed first, because isPlausible() and decode() work on the
 * fields it fills in. jpegDivisorFor() needs no reader and picks a scale that suits decode().
 */
#include "base/pixels/jpeg_reader.h"

#include "base/pixels/pixel_rows.h"
#include "base/values/stream_access.h"

namespace pixels {
namespace {

constexpr size_t kStreamBufferBytes = 8192;
constexpr int kApp13 = JPEG_APP0 + 13;
constexpr unsigned kApp13BytesKept = 5;

}  // namespace

JpegReader::JpegReader() : jpeg_source_mgr{} {
  init_source = term_source = [](j_decompress_ptr) {};
  resync_to_restart = jpeg_resync_to_restart;
  fill_input_buffer = [](j_decompress_ptr codec) -> boolean {
    if (!static_cast<JpegReader*>(codec->src)->refill()) media::JpegDecompressor::abandon(codec);
    return TRUE;
  };
  skip_input_data = [](j_decompress_ptr codec, long count) {
    if (count > 0) static_cast<JpegReader*>(codec->src)->skip(static_cast<size_t>(count));
  };
}

JpegReader::JpegReader(ByteSpan bytes) : JpegReader() {
  next_input_byte = bytes.data();
  // The block counts as one buffer that is already read to its end, so refill() fails as soon as
  // libjpeg wants more and never reaches the null stream.
  position_ = size_ = bytes_in_buffer = bytes.size();
}

JpegReader::JpegReader(IDataStream* stream) : JpegReader() {
  stream_ = stream;
  size_ = stream ? streams::size(stream).value_or(0) : 0;
}

bool JpegReader::refill() {
  if (position_ >= size_) return false;
  // A stream of 20000 bytes arrives in pieces of 8192, 8192 and 3616. `position_` is the stream
  // offset just behind the buffer.
  buffer_.resize(std::min<uint64_t>(size_ - position_, kStreamBufferBytes));
  if (!streams::readAt(stream_, position_, buffer_)) return false;
  position_ += buffer_.size();
  next_input_byte = buffer_.data();
  bytes_in_buffer = buffer_.size();
  return true;
}

void JpegReader::skip(size_t count) {
  const size_t buffered = std::min(count, bytes_in_buffer);
  next_input_byte += buffered;
  bytes_in_buffer -= buffered;
  // With 100 bytes buffered, skipping 250 empties the buffer and moves `position_` on by 150. That
  // may pass `size_`, which refill() tests before it subtracts.
  position_ += count - buffered;
}

bool JpegReader::readHeader() {
  return codec_.create(*this) && codec_.run([&] {
    // libjpeg saves markers while it reads the header, so this request must come first.
    jpeg_save_markers(codec_.get(), kApp13, kApp13BytesKept);
    jpeg_read_header(codec_.get(), TRUE);
  });
}

/// Huffman coding spends at least a bit on every block, which unmasks a header with a false size.
bool JpegReader::isPlausible() {
  // A 1000x500 picture needs at least 500000 / 64 / 8 = 976 bytes. The product is taken in 64 bits
  // so that large sides cannot wrap.
  return codec_->arith_code || uint64_t{codec_->image_width} * codec_->image_height / DCTSIZE2 / 8 <= size_;
}

bool JpegReader::decode(unsigned divisor, RowAlignment alignment, PixelMap& map) {
  const J_COLOR_SPACE space = codec_->out_color_space;
  if ((space != JCS_GRAYSCALE && space != JCS_RGB && space != JCS_CMYK) || !isPlausible()) return false;
  // libjpeg takes these settings only between reading the header and starting; the last three give
  // up some accuracy for speed.
  codec_->scale_denom = divisor;
  codec_->dct_method = JDCT_IFAST;
  codec_->do_fancy_upsampling = FALSE;
  codec_->do_block_smoothing = FALSE;
  OwnedPixelMap decoded;
  if (!codec_.run([&] { jpeg_start_decompress(codec_.get()); }) ||
      !upmNewPixelMap(static_cast<int32_t>(codec_->output_width), static_cast<int32_t>(codec_->output_height),
                      codec_->output_components * 8, alignment, space != JCS_GRAYSCALE, false, decoded)) {
    return false;
  }
  const bool complete = codec_.run([&] {
    for (int32_t y = 0; y < decoded.height; ++y) {
      JSAMPROW row = decoded.row(y);
      jpeg_read_scanlines(codec_.get(), &row, 1);
    }
    // Reads on to the end marker, so data cut off behind the last row fail too.
    jpeg_finish_decompress(codec_.get());
  });
  if (!complete) return false;
  // libjpeg gives black as 0, but grey maps hold it as 255.
  if (!decoded.isColor) invert(handleBytes(decoded.pixels));
  map = decoded.release();
  return true;
}

unsigned jpegDivisorFor(int64_t width, int64_t height, int32_t wantedWidth, int32_t wantedHeight) {
  unsigned divisor = 1;
  const auto halfCovers = [&](int64_t side, int32_t wanted) {
    return wanted > 0 && reducedSide(side, 2 * divisor) >= wanted;
  };
  // One covering side is enough: 1000x500 with 128 wanted for both stops at 4, since 250 still
  // covers but 125 and 63 do not.
  while (divisor < kLargestJpegDivisor && (halfCovers(width, wantedWidth) || halfCovers(height, wantedHeight))) {
    divisor *= 2;
  }
  return divisor;
}

}  // namespace pixels
