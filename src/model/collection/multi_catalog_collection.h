// The found records of several catalogs, all local or all of one server: what a collection window shows. It wraps an
// asset-tag super collection and keeps a CCatalogCollection for each member catalog.
//
// Safe to call from any thread. Objects are handed out with a reference. Before `initialize` and after `close`, every
// operation that needs the records fails with error 45231.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "base/containers/sparse_array.h"
#include "base/text/cxstring.h"
#include "base/thread/locks.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "platform/system/file_system.h"
#include "services/heap/object_heap.h"

class CApplicationPreferences;
class CAsset;
class CCatalog;
class CCatalogCollection;
class CImport;
class CRecord;
class CRecords;
class CServer;
class CollectionEdits;
struct CollectionEdit;
struct IAssetAccessCollection2;
struct INotifyClosingSC;
struct INotifySuperCollectionRecords;
enum class LayoutKind : int32_t;

class CMultiCatalogCollection final : public CObjectHeap {
 public:
  /// The categories to search in each catalog. Category 0 stands for every record of the catalog.
  using CategoriesByCatalog = CSparseArray<std::vector<int32_t>>;
  /// Each has narrowed what the former one found.
  using Searches = std::vector<CListOf<tQueryRec>>;

  static bool createLocalMultiCatalogCollection(CMultiCatalogCollection** collection);

  CMultiCatalogCollection();
  /// `server` is null for local catalogs. With `closes`, the super collection ends with this object.
  bool initialize(IRef* parent, CPictaraSession* session, CServer* server, IAssetTagSuperCollection* records,
                  bool closes);
  /// Its catalogs stay open for whoever else has them.
  void reset() override;
  /// Also closes its catalogs, unless another collection shows them.
  bool close();
  /// Takes up a new connection to the server, after the first was cut. It then has the served catalogs of these IDs,
  /// with all their records, and keeps its listeners. What it had before is handed out, for the caller to close. False
  /// when one of the catalogs can't be opened.
  bool goOnWith(CServer* server, const std::vector<int32_t>& databaseIDs, CMultiCatalogCollection** former);
  /// The same for local catalogs: it goes on with what `other` has. Listeners of that one are not taken over.
  void goOnAs(CRefPtr<CMultiCatalogCollection> other, CMultiCatalogCollection** former);
  /// A closing callback whose context is the collection.
  static void handleClosingProc(void* context);

  bool getPictaraSession(CPictaraSession** session);
  bool getServer(CServer** server);
  bool getAssetTagSuperCollection(IAssetTagSuperCollection** records);
  bool getParent(IRef** parent);
  CPictaraSession* peekPictaraSession();
  IAssetTagSuperCollection* peekIAssetTagSuperCollection();
  bool isRemote();
  /// The same for all objects over one super collection.
  uint32_t getID();
  uint32_t hashCode();
  bool equals(CMultiCatalogCollection* other);

  // ---- Member catalogs. A `catalogID` to fill may be null.
  bool addCatalogCollection(CCatalogCollection* collection, int32_t* catalogID = nullptr);
  bool addCatalog(ICatalog* catalog, int32_t* catalogID);
  bool addRemoteDatabase(int32_t databaseID, int32_t* catalogID);
  /// Tries every ID but -1; succeeds when at least one was added.
  bool addRemoteDatabases(const CListOf<int32_t>& databaseIDs);
  bool removeCatalogCollection(CCatalogCollection* collection);
  bool removeCatalogCollectionByCatalogID(int32_t catalogID);
  /// Whether one has closed by itself, as when its server ends.
  bool hasClosedCatalogs() { return !closedMembers().empty(); }
  /// Lets go of them. Answers their number.
  int32_t removeClosedCatalogs();

  bool countCatalogs(int32_t* count);
  bool getCatalogCollection(int32_t index, CCatalogCollection** collection);
  bool getCatalogCollectionByCatalogID(int32_t catalogID, CCatalogCollection** collection);
  bool getCatalog(int32_t index, CCatalog** catalog);
  bool getCatalogByID(int32_t catalogID, CCatalog** catalog);
  bool getRecords(int32_t index, CRecords** records);
  bool getRecordsByCatalogID(int32_t catalogID, CRecords** records);
  bool getCatalogIDs(std::vector<int32_t>* ids);
  bool getCatalogNames(std::vector<CXString>* names);
  /// The ID of the catalog at each index.
  static bool createCatalogMap(IAssetTagSuperCollection* records, CListOf<int32_t>* map);
  bool createCatalogMap(CListOf<int32_t>* map);

