#include "plugins/stores/slides/slide_list.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <set>

#include "base/error/error.h"
#include "plugins/sdk/compound/struct_storage.h"
#include "plugins/sdk/presentation/powerpoint_reader.h"
#include "plugins/sdk/store/known_files.h"
#include "plugins/stores/slides/powerpoint.h"

namespace {

constexpr uint32_t kNothing = 2166136261;
/// Tells digests of texts from those of pictures.
constexpr uint32_t kOfText = 1;

void addTo(uint32_t& digest, uint32_t byte) { digest = (digest ^ byte) * 16777619; }

void addLetter(uint32_t& digest, char16_t unit) {
  addTo(digest, unit & 0xFF);
  addTo(digest, unit >> 8);
}

/// Programs break and indent lines in their own ways.
ListedSlide listSlide(CMSPowerPointReader& reader, CSlide slide) {
  constexpr int kFewWords = 16;  // In letters. Several slides may have these.
  uint32_t ofText = kNothing;
  uint32_t ofTitle = kNothing;
  uint32_t ofBody = kNothing;
  int lettersInBody = 0;
  const CXString text = reader.GetShapeText(slide.id);
  for (const char16_t unit : text.view()) {
    if (unit == u'\r' && ofTitle == kNothing) ofTitle = ofText;
    if (unit <= u' ' || unit == u'\u00A0') continue;
    addLetter(ofText, unit);
    if (ofTitle == kNothing) continue;
    addLetter(ofBody, unit);
    ++lettersInBody;
  }
  constexpr size_t kDigestSize = 16;
  uint32_t ofPictures = kNothing;
  uint32_t ofPhoto = 0;
  const auto pictures = reader.GetPictureDigests(slide.id);
  for (size_t i = 0; i < pictures.size(); ++i) {
    addTo(ofPictures, pictures[i]);
    if (i + 1 == kDigestSize) ofPhoto = ofPictures;
  }
  ListedSlide listed{.slide = slide, .photo = static_cast<int32_t>(ofPhoto)};
  if (ofText == kNothing) {
    listed.text = static_cast<int32_t>(ofPictures & ~kOfText);
  } else {
    listed.text = static_cast<int32_t>(ofText | kOfText);
    listed.pictures = static_cast<int32_t>(ofPictures == kNothing ? 0 : ofPictures);
    listed.title = static_cast<int32_t>(ofTitle == kNothing ? ofText : ofTitle);
    listed.body = static_cast<int32_t>(lettersInBody > kFewWords ? ofBody : 0);
  }
  return listed;
}

bool isOfText(int32_t digest) { return (static_cast<uint32_t>(digest) & kOfText) != 0; }

std::shared_ptr<const SlideList> readSlides(IAssetAccess* presentation) {
  const ErrorSilencer silence;
  const auto slides = CPowerPoint::ReadSlides(presentation);
  const auto storage = slides ? CStructStorage::Open(presentation) : std::nullopt;
  auto reader = storage ? CMSPowerPointReader::Open(*storage) : std::nullopt;
  if (!reader) return nullptr;
  const auto list = std::make_shared<SlideList>();
  for (const CSlide& slide : *slides) list->push_back(listSlide(*reader, slide));
  return list;
}

/// Whether the numbers only count the slides, as they do after a program has given them anew.
bool areCounted(const SlideList& slides) {
  constexpr int32_t kBeforeFirst = 255;
  return std::ranges::all_of(slides,
                             [](const ListedSlide& each) { return each.slide.id == kBeforeFirst + each.slide.index; });
}

constexpr ptrdiff_t kNone = -1;

/// How many of a slide's two neighbours have the same texts as those of the former one. The ends are neighbours, too.
int commonNeighbours(const SlideList& slides, ptrdiff_t place, const SlideList& former, ptrdiff_t own) {
  const auto textAt = [](const SlideList& list, ptrdiff_t index) {
    return index >= 0 && index < std::ssize(list) ? std::optional(list[index].text) : std::nullopt;
  };
  return int{textAt(slides, place - 1) == textAt(former, own - 1)} +
         int{textAt(slides, place + 1) == textAt(former, own + 1)};
}

/// For each former slide, the place where its text is now. Where several have one text, such as the title of a journey
/// above each of its photos, their pictures tell, or else the slides around them, as with an agenda that is shown again
/// and again, or else their order.
std::vector<ptrdiff_t> placesOfTexts(const SlideList& slides, const SlideList& former) {
  std::vector<ptrdiff_t> places(former.size(), kNone);
  std::vector<bool> isTaken(slides.size());
  const auto takePlaces = [&](auto isSame) {
    for (const int neighbours : {2, 1, 0}) {
      for (ptrdiff_t i = 0; i < std::ssize(former); ++i) {
        ptrdiff_t place = places[i] == kNone ? 0 : std::ssize(slides);
        while (place < std::ssize(slides) && (isTaken[place] || !isSame(slides[place], former[i]) ||
                                              commonNeighbours(slides, place, former, i) < neighbours)) {
          ++place;
        }
        if (place == std::ssize(slides)) continue;
        places[i] = place;
        isTaken[place] = true;
      }
    }
  };
  if (std::ranges::any_of(former, [](const ListedSlide& each) { return each.pictures != 0; })) {
    takePlaces([](const ListedSlide& slide, const ListedSlide& before) {
      return slide.text == before.text && slide.pictures == before.pictures;
    });
  }
  // Programs have digests of their own for pictures. Where these are the same, another picture is another slide.
  std::set<int32_t> told;
  for (size_t i = 0; i < former.size(); ++i) {
    if (places[i] != kNone && former[i].pictures != 0) told.insert(former[i].text);
  }
  takePlaces([&](const ListedSlide& slide, const ListedSlide& before) {
    return slide.text == before.text && !told.contains(slide.text);
  });
  return places;
}

/// Gives edited slides their places by something that has stayed, and that no other slide has.
void placeByRest(const SlideList& slides, const SlideList& former, int32_t ListedSlide::*rest,
                 std::vector<ptrdiff_t>& places) {
  for (size_t i = 0; i < former.size(); ++i) {
    const int32_t known = former[i].*rest;
    if (places[i] != kNone || known == 0 || std::ranges::count(former, known, rest) != 1 ||
        std::ranges::count(slides, known, rest) != 1) {
      continue;
    }
    const ptrdiff_t place = std::ranges::find(slides, known, rest) - slides.begin();
    if (std::ranges::find(places, place) == places.end()) places[i] = place;
  }
}

/// The same for titles that several slides have, such as "Results", if as many have them as before, and each still lies
/// between the slides that are known again. Elsewhere, it's likelier a new one instead of one that has gone.
void placeBySharedTitles(const SlideList& slides, const SlideList& former, std::vector<ptrdiff_t>& places) {
  const auto placesOf = [](const SlideList& list, const ListedSlide& slide) {
    std::vector<ptrdiff_t> found;
    for (ptrdiff_t i = 0; i < std::ssize(list); ++i) {
      if (list[i].title == slide.title && list[i].photo == slide.photo) found.push_back(i);
    }
    return found;
  };
  for (size_t i = 0; i < former.size(); ++i) {
    if (places[i] != kNone || former[i].title == 0) continue;
    const auto before = placesOf(former, former[i]);
    const auto present = placesOf(slides, former[i]);
    const auto isInOrder = [&](ptrdiff_t own, ptrdiff_t place) {
      if (places[own] != kNone) return places[own] == place;
      return std::ranges::all_of(std::views::iota(ptrdiff_t{0}, std::ssize(places)), [&](ptrdiff_t other) {
        return places[other] == kNone || (other < own ? places[other] < place : places[other] > place);
      });
    };
    if (!std::ranges::equal(before, present, isInOrder)) continue;
    for (size_t each = 0; each < before.size(); ++each) places[before[each]] = present[each];
  }
}

/// Gives slides whose texts have changed the places behind or before their former neighbours. Those side by side are
/// taken at once, so that none gets the place of another, and left alone where some of them must have gone, or new ones
/// have come between them. New ones hardly come before the title. A new text elsewhere may as well be that of a new
/// slide, and so may a new title with a new photo in the same place.
void placeChanged(const SlideList& slides, const SlideList& former, bool ofText, std::vector<ptrdiff_t>& places) {
  const ptrdiff_t count = std::ssize(places);
  const auto isOpen = [&](ptrdiff_t i) { return places[i] == kNone && isOfText(former[i].text) == ofText; };
  const auto isFree = [&](ptrdiff_t place) {
    return place >= 0 && place < std::ssize(slides) && isOfText(slides[place].text) == ofText &&
           std::ranges::find(places, place) == places.end();
  };
  // Where none is known again, another program may have its own digests.
  const bool knowsPhotos = std::ranges::any_of(former, [&](const ListedSlide& each) {
    return each.photo != 0 && std::ranges::count(slides, each.photo, &ListedSlide::photo) > 0;
  });
  const auto isOther = [&](const ListedSlide& slide, const ListedSlide& before) {
    return knowsPhotos && slide.photo != 0 && before.photo != 0 && slide.photo != before.photo &&
           slide.title != before.title;
  };
  for (ptrdiff_t start = 0, end = 0; start < count; start = std::max(end, start + 1)) {
    for (end = start; end < count && isOpen(end);) ++end;
    const ptrdiff_t before = start == 0 ? -1 : places[start - 1];
    const ptrdiff_t behind = end == count ? std::ssize(slides) : places[end];
    if (before != kNone) {
      const auto between = std::views::iota(before + 1, std::max(behind, before + 1));
      if (std::ranges::count_if(between, isFree) > end - start) continue;
    }
    const auto take = [&](ptrdiff_t first) {
      for (ptrdiff_t i = start; i < end; ++i) {
        if (!isFree(first + i - start)) return false;
      }
      for (ptrdiff_t i = start; i < end; ++i) {
        if (!isOther(slides[first + i - start], former[i])) places[i] = first + i - start;
      }
      return true;
    };
    const bool isPlaced = (start == 0 || before != kNone) && take(before + 1);
    if (!isPlaced && behind != kNone) take(behind - (end - start));
  }
}

ptrdiff_t placeOfCounted(const SlideList& slides, const SlideList& former, ptrdiff_t own) {
  auto places = placesOfTexts(slides, former);
  bool knowsPictures = false;
  for (size_t i = 0; i < places.size(); ++i) {
    const bool isBlank = static_cast<uint32_t>(former[i].text) == (kNothing & ~kOfText);
    knowsPictures |= places[i] != kNone && !isOfText(former[i].text) && !isBlank;
  }
  placeByRest(slides, former, &ListedSlide::body, places);
  placeByRest(slides, former, &ListedSlide::title, places);
  placeByRest(slides, former, &ListedSlide::photo, places);
  placeBySharedTitles(slides, former, places);
  placeChanged(slides, former, true, places);
  if (!knowsPictures) placeChanged(slides, former, false, places);
  return places[own];
}

/// Whether another presentation has taken the place: one of another length, with other titles, texts and photos.
/// Without texts, nothing can be told. A single slide may have been edited.
bool isOtherDeck(const SlideList& slides, const SlideList& former) {
  const auto hasText = [](const ListedSlide& each) { return isOfText(each.text); };
  if (former.size() < 2 || former.size() == slides.size() || std::ranges::none_of(former, hasText) ||
      std::ranges::none_of(slides, hasText)) {
    return false;
  }
  std::set<int32_t> known;
  for (const ListedSlide& each : former)
    known.insert({hasText(each) ? each.text : 0, each.title, each.body, each.photo});
  known.erase(0);
  return std::ranges::none_of(slides, [&](const ListedSlide& each) {
    return known.contains(each.text) || known.contains(each.title) || known.contains(each.body) ||
           known.contains(each.photo);
  });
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

std::optional<CSlide> findSlide(const SlideList& slides, CSlide former, const SlideList& before) {
  const ptrdiff_t own = former.index - 1;
  const bool knowsText = own >= 0 && own < std::ssize(before);
  if (isOtherDeck(slides, before)) return std::nullopt;
  if (areCounted(slides)) {
    const ptrdiff_t inPlace = own < std::ssize(slides) ? own : kNone;
    const ptrdiff_t place = knowsText ? placeOfCounted(slides, before, own) : inPlace;
    return place >= 0 ? std::optional(slides[place].slide) : std::nullopt;
  }

  // Among several of one text, such as slides with nothing but a picture, the number tells.
  const auto sameNumber = std::ranges::find(slides, former.id, [](const ListedSlide& each) { return each.slide.id; });
  const bool hasNumber = sameNumber != slides.end();
  if (hasNumber && (!knowsText || sameNumber->text == before[own].text)) return sameNumber->slide;
  const auto placeOfOnly = [&](int32_t text) {
    const auto found = std::ranges::find(slides, text, &ListedSlide::text);
    const bool isOnly = std::ranges::count(slides, text, &ListedSlide::text) == 1 &&
                        std::ranges::count(before, text, &ListedSlide::text) == 1;
    return isOnly ? found : slides.end();
  };
  const auto sameText = knowsText ? placeOfOnly(before[own].text) : slides.end();
  if (sameText != slides.end()) return sameText->slide;
  return hasNumber && placeOfOnly(sameNumber->text) == slides.end() ? std::optional(sameNumber->slide) : std::nullopt;
}

std::optional<CSlide> findSlideOfText(const SlideList& slides, CSlide former, const SlideList& before) {
  const ptrdiff_t own = former.index - 1;
  if (own < 0 || own >= std::ssize(before)) return std::nullopt;
  const ptrdiff_t place = placesOfTexts(slides, before)[own];
  return place != kNone ? std::optional(slides[place].slide) : std::nullopt;
}
