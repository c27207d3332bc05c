// A sequence of bytes with a size and a current position. One thread uses a stream at a time.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

struct IDataStream : IUnknown {
  static constexpr IID kIID = "E0D741A0-496B-11D2-8F06-0000C0E166DC"_guid;

  virtual HRESULT getSize(uint64_t* size) = 0;
  virtual HRESULT setSize(uint64_t size) = 0;
  virtual HRESULT getPosition(uint64_t* position) = 0;
  /// Only a stream over a file may be placed beyond its end.
  virtual HRESULT setPosition(uint64_t position) = 0;
  virtual HRESULT move(int64_t distance) = 0;
  /// Reads exactly `count` bytes, or fails.
  virtual HRESULT read(void* buffer, uint64_t count) = 0;
  /// Extends the stream as needed.
  virtual HRESULT write(const void* data, uint64_t count) = 0;
  /// Commits what was written to the backing store.
  virtual HRESULT flush() = 0;
};
