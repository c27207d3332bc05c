// A window on a collection: a split view of panels, of which the record view is always one. It holds the collection
// and closes it last. Commands that it does not know go to its record view. Main thread only.
#pragma once

#include <memory>
#include <vector>

#include "framework/messages/broadcaster.h"
#include "framework/windows/window.h"
#include "interfaces/values/pack.h"
#include "model/heap/ref.h"

class CatalogingJob;
class CCatalog;
class CCollectionSpec;
class CMultiCatalogCollection;
class CPictaraSession;
class CRecordView;
class CUI_SplitView;

/// What a collection window tells its listeners.
inline constexpr auto kMessageType_RecordSelection = static_cast<ZT_MESSAGE_TYPE>(25);
inline constexpr auto kMessageType_CategorySelection = static_cast<ZT_MESSAGE_TYPE>(26);

class CCollectionWindow final : public ZT_Window, public ZT_M_Broadcaster {
 public:
  static constexpr int32_t kNoCategory = -1;

  explicit CCollectionWindow(ZT_M_Commander* superCommander);
  ~CCollectionWindow() override;

  /// The window that a pane lies in; null when that is of another kind.
  static CCollectionWindow* Containing(ZT_Pane* pane) {
    return dynamic_cast<CCollectionWindow*>(pane->GetContainingWindow());
  }

  /// Builds the panels and shows the window. `spec` may be null.
  bool OpenCollection(CMultiCatalogCollection* collection, const CCollectionSpec* spec);
  bool IsCollectionOpen() const { return opened_; }
  bool GetCollectionSpec(CCollectionSpec* spec);
  /// Has the layout saved soon.
  void MarkChanged();

  /// Valid from the moment that the first panel is made.
  CMultiCatalogCollection* GetCollection() const { return collection_.get(); }
  CPictaraSession* GetSession() const;
  CRecordView* GetFirstRecordView() const { return recordView_; }
  CRecordView* GetCurrentRecordView() const { return recordView_; }
  /// Its panels lie side by side.
  CUI_SplitView* GetSplitView() const { return splitView_; }

  int32_t CountCatalogs() const;
  CRefPtr<CCatalog> GetCatalogAt(int32_t index, int32_t* catalogID = nullptr) const;

  /// Catalogs files and folders on a worker thread, after any that are waiting.
  void CatalogPaths(std::vector<CXString> paths, int32_t categoryID = kNoCategory);

  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;

 private:
  CRefPtr<CMultiCatalogCollection> collection_;
  CUI_SplitView* splitView_ = nullptr;
  CRecordView* recordView_ = nullptr;
  bool opened_ = false;
};
