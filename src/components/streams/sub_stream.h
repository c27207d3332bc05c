// A window with a fixed start on another stream. It moves the parent's position and does not put it back.
#pragma once

#include "interfaces/values/data_stream.h"
#include "platform/com/com_object.h"

class CSubStream final : public ComObject<IDataStream> {
 public:
  /// Without a parent, whatever needs one fails.
  CSubStream(IDataStream* parent, uint64_t start, uint64_t size) : parent_(parent), start_(start), size_(size) {}

  HRESULT getSize(uint64_t* size) override;
  /// Grows the parent as needed, but never shrinks it.
  HRESULT setSize(uint64_t size) override;
  HRESULT getPosition(uint64_t* position) override;
  HRESULT setPosition(uint64_t position) override;
  HRESULT move(int64_t distance) override;
  HRESULT read(void* buffer, uint64_t count) override;
  HRESULT write(const void* data, uint64_t count) override;
  HRESULT flush() override;

 private:
  HRESULT placeParent();

  const CInterfacePtr<IDataStream> parent_;
  const uint64_t start_;
  uint64_t size_;
  /// Lies beyond the end after the window was shortened.
  uint64_t position_ = 0;
};
