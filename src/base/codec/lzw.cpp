/*
 * Compresses bytes with LZW in codes of 9 to 12 bits, and expands them into an output of known
 * size. The encoder keeps its strings as a tree of codes, while the decoder remembers them as runs
 * of what it has already written. Both must widen their codes at the same point in the stream; the
 * decoder learns each string one code later, so it tests one ahead. A clear code starts the stream
 * and resets both sides when the table is full.
 */
#include "base/codec/lzw.h"

#include <memory>
#include <optional>
#include <utility>

#include "base/memory/bits.h"

namespace {

constexpr uint32_t kClear = 256;
constexpr uint32_t kEnd = 257;
constexpr uint32_t kFirstFreeCode = 258;
// The table restarts once the next code would be 4093, so the encoder never reaches 4096 and never
// needs a 13th bit.
constexpr uint32_t kLastCode = 4092;
constexpr uint32_t kFirstWidth = 9;
constexpr uint32_t kMaxWidth = 12;
constexpr uint32_t kCodeCount = 1 << kMaxWidth;

class Encoder {
 public:
  std::vector<uint8_t> encode(ByteSpan input) {
    startAfresh();
    if (!input.empty()) {
      uint32_t string = input.front();
      for (const uint8_t byte : input.subspan(1)) string = extend(string, byte);
      write(string);
      // The last string adds no entry, but its code must count all the same so that the end code
      // gets the width due at that point.
      countNewCode();
    }
    write(kEnd);
    return std::move(output_);
  }

 private:
  /// A tree of strings; code 0 is no string's child, so it stands for none.
  struct Entry {
    uint16_t firstChild = 0;
    uint16_t nextSibling = 0;
    uint8_t lastByte = 0;
  };

  /// The code of the longer string if it has one. Otherwise the string is written, and a new one starts with the byte.
  uint32_t extend(uint32_t string, uint8_t byte) {
    for (uint32_t child = entries_[string].firstChild; child != 0; child = entries_[child].nextSibling) {
      if (entries_[child].lastByte == byte) return child;
    }
    write(string);
    // The new string goes in front of its siblings. All three fields are set, so nothing of an
    // entry from before a restart survives.
    entries_[nextCode_] = {0, entries_[string].firstChild, byte};
    entries_[string].firstChild = static_cast<uint16_t>(nextCode_);
    countNewCode();
    return byte;
  }

  void countNewCode() {
    // Codes grow to 10 bits when the next code reaches 512, to 11 at 1024 and to 12 at 2048.
    if (++nextCode_ >= 1u << width_) {
      ++width_;
    } else if (nextCode_ > kLastCode) {
      startAfresh();
    }
  }

  void startAfresh() {
    // The clear code is written before the width is reset, because the reader still expects the
    // old width.
    write(kClear);
    // Clearing the 256 single bytes cuts off all longer strings, which are reached only through
    // them.
    std::fill_n(entries_.begin(), kClear, Entry());
    nextCode_ = kFirstFreeCode;
    width_ = kFirstWidth;
  }

  void write(uint32_t code) {
    // Rounds up to whole bytes: the first 9 bits need 2 bytes, and 18 bits need 3.
    output_.resize((bitCount_ + width_ + 7) / 8);
    ummPutBits(code, output_.data(), bitCount_, width_);
    bitCount_ += width_;
  }

  std::array<Entry, kCodeCount> entries_;
  std::vector<uint8_t> output_;
  size_t bitCount_ = 0;
  uint32_t nextCode_ = kFirstFreeCode;
  uint32_t width_ = kFirstWidth;
};

class Decoder {
 public:
  Decoder(ByteSpan input, MutableByteSpan output) : input_(input), output_(output) {}

  bool decode() {
    if (read() != kClear) return false;
    while (written_ < output_.size()) {
      const std::optional<uint32_t> code = read();
      // Running out of input, or an end code before the output is full, is a failure. Once the
      // output is full, nothing more is read, not even the end code.
      if (!code || code == kEnd) return false;
      if (code == kClear) {
        startAfresh();
      } else if (!expand(*code)) {
        return false;
      }
    }
    return true;
  }

 private:
  /// Strings are read back from the output, where each has stood before.
  struct Run {
    size_t start = 0;
    size_t length = 0;
  };

  void startAfresh() {
    nextCode_ = kFirstFreeCode;
    width_ = kFirstWidth;
    // With no previous string, the first code after a clear adds no entry.
    previous_ = {};
  }

  bool expand(uint32_t code) {
    // The new entry comes first, because the code may be that very entry.
    if (previous_.length > 0) {
      // The entry is the previous string and the byte after it, which is the first byte of the
      // string about to be written. For the codes 97, 258, entry 258 is start 0 and length 2 while
      // one byte is there.
      runs_[nextCode_++] = {previous_.start, previous_.length + 1};
      // Failing at the 13th bit also keeps `nextCode_` inside `runs_` when a stream brings no
      // clear code in time.
      if (nextCode_ + 1 >= 1u << width_ && ++width_ > kMaxWidth) return false;
    }
    if (code >= nextCode_) return false;

    previous_ = {written_, code < kClear ? 1 : runs_[code].length};
    if (code < kClear) {
      output_[written_++] = static_cast<uint8_t>(code);
      return true;
    }
    const size_t fitting = std::min(previous_.length, output_.size() - written_);
    // Goes forward byte by byte because source and target may overlap: for 97, 258 the third byte
    // is copied from the second, written one step earlier.
    for (size_t i = 0; i < fitting; ++i) output_[written_++] = output_[runs_[code].start + i];
    // A string that does not fit is cut at the end of the output and makes decoding fail.
    return fitting == previous_.length;
  }

  std::optional<uint32_t> read() {
    if (bitsRead_ + width_ > input_.size() * 8) return std::nullopt;
    return ummGetBits(input_.data(), std::exchange(bitsRead_, bitsRead_ + width_), width_);
  }

  ByteSpan input_;
  MutableByteSpan output_;
  std::array<Run, kCodeCount> runs_;
  Run previous_;
  size_t bitsRead_ = 0;
  size_t written_ = 0;
  uint32_t nextCode_ = kFirstFreeCode;
  uint32_t width_ = kFirstWidth;
};

}  // namespace

// The coder lives on the heap, which keeps its table of 4096 entries off the stack.
std::vector<uint8_t> ulzCompressLZW(ByteSpan input) { return std::make_unique<Encoder>()->encode(input); }

bool ulzDecompressLZW(ByteSpan input, MutableByteSpan output) {
  return std::make_unique<Decoder>(input, output)->decode();
}
