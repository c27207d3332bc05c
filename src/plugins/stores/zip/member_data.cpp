#include "plugins/stores/zip/member_data.h"

#include <zlib.h>

#include "platform/system/file_system.h"
#include "platform/system/temporary.h"
#include "plugins/stores/zip/zip_error.h"

namespace {

constexpr size_t kChunkSize = 64 << 10;

/// Raw deflate, without a header. Stored data pass through unchanged.
class Unpacker {
 public:
  explicit Unpacker(bool deflated) : deflated_(deflated) {
    if (deflated_ && inflateInit2(&stream_, -MAX_WBITS) != Z_OK) throw std::bad_alloc();
  }
  Unpacker(const Unpacker&) = delete;
  Unpacker& operator=(const Unpacker&) = delete;
  ~Unpacker() {
    if (deflated_) inflateEnd(&stream_);
  }

  bool needsInput() const { return stream_.avail_in == 0; }
  void setInput(MutableByteSpan packed) {
    stream_.next_in = packed.data();
    stream_.avail_in = static_cast<uInt>(packed.size());
  }

  /// The bytes written; nothing for damaged data, or when the data end too early.
  std::optional<size_t> unpack(MutableByteSpan plain) {
    if (!deflated_) {
      const size_t count = std::min<size_t>(plain.size(), stream_.avail_in);
      std::copy_n(stream_.next_in, count, plain.data());
      stream_.next_in += count;
      stream_.avail_in -= static_cast<uInt>(count);
      return count;
    }
    stream_.next_out = plain.data();
    stream_.avail_out = static_cast<uInt>(plain.size());
    const int result = inflate(&stream_, Z_NO_FLUSH);
    const size_t count = plain.size() - stream_.avail_out;
    const bool isSound = result == Z_OK || result == Z_BUF_ERROR || (result == Z_STREAM_END && count > 0);
    return isSound ? std::optional(count) : std::nullopt;
  }

 private:
  const bool deflated_;
  z_stream stream_{};
};

class MemberData final : public ByteSource {
 public:
  MemberData(PackedMember member, platform::TemporaryFile file)
      : member_(std::move(member)), cache_(std::move(file)), work_(std::make_unique<Work>(member_)) {
    // The open file stays; its name need not.
    platform::removeFile(cache_.keep());
  }

  uint64_t size() const override { return member_.entry.size; }

  bool readAt(uint64_t offset, MutableByteSpan buffer) override {
    const std::scoped_lock guard(lock_);
    const uint64_t end = offset + buffer.size();
    if (end < offset || end > size() || (end > made_ && !makeUpTo(end))) return false;
    if (work_ && offset + work_->made >= made_) {  // Most readers follow the unpacking.
      std::copy_n(work_->plain.data() + (offset + work_->made - made_), buffer.size(), buffer.data());
      return true;
    }
    return cache_.file().readAt(offset, buffer.data(), buffer.size()) == buffer.size();
  }

 private:
  struct Work {
    explicit Work(const PackedMember& member)
        : unpacker(member.entry.method == zip::kDeflated), key(member.key), packed(kChunkSize), plain(kChunkSize) {}

    Unpacker unpacker;
    std::optional<tDecryptionKey> key;
    std::vector<uint8_t> packed;
    std::vector<uint8_t> plain;
    size_t made = 0;  ///< In `plain`, and the last ones of all.
    uint64_t taken = 0;
    uint32_t crc = 0;
  };

  /// Why there will be no more data. The first reader may have been one whose errors nobody sees.
  struct Reason {
    ErrorCode error;
    ErrorParameter parameter;
    std::optional<SystemError> cause;
  };

  bool makeUpTo(uint64_t target) {
    while (made_ < target) {
      if (reason_) return reportError(reason_->error, reason_->parameter, reason_->cause);
      if (!feed()) return false;
      const MutableByteSpan room(work_->plain.data(), std::min<uint64_t>(size() - made_, work_->plain.size()));
      const auto count = work_->unpacker.unpack(room);
      if (!count || (*count == 0 && work_->unpacker.needsInput() && work_->taken == member_.entry.dataSize())) {
        return damaged();
      }
      work_->crc = static_cast<uint32_t>(crc32_z(work_->crc, room.data(), *count));
      if (made_ + *count == size() && work_->crc != member_.entry.crc) return damaged();
      if (*count > 0 && !cache_.file().writeAt(made_, room.data(), *count)) {
        return giveUp({Error::kDiskFull, {}, SystemError{errno}});
      }
      work_->made = *count;
      made_ += *count;
    }
    if (made_ == size()) finish();
    return true;
  }

  bool feed() {
    if (!work_->unpacker.needsInput()) return true;
    const uint64_t left = member_.entry.dataSize() - work_->taken;
    const MutableByteSpan input(work_->packed.data(), std::min<uint64_t>(left, work_->packed.size()));
    if (!input.empty() && !member_.archive->readAt(member_.start + work_->taken, input)) return false;
    if (work_->key) work_->key->decrypt(input);
    work_->taken += input.size();
    work_->unpacker.setInput(input);
    return true;
  }

  bool damaged() {
    if (member_.foundDamage) member_.foundDamage();
    return giveUp({ZipError::kDamaged, member_.name, {}});
  }

  bool giveUp(Reason reason) {
    finish();
    reason_ = std::move(reason);
    return reportError(reason_->error, reason_->parameter, reason_->cause);
  }

  void finish() {
    work_.reset();
    member_.archive.reset();
  }

  std::mutex lock_;
  PackedMember member_;
  platform::TemporaryFile cache_;
  std::unique_ptr<Work> work_;
  uint64_t made_ = 0;
  std::optional<Reason> reason_;
};

}  // namespace

std::shared_ptr<ByteSource> newMemberData(PackedMember member) {
  platform::TemporaryFile file;
  return file ? std::make_shared<MemberData>(std::move(member), std::move(file)) : nullptr;
}
