// Turns assets into the records of one catalog, and brings records up to date, under one asset handling set.
//
// One thread uses an object at a time, and the process makes one record at a time, while other threads decode the files
// that come next. The failure of a single asset is collected under its name and the run goes on; a full disk, a cancel,
// or a damaged or closed catalog ends it.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "base/text/cxstring.h"
#include "cataloging/run/met_asset.h"
#include "cataloging/run/processing_method.h"
#include "platform/com/interface_ptr.h"

class AssetCopy;
class CCatalogerAssetTag;
class CCatalogingProgress;
class CCatalogingProgressDialog;
class CPictaraSession;
class CRecordList;
struct CAppEnv;
struct IAsset;
struct IAssetAccessCollection;
struct IAssetInformation;
struct IAssetParser;
struct IAssetTag;
struct ICatalog;
struct ICategories;
struct IFieldSupport;
struct IIDList;
struct IPixmap;
struct IRecord;
struct ITableLayout;
enum class LayoutKind : int32_t;

namespace cataloging {
class AssetNotes;
class CentralFolder;
class ContainerCheck;
class ExcludedAssets;
class FieldMaps;
class FieldPresets;
class FileMatching;
class ReadAhead;
class RecordTemplates;
enum class Turn : uint8_t;
struct KnownContents;
struct NewLinks;
}  // namespace cataloging

/// What its store says about an asset's identity.
struct AssetBaseInfo {
  std::optional<uint32_t> assetID;
  std::optional<uint32_t> fileIdentifier;
  CXString modificationID;
  CXString name;
  CXString folder;
};

class CCataloger {
 public:
  static constexpr int32_t kNoCategory = -1;

  /// The environment must outlive the object.
  CCataloger(CAppEnv* env, ICatalog* catalog, ICategories* categories);
  CCataloger(const CCataloger&) = delete;
  CCataloger& operator=(const CCataloger&) = delete;
  ~CCataloger();

  // ---- A run

  /// The collection that should receive a run's records: `current`, or a new one if the user prefers that.
  static bool PrepareCatalogAssets(CPictaraSession* session, IAssetTagCollection* current,
                                   IAssetTagCollection** records);
  /// Leaves the error-collecting level of `CatalogAssets` open, for the caller to end.
  void SuppresEndCollectingErrors() { endCollecting_ = false; }
  /// `records`, which receives the new records, `procedure` and `progress` may be null.
  bool CatalogAssets(IAssetTagCollection* records, IAssetAccessCollection* assets, const CXString& permissionTemplate,
                     uint32_t flags, CatalogingProgressProc procedure, void* data, int32_t categoryID,
                     bool showProgress, CCatalogingProgress* progress);
  /// By default as many as there are processors. With one, nothing is read ahead.
  void setDecodingThreads(int32_t count) { decodingThreads_ = count; }
  /// For the progress procedure: ends the run after the asset at hand.
  void stopRun() { stop_ = true; }
  void checkCanceled();
  bool isDamaged() const;
  /// Whether that is the pending error: a catalog that somebody compacts or repairs takes no records meanwhile.
  static bool isCatalogBusy();
  /// False when the catalog has closed, or the run ends.
  bool waitUntilAccessible();

  // ---- Identifying assets

  static bool GetFieldSupport(LayoutKind table, IFieldSupport** fields);
  bool GetAssetBaseInfo(IAssetAccess* asset, AssetBaseInfo* info);
  bool GetAssetModID(IAssetAccess* asset, CXString* modificationID);
  /// Nothing when the catalog, such as one whose server has gone, gives no answer.
  static std::optional<std::vector<int32_t>> recordsOfAsset(CAppEnv* env, ICatalog* catalog, ICategories* categories,
                                                            IAssetAccess* asset);
  /// For many assets in one question. False for those that have no record; nothing as above.
  static std::optional<std::vector<bool>> mayHaveRecords(CAppEnv* env, ICatalog* catalog, ICategories* categories,
                                                         std::span<const CInterfacePtr<IAssetAccess>> assets);
  /// For many assets in one question: whether a served catalog hides a record of theirs from its user.
  static std::optional<std::vector<bool>> haveHiddenRecords(CAppEnv* env, ICatalog* catalog, ICategories* categories,
                                                            std::span<const CInterfacePtr<IAssetAccess>> assets);
  /// False, without an error, when the asset has no record.
  static bool findAssetInCatalog(CAppEnv* env, ICatalog* catalog, ICategories* categories, IAssetAccess* asset,
                                 IIDList** recordIDs);
  /// Whether this thread is reading the asset for a record that the catalog does not have yet.
  static bool isBeingAdded(IAssetAccess* asset);
  bool checkAssetIsUpToDate(IAssetTag* record, IAssetAccess* asset, const CXString& modificationID, bool* upToDate);

