// Rotating and flipping original JPEG files, and the fields that follow the picture.
#include <cerrno>

#include "base/error/error.h"
#include "base/file/file_error.h"
#include "base/resources/module_resources.h"
#include "base/values/stream_access.h"
#include "cataloging/run/cataloger.h"
#include "cataloging/run/known_state.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/assets/remote_module.h"
#include "interfaces/values/data_stream.h"
#include "interfaces/values/file_ref.h"
#include "model/session/pictara_session.h"
#include "operations/selection/jpeg_orientation.h"
#include "operations/selection/record_values.h"
#include "operations/selection/selection_helper.h"
#include "operations/selection/thumbnails.h"
#include "operations/selection/turned_already.h"
#include "operations/selection/versions.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file.h"
#include "platform/system/file_system.h"
#include "platform/system/temporary.h"

namespace {

namespace uid = record_field_uid;

constexpr IID IID_IURLAssetAccess = "AC9280A1-1DB5-11D3-A78B-0000C000CDD3"_guid;

/// A digest of an asset's contents.
using ContentsMark = size_t;

ContentsMark markOf(std::span<const uint8_t> bytes) {
  return std::hash<std::string_view>()({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

struct TurnedFile {
  PixelSize size;
  CXString formerState;                ///< The modification ID that it had before, if its record knew its size.
  std::optional<ContentsMark> result;  ///< Also when the file may not have got it. Nothing for a new version.
};

/// By which later runs know the file as well.
std::optional<std::string> lastingNameOf(IAssetAccess* asset) {
  if (const auto path = localFilePath(asset)) return platform::realPath(path->toUtf8());
  const auto file = queryInterface<IServedFile>(asset);
  ServedFileState state;
  return file && SUCCEEDED(file->GetState(&state)) ? std::optional(std::to_string(state.placeMark)) : std::nullopt;
}

/// Files that were turned, or may have been, for records that could not be saved: the line to their catalog broke, or
/// the answer of their server was lost. Whoever tries again means the same turn, and no further one.
class UnrecordedTurns {
 public:
  std::optional<TurnedFile> find(IAssetAccess* asset, JpegTransform transform) {
    const auto name = lastingNameOf(asset);
    const std::scoped_lock guard(lock_);
    const auto found = name ? turns_.find(*name) : turns_.end();
    return found != turns_.end() && found->second.transform == transform ? std::optional(found->second.file)
                                                                         : std::nullopt;
  }

  void note(IAssetAccess* asset, JpegTransform transform, const TurnedFile& file, bool isRecorded) {
    const auto name = file.result ? lastingNameOf(asset) : std::nullopt;
    if (!name) return;
    const std::scoped_lock guard(lock_);
    if (isRecorded) {
      turns_.erase(*name);
    } else {
      turns_.insert_or_assign(*name, Turn{transform, file});
    }
  }

 private:
  struct Turn {
    JpegTransform transform;
    TurnedFile file;
  };

  std::mutex lock_;
  std::map<std::string, Turn> turns_;
};

UnrecordedTurns unrecordedTurns;

/// The files that a run has turned. Several records may share one.
class TurnedFiles {
 public:
  std::optional<TurnedFile> find(IAssetAccess* asset) const {
    if (const auto path = pathOf(asset)) {
      const auto found = files_.find(*path);
      return found == files_.end() ? std::nullopt : std::optional(found->second);
    }
    for (const auto& [other, file] : others_) {
      if (cataloging::isSameAsset(other, asset)) return file;
    }
    return std::nullopt;
  }

  void add(IAssetAccess* asset, const TurnedFile& file) {
    if (const auto path = pathOf(asset)) {
      files_.emplace(*path, file);
    } else {
      others_.emplace_back(asset, file);
    }
  }

 private:
  static std::optional<std::string> pathOf(IAssetAccess* asset) {
    const auto path = localFilePath(asset);
    return path ? platform::realPath(path->toUtf8()) : std::nullopt;
  }

  std::map<std::string, TurnedFile> files_;
  std::vector<std::pair<AssetPtr, TurnedFile>> others_;
};

bool overwrite(IDataStream* stream, std::span<const uint8_t> bytes) {
  return SUCCEEDED(stream->setPosition(0)) && streams::write(stream, bytes) &&
         SUCCEEDED(stream->setSize(bytes.size())) && SUCCEEDED(stream->flush());
}

/// An asset's contents, and what they were made into.
struct Contents {
  std::vector<uint8_t> former;
  std::vector<uint8_t> present;
  std::optional<platform::FileStatus> status;  ///< Of a file, from before it was read.
};

/// A failure leaves the former contents, or what another program has made of them meanwhile.
bool replaceContents(IAssetAccess* asset, const Contents& contents) {
  const auto& [former, bytes, status] = contents;
  if (const auto path = localFilePath(asset)) {
    const std::string target = path->toUtf8();
    platform::AtomicFile file(target, platform::FilePrivacy::kByUmask, platform::CopyDraft(target));
    return (status && file.write(bytes.data(), bytes.size()) && file.commitOver(*status)) ||
           failFileOperation(Error::kCannotChangeFile);
  }
  if (const auto file = queryInterface<IServedFile>(asset)) return SUCCEEDED(file->ReplaceContents(bytes));
  // A server that takes no draft would be left with half a photo when the line breaks.
  if (queryInterface<IRemoteAssetAccess>(asset)) return fail(Error::kCannotChangeFile);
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

/// The texts of its XMP files.
std::string xmpBeside(const std::string& path) {
  constexpr size_t kMostBytes = 64 << 20;
  std::string texts;
  for (const std::string& name : {path, path.substr(0, path.rfind('.'))}) {
    for (const char* extension : {".xmp", ".XMP"})
      texts += platform::readFile(name + extension, kMostBytes).value_or("");
  }
  return texts;
}

/// Whether an asset with these contents has been turned already, and so stays. Then it notes what is known of that.
using IsTurned = std::function<bool(std::span<const uint8_t> contents, TurnedFile* file)>;

bool transformFile(IAssetAccess* asset, JpegTransform transform, const IsTurned& isTurned, TurnedFile* file) {
  const auto path = localFilePath(asset);
  const auto status = path ? platform::fileStatus(path->toUtf8()) : std::nullopt;
  auto original = contentsOf(asset);
  if (!original) return false;
  if (isTurned && isTurned(*original, file)) return true;
  auto result = transformShownPicture(*original, transform, path ? xmpBeside(path->toUtf8()) : std::string());
  const auto newSize = result ? shownSize(*result) : std::nullopt;
  if (!newSize) return fail(Error::kBadImageData);
  file->size = *newSize;
  file->result = markOf(*result);
  return replaceContents(asset, {std::move(*original), std::move(*result), status});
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
  TurnedFile file;
  if (transformFile(copy, transform, nullptr, &file) && checkinAsset(record, copy, note, true)) {
    *size = file.size;
    return true;
  }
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

bool turnAsset(const SelectedRecord& record, CCataloger& cataloger, JpegTransform transform, TurnedFiles& turned,
               TurnedFile* file) {
  if (const auto known = turned.find(record.asset)) {
    *file = *known;
    return true;
  }
  CXString present;
  if (!cataloger.GetAssetModID(record.asset, &present)) return false;
  const cataloging::KnownState known(record.env, record.catalog, record.values);
  file->formerState = known.beforeOwnChange(record.asset, present);
  const auto isTurned = [&](std::span<const uint8_t> contents, TurnedFile* result) {
    // What a record knows already is turned anew.
    if (known.isCurrent(record.asset, present)) return false;
    if (const auto attempt = unrecordedTurns.find(record.asset, transform);
        attempt && attempt->result == markOf(contents)) {
      *result = *attempt;
      return true;
    }
    const auto size = shownSize(contents);
    if (!size || !isTurnedAlready(record, contents, transform)) return false;
    result->size = *size;
    result->result = markOf(contents);
    return true;
  };
  if (!(record.asset.as<IAssetAccessVersions>() ? transformAsNewVersion(record, transform, &file->size)
                                                : transformFile(record.asset, transform, isTurned, file))) {
    return false;
  }
  turned.add(record.asset, *file);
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
  CCataloger cataloger(record.env, record.catalog, record.categories);
  TurnedFile file;
  const bool isTurned =
      turnAsset(record, cataloger, transform, turned, &file) && followWithThumbnail(record, transform);
  if (isTurned) cataloger.drawAnew(record.tag, record.asset);
  // The record also learns the file's new state, so that the next update does not read it in place of the user's edits.
  const bool isRecorded = isTurned && followWithSize(record, transform, file.size) &&
                          cataloger.UpdateAssetRef(record.tag, record.asset, false, {.state = file.formerState});
  unrecordedTurns.note(record.asset, transform, file, isRecorded);
  return isRecorded;
}

}  // namespace

bool CSelectionHelper::TransformSelectedOriginalJPEGs(JpegTransform transform) {
  TurnedFiles turned;
  const auto turn = [&](const SelectedRecord& record) { return TransformOriginalJPEG(record, transform, turned); };
  return DoOnSelectionHelper({SelectionText::kTransforming, run_flag::kDeliverAsset & ~run_flag::kProcess, turn});
}
