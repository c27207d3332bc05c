#include "framework/tooltips/tool_tip.h"

#include "framework/panes/pane.h"
#include "platform/gui/help_tip.h"

ZT_ToolTip::ZT_ToolTip(ZT_Window* window, gui::Widget* control, int32_t mode) : destWindow_(window), mode_(mode) {
  ZT_ToolTipManager::Instance()->AddToolTip(this);
  if (!control) return;
  control_ = control->weak();
  gui::setHelpTipSource(*control, [toolTip = std::weak_ptr(self_)](gui::Point point) {
    return toolTip.expired() ? std::u16string() : toolTip.lock()->GetTextAt(ZT_Point(point)).release();
  });
}

ZT_ToolTip::~ZT_ToolTip() {
  if (ZT_ToolTipManager::gInstance) ZT_ToolTipManager::gInstance->DeleteToolTip(this);
}

void ZT_ToolTip::AddTool(ZT_Pane* pane, const ZT_Rect& rect, const CXString& text, int32_t command) {
  Add({.pane = pane, .rect = rect, .text = text, .command = command});
}

void ZT_ToolTip::AddTool(ZT_Pane* pane, const ZT_Rect& rect, int16_t stringIndex, int32_t command) {
  Add({.pane = pane, .rect = rect, .stringIndex = stringIndex, .command = command});
}

void ZT_ToolTip::Add(ZT_S_ToolInfo tool) {
  bounds_.Set(std::min(bounds_.left(), tool.rect.left()), std::min(bounds_.top(), tool.rect.top()),
              std::max(bounds_.right(), tool.rect.right()), std::max(bounds_.bottom(), tool.rect.bottom()));
  tools_.push_back(std::move(tool));
}

void ZT_ToolTip::RemoveToolsForPane(const ZT_Pane* pane) {
  std::erase_if(tools_, [&](const ZT_S_ToolInfo& tool) { return tool.pane == pane; });
  if (currentTool_.pane == pane) currentTool_ = {};
}

ZT_S_ToolInfo ZT_ToolTip::GetToolFromCommand(int32_t command) const {
  const auto found = std::ranges::find(tools_, command, &ZT_S_ToolInfo::command);
  return found == tools_.end() ? ZT_S_ToolInfo() : *found;
}

CXString ZT_ToolTip::GetText() const {
  if (mode_ != kToolTip_HelpString) return currentTool_.text;
  return currentTool_.pane ? currentTool_.pane->GetHelpString(helpPoint_) : CXString();
}

CXString ZT_ToolTip::GetTextAt(const ZT_Point& point) {
  ZT_ToolTipManager& manager = *ZT_ToolTipManager::Instance();
  const auto found = std::ranges::find_if(tools_, [&](const ZT_S_ToolInfo& tool) { return tool.rect.Contains(point); });
  if (found == tools_.end() || !manager.ToolTipsVisible()) return {};
  manager.currentToolTip_ = this;
  currentTool_ = *found;
  helpPoint_ = point;
  return GetText();
}

// ---- The manager

ZT_ToolTipManager* ZT_ToolTipManager::gInstance = nullptr;

ZT_ToolTipManager::~ZT_ToolTipManager() {
  if (gInstance == this) gInstance = nullptr;
}

ZT_ToolTipManager* ZT_ToolTipManager::Instance() { return gInstance ? gInstance : new ZT_ToolTipManager; }

void ZT_ToolTipManager::DeleteToolTip(ZT_ToolTip* toolTip) {
  std::erase(toolTips_, toolTip);
  if (currentToolTip_ == toolTip) currentToolTip_ = nullptr;
}

void ZT_ToolTipManager::HideToolTips() {
  HideCurrentTip();
  hidden_ = true;
}

void ZT_ToolTipManager::HideCurrentTip() {
  if (currentToolTip_) gui::hideHelpTip();
}

gui::Result ZT_ToolTipManager::On_WM_NOTIFY(const gui::Message& message) {
  // Smaller identifiers are indexes, which count from 0.
  constexpr int32_t kFirstCommand = 1000;
  const auto found = std::ranges::find(toolTips_, message.source, &ZT_ToolTip::GetPlatformToolTips);
  if (!message.source || found == toolTips_.end()) return gui::kNotHandled;
  currentToolTip_ = *found;
  currentToolTip_->SetCurrenToolFromCommand(message.item < kFirstCommand ? message.item + 1 : message.item);
  return 0;
}
