/*
 * Packs a scene into a record that a catalog can keep, and answers from that record later.
 * Location, query and container name read single values out of the state and fail when one they
 * need is missing, while resolving unpacks the whole scene. Noting a scene as gone replaces the
 * state, and from then on it no longer resolves but counts as outdated.
 */
#include "plugins/stores/video/scenes/scene_reference.h"

#include "plugins/sdk/module/plug_in.h"
#include "plugins/stores/video/class_ids.h"
#include "plugins/stores/video/scenes/scene_asset.h"
#include "plugins/stores/video/scenes/scene_pack.h"

using namespace scene_key;

CMPEGAssetRef::CMPEGAssetRef() : ComDerived(CLSID_MPEGAssetStore) {}

CMPEGAssetRef::CMPEGAssetRef(const VideoScene& scene, const CXString& container)
    : ComDerived(CLSID_MPEGAssetStore, packScene(scene, container)) {}

bool CMPEGAssetRef::isReference(PackView record) const { return record.has(kNumber) && record.has(kVideoKind); }

std::optional<CXString> CMPEGAssetRef::location() const {
  constexpr int32_t kLocation = 521;
  const auto number = state().getLong(kNumber);
  const auto first = state().getLong(kFirst);
  const auto last = state().getLong(kLast);
  const auto frameRate = state().getDouble(kFrameRate);
  if (!number || !first || !last || !frameRate) return std::nullopt;
  VideoScene scene;
  scene.first = *first;
  scene.last = *last;
  scene.frameRate = *frameRate;
  return CXString::formatted(plug_in::string(kLocation), *number, scene.timeRange());
}

HRESULT CMPEGAssetRef::Resolve(uint32_t, IAssetAccess* container, IAssetAccess** scene) {
  auto found = container ? GetScene() : std::nullopt;
  return found && !found->hasGone ? makeObject<CMPEGAssetAccess>(container, std::move(*found)).handOut(scene) : E_FAIL;
}

std::optional<VideoScene> CMPEGAssetRef::GetScene() { return unpackScene(state()); }

HRESULT CMPEGAssetRef::GetQuery(CXString* query) {
  const auto first = state().getLong(kFirst);
  const auto last = state().getLong(kLast);
  const auto frameRate = state().getDouble(kFrameRate);
  // Frames 50 to 149 at 25 a second give a start of 00:00:02.000 and an end of 00:00:05.960.
  if (!first || !last || !frameRate || *last < *first) return E_FAIL;
  const auto time = [&](int32_t frames) { return sceneTimeText(frames, *frameRate, SceneTimeForm::kMilliseconds); };
  *query = CXString(u"?start=") + time(*first) + u"&end=" + time(*last) + u"&duration=" + time(*last - *first);
  return S_OK;
}

HRESULT CMPEGAssetRef::GetContainerName(CXString* name) {
  const auto stored = state().getString(kContainerName);
  if (!stored) return E_FAIL;
  *name = *stored;
  return S_OK;
}

// An empty reference is not outdated. One with a state is if it has no look or its scene is noted
// as gone.
bool CMPEGAssetRef::IsOutdated(IAssetAccess*) { return state() && (!state().has(kLook) || state().has(kHasGone)); }

bool CMPEGAssetRef::NoteGone() {
  if (!state() || state().has(kHasGone)) return false;
  // The flag goes into a copy that replaces the state only when complete, so a failure leaves the
  // old record whole. True means that the record changed; a second call answers false.
  Pack noted = Pack::copyOf(state());
  if (!noted || !noted.putBool(kHasGone, true)) return false;
  setState(std::move(noted));
  return true;
}
