// The place where a new catalog is built, beside the file that it is to become. Until `replaceTarget` succeeds that
// file stays as it was, and nobody can open it. What is left of the draft goes with the object; after a crash, the next
// draft for that file takes its place. For one thread.
#pragma once

#include <memory>
#include <string>

#include "engine/storage/io/journaled_file.h"

class DraftFile {
 public:
  explicit DraftFile(const std::string& target);
  DraftFile(const DraftFile&) = delete;
  DraftFile& operator=(const DraftFile&) = delete;
  ~DraftFile();

  const std::string& path() const { return path_; }

  /// Makes the empty file, which nobody else may read who could not read the target. Fails when somebody else is
  /// building the same catalog.
  bool create();
  /// The same, for a target that is to be replaced: fails when that is an open catalog or may not be written.
  bool reserveTarget();
  /// The draft must be closed.
  bool replaceTarget();

 private:
  const std::string target_;
  const std::string path_;
  bool created_ = false;
  std::unique_ptr<storage::JournaledFile> replaced_;
};
