// The records of a run that a server can be asked for, and told of, in groups: over a slow line the groups take the
// time, and the server puts several changes on its disk at once. Local records pass through one by one.
#pragma once

#include <span>
#include <vector>

#include "base/thread/changes_together.h"
#include "operations/selection/selected_record.h"

class RecordsTogether {
 public:
  struct Failure {
    CXString name;
    CInterfacePtr<ICatalog> catalog;
    SavedError error;
  };

  bool isGroupComplete() const { return records_.size() >= kRecordsInAGroup; }
  /// The next record of the run. Without a finished group before it, it joins the last one.
  void beginRecord();
  /// To be called before the record is read, with those that are still to do from this one on.
  void readAhead(const SelectedRecord& record, std::span<const tRecordRec> left);
  /// Once its name is known.
  void noteRecord(const SelectedRecord& record) { records_.back() = {record.name, record.catalog, {}}; }

  /// Answers what has failed since the last call, when everything seemed to be well.
  std::vector<Failure> finishGroup();

 private:
  static constexpr size_t kRecordsInAGroup = 100;

  ChangesTogether changes_;
  std::vector<Failure> records_;  ///< Of the group, so far without errors.
};
