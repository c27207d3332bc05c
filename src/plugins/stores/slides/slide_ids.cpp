#include "plugins/stores/slides/slide_ids.h"

#include <algorithm>
#include <map>

#include "base/bytes/byte_order.h"
#include "base/error/error.h"
#include "base/text/number_text.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "plugins/sdk/compound/struct_storage.h"
#include "plugins/sdk/presentation/powerpoint_reader.h"

namespace {

/// Of the slide in a presentation that has none, since LibreOffice has no empty ones.
constexpr int32_t kPlaceholder = 0x7FFFFFFF;

std::optional<CMSPowerPointReader> open(IUnknown* presentation) {
  if (!presentation || !StructStgIsStorage(presentation)) return std::nullopt;
  const auto storage = CStructStorage::Open(presentation);
  return storage ? CMSPowerPointReader::Open(*storage) : std::nullopt;
}

using NewIDs = std::map<int32_t, int32_t>;

bool writeAt(IDataStream* stream, uint64_t position, ByteSpan bytes) {
  return SUCCEEDED(stream->setPosition(position)) && SUCCEEDED(stream->write(bytes.data(), bytes.size()));
}

/// As long as before. Only the id counts, so the title at the end gives or takes the room.
std::u16string withNewID(const std::u16string& link, const NewIDs& renamed) {
  const size_t end = std::min(link.find(u','), link.size());
  const auto id = renamed.find(text::parseInteger(CXString(link.substr(0, end)).toUtf8()));
  if (id == renamed.end()) return link;
  std::u16string result = CXString::formatted(u"%d", id->second).release() + link.substr(end);
  result.resize(link.size(), u' ');
  return result;
}

/// Links between slides stand in the document, where PowerPoint looks, and in the same order among the properties,
/// where LibreOffice does.
bool renameLinks(const CStructStorage& storage, IDataStream* document,
                 std::span<const CMSPowerPointReader::SlideLink> links, const NewIDs& renamed) {
  const auto properties = links.empty() ? nullptr : storage.OpenStream(u"\u0005DocumentSummaryInformation", true);
  const auto copies = properties ? streams::readAll(properties) : std::nullopt;
  size_t next = 0;
  for (const auto& [text, position] : links) {
    const std::u16string link = withNewID(text, renamed);
    if (!writeAt(document, position, bytesOf(link))) return false;
    if (!copies) continue;
    const auto found = std::ranges::search(std::span(*copies).subspan(next), bytesOf(text + u'\0'));
    if (found.empty()) continue;
    const size_t at = found.data() - copies->data();
    if (!writeAt(properties, at, bytesOf(link))) return false;
    next = at + found.size();
  }
  return true;
}

}  // namespace

std::optional<std::vector<int32_t>> readSlideIDs(IUnknown* presentation) {
  auto reader = open(presentation);
  if (!reader) return std::nullopt;
  std::vector<int32_t> ids;
  for (const auto& slide : reader->GetSlideIDs()) ids.push_back(slide.id);
  if (ids.size() == 1 && ids.front() == kPlaceholder) ids.clear();
  return ids;
}

bool hasMediaOfPowerPoint(IUnknown* presentation) {
  const ErrorSilencer silence;
  auto reader = open(presentation);
  return reader && reader->HasMediaOfPowerPoint();
}

bool writeSlideIDs(const std::string& path, std::span<const int32_t> ids) {
  const ErrorSilencer silence;
  const std::span<const int32_t> wanted = ids.empty() ? std::span(&kPlaceholder, 1) : ids;
  const auto file = openFileStream(path, StreamMode::kWrite);
  auto reader = open(file);
  const auto slides = reader ? reader->GetSlideIDs() : std::vector<CMSPowerPointReader::SlideID>();
  if (slides.size() != wanted.size()) return false;

  const auto storage = CStructStorage::Open(file, StructMode::kWrite);
  const auto document = storage ? storage->OpenStream(u"PowerPoint Document", true) : nullptr;
  const auto write = [&](const CMSPowerPointReader::SlideID& place, int32_t id) {
    return SUCCEEDED(document->setPosition(place.position)) && SUCCEEDED(document->write(&id, sizeof id));
  };
  NewIDs renamed;
  for (size_t i = 0; i < slides.size(); ++i) renamed[slides[i].id] = wanted[i];
  auto others = reader->GetSlideIDsOfNotes();
  std::ranges::copy(reader->GetSlideIDsOfShows(), std::back_inserter(others));
  const auto links = reader->GetSlideLinks();
  bool isWritten = document != nullptr;
  for (size_t i = 0; isWritten && i < slides.size(); ++i) isWritten = write(slides[i], wanted[i]);
  for (size_t i = 0; isWritten && i < others.size(); ++i) {
    const auto id = renamed.find(others[i].id);
    isWritten = id == renamed.end() || write(others[i], id->second);
  }
  return isWritten && renameLinks(*storage, document, links, renamed);
}
