// Sections of another stream, read as one. Nothing is copied, and the other stream is moved at each read.
#pragma once

#include <vector>

#include "interfaces/values/data_stream.h"
#include "platform/com/com_object.h"

class CTransportDataStream final : public ComObject<IDataStream> {
 public:
  explicit CTransportDataStream(IDataStream* carrier) : carrier_(carrier) {}

  void AddSection(uint64_t carrierOffset, uint64_t length);
  size_t sectionCount() const { return sections_.size(); }

  HRESULT getSize(uint64_t* size) override;
  HRESULT setSize(uint64_t) override { return E_NOTIMPL; }
  HRESULT getPosition(uint64_t* position) override;
  HRESULT setPosition(uint64_t position) override;
  HRESULT move(int64_t distance) override;
  HRESULT read(void* buffer, uint64_t count) override;
  HRESULT write(const void*, uint64_t) override { return E_NOTIMPL; }
  HRESULT flush() override { return S_OK; }

 private:
  struct Section {
    uint64_t carrierOffset;
    uint64_t start;  ///< Within this stream.
  };

  const CInterfacePtr<IDataStream> carrier_;
  std::vector<Section> sections_;
  uint64_t size_ = 0;
  uint64_t position_ = 0;
};
