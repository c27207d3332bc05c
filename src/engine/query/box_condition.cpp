// The condition that two integer fields each lie near a centre, which is given or is that of a reference record.
#include <algorithm>

#include "engine/query/single_result.h"
#include "engine/query/table_access.h"
#include "interfaces/database/pseudo_fields.h"

using namespace storage;

namespace query {
namespace {

// The middle of the box. `deviation` is the centre's place in the second field, not a tolerance;
// the widths come separately from the condition.
struct Centre {
  int32_t mean = 0;
  int32_t deviation = 0;
};

// The width is the full extent, half of it on each side, rounded down: centre 100 and width 25
// give 88 to 112. The sums are in 64 bits, as a centre near INT32_MAX would overflow in 32.
// Negative values never match, because the lower end is raised to 0.
IDSet recordsAround(IIntegerIndex* index, int64_t centre, int32_t width) {
  const int64_t low = std::max<int64_t>(0, centre - width / 2);
  const int64_t high = std::min<int64_t>(INT32_MAX, centre + width / 2);
  // Centre -50 with width 20 gives 0 to -40, which holds nothing.
  if (low > high) return {};
  return recordsIn(index, {rangeBetween(index, static_cast<int32_t>(low), static_cast<int32_t>(high))});
}

// Both fields need a whole-value index, and this is settled while binding. The centre is looked
// for only when the result is computed. The result keeps references to the table and the
// condition, so both must outlive it.
CSingleResult bindBox(const QueriedTable& table, QueryOperator op, const RangeCondition& box,
                      std::function<std::optional<Centre>()> findCentre) {
  require(op == QueryOperator::kSimilar, Fault::kBadArgument);
  const auto means = bindIndex<IIntegerIndex>(table, box.meanFieldID, {index_bits::kWholeValue}).index;
  const auto deviations = bindIndex<IIntegerIndex>(table, box.deviationFieldID, {index_bits::kWholeValue}).index;
  const auto inside = [=, &box] {
    const std::optional<Centre> centre = findCentre();
    if (!centre) return IDSet();
    return intersectionOf(recordsAround(means, centre->mean, box.meanRange),
                          recordsAround(deviations, centre->deviation, box.deviationRange));
  };
  return {inside, [&table] { return allRecords(table); }};
}

std::optional<Centre> centreOfReference(const QueriedTable& table, const PairedReferenceCondition& box) {
  const bool byID = box.referenceName.isEmpty();
  const ValueCondition identity = byID ? ValueCondition{pseudo_field::kRecordID, BaseType::kInteger, box.referenceID}
                                       : ValueCondition{box.nameFieldID, BaseType::kString, box.referenceName};
  // Several records may bear the name. As the set ascends, the one with the lowest ID becomes the
  // reference.
  IDSet references = bindValueCondition(table, QueryOperator::kEqual, identity).computeResult();
  // A reference that the view hides counts as not found, so the condition then finds nothing.
  if (box.view && box.view->records) references = keepFound(table, box.view->records, references);
  if (references.empty()) return std::nullopt;

  const CInterfacePtr<IRecord> record = readRecord(table, references.front());
  // Without this a missing value would leave a 0 in the centre, and the search would go on around
  // it.
  if (!hasValue(record, box.meanFieldID) || !hasValue(record, box.deviationFieldID)) return std::nullopt;
  Centre centre;
  check(record->getLong(box.meanFieldID, &centre.mean));
  check(record->getLong(box.deviationFieldID, &centre.deviation));
  return centre;
}

}  // namespace

CSingleResult bindBoxCondition(const QueriedTable& table, QueryOperator op, const PairedCondition& box) {
  return bindBox(table, op, box, [&box] { return Centre{box.mean, box.deviation}; });
}

CSingleResult bindBoxCondition(const QueriedTable& table, QueryOperator op, const PairedReferenceCondition& box) {
  return bindBox(table, op, box, [&table, &box] { return centreOfReference(table, box); });
}

}  // namespace query
