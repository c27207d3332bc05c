// The words that wait to enter or to leave a string index, in a logical file of their own: a commit saves them without
// merging them. The layout is in docs/catalog-format.md. It has no lock of its own.
#pragma once

#include "engine/storage/container/logical_file.h"
#include "engine/storage/index/pending_words.h"

namespace storage {

class WordLog {
 public:
  /// Takes up what a crash left in a logical file, and notes the words in `words` again. A damaged one can still be
  /// discarded.
  void open(Container& container, int32_t file, int32_t index, PendingWords& words);

  /// The logical file; 0 while there is none.
  int32_t file() const { return file_; }

  void note(PendingWords::Direction direction, const std::u16string& foldedWord, PendingWords::Entries entries,
            int32_t recordID);
  size_t unsavedBytes() const { return unsavedBytes_; }
  /// For a change so large that noting each of its words costs more than it is worth: takes no more notes until the
  /// next save.
  void pause();
  bool isPaused() const { return isPaused_; }
  bool hasUnsaved() const { return isPaused_ || unsavedBytes_ > 0; }
  /// Writes what was noted since the last time, or all of `words` after a pause. The file is made when it is first
  /// needed.
  void save(Container& container, int32_t index, const PendingWords& words);
  /// Forgets everything, and deletes the file.
  void discard(Container& container);

 private:
  void repeat(Bytes batch, PendingWords& words) const;
  void dropUnsaved();
  void saveBatch(Container& container, int32_t index);

  int32_t file_ = 0;
  uint64_t end_ = 0;
  std::vector<uint8_t> unsaved_;  ///< With room for more behind it.
  size_t unsavedBytes_ = 0;
  bool isPaused_ = false;
  uint32_t kind_ = 0;  ///< Of the last word noted.
  int32_t record_ = 0;
};

}  // namespace storage
