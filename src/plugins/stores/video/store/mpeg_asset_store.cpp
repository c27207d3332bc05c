/*
 * Connects scenes with the catalog: it fills records from scene or video assets, hands out the
 * parser that lists a video's scenes, and makes the references by which scenes are found again. A
 * scene asset is told from others by its IVideoScene interface, and its video is reached as its
 * container. The stored options are loaded anew whenever they matter, so a changed setting counts
 * from the next call. Streaming addresses are built from the record alone, through the scene
 * reference among its asset's references.
 */
#include "plugins/stores/video/store/mpeg_asset_store.h"

#include <algorithm>

#include "base/error/error.h"
#include "interfaces/assets/asset.h"
#include "interfaces/assets/asset_store_mgr.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/module/setup_dialog.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/sdk/store/field_flags.h"
#include "plugins/stores/video/class_ids.h"
#include "plugins/stores/video/scenes/scene_parser.h"
#include "plugins/stores/video/scenes/scene_reference.h"
#include "plugins/stores/video/store/store_setup_dialog.h"
#include "plugins/stores/video/video_fields.h"

namespace {

using namespace movie_field_uid;
using namespace record_field_uid;
using namespace store_field;
using namespace video_field_uid;
using enum BaseType;
using enum ValueInterpretation;

constexpr double kScreenResolution = 72;
// Bit rates of MPEG streams come in units of 400 bits a second, and 1000 / 400 = 2.5. A rate of
// 3000 is thus stored as 1200 kilobits.
constexpr double kRateUnitsPerKilobit = 2.5;

// kDataSize is both a field and a way to interpret a value, so it is written with its scope in
// either place.
constexpr tFieldInfoRec kFields[] = {
    {kAssetName, kString, 500, {}, kLocating, kNone},
    {kAssetID, kInteger, 504, {}, kIdentifying, kNone},
    {kAssetCreated, kDate, 502, {}, kPlain, kNone},
    {kAssetModified, kDate, 503, {}, kPlain, kNone},
    {kAssetModificationID, kString, 505, {}, kIdentifying, kNone},
    {record_field_uid::kDataSize, kInteger, 501, {}, kIdentifying, ValueInterpretation::kDataSize},
    {kResourceForkSize, kInteger, 506, {}, kPlain, ValueInterpretation::kDataSize},
    {kMpegStandard, kString, 300, {}, kPlain, kNone},
    {kWidth, kReal, 302, {}, kPlain, kLength},
    {kHeight, kReal, 303, {}, kPlain, kLength},
    {kVideoBitRate, kReal, 308, {}, kPlain, kNone},
    {kFrameRate, kReal, 307, {}, kPlain, kNone},
    {kDuration, kReal, 325, {}, kPlain, kNone},
    {kFirstFrame, kInteger, 524, {}, kIdentifying, kNone},
    {kLastFrame, kInteger, 525, {}, kIdentifying, kNone},
    {kKeyFrame, kInteger, 526, {}, kIdentifying, kNone},
    {kSceneTime, kString, 507, {}, kPlain, kNone},
    {kKeyFrameTime, kString, 508, {}, kPlain, kNone},
    {kIsReadOnly, kBool, 346, {}, kPlain | field_flag::kUserEditable, kNone},
    {kCategories, kString, 510, {}, kFiling, kNone},
};

// Null for an asset that lies in no other.
CInterfacePtr<IAssetAccess> containerOf(IAssetAccess* asset) {
  CInterfacePtr<IAssetAccess> container;
  const auto inner = queryInterface<IAssetAccessInAsset>(asset);
  if (inner) inner->GetContainerAsset(container.out());
  return container;
}

/// Other options cut the same video elsewhere, and a record that keeps its number must follow. The video may also have
/// been edited within the second in which it was cataloged.
CXString stateOf(IAssetAccess* asset, const VideoScene& scene, uint32_t modified) {
  const CXString ofVideo = modificationIDOf(containerOf(asset), modified);
  // Without a point, find gives npos, which substr would throw on; the size yields an empty rest
  // instead. If the video's ID is "1000.25", frames 0 to 149 modified at 1000 give
  // "1000:0-149.25".
  const size_t fraction = std::min(ofVideo.view().find(u'.'), ofVideo.view().size());
  return CXString::fromNumber(modified) + u":" + CXString::fromNumber(scene.first) + u"-" +
         CXString::fromNumber(scene.last) + CXString(ofVideo.view().substr(fraction));
}

void storeScene(IAssetAccess* asset, const VideoScene& scene, IAssetInformation* record) {
  const auto storeText = [&](const GUID& field, const CXString& text) {
    if (filter::wants(record, field)) record->setString(field, text);
  };
  const auto storeNumber = [&](const GUID& field, int32_t number) {
    if (filter::wants(record, field)) record->setLong(field, number);
  };
  CXString name;
  uint32_t created = 0;
  uint32_t modified = 0;
  // Name and dates are stored only if the asset can tell them. The asset ID is a hash of the name,
  // so both are set together or not at all.
  if (SUCCEEDED(asset->GetName(&name))) {
    record->setLong(kAssetID, AssetStoreHashName(name));
    record->setString(kAssetName, name);
  }
  if (SUCCEEDED(asset->GetDates(&created, &modified))) {
    storeText(kAssetModificationID, stateOf(asset, scene, modified));
    record->setDate(kAssetCreated, created);
    record->setDate(kAssetModified, modified);
  }
  record->setLong(record_field_uid::kDataSize, scene.dataSize);
  record->setLong(kResourceForkSize, scene.dataSize);
  storeText(kSceneTime, scene.timeRange());
  storeText(kKeyFrameTime, scene.timeText(scene.key));
  // Pixels become a length at 72 to the unit: a width of 720 is stored as 10.
  filter::storeReal(record, kWidth, scene.size.width / kScreenResolution);
  filter::storeReal(record, kHeight, scene.size.height / kScreenResolution);
  filter::storeReal(record, kDuration, scene.duration);
  // For other kinds of video bitRate counts bytes, so the division would give a meaningless
  // number.
  if (scene.isMpegStream()) filter::storeReal(record, kVideoBitRate, scene.bitRate / kRateUnitsPerKilobit);
  filter::storeReal(record, kFrameRate, scene.frameRate);
  storeNumber(kFirstFrame, scene.first);
  storeNumber(kLastFrame, scene.last);
  storeNumber(kKeyFrame, scene.key);
}

/// Of the first scene among the record's references.
CInterfacePtr<IMPEGAssetRef> findSceneReference(IAsset* asset) {
  // Goes through the levels in order and stops at the first reference that belongs to this store.
  // References that can't be read or come from other stores are passed over; null means that the
  // record is no scene.
  int32_t levels = 0;
  asset->GetLevelCount(&levels);
  for (int32_t level = 0; level < levels; ++level) {
    int32_t count = 0;
    asset->GetRefCount(level, &count);
    for (int32_t index = 0; index < count; ++index) {
      CInterfacePtr<IAssetRef> reference;
      CLSID store;
      if (SUCCEEDED(asset->GetRef(level, index, reference.out())) && SUCCEEDED(reference->GetStoreClassID(&store)) &&
          store == CLSID_MPEGAssetStore) {
        return reference.as<IMPEGAssetRef>();
      }
    }
  }
  return nullptr;
}

}  // namespace

