// Applies one operation to the selected records of a collection, or to all of them.
//
// A helper serves one command, on the caller's thread. An operation answers whether the run as a whole worked: the
// failure of a single record is collected under its name, and shown at the end or, when the thread keeps its errors
// pending, the first one is left pending. Session, environment, category sections and a CMultiCatalogCollection must
// outlive the helper.
#pragma once

#include <map>
#include <optional>
#include <span>
#include <string>
#include <unordered_set>
#include <vector>

#include "base/containers/list_of.h"
#include "base/file/awaited_files.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "operations/saving/record_finder.h"
#include "operations/selection/contained_assets.h"
#include "operations/selection/records_together.h"
#include "operations/selection/selected_record.h"

class CActionManager;
class CAsset;
class CCataloger;
class CMultiCatalogCollection;
class CRecordList;
struct IAssetAccessCollection2;
struct IAssetConvert2;
enum class JpegTransform : int32_t;

/// The categories of one catalog of a collection.
struct tSimpleCategoryRec {
  CInterfacePtr<ICategories> categories;
  CInterfacePtr<ICatalog> catalog;
  int32_t catalogID = 0;
  int32_t rows = 0;
};

struct tCategoryRec {
  static constexpr int32_t kUnused = -1;
  int32_t categoryID = kUnused;
  int32_t catalogID = 0;
};

/// A cataloger that its owner has prepared for one catalog.
struct tCatalogerListEntry {
  CCataloger* cataloger = nullptr;
  CAppEnv* env = nullptr;
  CInterfacePtr<ICatalog> catalog;
};

class CSelectionHelper {
 public:
  /// Answers the ID of a label or rating in that catalog's list, or nothing, and an error, when the list lacks it.
  using EntryIn = std::function<std::optional<int32_t>(int32_t catalogID)>;
  using PreviewProc = std::function<void(IAssetTag* record, IAssetAccess* asset, const tRecordRec& id)>;

  /// For one catalog. `recordIDs` stand in for the selection, and `destination` saves the user the choice of a folder.
  /// These two, the environment and the categories may be null.
  CSelectionHelper(CPictaraSession* session, CAppEnv* env, ICatalog* catalog, IAssetTagCollection* collection,
                   ICategories* categories, const std::vector<int32_t>* recordIDs, IAssetAccess* destination,
                   bool showProgress);
  /// For several catalogs. `sections` and `destination` may be null.
  CSelectionHelper(CPictaraSession* session, IAssetTagSuperCollection* collection,
                   const CListOf<tSimpleCategoryRec>* sections, bool showProgress, IAssetAccess* destination);
  CSelectionHelper(CMultiCatalogCollection* collection, const CListOf<tSimpleCategoryRec>* sections, bool showProgress,
                   IAssetAccess* destination);

  /// On the main thread, where its dialogs let the user go on. Meanwhile the collection must not be closed.
  static bool IsSelectionHelperRunning();
  /// Makes a command count as running that has more to do than to walk its records.
  class Running {
   public:
    Running();
    Running(const Running&) = delete;
    Running& operator=(const Running&) = delete;
    ~Running();

   private:
    const int32_t count_;
  };

  // ---- The records
  /// They stand in for the selection. Each run uses up those that it gets to.
  void SetExternalWorkingList(std::vector<tRecordRec> records) { externalList_ = std::move(records); }
  void UseThisCatalog(ICatalog* catalog) { catalog_ = catalog; }
  /// They are no failures then.
  void PassOverRecordsWithoutFiles() { passesOverFileless_ = true; }
  /// The records that are still to do. During a run the first is the one at hand.
  std::span<const tRecordRec> GetWorkingList() const { return std::span(workingList_).subspan(done_); }
  /// The selected records, or all, in the collection's order.
  std::optional<std::vector<tRecordRec>> CreateWorkingList(bool allRecords) const;
  /// For a run that spends long on one record: lets the user cancel meanwhile. False when he has.
  bool goesOn() const { return !letCancel_ || letCancel_(); }
  /// Of the last run.
  int32_t countFailedRecords() const { return failed_; }
  /// Of records that did not fail themselves, too.
  int32_t countFailedRelatedFiles() const { return failedRelated_; }
  /// Leaves `*categories` alone for a helper without sections.
  bool getCategoriesByCatalogID(int32_t catalogID, ICategories** categories) const;
  static bool countSelectedRecords(IAssetTagSuperCollection* collection, int32_t* count);
  /// `catalog`, which may be null, receives that of the first selected record.
  static bool selectionContainsOneCatalogOnly(CPictaraSession* session, IAssetTagSuperCollection* collection,
                                              bool* oneCatalog, ICatalog** catalog);

