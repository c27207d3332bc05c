// A saved collection that a window shows. The file holds what belongs to the collection; here is only noted what people
// do to that. To save, the file is read anew and changed in these places, so that it keeps what others have saved
// meanwhile, and the records of catalogs that are closed or out of reach. Main thread only, though the collection may
// be changed on any thread.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/values/pack.h"
#include "model/collection/collection_edits.h"
#include "model/files/collection_spec.h"
#include "model/files/record_dates.h"
#include "platform/system/file_system.h"
#include "services/heap/ref.h"

class CMultiCatalogCollection;

class SavedCollection {
 public:
  /// `catalogIDs` are those of a load, or of the collection that has just been saved. `onEdit` is called on the thread
  /// of each change.
  SavedCollection(const CXString& path, CMultiCatalogCollection* collection, const CatalogIDList& catalogIDs,
                  std::function<void()> onEdit);
  SavedCollection(const SavedCollection&) = delete;
  SavedCollection& operator=(const SavedCollection&) = delete;
  ~SavedCollection();

  /// Where the file lies, also once people have renamed it.
  const CXString& findFile();
  /// Whether a catalog was no longer where the file says, and has been found elsewhere.
  bool hasMovedCatalog() const { return hasMovedCatalog_; }
  /// People have just said whether they mean the open copy at `path`. The next save notes it.
  void noteAskedCopy(int32_t catalogID, const CXString& path);
  bool isEdited() const { return !pending_.empty() || !edits_->areNone(); }
  /// What belongs to it, in its order. Nothing on failure.
  std::optional<std::vector<tRecordRec>> getRecords();
  /// Since the window last showed what belongs to it.
  bool haveOthersSaved();
  /// What belonged to it then, with what people have done in the window since.
  const std::vector<tRecordRec>& getFormerRecords();
  /// The window shows these, as `getRecords` has answered them.
  void noteShown(std::vector<tRecordRec> records);
  /// Of catalogs that have left the window, or could not be opened there. Also true when nobody can tell now.
  bool hasRecordsOfClosedCatalogs();
  /// Whether saving at `path` replaces the collection file `own`. Nothing, and an error, when nobody can tell now.
  static std::optional<bool> isOwnFile(const CXString& own, const CXString& path);
  /// What the window shows takes the place of what belonged to the collection, but for catalogs that are not open
  /// there, and for what a role hides from the user. With `former`, which it showed when the file was read, what others
  /// have added to these or taken out since stays so, and the order that they have given them, unless it shows them in
  /// another one than then.
  bool takeShownRecords(const std::vector<tRecordRec>* former = nullptr);
  /// Whether its file holds changes that people have made here since it was opened. Accepted ones don't count any more.
  bool hasNewEdits() const { return beforeEdits_.has_value(); }
  /// Whether these have put records in order by hand.
  bool isNewlyArranged() const { return isNewlyArranged_; }
  void acceptEdits();
  /// Gives it back the records and the order that it had before them. What others have added or taken out stays so.
  bool takeBackEdits();
  /// For records that are new to its catalogs. Where all of a catalog is shown they join that by themselves. They don't
  /// belong to the collection, though, and `leaveOutNew` takes them out again, unless more is shown than belongs to it.
  /// True while there are any.
  bool noteNew(const std::vector<tRecordRec>& records);
  /// The same for all that are shown but don't belong to it, as when it has only just been opened or saved.
  bool noteOthersAsNew();
  void leaveOutNew();
  void forgetNew();
  /// For another window on the same file, whose collection is a copy of this one's: its catalogs, as a load lists them.
  bool getCatalogIDs(CMultiCatalogCollection& copy, CatalogIDList* catalogIDs);
  /// For a catalog that has joined the window's collection. With `isNew`, the file did not have it.
  bool addCatalog(int32_t catalogID, bool* isNew);
  /// The window's collection goes on with a new connection.
  void renumber(const std::map<int32_t, int32_t>& newIDs);
  /// `spec`, which may be null, is what the window looks like now.
  bool save(const CCollectionSpec* spec);
  /// Whether its file had gone and was made anew, since this was last asked. The former one may lie elsewhere.
  bool takeMadeAnew() { return std::exchange(isMadeAnew_, false); }

 private:
  struct Catalog {
    int32_t catalogID = kSkippedCatalog;
    CInterfacePtr<IPack> description;
    /// As the file had it last.
    std::vector<uint8_t> stored;
  };
  struct Content;

  std::optional<Content> read();
  /// The index in `catalogs_`, where it joins the others if need be. Nothing for one that is not to be had.
  std::optional<int32_t> indexOf(int32_t catalogID);
  void takeEdits();
  /// Those that are shown but don't belong to it.
  std::optional<std::vector<tRecordRec>> findOthers();
  void noteStatus(const platform::FileStatus& status);
  /// The position in the file of each of `catalogs_`. Those that it lacks are added to it.
  std::vector<int32_t> place(Content& content) const;
  /// The records of the file after what people have done to them.
  std::vector<tRecordRec> changeRecords(Content& content, const std::vector<int32_t>& positions) const;
  /// Null for one of `catalogs_` that is not open.
  CInterfacePtr<ICatalog> openCatalog(size_t index) const;
  collection_file::RecordDates::CatalogAt catalogsAt(const std::vector<int32_t>& positions) const;
  bool isStranger(const Content& content, size_t index, int32_t position) const;
  bool putSpec(const CCollectionSpec& spec, const std::vector<int32_t>& positions, IPack* pack) const;
  enum class Outcome { kSaved, kFailed, kChangedMeanwhile };
  Outcome trySave(const CCollectionSpec* spec);

  CXString path_;
  /// As the file was when it was last read or written.
  std::optional<platform::FileStatus> known_;
  const CRefPtr<CMultiCatalogCollection> collection_;
  const std::shared_ptr<CollectionEdits> edits_;
  /// Also those that have left the window.
  std::vector<Catalog> catalogs_;
  bool hasMovedCatalog_ = false;
  bool haveOthersSaved_ = false;
  bool isMadeAnew_ = false;
  std::vector<tRecordRec> formerRecords_;
  /// False where it could not be read at first, and nobody knows what belongs to it.
  bool isFileKnown_ = false;
  /// Here a record's catalog ID is an index in `catalogs_`.
  std::vector<CollectionEdit> pending_;
  /// The same goes for these two. This is what the file held before the new edits.
  std::optional<std::vector<tRecordRec>> beforeEdits_;
  /// Those that the new edits have added or taken out.
  std::unordered_set<tRecordRec> addedOrRemoved_;
  bool isNewlyArranged_ = false;
  std::unordered_set<tRecordRec> new_;
  /// The catalogs of which some have joined. From the first that leaves no more do, but others may have come before.
  std::unordered_set<int32_t> joined_;
  /// For a file that somebody removes while people go on changing the collection.
  std::vector<uint8_t> lastContent_;
};