CMPEGAssetStore::CMPEGAssetStore() : ComDerived(kFields) {}

HRESULT CMPEGAssetStore::Setup(bool* optionsChanged) {
  return editOptions<CMPEGAssetStoreSetupDlg>(kSceneOptions, options(), optionsChanged);
}

bool CMPEGAssetStore::ListsContents() { return kSceneOptions.load(options()).catalogScenes; }

HRESULT CMPEGAssetStore::GetAssetInformation(IAssetAccess* asset, IAssetInformation* record) {
  const ErrorSilencer silence;
  const auto scene = queryInterface<IVideoScene>(asset);
  if (scene) storeScene(asset, scene->GetScene(), record);
  // A scene is filed under the name of its video, and the video under its own, so that both land
  // in the same category. An asset that is not a scene must first prove to be a video.
  const CInterfacePtr<IAssetAccess> video = scene ? containerOf(asset) : CInterfacePtr(asset);
  if (video && (scene || DetectVideoKind(video)) && filter::wants(record, kCategories) && ListsContents()) {
    assignCategory(record, std::array{plug_in::string(plug_in::kAssetKindString), copyNameOf(video)});
  }
  return S_OK;
}

// Answers E_NOTIMPL alike for what is no video, for scenes switched off in the options and for a
// video that the parser can't read. The parser keeps its own copy of the options, so a later
// change doesn't touch a listing under way. Cuts are not searched for here but at the first call
// of Next.
HRESULT CMPEGAssetStore::GetAssetParserOfAsset(IAssetAccess* video, IAssetParser** parser) {
  if (!DetectVideoKind(video)) return E_NOTIMPL;
  const SceneOptions chosen = kSceneOptions.load(options());
  if (!chosen.catalogScenes) return E_NOTIMPL;
  const auto scenes = makeObject<CMPEGAssetParser>(chosen);
  return scenes->Init(video) ? scenes.handOut(parser) : E_NOTIMPL;
}

CInterfacePtr<IAssetRef> CMPEGAssetStore::newReference(IAssetAccess* asset) {
  // No asset asks for an empty reference; an asset that is no scene, or whose video has no name to
  // give, gets null.
  if (!asset) return makeObject<CMPEGAssetRef>();
  const auto scene = queryInterface<IVideoScene>(asset);
  const auto video = containerOf(asset);
  CXString name;
  if (!scene || !video || FAILED(video->GetName(&name))) return nullptr;
  // The look is noted along with the scene, because a reference without one counts as outdated.
  // The video's name is kept for the streaming address.
  return makeObject<CMPEGAssetRef>(scene->GetSceneWithLook(), name);
}

HRESULT CMPEGAssetStore::GetStreamingServerURL(IAssetTag* record, const CXString& server, int32_t port,
                                               const CXString& path, int32_t, CXString* url) {
  CInterfacePtr<IAsset> asset;
  if (FAILED(record->createAsset(stores(), asset.out()))) return E_FAIL;
  CXString name;
  CXString query;
  // A scene is addressed by the name of its video plus a query for its time range. Any other
  // record goes by its own name, and its query stays empty.
  if (const auto scene = findSceneReference(asset)) {
    if (FAILED(scene->GetContainerName(&name)) || FAILED(scene->GetQuery(&query))) return E_FAIL;
  } else {
    const auto values = queryInterface<IAssetInformation>(record);
    bool hasName = false;
    if (!values) return E_FAIL;
    values->hasValue(kAssetName, &hasName);
    // The asset name comes first; the record name stands in when there is none.
    if (FAILED(values->getString(hasName ? kAssetName : kRecordName, &name))) return E_FAIL;
  }
  if (name.isEmpty()) return E_FAIL;
  // Adds only the slashes that the path lacks: "clips" and "/clips/" both end up as "/clips/".
  const CXString before = path.startsWith("/") ? u"" : u"/";
  const CXString behind = path.endsWith("/") ? u"" : u"/";
  *url = CXString(u"rtsp://") + server + u":" + CXString::fromNumber(port) + before + path + behind + name + query;
  return S_OK;
}
