#include "plugins/stores/slides/deck.h"

#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/sdk/store/read_only_asset.h"
#include "plugins/stores/slides/powerpoint.h"
#include "plugins/stores/slides/slide_ids.h"

bool IsPresentationAsset(IAssetAccess* asset) {
  const ErrorSilencer silence;
  if (slideBehind(asset) || !CPowerPoint::IsPowerPointDocument(asset, true)) return false;
  return filter::hasExtension(asset, {"ppt", "pps", "pot"}) || CPowerPoint::IsPowerPointDocument(asset, false);
}

CInterfacePtr<IPowerPointAssetAccess> slideBehind(IAssetAccess* asset) {
  return filter::sourceAs<IPowerPointAssetAccess>(asset);
}

Deck::Deck(IAssetStoreMgr* stores, IAssetAccess* asset) : stores_(stores), asset_(unwrapped(filter::sourceOf(asset))) {}

std::optional<CXString> Deck::path() {
  const std::scoped_lock guard(lock_);
  if (!file_.access && !file_.open(stores_, asset_)) return std::nullopt;
  return file_.path;
}

bool Deck::mayChange() const {
  const bool isWritable = [&] {
    const ErrorSilencer silence;
    return filter::openData(asset_, StreamMode::kWrite) != nullptr;
  }();
  if (!isWritable) return fail(SlideError::kProtected, copyNameOf(asset_));
  return !hasMediaOfPowerPoint(asset_) || fail(SlideError::kHasMedia, copyNameOf(asset_));
}

bool Deck::writeBack() {
  const std::scoped_lock guard(lock_);
  if (!file_.isTemporary) return true;
  {
    const ErrorSilencer silence;
    if (SUCCEEDED(asset_->CopyFrom(file_.access))) return true;
  }
  file_.isTemporary = false;
  return fail(SlideError::kNotWrittenBack, file_.path);
}