  // ---- Deleting
  /// The warning also lets the user have the assets deleted. Without it they stay.
  bool DeleteSelectedAssetTags(bool warn);
  /// For a caller that has asked the user itself.
  bool DeleteSelectedAssetTagsAndAssets();
  /// From the collection only.
  bool RemoveSelectedAssetTags();

  // ---- Updating. A null environment stands for each catalog's default one.
  bool UpdateSelectedAssetTags(CAppEnv* env, bool forceUpdate, bool showProgress);
  bool UpdateAndRecatalogSelectedAssetTags(CAppEnv* env, bool forceUpdate, bool showProgress);
  bool UpdateSelectedAssetTags(const CListOf<tCatalogerListEntry>& catalogers);
  bool UpdateAndRecatalogSelectedAssetTags(const CListOf<tCatalogerListEntry>& catalogers);
  /// Lets the user locate the assets that are missing.
  bool UpdateSelectedAssetReferences();

  // ---- Thumbnails and fields
  /// Clockwise.
  bool RotateSelectedThumbnails(int32_t quarterTurns);
  bool OptimizeSelectedThumbnails();
  /// Each catalog has a list of its own. `entryIn` is null to clear the value.
  bool LabelOrRateSelectedRecords(const GUID& field, bool isLabel, const EntryIn& entryIn);

  // ---- Showing and handing over
  bool RevealSelectedAssets();
  bool PreviewSelectedAssets(const PreviewProc& preview);
  /// `addSlide` also gets the records whose assets are missing, with a null asset.
  bool MakeSlidesOfSelectedAssets(const tSelectionRecordProc& addSlide);
  /// These two only walk the records.
  bool ShowInfoForSelectedAssets();
  bool ShowIPTCInfoForSelectedAssets() { return ShowInfoForSelectedAssets(); }
  bool MailSelectedAssets(bool allRecords);
  /// A null program stands for the one that the desktop has for the file.
  bool OpenSelectedAssetsWithApp(const osFileSpec* program);
  bool PrintSelectedAssetsWithApp(const osFileSpec* program);
  /// Relative to the address of the web application.
  bool GetLinkedURLs(CListOf<CXString>* links);

  // ---- Files. A result argument may be null, and receives null when no asset was made.
  bool CopySelectedAssets(bool allRecords, IAssetAccess** firstCopy);
  bool MoveSelectedAssets(bool allRecords, IAssetAccess** firstMoved);
  /// The transformation applies to the picture as it is shown.
  bool TransformSelectedOriginalJPEGs(JpegTransform transform);
  /// Without a converter the user chooses one. `parameters` may be null.
  bool ConvertSelectedAssets(IAssetConvert2* converter, const CXString* parameters, IAssetAccess** lastResult);
  bool AssetActionForSelectedAssets(const CXString& action);
  /// With a `destination` folder the action's own is not used. `results` may be null.
  bool AssetActionForAllAssets(const CXString& action, CAsset* destination, IAssetAccessCollection2* results);

  // ---- Versions. With neither user nor comment, the user is asked for them.
  bool CheckOutSelectedAssets();
  bool CheckInSelectedAssets(CAppEnv* env, const CXString* user, const CXString* comment, bool keepCheckedOut);
  bool CheckInSelectedAssets(const CListOf<tCatalogerListEntry>& catalogers, const CXString* user,
                             const CXString* comment, bool keepCheckedOut);
  bool UndoCheckOutSelectedAssets();
  bool ShowHistoryOfSelectedAssets();
  static bool isNotCheckedOut(ICatalog* catalog, IAssetTag* record, bool report);
  /// The record's working copy or, with `related`, that of its related file `asset`.
  static bool getCheckoutAsset(CAppEnv* env, ICatalog* catalog, IAssetTag* record, IAssetAccess* asset, bool mayAskUser,
                               bool related, IAssetAccess** workingCopy);

  // ---- Exporting. A file is replaced only by a complete export. `interactive` asks for the encoding.
  bool ExportSelectedAssetTags(CAppEnv* env, const osFileSpec& file, bool allRecords, bool interactive, bool utf8);
  /// A null list stands for all categories.
  bool ExportSelectedCategories(CAppEnv* env, const osFileSpec& file, const std::vector<int32_t>* categoryIDs,
                                bool interactive, bool utf8, bool visibleOnly);
  bool ExportSelectedCategoriesSC(CAppEnv* env, const osFileSpec& file, const std::vector<tCategoryRec>* categories,
                                  bool interactive, bool utf8, bool visibleOnly);
  static bool getUTFWarning(CAppEnv* env, bool* utf8);