  /// Null unregisters the listener that was set last.
  bool setRecordListener(INotifySuperCollectionRecords* listener);
  bool setCatalogListener(INotifyClosingSC* listener);
  /// From now on, what the methods below add, take out and move is noted there. Null ends that.
  void noteEditsIn(std::shared_ptr<CollectionEdits> edits);
  bool areEditsNoted() { return peekEdits() != nullptr; }

  // ---- The found records, in display order
  bool countRecords(int32_t* count);
  bool countTotalRecords(int32_t* count);
  bool getRecord(int32_t index, CRecord** record);
  bool getRecord(int32_t catalogID, int32_t recordID, CRecord** record);
  bool getRecord(int32_t catalogID, int32_t recordID, IIDList* fields, CRecord** record);
  /// `start` and `count` count entries, of which each record has two: its catalog ID and its record ID.
  bool getCatalogRecordIDs(int32_t start, int32_t count, IUnsortedIDList** ids);
  bool getFoundRecords(std::vector<tRecordRec>* records);
  /// With what the live filter hides. Nothing if they are all that the catalogs hold, or can't be read.
  std::optional<std::vector<tRecordRec>> getUnfilteredRecords();
  bool getRecordCatalogID(int32_t index, int32_t* catalogID);
  bool getCatalogAndRecordID(int32_t index, int32_t* catalogID, int32_t* recordID);
  bool containsRecordByID(int32_t catalogID, int32_t recordID, bool* contains);
  /// -1 for a record that is not among those found.
  bool indexOf(CRecord* record, int32_t* index);
  bool addRecord(int32_t catalogID, int32_t recordID);
  /// `addedCount` may be null.
  bool addRecords(std::span<const tRecordRec> records, int32_t* addedCount, bool withProgress);
  bool removeRecord(int32_t catalogID, int32_t recordID);
  bool removeRecords(std::span<const tRecordRec> records);
  bool removeAllRecords();
  bool moveRecord(int32_t from, int32_t to);
  /// Before the record that stays if they come from behind it, and otherwise after it.
  bool moveRecords(const std::vector<tRecordRec>& records, const tRecordRec& staying);
  /// Replaces the found records by these, in this order. That is not noted as an edit. `searches` have found them.
  bool showRecords(std::span<const tRecordRec> records, Searches searches = {});
  /// Puts the found records in the order that they have among these. Others follow as they stand. Nor is that noted.
  bool arrangeRecords(std::span<const tRecordRec> order);

  /// Of all found records, of the given ones, and of one.
  bool getRecordFieldValues(std::span<const GUID> fields, IPack** values);
  bool getRecordFieldValues(std::span<const tRecordRec> records, std::span<const GUID> fields, IPack** values);
  bool getRecordFieldValues(int32_t catalogID, int32_t recordID, IIDList* fields, IPack** values);
  bool getFieldName(const GUID& field, CXString* name, bool* exists);
  bool getSuperLayoutFieldData(std::vector<CSuperLayoutFieldData>* fields);
  bool setICategories(int32_t catalogID, ICategories* categories);
  bool getDailyStatistics(const GUID& field, uint32_t firstDay, std::span<int32_t> counts);

  // ---- Sorting
  bool setSorting(const GUID& field);
  bool setSorting_Progress(const GUID& field, bool* cancelled);
  bool setFreesorted();
  bool setSortDirection(SortDirection direction);
  bool getSortDirection(SortDirection* direction);
  bool getSorting(SortMode* mode, GUID* field, SortDirection* direction);
  bool getSorting(GUID* field) { return getSorting(nullptr, field, nullptr); }
  bool getSortingType(SortMode* mode) { return getSorting(mode, nullptr, nullptr); }
  bool getSortIndexed(const GUID& field, bool* indexed);
  bool setPreferredSorting(const GUID& field);
  bool setPreferredSortDirection(SortDirection direction);
  bool sortIfAllowed(bool* sorted);

