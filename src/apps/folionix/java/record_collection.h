// What Java sees of a view of a collection window: its records and, through it, the window. The object names both by
// numbers, so it may outlive them; then everything fails with error 3003.
#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <vector>

#include "apps/folionix/records/open_record_views.h"
#include "apps/folionix/shell/java_host.h"
#include "java/peers/collection_peer.h"

class CCategoryCollection;
class CCollectionWindow;

class CRecordCollection final : public CCollectionPeer {
 public:
  /// `viewID` may be `JavaHost::kFirstRecordView`.
  explicit CRecordCollection(int32_t windowID, int32_t viewID = JavaHost::kFirstRecordView);
  /// Forgets the records that it was made for.
  void reset() override;

  int32_t GetWindowID() const { return windowID_; }

  // ---- On any thread
  bool getCollection(CMultiCatalogCollection** collection) override;
  /// 0 once the view is gone.
  uint32_t hashCode() override;
  bool equals(CCollectionPeer* other) override;

  bool countRecords(int32_t* count) override;
  bool getRecordAt(int32_t index, tRecordRec* record) override;
  bool indexOf(CRecord* record, int32_t* index) override;
  bool getRecordFieldValues(std::span<const GUID> fields, IPack** values) override;
  bool getRecordsOfCatalogAt(int32_t index, CRecords** records) override;
  bool getRecordsByCatalogID(int32_t catalogID, CRecords** records) override;

  // ---- On the main thread, like all that changes something
  /// Stands for the records that are selected now, whatever is selected later.
  bool getSelectedRecords(CRecordCollection** selected);
  bool countSelectedRecords(int32_t* count);
  bool getSelectedRecordsCatalogIDs(std::vector<int32_t>* catalogIDs);
  bool isRecordSelected(int32_t index, bool* selected);
  bool selectRecord(int32_t index) { return select(index, true); }
  bool deselectRecord(int32_t index) { return select(index, false); }
  bool selectAll() { return selectEach(true); }
  bool deselectAll() { return selectEach(false); }

  bool addCatalogCollection(CCatalogCollection* added) override;
  bool addCatalogByPath(const CXString& path);
  /// The window closes with its last catalog. One that it does not have is no failure.
  bool removeCatalogCollection(CCatalogCollection* removed) override;
  bool removeCatalogCollectionByCatalogID(int32_t catalogID) override;

  bool find(const CXString& text, uint32_t mode, int32_t* count) override;
  bool findAll() override;
  bool findCategories(const CXString& text, uint32_t mode, int32_t* count) override;
  bool findAllCategories() override;
  bool findMatchingRecords(const CMultiCatalogCollection::CategoriesByCatalog& categories, uint32_t mode,
                           const int32_t* flags, int32_t* count) override;
  /// For later finds. Answers what it was before; nothing for no filter.
  bool changeLiveFilter(const CXString& filter, std::optional<CXString>* previous);

  bool setSorting(const GUID& field) override;
  bool setFreesorted() override;
  bool setSortDirection(SortDirection direction) override;

  // ---- The tabs of the category pane
  bool countCategoryCollections(int32_t* count);
  bool getCategoryCollectionNames(std::vector<CXString>* names);
  bool getCategoryCollection(int32_t index, CCategoryCollection** categories);
  bool getCategoryCollectionByName(const CXString& name, CCategoryCollection** categories);
  bool getCurrentCategoryCollection(CCategoryCollection** categories);
  bool showCategories(bool show);

  /// These two may be called on any thread.
  bool exportRecords(const CXString& path, bool utf8) override;
  bool importRecords(int32_t catalogID, const CXString& permissions, const CXString& path) override;
  bool doAction(const CXString& action, CAsset* target, IAssetAccessCollection2* results) override;

  // ---- The window
  bool getContextMenu(CUI_Menu** menu);
  bool getCurrentRecordViewSet(CXString* name);
  /// For these two, no collection is no failure.
  bool getParentRecordCollection(CRecordCollection** parent);
  bool getSubRecordCollection(CRecordCollection** related);
  bool clone(CRecordCollection** copy);
  bool save(const CXString& path) override;
  bool close() override;

 private:
  using Records = std::vector<tRecordRec>;
  struct Place;

  /// Nothing, with the error reported, once the view is gone.
  std::optional<OpenRecordView> findView() const;
  /// The same with the window.
  std::optional<Place> findPlace() const;
  bool select(int32_t index, bool on);
  bool selectEach(bool on);
  bool removeCatalog(const Place& place, int32_t catalogID);
  /// A collection of the records that it was made for; the view's own when it stands for all.
  bool getOwnRecords(CMultiCatalogCollection** collection);

  const int32_t windowID_;
  /// -1 when the window was gone from the start.
  const int32_t viewID_;
  /// Of a selection. Null for all records of the view.
  std::atomic<std::shared_ptr<const Records>> selection_;
  int32_t selectionID_ = 0;
};
