// Keeping the items in order while their records change.
//
// The items of a single catalog are in the order of its collection, which tells where a record is. Those of several
// follow the values of the field by which they are sorted.
//
// A search compares with the values that the records have now, and some may have changed without having been told yet.
// What is placed meanwhile still has neighbours that suit it, or that are about to move. So it is enough to compare the
// two that meet whenever an item leaves its place, and to search anew for those that do not suit each other.
#include <algorithm>
#include <map>
#include <numeric>

#include "access/collections/sort_key_reader.h"
#include "access/collections/super_collection_local.h"
#include "base/error/error.h"
#include "interfaces/database/cached_collection.h"
#include "interfaces/database/record_positions.h"

namespace {

constexpr int kMostSearches = 16;

}  // namespace

/// The order of the items by what their records are now.
class CSuperCollectionLocal::ItemOrder {
 public:
  explicit ItemOrder(const tCollectionRec& onlyMember) {
    const auto wrapper = onlyMember.collection.as<IGetBaseObject>();
    CInterfacePtr<IUnknown> base;
    if (wrapper && SUCCEEDED(wrapper->getBaseObject(base.out()))) only_ = base.as<IRecordPositions>();
  }
  ItemOrder(const CSuperCollectionLocal& collection, const Sorting& sorting) : direction_(sorting.direction) {
    const auto field = collection.layout_.getMasterFieldEntry(sorting.field);
    for (const tCollectionRec& member : collection.members()) {
      const auto entry = field ? field->entryOf(member.catalogID) : std::nullopt;
      readers_.try_emplace(member.catalogID, entry ? SortKeyReader(member.collection, entry->shortID, field->type.type)
                                                   : SortKeyReader());
    }
  }

  /// Where the record belongs among the other items. `own` is where it is now.
  int32_t search(const ItemList& items, const tRecordRec& item, int32_t own) const {
    if (only_) return searchByPosition(items, item, own);
    // Among equal records it would leave its place with each change, and the next click would meet another one.
    if (own != ItemList::kNotFound && suitsAt(items, item, own)) return own;
    const int32_t others = items.count() - (own == ItemList::kNotFound ? 0 : 1);
    MergeKey key;
    if (!read(item, key)) return own;
    if (!key) return direction_ == SortDirection::kAscending ? others : 0;

    int32_t first = 0;
    int32_t last = others;
    while (first < last) {
      const int32_t middle = std::midpoint(first, last);
      const auto other = otherAt(items, own, middle);
      MergeKey otherKey;
      // A record that cannot be read has just been deleted, and its item is about to leave the list.
      if (!other || !read(*other, otherKey) || sortsBefore(key, otherKey, direction_)) {
        last = middle;
      } else {
        first = middle + 1;
      }
    }
    return first;
  }

  bool suit(const tRecordRec& first, const tRecordRec& second) const {
    if (only_) return std::ranges::is_sorted(positionsOf({first, second}));
    MergeKey key;
    MergeKey next;
    return !read(first, key) || !read(second, next) || !sortsBefore(next, key, direction_);
  }

 private:
  static std::optional<tRecordRec> otherAt(const ItemList& items, int32_t own, int32_t position) {
    return items.at(own != ItemList::kNotFound && position >= own ? position + 1 : position);
  }

  /// At one moment. Those that are not there, or have gone, are left out.
  std::vector<int32_t> positionsOf(std::initializer_list<std::optional<tRecordRec>> items) const {
    std::vector<int32_t> ids;
    for (const auto& item : items) {
      if (item) ids.push_back(item->recordID);
    }
    std::vector<int32_t> positions;
    if (FAILED(only_->getRecordPositions(ids, &positions))) return {};
    std::erase(positions, ItemList::kNotFound);
    return positions;
  }

  bool suitsAt(const ItemList& items, const tRecordRec& item, int32_t own) const {
    const auto previous = otherAt(items, own, own - 1);
    const auto next = otherAt(items, own, own);
    return (!previous || suit(*previous, item)) && (!next || suit(item, *next));
  }

