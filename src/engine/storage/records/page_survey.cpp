#include "engine/storage/records/page_survey.h"

#include <array>
#include <map>
#include <unordered_map>

#include "engine/storage/container/safety_copy.h"
#include "engine/storage/container/super_page.h"
#include "engine/storage/records/record_store.h"

namespace storage {
namespace {

using Page = std::array<uint8_t, kPageSize>;
using Pages = std::vector<uint32_t>;

constexpr uint32_t kNoBlock = 0;
constexpr uint32_t kNoRecords = UINT32_MAX;

struct BlockHeader {
  uint32_t self;
  uint32_t state;
  uint32_t checksum;
  int32_t id;
  uint32_t length;

  uint64_t size() const { return uint64_t{Block::kHeaderSize} + length; }
  bool isPlausible() const {
    const auto kind = static_cast<BlockState>(state);
    if (length > BlockFile::kLargestLength) return false;
    return kind == BlockState::kFree || ((kind == BlockState::kLive || kind == BlockState::kRecoverable) && length > 0);
  }
};

BlockHeader blockHeaderAt(const uint8_t* bytes, std::endian order) {
  const auto word = [&](size_t index) { return load<uint32_t>(bytes + index * sizeof(uint32_t), order); };
  return {word(0), word(1), word(2), static_cast<int32_t>(word(3)), word(4)};
}

/// The blocks of one record file, from its first page on.
struct Chain {
  Pages pages;
  uint64_t lastBlock = 0;
  uint64_t end = BlockFile::kFirstBlock;
  uint64_t liveBytes = 0;

  bool isThatOf(const RecordStore::IndexNote& index) const { return end == index.end && liveBytes == index.liveBytes; }
};

class Survey {
 public:
  Survey(const JournaledFile& file, CPageMaps::Format format, const CPageMaps& known)
      : file_(file),
        order_(format.order),
        hasWideMaps_(format.wideEntries),
        firstBlocks_(file.size() / kPageSize, kNoBlock) {
    listSuccessors(format, known);
    Page page;
    for (uint32_t number = 1; number < firstBlocks_.size(); ++number) {
      file_.read(uint64_t{number} * kPageSize, page);
      if (const auto index = RecordStore::readIndexNote(Bytes(page).first(kBlockSize))) indexes_.push_back(*index);
      if (isEmptyRecordFile(page)) starts_.push_back(number);
      firstBlocks_[number] = belongsElsewhere(page) ? kNoRecords : firstBlockIn(page);
      if (firstBlocks_[number] == BlockFile::kFirstBlock) starts_.push_back(number);
      if (firstBlocks_[number] != kNoBlock && firstBlocks_[number] != kNoRecords)
        pagesByBlock_.emplace(firstBlocks_[number], number);
    }
  }

  /// The pages of each record file that one of its indexes vouches for.
  std::map<int32_t, Pages> recordFiles(const CPageMaps& known) const {
    std::map<int32_t, Pages> files;
    // What people have stored can look like the beginning of a block. So pages are only put together where the blocks
    // don't follow one another through those that are known.
    for (const RecordStore::IndexNote& index : indexes_) {
      if (known.length(index.owner) <= 0) continue;
      Chain chain = follow({known.map(index.owner)});
      if (chain.isThatOf(index)) files.emplace(index.owner, std::move(chain.pages));
    }
    std::vector<Chain> chains;
    for (const uint32_t start : starts_) chains.push_back(follow({{start}}));
    for (const RecordStore::IndexNote& index : indexes_) {
      const auto chain = std::ranges::find_if(chains, [&](const Chain& one) { return one.isThatOf(index); });
      if (chain == chains.end() || files.contains(index.owner)) continue;
      files.emplace(index.owner, std::move(chain->pages));
      chains.erase(chain);
    }
    // Without the definitions nobody could use the others.
    if (files.contains(CSuperPage::kDefinitionsFile)) addDamagedFiles(known, std::move(chains), files);
    return files;
  }

  /// The checksums of each format are others.
  bool hasSoundRecord(const Pages& pages) const {
    const Chain chain{pages};
    for (uint64_t offset = BlockFile::kFirstBlock; offset < pages.size() * uint64_t{kPageSize};) {
      const BlockHeader block = headerAt(chain, offset);
      if (block.self != static_cast<uint32_t>(offset) || !block.isPlausible()) break;
      if (static_cast<BlockState>(block.state) == BlockState::kLive && isSound(chain, offset)) return true;
      offset += block.size();
    }
    return false;
  }

