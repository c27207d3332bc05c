// The picture of a document that a QuarkXPress extension offers and that has no pages of its own to ask.
#pragma once

#include "interfaces/assets/quark_asset.h"
#include "interfaces/pixmap/pixmap.h"
#include "platform/com/interface_ptr.h"

struct IAssetStoreMgr;

/// The document writes its preview into a file, which is read by its content. Null when it has none.
CInterfacePtr<IPixmap> previewWrittenBy(IQXPAssetAccess* access, IAssetStoreMgr* stores);

/// The file that the document is kept in may know its pages. Null when it doesn't.
CInterfacePtr<IPixmap> previewOfFileBehind(IQXPAssetAccess* access);
