/*
 * Keeps a stretch of a stream, or a whole memory block, in a window and turns cursors into
 * positions in the data. Opening fills the window from the start of the data; later reads go
 * through the availability check, and moveWindowTo() slides the window when too little is left
 * behind the cursor. A memory block is its own window and never needs to slide.
 */
#include "base/pixels/data_loading.h"

#include "base/error/error.h"
#include "base/memory/handle.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"

namespace {

constexpr uint32_t kSmallestUsableWindow = 5;

}  // namespace

CDataLoading::~CDataLoading() { reset(); }

bool CDataLoading::OpenFromAssetAccess(IAssetAccess* asset, Cursor& cursor, uint32_t reserve, uint32_t window) {
  // Opening the stream resets the reader, which could drop the last reference to this same asset;
  // the local one keeps it alive.
  const CInterfacePtr<IAssetAccess> kept = asset;
  CInterfacePtr<IDataStream> stream;
  if (!asset || FAILED(asset->OpenDataStream(StreamMode::kRead, stream.out()))) return false;
  if (!OpenFromDataStream(stream, cursor, reserve, window)) return false;
  asset_ = kept;
  return true;
}

bool CDataLoading::OpenFromDataStream(IDataStream* stream, Cursor& cursor, uint32_t reserve, uint32_t window) {
  if (!stream || reserve >= window || window - reserve < kSmallestUsableWindow) return false;
  const CInterfacePtr<IDataStream> kept = stream;
  // Comes after the stream has been referenced, since it may be the one that the reader is about
  // to release.
  reset();
  const std::optional<uint64_t> size = streams::size(stream);
  if (!size) return false;
  const size_t length = std::min<uint64_t>(window, *size);
  // The extra bytes behind the window are never read into, so they stay zero and serve as the
  // reserve past the end of the data.
  buffer_.assign(length + reserve, 0);
  if (length != 0 && !streams::readAt(stream, 0, {buffer_.data(), length})) return false;
  stream_ = kept;
  size_ = *size;
  window_ = {buffer_.data(), length};
  capacity_ = window;
  reserve_ = reserve;
  cursor = window_.data();
  return true;
}

bool CDataLoading::OpenFromMemory(ByteSpan block, Cursor& cursor, bool ownsBlock) {
  reset();
  window_ = block;
  size_ = capacity_ = block.size();
  ownsBlock_ = ownsBlock;
  cursor = block.data();
  return true;
}

void CDataLoading::Close() { reset(); }

void CDataLoading::reset() {
  // Must come before the window is cleared, which holds the only pointer to the block. Exchanging
  // the flag keeps a second reset from freeing it again.
  if (std::exchange(ownsBlock_, false)) ommDisposePtr(const_cast<uint8_t*>(window_.data()));
  asset_.release();
  stream_.release();
  buffer_ = std::vector<uint8_t>();
  window_ = {};
  size_ = windowStart_ = capacity_ = reserve_ = 0;
}

bool CDataLoading::SetPosition(uint64_t position, Cursor& cursor) {
  if (position > size_) return false;
  // Moves even for a position inside the window if the reserve behind it would not fit.
  if (position < windowStart_ || position + reserve_ >= windowStart_ + window_.size()) {
    return moveWindowTo(position, cursor);
  }
  cursor = window_.data() + (position - windowStart_);
  return true;
}

bool CDataLoading::Skip(Cursor& cursor, uint64_t count) {
  // The count is checked against what is left before it is added, so a huge one cannot wrap
  // around.
  return holds(cursor) && count <= BytesLeft(cursor) && SetPosition(GetPosition(cursor) + count, cursor);
}

bool CDataLoading::ReadBytes(Cursor& cursor, void* destination, uint64_t count) {
  if (count > BytesLeft(cursor)) return false;
  auto* out = static_cast<uint8_t*>(destination);
  while (count != 0) {
    // No piece is larger than the window can offer beside its reserve, so reads longer than the
    // window work too.
    const uint64_t piece = std::min(count, capacity_ - reserve_);
    if (!EnsureAvailable(cursor, piece)) return false;
    out = std::copy_n(cursor, piece, out);
    cursor += piece;
    count -= piece;
  }
  return true;
}

bool CDataLoading::makeAvailable(Cursor& cursor, uint64_t count) {
  if (!holds(cursor) || (count != 0 && IsAtEnd(cursor))) return false;
  if (count > capacity_ - reserve_) return fail(Error::kOutOfMemory);
  return count <= BytesLeft(cursor) && moveWindowTo(GetPosition(cursor), cursor);
}

bool CDataLoading::RefillWindow(Cursor& cursor) {
  return !IsAtEnd(cursor) && moveWindowTo(GetPosition(cursor), cursor);
}

/// The window starts at the position, or else ends with the data. What it already holds is not read again.
bool CDataLoading::moveWindowTo(uint64_t position, Cursor& cursor) {
  const size_t length = window_.size();
  // With 200 bytes of data and a window of 16, position 195 gives start 184 and a cursor 11 bytes
  // in. For a memory block the start is always 0, so no stream is needed.
  const uint64_t start = std::min(position, size_ - length);
  if (start != windowStart_) {
    // Moving a 16-byte window from 0 to 10 keeps its last 6 bytes, which go to the front, and
    // reads 10 more from position 16. A move backwards keeps nothing.
    const size_t kept = start > windowStart_ && start < windowStart_ + length ? windowStart_ + length - start : 0;
    std::memmove(buffer_.data(), buffer_.data() + length - kept, kept);
    if (!streams::readAt(stream_, start + kept, {buffer_.data() + kept, length - kept})) return false;
    windowStart_ = start;
  }
  cursor = window_.data() + (position - start);
  return true;
}

bool CDataLoading::GetComponentsFactory(IComponentsFactory** factory) const {
  return SUCCEEDED(CInterfacePtr(componentsFactory()).handOut(factory));
}

bool CDataLoading::CreateSubStream(uint64_t offset, uint64_t length, IDataStream** stream) const {
  // The offset is tested first, so that the subtraction cannot wrap.
  if (!stream_ || offset > size_ || length > size_ - offset) return false;
  return SUCCEEDED(newSubStream(stream_, offset, length).handOut(stream));
}

void CBaseDL::Close() {
  CDataLoading::Close();
  cursor_ = nullptr;
}

// Only the three numbers are swapped; the last eight bytes are a plain array without byte order.
bool CBaseDL::ReadGUID(GUID& value, bool swap) {
  return ReadLong(value.Data1, swap) && ReadShort(value.Data2, swap) && ReadShort(value.Data3, swap) &&
         ReadBytes(std::data(value.Data4), std::size(value.Data4));
}
