/*
 * Ties each step of the changes to a record by its index, so that a late failure finds its name
 * and catalog.
 */
#include "operations/selection/records_together.h"

#include <algorithm>

#include "operations/selection/records_ahead.h"

void RecordsTogether::beginRecord() {
  records_.emplace_back();
  changes_.beginStep(records_.size() - 1);
}

void RecordsTogether::readAhead(const SelectedRecord& record, std::span<const tRecordRec> left) {
  // Past the group's first record this returns at once; with 250 left, that one asks for 100.
  if (records_.size() > 1 || !record.superCollection) return;
  readRecordsAhead(record.superCollection, left.first(std::min(left.size(), kRecordsInAGroup)));
}

std::vector<RecordsTogether::Failure> RecordsTogether::finishGroup() {
  changes_.finish();
  std::vector<Failure> failures;
  for (const auto& [step, error] : changes_.takeFailures()) {
    failures.push_back(records_[step]);
    failures.back().error = error;
  }
  records_.clear();
  return failures;
}
