// The many forms in which an EPS file can hold its picture, tried from the best to the last. Nothing is reported.
#pragma once

#include "interfaces/pixmap/icc_pixmap.h"
#include "platform/media/picture.h"
#include "plugins/filters/eps/eps_document.h"

/// The values of the option for the source of thumbnails.
enum class EPSPreview : int32_t { kPicture = 0, kStoredThumbnail = 1, kLargeStoredThumbnail = 2 };

/// Null when the file has none of that kind.
CInterfacePtr<IPixmap> MakeEPSPreview(EPSDocument& document, EPSPreview kind, media::Size size);
/// From the resource fork.
CInterfacePtr<IPixmap> MakeMacPictPreview(IAssetAccess* asset);
/// The picture in its own colours, with its profile.
CInterfacePtr<IICCPixmap> FillColorSyncPreview(EPSDocument& document);
