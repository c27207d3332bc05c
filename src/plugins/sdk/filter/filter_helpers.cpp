/*
 * Answers the small questions that filters put to assets, streams and records, and turns failures
 * into plain values such as false, null or an empty text. The first tests use IAssetGlance where
 * the asset has it, and ask or open the asset itself only otherwise. Extension tests run through
 * withExtension, and those of an asset's first bytes through Head. Values pass the question
 * whether the record wants them before they are stored. Only the pictures of builtInPixmap are
 * kept between calls, and a mutex guards them.
 */
#include "plugins/sdk/filter/filter_helpers.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <map>
#include <mutex>

#include "base/resources/jpeg_resource.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/options/option_ids.h"
#include "interfaces/options/options.h"
#include "interfaces/plugins/filter_results.h"
#include "platform/media/still_image.h"
#include "plugins/sdk/module/plug_in.h"
#include "plugins/sdk/pixmaps/gworld_pixmap.h"

namespace filter {

namespace {

/// Hands on the extension in small letters; false when the asset cannot tell.
template <class Use>
bool withExtension(IAssetAccess* asset, Use use) {
  // Once there is a glance its answer is final: an extension it cannot tell gives false, and
  // GetExtension is not tried.
  if (const auto glance = queryInterface<IAssetGlance>(asset)) {
    const auto extension = glance->PeekExtension();
    return extension && use(*extension);
  }
  const ErrorSilencer silence;
  CXString extension;
  // The text may live no longer than this call, so `use` must copy what it wants to keep, as
  // smallExtensionOf does.
  return SUCCEEDED(asset->GetExtension(&extension)) && use(inSmallLetters(extension.view()));
}

}  // namespace

bool hasExtension(IAssetAccess* asset, std::span<const std::string_view> extensions) {
  return withExtension(asset, [extensions](std::u16string_view extension) {
    // Lengths must agree as well, so "jp" does not match "jpg". Letters are compared as they
    // stand, hence the rule that the list is in small letters.
    return std::ranges::any_of(extensions, [&](std::string_view each) { return std::ranges::equal(extension, each); });
  });
}

std::u16string smallExtensionOf(IAssetAccess* asset) {
  std::u16string found;
  withExtension(asset, [&](std::u16string_view extension) {
    found = extension;
    return true;
  });
  return found;
}

// Compares in blocks, so that a signature of any length needs only a small fixed buffer. One of
// 100 bytes takes two reads: 64 bytes at 0, then 36 at 64. An empty signature fits every stream
// whose size can be told.
bool startsWith(IDataStream* stream, std::string_view signature) {
  const ErrorSilencer silence;
  const auto size = stream ? streams::size(stream) : std::nullopt;
  if (!size || *size < signature.size()) return false;
  std::array<uint8_t, 64> block;
  for (size_t done = 0; done < signature.size(); done += block.size()) {
    const std::string_view expected = signature.substr(done, block.size());
    const auto bytes = std::span(block).first(expected.size());
    if (!streams::readAt(stream, done, bytes) || std::memcmp(block.data(), expected.data(), expected.size()) != 0)
      return false;
  }
  return true;
}

Head::Head(IAssetAccess* asset, size_t limit) : glance_(queryInterface<IAssetGlance>(asset)) {
  if (glance_) {
    // These bytes belong to the glance, which is why the member keeps hold of it. Otherwise
    // `bytes_` looks into `read_`. Either way the span must not outlive this object.
    bytes_ = glance_->PeekHead();
  } else {
    const ErrorSilencer silence;
    read_ = readHead(openData(asset), limit).value_or(std::vector<uint8_t>());
    bytes_ = read_;
  }
  // The glance knows nothing of `limit` and may offer more bytes than were asked for.
  bytes_ = bytes_.first(std::min(bytes_.size(), limit));
}

bool startsWith(IAssetAccess* asset, std::string_view signature) {
  const Head head(asset, signature.size());
  // The sizes are compared first, because an asset shorter than the signature gives fewer bytes
  // than memcmp would read.
  return head.bytes().size() == signature.size() &&
         std::memcmp(head.bytes().data(), signature.data(), signature.size()) == 0;
}

CInterfacePtr<IAssetAccess> sourceOf(IAssetAccess* asset) {
  const auto wrapper = queryInterface<IMultiTypeAsset>(asset);
  CInterfacePtr<IAssetAccess> source;
  // A wrapper that fails or names no source is treated like an asset without one, so the answer is
  // null only for a null asset.
  return wrapper && SUCCEEDED(wrapper->GetSourceAccess(source.out())) && source ? source : CInterfacePtr(asset);
}

bool isPlainFile(IAssetAccess* asset) {
  const auto glance = queryInterface<IAssetGlance>(asset);
  // An asset without a glance counts as no plain file, so sourceAs still asks it for the
  // interface.
  return glance && !glance->PeekPath().empty();
}

CXString extensionOf(IAssetAccess* asset) {
  CXString extension;
  return SUCCEEDED(asset->GetExtension(&extension)) ? extension : CXString();
}

CXString macTypeOf(IAssetAccess* asset) {
  const ErrorSilencer silence;
  CXString type;
  CXString creator;
  // The creator is fetched only because the call answers both.
  return SUCCEEDED(asset->GetMacTypeCreator(&type, &creator)) ? type : CXString();
}

CInterfacePtr<IDataStream> openData(IAssetAccess* asset, StreamMode mode) {
  CInterfacePtr<IDataStream> stream;
  // Errors are not muted here; a caller that only probes sets its own silencer, as Head does.
  return SUCCEEDED(asset->OpenDataStream(mode, stream.out())) ? stream : nullptr;
}

std::optional<std::vector<uint8_t>> readHead(IDataStream* stream, uint64_t limit) {
  const auto size = stream ? streams::size(stream) : std::nullopt;
  // Cut to the size, so that a short stream gives what it has: 10 bytes of a 10-byte stream for a
  // limit of 64.
  return size ? streams::readRange(stream, 0, std::min(*size, limit)) : std::nullopt;
}

void noteReadableFile(IAssetInformation* record) {
  if (const auto results = queryInterface<IFilterResults>(record)) results->NoteReadableFile();
}

bool wants(IAssetInformation* record, const GUID& field) { return wantsAny(record, {&field, 1}).value_or(false); }

// Stops at the first field that is wanted, so a later one that cannot be asked does no harm. An
// empty list gives false.
std::optional<bool> wantsAny(IAssetInformation* record, std::span<const GUID> fields) {
  for (const GUID& field : fields) {
    bool wanted = false;
    if (FAILED(record->isFieldAvailable(field, &wanted))) return std::nullopt;
    if (wanted) return true;
  }
  return false;
}

uint32_t textLimit(IAssetInformation* record, std::initializer_list<GUID> fields, uint32_t chosen) {
  constexpr size_t kUsual = 16000;
  // The user's choice goes first, whatever the record holds; the fields matter only for 0.
  if (chosen > 0) return chosen;
  const ErrorSilencer silence;
  size_t limit = 0;
  for (const GUID& field : fields) {
    bool present = false;
    CXString text;
    if (FAILED(record->hasValue(field, &present)) || !present || FAILED(record->getString(field, &text))) continue;
    // The largest need of all fields wins. A present but empty text gives 16000, one of 20000
    // bytes in UTF-8 gives 20000, and with no text present the limit stays 0.
    limit = std::max({limit, kUsual, text.toUtf8().size()});  // Some filters count bytes.
  }
  return static_cast<uint32_t>(limit);
}

bool hasThumbnail(IAssetInformation* record) {
  const ErrorSilencer silence;
  bool present = false;
  return SUCCEEDED(record->hasValue(record_field_uid::kThumbnail, &present)) && present;
}

bool storeReal(IAssetInformation* record, const GUID& field, double value) {
  // A field that is not wanted counts as success, and so does one that the record cannot tell
  // about, since `wants` is false for both.
  return !wants(record, field) || SUCCEEDED(record->setDouble(field, value));
}

bool storeEntry(IAssetInformation* record, const GUID& field, int32_t entry) {
  return !wants(record, field) || SUCCEEDED(record->setStringListValue(field, entry));
}

uint32_t thumbnailSize(IOptions* options) {
  constexpr uint32_t kDefault = 256;
  int32_t size = 0;
  const bool known = options && SUCCEEDED(options->getOptionIntegerValue(option_id::kThumbnailSize, &size));
  // A missing option, a failed call and a size of 0 or less all lead to the default.
  return known && size > 0 ? size : kDefault;
}

std::vector<uint8_t> builtInJpeg(int32_t number) {
  OwnedHandle jpeg;
  if (!rsrcGetJPEGInBuffer(plug_in::resources(), number, jpeg.out(), nullptr)) return {};
  return {jpeg.bytes().begin(), jpeg.bytes().end()};
}

CInterfacePtr<IPixmap> builtInPixmap(int32_t number) {
  static std::mutex lock;
  static std::map<int32_t, media::Picture> pictures;
  // Held until the return, so a second thread that asks for the same number waits for the decoding
  // instead of repeating it.
  const std::scoped_lock guard(lock);
  // The entry is made before decoding and stays when that fails. Its empty size then gives null on
  // later calls, without another try.
  const auto [entry, isNew] = pictures.try_emplace(number);
  if (isNew) {
    const std::vector<uint8_t> jpeg = builtInJpeg(number);
    media::MemorySource source(jpeg);
    auto image = media::StillImage::open(source);
    if (auto picture = image ? image->draw() : image.status()) entry->second = std::move(*picture);
  }
  // Each call makes a new pixmap object from the kept picture.
  return entry->second.size.empty() ? nullptr : makeObject<CGWorldPixmap>(entry->second);
}

CInterfacePtr<IPixmap> pixmapFromJpeg(std::span<const uint8_t> jpeg) {
  IComponentsFactory* factory = componentsFactory();
  if (!factory || jpeg.empty()) return nullptr;
  CInterfacePtr<IPixmap> pixmap;
  const HRESULT result = factory->newPixmapFromJPEG(jpeg.data(), static_cast<int32_t>(jpeg.size()), pixmap.out());
  return SUCCEEDED(result) ? pixmap : nullptr;
}

}  // namespace filter
