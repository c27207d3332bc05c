// The size of the image in a FlashPix or MIX file.
#pragma once

#include "platform/media/picture.h"
#include "plugins/sdk/compound/struct_storage.h"

/// In pixels; nothing when the file does not say.
std::optional<media::Size> ReadFlashPixSize(const CStructStorage& document);
