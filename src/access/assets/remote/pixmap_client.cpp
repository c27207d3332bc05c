#include "access/assets/remote/pixmap_client.h"

#include "access/assets/remote/block_coding.h"
#include "base/pixels/pixel_map_jpeg.h"
#include "platform/com/answer.h"

using namespace assets;

namespace {

constexpr uint32_t kGreyDepth = 8;

/// JPEG knows only the depths 8 and 24.
bool decodeJpeg(IPack* reply, uint32_t depth, std::span<uint8_t> destination) {
  std::vector<uint8_t> jpeg;
  OwnedPixelMap map;
  if (!packs::read(reply, key::kPixels, &jpeg) || !upmNewPixelMapFromJPEG(jpeg, RowAlignment::kByte, 0, 0, map)) {
    return false;
  }
  if (static_cast<uint32_t>(map.depth) != depth && !upmSetPixelType(map, depth, depth > kGreyDepth, false))
    return false;
  std::copy_n(map.row(0), std::min(map.byteCount(), destination.size()), destination.begin());
  return true;
}

}  // namespace

HRESULT CPixmapClient::open(const Reply& reply, void** pixmap) {
  const auto client = makeObject<CPixmapClient>();
  return reply && client->Setup(reply.target, reply.pack) ? client->QueryInterface(IPixmap::kIID, pixmap) : E_FAIL;
}

bool CPixmapClient::Setup(ITarget* target, IPack* description) {
  uint8_t quality = 0;
  if (!target || !packs::read(description, key::kDepth, &depth_, key::kWidth, &width_, key::kHeight, &height_) ||
      !readPlain(description, key::kQuality, {&quality, 1})) {
    return false;
  }
  target_ = target;
  quality_ = quality;

  const int32_t offered = packs::find<int32_t>(description, key::kTransfer).value_or(kTransferRaw);
  if ((offered & kTransferJpeg) && depth_ >= kGreyDepth) {
    transfer_ = kTransferJpeg;
  } else if (offered & kTransferZLib) {
    codec_ = newZLibCodec();
    if (codec_) transfer_ = kTransferZLib;
  }
  return true;
}

HRESULT CPixmapClient::getDimensions(uint32_t* depth, uint32_t* width, uint32_t* height) {
  answer(depth, depth_);
  answer(width, width_);
  answer(height, height_);
  return S_OK;
}

HRESULT CPixmapClient::getQuality(int32_t* quality) { return answer(quality, quality_); }

HRESULT CPixmapClient::setQuality(int32_t quality) {
  if (quality == quality_) return S_OK;
  const auto byte = static_cast<uint8_t>(quality);
  const auto request = newRecordPack();
  if (!request || FAILED(request->recPutData(key::kQuality, pack_type::kBool, &byte, sizeof byte)) ||
      !ask(target_, message::kSetQuality, request)) {
    return E_FAIL;
  }
  return answer(&quality_, quality);
}

HRESULT CPixmapClient::GetPixels(uint32_t left, uint32_t top, uint32_t right, uint32_t bottom, uint32_t depth,
                                 uint32_t width, uint32_t height, int32_t quarterTurns, uint32_t bufferSize,
                                 void* buffer) {
  const auto request =
      packs::record(key::kLeft, left, key::kTop, top, key::kRight, right, key::kBottom, bottom, key::kDepth, depth,
                    key::kWidth, width, key::kHeight, height, key::kRotation, quarterTurns, key::kTransfer, transfer_);
  const Reply reply = ask(target_, message::kGetPixels, request);
  if (!reply) return E_FAIL;

  const std::span destination(static_cast<uint8_t*>(buffer), bufferSize);
  if (transfer_ == kTransferJpeg) return toResult(decodeJpeg(reply.pack, depth, destination));
  const auto length = transfer_ == kTransferZLib ? readCompressed(reply.pack, key::kPixels, destination, codec_)
                                                 : readPlain(reply.pack, key::kPixels, destination);
  return toResult(length.has_value());
}