 private:
  enum class FolderUse { kCopies, kLocalCopies, kWorkingCopies };
  struct DeleteOptions;
  class Catalogers;

  // selection_run.cpp
  bool DoOnSelectionHelper(SelectionOperation operation);
  bool walkWorkingList(SelectionOperation& operation);
  bool finishGroup();
  bool loadRecord(const SelectionOperation& operation, SelectedRecord* record);
  bool readRecord(SelectedRecord* record);
  CAppEnv* environmentOf(const SelectionOperation& operation, const SelectedRecord& record);
  bool treatRecord(SelectionOperation& operation, SelectedRecord& record);
  bool treatWithFile(const SelectionOperation& operation, const SelectedRecord& record);
  /// Has the user choose the run's folder, once. A cancel ends the run.
  bool assureDestinationContainer(CAppEnv* env, SelectionText prompt, FolderUse use, int32_t* chooserOption = nullptr);

  // delete_records.cpp
  bool deleteRecords(bool warn, bool withAssets);
  void DeleteWarning(const SelectedRecord& first, bool* deleteAssets);
  bool DeleteRecord(const SelectedRecord& record, DeleteOptions& options);
  bool deleteRecordOfDeletedAsset(const SelectedRecord& record);

  // version_operations.cpp
  bool ShowHistoryOfAsset(const SelectedRecord& record);

  // update_records.cpp
  bool UpdateOrRecatalogSelectedAssetTags_Common(Catalogers& catalogers, bool recatalog, uint32_t flags);
  bool passOverMissing(const SelectedRecord& record);

  // convert_assets.cpp
  /// Keeps what the run makes from taking the names of missing files that records wait for.
  AwaitedFiles leaveNamesOfMissingFiles() const;

  // copy_and_move.cpp
  /// What is noted about another file comes after that, which may get a new name. Each record waits once, and none
  /// without need: a run that is cancelled leaves behind what waits.
  bool waitsForNotedFile(const SelectedRecord& record);

  // hand_over.cpp
  bool getFileSpec(const SelectedRecord& record, bool forEditing, osFileSpec* file);
  bool handToProgram(const SelectedRecord& record, const osFileSpec* program, bool print);

  // asset_actions.cpp
  /// All but storing the results. `usedEnv`, which may be null, receives the environment of the last record.
  bool DoAssetAction(CActionManager& action, const CXString& name, SelectionText title, uint32_t flags,
                     CAppEnv** usedEnv = nullptr);
  bool storeResults(CActionManager& action, IAssetAccessCollection2* results, const CXString* folder);

  CPictaraSession* session_;
  CAppEnv* env_ = nullptr;
  CInterfacePtr<ICatalog> catalog_;
  CInterfacePtr<IAssetTagCollection> collection_;
  CInterfacePtr<ICategories> categories_;
  CInterfacePtr<IAssetTagSuperCollection> superCollection_;
  /// Null unless the helper was made for one.
  CMultiCatalogCollection* shown_ = nullptr;
  const CListOf<tSimpleCategoryRec>* sections_ = nullptr;
  CInterfacePtr<IAssetAccess> destination_;
  bool showProgress_;
  bool passesOverFileless_ = false;
  std::optional<std::vector<tRecordRec>> externalList_;

  // The run
  std::vector<tRecordRec> workingList_;
  /// By catalog ID. Finding one costs several times as much as reading a record.
  std::map<int32_t, CAppEnv*> environments_;
  /// By catalog ID.
  std::map<int32_t, RecordFinder> noLongerShown_;
  size_t done_ = 0;
  int32_t failed_ = 0;
  int32_t failedRelated_ = 0;
  bool cancelled_ = false;
  /// Empty between runs.
  std::function<bool()> letCancel_;
  std::optional<ContainedAssets> contained_;
  std::optional<RecordsTogether> together_;
  /// The record at hand comes again, as the last one.
  bool postponed_ = false;
  std::unordered_set<tRecordRec> waited_;
  /// The paths of the files that waited for none, or no longer.
  std::unordered_set<std::string> hadTurn_;
};

/// Copies the assets of a category's records into a folder, and writes the category's metadata there.
bool CopyCategoryAssetsToFolder(CAppEnv* env, ICatalog* catalog, ICategories* categories, int32_t categoryID,
                                const osFileSpec& folder);
/// Those of the listed records that belong to the catalog. Protected ones stay.
bool deleteListedRecords(CPictaraSession* session, ICatalog* catalog, const CRecordList& records);
