#include "plugins/stores/slides/slide_ids.h"

#include <map>

#include "base/error/error.h"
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
  std::map<int32_t, int32_t> renamed;
  for (size_t i = 0; i < slides.size(); ++i) renamed[slides[i].id] = wanted[i];
  const auto notes = reader->GetSlideIDsOfNotes();
  bool isWritten = document != nullptr;
  for (size_t i = 0; isWritten && i < slides.size(); ++i) isWritten = write(slides[i], wanted[i]);
  for (size_t i = 0; isWritten && i < notes.size(); ++i) {
    const auto owner = renamed.find(notes[i].id);
    isWritten = owner == renamed.end() || write(notes[i], owner->second);
  }
  return isWritten;
}