  std::optional<int32_t> positionOf(const tRecordRec& item) const {
    const std::vector<int32_t> found = positionsOf({item});
    return found.empty() ? std::nullopt : std::optional(found.front());
  }

  /// The others may not have followed all changes yet, so the position alone does not tell who its neighbours will be.
  int32_t searchByPosition(const ItemList& items, const tRecordRec& item, int32_t own) const {
    const int32_t others = items.count() - (own == ItemList::kNotFound ? 0 : 1);
    auto position = positionOf(item);
    for (int search = 1; position; ++search) {
      int32_t first = 0;
      int32_t last = others;
      const auto compareWith = [&](int32_t index) {
        const auto other = otherAt(items, own, index);
        const auto place = other ? positionOf(*other) : std::nullopt;
        if (!place || *place > *position) {
          last = index;
        } else {
          first = index + 1;
        }
      };
      // Mostly it belongs just there, between these two.
      for (const int32_t neighbour : {*position - 1, *position}) {
        if (first <= neighbour && neighbour < last) compareWith(neighbour);
      }
      while (first < last) compareWith(std::midpoint(first, last));
      // Others may have moved records past each other between these questions. If the items have changed as well, no
      // search in what they were will do.
      const auto positions = positionsOf({otherAt(items, own, first - 1), item, otherAt(items, own, first)});
      if (std::ranges::is_sorted(positions) || search == kMostSearches) return first;
      position = positionOf(item);
    }
    return own;
  }

  bool read(const tRecordRec& item, MergeKey& key) const {
    const auto reader = readers_.find(item.catalogID);
    return reader != readers_.end() && reader->second.read(item.recordID, key);
  }

  CInterfacePtr<IRecordPositions> only_;  ///< Null for several.
  SortDirection direction_ = SortDirection::kAscending;
  std::map<int32_t, SortKeyReader> readers_;
};

std::optional<CSuperCollectionLocal::ItemOrder> CSuperCollectionLocal::itemOrder() {
  const auto sorting = currentSorting();
  bool ready = false;
  if (!sorting || sorting->mode == SortMode::kFrozen) return std::nullopt;
  if (const Members catalogs = members(); catalogs.size() == 1) return ItemOrder(catalogs.front());
  if (sorting->mode != SortMode::kByField) return std::nullopt;
  if (FAILED(canSortByField(sorting->field, &ready)) || !ready) return std::nullopt;
  return ItemOrder(*this, *sorting);
}

template <class Search>
ItemList::Move CSuperCollectionLocal::place(const tRecordRec& item, bool isNew, const Search& search) {
  // Other threads may change the items during a search, which holds no lock.
  for (int round = 1;; ++round) {
    const uint64_t placing = items_.placing();
    const int32_t own = items_.find(item);
    if (isNew != (own == ItemList::kNotFound)) return {.from = own, .to = own};
    const int32_t position = search(own);
    const auto move = items_.place(item, position, round < kMostSearches ? std::optional(placing) : std::nullopt);
    if (move) return *move;
  }
}

ItemList::Move CSuperCollectionLocal::place(const tRecordRec& item, bool isNew) {
  const auto order = itemOrder();
  return place(item, isNew, [&](int32_t own) { return order ? order->search(items_, item, own) : own; });
}

