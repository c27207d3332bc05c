/*
 * Reads slide ids straight from a presentation file, and leaves measuring, drawing and rewriting
 * to LibreOffice through SlideOffice. DeleteSlide and KeepFirstSlide take the status of the file
 * first, then its ids, and pass both to change. There LibreOffice writes a draft, the ids are put
 * back into it, and only then does it replace the file. Callers know slides by their ids, while
 * requests name them by their place, counted from 1.
 */
#include "plugins/stores/slides/powerpoint.h"

#include <algorithm>
#include <cerrno>

#include "base/file/file_error.h"
#include "base/file/path.h"
#include "base/text/number_text.h"
#include "base/text/url_escape.h"
#include "base/values/value_objects.h"
#include "platform/system/atomic_file.h"
#include "platform/system/process.h"
#include "platform/system/temporary.h"
#include "plugins/sdk/compound/struct_storage.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/presentation/powerpoint_reader.h"
#include "plugins/stores/slides/growing_deck.h"
#include "plugins/stores/slides/slide_ids.h"

namespace {

constexpr SlideSize kNewSlides{10, 7.5};

/// A file that LibreOffice is to write.
std::string emptyFile(platform::TemporaryFile& file) {
  // Closed here, since only the path is needed and another process does the writing.
  file.file().close();
  return file.path();
}

/// The copy may lie on another disk, and be too large for the memory. What another program has made of the file since
/// it had the state `before` stays.
bool replaceByCopy(const std::string& path, const std::string& source,
                   const std::optional<platform::FileStatus>& before) {
  auto input = platform::File::open(source, platform::FileAccess::kRead);
  platform::AtomicFile output(path, platform::FilePrivacy::kByUmask, platform::CopyDraft(path));
  std::vector<char> buffer(size_t{1} << 20);
  for (;;) {
    // A count of zero is the end of the input, and only there is the output committed. A failed
    // read or write returns before that.
    const auto count = input.read(buffer.data(), buffer.size());
    if (!count || !output.write(buffer.data(), *count)) return false;
    if (*count == 0) return before ? output.commitOver(*before) : output.commitAsNew();
  }
}

/// One side of the place: where the free room begins, how much there is, and which end the picture is at.
double align(double room, double before, double after, double length, int8_t end) {
  if (end == 1) return before;
  if (end == 2) return room - after - length;
  // With 10 of room, margins of 1 and 2 and a length of 4, this is (10 + 1 - 2 - 4) / 2 = 2.5, the
  // middle of the part from 1 to 8. A picture longer than that part reaches into the margins, and
  // is moved back if it would leave the slide.
  const double centred = std::max((room + before - after - length) / 2, 0.0);
  return centred + length > room ? room - length : centred;
}

}  // namespace

std::optional<SlideSize> sizeIn(const OfficeAnswer& answer) {
  // fit divides by these sides, so a zero, a negative number or an answer without exactly two
  // results gives no size.
  if (!answer || answer.results.size() != 2) return std::nullopt;
  const SlideSize size{text::parseDecimal(answer.results[0]), text::parseDecimal(answer.results[1])};
  return size.width > 0 && size.height > 0 ? std::optional(size) : std::nullopt;
}

tPictureSlideParams::Place tPictureSlideParams::fit(SlideSize slide, SlideSize picture) const {
  // Relative margins become inches here: 0.1 of a slide 10 wide is 1.
  const double unitX = relativeMargins ? slide.width : 1;
  const double unitY = relativeMargins ? slide.height : 1;
  const double before[] = {left * unitX, top * unitY};
  const double after[] = {right * unitX, bottom * unitY};
  const double ratioX = (slide.width - before[0] - after[0]) / picture.width;
  const double ratioY = (slide.height - before[1] - after[1]) / picture.height;

  double scale = 1;
  // A slide of 10 by 7.5 with margins of 1 leaves 8 by 5.5. A picture of 16 by 9 then has the
  // ratios 0.5 and 0.61, and the smaller one makes it 8 by 4.5. Enlarging needs both ratios above
  // 1, while shrinking needs just one below.
  if ((scaleDown && (ratioX < 1 || ratioY < 1)) || (scaleUp && ratioX > 1 && ratioY > 1)) {
    scale = std::min(ratioX, ratioY);
  } else {
    // It keeps its size, but leaves the slide at no side.
    const auto room = [](double all, int8_t end, double start, double finish) {
      return end == 1 ? all - start : end == 2 ? all - finish : all;
    };
    // A picture at one end has the slide less the margin at that end. A centred one has the whole
    // slide, because align lets it reach into the margins. The limit of 1 keeps it from growing.
    const double roomX = room(slide.width, horizontal, before[0], after[0]) / picture.width;
    const double roomY = room(slide.height, vertical, before[1], after[1]) / picture.height;
    scale = std::min({1.0, roomX, roomY});
  }
  // Margins that leave no room are no reason for a picture that cannot be seen.
  if (scale <= 0) scale = std::min({1.0, slide.width / picture.width, slide.height / picture.height});
  const double width = picture.width * scale;
  const double height = picture.height * scale;
  return {align(slide.width, before[0], after[0], width, horizontal),
          align(slide.height, before[1], after[1], height, vertical), width, height};
}

