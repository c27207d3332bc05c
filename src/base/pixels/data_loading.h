// Reads an asset of any size through a window in memory, so that a parser can look at the data
// through a plain pointer: its cursor. One thread uses a reader at a time.
//
// Every operation that takes the cursor by reference may move the window, and the cursor with it;
// other pointers into the window are then stale. After a failed stream read, close the reader.
#pragma once

#include <vector>

#include "base/bytes/byte_order.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"

struct IComponentsFactory;

class CDataLoading {
 public:
  using Cursor = const uint8_t*;
  static constexpr uint32_t kDefaultWindow = 32768;

  CDataLoading() = default;
  CDataLoading(const CDataLoading&) = delete;
  CDataLoading& operator=(const CDataLoading&) = delete;
  virtual ~CDataLoading();

  /// `reserve` bytes can always be looked at behind what was asked for; past the end of the data they
  /// are zeros. The window must be at least 5 bytes longer than the reserve.
  bool OpenFromAssetAccess(IAssetAccess* asset, Cursor& cursor, uint32_t reserve = 0, uint32_t window = kDefaultWindow);
  bool OpenFromDataStream(IDataStream* stream, Cursor& cursor, uint32_t reserve = 0, uint32_t window = kDefaultWindow);
  /// A block that the reader owns must come from ommNewPtr().
  bool OpenFromMemory(ByteSpan block, Cursor& cursor, bool ownsBlock = false);
  virtual void Close();

  uint64_t GetSize() const { return size_; }
  uint64_t GetPosition(Cursor cursor) const { return windowStart_ + static_cast<uint64_t>(cursor - window_.data()); }
  bool SetPosition(uint64_t position, Cursor& cursor);
  bool Skip(Cursor& cursor, uint64_t count);
  bool IsAtEnd(Cursor cursor) const { return BytesLeft(cursor) == 0; }
  /// 0 for a cursor outside the window.
  uint64_t BytesLeft(Cursor cursor) const { return holds(cursor) ? size_ - GetPosition(cursor) : 0; }

  /// These read everything or nothing, in the order in which the bytes are stored.
  bool ReadBytes(Cursor& cursor, void* destination, uint64_t count);
  bool ReadByte(Cursor& cursor, uint8_t& value) { return readValue(cursor, value, false); }
  bool ReadWord(Cursor& cursor, uint16_t& value) { return readValue(cursor, value, false); }
  bool ReadLong(Cursor& cursor, uint32_t& value) { return readValue(cursor, value, false); }

  /// Makes `count` bytes and the reserve readable at the cursor. False when fewer than `count` are
  /// left, and with Error::kOutOfMemory when the window could never hold them.
  bool EnsureAvailable(Cursor& cursor, uint64_t count) {
    return (holds(cursor) && count <= BytesInWindow(cursor) && reserve_ <= BytesInWindow(cursor) - count) ||
           makeAvailable(cursor, count);
  }
  size_t BytesInWindow(Cursor cursor) const { return static_cast<size_t>(window_.data() + window_.size() - cursor); }
  /// Brings as much as possible of what follows the cursor into the window. False at the end.
  bool RefillWindow(Cursor& cursor);
  size_t GetWindowSize() const { return window_.size(); }

  /// False unless the reader was opened from an asset.
  bool GetAssetAccess(IAssetAccess** asset) const { return SUCCEEDED(asset_.handOut(asset)); }
  bool GetComponentsFactory(IComponentsFactory** factory) const;
  /// These two need a reader over a stream.
  bool CreateSubStream(uint64_t offset, uint64_t length, IDataStream** stream) const;
  bool CreateWholeSubStream(IDataStream** stream) const { return CreateSubStream(0, size_, stream); }

 protected:
  template <ByteOrdered T>
  bool readValue(Cursor& cursor, T& value, bool swap) {
    if (!EnsureAvailable(cursor, sizeof value)) return false;
    value = swap ? byteSwapped(loadValue<T>(cursor)) : loadValue<T>(cursor);
    cursor += sizeof value;
    return true;
  }

 private:
  bool holds(Cursor cursor) const { return cursor >= window_.data() && cursor <= window_.data() + window_.size(); }
  bool makeAvailable(Cursor& cursor, uint64_t count);
  bool moveWindowTo(uint64_t position, Cursor& cursor);
  void reset();

  CInterfacePtr<IAssetAccess> asset_;
  CInterfacePtr<IDataStream> stream_;
  uint64_t size_ = 0;
  /// The data from windowStart_ on: in buffer_, or the whole of a memory block.
  ByteSpan window_;
  uint64_t windowStart_ = 0;
  /// The window length that was asked for, which short data do not fill.
  uint64_t capacity_ = 0;
  uint32_t reserve_ = 0;
  std::vector<uint8_t> buffer_;
  bool ownsBlock_ = false;
};

/// A reader with a cursor of its own: the base of the filters' parsers.
class CBaseDL : public CDataLoading {
 public:
  bool OpenFromAssetAccess(IAssetAccess* asset, uint32_t reserve = 0, uint32_t window = kDefaultWindow) {
    return CDataLoading::OpenFromAssetAccess(asset, cursor_, reserve, window);
  }
  bool OpenFromDataStream(IDataStream* stream, uint32_t reserve = 0, uint32_t window = kDefaultWindow) {
    return CDataLoading::OpenFromDataStream(stream, cursor_, reserve, window);
  }
  bool OpenFromMemory(ByteSpan block, bool ownsBlock = false) {
    return CDataLoading::OpenFromMemory(block, cursor_, ownsBlock);
  }
  void Close() override;

  Cursor& GetCursor() { return cursor_; }
  uint64_t GetPosition() const { return CDataLoading::GetPosition(cursor_); }
  bool SetPosition(uint64_t position) { return CDataLoading::SetPosition(position, cursor_); }
  bool Skip(uint64_t count) { return CDataLoading::Skip(cursor_, count); }
  bool IsAtEnd() const { return CDataLoading::IsAtEnd(cursor_); }
  uint64_t BytesLeft() const { return CDataLoading::BytesLeft(cursor_); }
  bool EnsureAvailable(uint64_t count) { return CDataLoading::EnsureAvailable(cursor_, count); }

  bool ReadBytes(void* destination, uint64_t count) { return CDataLoading::ReadBytes(cursor_, destination, count); }
  bool ReadByte(uint8_t& value) { return readValue(cursor_, value, false); }
  /// `swap` reverses the bytes of each number: for big-endian data.
  bool ReadShort(uint16_t& value, bool swap = false) { return readValue(cursor_, value, swap); }
  bool ReadLong(uint32_t& value, bool swap = false) { return readValue(cursor_, value, swap); }
  bool ReadInt64(uint64_t& value, bool swap = false) { return readValue(cursor_, value, swap); }
  bool ReadDouble(double& value, bool swap = false) { return readValue(cursor_, value, swap); }
  bool ReadGUID(GUID& value, bool swap = false);

 private:
  Cursor cursor_ = nullptr;
};
