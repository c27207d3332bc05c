#include "access/assets/remote/pixmap_server.h"

#include "access/access_error.h"
#include "access/assets/remote/block_coding.h"
#include "access/assets/remote/protocol.h"
#include "access/assets/remote/served_files.h"
#include "base/pixels/pixel_map_jpeg.h"
#include "base/pixels/pixel_transforms.h"

using namespace assets;

namespace {

constexpr int32_t kJpegQuality = 83;
constexpr uint32_t kDeepestGrey = 8;
/// How far a client may have a block extended.
constexpr uint64_t kLargestReshapedBytes = 64 << 20;

bool isPixmapDepth(uint32_t depth) { return depth == 1 || depth == 8 || depth == 24 || depth == 32; }

}  // namespace

CPixmapServer::CPixmapServer(IPixmap* pixmap, AssetRight right, IManagerLink* rights)
    : right_(std::move(right)), rights_(rights), pixmap_(pixmap), codec_(newTightCodec()) {}

HRESULT CPixmapServer::serve(IPixmap* pixmap, IPack** description, IMessageSink** stub, AssetRight right,
                             IManagerLink* rights) {
  const auto server = makeObject<CPixmapServer>(pixmap, std::move(right), rights);
  const auto pack = newRecordPack();
  if (!pack || FAILED(pixmap->getDimensions(&server->depth_, &server->width_, &server->height_)) ||
      !server->tellDimensions(pack) || !server->tellQuality(pack) ||
      !packs::put(pack, key::kTransfer, kTransferJpeg | (server->codec_ ? kTransferZLib : kTransferRaw))) {
    return E_FAIL;
  }
  pack.handOut(description);
  return server.handOut(stub);
}

bool CPixmapServer::tellDimensions(IPack* reply) const {
  return packs::put(reply, key::kDepth, depth_, key::kWidth, width_, key::kHeight, height_);
}

bool CPixmapServer::tellQuality(IPack* reply) const {
  int32_t quality = 0;
  if (FAILED(pixmap_->getQuality(&quality))) return false;
  const auto byte = static_cast<uint8_t>(quality);
  return SUCCEEDED(reply->recPutData(key::kQuality, pack_type::kBool, &byte, sizeof byte));
}

bool CPixmapServer::readBlock(IPack* request, PixelMap& map) const {
  PixelRect block;
  if (!packs::read(request, key::kLeft, &block.left, key::kTop, &block.top, key::kRight, &block.right, key::kBottom,
                   &block.bottom)) {
    return false;
  }
  if (!block.liesWithin(width_, height_)) return fail(AccessError::kBadArgument);
  return upmNewPixelMap(block.width(), block.height(), depth_, RowAlignment::kByte, depth_ > kDeepestGrey, false,
                        map) &&
         SUCCEEDED(pixmap_->getPixels(block.left, block.top, block.right, block.bottom,
                                      static_cast<uint32_t>(map.byteCount()), map.row(0)));
}

bool CPixmapServer::reshape(IPack* request, PixelMap& map) const {
  const auto depth = packs::find<uint32_t>(request, key::kDepth).value_or(depth_);
  const auto width = packs::find<int32_t>(request, key::kWidth).value_or(width_);
  const auto height = packs::find<int32_t>(request, key::kHeight).value_or(height_);
  const auto quarterTurns = packs::find<int32_t>(request, key::kRotation).value_or(0);
  if (depth != depth_ || width != map.width || height != map.height) {
    if (!isPixmapDepth(depth) || width <= 0 || height <= 0 ||
        packedRowBytes(depth, width) > std::max<uint64_t>(kLargestReshapedBytes, map.byteCount()) / height) {
      return fail(AccessError::kBadArgument);
    }
    if (!upmSetPixelMap(map, width, height, depth, RowAlignment::kByte, depth > kDeepestGrey, false)) return false;
  }
  return quarterTurns == 0 || (upmRotatePixelMap(map, quarterTurns) && upmSetAlignment(map, RowAlignment::kByte));
}

bool CPixmapServer::encode(const PixelMap& map, int32_t transfer, IPack* reply) const {
  const std::span<const uint8_t> pixels(map.row(0), map.byteCount());
  if (transfer == kTransferRaw) return packs::put(reply, key::kPixels, pixels);
  if (transfer == kTransferZLib) return putCompressed(reply, key::kPixels, pixels, codec_);
  if (transfer != kTransferJpeg) return fail(AccessError::kBadArgument);

  std::vector<uint8_t> jpeg;
  const auto append = [&](std::span<const uint8_t> piece) {
    jpeg.insert(jpeg.end(), piece.begin(), piece.end());
    return true;
  };
  return upmPixelMapToJPEGStream(map, kJpegQuality, append) &&
         packs::put(reply, key::kPixels, std::span<const uint8_t>(jpeg));
}

bool CPixmapServer::handle(int32_t code, IPack* request, IPack* reply) {
  switch (code) {
    case message::kGetPixmapInfo:
      return tellDimensions(reply);
    case message::kGetPixels: {
      OwnedPixelMap map;
      return readBlock(request, map) && reshape(request, map) &&
             encode(map, packs::find<int32_t>(request, key::kTransfer).value_or(kTransferRaw), reply);
    }
    case message::kGetQuality:
      return tellQuality(reply);
    case message::kSetQuality: {
      uint8_t quality = 0;
      return readPlain(request, key::kQuality, {&quality, 1}) && SUCCEEDED(pixmap_->setQuality(quality));
    }
    case kMessagePeerGone:
      pixmap_.release();
      return true;
    default:
      return true;
  }
}

HRESULT CPixmapServer::handleMessage(IUserInfo* user, int32_t code, IPack* request, ITarget*, IPack** reply,
                                     IMessageSink**) {
  const std::scoped_lock guard(lock_);
  if (!pixmap_) return fail(AccessError::kBadArgument);
  if (code != kMessagePeerGone && !right_.isHeldBy(user)) return E_FAIL;
  const ServedFiles files(rights_, user, AssetUse::kView);
  const auto answer = newRecordPack();
  return answer && handle(code, request, answer) ? answer.handOut(reply) : E_FAIL;
}
