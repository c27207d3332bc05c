// The information view as a small panel of a collection window, for its selected records or its selected categories.
// Main thread only.
#pragma once

#include "apps/folionix/shell/generic_sub_view.h"
#include "interfaces/catalog/table_layout.h"

class CInfoView;
class ZT_PushButton;

class CInfoSubView final : public CGenericSubView {
 public:
  static constexpr FourCC kClass = "INSV"_fcc;
  static GUID ViewID(LayoutKind kind);

  CInfoSubView(LayoutKind kind, ZT_View* superview, const ZT_Size& size);
  CInfoSubView(ZT_View* superview, IPack* layout);

  bool initialize() override;
  void finalize() override;
  bool GetLayout(IPack** layout) override;
  /// Null before `initialize`.
  CInfoView* GetInfoView() const { return infoView_; }
  /// Asks about unsaved edits only when other items have been selected.
  void FollowSelection();

  void OnViewSetChosen(int32_t item, int32_t previousItem, ZT_Menu* menu) override;
  void ListenForMessage(ZT_Message& message) override;
  ZT_Size GetMinSize() override;

 private:
  void TakeKind(LayoutKind kind);
  const char* DividerPreference() const;
  void AddButtons();
  void UpdateHeaderText();

  void ApplyViewSet() override;
  CXString GetViewSetKindName() const override { return u"INFO_VIEW"; }
  bool UpdateContents() override;
  bool MayLeaveContents() override;
  void OnSubPaneRemoved(ZT_Pane* pane) override;
  void OnIdleSelf(ZT_Event& event) override;

  CInfoView* infoView_ = nullptr;
  ZT_PushButton* saveButton_ = nullptr;
  /// The view then asks about unsaved edits itself, and only if other items have been selected.
  bool following_ = false;
};
