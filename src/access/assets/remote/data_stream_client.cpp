#include "access/assets/remote/data_stream_client.h"

#include <cerrno>

#include "access/access_error.h"
#include "access/assets/remote/protocol.h"
#include "base/settings/prefs.h"
#include "base/values/stream_access.h"
#include "platform/com/answer.h"
#include "platform/system/read_faults.h"

using namespace assets;

namespace {

constexpr char kReadMessageSizePreference[] = "{6856FBEB-F817-45d1-91C6-B2A1CB8481D4}";
constexpr char kWriteMessageSizePreference[] = "{6856FBEA-F817-45d1-91C6-B2A1CB8481D4}";
constexpr uint32_t kDefaultMessageSize = 16384;
constexpr uint32_t kSmallestMessageSize = 1024;
constexpr uint32_t kMessageOverhead = 384;

uint32_t blockSize(std::string_view preference) {
  const uint32_t wanted = CPrefs().getPrefInteger(preference, kDefaultMessageSize);
  return std::clamp(wanted, kSmallestMessageSize, kLargestBlock) - kMessageOverhead;
}

CInterfacePtr<IDataStream> openTemporaryFile() {
  const ErrorSilencer silence;
  const auto file = newFileRef();
  CInterfacePtr<IDataStream> stream;
  if (!file || FAILED(file->makeTemporary(nullptr))) return nullptr;
  if (FAILED(file->openStream(StreamMode::kReadWrite, stream.out()))) file->deleteFile();
  return stream;
}

}  // namespace

HRESULT CDataStreamClient::open(ITarget* opener, IPack* request, bool writable, IDataStream** stream) {
  const auto client = makeObject<CDataStreamClient>(writable);
  const Reply reply = ask(opener, message::kOpenStream, request, client->connector_);
  return reply && client->Attach(reply.target) ? client.handOut(stream) : E_FAIL;
}

bool CDataStreamClient::replace(ITarget* opener, IPack* request, std::span<const uint8_t> bytes, IPack** answer) {
  const auto client = makeObject<CDataStreamClient>(true);
  const Reply opened = ask(opener, message::kOpenStream, request, client->connector_);
  if (!opened || !client->Attach(opened.target) || FAILED(client->write(bytes.data(), bytes.size())) ||
      FAILED(client->flush())) {
    return false;
  }
  const Reply reply =
      ask(opened.target, message::kPutInPlace, packs::record(key::kSize, static_cast<uint64_t>(bytes.size())));
  return reply && SUCCEEDED(reply.pack.handOut(answer));
}

CDataStreamClient::CDataStreamClient(bool writable)
    : writable_(writable),
      readBlockSize_(blockSize(kReadMessageSizePreference)),
      writeBlockSize_(blockSize(kWriteMessageSizePreference)),
      connector_(makeObject<CConnector>(readBlockSize_)) {}

bool CDataStreamClient::Attach(ITarget* target) {
  connector_->setTarget(target);
  const Reply reply = ask(target, message::kGetSize, newRecordPack());
  if (!reply || !packs::read(reply.pack, key::kSize, &size_)) return false;
  if (!writable_ && size_ > readBlockSize_) {
    localCache_ = openTemporaryFile();
    isInLocalCache_.resize(size_ / readBlockSize_ + 1);
  }
  return true;
}

void CDataStreamClient::finalRelease() {
  const ErrorSilencer silence;
  if (writable_) flush();
  connector_->setTarget(nullptr);
}

HRESULT CDataStreamClient::getSize(uint64_t* size) { return answer(size, size_); }

HRESULT CDataStreamClient::getPosition(uint64_t* position) { return answer(position, position_); }

HRESULT CDataStreamClient::setPosition(uint64_t position) {
  if (position > size_) return fail(AccessError::kBadArgument);
  return answer(&position_, static_cast<uint32_t>(position));
}

HRESULT CDataStreamClient::setSize(uint64_t size) {
  if (size == size_) return S_OK;
  if (!writable_ || size > UINT32_MAX) return fail(AccessError::kBadArgument);
  if (!sendUnsent() || !connector_->setSize(static_cast<uint32_t>(size))) return E_FAIL;
  size_ = static_cast<uint32_t>(size);
  position_ = std::min(position_, size_);
  loaded_.bytes.clear();
  return S_OK;
}

bool CDataStreamClient::readFromLocalCache(size_t block) {
  const ErrorSilencer silence;
  return localCache_ && isInLocalCache_[block] && streams::readAt(localCache_, loaded_.start, loaded_.bytes);
}

void CDataStreamClient::keepInLocalCache(size_t block) {
  if (!localCache_) return;
  const ErrorSilencer silence;
  isInLocalCache_[block] = true;
  if (FAILED(localCache_->setPosition(loaded_.start)) || !streams::write(localCache_, loaded_.bytes)) {
    localCache_.release();
  }
}

bool CDataStreamClient::loadBlockAt(uint32_t position) {
  if (position >= loaded_.start && position < loaded_.end()) return true;
  if (!sendUnsent()) return false;
  const uint32_t block = position / readBlockSize_;
  loaded_.start = block * readBlockSize_;
  loaded_.bytes.resize(std::min(readBlockSize_, size_ - loaded_.start));
  if (readFromLocalCache(block)) return true;
  if (!connector_->read(loaded_.start, loaded_.bytes, size_)) {
    loaded_.bytes.clear();
    platform::noteReadFault(ENOTCONN);
    return false;
  }
  keepInLocalCache(block);
  return true;
}

HRESULT CDataStreamClient::read(void* buffer, uint64_t count) {
  if (count > size_ - position_) return fail(AccessError::kBadArgument);
  auto* destination = static_cast<uint8_t*>(buffer);
  const auto end = static_cast<uint32_t>(position_ + count);
  while (position_ < end) {
    if (!loadBlockAt(position_)) return E_FAIL;
    const uint32_t piece = std::min(end, loaded_.end()) - position_;
    destination = std::copy_n(loaded_.bytes.begin() + (position_ - loaded_.start), piece, destination);
    position_ += piece;
  }
  return S_OK;
}

bool CDataStreamClient::sendUnsent() {
  if (!unsent_.bytes.empty() && !connector_->write(unsent_.start, unsent_.bytes)) return false;
  unsent_.bytes.clear();
  return true;
}

HRESULT CDataStreamClient::write(const void* data, uint64_t count) {
  if (!writable_ || count > UINT32_MAX - position_) return fail(AccessError::kBadArgument);
  loaded_.bytes.clear();
  for (std::span rest(static_cast<const uint8_t*>(data), count); !rest.empty();) {
    if (position_ < unsent_.start || position_ > unsent_.end() || position_ - unsent_.start == writeBlockSize_) {
      if (!sendUnsent()) return E_FAIL;
      unsent_.start = position_;
    }
    const size_t offset = position_ - unsent_.start;
    const size_t piece = std::min(rest.size(), writeBlockSize_ - offset);
    unsent_.bytes.resize(std::max(unsent_.bytes.size(), offset + piece));
    std::copy_n(rest.begin(), piece, unsent_.bytes.begin() + offset);
    rest = rest.subspan(piece);
    position_ += static_cast<uint32_t>(piece);
    size_ = std::max(size_, position_);
  }
  return S_OK;
}

HRESULT CDataStreamClient::flush() {
  if (!writable_) return fail(AccessError::kBadArgument);
  return toResult(sendUnsent() && connector_->flush());
}
