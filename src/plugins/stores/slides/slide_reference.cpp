#include "plugins/stores/slides/slide_reference.h"

#include <algorithm>

#include "interfaces/assets/asset_store_mgr.h"
#include "plugins/sdk/module/plug_in.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/stores/slides/powerpoint.h"
#include "plugins/stores/slides/slide_asset.h"
#include "plugins/stores/slides/slide_list.h"

namespace {

constexpr FourCC kSlideID = "SlID"_fcc;
constexpr FourCC kSlideIndex = "SlIX"_fcc;
constexpr FourCC kTexts = "SlTx"_fcc;
/// Former versions kept other digests under "SlPi".
constexpr FourCC kPictures = "SlPh"_fcc;
constexpr FourCC kTitles = "SlTi"_fcc;
constexpr FourCC kBodies = "SlBo"_fcc;
constexpr FourCC kFirstPhotos = "SlFi"_fcc;
constexpr FourCC kHasGone = "SlGo"_fcc;
constexpr int32_t kSlideWord = 116;

constexpr std::pair<FourCC, int32_t ListedSlide::*> kDigests[] = {{kTexts, &ListedSlide::text},
                                                                  {kPictures, &ListedSlide::pictures},
                                                                  {kTitles, &ListedSlide::title},
                                                                  {kBodies, &ListedSlide::body},
                                                                  {kFirstPhotos, &ListedSlide::photo}};

Pack stateOf(CSlide slide, IAssetAccess* presentation) {
  Pack state = Pack::record();
  if (!state.putLong(kSlideID, slide.id) || !state.putLong(kSlideIndex, slide.index)) return {};
  const auto slides = slide.id > 0 ? listSlides(presentation) : nullptr;
  if (!slides) return state;
  const auto put = [&](const auto& entry) {
    std::vector<int32_t> digests;
    for (const ListedSlide& each : *slides) digests.push_back(each.*entry.second);
    return state.putLongs(entry.first, digests);
  };
  return std::ranges::all_of(kDigests, put) ? std::move(state) : Pack();
}

SlideList slidesIn(PackView state) {
  SlideList slides(state[kTexts].asArray<int32_t>().size());
  for (const auto& [key, digest] : kDigests) {
    const auto digests = state[key].asArray<int32_t>();
    for (size_t i = 0; i < std::min(slides.size(), digests.size()); ++i) slides[i].*digest = digests[i];
  }
  return slides;
}

}  // namespace

CPowerPointAssetRef::CPowerPointAssetRef(IAssetStoreMgr* stores) : ComDerived(CLSID_SlideDeckStore), stores_(stores) {}

CPowerPointAssetRef::CPowerPointAssetRef(IAssetStoreMgr* stores, CSlide slide, IAssetAccess* presentation)
    : ComDerived(CLSID_SlideDeckStore, stateOf(slide, presentation)), stores_(stores) {}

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

bool CPowerPointAssetRef::IsOutdated(IAssetAccess*) {
  return state() && *state().getLong(kSlideID) > 0 && !state().has(kBodies);
}

bool CPowerPointAssetRef::NoteGone() {
  if (!state() || *state().getLong(kSlideID) <= 0 || state().has(kHasGone)) return false;
  Pack noted = Pack::copyOf(state());
  if (!noted || !noted.putBool(kHasGone, true)) return false;
  setState(std::move(noted));
  return true;
}

HRESULT CPowerPointAssetRef::Resolve(uint32_t, IAssetAccess* presentation, IAssetAccess** slide) {
  if (!state() || !presentation) return fail(SlideError::kNoSlide);
  if (!CPowerPoint::Connect()) return E_FAIL;
  const auto deck = std::make_shared<Deck>(stores_, presentation);
  const CSlide former{*state().getLong(kSlideID), *state().getLong(kSlideIndex)};
  if (former.id < 0) return makeObject<CPresentationAccess>(deck).handOut(slide);
  const auto slides = listSlides(presentation);
  const auto search = state().has(kHasGone) ? findSlideOfText : findSlide;
  const auto found = slides ? search(*slides, former, slidesIn(state())) : std::nullopt;
  if (!found) return fail(SlideError::kNotFound, copyNameOf(presentation));
  return makeObject<CPowerPointAssetAccess>(deck, *found, slides).handOut(slide);
}
