/*
 * Reads collation tables from resource files and replaces characters by their weights. A file
 * lists runs of characters, which parse() checks and spreads over a table with one weight for each
 * 16-bit unit, so that folding is a plain lookup. loadSortMap() keeps one table for each language
 * and hands out pointers that stay valid.
 */
#include "engine/storage/index/sort_map.h"

#include <map>
#include <mutex>
#include <numeric>

#include "base/language/language.h"
#include "base/resources/module_resources.h"
#include "base/resources/resource_files.h"
#include "engine/storage/io/bytes.h"
#include "engine/storage/io/guarded.h"
#include "platform/system/file.h"

using namespace storage;

namespace {

constexpr char kFileName[] = "SortPrimary.smap";
constexpr std::array<uint8_t, 8> kSignature = {'s', 'm', 'a', 'p', 0, 0, 0, 1};
constexpr size_t kCountAt = 8, kEntriesAt = 12, kEntrySize = 4;
constexpr uint32_t kUnmapped = 0xFFFF;
// Room for one run for each of the 65536 units: 12 + 4 * 65536 = 262156 bytes.
constexpr uint64_t kLargestFile = kEntriesAt + kEntrySize * (kUnmapped + 1);

std::optional<ResourceFile> findSortMap(uint8_t language) {
  return findResourceFile(kFileName, GetModuleRsrcFile()->module, language);
}

// Language 0 is the neutral order, which must not follow the language that happens to be in force.
std::unique_ptr<SortMap> readSortMap(uint8_t language) {
  const auto found = findSortMap(language == kLanguageNone ? uint8_t{kLanguageEnglish} : language);
  if (!found) return nullptr;
  const std::optional<std::string> file = platform::readFile(found->path.toUtf8(), kLargestFile);
  return file ? SortMap::parse({reinterpret_cast<const uint8_t*>(file->data()), file->size()}) : nullptr;
}

}  // namespace

std::unique_ptr<SortMap> SortMap::parse(std::span<const uint8_t> file) {
  // At least one run is required, which also makes the reads of signature and count stay inside
  // the file.
  if (file.size() < kEntriesAt + kEntrySize || !std::ranges::equal(file.first(kSignature.size()), kSignature)) {
    return nullptr;
  }
  // Held in 64 bits so that the size worked out from a huge count cannot wrap round and match.
  const uint64_t count = load<uint32_t>(&file[kCountAt], std::endian::big);
  if (file.size() != kEntriesAt + count * kEntrySize) return nullptr;
  const auto firstOf = [&](size_t run) -> uint32_t {
    // A made-up run at 65536 ends the last real one, so the loop needs no special case.
    return run == count ? kUnmapped + 1 : load<uint16_t>(&file[kEntriesAt + run * kEntrySize], std::endian::big);
  };

  auto map = std::make_unique<SortMap>();
  std::iota(map->weights_.begin(), map->weights_.end(), char16_t{0});
  for (size_t run = 0; run < count; ++run) {
    // Runs must strictly ascend, or the range filled below would be empty or run backwards.
    if (firstOf(run) >= firstOf(run + 1)) return nullptr;
    const char16_t weight = load<uint16_t>(&file[kEntriesAt + run * kEntrySize + sizeof(uint16_t)], std::endian::big);
    // Weights rise by one along a run. A run at 0x61 with weight 0x41 gives 0x62 the weight 0x42,
    // and so on up to the next run.
    std::iota(map->weights_.begin() + firstOf(run), map->weights_.begin() + firstOf(run + 1), weight);
  }
  // The last run has reached this unit too, so its own code is put back afterwards.
  map->weights_[kUnmapped] = kUnmapped;
  return map;
}

const SortMap* loadSortMap(uint8_t language) {
  static std::mutex lock;
  static auto& maps = *new std::map<uint8_t, std::unique_ptr<SortMap>>;  // outlives every index
  // Held during loading as well, so two threads cannot both fill the same entry.
  const std::scoped_lock guard(lock);
  std::unique_ptr<SortMap>& map = maps[language];
  // A failed load leaves null behind, so the next call tries again and reports again.
  if (!map) map = readSortMap(language);
  if (!map) report(StorageError(Fault::kBadSortMap, kFileName));
  return map.get();
}

std::u16string foldText(std::u16string_view text, const SortMap* map) {
  std::u16string folded(text);
  // Works unit by unit, so the folded text keeps its length and positions.
  if (map) std::ranges::transform(folded, folded.begin(), [&](char16_t unit) { return map->weightOf(unit); });
  return folded;
}

std::vector<uint8_t> listSortMapLanguages() {
  std::vector<uint8_t> languages;
  for (uint8_t language = kLanguageEnglish; language <= kLanguageSami; ++language) {
    const auto found = findSortMap(language);
    // A file that was found, but not at first, does not count as the language's own.
    if (found && found->foundAtFirst) languages.push_back(language);
  }
  return languages;
}