void CSuperCollectionLocal::reunite(const Meetings& left) {
  Meetings meetings = left;
  std::erase(meetings, std::nullopt);
  if (meetings.empty()) return;
  const ErrorSilencer silence;
  const auto order = itemOrder();
  if (!order) return;

  // Few are out of place, unless the items are just being sorted in another way.
  const size_t mostMeetings = meetings.size() + 64;
  for (size_t next = 0; next < meetings.size() && next < mostMeetings; ++next) {
    const auto [first, second] = *meetings[next];
    if (!items_.areNeighbours(first, second) || order->suit(first, second)) continue;
    for (const tRecordRec& item : {first, second}) {
      const ItemList::Move move = place(item, false, [&](int32_t own) { return order->search(items_, item, own); });
      std::ranges::copy_if(move.meetings, std::back_inserter(meetings), &ItemList::Meeting::has_value);
      if (move.from == move.to) continue;
      recordListeners_.notify(&INotifySuperCollectionRecords::recordUpdated, item.catalogID, item.recordID, move.from,
                              move.to, true);
    }
  }
}

bool CSuperCollectionLocal::followOnlyCatalog(int32_t catalogID) {
  const ErrorSilencer silence;
  // While it is being sorted, what has been read may be in the former order.
  for (bool isOutdated = true; isOutdated;) {
    const ItemList::Reading reading(items_);
    const auto member = findMember(catalogID);
    const auto ids = member ? member->recordIDs() : std::nullopt;
    if (!ids) return false;
    std::optional<std::vector<ItemList::Step>> steps;
    const ItemList::Items late = items_.load(reading, catalogID, *ids, &steps);
    admitLate(late);
    if (!steps || !late.empty()) {
      announceAllChanged();
    } else {
      std::ranges::for_each(*steps, [this](const ItemList::Step& step) { tell(step); });
    }
    isOutdated = items_.isEditedSince(reading);
  }
  return true;
}

void CSuperCollectionLocal::tell(const ItemList::Step& step) {
  const auto [catalogID, recordID] = step.item;
  if (step.from == ItemList::kNotFound) {
    recordListeners_.notify(&INotifySuperCollectionRecords::recordAdded, catalogID, recordID, step.to);
  } else if (step.to == ItemList::kNotFound) {
    recordListeners_.notify(&INotifySuperCollectionRecords::recordDeleted, catalogID, recordID, step.from);
  } else {
    recordListeners_.notify(&INotifySuperCollectionRecords::recordUpdated, catalogID, recordID, step.from, step.to,
                            true);
  }
}

/// When several change a catalog at once, its collection may lose the thread of its order, and then tells that all has
/// changed in place of the one change that its table has just told.
bool CSuperCollectionLocal::followSingleChange(int32_t catalogID) {
  int32_t catalogs = 0;
  countCatalogs(&catalogs);
  if (catalogs == 1) return followOnlyCatalog(catalogID);
  const auto [told, isDeletion] = toldByTable_;
  const bool isHere = told.catalogID == catalogID && items_.find(told) != ItemList::kNotFound;
  const ErrorSilencer silence;
  if (isHere && isDeletion && !isHeld(told)) {
    CSuperCollectionLocal::recordDeleted(catalogID, told.recordID, ItemList::kNotFound);
    return true;
  }

  const auto member = itemOrder() ? findMember(catalogID) : std::nullopt;
  auto held = member ? member->recordIDs() : std::nullopt;
  if (!held) return false;
  std::vector<int32_t> shown;
  for (const tRecordRec& item : items_.all()) {
    if (item.catalogID == catalogID) shown.push_back(item.recordID);
  }
  std::ranges::sort(*held);
  std::ranges::sort(shown);
  constexpr size_t kMostSingleChanges = 64;  // More are the result of a find.
  std::vector<int32_t> changed;
  std::ranges::set_symmetric_difference(*held, shown, std::back_inserter(changed));
  if (changed.size() > kMostSingleChanges) return false;

  for (const int32_t id : changed) {
    if (std::ranges::binary_search(*held, id)) {
      CSuperCollectionLocal::recordAdded(catalogID, id, ItemList::kNotFound);
    } else if (!isHeld({catalogID, id})) {
      CSuperCollectionLocal::recordDeleted(catalogID, id, ItemList::kNotFound);
    }
  }
  if (isHere) CSuperCollectionLocal::recordUpdated(catalogID, told.recordID, 0, 0, true);
  return true;
}
