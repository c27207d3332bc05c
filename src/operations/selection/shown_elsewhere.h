// Finds the records that name a file, also in the catalogs of other windows, before a run moves or deletes it. A server
// is asked for many files of the run at once. For one run, on one thread.
#pragma once

#include <chrono>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "operations/selection/selected_record.h"
#include "operations/selection/xmp_files.h"

class ShownElsewhere {
 public:
  struct Found {
    CatalogPlace place;
    FileRecords records;
  };

  /// The record's own catalog comes first. Others may be left out if they have none. `left` is what the run has still
  /// to do, from this record on. Nothing, while the reason is pending, when a catalog that may have some is out of
  /// reach; the user can go on once its window is closed.
  std::optional<std::vector<Found>> recordsOf(const SelectedRecord& record, IAssetAccess* file,
                                              std::span<const tRecordRec> left = {});

 private:
  using Clock = std::chrono::steady_clock;
  struct Answer {
    bool mayHaveRecords;
    bool someAreHidden;
    Clock::time_point time;
  };

  struct Answers {
    CInterfacePtr<ICatalog> catalog{};
    std::map<CXString, Answer> byPath{};
  };

  /// Nothing when the server gives no answer.
  std::optional<Answer> ask(const CatalogPlace& served, const SelectedRecord& record, IAssetAccess* file,
                            std::span<const tRecordRec> left);

  std::map<ICatalog*, Answers> answers_;
};
