// A window that previews a record of a collection window. It is a frame around a COrvidPreviewView, and looks after its
// own size, full screen and looping. It goes when its collection window does. Main thread only.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "framework/messages/listener.h"
#include "framework/windows/window.h"
#include "interfaces/catalog/super_collection_types.h"
#include "platform/gui/event_loop.h"

class CCollectionWindow;
class COrvidPreviewView;
class FullScreenWindow;

class CPreviewWindow final : public ZT_Window, public ZT_M_Listener {
 public:
  ~CPreviewWindow() override;

  /// Brings the record's window to the front, if it has one.
  static CPreviewWindow* OpenForRecord(const tRecordRec& record, CCollectionWindow& owner);
  /// Windows for the first few of them.
  static void OpenForRecords(std::span<const tRecordRec> records, CCollectionWindow& owner, bool fullScreen = false);
  /// Without a selection, for the first record.
  static void OpenForSelection(CCollectionWindow& owner, bool fullScreen);
  /// The oldest first, with those that are closing.
  static std::vector<CPreviewWindow*> WindowsOf(const CCollectionWindow& owner);
  static void DeleteWindowsOf(const CCollectionWindow& owner);
  /// To be called before the user writes into an information window: he describes the picture that he sees. Answers
  /// whether another record is selected now, as after a step away from one with an unsaved caption.
  static bool SelectSeenRecord(const CCollectionWindow& owner);

  CCollectionWindow& GetOwner() const { return owner_; }
  COrvidPreviewView& GetPreviewView() const { return *view_; }
  /// The largest size that the content can have without the user's help.
  ZT_Size SizeToLargest() const;

  /// With `closeOnLeave`, leaving the full screen that is entered now closes the window.
  void ToggleFullScreen(bool closeOnLeave = false);
  /// Null outside full screen.
  FullScreenWindow* GetFullScreenWindow() const { return fullScreenWindow_.get(); }
  /// Only in full screen.
  void ToggleLoop();
  bool IsLooping() const { return loopTimer_.isRunning(); }

  int16_t DoMenuCommand(int32_t command) override;
  void UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) override;
  bool OnKeyDown(uint16_t key, const ZT_Event& event) override;
  void ListenForMessage(ZT_Message& message) override;
  bool OKToCloseWindow() override;
  void Activate() override;

 private:
  CPreviewWindow(CCollectionWindow& owner, const ZT_S_WindowProperty& property);

  void Init(const tRecordRec& record);
  void FollowContentSize();
  /// For extensions, which work on what is selected.
  void SelectShownRecord();
  void EnterFullScreen();
  void LeaveFullScreen();
  void WatchFullScreen();
  void GoOnLooping();
  void StopLooping();

  CCollectionWindow& owner_;
  COrvidPreviewView* view_ = nullptr;
  std::unique_ptr<FullScreenWindow> fullScreenWindow_;
  int32_t loopInterval_;
  bool closeOnLeaveFullScreen_ = false;
  bool leaveFullScreenRequested_ = false;
  gui::Timer fullScreenWatch_{[this] { WatchFullScreen(); }};
  gui::Timer loopTimer_;
  std::chrono::milliseconds waited_{};
  /// The picture was still awaited, or a menu open, when its time was over.
  bool isLate_ = false;
};
