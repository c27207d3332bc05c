/*
 * Presents single slides, and the presentation around them, as assets. Both classes work on a
 * shared Deck, which supplies the path that CPowerPoint operates on and whose writeBack follows
 * each change. Adding a slide takes two steps: CopyInto checks the request and hands out an asset
 * without content, and the CopyFrom of that asset then puts the slide into the deck. The id tells
 * the states apart: above 0 it is a slide, and -1 stands for the whole presentation.
 */
#include "plugins/stores/slides/slide_asset.h"

#include "base/values/value_objects.h"
#include "interfaces/assets/file_asset_access.h"
#include "plugins/sdk/module/plug_in.h"
#include "plugins/sdk/store/asset_helpers.h"
#include "plugins/stores/slides/powerpoint.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

enum Text : int32_t { kSlideName = 112, kMacType = 113, kMacCreator = 114, kExtension = 115, kShownCopy = 117 };

// CPresentationAccess reports this as its slide, so that compare can match two presentations by
// the same rule as two slides.
constexpr CSlide kWholePresentation{-1, -1};

AssetDescription describe(const Deck& deck, CSlide slide) {
  AssetDescription description{
      .name = CXString::formatted(plug_in::string(kSlideName), slide.index, copyNameOf(deck.asset())),
      .macType = plug_in::string(kMacType),
      .macCreator = plug_in::string(kMacCreator)};
  deck.asset()->GetDates(&description.created, &description.modified);
  return description;
}

HRESULT handOutPath(Deck& deck, CXString* path) {
  const auto found = deck.path();
  if (!found) return E_FAIL;
  *path = *found;
  return S_OK;
}

/// Whether both are the same slide, or the same presentation.
HRESULT compare(const Deck& deck, CSlide slide, IAssetAccess* other, bool* same) {
  const auto otherSlide = slideBehind(other);
  CInterfacePtr<IAssetAccess> presentation;
  CSlide found;
  *same = false;
  // An asset that is no slide, or that has another id, is simply different, which is an answer and
  // not an error. Equal ids alone prove nothing, since every whole presentation has -1, so the
  // presentations are compared as well.
  if (!otherSlide || FAILED(otherSlide->GetSlide(&found)) || found.id != slide.id) return S_OK;
  if (FAILED(otherSlide->GetPresentation(presentation.out()))) return E_FAIL;
  return deck.asset()->IsSameAsset(presentation, same);
}

}  // namespace

// The base class is built before the members, so describe still sees the deck before it is moved
// into deck_.
CPowerPointAssetAccess::CPowerPointAssetAccess(std::shared_ptr<Deck> deck, CSlide slide,
                                               std::shared_ptr<const SlideList> known)
    : ComDerived(describe(*deck, slide)), deck_(std::move(deck)), known_(std::move(known)), slide_(slide) {}

std::optional<CSlide> CPowerPointAssetAccess::presentSlide() const {
  const auto present = known_ ? listSlides(deck_->asset()) : nullptr;
  // The lists are compared as pointers: if it is the same object, there is nothing to search.
  // slide_ is also used as it stands when there is no list to compare with.
  if (!present || present == known_) return slide_;
  auto found = findSlide(*present, slide_, *known_);
  if (!found) fail(SlideError::kNotFound, copyNameOf(deck_->asset()));
  return found;
}

HRESULT CPowerPointAssetAccess::GetExtension(CXString* extension) {
  *extension = plug_in::string(kExtension);
  return S_OK;
}

CInterfacePtr<IDataStream> CPowerPointAssetAccess::openData() {
  // The file is made once and kept, so later reads see the slide as it was at the first. file_ is
  // set only after success, so a failed attempt is repeated at the next read.
  if (!file_) {
    const auto slide = presentSlide();
    const auto path = slide ? deck_->path() : std::nullopt;
    platform::TemporaryFile file("slide", ".ppt", SlideOffice::workFolder());
    // Only the path is needed from here on, and an open handle could keep another program from
    // writing the file.
    file.file().close();
    if (!path || !CPowerPoint(*path).SaveSlideAs(slide->id, file.path())) return nullptr;
    file_ = std::move(file);
  }
  return openFileStream(file_->path());
}

HRESULT CPowerPointAssetAccess::OpenDescriptiveData(IDataStream** stream) {
  const auto path = deck_->path();
  return path ? openFileStream(*path).handOut(stream) : E_FAIL;
}

HRESULT CPowerPointAssetAccess::Delete() {
  // An asset that has received no slide yet has nothing in the deck to remove.
  if (slide_.id < 1) return S_OK;
  if (!deck_->mayChange()) return E_FAIL;
  const auto slide = presentSlide();
  const auto path = slide ? deck_->path() : std::nullopt;
  // The order matters: writeBack runs only after the slide has been removed from the file at that
  // path.
  return toResult(path && CPowerPoint(*path).DeleteSlide(slide->id) && deck_->writeBack());
}

