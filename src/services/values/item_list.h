// Records in an order that follows no rule, such as the items of a multi-catalog collection. Inserting, removing and
// finding one item take about the same time in a list of a million as in a small one. Safe to call from any thread;
// each call is one step.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "services/values/row_history.h"

class ItemList {
 public:
  using Items = std::vector<tRecordRec>;
  static constexpr int32_t kNotFound = -1;

  /// Made before a catalog's records are read for `load`. While one lives, the list notes what comes and goes.
  class Reading {
   public:
    explicit Reading(ItemList& list);
    Reading(const Reading&) = delete;
    ~Reading();

   private:
    friend ItemList;
    ItemList& list_;
    uint64_t number_;
    uint64_t editsBefore_;
    size_t firstChange_;
  };

  int32_t count() const;
  std::optional<tRecordRec> at(int32_t position) const;
  /// Cut to what exists.
  Items range(int32_t first, int32_t count, uint64_t* version = nullptr) const;
  Items all() const;
  int32_t find(const tRecordRec& item);
  /// Differs after every change.
  uint64_t version() const;
  /// Differs after every change, and whenever `place` has found an item in its place.
  uint64_t placing() const;
  RowChanges changesSince(uint64_t version) const;
  /// The items that were in these rows at that version, in their present order and without those that have gone.
  /// Nothing when it is not known any more where they are. `load` may have replaced the list meanwhile, but once only.
  std::optional<Items> itemsOf(uint64_t version, std::span<const RowRange> rows) const;
  /// Where these are, in ascending order. Those that are not there are left out.
  std::vector<RowRange> rowsOf(std::span<const tRecordRec> items, uint64_t* version);

  /// Answers where the item is now: a position outside the list is its end, and an item that is there stays.
  int32_t insert(int32_t position, const tRecordRec& item);
  /// Appends those that are not there yet, and answers them.
  Items appendNew(std::span<const tRecordRec> items);
  /// Two that have become neighbours, as a rule because the item between them has gone.
  using Meeting = std::optional<std::pair<tRecordRec, tRecordRec>>;

  /// Answers where the item was.
  int32_t remove(const tRecordRec& item, Meeting* meeting = nullptr);
  /// The item ends up at `to`, or at the end.
  bool move(int32_t from, int32_t to);
  /// Puts items one after another beside one that stays: before it when the first has been behind it, or else after it.
  /// Those that have gone are left out. False, with nothing done, when the one that stays has gone.
  bool moveBeside(std::span<const tRecordRec> items, const tRecordRec& staying);

  struct Move {
    int32_t from = kNotFound;
    int32_t to = kNotFound;
    std::vector<Meeting> meetings;
  };
  /// Puts an item, which may be new, at a position among the others. Does nothing when `placing` has changed, if one is
  /// given: an item that stays where it is may have another value than when the position was looked for. Without one,
  /// the item's new neighbours may not suit it, and are among the meetings.
  std::optional<Move> place(const tRecordRec& item, int32_t position, std::optional<uint64_t> placing);
  bool areNeighbours(const tRecordRec& first, const tRecordRec& second);
  struct Step : RowStep {
    tRecordRec item;
  };
  /// Replaces a catalog's items by what has been read. Items that have gone since the reading began stay away. Those
  /// that have come and were not read, and those that `place` was called for, are answered: they are the caller's to
  /// place. A reading that began before one which has been loaded already is out of date, and changes nothing.
  ///
  /// With `steps`, the list is not replaced when it differs in little: these single steps change it, and are answered.
  Items load(const Reading& reading, int32_t catalogID, std::span<const int32_t> recordIDs,
             std::optional<std::vector<Step>>* steps = nullptr);
  /// Of the list before `load`. A search is no reason to look for them among what it has found.
  void forgetFormerRows();
  /// Whether `edit` has changed the list since the reading began. `load` with `steps` then does nothing.
  bool isEditedSince(const Reading& reading) const;
  /// Changes the list as a whole, in linear time. `change` must not call the list; it is told the current version.
  void edit(const std::function<void(Items& items, uint64_t version)>& change);

 private:
  /// The list is a row of these, so that a change moves only its neighbours.
  struct Block {
    Items items;
    size_t number = 0;
  };
  struct Place {
    Block* block;
    int32_t offset;
  };

  /// Tells the block of an item. A catalog numbers its records densely, so neighbouring IDs share a page and a
  /// million items are entered without an allocation for each.
  class Directory {
   public:
    Block* find(const tRecordRec& item) const;
    Block*& operator[](const tRecordRec& item) { return pages_[pageOf(item)][item.recordID & kSlotMask]; }

   private:
    static constexpr int32_t kSlotMask = 0x7F;
    static tRecordRec pageOf(const tRecordRec& item) { return {item.catalogID, item.recordID & ~kSlotMask}; }

    std::unordered_map<tRecordRec, std::array<Block*, kSlotMask + 1>> pages_;
  };

  Items slice(int32_t first, int32_t count) const;
  Place placeAt(int32_t position) const;
  int32_t startOf(const Block& block) const;
  int32_t positionOf(const tRecordRec& item);
  std::vector<int32_t> rowsAmong(const std::unordered_set<tRecordRec>& wanted) const;
  void replaceAll(std::span<const tRecordRec> items);
  /// Makes these the items. Nothing, with nothing done, when that takes many steps.
  std::optional<std::vector<Step>> stepTo(std::span<const tRecordRec> wanted);
  enum class ChangeKind { kWent, kCame, kPlaced };
  void note(const tRecordRec& item, ChangeKind kind) {
    if (readings_ > 0) changes_.push_back({item, kind});
  }
  void insertAt(int32_t position, const tRecordRec& item);
  void removeAt(int32_t position);
  Meeting meetingAround(int32_t position) const;
  void split(Block& block);
  void addToSize(const Block& block, int32_t difference);
  void renumberBlocks();
  bool isEntered(const Block& block) const { return block.number < enteredBlocks_; }
  void enter(const tRecordRec& item, Block& block);
  const Block* firstBlockWith(const tRecordRec& item);

  mutable std::mutex lock_;
  std::vector<std::unique_ptr<Block>> blocks_;
  /// A binary indexed tree over the sizes of the blocks.
  std::vector<int32_t> sizeSums_;
  /// Covers the first `enteredBlocks_` blocks. Each search enters a few more and scans the rest, so that none waits
  /// for all of them, and a list that is only shown pays nothing.
  Directory blockOf_;
  size_t enteredBlocks_ = 0;
  /// An item repeats only when its catalog is a member twice. The directory cannot tell that, so all is scanned.
  bool hasRepeats_ = false;
  int32_t count_ = 0;
  RowHistory history_;
  uint64_t foundInPlace_ = 0;
  struct Former {
    Items items;
    RowHistory history;
  };
  std::optional<Former> former_;

  struct Change {
    tRecordRec item;
    ChangeKind kind;
  };
  /// Since the oldest reading that still goes on.
  std::vector<Change> changes_;
  int32_t readings_ = 0;
  uint64_t lastReading_ = 0;
  uint64_t edits_ = 0;
  std::unordered_map<int32_t, uint64_t> loadedReadings_;  ///< The last one of each catalog.
};
