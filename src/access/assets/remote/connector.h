// The client's end of a remote stream's traffic: it posts reads and writes, takes the server's answers on the
// network's threads, and keeps the last few blocks. One thread makes the requests. Once broken, it stays so.
#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>
#include <span>
#include <vector>

#include "interfaces/network/target.h"
#include "interfaces/values/codec.h"
#include "interfaces/values/pack.h"
#include "platform/com/com_object.h"

class CConnector final : public ComObject<IMessageSink> {
 public:
  explicit CConnector(uint32_t readBlockSize);

  /// Null ends the traffic, and lets the server's stub go.
  void setTarget(CInterfacePtr<ITarget> target);

  /// Fills `block` from `position`, a multiple of the block size, and asks for the blocks behind it.
  bool read(uint32_t position, std::span<uint8_t> block, uint32_t streamSize);
  /// Does not wait for the answer; `flush` does.
  bool write(uint32_t position, std::span<const uint8_t> bytes);
  bool flush();
  bool setSize(uint32_t size);

  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override;
  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }

 private:
  using Guard = std::unique_lock<std::mutex>;

  struct Block {
    uint32_t position;
    std::vector<uint8_t> bytes;
  };

  struct PendingRead {
    uint32_t position;
    uint32_t length;
    /// Overtaken by a change. It stays listed, so that its answer is not taken for that of a later request.
    bool stale = false;
  };

  template <class Condition>
  bool waitUntil(Guard& guard, Condition condition);
  bool post(int32_t code, IPack* pack);
  bool requestBlock(uint32_t position, uint32_t length);
  bool isOnItsWay(uint32_t position) const;
  std::deque<Block>::iterator findBlock(uint32_t position);
  void forget(uint64_t from, uint64_t to);
  bool takeBlock(IPack* answer, bool compressed);

  const uint32_t readBlockSize_;
  const CInterfacePtr<ICodec> encoder_;
  const CInterfacePtr<ICodec> decoder_;
  std::mutex lock_;
  std::condition_variable changed_;
  CInterfacePtr<ITarget> target_;
  bool broken_ = false;
  /// The least recently used first.
  std::deque<Block> blocks_;
  std::deque<PendingRead> pendingReads_;
  int32_t pendingWrites_ = 0;
};
