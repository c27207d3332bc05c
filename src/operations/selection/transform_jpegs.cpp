// Rotating and flipping original JPEG files, and the fields that follow the picture.
#include <cerrno>

#include "base/error/error.h"
#include "base/file/file_error.h"
#include "base/resources/module_resources.h"
#include "base/values/stream_access.h"
#include "cataloging/run/cataloger.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/values/data_stream.h"
#include "interfaces/values/file_ref.h"
#include "model/session/pictara_session.h"
#include "operations/selection/jpeg_orientation.h"
#include "operations/selection/record_values.h"
#include "operations/selection/selection_helper.h"
#include "operations/selection/thumbnails.h"
#include "operations/selection/versions.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"
#include "platform/system/temporary.h"

namespace {

namespace uid = record_field_uid;

constexpr IID IID_IURLAssetAccess = "AC9280A1-1DB5-11D3-A78B-0000C000CDD3"_guid;

/// The files that a run has turned, with their new sizes. Several records may share one.
class TurnedFiles {
 public:
  std::optional<PixelSize> find(IAssetAccess* asset) const {
    if (const auto path = pathOf(asset)) {
      const auto found = files_.find(*path);
      return found == files_.end() ? std::nullopt : std::optional(found->second);
    }
    for (const auto& [other, size] : others_) {
      if (cataloging::isSameAsset(other, asset)) return size;
    }
    return std::nullopt;
  }

  void add(IAssetAccess* asset, PixelSize size) {
    if (const auto path = pathOf(asset)) {
      files_.emplace(*path, size);
    } else {
      others_.emplace_back(asset, size);
    }
  }

 private:
  static std::optional<std::string> pathOf(IAssetAccess* asset) {
    const auto path = localFilePath(asset);
    return path ? platform::realPath(path->toUtf8()) : std::nullopt;
  }