  // ---- Finding. A `mode` is a tQueryCombine, to which `find` may add flags of the query parser. `count` may be null.
  bool find(const CXString& text, uint32_t mode, int32_t* count);
  bool findCategories(const CXString& text, uint32_t mode, int32_t* count);
  bool findAll();
  bool findAllCategories();
  bool findNoRecords();
  /// Without `flags`, those of the default asset handling set hold.
  bool findMatchingRecords(const CategoriesByCatalog& categories, uint32_t mode, const int32_t* flags, int32_t* count);
  bool findRecords(const CListOf<tQueryRec>& queries, tQueryCombine combine);
  /// What led to the found records. Empty when somebody has added others.
  Searches getSearches();
  /// A new record has joined the found ones by itself, through the collection of its catalog.
  void noteJoined(const tRecordRec& record);
  /// Those of the records that the search which led to the found ones would not find now. None where no search did, and
  /// where all have joined these since: whoever picks them alone means them.
  std::vector<tRecordRec> noLongerFound(std::span<const tRecordRec> records);
  /// A text that narrows the found records now, and after each `find`, `findAll` and `findMatchingRecords`. What the
  /// previous one has hidden comes back first. That one stays when the new one is refused.
  bool setRecordLiveFilter(const CXString& text);
  /// The same, but it leaves alone what has been found by now.
  bool setNextRecordLiveFilter(const CXString& text);
  bool getRecordLiveFilter(CXString* text);
  bool performPostProcessQuery();
  /// Replaces the found records by those that the named record filter relates to `records` of `source`, which may be
  /// this collection. `progress` may be null.
  bool applyRecordFilter(CMultiCatalogCollection* source, std::span<const tRecordRec> records, const CXString& setName,
                         IProgress* progress);

  // ---- The collection as a whole
  bool clone(CMultiCatalogCollection** copy);
  /// With the found records in their order or, without `keepFound`, with the given ones.
  bool clone(CMultiCatalogCollection** copy, bool keepFound, std::span<const tRecordRec> records);
  bool save(const CXString& path);
  /// For one that comes from `path`: saved there, it leaves in the file what others have done to that since `status`,
  /// and with `hasMore` what the file holds of catalogs that did not open, or that a role hides. Call it before anybody
  /// else has the collection.
  bool noteFile(const CXString& path, const std::optional<platform::FileStatus>& status, bool hasMore);
  bool exportRecords(const CXString& path, bool utf8);
  bool exportCategories(const CXString& path, bool utf8);
  bool importRecords(int32_t catalogID, const CXString& permissions, const CXString& path);
  bool importCategories(int32_t catalogID, const CXString& path);
  bool doAction(const CXString& action, CAsset* asset, IAssetAccessCollection2* assets);
  bool fillFromCollectionSet(const CXString& setName, CCollectionSpec* spec, tFillFromSetMode mode, bool addCatalogs);

  // ---- The asset handling sets (AH) and permission templates (PT) that the user may use with a catalog
  bool AH_GetCount(ICatalog* catalog, uint32_t* count);
  bool AH_GetIndSet(uint32_t index, ICatalog* catalog, CXString* name);
  bool AH_SetExists(const CXString& name, ICatalog* catalog, bool* exists);
  bool AH_GetState(bool* advanced);
  bool AH_GetAskState(const CXString& catalogName, bool* ask);
  bool AH_GetDefaultSet(int32_t kind, const CXString& catalogName, CXString* name);
  bool AH_GetDefaultSet(int32_t kind, ICatalog* catalog, CXString* name);
  bool PT_GetCount(ICatalog* catalog, uint32_t* count);
  bool PT_GetIndSet(uint32_t index, ICatalog* catalog, CXString* name);
  bool PT_SetExists(const CXString& name, ICatalog* catalog, bool* exists);
  bool PT_GetDefaultSet(ICatalog* catalog, CXString* name);

