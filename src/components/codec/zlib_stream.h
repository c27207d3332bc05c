// One run of zlib in one direction, which ends with the object. zlib points back at its state, so it cannot be moved.
#pragma once

#include <zlib.h>

#include <cstdint>

class ZLibStream {
 public:
  enum class Direction { kCompress, kDecompress };

  struct Options {
    int level = Z_DEFAULT_COMPRESSION;
    /// Without the zlib header and check value.
    bool raw = false;
  };

  explicit ZLibStream(Direction direction) : direction_(direction) {}
  ZLibStream(const ZLibStream&) = delete;
  ZLibStream& operator=(const ZLibStream&) = delete;
  ~ZLibStream() { end(); }

  /// Fails unless all the output is produced.
  bool convertWhole(const Options& options, const void* in, uint32_t* inLength, void* out, uint32_t* outLength);
  /// Starts a run with `options` when none is under way. See ICodec for the lengths.
  bool convertPart(const Options& options, const void* in, uint32_t* inLength, void* out, uint32_t* outLength,
                   bool finish);

 private:
  bool begin(const Options& options);
  void end();
  void setInput(const void* in, uint32_t length);
  /// zlib's result.
  int run(void* out, uint32_t capacity, bool finish);

  const Direction direction_;
  z_stream stream_{};
  bool active_ = false;
  /// A finishing call filled its output; the stream still holds that call's input.
  bool finishing_ = false;
};
