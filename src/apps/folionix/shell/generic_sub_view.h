// The base of the small views beside a window's records. It has a header with a close button and a menu of view sets,
// remembers its own view set, and follows the window's selection: a subclass calls Update when it draws.
// Main thread only.
#pragma once

#include <chrono>

#include "framework/core/idler.h"
#include "interfaces/catalog/asset_tag.h"
#include "ui/buttons/image_button.h"
#include "ui/views/base_view.h"

class CCollectionWindow;
class CGenericSubView;
class CRecordView;
class CStatusItem;

/// Shows its owner's menu of view sets.
class CPopupImageButton final : public CUI_ImageButton {
 public:
  CPopupImageButton(ZT_View* superview, const ZT_Point& location, CGenericSubView* owner);

  ZT_Menu* GetMenu() const { return menu_.get(); }

 protected:
  void HandleClickSelf(ZT_Event& event, ZT_Point& point, int16_t keyState) override;

 private:
  ZT_Ref<ZT_Menu> menu_;
  CGenericSubView* const owner_;
};

class CGenericSubView : public CUI_BaseView, public ZT_M_Idler {
 public:
  static constexpr int32_t kCmd_ManageViewSets = 4711;

  using CUI_BaseView::CUI_BaseView;
  ~CGenericSubView() override;

  /// False outside a collection window, and when there is no view set of its kind.
  bool initialize() override;
  bool GetLayout(IPack** layout) override;

  const CXString& GetViewSetName() const { return viewSetName_; }
  /// Items count from 1.
  virtual void OnViewSetChosen(int32_t item, int32_t previousItem, ZT_Menu* menu);
  virtual void FillViewSetMenu(ZT_Menu* menu);
  /// Answers whether the contents were brought up to date with a changed selection.
  bool Update();
  /// The window's catalogs have been opened anew, on another connection to their server.
  virtual void GoOn();
  /// Lets the user settle unsaved edits.
  bool MayClose() { return MayLeaveContents(); }

  void ListenForMessage(ZT_Message& message) override;
  bool DoContextMenu(const ZT_Point&, bool) override { return true; }

 protected:
  virtual void ApplyViewSet() {}
  /// Names the view for the preferences.
  virtual CXString GetViewSetKindName() const { return {}; }
  virtual bool UpdateContents() { return true; }
  /// A view with unsaved edits asks the user here. False keeps it open, and on what it shows.
  virtual bool MayLeaveContents() { return true; }
  void OnIdleSelf(ZT_Event& event) override;
  /// The next `Update` looks at the selection again.
  void RequireUpdate() { updateNeeded_ = true; }
  /// Fetches the first selected record and its name anew.
  bool ReadSelection(const CRecordView& view);

  // For a subclass to set before `initialize`.
  bool followsRecords_ = true;
  /// Whether an update needs `firstRecord_` and `firstName_`.
  bool readsFirstRecord_ = true;
  bool recordKind_ = true;
  bool showViewSetButton_ = true;
  bool tracksRecordView_ = false;
  /// The contents stay as they are.
  bool frozen_ = false;

  CCollectionWindow* window_ = nullptr;
  CStatusItem* header_ = nullptr;
  CPopupImageButton* viewSetButton_ = nullptr;
  int32_t selectionCount_ = 0;
  CInterfacePtr<IAssetTag> firstRecord_;
  CXString firstName_;

 private:
  void CreateHeader();
  bool SettleViewSetName();
  bool MayManageViewSets() const;
  /// Another record view has its own selection, which nobody has changed when the keyboard goes there.
  void FollowRecordView();
  void Close();
  std::string PreferenceName() const;

  CUI_ImageButton* closeButton_ = nullptr;
  CXString viewSetName_;
  const CRecordView* lastRecordView_ = nullptr;
  std::chrono::steady_clock::time_point lastUpdate_;
  bool updateNeeded_ = true;
};
