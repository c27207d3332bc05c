// Tips for the parts of one control, such as its tabs or buttons, and the manager that switches all such lists on and
// off. Main thread only.
#pragma once

#include <memory>
#include <vector>

#include "base/text/cxstring.h"
#include "framework/geometry/rect.h"
#include "platform/gui/message.h"

class ZT_Event;
class ZT_Pane;
class ZT_Window;

/// Where a ZT_ToolTip takes its texts from. Any other number counts as the first.
inline constexpr int32_t kToolTip_OwnText = -1;
inline constexpr int32_t kToolTip_HelpString = -2;

struct ZT_S_ToolInfo {
  static constexpr int16_t kNoString = -1;

  ZT_Pane* pane = nullptr;
  ZT_Rect rect{};  ///< In the control's window.
  CXString text{};
  int16_t stringIndex = kNoString;
  int32_t command = 0;

  bool operator==(const ZT_S_ToolInfo&) const = default;
};

class ZT_ToolTip {
 public:
  /// Only a list: it shows nothing.
  ZT_ToolTip(ZT_Window* window, int32_t mode, int32_t /*value*/) : destWindow_(window), mode_(mode) {}
  /// Shows the text of the tool under the mouse when that rests on `control`.
  ZT_ToolTip(ZT_Window* window, gui::Widget* control, int32_t mode);
  virtual ~ZT_ToolTip();
  ZT_ToolTip(const ZT_ToolTip&) = delete;
  ZT_ToolTip& operator=(const ZT_ToolTip&) = delete;

  virtual bool CanBecomeTarget() { return false; }
  ZT_Window* GetDestWindow() const { return destWindow_; }
  gui::Widget* GetPlatformToolTips() const { return control_.lock().get(); }

  void AddTool(ZT_Pane* pane, const ZT_Rect& rect, const CXString& text, int32_t command);
  void AddTool(ZT_Pane* pane, const ZT_Rect& rect, int16_t stringIndex, int32_t command);
  void RemoveToolsForPane(const ZT_Pane* pane);
  bool Contains(const ZT_Point& point) const { return bounds_.Contains(point); }
  /// An empty tool when none has the command.
  ZT_S_ToolInfo GetToolFromCommand(int32_t command) const;
  void SetCurrenToolFromCommand(int32_t command) { currentTool_ = GetToolFromCommand(command); }
  /// Of the current tool.
  CXString GetText() const;
  /// Makes the tool at the point the current one. Empty without one, and while the manager hides the tips.
  CXString GetTextAt(const ZT_Point& point);

 private:
  void Add(ZT_S_ToolInfo tool);

  ZT_Window* const destWindow_;
  const int32_t mode_;
  ZT_S_ToolInfo currentTool_;
  ZT_Rect bounds_;
  ZT_Point helpPoint_;
  std::vector<ZT_S_ToolInfo> tools_;
  std::weak_ptr<gui::Widget> control_;
  std::shared_ptr<ZT_ToolTip> self_{this, [](ZT_ToolTip*) {}};
};

class ZT_ToolTipManager {
 public:
  ZT_ToolTipManager() { gInstance = this; }
  ~ZT_ToolTipManager();
  ZT_ToolTipManager(const ZT_ToolTipManager&) = delete;
  ZT_ToolTipManager& operator=(const ZT_ToolTipManager&) = delete;

  /// Made on first use.
  static ZT_ToolTipManager* Instance();

  void AddToolTip(ZT_ToolTip* toolTip) { toolTips_.push_back(toolTip); }
  void DeleteToolTip(ZT_ToolTip* toolTip);
  ZT_ToolTip* GetCurrentToolTip() const { return currentToolTip_; }
  void HideToolTips();
  void ShowToolTips() { hidden_ = false; }
  bool ToolTipsVisible() const { return !hidden_; }
  void HideCurrentTip();
  /// Makes the tool tip of the message's source the current one, at the tool that its `item` identifies.
  gui::Result On_WM_NOTIFY(const gui::Message& message);

  // The desktop times the tips itself.
  void HandleMouseMovedEvent(const ZT_Event&) {}
  void NonNullEventOccurred() {}
  void DoToolTipsIdleTime(const ZT_Event&) {}

  static ZT_ToolTipManager* gInstance;

 private:
  friend class ZT_ToolTip;

  bool hidden_ = false;
  ZT_ToolTip* currentToolTip_ = nullptr;
  std::vector<ZT_ToolTip*> toolTips_;
};
