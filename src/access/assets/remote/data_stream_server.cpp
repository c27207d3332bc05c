#include "access/assets/remote/data_stream_server.h"

#include "access/access_error.h"
#include "access/assets/remote/block_coding.h"
#include "access/assets/remote/file_draft.h"
#include "access/assets/remote/protocol.h"
#include "base/system/host.h"
#include "base/text/cxstring.h"
#include "base/values/stream_access.h"
#include "interfaces/network/user_info.h"

using namespace assets;

namespace {

bool isOnThisMachine(IUserInfo* user) {
  CXString address;
  return user && SUCCEEDED(user->getServerName(&address)) && oneIsLocalAddress(address);
}

bool isPosted(int32_t code) {
  return code == message::kRead || code == message::kReadCompressed || code == message::kWrite ||
         code == message::kWriteCompressed;
}

bool readRange(IPack* request, uint32_t* position, uint32_t* size) {
  if (!packs::read(request, key::kPosition, position, key::kSize, size)) return false;
  if (*size > kLargestBlock || *size > UINT32_MAX - *position) return fail(AccessError::kBadArgument);
  return true;
}

}  // namespace

CDataStreamServer::CDataStreamServer(IDataStream* stream, bool writable, ITarget* client, IUserInfo* user,
                                     AssetRight right)
    : writable_(writable),
      codec_(newZLibCodec()),
      compressesReads_(codec_ && !isOnThisMachine(user)),
      right_(std::move(right)),
      stream_(stream),
      client_(client) {}

bool CDataStreamServer::tellSize(IPack* reply) {
  const auto size = streams::size(stream_);
  if (!size) return false;
  if (*size > UINT32_MAX) return fail(AccessError::kBadArgument);
  return packs::put(reply, key::kSize, static_cast<uint32_t>(*size));
}

bool CDataStreamServer::resize(IPack* request) {
  if (!writable_) return fail(AccessError::kBadArgument);
  const auto size = packs::get<uint32_t>(request, key::kSize);
  return size && SUCCEEDED(stream_->setSize(*size));
}

bool CDataStreamServer::putInPlace(IPack* request, IPack* answer) {
  const auto draft = stream_.as<IFileDraft>();
  const auto size = packs::get<uint64_t>(request, key::kSize);
  if (!draft || !size || size != streams::size(stream_)) return fail(AccessError::kBadArgument);
  return SUCCEEDED(draft->PutInPlace(answer));
}

bool CDataStreamServer::readBlock(IPack* request, bool compressed, IPack* answer) {
  uint32_t position = 0;
  uint32_t size = 0;
  if (!readRange(request, &position, &size)) return false;
  const auto bytes = streams::readRange(stream_, position, size);
  if (!bytes) return false;
  const std::span<const uint8_t> data(*bytes);
  return (compressed ? putCompressed(answer, key::kData, data, codec_) : packs::put(answer, key::kData, data)) &&
         packs::put(answer, key::kPosition, position, key::kSize, size);
}

bool CDataStreamServer::writeBlock(IPack* request, bool compressed, IPack* answer) {
  if (!writable_) return fail(AccessError::kBadArgument);
  uint32_t position = 0;
  uint32_t size = 0;
  if (!readRange(request, &position, &size)) return false;
  std::vector<uint8_t> bytes(size);
  const auto length =
      compressed ? readCompressed(request, key::kData, bytes, codec_) : readPlain(request, key::kData, bytes);
  if (length != size) return fail(AccessError::kBadArgument);

  const auto streamSize = streams::size(stream_);
  return streamSize && (*streamSize >= position || SUCCEEDED(stream_->setSize(position))) &&
         SUCCEEDED(stream_->setPosition(position)) && streams::write(stream_, bytes) &&
         packs::put(answer, key::kPosition, position, key::kSize, size);
}

/// The client hears of a failure too, or it would wait for its whole time-out.
bool CDataStreamServer::postAnswer(bool succeeded, int32_t code, IPack* answer) {
  if (client_ && FAILED(client_->post(succeeded ? code : message::kTransferFailed, answer))) return false;
  return succeeded;
}

bool CDataStreamServer::handle(int32_t code, IPack* request, IPack* reply) {
  switch (code) {
    case message::kGetSize:
      return tellSize(reply);
    case message::kSetSize:
      return resize(request);
    case message::kPutInPlace:
      return putInPlace(request, reply);
    case message::kReadNow:
    case message::kReadNowCompressed:
      return readBlock(request, code == message::kReadNowCompressed, reply);
    case message::kRead:
    case message::kReadCompressed: {
      const bool compressed = code == message::kReadCompressed && compressesReads_;
      return postAnswer(readBlock(request, compressed, reply), compressed ? code : message::kRead, reply);
    }
    case message::kWrite:
    case message::kWriteCompressed:
      return postAnswer(writeBlock(request, code == message::kWriteCompressed, reply), code, reply);
    default:
      return true;
  }
}

HRESULT CDataStreamServer::handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget*, IPack** reply,
                                         IMessageSink**) {
  const std::scoped_lock guard(lock_);
  if (code == kMessagePeerGone) {
    client_.release();
    return S_OK;
  }
  if (!stream_) return fail(AccessError::kBadArgument);
  const auto answer = newRecordPack();
  if (!right_.isHeldBy(user)) {
    if (isPosted(code)) postAnswer(false, code, answer);
    return E_FAIL;
  }
  return answer && handle(code, request, answer) ? answer.handOut(reply) : E_FAIL;
}