 private:
  /// Free pages can hold older states of a file. Where the header area still has the page numbers, they tell which
  /// page was meant, even if the lengths of the files are lost. Where it has not, what was known of the files does.
  void listSuccessors(CPageMaps::Format format, const CPageMaps& known) {
    std::vector<uint8_t> area(uint64_t{CPageMaps::headerPagesFor(firstBlocks_.size(), format)} * kPageSize);
    file_.read(0, area);
    const CLFileMap pages = CPageMaps::entriesIn(area, format, firstBlocks_.size());
    for (size_t i = 1; i < pages.size(); ++i) successors_.emplace(pages[i - 1], pages[i]);
    std::erase_if(successors_, [](const auto& entry) { return entry.second == 0; });
    for (int32_t slot = CPageMaps::kFreeList + 1; slot < known.slotCount(); ++slot) {
      if (known.length(slot) <= 0) continue;
      const CLFileMap& map = known.map(slot);
      for (size_t i = 1; i < map.size(); ++i) successors_.emplace(map[i - 1], map[i]);
    }
  }

  static bool hasAllPages(const CPageMaps& known, const RecordStore::IndexNote& index) {
    return known.length(index.owner) >= static_cast<int64_t>(divideUp(index.end, kPageSize)) &&
           std::ranges::find(known.map(index.owner), 0u) == known.map(index.owner).end();
  }

  /// Of a file with damaged pages, what is left: the most of the records that its index tells of.
  void addDamagedFiles(const CPageMaps& known, std::vector<Chain> chains, std::map<int32_t, Pages>& files) const {
    std::vector<bool> taken(firstBlocks_.size());
    const auto take = [&](const Pages& pages) {
      for (const uint32_t page : pages) taken[page] = true;
    };
    for (const auto& [file, pages] : files) take(pages);
    chains.emplace_back();  // for one whose first page is damaged
    for (const RecordStore::IndexNote& index : indexes_) {
      if (files.contains(index.owner) || hasAllPages(known, index)) continue;
      Chain most;
      for (const Chain& chain : chains) {
        if (!chain.pages.empty() && taken[chain.pages.front()]) continue;
        Chain whole = followPastDamage(chain, index.end, taken);
        const bool mayBeIt = whole.end <= index.end && whole.liveBytes <= index.liveBytes;
        if (mayBeIt && whole.liveBytes > most.liveBytes) most = std::move(whole);
      }
      take(most.pages);
      if (!most.pages.empty()) files.emplace(index.owner, std::move(most.pages));
    }
  }

  bool follows(uint32_t page, uint32_t before) const {
    const auto successor = successors_.find(before);
    return successor != successors_.end() && successor->second == page;
  }

  static bool belongsElsewhere(const Page& page) {
    if (SafetyCopy::isPageOfOne(page)) return true;
    for (size_t at = 0; at < kPageSize; at += kBlockSize) {
      if (BTree::isNode(Bytes(page).subspan(at, kBlockSize))) return true;
    }
    return false;
  }

  uint32_t firstBlockIn(const Page& page) const {
    const uint64_t limit = file_.size();
    for (uint32_t at = 0; at + sizeof(uint32_t) <= kPageSize; ++at) {
      const auto self = load<uint32_t>(&page[at], order_);
      if (self % kPageSize != at || self == 0 || self >= limit) continue;
      if (at + Block::kHeaderSize > kPageSize) return self;
      const BlockHeader block = blockHeaderAt(&page[at], order_);
      if (!block.isPlausible() || self + block.size() > limit) continue;
      const uint64_t next = at + block.size();
      // Behind the last block of a file there are zeros.
      if (next + sizeof(uint32_t) > kPageSize) return self;
      const auto follower = load<uint32_t>(&page[next], order_);
      if (follower == self + block.size() || follower == 0) return self;
    }
    return kNoBlock;
  }

