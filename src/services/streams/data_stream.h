// A byte stream as an object of the object model. Without a stream its operations report `Error::kFileAccessDenied`.
// One thread at a time.
#pragma once

#include "interfaces/values/data_stream.h"
#include "services/heap/object_heap.h"

// Wraps an `IDataStream`, along with an optional session, and turns its HRESULTs into plain
// success or failure. `initialize` supplies both, `close` gives up the stream alone and `reset`
// clears both. Each stream operation asks `checkConsistency` first, and the order of the `&&`
// matters: `stream_` may be null and is used only after that check.
class CPictaraSession;

class CDataStream final : public CObjectHeap {
 public:
  CDataStream();
  ~CDataStream() override;
  void reset() override;

  /// The session may be null.
  void initialize(CPictaraSession* session, IDataStream* stream);
  // Needs a stream too: it fails without one even if a session is set.
  bool getPictaraSession(CPictaraSession** session) const;
  void close() { stream_.release(); }

  bool getSize(uint64_t* size) { return checkConsistency() && SUCCEEDED(stream_->getSize(size)); }
  bool setSize(uint64_t size) { return checkConsistency() && SUCCEEDED(stream_->setSize(size)); }
  bool getPos(uint64_t* position) { return checkConsistency() && SUCCEEDED(stream_->getPosition(position)); }
  bool setPos(uint64_t position) { return checkConsistency() && SUCCEEDED(stream_->setPosition(position)); }
  bool movePos(int64_t distance) { return checkConsistency() && SUCCEEDED(stream_->move(distance)); }
  // Tells only whether the stream's call succeeded, not how many bytes were read.
  bool read(void* buffer, uint64_t count) { return checkConsistency() && SUCCEEDED(stream_->read(buffer, count)); }
  bool write(const void* data, uint64_t count) { return checkConsistency() && SUCCEEDED(stream_->write(data, count)); }
  bool flush() { return checkConsistency() && SUCCEEDED(stream_->flush()); }

 private:
  bool checkConsistency() const;

  CRefPtr<CPictaraSession> session_;
  CInterfacePtr<IDataStream> stream_;
};
