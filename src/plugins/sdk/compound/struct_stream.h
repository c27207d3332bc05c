// A stream inside a compound file. It has a fixed size, and shares the position of the file's data with every other
// stream of the file, so all of them belong to one thread.
#pragma once

#include "platform/com/com_object.h"
#include "plugins/sdk/compound/sector_table.h"

class CStructStream final : public ComObject<IDataStream> {
 public:
  /// Empty for a size of 0, and when the table lacks the sectors.
  static CInterfacePtr<IDataStream> Create(std::shared_ptr<const CBAT> table, uint32_t startSector, uint64_t size,
                                           bool writable);

  CStructStream(std::shared_ptr<const CBAT> table, SectorChain chain, uint64_t size, bool writable)
      : table_(std::move(table)), chain_(std::move(chain)), size_(size), writable_(writable) {}

  HRESULT getSize(uint64_t* size) override;
  HRESULT setSize(uint64_t) override { return E_NOTIMPL; }
  HRESULT getPosition(uint64_t* position) override;
  HRESULT setPosition(uint64_t position) override;
  HRESULT move(int64_t distance) override { return setPosition(position_ + distance); }
  HRESULT read(void* buffer, uint64_t count) override;
  /// The position stays, so place the stream before each write.
  HRESULT write(const void* data, uint64_t count) override;
  HRESULT flush() override { return toResult(writable_); }

 private:
  const std::shared_ptr<const CBAT> table_;
  const SectorChain chain_;
  const uint64_t size_;
  const bool writable_;
  uint64_t position_ = 0;
};
