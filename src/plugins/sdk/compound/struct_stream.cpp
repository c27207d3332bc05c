#include "plugins/sdk/compound/struct_stream.h"

CInterfacePtr<IDataStream> CStructStream::Create(std::shared_ptr<const CBAT> table, uint32_t startSector, uint64_t size,
                                                 bool writable) {
  auto chain = table ? table->BuildChain(startSector, size) : std::nullopt;
  if (!chain) return nullptr;
  return makeObject<CStructStream>(std::move(table), *std::move(chain), size, writable);
}

HRESULT CStructStream::getSize(uint64_t* size) {
  *size = size_;
  return S_OK;
}

HRESULT CStructStream::getPosition(uint64_t* position) {
  *position = position_;
  return S_OK;
}

HRESULT CStructStream::setPosition(uint64_t position) {
  if (position > size_) return E_FAIL;
  position_ = position;
  return S_OK;
}

HRESULT CStructStream::read(void* buffer, uint64_t count) {
  if (count > size_ - position_ || !table_->Read(chain_, position_, {static_cast<uint8_t*>(buffer), count}))
    return E_FAIL;
  position_ += count;
  return S_OK;
}

HRESULT CStructStream::write(const void* data, uint64_t count) {
  if (!writable_ || count > size_ - position_) return E_FAIL;
  return toResult(table_->Write(chain_, position_, {static_cast<const uint8_t*>(data), count}));
}
