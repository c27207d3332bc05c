// A stream whose bytes lie on a server, of less than 4 GiB. Reads go in blocks with read-ahead, and a read-only stream
// keeps what it has fetched in a temporary file. Writes are gathered and posted, so a failure may show only in a later
// call, at the latest in `flush`. One thread uses it at a time.
#pragma once

#include "access/assets/remote/connector.h"
#include "interfaces/values/data_stream.h"

class CDataStreamClient final : public ComObject<IDataStream> {
 public:
  /// Sends the request that makes the server's stub, and hands out the stream to it.
  static HRESULT open(ITarget* opener, IPack* request, bool writable, IDataStream** stream);

  /// The same for a draft, which it fills and has put in place. `answer` is the server's.
  static bool replace(ITarget* opener, IPack* request, std::span<const uint8_t> bytes, IPack** answer);

  explicit CDataStreamClient(bool writable);

  HRESULT getSize(uint64_t* size) override;
  HRESULT setSize(uint64_t size) override;
  HRESULT getPosition(uint64_t* position) override;
  HRESULT setPosition(uint64_t position) override;
  HRESULT move(int64_t distance) override { return setPosition(position_ + static_cast<uint64_t>(distance)); }
  HRESULT read(void* buffer, uint64_t count) override;
  HRESULT write(const void* data, uint64_t count) override;
  HRESULT flush() override;

 private:
  struct Window {
    uint32_t start = 0;
    std::vector<uint8_t> bytes;

    uint32_t end() const { return start + static_cast<uint32_t>(bytes.size()); }
  };

  void finalRelease() override;
  bool Attach(ITarget* target);
  bool loadBlockAt(uint32_t position);
  bool readFromLocalCache(size_t block);
  void keepInLocalCache(size_t block);
  bool sendUnsent();

  const bool writable_;
  const uint32_t readBlockSize_;
  const uint32_t writeBlockSize_;
  const CInterfacePtr<CConnector> connector_;
  uint32_t position_ = 0;
  uint32_t size_ = 0;
  Window loaded_;
  /// Always without gaps.
  Window unsent_;
  CInterfacePtr<IDataStream> localCache_;
  std::vector<bool> isInLocalCache_;
};
