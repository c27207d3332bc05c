#include "plugins/stores/slides/slide_list.h"

#include <algorithm>

#include "base/error/error.h"
#include "plugins/sdk/compound/struct_storage.h"
#include "plugins/sdk/presentation/powerpoint_reader.h"
#include "plugins/sdk/store/known_files.h"
#include "plugins/stores/slides/powerpoint.h"

namespace {

constexpr uint32_t kNothing = 2166136261;
/// Tells digests of texts from those of pictures.
constexpr uint32_t kOfText = 1;

/// Of the text, or of the pictures where there is none. Programs break and indent lines in their own ways.
int32_t digestOf(CMSPowerPointReader& reader, int32_t slideID) {
  uint32_t digest = kNothing;
  bool hasText = false;
  const auto add = [&digest](uint32_t byte) { digest = (digest ^ byte) * 16777619; };
  const CXString text = reader.GetShapeText(slideID);
  for (const char16_t unit : text.view()) {
    if (unit <= u' ' || unit == u'\u00A0') continue;
    hasText = true;
    add(unit & 0xFF);
    add(unit >> 8);
  }
  if (!hasText) std::ranges::for_each(reader.GetPictureDigests(slideID), add);
  return static_cast<int32_t>(hasText ? digest | kOfText : digest & ~kOfText);
}

bool isOfText(int32_t digest) { return (static_cast<uint32_t>(digest) & kOfText) != 0; }

std::shared_ptr<const SlideList> readSlides(IAssetAccess* presentation) {
  const ErrorSilencer silence;
  const auto slides = CPowerPoint::ReadSlides(presentation);
  const auto storage = slides ? CStructStorage::Open(presentation) : std::nullopt;
  auto reader = storage ? CMSPowerPointReader::Open(*storage) : std::nullopt;
  if (!reader) return nullptr;
  const auto list = std::make_shared<SlideList>();
  for (const CSlide& slide : *slides) list->push_back({slide, digestOf(*reader, slide.id)});
  return list;
}

/// Whether the numbers only count the slides, as they do after a program has given them anew.
bool areCounted(const SlideList& slides) {
  constexpr int32_t kBeforeFirst = 255;
  return std::ranges::all_of(slides,
                             [](const ListedSlide& each) { return each.slide.id == kBeforeFirst + each.slide.index; });
}

constexpr ptrdiff_t kNone = -1;

/// For each former slide, the place where its text is now. Those of equal text keep their order.
std::vector<ptrdiff_t> placesOfTexts(const SlideList& slides, std::span<const int32_t> formerTexts) {
  std::vector<ptrdiff_t> places;
  std::vector<bool> isTaken(slides.size());
  for (const int32_t text : formerTexts) {
    ptrdiff_t place = 0;
    while (place < std::ssize(slides) && (isTaken[place] || slides[place].text != text)) ++place;
    places.push_back(place < std::ssize(slides) ? place : kNone);
    if (places.back() != kNone) isTaken[place] = true;
  }
  return places;
}

/// Gives slides whose texts have changed the places that those before or behind them leave. It takes all of them at
/// once, so that none gets the place of another, and leaves them alone where some must have gone. A new text elsewhere
/// may as well be that of a new slide.
void placeChanged(const SlideList& slides, std::span<const int32_t> formerTexts, bool ofText,
                  std::vector<ptrdiff_t>& places) {
  const ptrdiff_t count = std::ssize(places);
  const auto isFree = [&](ptrdiff_t place) {
    return place >= 0 && place < std::ssize(slides) && isOfText(slides[place].text) == ofText &&
           std::ranges::find(places, place) == places.end();
  };
  ptrdiff_t open = 0;
  for (ptrdiff_t i = 0; i < count; ++i) open += places[i] == kNone && isOfText(formerTexts[i]) == ofText;
  ptrdiff_t free = 0;
  for (ptrdiff_t place = 0; place < std::ssize(slides); ++place) free += isFree(place);
  if (open > free) return;

  const auto take = [&](ptrdiff_t former, ptrdiff_t place) {
    if (places[former] == kNone && isOfText(formerTexts[former]) == ofText && isFree(place)) places[former] = place;
  };
  for (ptrdiff_t i = 0; i < count; ++i) {
    const ptrdiff_t before = i == 0 ? -1 : places[i - 1];
    if (i == 0 || before != kNone) take(i, before + 1);
  }
  for (ptrdiff_t i = count - 1; i >= 0; --i) {
    const ptrdiff_t behind = i == count - 1 ? std::ssize(slides) : places[i + 1];
    if (behind != kNone) take(i, behind - 1);
  }
}

ptrdiff_t placeOfCounted(const SlideList& slides, std::span<const int32_t> formerTexts, ptrdiff_t own) {
  auto places = placesOfTexts(slides, formerTexts);
  bool knowsPictures = false;
  for (size_t i = 0; i < places.size(); ++i) {
    const bool isBlank = static_cast<uint32_t>(formerTexts[i]) == (kNothing & ~kOfText);
    knowsPictures |= places[i] != kNone && !isOfText(formerTexts[i]) && !isBlank;
  }
  placeChanged(slides, formerTexts, true, places);
  // Programs have digests of their own for pictures. Where these are the same, another picture is another slide.
  if (!knowsPictures) placeChanged(slides, formerTexts, false, places);
  return places[own];
}

}  // namespace

std::shared_ptr<const SlideList> listSlides(IAssetAccess* presentation) {
  static KnownFiles<std::shared_ptr<const SlideList>> presentations;
  const std::string state = fileStateOf(presentation);
  if (const auto known = presentations.find(state)) return *known;
  auto slides = readSlides(presentation);
  if (slides) presentations.add(state, slides);
  return slides;
}

std::optional<CSlide> findSlide(const SlideList& slides, CSlide former, std::span<const int32_t> formerTexts) {
  const ptrdiff_t own = former.index - 1;
  const bool knowsText = own >= 0 && own < std::ssize(formerTexts);
  if (areCounted(slides)) {
    const ptrdiff_t inPlace = own < std::ssize(slides) ? own : kNone;
    const ptrdiff_t place = knowsText ? placeOfCounted(slides, formerTexts, own) : inPlace;
    return place >= 0 ? std::optional(slides[place].slide) : std::nullopt;
  }

  // Among several of one text, such as slides with nothing but a picture, the number tells.
  const auto sameNumber = std::ranges::find(slides, former.id, [](const ListedSlide& each) { return each.slide.id; });
  const bool hasNumber = sameNumber != slides.end();
  if (hasNumber && (!knowsText || sameNumber->text == formerTexts[own])) return sameNumber->slide;
  const auto placeOfOnly = [&](int32_t text) {
    const auto found = std::ranges::find(slides, text, &ListedSlide::text);
    const bool isOnly =
        std::ranges::count(slides, text, &ListedSlide::text) == 1 && std::ranges::count(formerTexts, text) == 1;
    return isOnly ? found : slides.end();
  };
  const auto sameText = knowsText ? placeOfOnly(formerTexts[own]) : slides.end();
  if (sameText != slides.end()) return sameText->slide;
  return hasNumber && placeOfOnly(sameNumber->text) == slides.end() ? std::optional(sameNumber->slide) : std::nullopt;
}

std::optional<CSlide> findSlideOfText(const SlideList& slides, CSlide former, std::span<const int32_t> formerTexts) {
  const ptrdiff_t own = former.index - 1;
  if (own < 0 || own >= std::ssize(formerTexts)) return std::nullopt;
  const ptrdiff_t place = placesOfTexts(slides, formerTexts)[own];
  return place != kNone ? std::optional(slides[place].slide) : std::nullopt;
}
