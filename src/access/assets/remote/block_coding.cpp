#include "access/assets/remote/block_coding.h"

#include "access/assets/common/asset_error.h"
#include "base/values/pack_access.h"

namespace assets {

bool putCompressed(IPack* pack, FourCC key, std::span<const uint8_t> bytes, ICodec* codec) {
  if (!codec) return fail(AssetError::kNoCodec);
  auto consumed = static_cast<uint32_t>(bytes.size());
  uint32_t produced = 0;
  if (FAILED(codec->getMaxCompressedSize(consumed, &produced))) return false;
  std::vector<uint8_t> compressed(produced);
  return SUCCEEDED(codec->compress(bytes.data(), &consumed, compressed.data(), &produced)) &&
         consumed == bytes.size() && packs::put(pack, key, std::span<const uint8_t>(compressed).first(produced));
}

std::optional<size_t> readPlain(IPack* pack, FourCC key, std::span<uint8_t> destination) {
  auto length = static_cast<int32_t>(std::min<size_t>(destination.size(), INT32_MAX));
  if (!pack || FAILED(pack->recGetData(key, destination.data(), &length))) return std::nullopt;
  return static_cast<size_t>(length) <= destination.size() ? std::optional<size_t>(length) : std::nullopt;
}

std::optional<size_t> readCompressed(IPack* pack, FourCC key, std::span<uint8_t> destination, ICodec* codec) {
  if (!codec) reportError(AssetError::kNoCodec);
  std::vector<uint8_t> compressed;
  if (!codec || !packs::read(pack, key, &compressed)) return std::nullopt;
  auto consumed = static_cast<uint32_t>(compressed.size());
  auto produced = static_cast<uint32_t>(destination.size());
  if (FAILED(codec->decompress(compressed.data(), &consumed, destination.data(), &produced))) return std::nullopt;
  return produced;
}

CInterfacePtr<ICodec> newTightCodec() {
  constexpr int32_t kSmallest = 9;
  const auto codec = newZLibCodec();
  return codec && SUCCEEDED(codec->setOption(CodecOption::kLevel, &kSmallest, sizeof kSmallest)) ? codec : nullptr;
}

}  // namespace assets