bool CPowerPoint::Connect() { return SlideOffice::isInstalled() || fail(SlideError::kNoLibreOffice); }

bool CPowerPoint::IsPowerPointDocument(IAssetAccess* asset, bool checkSignature) {
  // The length is given because the signature contains zero bytes, at which a string_view made
  // from the literal alone would end.
  constexpr std::string_view kOldSignature("\x0B\xAD\xDE\xED\x00\x00\x00\x03", 8);
  constexpr CLSID kClasses[] = {"64818D10-4F9B-11CF-86EA-00AA00B929E8"_guid,
                                "EA7BAE70-FB3B-11CD-A903-00AA00510EA3"_guid,
                                "00044851-0000-0000-C000-000000000046"_guid};
  const ErrorSilencer silence;
  const auto data = filter::openData(asset);
  if (!data) return false;
  // A file that isn't a compound one can pass only by the old signature, and only with
  // checkSignature. For a compound file, checkSignature makes the first bytes enough; otherwise
  // its root class decides.
  if (!filter::startsWith(data, kStructSignature)) return checkSignature && filter::startsWith(data, kOldSignature);
  if (checkSignature) return true;
  const auto id = StructStgGetRootCLSID(data);
  return id && std::ranges::find(kClasses, *id) != std::end(kClasses);
}

std::optional<std::vector<CSlide>> CPowerPoint::ReadSlides(IUnknown* presentation) {
  const ErrorSilencer silence;
  const auto ids = readSlideIDs(presentation);
  if (!ids) return std::nullopt;
  std::vector<CSlide> slides;
  // The index counts from 1 in the order of the ids, as the requests to SlideOffice use it.
  for (const int32_t id : *ids) slides.push_back({id, static_cast<int32_t>(slides.size()) + 1});
  return slides;
}

std::string CPowerPoint::file() const { return nativePath(path_); }

// The result turns into false, so a bool method can report and return in one step.
Failure CPowerPoint::report(SlideError error, const std::string& reason) const {
  return fail(error, reason.empty() ? path_ : path_ + CXString(": ") + CXString(reason));
}

std::optional<std::vector<CSlide>> CPowerPoint::slides(SlideError error) const {
  auto found = ReadSlides(openFileStream(path_));
  if (!found) report(error);
  return found;
}

std::optional<std::vector<CSlide>> CPowerPoint::ListSlides() const { return slides(SlideError::kNotListed); }

std::optional<int32_t> CPowerPoint::GetSlideCount() const {
  const auto found = slides(SlideError::kNotCounted);
  return found ? std::optional(static_cast<int32_t>(found->size())) : std::nullopt;
}

std::optional<int32_t> CPowerPoint::GetSlideIndex(int32_t slideID) const {
  const auto all = slides(SlideError::kNotFound);
  if (!all) return std::nullopt;
  const auto found = std::ranges::find(*all, slideID, &CSlide::id);
  if (found != all->end()) return found->index;
  report(SlideError::kNotFound);
  return std::nullopt;
}

std::optional<SlideSize> CPowerPoint::GetSlideSize() const {
  if (!Connect()) return std::nullopt;
  // Without a readable path the answer stays empty, so sizeIn gives nothing and the error is
  // reported all the same.
  const auto deck = SlideOffice::shared().readablePath(file());
  const auto answer = deck ? SlideOffice::shared().ask("size", {*deck}) : OfficeAnswer();
  if (const auto size = sizeIn(answer)) return size;
  report(SlideError::kNotMeasured, answer.reason);
  return std::nullopt;
}

bool CPowerPoint::ExportSlide(int32_t index, const std::string& image, uint32_t width) const {
  if (!Connect()) return false;
  const auto deck = SlideOffice::shared().readablePath(file());
  const auto answer =
      deck ? SlideOffice::shared().ask("draw", {*deck, index, image, static_cast<int32_t>(width)}) : OfficeAnswer();
  return answer || report(SlideError::kNotDrawn, answer.reason);
}

