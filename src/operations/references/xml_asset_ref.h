// Asset references as XML text, the form in which they reach worker processes. Outputs change only on success.
#pragma once

#include "base/text/cxstring.h"

struct CAppEnv;
struct IAsset;
struct IAssetAccess;
struct IAssetAccessCollection;
struct IAssetTag;

bool duAssetToXMLAssetRef(IAsset* asset, CXString* text, bool dropByteOrderMark);
bool duAssetAccessToXMLAssetRef(CAppEnv* env, IAssetAccess* asset, CXString* text, bool dropByteOrderMark);
bool duAssetAccessCollectionToXMLAssetRef(CAppEnv* env, IAssetAccessCollection* assets, CXString* text,
                                          bool dropByteOrderMark);

/// The first two read only the document's first asset.
bool duXMLAssetRefToAsset(CAppEnv* env, const CXString& text, IAsset** asset);
bool duXMLAssetRefToAssetAccess(CAppEnv* env, const CXString& text, bool mayAskUser, IAssetAccess** asset);
bool duXMLAssetRefToAssetAccessCollection(CAppEnv* env, const CXString& text, bool mayAskUser,
                                          IAssetAccessCollection** assets);

/// Points the record at the asset of an XML reference or a path, without saving it.
bool duUpdateAssetRef(CAppEnv* env, IAssetTag* record, const CXString& referenceOrPath);

/// A file's identifier depends on its path: call this whenever a record's reference has changed. Does not save.
void refreshAssetIdentifier(IAssetTag* record, IAsset* asset);

bool duGetAssetWinFilePathIfPossible(IAsset* asset, CXString* path);
bool duGetIAssetAccessCollection(IAssetAccess* asset, IAssetAccessCollection** collection);