HRESULT CPowerPointAssetAccess::GetContainer(IAssetAccess** container) {
  return makeObject<CPresentationAccess>(deck_).handOut(container);
}

HRESULT CPowerPointAssetAccess::CopyFrom(IAssetAccess* source) {
  // An asset can be filled only once, because slide_ can stand for just one slide of the deck.
  if (slide_.id > 0) return fail(SlideError::kNoSlide);
  CSlide wanted;
  CInterfacePtr<IAssetAccess> presentation = source;
  // A slide brings its own presentation along, which replaces the source here. Any other source
  // has to be a presentation itself.
  if (const auto slide = slideBehind(source)) {
    if (FAILED(slide->GetSlide(&wanted)) || FAILED(slide->GetPresentation(presentation.out()))) return E_FAIL;
  } else if (!IsPresentationAsset(source)) {
    return E_FAIL;
  }
  constexpr int32_t kFirstSlide = 0;
  Deck origin(deck_->stores(), presentation);
  const auto from = origin.path();
  const auto to = deck_->path();
  CSlide added;
  // Slide 7 is passed on as 7, while the -1 of a whole presentation is raised to 0.
  if (!from || !to || !CPowerPoint(*to).CopySlide(std::max(wanted.id, kFirstSlide), *from, &added)) return E_FAIL;
  if (!deck_->writeBack()) return E_FAIL;
  // Set only after writeBack, so a failure leaves the asset without content. The description is
  // made anew because the name contains the index of the slide.
  slide_ = added;
  setDescription(describe(*deck_, slide_));
  return S_OK;
}

HRESULT CPowerPointAssetAccess::IsSameAsset(IAssetAccess* other, bool* same) {
  return compare(*deck_, slide_, other, same);
}

HRESULT CPowerPointAssetAccess::Reveal() {
  const auto path = deck_->path();
  if (!path || !CPowerPoint(*path).ShowSlide(slide_.id)) return E_FAIL;
  // The copy goes with this asset, so the user is told while LibreOffice reads it.
  if (!queryInterface<IWinFileAssetAccess>(deck_->asset())) dlgShowWarning(plug_in::resources(), kShownCopy);
  return S_OK;
}

HRESULT CPowerPointAssetAccess::GetSlide(CSlide* slide) {
  *slide = slide_;
  return S_OK;
}

HRESULT CPowerPointAssetAccess::GetPresentation(IAssetAccess** presentation) {
  return CInterfacePtr(deck_->asset()).handOut(presentation);
}

HRESULT CPowerPointAssetAccess::GetPresentationPath(CXString* path) { return handOutPath(*deck_, path); }

HRESULT CPresentationAccess::OpenDataStream(StreamMode mode, IDataStream** stream) {
  // Slides come in through CopyInto and CopyFrom, so nothing but reading is passed on to the file.
  return mode == StreamMode::kRead ? deck_->asset()->OpenDataStream(mode, stream) : E_NOTIMPL;
}

HRESULT CPresentationAccess::IsSameAsset(IAssetAccess* other, bool* same) {
  // Matches only an asset that also reports -1 and belongs to the same presentation.
  return compare(*deck_, kWholePresentation, other, same);
}

HRESULT CPresentationAccess::CopyInto(const GUID& type, int32_t, IAssetAccess* source, IAssetAccess** copy) {
  if (type != kFileAssetType || (!slideBehind(source) && !IsPresentationAsset(source))) {
    return fail(SlideError::kNoSlide);
  }
  // Asked here because the slide's own CopyFrom does not ask again. Nothing is added to the deck
  // until that call.
  if (!deck_->mayChange()) return E_FAIL;
  return makeObject<CPowerPointAssetAccess>(deck_, CSlide()).handOut(copy);
}

HRESULT CPresentationAccess::CopyFrom(IAssetAccess* source) {
  CInterfacePtr<IAssetAccess> slide;
  // The slide asset is needed only for this copy. The slide it adds stays in the deck after the
  // asset is released.
  const HRESULT result = CopyInto(kFileAssetType, 0, source, slide.out());
  return FAILED(result) ? result : slide->CopyFrom(source);
}

HRESULT CPresentationAccess::GetSlide(CSlide* slide) {
  *slide = kWholePresentation;
  return S_OK;
}

HRESULT CPresentationAccess::GetPresentation(IAssetAccess** presentation) {
  return CInterfacePtr(deck_->asset()).handOut(presentation);
}

HRESULT CPresentationAccess::GetPresentationPath(CXString* path) { return handOutPath(*deck_, path); }
