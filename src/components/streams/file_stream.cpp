/*
 * Reads and writes an open file at a position that the stream keeps itself and passes along with
 * each transfer. A stream exists only once its file has been opened, so the methods need not check
 * for one. Whatever changes or flushes the file is refused first if the stream was opened for
 * reading only. Failures of the system are reported together with errno.
 */
#include "components/streams/file_stream.h"

#include <algorithm>
#include <cerrno>
#include <filesystem>

#include "base/file/file_operations.h"
#include "components/component_error.h"

namespace {

// The system's file offsets are signed 64-bit numbers, so nothing larger can be passed on.
constexpr uint64_t kMaxOffset = INT64_MAX;

}  // namespace

CInterfacePtr<IDataStream> CWinFileStream::open(const CXString& path, bool writable, OnRelease onRelease) {
  auto file = CreateFile_Unicode(path, writable ? platform::FileAccess::kReadWrite : platform::FileAccess::kRead);
  if (!file) {
    // Taken at once, before another call can overwrite errno.
    const SystemError reason{errno};
    fail(ComponentError::kCannotOpenFile, path.view(), reason);
    return nullptr;
  }
  return CInterfacePtr<IDataStream>::adopt(new CWinFileStream(path, std::move(file), writable, onRelease));
}

CWinFileStream::CWinFileStream(CXString path, platform::File file, bool writable, OnRelease onRelease)
    : path_(std::move(path)), file_(std::move(file)), writable_(writable), onRelease_(onRelease) {}

CWinFileStream::~CWinFileStream() {
  file_.close();
  // Deletion goes by the path given at opening, after the descriptor is closed.
  if (onRelease_ == OnRelease::kDeleteFile) DeleteFile_Unicode(path_);
}

HRESULT CWinFileStream::getSize(uint64_t* size) {
  const auto fileSize = file_.size();
  if (!fileSize) return fail(ComponentError::kFilePosition, SystemError{errno});
  *size = *fileSize;
  return S_OK;
}

HRESULT CWinFileStream::setSize(uint64_t size) {
  if (!writable_) return fail(ComponentError::kFileWrite);
  if (size > kMaxOffset) return fail(ComponentError::kFilePosition);
  if (!file_.resize(size)) return fail(ComponentError::kFileWrite, SystemError{errno});
  // Shrinking pulls the position back, from 10 to 4 for a size of 4; growing leaves it alone.
  position_ = std::min(position_, size);
  return S_OK;
}

HRESULT CWinFileStream::getPosition(uint64_t* position) {
  *position = position_;
  return S_OK;
}

HRESULT CWinFileStream::setPosition(uint64_t position) {
  // A position past the end of the file is allowed; a write there leaves a gap that reads as
  // zeros.
  if (position > kMaxOffset) return fail(ComponentError::kFilePosition);
  position_ = position;
  return S_OK;
}

// A step to before the start wraps to a huge number, which setPosition refuses: 5 and -7 give 2^64
// - 2.
HRESULT CWinFileStream::move(int64_t distance) { return setPosition(position_ + static_cast<uint64_t>(distance)); }

HRESULT CWinFileStream::read(void* buffer, uint64_t count) {
  const auto delivered = file_.readAt(position_, buffer, count);
  if (!delivered) return fail(ComponentError::kFileRead, SystemError{errno});
  // Advances before the check for a short read: with five bytes left and nine wanted, the position
  // moves by five and the call fails.
  position_ += *delivered;
  if (*delivered < count) return fail(ComponentError::kFileRead);
  return S_OK;
}

HRESULT CWinFileStream::write(const void* data, uint64_t count) {
  if (!writable_) return fail(ComponentError::kFileWrite);
  if (!file_.writeAt(position_, data, count)) return fail(ComponentError::kFileWrite, SystemError{errno});
  position_ += count;
  return S_OK;
}

HRESULT CWinFileStream::flush() {
  if (!writable_) return fail(ComponentError::kFileWrite);
  if (!file_.sync()) return fail(ComponentError::kFileWrite, SystemError{errno});
  return S_OK;
}

HRESULT CWinFileStream::getOpenPath(CXString* path) {
  std::error_code error;
  // The kernel's link names the file behind the descriptor, even if path_ was a link that has been
  // redirected since.
  const auto target = std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file_.descriptor()), error);
  if (error) return fail(ComponentError::kCannotOpenFile, path_.view(), SystemError{error.value()});
  *path = CXString(target.string());
  return S_OK;
}
