#include "plugins/stores/slides/slide_reference.h"

#include <algorithm>

#include "interfaces/assets/asset_store_mgr.h"
#include "plugins/sdk/module/plug_in.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/sdk/store/known_files.h"
#include "plugins/stores/slides/powerpoint.h"
#include "plugins/stores/slides/slide_asset.h"

namespace {

constexpr FourCC kSlideID = "SlID"_fcc;
constexpr FourCC kSlideIndex = "SlIX"_fcc;
constexpr int32_t kSlideWord = 116;

Pack stateOf(CSlide slide) {
  Pack state = Pack::record();
  return state.putLong(kSlideID, slide.id) && state.putLong(kSlideIndex, slide.index) ? std::move(state) : Pack();
}

/// A run that looks for the records of a presentation's slides asks this for every one of them.
std::optional<std::vector<CSlide>> slidesOf(IAssetAccess* presentation) {
  static KnownFiles<std::vector<CSlide>> presentations;
  const std::string state = fileStateOf(presentation);
  auto slides = presentations.find(state);
  if (slides) return slides;
  slides = CPowerPoint::ReadSlides(presentation);
  if (slides) presentations.add(state, *slides);
  return slides;
}

}  // namespace

CPowerPointAssetRef::CPowerPointAssetRef(IAssetStoreMgr* stores, std::optional<CSlide> slide)
    : CPackReference(CLSID_SlideDeckStore, slide ? stateOf(*slide) : Pack()), stores_(stores) {}

HRESULT CPowerPointAssetRef::SaveToPack(IDataStream* stream) {
  return SUCCEEDED(CPackReference::SaveToPack(stream)) ? S_OK : fail(SlideError::kReferenceNotSaved);
}

HRESULT CPowerPointAssetRef::LoadFromPack(IDataStream* stream) {
  return SUCCEEDED(CPackReference::LoadFromPack(stream)) ? S_OK : fail(SlideError::kReferenceNotLoaded);
}

HRESULT CPowerPointAssetRef::GetDisplayName(CXString* kind, CXString* location) {
  return state() ? CPackReference::GetDisplayName(kind, location) : fail(SlideError::kEmptyReference);
}

bool CPowerPointAssetRef::isReference(PackView record) const {
  return record.getLong(kSlideID) && record.getLong(kSlideIndex);
}

std::optional<CXString> CPowerPointAssetRef::location() const {
  if (!state()) return std::nullopt;
  return CXString::formatted(u"%s %d", plug_in::string(kSlideWord), *state().getLong(kSlideIndex));
}

HRESULT CPowerPointAssetRef::Resolve(uint32_t, IAssetAccess* presentation, IAssetAccess** slide) {
  if (!state() || !presentation) return fail(SlideError::kNoSlide);
  if (!CPowerPoint::Connect()) return E_FAIL;
  const auto deck = std::make_shared<Deck>(stores_, presentation);
  const int32_t id = *state().getLong(kSlideID);
  if (id < 0) return makeObject<CPresentationAccess>(deck).handOut(slide);
  const auto slides = slidesOf(presentation);
  const auto found = slides ? std::ranges::find(*slides, id, &CSlide::id) : std::vector<CSlide>::const_iterator();
  if (!slides || found == slides->end()) return fail(SlideError::kNotFound, copyNameOf(presentation));
  return makeObject<CPowerPointAssetAccess>(deck, *found).handOut(slide);
}
