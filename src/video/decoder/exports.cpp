/*
 * Offers VideoDecoder through plain C functions. One of two initializers opens a file or a reading
 * callback and hands out the decoder, or null on failure. The caller passes that pointer to the
 * other functions and gives it back once to the deinitializer. Pictures and index data stay in the
 * decoder's memory, so they must not be used after that.
 */
#include "video/decoder/video_decoder.h"

#define DECODER_FUNCTION extern "C" __attribute__((visibility("default")))

namespace {

using Decoder = DecoderLibrary::Decoder;

// Lets the media layer read through the caller's function, whose context must therefore stay
// usable as long as the decoder.
class CallbackSource final : public media::ByteSource {
 public:
  CallbackSource(DecoderLibrary::Read read, uint64_t size, void* context)
      : read_(read), size_(size), context_(context) {}

  uint64_t size() const override { return size_; }
  size_t readAt(uint64_t offset, std::span<uint8_t> buffer) noexcept override {
    return read_(buffer.data(), static_cast<uint32_t>(buffer.size()), offset, context_);
  }

 private:
  const DecoderLibrary::Read read_;
  const uint64_t size_;
  void* const context_;
};

VideoDecoder& decoderOf(Decoder* decoder) { return *static_cast<VideoDecoder*>(decoder); }

std::string extensionOf(const std::string& path) {
  // Looking for either character keeps a dot in a folder's name from counting: "a.b/film" has no
  // extension, "a.b/film.mp4" has "mp4".
  const size_t dot = path.find_last_of("./");
  return dot == path.npos || path[dot] == '/' ? std::string() : path.substr(dot + 1);
}

}  // namespace

DECODER_FUNCTION Decoder* AVDecoder2_InitializeFile(const char* path, int32_t, int32_t) {
  return VideoDecoder::open(media::openFileSource(path), extensionOf(path)).release();
}

DECODER_FUNCTION Decoder* AVDecoder2_InitializeStream(DecoderLibrary::Read read, uint64_t size, void* context, int32_t,
                                                      int32_t) {
  // A stream has no name, so no extension is passed on.
  return VideoDecoder::open(std::make_unique<CallbackSource>(read, size, context), {}).release();
}

// Opening gives null on failure, so a decoder that exists is initialized.
DECODER_FUNCTION int32_t AVDecoder2_IsInitialized(Decoder* decoder) { return decoder != nullptr; }

DECODER_FUNCTION void AVDecoder2_Deinitialize(Decoder* decoder) { delete static_cast<VideoDecoder*>(decoder); }

DECODER_FUNCTION int32_t AVDecoder2_GetDimX(Decoder* decoder) {
  return static_cast<int32_t>(decoderOf(decoder).size().width);
}

DECODER_FUNCTION int32_t AVDecoder2_GetDimY(Decoder* decoder) {
  return static_cast<int32_t>(decoderOf(decoder).size().height);
}

DECODER_FUNCTION const DecodedVideoPicture* AVDecoder2_GetNextVideoFrame(Decoder* decoder) {
  return decoderOf(decoder).nextPicture();
}

DECODER_FUNCTION const DecodedVideoPicture* AVDecoder2_GetVideoFrame(Decoder* decoder, int32_t frame,
                                                                     const VideoIndexEntry*, const VideoIndexEntry*) {
  // The index entries are not needed, as the frame is sought by its time.
  return decoderOf(decoder).pictureAt(frame);
}

DECODER_FUNCTION int32_t AVDecoder2_GetIndexData(Decoder* decoder, int32_t first, int32_t last, VideoIndex* index) {
  return decoderOf(decoder).findIndex(first, last, *index);
}
