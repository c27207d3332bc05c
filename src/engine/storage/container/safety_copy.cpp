/*
 * Turns the copy into pages that can stand alone, and back. The three parts are joined, cut into
 * equal shares and given a head with mark, generation, index and sizes, so that a scan of the file
 * can find the pages without any maps. find() groups what it meets by generation and tries the
 * newest first; assemble() puts the pages of one in order, and decode() has the last word on
 * whether they are a whole copy.
 */
#include "engine/storage/container/safety_copy.h"

#include <array>
#include <map>

#include "engine/storage/io/state_mark.h"

namespace storage {
namespace {

constexpr uint32_t kMark = 0x3143434B;  // "KCC1"
constexpr size_t kChecksumSize = 4;
constexpr size_t kMarkAt = 4, kGenerationAt = 8, kPageAt = 16, kPagesAt = 20, kHeaderSizeAt = 24,
                 kDefinitionsSizeAt = 28, kSettingsSizeAt = 32;
constexpr size_t kDataAt = 36;
constexpr size_t kDataSize = kPageSize - kDataAt;

bool isIntact(Bytes page) { return load<uint32_t>(&page[0]) == checksum(page.subspan(kChecksumSize)); }

/// The pages of one generation, by their place in the copy. A move can have left a second one behind.
using Places = std::multimap<uint32_t, uint32_t>;

// The multimap yields the pages by index. A gap makes all later ones fall away, and decode() then
// refuses the rest because the number of pages differs from the stated one.
std::optional<SafetyCopy> assemble(const JournaledFile& file, const Places& places) {
  std::vector<uint8_t> pages;
  std::vector<uint8_t> page(kPageSize);
  for (const auto& [index, place] : places) {
    // The size so far tells which index is due: after two good pages that is 2. A second page with
    // index 1 is passed over, but gets its turn if the first one was not intact.
    if (pages.size() != uint64_t{index} * kPageSize) continue;
    file.read(uint64_t{place} * kPageSize, page);
    if (isIntact(page)) pages.insert(pages.end(), page.begin(), page.end());
  }
  return SafetyCopy::decode(pages);
}

}  // namespace

// Looks at the mark alone, so the first bytes of a page are enough; whether the page is intact is
// a separate question.
bool SafetyCopy::isPageOfOne(Bytes page) { return load<uint32_t>(&page[kMarkAt]) == kMark; }

uint32_t SafetyCopy::pagesNeeded() const {
  // Room for a StateMark is kept free behind the content, because the last page may have to carry
  // one at its end.
  const size_t size = headerArea.size() + definitions.size() + settings.size() + StateMark::kSizeAtEnd;
  return static_cast<uint32_t>(divideUp(size, kDataSize));
}

std::vector<uint8_t> SafetyCopy::encode(uint32_t pages) const {
  std::vector<uint8_t> data(headerArea);
  data.insert(data.end(), definitions.begin(), definitions.end());
  data.insert(data.end(), settings.begin(), settings.end());
  // Pads with zeros up to the last page. `pages` must be at least pagesNeeded(), or this would cut
  // off content.
  data.resize(pages * kDataSize);
  std::vector<uint8_t> encoded(uint64_t{pages} * kPageSize);
  for (uint32_t index = 0; index < pages; ++index) {
    const MutableBytes page = MutableBytes(encoded).subspan(uint64_t{index} * kPageSize, kPageSize);
    store(&page[kMarkAt], kMark);
    store(&page[kGenerationAt], generation);
    store(&page[kPageAt], index);
    store(&page[kPagesAt], pages);
    store(&page[kHeaderSizeAt], static_cast<uint32_t>(headerArea.size()));
    store(&page[kDefinitionsSizeAt], static_cast<uint32_t>(definitions.size()));
    store(&page[kSettingsSizeAt], static_cast<uint32_t>(settings.size()));
    std::memcpy(&page[kDataAt], &data[index * kDataSize], kDataSize);
    // Comes last, as it covers all that was stored in the page before.
    store(&page[0], checksum(page.subspan(kChecksumSize)));
  }
  return encoded;
}

std::optional<SafetyCopy> SafetyCopy::decode(Bytes pages) {
  if (pages.empty()) return std::nullopt;
  SafetyCopy copy{load<uint64_t>(&pages[kGenerationAt]), {}, {}, {}};
  // The sizes are widened to 64 bits so that their sum cannot overflow. They come from a page not
  // yet checked, but are used for cutting only after the loop has found every page intact.
  const uint64_t headerSize = load<uint32_t>(&pages[kHeaderSizeAt]);
  const uint64_t definitionsSize = load<uint32_t>(&pages[kDefinitionsSizeAt]);
  const uint64_t settingsSize = load<uint32_t>(&pages[kSettingsSizeAt]);
  const uint64_t count = pages.size() / kPageSize;
  if (load<uint32_t>(&pages[kPagesAt]) != count || headerSize + definitionsSize + settingsSize > count * kDataSize)
    return std::nullopt;

  std::vector<uint8_t> data;
  data.reserve(count * kDataSize);
  for (uint32_t index = 0; index < count; ++index) {
    const Bytes page = pages.subspan(uint64_t{index} * kPageSize, kPageSize);
    // An equal generation on all pages rules out a mixture of an old and a new copy, as an
    // interrupted update can leave.
    if (!isPageOfOne(page) || !isIntact(page) || load<uint32_t>(&page[kPageAt]) != index ||
        load<uint64_t>(&page[kGenerationAt]) != copy.generation) {
      return std::nullopt;
    }
    data.insert(data.end(), page.begin() + kDataAt, page.end());
  }
  const auto definitionsAt = data.begin() + headerSize;
  const auto settingsAt = definitionsAt + definitionsSize;
  copy.headerArea.assign(data.begin(), definitionsAt);
  copy.definitions.assign(definitionsAt, settingsAt);
  copy.settings.assign(settingsAt, settingsAt + settingsSize);
  return copy;
}

std::optional<SafetyCopy> SafetyCopy::find(const JournaledFile& file) {
  // Sorted from the highest generation down, so the first that can be assembled is the newest
  // whole one.
  std::map<uint64_t, Places, std::greater<>> generations;
  std::array<uint8_t, kDataAt> head;
  const auto count = static_cast<uint32_t>(file.size() / kPageSize);
  // Page 0 belongs to the header area. Only the head of each page is read, and a page that bears
  // the mark by chance fails later in decode().
  for (uint32_t page = 1; page < count; ++page) {
    file.read(uint64_t{page} * kPageSize, head);
    if (isPageOfOne(head))
      generations[load<uint64_t>(&head[kGenerationAt])].emplace(load<uint32_t>(&head[kPageAt]), page);
  }
  for (const auto& [generation, places] : generations) {
    if (std::optional<SafetyCopy> copy = assemble(file, places)) return copy;
  }
  return std::nullopt;
}

}  // namespace storage
