/*
 * Lets a zlib-packed Flash file be read as if it were plain. The first eight bytes come from a
 * kept header and all others are unpacked on demand, through a small input buffer. Reading
 * forwards continues the same zlib stream; reading backwards unpacks again from the start, so it
 * costs more the further in it lands. The packed source is borrowed and has to outlive the object.
 */
#include "platform/media/ffmpeg/flash_source.h"

#include <zlib.h>

#include <algorithm>
#include <array>

namespace media {
namespace {

/// The signature, the version and the length of the plain file. They are never packed.
constexpr size_t kHeaderBytes = 8;
using Header = std::array<uint8_t, kHeaderBytes>;

/// Unpacks forwards. A jump back starts again from the beginning.
class UnpackedFlash final : public ByteSource {
 public:
  UnpackedFlash(ByteSource& source, const Header& header) : source_(source), header_(header) {
    // Readers now see the signature FWS of a plain file.
    header_[0] = 'F';
    inflateInit(&stream_);
  }
  UnpackedFlash(const UnpackedFlash&) = delete;
  UnpackedFlash& operator=(const UnpackedFlash&) = delete;
  ~UnpackedFlash() override { inflateEnd(&stream_); }

  uint64_t size() const override {
    uint64_t size = 0;
    // The last four header bytes hold the length, lowest byte first: 10 27 00 00 in hexadecimal
    // gives 10000. A length below that of the header is raised to 8.
    for (size_t i = kHeaderBytes; i > 4; --i) size = size << 8 | header_[i - 1];
    return std::max<uint64_t>(size, kHeaderBytes);
  }

  size_t readAt(uint64_t offset, std::span<uint8_t> buffer) noexcept override {
    if (offset >= size()) return 0;
    size_t done = 0;
    for (; offset + done < kHeaderBytes && done < buffer.size(); ++done) buffer[done] = header_[offset + done];
    if (done == buffer.size()) return done;
    // Behind the header the stream is either rewound or unpacked into `skipped` until it stands at
    // the wanted place. At position 5000, a read at 6000 skips 1000 bytes, and one at 100 restarts
    // and skips 92.
    if (offset + done < position_) restart();
    std::array<uint8_t, 1 << 14> skipped;
    while (position_ < offset + done) {
      const uint64_t distance = offset + done - position_;
      if (unpack(std::span(skipped).first(std::min<uint64_t>(distance, skipped.size()))) == 0) return done;
    }
    return done + unpack(buffer.subspan(done));
  }

 private:
  void restart() {
    inflateReset(&stream_);
    // The input left over belongs to the old place. Zero makes unpack read afresh from
    // packedPosition_.
    stream_.avail_in = 0;
    position_ = packedPosition_ = kHeaderBytes;
  }

  // Fills the buffer as far as the stream goes and moves position_ by what came out. At the end of
  // the source inflate gets no input and reports an error, which ends the loop; the end of the
  // stream and damaged data do the same. Bytes unpacked before that still count.
  size_t unpack(std::span<uint8_t> buffer) {
    stream_.next_out = buffer.data();
    stream_.avail_out = static_cast<uInt>(buffer.size());
    while (stream_.avail_out > 0) {
      if (stream_.avail_in == 0) {
        stream_.avail_in = static_cast<uInt>(source_.readAt(packedPosition_, packed_));
        stream_.next_in = packed_.data();
        packedPosition_ += stream_.avail_in;
      }
      if (inflate(&stream_, Z_NO_FLUSH) != Z_OK) break;
    }
    const size_t count = buffer.size() - stream_.avail_out;
    position_ += count;
    return count;
  }

  ByteSource& source_;
  Header header_;
  z_stream stream_{};
  std::array<uint8_t, 1 << 14> packed_;
  uint64_t packedPosition_ = kHeaderBytes;
  uint64_t position_ = kHeaderBytes;  ///< In the plain file.
};

}  // namespace

// Null when the source does not start with CWS or is shorter than a header.
std::unique_ptr<ByteSource> unpackFlash(ByteSource& source) {
  Header header;
  const bool isPacked =
      source.readAt(0, header) == header.size() && header[0] == 'C' && header[1] == 'W' && header[2] == 'S';
  return isPacked ? std::make_unique<UnpackedFlash>(source, header) : nullptr;
}

}  // namespace media
