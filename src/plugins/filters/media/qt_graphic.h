// Reads one still image for one question. It borrows the options, which may be null, and the asset.
#pragma once

#include <optional>

#include "interfaces/catalog/asset_information.h"
#include "interfaces/pixmap/pixmap.h"
#include "platform/com/interface_ptr.h"
#include "platform/media/still_image.h"

struct IAssetAccess;
struct IOptions;

enum class MediaFilterError : int32_t { kPictureUnreadable = 11 };

class CQTGraphic {
 public:
  CQTGraphic(IOptions* options, IAssetAccess* asset) : options_(options), asset_(asset) {}

  HRESULT GetAssetInformation(IAssetInformation* record);
  enum class Use { kPreview, kEveryPixel };

  /// IPixmap, or IColorSyncPixmap for a file with a profile: the picture at its own size, but as a preview at most 4095
  /// pixels wide. With every pixel, IColorSyncPixmap needs no profile. It also answers IMultiPage when the file has
  /// several pages.
  HRESULT GetObject(const IID& iid, Use use, void** object);

 private:
  bool open();
  template <class Page>
  using Draw = CInterfacePtr<Page> (*)(media::StillImage&, media::ByteSource&, media::Size box);
  template <class Paged, class Page>
  HRESULT makePicture(const IID& iid, Draw<Page> draw, media::Size box, void** object);

  IOptions* const options_;
  IAssetAccess* const asset_;
  std::unique_ptr<media::ByteSource> source_;
  std::optional<media::StillImage> image_;  ///< Reads source_.
};
