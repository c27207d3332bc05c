// Assets that lie inside other ones, such as the slides of a presentation, in a run that has the file around them too.
// There they go along with the file, which counts once. For one thread.
#pragma once

#include <map>
#include <set>
#include <span>
#include <unordered_set>
#include <vector>

#include "operations/selection/asset_files.h"
#include "operations/selection/selected_record.h"

/// Null for an asset that lies in no other one.
AssetPtr containerOf(IAssetAccess* asset);

class ContainedAssets {
 public:
  explicit ContainedAssets(std::span<const tRecordRec> run) : run_(run.begin(), run.end()) {}

  /// When the run treats the file, at any level, that the record's asset lies in.
  enum class FileTurn { kNone, kToCome, kOver };
  FileTurn turnOfFile(const SelectedRecord& record);
  /// Whether the run has left any record of that file.
  bool keepsFileRecord(const SelectedRecord& record) const { return !recordsOfFiles(record).empty(); }
  /// To be called for each record that has had its turn.
  void noteTurn(const SelectedRecord& record);

 private:
  using Records = std::vector<tRecordRec>;

  Records recordsOfFiles(const SelectedRecord& record) const;

  const std::unordered_set<tRecordRec> run_;
  std::unordered_set<tRecordRec> done_;
  /// Where the files were at their turn. Not every catalog lets the records of their contents follow.
  std::set<osFileSpec> donePaths_;
  /// The run's records of the files, by their references.
  std::map<std::vector<uint8_t>, Records> known_;
};
