/*
 * Gets a document's tag file from a bridge module, reads it whole into a pack and takes its
 * answers from the pack's Indd record. The constructor is private, so read() decides whether there
 * is a record at all, and it refuses a pack whose Indd entry is not one. The accessors look up
 * their tags anew at each call and cache nothing.
 */
#include "plugins/filters/indesign/indd_record.h"

#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/assets/metadata_bridge.h"
#include "interfaces/plugins/plug_in_ids.h"
#include "interfaces/plugins/plug_in_module.h"
#include "plugins/sdk/filter/filter_helpers.h"

namespace {

using Asset = CInterfacePtr<IAssetAccess>;

// In bytes, 268435456. The shift is done in int before the value is widened, so 2048 << 20 would
// no longer fit.
constexpr uint64_t kLargestTagFile = 256 << 20;

Asset findTagFile(IAssetStoreMgr* stores, IAssetAccess* document) {
  CInterfacePtr<IPlugInModule> bridge;
  Asset tagFile;
  if (!stores || FAILED(stores->GetModule(CLSID_TagFileBridge, bridge.out()))) return nullptr;
  // A bridge that offers IAssetConvert is asked only through it. When that conversion fails,
  // IExternalMetadata is not tried.
  if (const auto converter = bridge.as<IAssetConvert>()) {
    return SUCCEEDED(converter->Convert(document, 0, conversion_name::kGetMetadata, tagFile.out())) ? tagFile : nullptr;
  }
  const auto external = bridge.as<IExternalMetadata>();
  return external && SUCCEEDED(external->GetMetadataAsset(document, tagFile.out())) ? tagFile : nullptr;
}

CInterfacePtr<IAssetAccessVersions> versionsOf(IAssetAccess* asset) {
  return filter::sourceOf(asset).as<IAssetAccessVersions>();
}

// Versions are matched by value, not by index. With the document at version 3 and a tag file that
// lists 1, 3 and 5, the match is at index 1. Without a match the tag file's selection stays as it
// was.
void selectSameVersion(IAssetAccess* tagFile, IAssetAccess* document) {
  const auto ofDocument = versionsOf(document);
  const auto ofTagFile = ofDocument ? versionsOf(tagFile) : nullptr;
  int32_t wanted = 0;
  int32_t count = 0;
  if (!ofTagFile || FAILED(ofDocument->GetSelectedVersion(&wanted)) || FAILED(ofTagFile->CountVersions(&count))) return;
  for (int32_t index = 0; index < count; ++index) {
    int32_t version = 0;
    if (SUCCEEDED(ofTagFile->GetVersionAt(index, &version)) && version == wanted) {
      ofTagFile->SelectVersion(version);
      return;
    }
  }
}

/// The texts of a list, whatever type their entries have.
CXString joined(PackView list, std::u16string_view separator) {
  std::u16string text;
  for (const PackItem& entry : list) {
    const std::vector<char16_t> line = entry.value.asArray<char16_t>();
    // An empty entry adds no separator either, so "A", "" and "B" are joined with a single one.
    if (line.empty()) continue;
    if (!text.empty()) text += separator;
    text.append(line.begin(), line.end());
  }
  return text;
}

}  // namespace

std::optional<InddRecord> InddRecord::read(IAssetStoreMgr* stores, IAssetAccess* document, bool ofSameVersion) {
  const ErrorSilencer silence;
  const Asset tagFile = findTagFile(stores, document);
  if (!tagFile) return std::nullopt;
  if (ofSameVersion) selectSameVersion(tagFile, document);
  const auto stream = filter::openData(tagFile);
  const auto bytes = stream ? streams::readAll(stream, kLargestTagFile) : std::nullopt;
  if (!bytes || bytes->empty()) return std::nullopt;
  InddRecord record(Pack::fromBytes(*bytes));
  return record.indd().isRecord() ? std::optional(std::move(record)) : std::nullopt;
}

CXString InddRecord::fonts() const { return joined(indd()["FONT"_fcc], u"\r\n"); }
CXString InddRecord::linkedFiles() const { return joined(indd()["PLNK"_fcc], u"\n"); }

int32_t InddRecord::pageCount() const { return indd().getLong("NPag"_fcc).value_or(pages().count()); }

std::optional<int32_t> InddRecord::pageValue(FourCC key) const {
  // A document tag that is present but not readable as a number gives nothing. The first page is
  // consulted only when the tag is absent.
  if (indd().has(key)) return indd().getLong(key);
  const PackView list = pages();
  const auto first = list.begin();
  return first == list.end() ? std::nullopt : first->value.getLong(key);
}

ByteSpan InddRecord::bytesIn(PackView record, FourCC key) {
  // The span points into the pack, so it must not outlive the record.
  const PackView item = record[key];
  return item.type() == pack_type::kByte ? item.data() : ByteSpan();
}
