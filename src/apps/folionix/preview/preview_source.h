// The way from a record to the asset that is previewed, and the settings that previews go by. Main thread only.
#pragma once

#include <functional>
#include <memory>

#include "apps/folionix/preview/preview_picture.h"
#include "apps/folionix/records/collection_data.h"
#include "apps/folionix/records/named_view_sets.h"
#include "cataloging/run/asset_helpers.h"
#include "interfaces/assets/asset.h"
#include "operations/selection/selected_record.h"
#include "services/preferences/application_preferences.h"

/// Whether the user, who has opened the preview, may be asked for a version or a password. Reading ahead never asks.
enum class PreviewQuestions { kNone, kAllowed };

/// Finds the record and what it says of its asset, without looking for that. Fills in what it can: after a failure,
/// which is reported, `source` may still have the record and its name.
bool findPreviewSource(const CCollectionData& data, const tRecordRec& record, SelectedRecord* source,
                       CInterfacePtr<IAsset>* asset);
/// Opens that asset, if it can be reached here. `AssetSearch` comes first, for this waits until the asset's disk
/// answers.
bool openPreviewSource(IAsset* asset, PreviewQuestions questions, SelectedRecord* source);

/// Opens a record's asset on any thread, where nobody can be asked. Main thread only, except for `open`.
class PreviewOpener {
 public:
  PreviewOpener(const SelectedRecord& source, IAsset* asset);
  /// The asset as it is stored, or null if it takes a server.
  CInterfacePtr<IAssetAccess> findHere() const { return cataloging::accessOf(asset_); }
  /// Null, with the reason reported, after a failure.
  CInterfacePtr<IAssetAccess> open(bool* isFromServer = nullptr) const;
  /// Only what a server has to send. Null, without an error, when the asset is here.
  CInterfacePtr<IAssetAccess> openOnServer() const;

 private:
  struct KnownFile {
    int32_t size;
    uint32_t modified;
  };

  bool isOther(IAssetAccess* file) const;
  CInterfacePtr<IAssetAccess> admitted(const CInterfacePtr<IAssetAccess>& access) const;

  CInterfacePtr<IAssetStoreMgr> stores_;
  /// Holds on to no record.
  CInterfacePtr<IAsset> asset_;
  uint32_t flags_;
  /// What the record of a served catalog says of its file. A private one may lie at the same path here.
  std::optional<KnownFile> known_;
  /// Why the user may not see an asset that comes from a server. Empty when he may.
  CXString refusal_;
};

/// What is slow to get: an asset that a server has sent because this computer does not reach it, or the picture of a
/// slide or of an archive's member, for which other programs work. It holds on to no record.
struct FetchedAsset {
  FetchedAsset() = default;
  FetchedAsset(const FetchedAsset&) = delete;
  FetchedAsset& operator=(const FetchedAsset&) = delete;
  ~FetchedAsset();

  /// Null when the asset is quick to open, when the user has to be asked for it, or when the server has none.
  CInterfacePtr<IAssetAccess> asset;
  bool isFromServer = false;
  /// Whether the picture may only lack a password, for which nobody could be asked.
  bool mayBeLocked() const { return asset && !isFromServer && picture.isEmpty(); }
  /// A file that goes with this object.
  CInterfacePtr<IAssetAccess> copy;
  PreviewPicture picture;
  /// Why there is no picture.
  CXString reason;
};

/// Fetches the asset, unless it is quick to open. For a thread that may wait.
std::function<void()> fetchingAsset(const SelectedRecord& source, IAsset* asset, const PreviewColorSettings& colors,
                                    std::shared_ptr<FetchedAsset> fetched);

/// The clockwise quarter turns by which the user has turned the record's picture, from 0 to 3.
int32_t previewRotationOf(IAssetTag* record);

/// When the record's asset was last changed, as the record says.
uint32_t assetModificationOf(IAssetTag* record);

/// Takes the thread's pending error, and words it as the reason why `name` has no preview. Empty for a cancel.
CXString takePreviewErrorText(const CXString& name);

/// Null, without an error, when there are none.
CRefPtr<CApplicationPreferences> applicationPreferencesOf(CPictaraSession* session);