  std::map<std::string, PixelSize> files_;
  std::vector<std::pair<AssetPtr, PixelSize>> others_;
};

bool overwrite(IDataStream* stream, std::span<const uint8_t> bytes) {
  return SUCCEEDED(stream->setPosition(0)) && streams::write(stream, bytes) &&
         SUCCEEDED(stream->setSize(bytes.size())) && SUCCEEDED(stream->flush());
}

/// A failure leaves the former contents.
bool replaceContents(IAssetAccess* asset, std::span<const uint8_t> bytes, std::span<const uint8_t> former) {
  if (const auto path = localFilePath(asset)) {
    platform::AtomicFile file(path->toUtf8());
    return (file.write(bytes.data(), bytes.size()) && file.commit()) || failFileOperation(Error::kCannotChangeFile);
  }
  CInterfacePtr<IDataStream> stream;
  if (FAILED(asset->OpenDataStream(StreamMode::kReadWrite, stream.out()))) return false;
  if (overwrite(stream, bytes)) return true;
  overwrite(stream, former);
  return false;
}

std::optional<std::vector<uint8_t>> contentsOf(IAssetAccess* asset) {
  CInterfacePtr<IDataStream> stream;
  if (FAILED(asset->OpenDataStream(StreamMode::kRead, stream.out()))) return std::nullopt;
  if (jpegIsJPEGStream(stream)) return streams::readAll(stream);
  reportError(SelectionError::kNotJPEG);
  return std::nullopt;
}

bool transformFile(IAssetAccess* asset, JpegTransform transform, PixelSize* size) {
  const auto original = contentsOf(asset);
  if (!original) return false;
  const auto result = transformShownPicture(*original, transform);
  const auto newSize = result ? shownSize(*result) : std::nullopt;
  if (!newSize) return fail(Error::kBadImageData);
  *size = *newSize;
  return replaceContents(asset, *result, *original);
}

bool transformAsNewVersion(const SelectedRecord& record, JpegTransform transform, PixelSize* size) {
  if (!checkCatalogSupportsVersioning(record.catalog)) return false;
  const platform::TemporaryFolder folder;
  if (!folder) return fail(Error::kFileError, SystemError{errno});
  AssetPtr container;
  if (FAILED(record.env->assetStoreMgr->CreateFileAssetAccess(folder.path(), container.out()))) return false;
  const AssetPtr copy = checkOutAssetToContainer(record, container, true);
  if (!copy) return false;

  CheckInNote note{.comment = moduleString(SelectionText::kTransformedComment)};
  if (!record.session->getLoginName(&note.user) || note.user.isEmpty())
    note.user = moduleString(SelectionText::kUnknownUser);
  if (transformFile(copy, transform, size) && checkinAsset(record, copy, note, true)) return true;
  const ErrorSilencer quiet;
  UndoCheckOutAsset(record);
  return false;
}

int32_t quarterTurnsOf(JpegTransform transform) {
  const auto code = static_cast<int32_t>(transform);
  return transform >= JpegTransform::kRotate90 ? code - static_cast<int32_t>(JpegTransform::kRotate90) + 1 : 0;
}

/// Takes back what the user had turned the thumbnail alone, so that it shows the new picture.
bool followWithThumbnail(const SelectedRecord& record, JpegTransform transform) {
  const int32_t rotation = thumbnailRotationOf(record);
  return (!selection::hasValue(record, uid::kThumbnail) ||
          transformThumbnail(record, quarterTurnsOf(transform) - rotation, transform == JpegTransform::kFlipHorizontal,
                             transform == JpegTransform::kFlipVertical)) &&
         (rotation == 0 || SUCCEEDED(record.values->setStringListValue(uid::kThumbnailRotation, 0)));
}

double resolutionOf(const SelectedRecord& record, const GUID& field) {
  double resolution = 0;
  if (selection::hasValue(record, field)) record.values->getDouble(field, &resolution);
  return resolution;
}

bool setExtent(const SelectedRecord& record, const GUID& pixelField, const GUID& resolutionField,
               const GUID& lengthField, int32_t pixels, double resolution) {
  const auto set = [&](const GUID& field, double value) {
    return !selection::takesValue(record, field) || SUCCEEDED(record.values->setDouble(field, value));
  };
  return selection::setLongIfTaken(record, pixelField, pixels) &&
         (resolution == 0 || (set(resolutionField, resolution) && set(lengthField, pixels / resolution)));
}

bool followWithSize(const SelectedRecord& record, JpegTransform transform, PixelSize size) {
  double across = resolutionOf(record, uid::kHorizontalResolution);
  double down = resolutionOf(record, uid::kVerticalResolution);
  if (quarterTurnsOf(transform) % 2 != 0 && across != 0 && down != 0) std::swap(across, down);
  return setExtent(record, uid::kHorizontalPixels, uid::kHorizontalResolution, uid::kWidth, size.width, across) &&
         setExtent(record, uid::kVerticalPixels, uid::kVerticalResolution, uid::kHeight, size.height, down);
}

bool turnAsset(const SelectedRecord& record, JpegTransform transform, TurnedFiles& turned, PixelSize* size) {
  if (const auto known = turned.find(record.asset)) {
    *size = *known;
    return true;
  }
  if (!(record.asset.as<IAssetAccessVersions>() ? transformAsNewVersion(record, transform, size)
                                                : transformFile(record.asset, transform, size))) {
    return false;
  }
  turned.add(record.asset, *size);
  return true;
}

bool TransformOriginalJPEG(const SelectedRecord& record, JpegTransform transform, TurnedFiles& turned) {
  if (CInterfacePtr<IUnknown> url; SUCCEEDED(record.asset->QueryInterface(IID_IURLAssetAccess, url.outVoid()))) {
    return fail(SelectionError::kAssetIsURL);
  }
  if (!selection::require(record, permission::kCheckoutAssets) ||
      !selection::require(record, permission::kModifyRecords)) {
    return false;
  }
  PixelSize size;
  // The record also learns the file's new state, so that the next update does not read it in place of the user's edits.
  return turnAsset(record, transform, turned, &size) && followWithThumbnail(record, transform) &&
         followWithSize(record, transform, size) &&
         CCataloger(record.env, record.catalog, record.categories).UpdateAssetRef(record.tag, record.asset, false);
}

}  // namespace

bool CSelectionHelper::TransformSelectedOriginalJPEGs(JpegTransform transform) {
  TurnedFiles turned;
  const auto turn = [&](const SelectedRecord& record) { return TransformOriginalJPEG(record, transform, turned); };
  return DoOnSelectionHelper({SelectionText::kTransforming, run_flag::kDeliverAsset & ~run_flag::kProcess, turn});
}
