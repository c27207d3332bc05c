// The condition that a record is assigned to certain categories, to any, or to none.
#include <unordered_set>

#include "base/categories/keyword_sets.h"
#include "base/error/error.h"
#include "base/values/value_objects.h"
#include "engine/query/search_limit.h"
#include "engine/query/single_result.h"
#include "engine/query/table_access.h"
#include "engine/storage/index/id_lists.h"
#include "engine/values/stored_lists.h"
#include "interfaces/database/database.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/database/id_pair_table.h"
#include "interfaces/database/related_categories.h"
#include "interfaces/database/table_browsing.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/table_names.h"

using namespace storage;
using enum QueryOperator;

namespace query {
namespace {

// Lets an engine call fill a new list and returns its contents as a set. A failed call throws, so
// a half-filled list never passes for a result.
template <typename Fill>
IDSet collect(Fill fill) {
  const CInterfacePtr<IIDList> list = newIDList();
  check(list && SUCCEEDED(fill(list)));
  return readList(list.get());
}

CInterfacePtr<ITable> tableNamed(const QueriedTable& table, const CXString& name) {
  CInterfacePtr<ITable> other;
  check(requireInterface<IDatabase>(table.catalog)->getTable(name, other.out()));
  return other;
}

/// Those that the user may see of them.
IDSet visible(const LinkCondition& link, IDSet categories) {
  const bool seesAll = !link.view || !link.view->categories;
  return seesAll ? categories : intersectionOf(categories, *link.view->categories);
}

IDSet categoriesSelectedBy(const QueriedTable& table, const LinkCondition& link) {
  IQuery* const subQuery = link.subQuery;
  CXString name;
  check(subQuery->getTableName(&name));
  // The numbers of records would tell of those that the user may not see.
  require(!link.view || name == table_name::kCategories, Fault::kBadArgument);
  const auto categories = requireInterface<ITableBrowsingPrivate>(tableNamed(table, name));
  return collect([&](IIDList* list) { return categories->findRecordsUnlocked(subQuery, list); });
}

// The operator is passed on, so equality, beginnings and contained text all go the same way. The
// number of the name field is looked up by its GUID within the linked table.
IDSet categoriesNamed(const QueriedTable& table, QueryOperator op, const LinkCondition& link) {
  const auto categories = requireInterface<ITableBrowsing>(tableNamed(table, link.linkedTable));
  int32_t nameField = 0;
  bool found = false;
  check(table.masterTable->findFieldByGUID(link.linkedTable, category_field_uid::kName, &nameField, &found));
  require(found, Fault::kInconsistent);
  return collect([&](IIDList* list) { return categories->findByTextUnlocked(nameField, op, link.entryText, list); });
}

// Only success or failure matters, hence the null outputs. Failure is an expected answer here, so
// its error is silenced.
bool isGone(IDBCategoriesPrivate* tree, int32_t category) {
  const ErrorSilencer silence;
  return FAILED(tree->getCategoryInfo(category, nullptr, nullptr, nullptr, nullptr));
}

// Adds the numbers that a call leaves in a handle. Repeats are kept; the callers remove them with
// toSet.
template <typename Fill>
void append(std::vector<int32_t>& categories, const Fill& fill) {
  const OwnedHandle found = OwnedHandle::create();
  check(found.get() != nullptr);
  check(fill(found));
  std::ranges::copy(handleItems<int32_t>(found.get()), std::back_inserter(categories));
}

/// What lies below a category, also by way of the related ones that are visible.
void appendVisibleBelow(IDBCategoriesPrivate* tree, const LinkCondition& link, int32_t category,
                        std::vector<int32_t>& below) {
  // Related categories can lead back to one already visited, so each is followed once; otherwise
  // the loop might not end.
  std::unordered_set<int32_t> followed;
  std::vector<int32_t> pending{category};
  while (!pending.empty()) {
    const int32_t top = pending.back();
    pending.pop_back();
    if (!followed.insert(top).second) continue;
    std::vector<int32_t> found;
    // Related ones are not followed by the tree itself, as it would also pass through those that
    // the view hides.
    append(found, [&](Handle ids) { return tree->addCategoryDescendants(top, AliasMode::kSkip, ids); });
    for (const int32_t id : visible(link, toSet(std::move(found)))) {
      int32_t original = id;
      check(tree->getRelatedOriginal(id, &original));
      below.push_back(original);
      // Only an original reached through a related category needs a descent of its own; ordinary
      // ones came with all that is below them. If 5 has 6 and 7 below it, and 7 stands for 20,
      // then 6 and 20 are added and 20 is followed next.
      if (original != id) pending.push_back(original);
    }
  }
}

/// Related categories become their originals, and the flags take in what lies above and below. Those that a search has
/// found may have been deleted since, and so may one that a saved query knows by its number. Records may be stored
/// under related ones too: older versions did so, and an ordinary category that has records can become a related one.
IDSet expanded(IDBCategoriesPrivate* tree, const IDSet& categories, bool areFound, const LinkCondition& link) {
  const AliasMode mode = link.flags & IDBCategories3::kFollowRelated ? AliasMode::kFollow : AliasMode::kSkip;
  std::vector<int32_t> below;
  std::vector<int32_t> ancestors;
  for (const int32_t id : visible(link, categories)) {
    SearchLimit::check();
    int32_t original = id;
    check(tree->getRelatedOriginal(id, &original));
    const bool hasGone = id != kTopLevelCategory && isGone(tree, id);
    // A category that a search found is dropped once it is gone. One given by number stays in the
    // result, since records may still list it, but nothing above or below it is looked for.
    if (hasGone && areFound) continue;
    below.push_back(original);
    if (hasGone) continue;
    if (link.flags & IDBCategories3::kWithAncestors) {
      // Ancestors are those of the place where the category itself stands, whereas descendants are
      // taken from its original.
      append(ancestors, [&](Handle found) { return tree->addCategoryAncestors(id, found); });
    }
    // When hidden categories are to count as gone, the descent is made here step by step, so that
    // a hidden related one leads nowhere.
    if ((link.flags & IDBCategories3::kWithDescendants) && mode == AliasMode::kFollow && link.view &&
        link.view->othersAreGone) {
      appendVisibleBelow(tree, link, original, below);
    } else if (link.flags & IDBCategories3::kWithDescendants) {
      append(below, [&](Handle found) { return tree->addCategoryDescendants(original, mode, found); });
    }
  }
  const IDSet sought = unionOf(toSet(std::move(below)), visible(link, toSet(std::move(ancestors))));
  std::vector<int32_t> related;
  // Adds the related categories that stand for those sought, as records may be filed under them
  // directly.
  check(requireInterface<IRelatedCategories>(tree)->getRelatedCategories(sought, &related));
  const IDSet all = unionOf(sought, toSet(std::move(related)));
  // Originals and related categories were added without asking the view, so the whole set is
  // filtered once more.
  return link.view && link.view->othersAreGone ? visible(link, all) : all;
}

/// An index of the records' table has the assignments, or in the old format a table of their own.
class Assignments {
 public:
  // Sets exactly one of the two members, by the format of the table. The other methods tell the
  // format by whether `index_` is set.
  Assignments(const QueriedTable& table, const LinkCondition& link) {
    if (table.formatVersion >= kCurrentFormatVersion) {
      index_ = bindIndex<IIntegerIndex>(table, pseudo_field::kCategories, {index_bits::kWholeValue}).index;
      return;
    }
    CInterfacePtr<IIDPairTable> pairs;
    check(requireInterface<IDatabase>(table.catalog)->getIDPairTable(link.relationTable, pairs.out()));
    relations_ = requireInterface<IIDPairTableExtension>(pairs);
  }

