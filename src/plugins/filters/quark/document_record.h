// What a QuarkXPress document says about itself, in a record of its own form.
#pragma once

#include "interfaces/assets/asset_access.h"
#include "interfaces/catalog/asset_information.h"

struct IAssetStoreMgr;
struct IPack;

/// Whether the stream holds a QuarkXPress document.
bool QXPIsDocumentFile(IDataStream* stream);

struct QXPPlace {
  int32_t layout = 0;  ///< From 1 on; 0 for the first.
  int32_t page = 0;    ///< From 1 on; 0 for the whole document.
};

/// `stores` may be null; the record then learns nothing of placed files. False when an entry of the document's record
/// is not what it should be. What came before it is stored all the same.
bool QXPSetDocumentFields(IPack* document, IAssetAccess* asset, IAssetStoreMgr* stores, QXPPlace place,
                          IAssetInformation* record);

/// `files` has one path a line.
void setReferencedFiles(IAssetStoreMgr* stores, IAssetAccess* asset, const CXString& files, IAssetInformation* record);