  bool isEmptyRecordFile(const Page& page) const {
    constexpr uint32_t kMostFiles = 4093;
    const BlockHeader words = blockHeaderAt(page.data(), order_);  // the file's header has as many words
    const auto indexFiles = {static_cast<uint32_t>(words.id), words.length};
    return (words.self & ~BlockFile::Header::kChanging) == 0 && words.checksum == 0 &&
           std::ranges::all_of(indexFiles, [](uint32_t file) { return file > 0 && file < kMostFiles; }) &&
           std::all_of(page.begin() + BlockFile::kFirstBlock, page.end(), [](uint8_t byte) { return byte == 0; });
  }

  void read(const Chain& chain, uint64_t offset, MutableBytes bytes) const {
    forEachPiece(offset, bytes, kPageSize, [&](uint32_t page, uint32_t inner, MutableBytes piece) {
      if (page < chain.pages.size()) file_.read(uint64_t{chain.pages[page]} * kPageSize + inner, piece);
    });
  }

  BlockHeader headerAt(const Chain& chain, uint64_t offset) const {
    std::array<uint8_t, Block::kHeaderSize> bytes{};
    read(chain, offset, bytes);
    return blockHeaderAt(bytes.data(), order_);
  }

  /// Of the pages that `fits` accepts, the next one behind the last of the chain: files mostly grow upwards.
  template <typename Fits>
  bool extend(Chain& chain, Fits fits) const {
    const auto count = static_cast<uint32_t>(firstBlocks_.size());
    const uint32_t last = chain.pages.empty() ? 0 : chain.pages.back();
    const auto successor = successors_.find(last);
    if (successor != successors_.end() && successor->second > 0 && successor->second < count &&
        fits(successor->second)) {
      chain.pages.push_back(successor->second);
      return true;
    }
    for (uint32_t step = 1; step < count; ++step) {
      const uint32_t page = (last + step) % count;
      if (page == 0 || !fits(page) || std::ranges::find(chain.pages, page) != chain.pages.end()) continue;
      chain.pages.push_back(page);
      return true;
    }
    return false;
  }

  /// Adds the page in which the block at `offset` begins.
  bool extendTo(Chain& chain, uint64_t offset) const {
    while (chain.pages.size() < offset / kPageSize) {  // only the middle of a long block lies there
      if (!extend(chain, [&](uint32_t page) { return firstBlocks_[page] == kNoBlock; })) return false;
    }
    if (chain.pages.size() > offset / kPageSize) return true;
    const auto [first, last] = pagesByBlock_.equal_range(static_cast<uint32_t>(offset));
    if (first == last) return false;
    const uint32_t before = chain.pages.back();
    const auto distance = [&](const auto& entry) {
      return follows(entry.second, before) ? 0 : entry.second - before;  // wraps for those in front
    };
    chain.pages.push_back(
        std::min_element(first, last, [&](const auto& a, const auto& b) { return distance(a) < distance(b); })->second);
    return true;
  }

  /// Adds the page into which the header of the block at `offset` runs over.
  bool extendWithRestOfHeader(Chain& chain, uint64_t offset) const {
    return extend(chain, [&](uint32_t page) {
      Chain longer = chain;
      longer.pages.push_back(page);
      const BlockHeader block = headerAt(longer, offset);
      if (block.self != static_cast<uint32_t>(offset) || !block.isPlausible()) return false;
      const uint64_t next = offset + block.size();
      const bool endsThere = next / kPageSize == chain.pages.size();
      return firstBlocks_[page] == (endsThere ? static_cast<uint32_t>(next) : kNoBlock) ||
             (endsThere && firstBlocks_[page] == kNoBlock);
    });
  }

  bool isSound(const Chain& chain, uint64_t offset) const {
    const BlockHeader block = headerAt(chain, offset);
    std::vector<uint8_t> data(block.length);
    read(chain, offset + Block::kHeaderSize, data);
    return block.checksum == BlockFile::checksumOf(hasWideMaps_, block.id, data);
  }

  bool completesLastBlock(Chain chain, uint32_t page) const {
    chain.pages.push_back(page);
    return isSound(chain, chain.lastBlock);
  }

