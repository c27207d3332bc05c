// What the stores and processors share: names for copies, copying between streams, packs in streams, and categories.
#pragma once

#include <span>

#include "base/pack/pack.h"
#include "base/text/cxstring.h"
#include "interfaces/assets/asset_access.h"
#include "platform/system/file_system.h"

struct IAssetInformation;
struct IProgress;

namespace platform {
class AtomicFile;
}

/// The copy name where the asset has one, else its name; empty when neither can be read.
CXString copyNameOf(IAssetAccess* asset);

/// Fit to be one component of a path on any common file system. An empty name stays empty.
CXString safeFileName(const CXString& name);

/// "Sales" for "Sales.pdf". What has a blank or no letter is no extension: "Talk 12.08" stays.
CXString withoutExtension(const CXString& name);

/// The beginning of a file's name that leaves room for an ending.
std::string shortenedName(std::string_view name, size_t endingBytes);

/// The safe name of a copy, apart from its extension.
struct CopyName {
  explicit CopyName(IAssetAccess* source);

  /// "photo.jpg" for 0, then "photo1.jpg" and so on, shortened where a file's name would be too long.
  CXString variant(int32_t number) const;

  CXString base;
  CXString extension;  ///< With its dot, or empty.
};

/// Copies all of `source`, whose position is kept. `progress`, which may be null, runs from start to end meanwhile;
/// E_ABORT when it is cancelled. A failure of `target` is for the caller to report.
HRESULT copyStream(IDataStream* source, platform::AtomicFile& target, IProgress* progress);

/// The stream holds nothing but the pack, in stored byte order.
Pack ReadPackFromStream(IDataStream* stream);
bool WritePackToStream(IDataStream* stream, PackView pack);

/// A category path of these names, the outermost first.
CXString categoryPath(std::span<const CXString> names);
/// Files the record under that category, which is made if it is missing. False, with nothing reported, when the record
/// takes no category or the catalog refuses it.
bool assignCategory(IAssetInformation* record, std::span<const CXString> names);

/// What stands in records for the state of a file. It's in UTC, so that it doesn't change with the time zone.
CXString modificationID(const platform::Timestamp& time);
/// Of what may lie in a file that tells no more than the second in which it was `modified`.
CXString modificationIDOf(IAssetAccess* asset, uint32_t modified);

/// What stands in records for the number of an asset that has only a name. It may be negative.
int32_t AssetStoreHashName(const CXString& name);
