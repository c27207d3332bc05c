// A window with an information view and a tool bar, for the records or the categories of one collection window, which
// closes it when it closes itself. Main thread only.
#pragma once

#include <vector>

#include "framework/messages/listener.h"
#include "framework/windows/window.h"
#include "interfaces/catalog/super_collection_types.h"
#include "interfaces/catalog/table_layout.h"
#include "platform/gui/idle_timer.h"

class CCollectionWindow;
class CInfoView;
class CRecordView;
class CUI_Toolbar;
class ZT_PopupMenu;

class CInfoWindow final : public ZT_Window, public ZT_M_Listener {
 public:
  /// As the preferences keep it. The place and size are those of the normal state.
  struct Placement {
    enum State : int32_t { kNormal = 0, kMinimized = 1, kMaximized = 2 };

    State state = kNormal;
    int32_t left = 40;
    int32_t top = 40;
    int32_t width = 440;
    int32_t height = 520;
  };

  ~CInfoWindow() override;

  /// A window that shows exactly these items comes to the front instead. Null, reported, when too many are open.
  static CInfoWindow* OpenInfoWindow(CCollectionWindow& owner, LayoutKind kind, std::vector<tRecordRec> items);
  /// One window for all selected items or, if the user prefers that, one for each.
  static void OpenForSelection(CCollectionWindow& owner, LayoutKind kind);
  /// Of both kinds, in the whole program.
  static int32_t Count();
  static Placement GetPlacement(LayoutKind kind);

  /// Null once its collection window has closed it.
  CInfoView* GetInfoView() const { return infoView_; }
  /// Without a question.
  void CloseForOwner();
  /// Goes back to what is selected, as soon as it would follow a change.
  void FollowAgain() { selectionChanged_ = true; }
  /// Whether it is about to.
  bool IsToFollow() const { return selectionChanged_; }

  bool OKToCloseWindow() override;
  void Activate() override;
  void CleanupWindowContent() override;
  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;
  void ListenForMessage(ZT_Message& message) override;

 private:
  CInfoWindow(CCollectionWindow& owner, LayoutKind kind, const Placement& placement);

  void CreateToolbar();
  void ShowViewSetName();
  /// Whether it and the record view switch their view sets together.
  bool SharesViewSet() const;
  void OnViewSetPopupChanged();
  void FollowViewSet();
  void UpdateTitle();
  void NotePlacement();
  void OnTick();
  void FollowSelection();
  void UpdateGoToButtons();
  /// No longer counts as open, and remembers its place for the next window.
  void Retire();
  /// Lets go of the collection.
  void Detach();

  CCollectionWindow& owner_;
  const LayoutKind kind_;
  Placement placement_;
  /// The one whose selection was followed last.
  const CRecordView* recordView_;
  /// That of the record view, when the window last looked.
  CXString ownersViewSet_;
  CInfoView* infoView_ = nullptr;
  CUI_Toolbar* toolbar_ = nullptr;
  ZT_PopupMenu* viewSetPopup_ = nullptr;
  std::vector<CXString> viewSetNames_;
  bool selectionChanged_ = false;
  gui::IdleTimer ticker_{[this] { OnTick(); }};
};