  bool isIndex() const { return index_ != nullptr; }

  IDSet assignedRecords(const QueriedTable& table, const LinkCondition& link) const {
    // With a view, a record counts as assigned only if one of its visible categories has it. This
    // comes first, because the shorter ways below do not look at the view.
    if (link.view && link.view->categories) return recordsOf(table, *link.view->categories);
    if (index_ && table.among) return assignedAmong(table);
    return index_ ? indexedRecords(table, index_)
                  : collect([&](IIDList* list) { return relations_->addAllLefts(list); });
  }

  IDSet recordsOf(const QueriedTable& table, const IDSet& categories) const {
    if (!index_) return collect([&](IIDList* list) { return relations_->addLeftsOf(categories, list); });
    // Ranges are read in batches, with a check of the search limit before each: 2500 categories
    // take batches of 1000, 1000 and 500.
    constexpr size_t kAtOnce = 1000;
    IDSet records;
    for (std::span<const int32_t> rest(categories); !rest.empty();
         rest = rest.subspan(std::min(kAtOnce, rest.size()))) {
      SearchLimit::check();
      std::vector<IndexRange> ranges;
      for (const int32_t id : rest.first(std::min(kAtOnce, rest.size()))) {
        ranges.push_back(rangeBetween(index_.get(), id, id));
      }
      const IDSet found = recordsIn(table, index_, ranges);
      records.insert(records.end(), found.begin(), found.end());
    }
    // A record in several categories is found once for each, and the batches follow each other by
    // category, so the IDs must be sorted and made distinct.
    return toSet(std::move(records));
  }