  // ---- Existing records

  /// Comes before `UpdateAssetInCatalog` and `CatalogAsset`. `progress` is the caller's, and may be null.
  bool StartUpdatingAssetTags(uint32_t recordCount, bool forceUpdate, bool showProgress,
                              CCatalogingProgress* progress = nullptr);
  /// Counts a record whose asset is missing.
  void PassOverAssetTag(const CXString& name);
  bool UpdateAssetInCatalog(IAssetTag* record, IAsset* asset, const CXString& modificationID, bool* unchanged);
  bool IsUpdatingAssetTagsCanceled() const;
  bool EndUpdatingAssetTags() { return true; }
  /// Whether the file at a record's place is certainly another one than that which the record has read.
  bool isOtherFile(IAssetTag* record, IAssetAccess* file);
  /// The same for one that somebody has shown in place of the record's, which is missing.
  bool isPlainlyOther(IAssetTag* record, IAssetAccess* shown);
  /// Whether nothing but texts may have been written into the picture that the record has read.
  bool hasSamePicture(IAssetTag* record, IAssetAccess* file);
  /// For a record whose thumbnail was turned together with its file: gives it the one that it would read there, by
  /// which later runs know the picture. One that people have changed stays. Does not save.
  void drawAnew(IAssetTag* record, IAssetAccess* file);
  /// What a record's asset was until now.
  struct FormerAsset {
    /// It stays, and is found by its record, which has a copy of it.
    IAssetAccess* source = nullptr;
    /// The modification ID before the program itself changed, copied or moved it.
    std::optional<CXString> state;
    /// In a way that the record does not know yet.
    bool contentsChanged = false;
    /// Of what lies inside it, before the program itself took something out.
    std::optional<CXString> stateOfContents{};
  };
  /// For a record whose asset is now `asset`. The records of its sub-assets follow. A record that did not know the
  /// former state has yet to read what somebody else has changed, so the next update still does.
  bool UpdateAssetRef(IAssetTag* record, IAssetAccess* asset, bool showProgress, const FormerAsset& former);
  bool UpdateAssetRef(IAssetTag* record, IAssetAccess* asset, bool showProgress) {
    return UpdateAssetRef(record, asset, showProgress, FormerAsset());
  }
  /// For a record whose missing file somebody has shown. If that was cataloged anew meanwhile, and `mayJoin` agrees to
  /// give up that new record, this one takes over all that people have entered there. Both stay without `mayJoin`,
  /// where they contradict each other, and where the user may have chosen another photo that somebody has described.
  bool leadToFile(IAssetTag* record, IAssetAccess* file, const std::function<bool(int32_t newRecord)>& mayJoin = {});
  /// Before a record of another catalog is added. Those that have lost its file come to that first, as when a run meets
  /// it, which would not look for them afterwards.
  void bringRecordsToFileOf(IAssetTag* record);
  /// Once it has been added: leads it to its file where that has been moved, if another record knows the place. Answers
  /// whether it has. What lies in the file follows by its relations, if there are any yet.
  bool leadToMovedFile(IAssetTag* record);
  /// The same for the contents once these are related to the record.
  void leadContentsTo(IAssetTag* container);
  /// For a record that is about to go, as its file has: gives other records of equal files what people have entered in
  /// this one, as a run does after other programs have deleted a file. `hasGone` is asked only where there are any.
  void describeCopiesOf(IAssetTag* deleted, const std::function<bool()>& hasGone);
  /// Comes before the first of them: records that are about to go, too, and so don't count as copies that stay.
  void leaveOut(std::set<int32_t> doomed);
  /// Catalogs one record's asset again, with its sub-assets. `orphans`, which may be null, receives the records of the
  /// sub-assets that have gone, as far as the user may delete them.
  bool CatalogAsset(CPictaraSession* session, IAssetTag* record, IAssetAccess* asset, IAssetTagCollection* records,
                    bool update, CRecordList* orphans, int32_t categoryID);

 private:
  friend class cataloging::FileMatching;

