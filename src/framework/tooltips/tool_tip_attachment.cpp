#include "framework/tooltips/tool_tip_attachment.h"

#include <unordered_set>

#include "framework/panes/pane.h"
#include "framework/tooltips/tool_tips_manager.h"

namespace {

constexpr int16_t kHeightAboveBottom = 20;

/// Never destroyed, since static objects may hold panes.
std::unordered_set<ZT_ToolTipAttachment*>& allAttachments() {
  static auto* const all = new std::unordered_set<ZT_ToolTipAttachment*>;
  return *all;
}

}  // namespace

ZT_ToolTipAttachment::ZT_ToolTipAttachment(CXString text, ZT_Pane* pane, uint32_t delay, bool track, bool atMouse)
    : ZT_EventHandlerAttachment(kEvent_Any, true),
      text_(std::move(text)),
      pane_(pane),
      delay_(delay),
      track_(track),
      atMouse_(atMouse) {
  if (pane && pane->GetPlatformWindow()) paneWindow_ = pane->GetPlatformWindow()->weak();
  allAttachments().insert(this);
}

ZT_ToolTipAttachment::~ZT_ToolTipAttachment() {
  allAttachments().erase(this);
  // The tip of a pane that is being destroyed has no owner any more.
  ZT_ToolTipsManager* manager = ZT_ToolTipsManager::Instance();
  if (manager && !manager->IsToolTipShown()) manager->HideToolTip();
}

std::unique_ptr<ZT_EventHandlerAttachment> ZT_ToolTipAttachment::MakeFor(ZT_Pane& pane) {
  auto attachment = std::make_unique<ZT_ToolTipAttachment>(CXString(), &pane);
  allAttachments().erase(attachment.get());
  return attachment;
}

void ZT_ToolTipAttachment::FreeAllAttachments() {
  while (!allAttachments().empty()) {
    ZT_ToolTipAttachment* attachment = *allAttachments().begin();
    if (!attachment->paneWindow_.expired()) attachment->pane_->RemoveAttachment(attachment);
    delete attachment;
  }
}

bool ZT_ToolTipAttachment::DoEventAttachmentSelf(int32_t code, intptr_t parameter, ZT_M_MenuEnabler*) {
  ZT_ToolTipsManager* manager = ZT_ToolTipsManager::Instance();
  if (code != kEvent_MouseIn || !manager || !pane_ || !pane_->IsVisible() || !pane_->IsEnabled()) return true;
  const auto* event = reinterpret_cast<const ZT_Event*>(parameter);
  ZT_Point where =
      atMouse_ && event ? event->Where() : ZT_Point(pane_->Width() / 2, pane_->Height() - kHeightAboveBottom);
  pane_->PortToGlobal(where);
  const CXString help = pane_->GetHelpString();
  if (!help.isEmpty()) text_.clear();
  manager->ShowToolTip(help.isEmpty() ? text_ : help, where, delay_, pane_, track_);
  return true;
}
