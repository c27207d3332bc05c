// The measures and the thumbnail of a still image, decoded before the turn of its record has come.
#pragma once

#include "platform/media/still_image.h"
#include "plugins/sdk/filter/early_result.h"

struct EarlyThumbnail {
  uint32_t side;  ///< Of the box that it was made for.
  media::ImageInfo info;
  media::Picture picture;
};

/// Empty for a file that is decoded as quickly as it is handed over.
CInterfacePtr<IReadAhead> readThumbnailAhead(IAssetAccess* asset, uint32_t side);