  /// Where an asset stands in the walk. Every pointer may be null.
  struct Placement {
    IAssetTagCollection* records = nullptr;
    IAssetAccess* parentAsset = nullptr;
    IAssetTag* parentRecord = nullptr;
    bool parentCopied = false;
    /// The parent's record is cataloged again. What lies inside it has its records, and needs no second ones.
    bool isAgain = false;
    int32_t categoryID = kNoCategory;
    /// The records inside the parent, which is saved with its links to them once, however many they are.
    cataloging::NewLinks* found = nullptr;
    /// Where the parser tells which records its assets have had, and which of the assets this is.
    const cataloging::KnownContents* known = nullptr;
    size_t position = 0;
  };
  struct Outcome {
    assetProcessingMethod method = kAssetFailed;
    CInterfacePtr<IAssetTag> record;
    /// Of an asset that was copied into the central folder.
    std::shared_ptr<const AssetCopy> copy{};
    /// The asset has a record that the user does not see, and so has what lies in it.
    bool isHidden = false;
    /// The record whose texts a new one has got.
    CInterfacePtr<IAssetTag> original{};
  };
  /// A file whose turn comes once the run has met all others.
  struct PutOff {
    CInterfacePtr<IAssetAccess> file;
    int32_t categoryID;
    cataloging::Turn turn;
  };
  struct SourceAsset {
    IAssetAccess* asset;
    /// Its modification ID when somebody began to copy it.
    CXString state;
  };
  struct Matches {
    std::vector<int32_t> records;
    /// The asset is the source from which the records' asset was copied.
    bool bySource = false;
    /// Of these, those that know the source in another place.
    std::set<int32_t> moved{};
    /// Those that know another file in the source's place, which may have been saved anew. With what tells that file.
    std::map<int32_t, std::string> replaced{};
    /// Those that know the asset as their source, while their copy isn't in its place.
    std::vector<int32_t> withoutCopy{};
    /// That of the same photo, whose copy was edited too, or deleted. The asset gets another copy, and the same texts.
    std::optional<int32_t> ofOtherVersion{};
  };
  enum class Purpose { kCataloging, kUpdating, kRefreshingReference };

  // cataloger.cpp
  bool init(CatalogingProgressProc procedure, void* data, bool showProgress, Purpose purpose);
  void createProgress();
  bool countsAssets() const;
  bool hasEnded();
  void cancelRun();
  void checkForStop(bool succeeded);
  void report(IAssetTagCollection* records, assetProcessingMethod method, IAssetAccess* asset, int32_t recordID = 0);
  CInterfacePtr<CCatalogerAssetTag> newTag() const;
  CInterfacePtr<IAssetTag> fetchRecord(IAssetTagCollection* records, int32_t id);
  IAssetTagCollection* privateCollection();

  // cataloger_walk.cpp
  bool catalogAll(IAssetAccessCollection* assets, const Placement& place);
  std::unique_ptr<cataloging::ReadAhead> newReadAhead(IAssetAccessCollection* assets);
  bool willReadAsset(IAssetAccess* asset, AssetBaseInfo* info);
  bool countAssetsToBeCataloged(IAssetAccessCollection* assets);
  bool countAssetsToBeCataloged(IAssetAccess* asset);
  template <class Visit>
  bool forEachSubAsset(IAssetAccess* asset, const Visit& visit, bool mayAskUser = true, IAssetTag* record = nullptr,
                       cataloging::KnownContents* known = nullptr);
  cataloging::KnownContents recognizeContents(IAssetParser* parser, IAssetTag* record);
  bool catalogAnyAsset(IAssetTag* existing, IAssetAccess* asset, const Placement& place, bool update);
  std::optional<bool> catalogWithoutContents(IAssetTag* existing, IAssetAccess* asset, const Placement& place,
                                             bool update, Outcome* outcome);
  bool catalogContents(IAssetAccess* asset, const Placement& place, const Outcome& outcome, bool update);
  bool updateExistingRecord(IAssetTag* record, IAssetAccess* asset, Outcome* outcome);
  bool catalogSingleAsset(IAssetAccess* asset, const Placement& place, bool update, Outcome* outcome);
  bool addOrUpdate(IAssetAccess* asset, const CXString& name, const Placement& place, bool update, Outcome* outcome);
  /// For the end of the run, when it looks for what people have entered for equal ones that have gone.
  void noteMet(IAssetAccess* asset, int32_t recordID);
  bool canOpenCopies(const Matches& found);
  bool hasOtherFile(IAssetTag* record, IAssetAccess* asset, const CXString& modificationID, bool bySource);
  void noteReturned(IAssetAccess* file, const CXString& modificationID, const std::vector<int32_t>& records);
  bool linkFoundRecords(IAssetAccess* asset, const CXString& modificationID, const Matches& found,
                        const Placement& place, Outcome* outcome, bool* isRenumbered);
  bool updateFoundRecords(IAssetAccess* asset, const CXString& modificationID, const Matches& found,
                          const Placement& place, Outcome* outcome, bool* isRenumbered);

