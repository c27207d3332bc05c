// The measures and the thumbnail of a still image, decoded before the turn of its record has come.
#pragma once

#include <optional>

#include "interfaces/assets/asset_access.h"
#include "interfaces/plugins/read_ahead.h"
#include "platform/com/com_object.h"
#include "platform/media/still_image.h"

struct IAssetInformation;

struct DecodedThumbnail {
  media::ImageInfo info;
  media::Picture picture;
};

/// Empty for a file that is decoded as quickly as it is handed over.
CInterfacePtr<IReadAhead> newEarlyThumbnail(IAssetAccess* asset, uint32_t side);

/// What has been decoded of this asset at this size, if the record brings that along.
std::optional<DecodedThumbnail> takeEarlyThumbnail(IAssetInformation* record, IAssetAccess* asset, uint32_t side);
