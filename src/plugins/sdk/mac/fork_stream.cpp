/*
 * Gives a resource fork as a stream that edits a copy in memory. Reads and moves go straight to
 * that copy, while writes and changes of size also mark it as changed. A flush hands the whole
 * copy to replaceFork, which needs a side file that already has a fork entry.
 */
#include "plugins/sdk/mac/fork_stream.h"

#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "platform/com/com_object.h"
#include "plugins/sdk/mac/mac_data.h"

namespace mac_data {
namespace {

class ForkStream final : public ComObject<IDataStream> {
 public:
  ForkStream(std::string path, IDataStream* content) : path_(std::move(path)), content_(content) {}
  ~ForkStream() override {
    // Whoever needs to know that the changes are stored flushes.
    const ErrorSilencer quiet;
    // The members outlive this body, so the copy can still be read here.
    flush();
  }

  HRESULT getSize(uint64_t* size) override { return content_->getSize(size); }
  HRESULT getPosition(uint64_t* position) override { return content_->getPosition(position); }
  HRESULT setPosition(uint64_t position) override { return content_->setPosition(position); }
  HRESULT move(int64_t distance) override { return content_->move(distance); }
  HRESULT read(void* buffer, uint64_t count) override { return content_->read(buffer, count); }

  HRESULT setSize(uint64_t size) override {
    isChanged_ = true;
    return content_->setSize(size);
  }

  HRESULT write(const void* data, uint64_t count) override {
    // Set before the write, so that one which fails halfway still counts as a change.
    isChanged_ = true;
    return content_->write(data, count);
  }

  HRESULT flush() override {
    if (!isChanged_) return S_OK;
    uint64_t position = 0;
    content_->getPosition(&position);
    const auto bytes = streams::readAll(content_);
    // Reading everything moves the position, so it is put back for the caller, even when the read
    // failed.
    content_->setPosition(position);
    if (!bytes || !replaceFork(path_, *bytes))
      return fail(Error::kReadWriteFailed, CXString(path_), SystemError{errno});
    // Reached only on success; after a failure the mark stays, and the next flush or the
    // destructor tries again.
    isChanged_ = false;
    return S_OK;
  }

 private:
  const std::string path_;
  const CInterfacePtr<IDataStream> content_;
  bool isChanged_ = false;
};

}  // namespace

CInterfacePtr<IDataStream> newForkStream(const std::string& path, std::span<const uint8_t> content) {
  const auto memory = newMemoryStream(content);
  // Puts the new stream at its start, so that the first read gets the fork's first byte.
  return memory && SUCCEEDED(memory->setPosition(0)) ? makeObject<ForkStream>(path, memory) : nullptr;
}

}  // namespace mac_data
