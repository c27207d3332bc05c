/*
 * Collects new slides for a presentation inside the shared SlideOffice and writes the file once,
 * in save. Each addition goes through open, which makes sure that the slides sent so far are still
 * there, and then through send, which appends it and picks its id. additions_ keeps the requests
 * so that they can be sent again, and slides_ keeps the ids that change writes into the saved
 * file. After save, additions_ is empty, so the next addition reads the file anew.
 */
#include "plugins/stores/slides/growing_deck.h"

#include <algorithm>
#include <atomic>
#include <mutex>

#include "base/file/path.h"

int32_t GrowingDeck::nextNumber() {
  static std::atomic<int32_t> last = 0;
  return ++last;
}

/// Makes sure that LibreOffice has the presentation with all that has been added. When it has ended meanwhile, or
/// another program has changed the file, the slides are added again.
bool GrowingDeck::open(SlideError error) {
  // The count must match exactly: after three additions only the answer "3" lets the deck go on.
  // With no additions yet, the ids are read from the file.
  if (!additions_.empty()) {
    const auto answer = SlideOffice::shared().ask("grown", {deck_.file(), number_});
    if (answer && answer.results == std::vector{std::to_string(additions_.size())}) return true;
  }
  const auto slides = deck_.slides(error);
  if (!slides) return false;
  slides_.clear();
  for (const CSlide& slide : *slides) slides_.push_back(slide.id);
  // The list is emptied first, because send appends to it and takes its size as the position. A
  // slide that can't be added again only clears isComplete_, which save returns.
  for (Addition& addition : std::exchange(additions_, {})) isComplete_ &= send(std::move(addition)).has_value();
  return true;
}

std::optional<CSlide> GrowingDeck::add(Addition addition) {
  return open(addition.error) ? send(std::move(addition)) : std::nullopt;
}

std::optional<CSlide> GrowingDeck::send(Addition addition) {
  constexpr int32_t kFirstID = 256;
  auto arguments = addition.arguments;
  arguments.emplace_back(deck_.file());
  arguments.emplace_back(number_);
  arguments.emplace_back(static_cast<int32_t>(additions_.size()));
  arguments.emplace_back(int32_t{slides_.empty()});  // Then it takes the place of the slide that doesn't count.
  const auto answer = SlideOffice::shared().ask(addition.request, std::move(arguments));
  if (!answer) {
    deck_.report(addition.error, answer.reason);
    return std::nullopt;
  }
  additions_.push_back(std::move(addition));
  // Ids 256, 300 and 258 give 301, so a new id is above those in use, and never below 256.
  slides_.push_back(slides_.empty() ? kFirstID : std::max(kFirstID, *std::ranges::max_element(slides_) + 1));
  return CSlide{slides_.back(), static_cast<int32_t>(slides_.size())};
}

std::optional<CSlide> GrowingDeck::CopySlide(int32_t slideID, const CXString& source) {
  constexpr auto kError = SlideError::kNotCopied;
  if (source == deck_.path_) {
    deck_.report(kError);
    return std::nullopt;
  }
  const auto all = CPowerPoint::Connect() ? CPowerPoint(source).slides(kError) : std::nullopt;
  if (!all) return std::nullopt;
  const auto found = slideID == 0 ? all->begin() : std::ranges::find(*all, slideID, &CSlide::id);
  if (found != all->end()) return add({kError, "copy", {nativePath(source), found->index}});
  fail(SlideError::kNotFound, source);
  return std::nullopt;
}

bool GrowingDeck::InsertPictureSlide(const tPictureSlideParams& parameters) {
  constexpr auto kError = SlideError::kNotPlaced;
  if (!size_) size_ = deck_.GetSlideSize();
  if (!size_) return false;
  const std::string picture = nativePath(parameters.picture);
  const auto measured = SlideOffice::shared().ask("measure", {picture});
  const auto size = sizeIn(measured);
  if (!size) return deck_.report(kError, measured.reason);
  const auto place = parameters.fit(*size_, *size);
  return add({kError, "place", {picture, place.left, place.top, place.width, place.height}}).has_value();
}

bool GrowingDeck::save() {
  static std::mutex saving;  // Two decks for one file would undo each other's work.
  const std::scoped_lock oneAtATime(saving);
  if (additions_.empty()) return isComplete_;
  const SlideError error = additions_.back().error;
  // Taken before open may read the ids, so that change notices a file that another program has
  // replaced since.
  const auto before = deck_.status();
  const bool isSaved = open(error) && deck_.change({error, "save", {deck_.file(), number_}, slides_, before});
  additions_.clear();
  return isSaved && isComplete_;
}