  // cataloger_search.cpp
  bool hasUsableIdentityField() const;
  /// By its source only a record inside `container` is found, unless that is null: the source may be another archive
  /// by now, with contents of the same names.
  bool searchCatalogForAsset(IAssetAccess* asset, const AssetBaseInfo& info, bool alsoBySource, Matches* found,
                             IAssetTag* container = nullptr);
  /// Those of the asset at its place, and of none of its neighbours there.
  bool searchRecordsOf(IAssetAccess* asset, const AssetBaseInfo& info, bool alsoBySource, const Placement& place,
                       Matches* found);
  bool hasHiddenRecord(IAssetAccess* asset, const AssetBaseInfo& info, const Placement& place);
  bool isInside(int32_t recordID, IAssetTag* container);
  /// Whether the source is a new version of what the record's copy holds, though the disk doesn't tell that.
  bool isSavedAnew(IAssetAccess* source, IRecord* record, std::span<const uint8_t> copyReference);
  /// Whether the record's copy of a source has been edited, and so has the source, which then gets a record too.
  bool hasOwnEdits(IRecord* found, IAssetAccess* source, const CXString& sourceState);
  const std::map<std::string, int32_t>& numbersOfSources();
  bool searchMovedSource(IAssetAccess* asset, const AssetBaseInfo& info, Matches* found);
  bool searchInsideContainer(IAssetAccess* asset, const AssetBaseInfo& info, Matches* found);
  std::shared_ptr<const std::multimap<uint32_t, int32_t>> recordsInside(IAssetAccess* container);

  // cataloger_check_in.cpp
  bool tryToCheckInAsset(IAssetAccess* asset, bool* checkedIn);

  // cataloger_add.cpp
  /// `info` is null where an asset may have several records. Else, if somebody has made one meanwhile, that is `found`.
  bool addAssetToCatalog(IAssetAccess* asset, const Placement& place, const AssetBaseInfo* info, Matches* found,
                         Outcome* outcome);
  bool giveWayToOthers(IAssetTag* record, IAssetAccess* asset, const Placement& place, const AssetBaseInfo& info,
                       Matches* found);
  bool rememberSource(IAssetInformation* record, const SourceAsset& source, IAssetAccess* copy,
                      CCatalogerAssetTag* tag);
  bool readOriginalCatalogingAssetInfo(IAssetAccess* source, CCatalogerAssetTag* tag);
  bool followSource(IAssetAccess* source, int32_t recordID);
  void followSources(IAssetAccess* source, Matches* found);
  bool rememberCopiedState(IAssetInformation* record, const CXString& sourceState, IAssetAccess* copy);
  bool fillNewRecord(IAssetTag* record, const SourceAsset& source, IAssetAccess* copy, const Placement& place,
                     CInterfacePtr<IAssetTag>* original);
  void describeLike(IAssetTag* record, IAssetTag* other, bool takesMarks = true);
  std::vector<int32_t> chosenCategoriesOf(IAssetTag* record);
  bool runPlugIns(IAssetAccess* filterSource, IAssetAccess* asset, IAssetTag* record, CCatalogerAssetTag* tag);
  bool runFilters(IAssetAccess* filterSource, IAssetAccess* asset, CCatalogerAssetTag* tag);
  static bool assignCategory(IAssetTag* record, int32_t categoryID);
  bool postProcessSaveAssetTag(IAssetTag* record, IAssetAccess* asset, const Placement& place);

  // cataloger_identity.cpp
  /// For a record whose asset has not changed: adds what finds the asset on another mount or medium, or tells of a
  /// change, and composes its names. Answers whether the record must be saved, which needs no new modification time.
  bool completeIdentity(IAssetTag* record, IAssetAccess* asset, const CXString& modificationID);
  /// Names the place of the file as it is named now that somebody shares its folder, or no longer does.
  bool renamePlace(IAssetTag* record, IAssetAccess* file);