  Chain follow(Chain chain) const {
    while (extendTo(chain, chain.end)) {
      const uint64_t headerEnd = chain.end + Block::kHeaderSize;
      if (headerEnd > chain.pages.size() * uint64_t{kPageSize}) {
        const auto self = headerAt(chain, chain.end).self;
        if (self != static_cast<uint32_t>(chain.end) && chain.end % kPageSize + sizeof self <= kPageSize) break;
        if (!extendWithRestOfHeader(chain, chain.end)) break;
      }
      const BlockHeader block = headerAt(chain, chain.end);
      if (block.self != static_cast<uint32_t>(chain.end) || !block.isPlausible()) break;
      if (static_cast<BlockState>(block.state) == BlockState::kLive) chain.liveBytes += block.size();
      chain.lastBlock = std::exchange(chain.end, chain.end + block.size());
    }
    // The last block may end in a page in which no other begins. Then its data tell which page that is.
    const uint64_t needed = divideUp(chain.end, kPageSize);
    while (chain.pages.size() < needed) {
      const bool isLast = chain.pages.size() + 1 == needed;
      const auto fits = [&](uint32_t page) {
        return firstBlocks_[page] == kNoBlock && (!isLast || completesLastBlock(chain, page));
      };
      if (!extend(chain, fits)) break;
    }
    return chain;
  }

  /// Goes on behind each damaged page, as the blocks of the others tell where they belong.
  Chain followPastDamage(Chain chain, uint64_t end, const std::vector<bool>& taken) const {
    while (chain.pages.size() < divideUp(end, kPageSize)) {
      const bool goesOn = extend(chain, [&](uint32_t page) {
        const uint32_t block = firstBlocks_[page];
        return block != kNoBlock && block != kNoRecords && block / kPageSize == chain.pages.size() && !taken[page];
      });
      if (goesOn) {
        chain.end = firstBlocks_[chain.pages.back()];
        chain = follow(std::move(chain));
      } else if (!extend(chain, [&](uint32_t page) { return firstBlocks_[page] == kNoBlock && !taken[page]; })) {
        break;
      }
    }
    return chain;
  }

  const JournaledFile& file_;
  const std::endian order_;
  const bool hasWideMaps_;
  std::vector<uint32_t> firstBlocks_;  ///< By page: the offset of the first block that begins in it.
  std::unordered_multimap<uint32_t, uint32_t> pagesByBlock_;
  Pages starts_;
  std::unordered_map<uint32_t, uint32_t> successors_;
  std::vector<RecordStore::IndexNote> indexes_;
};

RescuedHeader combine(const std::map<int32_t, Pages>& recordFiles, const CPageMaps& known, CPageMaps::Format format,
                      uint32_t pageCount) {
  const uint32_t headerPages = CPageMaps::headerPagesFor(pageCount, format);
  std::vector<bool> claimed(pageCount);
  RescuedHeader header{format, headerPages, {}};
  CPageMaps& maps = header.maps;
  maps.createFileAt(CPageMaps::kFreeList);
  const auto claim = [&](int32_t slot, const Pages& pages) {
    if (maps.length(slot) == CPageMaps::kVacant) maps.createFileAt(slot);
    for (const uint32_t page : pages) {
      if (page < headerPages || page >= pageCount || claimed[page]) continue;
      claimed[page] = true;
      maps.appendPage(slot, page);
    }
  };
  for (const auto& [slot, pages] : recordFiles) claim(slot, pages);
  for (int32_t slot = CPageMaps::kFreeList + 1; slot < known.slotCount(); ++slot) {
    if (known.length(slot) > 0 && !recordFiles.contains(slot)) claim(slot, known.map(slot));
  }
  for (uint32_t page = headerPages; page < pageCount; ++page) {
    if (!claimed[page]) maps.appendPage(CPageMaps::kFreeList, page);
  }
  return header;
}

}  // namespace

std::optional<RescuedHeader> surveyPages(const JournaledFile& file, bool wideMaps, const CPageMaps& known) {
  const auto pageCount = static_cast<uint32_t>(file.size() / kPageSize);
  // A damaged header may state the wrong format. The records themselves tell it.
  for (const bool isWide : {wideMaps, !wideMaps}) {
    for (const std::endian order : {std::endian::native, kForeignOrder}) {
      const Survey survey(file, {order, isWide}, known);
      const std::map<int32_t, Pages> recordFiles = survey.recordFiles(known);
      const auto definitions = recordFiles.find(CSuperPage::kDefinitionsFile);
      if (definitions != recordFiles.end() && survey.hasSoundRecord(definitions->second)) {
        return combine(recordFiles, known, {order, isWide}, pageCount);
      }
    }
  }
  return std::nullopt;
}

}  // namespace storage
