/*
 * Reads bytes at any offset, from memory or from a regular file. openFileSource checks the file
 * once it is open and hands the descriptor to a FileSource, which closes it.
 */
#include "platform/media/byte_source.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

namespace media {
namespace {

class FileSource final : public ByteSource {
 public:
  FileSource(int descriptor, uint64_t size) : descriptor_(descriptor), size_(size) {}
  FileSource(const FileSource&) = delete;
  FileSource& operator=(const FileSource&) = delete;
  ~FileSource() override { ::close(descriptor_); }

  uint64_t size() const override { return size_; }

  size_t readAt(uint64_t offset, std::span<uint8_t> buffer) noexcept override {
    size_t done = 0;
    while (done < buffer.size()) {
      const ssize_t count =
          ::pread(descriptor_, buffer.data() + done, buffer.size() - done, static_cast<off_t>(offset + done));
      // A signal came before any byte was read, so the same read is tried again.
      if (count < 0 && errno == EINTR) continue;
      // Zero is the end of the file. Like an error, it ends the loop, and the bytes read so far
      // still count.
      if (count <= 0) break;
      done += static_cast<size_t>(count);
    }
    return done;
  }

 private:
  int descriptor_;
  uint64_t size_;
};

}  // namespace

size_t MemorySource::readAt(uint64_t offset, std::span<uint8_t> buffer) noexcept {
  // Also keeps the subtraction below from wrapping. Of 10 bytes, a buffer of 4 at offset 8 gets 2.
  if (offset >= bytes_.size()) return 0;
  const size_t count = std::min<size_t>(buffer.size(), bytes_.size() - offset);
  std::copy_n(bytes_.data() + offset, count, buffer.data());
  return count;
}

std::unique_ptr<ByteSource> openFileSource(const std::string& path) {
  // Without O_NONBLOCK, opening a FIFO would wait for a writer.
  const int descriptor = ::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
  if (descriptor < 0) return nullptr;
  struct stat status {};
  if (::fstat(descriptor, &status) != 0 || !S_ISREG(status.st_mode)) {
    ::close(descriptor);
    return nullptr;
  }
  return std::make_unique<FileSource>(descriptor, static_cast<uint64_t>(status.st_size));
}

}  // namespace media
