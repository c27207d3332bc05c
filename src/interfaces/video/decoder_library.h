// The functions of the library that decodes MPEG videos, which is loaded by name. Each has the C name that stands above
// it. Frames count from 0 by the times at which they show. One thread at a time uses a decoder.
#pragma once

#include <cstdint>

inline constexpr char kDecoderLibraryName[] = "DecoderDLL";

/// Where a picture that stands alone, or a header, lies in the file.
struct VideoIndexEntry {
  int32_t frame = 0;
  uint32_t position = 0;  ///< The low half.
  double time = 0;        ///< Seconds.
};

struct VideoIndex {
  const VideoIndexEntry* pictures = nullptr;
  int32_t pictureCount = 0;
  const VideoIndexEntry* sequences = nullptr;
  int32_t sequenceCount = 0;
};

struct DecodedVideoPicture {
  int32_t frame = 0;
  int32_t width = 0;
  int32_t height = 0;
  /// Y, U and V, without padding. The last two have half the rows and columns.
  const uint8_t* planes = nullptr;
};

struct DecoderLibrary {
  using Decoder = void;
  /// Answers how many bytes it has read; fewer only at the end, 0 on an error.
  using Read = uint32_t (*)(uint8_t* buffer, uint32_t count, uint64_t position, void* context);

  // The two integers are always 1 and 0. These answer null for what is no video.
  /// AVDecoder2_InitializeFile
  Decoder* (*initializeFile)(const char* path, int32_t, int32_t) = nullptr;
  /// AVDecoder2_InitializeStream: `context` outlives the decoder.
  Decoder* (*initializeStream)(Read read, uint64_t size, void* context, int32_t, int32_t) = nullptr;
  /// AVDecoder2_IsInitialized
  int32_t (*isInitialized)(Decoder* decoder) = nullptr;
  /// AVDecoder2_Deinitialize
  void (*deinitialize)(Decoder* decoder) = nullptr;
  /// AVDecoder2_GetDimX, AVDecoder2_GetDimY: as shown, with square pixels. Both are even.
  int32_t (*getDimX)(Decoder* decoder) = nullptr;
  int32_t (*getDimY)(Decoder* decoder) = nullptr;
  /// AVDecoder2_GetNextVideoFrame: the first one at first, null at the end. Valid until the next picture.
  const DecodedVideoPicture* (*getNextVideoFrame)(Decoder* decoder) = nullptr;
  /// AVDecoder2_GetVideoFrame: decoding may start from the entries, of which either may be null.
  const DecodedVideoPicture* (*getVideoFrame)(Decoder* decoder, int32_t frame, const VideoIndexEntry* picture,
                                              const VideoIndexEntry* sequence) = nullptr;
  /// AVDecoder2_GetIndexData: what leads to those frames; 0 when nothing does. Valid until the next call.
  int32_t (*getIndexData)(Decoder* decoder, int32_t first, int32_t last, VideoIndex* index) = nullptr;
};