  // cataloger_locate.cpp
  bool mayBeJoined(IAssetTag* record);
  bool takeEntriesOf(IAssetTag* other, IAssetTag* record, bool maybeAnother);
  bool isAsJoined(IAssetTag* joined);
  void describeContentsLike(IAssetTag* document, IAssetTag* original, bool areNew);
  /// `made` are the results of asset actions, each with its source.
  void describeRemainingCopies(const std::map<int32_t, int32_t>& made, IAssetTag* deleted = nullptr,
                               const std::vector<int32_t>& ofDeleted = {});

  // cataloger_update.cpp
  bool updateAssetInCatalog(IAssetTag* record, IAssetAccess* asset, IAsset* assetObject, const CXString& modificationID,
                            const Placement& place, bool* unchanged);
  bool updateFromAsset(IAssetTag* record, IAssetAccess* asset, IAsset* assetObject, const CXString& modificationID,
                       const Placement& place, bool* unchanged);
  /// Begins again with what somebody has entered in the record meanwhile.
  bool keepingOthersEntries(IAssetTag* record, const std::function<bool()>& update);
  bool saveChangeByRun(IAssetTag* record, uint32_t changedByPeople);
  bool noteGone(IAssetTag* record);
  void noteGoneContents(IAssetTag* file, const cataloging::NewLinks& present);
  bool refreshCopy(IAssetTag* record, IAssetAccess* source, const CXString& sourceState, IAssetAccess* copy,
                   bool* refreshed);
  bool rereadAsset(IAssetTag* record, IAssetAccess* asset, IAsset* assetObject, IAssetTag* container);
  bool refreshReference(IAssetTag* record, IAssetAccess* asset, const FormerAsset& former);
  void followContents(IAssetTag* record, const CXString& formerState);

  CAppEnv* const env_;
  const CInterfacePtr<ICatalog> catalog_;
  const CInterfacePtr<ICategories> categories_;
  const CInterfacePtr<ICategories> categoriesInUse_;
  CInterfacePtr<ITableLayout> layout_;
  CInterfacePtr<IIDList> recordFields_;
  CInterfacePtr<IAssetTagCollection> privateCollection_;
  std::vector<uint8_t> catalogReference_;

  std::shared_ptr<cataloging::FieldMaps> fieldMaps_;
  std::unique_ptr<cataloging::CentralFolder> centralFolder_;
  const std::unique_ptr<cataloging::ContainerCheck> containers_;
  std::unique_ptr<cataloging::ExcludedAssets> excluded_;
  std::unique_ptr<cataloging::FieldPresets> presets_;
  std::unique_ptr<cataloging::RecordTemplates> templates_;
  std::unique_ptr<cataloging::AssetNotes> notes_;
  const std::unique_ptr<cataloging::FileMatching> matching_;
  /// During a run.
  cataloging::ReadAhead* readAhead_ = nullptr;
  int32_t decodingThreads_;

  CatalogingProgressProc procedure_ = nullptr;
  void* procedureData_ = nullptr;
  CCatalogingProgress* progress_ = nullptr;
  std::unique_ptr<CCatalogingProgress> ownProgress_;
  CCatalogingProgressDialog* dialog_ = nullptr;

  CXString permissionTemplate_;
  uint32_t flags_ = 0;
  int32_t total_ = 0;
  int32_t processed_ = 0;
  int32_t failures_ = 0;
  /// How many records of former versions may still learn what their files hold. Each may take a slow disk some
  /// milliseconds.
  int32_t toLearn_ = 1'000;
  /// While one record is cataloged again: the records whose assets have been met.
  std::set<int32_t>* seenRecords_ = nullptr;
  /// Null but during a run, until it has met all files.
  std::vector<PutOff>* putOff_ = nullptr;
  /// What a run has met that had its record.
  std::vector<cataloging::MetAsset> met_;
  bool notesMet_ = false;  ///< Until it has cataloged them all.
  /// Of the places from which files were copied, by what tells these files from all others.
  std::optional<std::map<std::string, int32_t>> numbersOfSources_;
  /// For a file whose place another record has had.
  bool looksAgain_ = false;
  bool stop_ = false;
  bool canceled_ = false;
  bool forceUpdate_ = false;
  /// Whether files without records get new ones.
  bool addsRecords_ = false;
  bool endCollecting_ = true;
};