 private:
  /// Records go on to list categories that have been deleted.
  IDSet assignedAmong(const QueriedTable& table) const {
    // `among` holds only a few records, set by keepFound, so each is read and tested instead of
    // going through the whole index.
    IDSet assigned = *table.among;
    std::erase_if(assigned, [&](int32_t id) {
      const auto record = readRecordIfIntact(table, id);
      const ErrorSilencer othersHaveNone;
      const auto listed = record ? ReadRecordIDListField(record) : std::nullopt;
      return !listed || std::ranges::none_of(*listed, [&](int32_t category) {
        int32_t position = 0;
        bool found = false;
        // The record's own list is not enough: the index must have an entry for this category and
        // record, or the assignment does not count.
        check(index_->findEntry(category, id, &position, &found));
        return found;
      });
    });
    return assigned;
  }

  CInterfacePtr<IIntegerIndex> index_;
  CInterfacePtr<IIDPairTableExtension> relations_;
};

}  // namespace

// Text decides when the operator searches text, or when no entry number is given; for equality a
// number goes before the text. So kContains with an empty text is refused, and so is a text search
// together with a subquery. The table and the link are kept by reference and must outlive the
// result.
CSingleResult bindCategoryCondition(const QueriedTable& table, QueryOperator op, const LinkCondition& link) {
  const bool searchesText = op == kBeginsWith || op == kContains;
  const bool byName = !link.subQuery && !link.entryText.isEmpty() && (searchesText || link.entryID == link.kNoEntry);
  require(searchesText ? byName : op == kEqual || asksForPresence(op), Fault::kBadArgument);
  const Assignments assignments(table, link);
  const auto tree = requireInterface<IDBCategoriesPrivate>(table.catalog);
  const auto assigned = [assignments, &table, &link] { return assignments.assignedRecords(table, link); };
  // Presence asks for no particular category, so this returns before a subquery is run.
  if (asksForPresence(op)) return presenceResult(table, op, assigned);

  // A subquery runs now, while binding, but a name is looked up only when the result is computed.
  const IDSet chosen = link.subQuery ? categoriesSelectedBy(table, link) : IDSet{link.entryID};
  return {[=, &table, &link] {
            // Categories from a name or a subquery count as found, so `expanded` drops those
            // deleted meanwhile; a number from the link is kept.
            const IDSet categories = byName ? categoriesNamed(table, op, link) : chosen;
            return assignments.recordsOf(table, expanded(tree, categories, byName || link.subQuery, link));
          },
          [=, &table] { return assignments.isIndex() ? assigned() : allRecords(table); }};
}

}  // namespace query
