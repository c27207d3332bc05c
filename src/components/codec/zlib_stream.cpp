/*
 * Runs zlib over a whole buffer or over successive parts of one. `begin` sets up `stream_` for the
 * direction, `setInput` and `run` feed it, and `end` releases it. `convertPart` keeps the stream
 * between calls, and `finishing_` tells it that the previous call's input is still being worked
 * off.
 */
#include "components/codec/zlib_stream.h"

namespace {

constexpr int kMemoryLevel = 8;

}  // namespace

// Must not be called while a part-wise run is under way, since `begin` overwrites `stream_`. Both
// lengths are rewritten on failure too, once the run has begun.
bool ZLibStream::convertWhole(const Options& options, const void* in, uint32_t* inLength, void* out,
                              uint32_t* outLength) {
  if (!begin(options)) return false;
  setInput(in, *inLength);
  const int result = run(out, *outLength, true);
  *inLength -= stream_.avail_in;
  *outLength -= stream_.avail_out;
  end();
  return result == Z_STREAM_END;
}

bool ZLibStream::convertPart(const Options& options, const void* in, uint32_t* inLength, void* out, uint32_t* outLength,
                             bool finish) {
  if (!active_ && !begin(options)) return false;
  // While a finish is being repeated, zlib goes on from the input pointer it holds and the new
  // arguments are ignored. The caller must therefore keep the first finishing call's buffer in
  // place.
  if (!finishing_) setInput(in, *inLength);

  const uint32_t offered = stream_.avail_in;
  const int result = run(out, *outLength, finish);
  *outLength -= stream_.avail_out;
  // `*inLength` stays as passed, which tells the end from the 0 of a finish to be repeated.
  if (result == Z_STREAM_END) {
    end();
    return true;
  }

  // When decompressing, `Z_BUF_ERROR` just means that zlib needs more input or more room.
  const bool canGoOn = result == Z_OK || (result == Z_BUF_ERROR && direction_ == Direction::kDecompress);
  // A last input that runs out before the output is full was cut short.
  const bool outputFilled = stream_.avail_out == 0 && *outLength > 0;
  // If a finishing call fills all 100 bytes of its output, it succeeds with `*inLength` 0, and the
  // caller calls again with fresh room.
  finishing_ = finish && canGoOn && outputFilled;
  *inLength = finishing_ ? 0 : offered - stream_.avail_in;
  return finish ? finishing_ : canGoOn;
}

bool ZLibStream::begin(const Options& options) {
  stream_ = {};
  finishing_ = false;
  // zlib takes negative window bits as a request for raw deflate data.
  const int windowBits = options.raw ? -MAX_WBITS : MAX_WBITS;
  const int result = direction_ == Direction::kCompress ? deflateInit2(&stream_, options.level, Z_DEFLATED, windowBits,
                                                                       kMemoryLevel, Z_DEFAULT_STRATEGY)
                                                        : inflateInit2(&stream_, windowBits);
  active_ = result == Z_OK;
  return active_;
}

void ZLibStream::end() {
  // The destructor also comes here after a run that has already ended, and zlib's state must be
  // freed just once.
  if (!active_) return;
  active_ = false;
  if (direction_ == Direction::kCompress) {
    deflateEnd(&stream_);
  } else {
    inflateEnd(&stream_);
  }
}

void ZLibStream::setInput(const void* in, uint32_t length) {
  stream_.next_in = static_cast<Bytef*>(const_cast<void*>(in));
  stream_.avail_in = length;
}

int ZLibStream::run(void* out, uint32_t capacity, bool finish) {
  // zlib refuses a null output, which is what an empty buffer is for empty data.
  Bytef nowhere = 0;
  stream_.next_out = capacity > 0 ? static_cast<Bytef*>(out) : &nowhere;
  stream_.avail_out = capacity;
  const int flush = finish ? Z_FINISH : Z_NO_FLUSH;
  const int result = direction_ == Direction::kCompress ? deflate(&stream_, flush) : inflate(&stream_, flush);
  // The pointer may lead to the local `nowhere`, which is gone after the return.
  stream_.next_out = nullptr;
  return result;
}