// The third slide becomes "#Slide%203". In the path itself a # or ? must be escaped, as it would
// end the path, and a % would be taken for the start of an escape.
bool CPowerPoint::ShowSlide(int32_t slideID) const {
  const auto index = Connect() ? GetSlideIndex(slideID) : std::nullopt;
  if (!index) return false;
  // The name of the slide, as an English LibreOffice knows it. Others show the first one.
  const std::string url = "file://" + EscapeSpecialChars(path_, " #%?") + "#Slide%20" + std::to_string(*index);
  return platform::startProgram({SlideOffice::starter(), "--view", url}) || report(SlideError::kNotShown);
}

// The slide keeps its id in the new presentation: LibreOffice writes the target with a number of
// its own, and writeSlideIDs then puts the old one back.
bool CPowerPoint::SaveSlideAs(int32_t slideID, const std::string& target) const {
  const auto all = Connect() ? slides(SlideError::kNotSaved) : std::nullopt;
  if (!all) return false;
  const auto found = std::ranges::find(*all, slideID, &CSlide::id);
  if (found == all->end()) return report(SlideError::kNotFound);
  const auto deck = SlideOffice::shared().readablePath(file());
  const auto answer = deck ? SlideOffice::shared().ask("extract", {*deck, found->index, target}) : OfficeAnswer();
  if (!answer) return report(SlideError::kNotSaved, answer.reason);
  return writeSlideIDs(target, {&slideID, 1}) || report(SlideError::kNotSaved);
}

/// LibreOffice numbers all slides anew whenever it saves. Their ids are put back, since catalogs know them by these.
bool CPowerPoint::change(const Change& change) const {
  platform::TemporaryFile draft("slides", ".ppt", SlideOffice::workFolder());
  auto arguments = change.arguments;
  arguments.emplace_back(emptyFile(draft));
  // One second for each slide that the presentation will have, so 300 slides give 300 seconds.
  const std::chrono::seconds patience(change.slides.size());
  const auto answer = SlideOffice::shared().ask(change.request, std::move(arguments), patience);
  if (!answer) return report(change.error, answer.reason);
  // The ids go into the draft before it takes the place of the file, so the file never has
  // LibreOffice's numbers in between.
  if (!writeSlideIDs(draft.path(), change.slides)) return report(change.error);
  if (!replaceByCopy(file(), draft.path(), change.before)) {
    // errno is read at once, before another call can change it. ESTALE is reported as a failed
    // file operation, and anything else as the caller's error with the system's reason.
    return errno == ESTALE ? failFileOperation(Error::kReadWriteFailed, path_)
                           : fail(change.error, path_, SystemError{errno});
  }
  // The file is already in place, so the answer to this doesn't change the result.
  SlideOffice::shared().ask("keep", {file()});
  return true;
}

bool CPowerPoint::CreatePresentation() const {
  const auto before = status();
  return Connect() && change({SlideError::kNotSaved, "create", {kNewSlides.width, kNewSlides.height}, {}, before});
}

bool CPowerPoint::DeleteSlide(int32_t slideID) const {
  // The status comes before the ids, so that a change which another program makes after this point
  // isn't overwritten.
  const auto before = status();
  const auto all = Connect() ? slides(SlideError::kNotDeleted) : std::nullopt;
  if (!all) return false;
  const auto found = std::ranges::find(*all, slideID, &CSlide::id);
  if (found == all->end()) return report(SlideError::kNotFound);
  // The request takes the first and the last place to remove. With the ids 256, 300 and 258,
  // deleting 300 removes 2 to 2 and leaves 256 and 258 for change to write.
  Change removal{SlideError::kNotDeleted, "remove", {file(), found->index, found->index}, {}, before};
  for (const CSlide& slide : *all) {
    if (slide.id != slideID) removal.slides.push_back(slide.id);
  }
  return change(removal);
}

bool CPowerPoint::KeepFirstSlide() const {
  const auto before = status();
  const auto all = Connect() ? slides(SlideError::kNotDeleted) : std::nullopt;
  if (!all) return false;
  // With one slide or none there is nothing to remove, and the file isn't written.
  if (all->size() < 2) return true;
  return change(
      {SlideError::kNotDeleted, "remove", {file(), 2, static_cast<int32_t>(all->size())}, {all->front().id}, before});
}

bool CPowerPoint::CopySlide(int32_t slideID, const CXString& source, CSlide* copy) const {
  GrowingDeck deck(path_);
  const auto added = deck.CopySlide(slideID, source);
  if (!added || !deck.save()) return false;
  // Filled in only once the slide is saved, so a failure leaves the caller's copy as it was.
  if (copy) *copy = *added;
  return true;
}
