// A stream in memory that grows as it is written, up to the size of the largest memory handle.
#pragma once

#include <vector>

#include "interfaces/values/data_stream.h"
#include "platform/com/com_object.h"

class CMemoryStream final : public ComObject<IDataStream> {
 public:
  HRESULT getSize(uint64_t* size) override;
  HRESULT setSize(uint64_t size) override;
  HRESULT getPosition(uint64_t* position) override;
  HRESULT setPosition(uint64_t position) override;
  HRESULT move(int64_t distance) override;
  HRESULT read(void* buffer, uint64_t count) override;
  HRESULT write(const void* data, uint64_t count) override;
  HRESULT flush() override { return S_OK; }

 private:
  std::vector<uint8_t> data_;
  /// Never beyond the end of the data.
  uint64_t position_ = 0;
};
