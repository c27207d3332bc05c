// The one way to store a record: check the right, store, write the metadata back into the asset, and keep related
// records in step. And the one way to delete it. Runs on the calling thread; a question is put on the main one.
#pragma once

#include <cstdint>
#include <span>

#include "platform/com/guid.h"

struct CAppEnv;
struct IAssetAccess;
struct IAssetInformation;
struct IAssetTag;
struct ICatalog;
struct ICategories;

enum class tWriteMetaMode : int32_t { kStoreOnly = 0, kMayAsk = 1, kNeverAsk = 2 };

/// `stamp` sets the record's modification time. That the metadata do not reach the asset is reported, but is no
/// failure.
bool duSaveAssetTag(CAppEnv* env, IAssetTag* record, tWriteMetaMode mode, bool stamp);

/// These two do what they can and always answer true. `categories` may be null. The first one saves the record once
/// more when it has changed the asset, so that the next update does not read that in place of the user's edits. The
/// texts that were `emptied` are removed from the asset, also when the record has no notes of them. Other fields than
/// those `changed` leave alone what another program has written there.
bool duWriteAssetTagMetadata(CAppEnv* env, ICatalog* catalog, ICategories* categories, IAssetTag* record,
                             bool interactive, std::span<const GUID> changed, std::span<const GUID> emptied);
/// For a record that is about to be deleted.
bool duRemoveAssetTagMetadata(CAppEnv* env, IAssetTag* record, ICategories* categories, bool interactive,
                              bool removeMetadata);

/// False, with an error, for a record that is marked as not to be deleted.
bool duCheckNotProtected(IAssetTag* record);
/// Refuses a protected record, and one that the user may not delete. Related records and, with `removeMetadata`, the
/// asset lose what they keep about it. Callers whose asset goes too check before that is deleted.
bool duDeleteAssetTag(CAppEnv* env, IAssetTag* record, ICategories* categories, bool interactive, bool removeMetadata);

/// Clears `*interactive` unless the handling set lets the user be asked.
bool duCheckWriteMetadata(CAppEnv* env, ICatalog* catalog, IAssetTag* record, bool checkModules, bool* interactive);

/// Whether the asset is the side file of a metadata bridge.
bool duIsMetadataAsset(CAppEnv* env, IAssetAccess* asset);

/// Does not save the record.
bool duInitVersionHistoryIfEmpty(IAssetAccess* asset, IAssetInformation* record);

/// In a strict catalog, copies the asset into the catalog's folder and saves the record with the copy's reference.
bool duSynchronizeStrictCatalog(IAssetTag* record, CAppEnv* env, uint32_t accessFlags);
