/*
 * Turns the thumbnail that a record stores into a new picture asset at the destination. Process
 * first finds out whether the step is on; when it is off, the incoming asset goes out as it came.
 * Otherwise the stored compression decides both the file kind and the way of writing, and the name
 * comes from the asset or, without one, from the record. The new asset is kept only once its bytes
 * are written and flushed.
 */
#include "plugins/processors/thumbnail/thumbnail_source.h"

#include "base/pixels/thumbnail.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/pixmap/pixmap_operations.h"
#include "plugins/processors/thumbnail/thumbnail_tiff.h"
#include "plugins/sdk/processor/result_asset.h"
#include "plugins/sdk/store/asset_helpers.h"

namespace {

/// When it is false, the step is off and hands the asset on.
constexpr FourCC kUseThumbnail = "UThb"_fcc;

struct PictureKind {
  const char* extension;
  const char* macType;
};

// The cases must agree with those of writePicture. A compression that neither lists gets the name
// of a JPEG here and is encoded as one there.
PictureKind pictureKind(int32_t compression) {
  switch (compression) {
    case thumbnail::kUncompressed:
    case thumbnail::kLzw:
      return {"tif", "TIFF"};
    case thumbnail::kPng:
      return {"png", "PNGf"};
    default:
      return {"jpg", "JPEG"};
  }
}

Pack readThumbnail(IAssetInformation* record) {
  const GUID& field = record_field_uid::kThumbnail;
  bool present = false;
  uint32_t size = 0;
  // A field can be present and still hold no bytes, so both are checked. Each failure gives an
  // empty pack, in which Process then finds no compression.
  if (!record || FAILED(record->hasValue(field, &present)) || !present || FAILED(record->getBinarySize(field, &size)) ||
      size == 0) {
    return {};
  }
  std::vector<uint8_t> bytes(size);
  return SUCCEEDED(record->getBinary(field, bytes.data(), size, &size)) ? Pack::fromBytes(bytes) : Pack();
}

CXString nameOf(IAssetInformation* record) {
  // The first field that is present and readable wins, so the record name serves only as a
  // fallback.
  for (const GUID& field : {record_field_uid::kAssetName, record_field_uid::kRecordName}) {
    bool present = false;
    CXString name;
    if (SUCCEEDED(record->hasValue(field, &present)) && present && SUCCEEDED(record->getString(field, &name))) {
      return name;
    }
  }
  return {};
}

/// With its last dot; empty when neither the asset nor the record has a name.
CXString stemFor(IAssetAccess* asset, IAssetInformation* record) {
  CXString name = asset ? copyNameOf(asset) : nameOf(record);
  CXString extension;
  if (asset && FAILED(asset->GetExtension(&extension))) extension.clear();
  if (name.isEmpty()) return {};
  if (extension.isEmpty()) {
    // With no extension known, the part after the last dot is taken for one: "Summer.day.tif"
    // becomes "Summer.day." and a name without a dot stays whole.
    if (const int32_t dot = name.lastIndexOf(u'.'); dot != CXString::kNotFound) name = name.substring(0, dot + 1);
  } else if (name.endsWith(extension)) {
    name = name.substring(0, name.length() - extension.length());
  }
  // The result is the same whether or not the extension includes its dot: "photo.psd" ends as
  // "photo." either way.
  return name.endsWith(u".") ? name : name + u'.';
}

bool writeAsJpeg(IDataStream* stream, PackView thumbnail) {
  const auto pack = newPack(thumbnail.bytes());
  CInterfacePtr<IPixmap> pixmap;
  if (!pack || FAILED(componentsFactory()->newPixmapFromThumbnail(pack, pixmap.out()))) return false;
  const auto operations = pixmap.as<IPixmapOperations>();
  return operations && SUCCEEDED(operations->writeJPEG(1, stream));
}

bool writePicture(IDataStream* stream, int32_t compression, PackView thumbnail) {
  switch (compression) {
    case thumbnail::kUncompressed:
    case thumbnail::kLzw:
      return WriteThumbnailTiff(stream, thumbnail);
    case thumbnail::kJpeg:
    case thumbnail::kPng: {
      // The data is taken to be a complete file already, so it is copied without being decoded.
      const ByteSpan data = thumbnail[thumbnail::kData].data();
      return !data.empty() && streams::write(stream, data);
    }
    default:
      return writeAsJpeg(stream, thumbnail);
  }
}

/// Nothing when the pack cannot be read and nobody is there to notice.
std::optional<bool> usesThumbnail(IPackSDK* parameters, bool interactive) {
  if (!parameters) return true;
  const ErrorSilencer quiet;
  bool chosen = true;
  const auto pack = queryInterface<IPack>(parameters);
  // An interactive call gets a value in every case, which is why EditParameters passes true.
  return (pack && packs::readIfPresent(pack, kUseThumbnail, &chosen)) || interactive ? std::optional(chosen)
                                                                                     : std::nullopt;
}

}  // namespace

HRESULT CThumbSource::GetProcessorFlags(uint32_t* flags) {
  *flags = 0;
  return S_OK;
}

HRESULT CThumbSource::Process(IAssetAccess* asset, IAssetInformation* record, IPackSDK* parameters,
                              IAssetAccess* destination, bool interactive, bool* created, IAssetAccess** result) {
  const auto wanted = usesThumbnail(parameters, interactive);
  if (!wanted) return E_FAIL;
  if (!*wanted) {
    *created = false;
    // The caller gets the same object back, and `created` tells it that nothing new was made.
    return asset ? CInterfacePtr(asset).handOut(result) : E_FAIL;
  }

  const Pack thumbnail = readThumbnail(record);
  const auto compression = thumbnail.view().getLong(thumbnail::kCompression);
  // A null record gives no compression, so stemFor is not called with one and nameOf needs no
  // check of its own.
  const CXString stem = compression ? stemFor(asset, record) : CXString();
  if (stem.isEmpty()) return E_FAIL;
  const PictureKind kind = pictureKind(*compression);
  ResultAsset picture(stores(), destination, {stem + kind.extension, kind.extension, kind.macType, u"ogle"});
  const auto stream = picture.openForWriting();
  // The flush comes before keep, so that an error in a delayed write still counts. Returning
  // before keep leaves no file behind.
  if (!stream || !writePicture(stream, *compression, thumbnail) || FAILED(stream->flush())) return E_FAIL;
  *created = true;
  return picture.keep().handOut(result);
}

HRESULT CThumbSource::GetDialogFlags(uint32_t* flags) {
  *flags = 0;
  return S_OK;
}

HRESULT CThumbSource::EditParameters(IPackSDK* source, IPackSDK* result) {
  // Shows no dialog; it writes the current choice, or true where there is none, into the result.
  return result ? result->recPutBool(kUseThumbnail, usesThumbnail(source, true).value_or(true)) : E_FAIL;
}
