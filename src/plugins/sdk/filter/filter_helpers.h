// Short forms of what every filter asks of assets, records and its own resources.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/assets/asset_access.h"
#include "interfaces/assets/asset_glance.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/pixmap/pixmap.h"
#include "interfaces/values/data_stream.h"
#include "platform/com/interface_ptr.h"

#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct IOptions;

namespace filter {

// ---- First tests, for the many files that are not a filter's own. They report nothing.
/// Whether the extension is one of these, which are given in small letters and without the dot.
bool hasExtension(IAssetAccess* asset, std::span<const std::string_view> extensions);
inline bool hasExtension(IAssetAccess* asset, std::initializer_list<std::string_view> extensions) {
  return hasExtension(asset, std::span(extensions.begin(), extensions.size()));
}
/// A signature with a zero byte needs the suffix `sv`.
bool startsWith(IDataStream* stream, std::string_view signature);
/// Quicker than opening the asset, since the host has read the first bytes once for all.
bool startsWith(IAssetAccess* asset, std::string_view signature);

/// The first bytes of an asset, for tests that are no comparison. The asset must stay as it is meanwhile.
class Head {
 public:
  /// `limit` is at most `IAssetGlance::kHeadSize`.
  Head(IAssetAccess* asset, size_t limit);

  /// Fewer than asked for when the asset has no more; none when it cannot be read.
  std::span<const uint8_t> bytes() const { return bytes_; }

 private:
  CInterfacePtr<IAssetGlance> glance_;
  std::vector<uint8_t> read_;
  std::span<const uint8_t> bytes_;
};

/// What the host has wrapped, or else the asset itself. Other interfaces are asked of this: to answer them, the wrapper
/// would try copies in every store.
CInterfacePtr<IAssetAccess> sourceOf(IAssetAccess* asset);
bool isPlainFile(IAssetAccess* asset);
/// An interface that the assets of some store have, and files don't.
template <class I>
CInterfacePtr<I> sourceAs(IAssetAccess* asset) {
  return isPlainFile(asset) ? nullptr : sourceOf(asset).template as<I>();
}

/// In small letters, to look it up in a table.
std::u16string smallExtensionOf(IAssetAccess* asset);
/// These three are empty when the asset cannot tell.
CXString extensionOf(IAssetAccess* asset);
CXString macTypeOf(IAssetAccess* asset);
CInterfacePtr<IDataStream> openData(IAssetAccess* asset, StreamMode mode = StreamMode::kRead);

/// The first bytes of a stream, at most `limit`.
std::optional<std::vector<uint8_t>> readHead(IDataStream* stream, uint64_t limit);

/// False also when the record cannot tell.
bool wants(IAssetInformation* record, const GUID& field);
/// Nothing when the record cannot tell.
std::optional<bool> wantsAny(IAssetInformation* record, std::span<const GUID> fields);

/// How many characters of a document's text the record takes: as many as `chosen`, which is 0 where the user wants
/// none. A record that has such a text already, be it an empty one, is found by that. So its text follows the document,
/// and is not cut shorter, whatever is chosen for the run that reads it again.
uint32_t textLimit(IAssetInformation* record, std::initializer_list<GUID> fields, uint32_t chosen);

/// From an earlier reading. An icon would tell less than what the asset showed before it was damaged, a password kept
/// it out of reach, or the program was missing that draws it.
bool hasThumbnail(IAssetInformation* record);

/// Tells a record that wants to know it: the file is whole, so what no filter finds in it isn't there.
void noteReadableFile(IAssetInformation* record);

/// These store a value that the record wants, and are false only when that fails.
bool storeReal(IAssetInformation* record, const GUID& field, double value);
bool storeEntry(IAssetInformation* record, const GUID& field, int32_t entry);

/// The longer side of the thumbnails that the catalog keeps. `options` may be null.
uint32_t thumbnailSize(IOptions* options);

/// The bytes of <number>.jpg among the plug-in's resources; empty when there is none.
std::vector<uint8_t> builtInJpeg(int32_t number);
/// The same as a pixmap, decoded only once. Null when there is none.
CInterfacePtr<IPixmap> builtInPixmap(int32_t number);
CInterfacePtr<IPixmap> pixmapFromJpeg(std::span<const uint8_t> jpeg);

/// Answers GetAssetObject with an object of the interface that was asked for; E_FAIL when it is empty.
template <class I>
HRESULT handOutObject(CInterfacePtr<I> object, void** result) {
  *result = object.detach();
  return toResult(*result != nullptr);
}

}  // namespace filter
