#include "plugins/filters/media/early_thumbnail.h"

#include <utility>

#include "base/error/error.h"
#include "interfaces/catalog/asset_information.h"
#include "plugins/sdk/media/stream_source.h"

namespace {

constexpr uint64_t kSmallestFile = 16 * 1024;

struct IEarlyThumbnail : IUnknown {
  static constexpr IID kIID = "8C1F5A45-73D9-4E0B-9B26-5D84A7E3C910"_guid;

  virtual std::optional<DecodedThumbnail> take(IAssetAccess* asset, uint32_t side) = 0;
};

class EarlyThumbnail final : public ComObject<IReadAhead, IEarlyThumbnail> {
 public:
  EarlyThumbnail(IAssetAccess* asset, std::unique_ptr<media::ByteSource> source, uint32_t side)
      : asset_(asset), source_(std::move(source)), side_(side) {}

  void Run() override {
    const ErrorSilencer silence;
    const auto source = std::move(source_);
    auto image = media::StillImage::open(*source);
    if (!image) return;
    if (auto picture = image->draw({side_, side_})) decoded_ = DecodedThumbnail{image->info(), std::move(*picture)};
  }

  std::optional<DecodedThumbnail> take(IAssetAccess* asset, uint32_t side) override {
    const ErrorSilencer silence;
    bool same = false;
    if (side != side_ || FAILED(asset->IsSameAsset(asset_, &same)) || !same) return std::nullopt;
    return std::exchange(decoded_, std::nullopt);
  }

 private:
  const CInterfacePtr<IAssetAccess> asset_;
  std::unique_ptr<media::ByteSource> source_;
  const uint32_t side_;
  std::optional<DecodedThumbnail> decoded_;
};

}  // namespace

CInterfacePtr<IReadAhead> newEarlyThumbnail(IAssetAccess* asset, uint32_t side) {
  auto source = StreamSource::open(asset);
  if (!source || source->size() < kSmallestFile) return nullptr;
  return makeObject<EarlyThumbnail>(asset, std::move(source), side);
}

std::optional<DecodedThumbnail> takeEarlyThumbnail(IAssetInformation* record, IAssetAccess* asset, uint32_t side) {
  const auto holder = queryInterface<IReadAheadHolder>(record);
  const auto early = queryInterface<IEarlyThumbnail>(holder ? holder->PeekReadAhead() : nullptr);
  return early ? early->take(asset, side) : std::nullopt;
}
