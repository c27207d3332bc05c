// Hands what libjpeg encodes to a function, piece by piece. When that gives up, the compressor's run fails.
#pragma once

#include "base/pixels/pixel_map_jpeg.h"
#include "platform/media/codecs/jpeg_guard.h"

namespace pixels {

// Being the destination manager itself, it can be recovered from the codec's pointer in the
// callbacks, which carry no other context. It must therefore stay in place while the compressor
// uses it.
class JpegOutput : public jpeg_destination_mgr {
 public:
  explicit JpegOutput(const JpegWriteProc& write) : jpeg_destination_mgr{}, write_(write) {
    init_destination = [](j_compress_ptr codec) { of(codec).rewind(); };
    empty_output_buffer = [](j_compress_ptr codec) -> boolean {
      // libjpeg calls this when the buffer is full, so all of it goes out, whatever free_in_buffer
      // says.
      deliver(codec, kBufferBytes);
      return TRUE;
    };
    // Sends the remainder: with 8000 bytes free, 192 go out.
    term_destination = [](j_compress_ptr codec) { deliver(codec, kBufferBytes - of(codec).free_in_buffer); };
  }

 private:
  static constexpr size_t kBufferBytes = 8192;

  static JpegOutput& of(j_compress_ptr codec) { return *static_cast<JpegOutput*>(codec->dest); }

  static void deliver(j_compress_ptr codec, size_t count) {
    JpegOutput& self = of(codec);
    if (!self.write_(ByteSpan(self.buffer_.data(), count))) media::JpegCompressor::abandon(codec);
    self.rewind();
  }

  void rewind() {
    next_output_byte = buffer_.data();
    free_in_buffer = kBufferBytes;
  }

  // Only a reference, so the function must outlive this object.
  const JpegWriteProc& write_;
  std::array<uint8_t, kBufferBytes> buffer_{};
};

}  // namespace pixels