 private:
  struct Binding;
  struct Member;
  /// What the live filter found, and what it left of that. Whatever differs from `left` by now has come or gone since.
  struct Unfiltered {
    std::vector<tRecordRec> records;
    std::vector<tRecordRec> left;
    /// They were all that the catalogs hold, so that those which are added meanwhile belong to them.
    bool everything = false;
    bool freeOrder = false;
    /// The live filter as a search. Empty when others may have joined what it left.
    CListOf<tQueryRec> filter;
  };

  ~CMultiCatalogCollection() override;

  /// What the collection is bound to. It stays whole for its holder, whoever closes the collection meanwhile.
  std::shared_ptr<const Binding> peekBinding();
  /// The same, and reports a collection that is not open.
  std::shared_ptr<const Binding> open();
  /// Runs a method of one of the super collection's interfaces.
  template <class Interface, class... Parameters, class... Arguments>
  bool call(HRESULT (Interface::*method)(Parameters...), Arguments&&... arguments);

  void unbind();
  void end(bool closesMembers);
  std::optional<Member> peekMember(int32_t catalogID);
  std::vector<int32_t> closedMembers();
  /// The ID under which that catalog is a member.
  std::optional<int32_t> memberIDOf(CCatalogCollection* collection);
  void appendMember(CCatalogCollection* collection, int32_t catalogID, int32_t* reportedID);
  bool addServedCollection(const Binding& binding, CCatalogCollection* collection, int32_t* catalogID);
  bool addRemoteCatalogByID(CServer* server, int32_t databaseID, int32_t* catalogID);
  bool addCatalogsFromCollectionSet(const CXString& setName);
  bool newEmptyCollection(CMultiCatalogCollection** collection);
  bool copyCatalogsInto(CMultiCatalogCollection* copy, CSparseArray<int32_t>* newIDs);
  bool findPosition(int32_t catalogID, int32_t recordID, int32_t* index);
  std::shared_ptr<CollectionEdits> peekEdits();
  /// Also does it to what the live filter hides.
  void noteEdit(CollectionEdit edit);
  void noteMove(std::vector<tRecordRec> moved, const tRecordRec& staying);
  bool addUnnoted(std::span<const tRecordRec> records);
  bool removeUnnoted(std::span<const tRecordRec> records);
  bool showNothing();
  /// In a free order.
  bool replaceInOrder(std::span<const tRecordRec> records);
  bool prepareImport(int32_t catalogID, const CXString& path, LayoutKind kind, CImport* importer);
  CRefPtr<CApplicationPreferences> applicationPreferences();
  bool parse(const CXString& text, bool categories, int32_t flags, CListOf<tQueryRec>* queries);
  bool rememberUnfiltered();
  /// Brings back what the live filter has hidden. If that fails, it stays hidden.
  bool showUnfiltered();
  /// The same for `hidden`, which follows what is shown and so remains right after a failure.
  bool bringBack(Unfiltered& hidden, std::vector<tRecordRec> shown, SortMode order);
  /// Others have joined the records that they found, since somebody wants them there.
  void forgetSearches();
  /// What is found has been replaced by what `searches` found.
  void forgetFormerResult(Searches searches = {});
  bool finishFind(int32_t* count);
  template <class Listener>
  bool setListener(Listener* listener, CInterfacePtr<Listener>* stored);

  CZthSimpleLock lock_;  ///< Guards the members below, and is never held across a call to another object.
  std::shared_ptr<const Binding> binding_;
  std::vector<Member> members_;
  CInterfacePtr<INotifySuperCollectionRecords> recordListener_;
  CInterfacePtr<INotifyClosingSC> catalogListener_;
  std::shared_ptr<CollectionEdits> edits_;
  struct OwnFile {
    CXString path;
    std::optional<platform::FileStatus> status;
    bool hasMore = false;
    /// Those shown when it was last read or written.
    std::vector<tRecordRec> records;
  };
  OwnFile file_;
  CXString liveFilter_;
  std::optional<Unfiltered> unfiltered_;  ///< While the live filter hides something.
  Searches searches_;
  std::vector<tRecordRec> joined_;  ///< Since these.
  bool remote_ = false;

  CZthSimpleLock membershipLock_;  ///< Held while a catalog joins or leaves, and by whoever needs them all to stay.
};
