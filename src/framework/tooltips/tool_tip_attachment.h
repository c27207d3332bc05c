// Asks for a tip with the pane's help string when the mouse enters the pane. Made with `new`; the pane that it is
// added to deletes it. Main thread only.
#pragma once

#include <memory>

#include "base/text/cxstring.h"
#include "framework/events/attachment.h"
#include "framework/geometry/point.h"

class ZT_Pane;
namespace gui {
class Widget;
}

class ZT_ToolTipAttachment : public ZT_EventHandlerAttachment {
 public:
  static constexpr uint32_t kDefaultDelay = 45;

  /// `text` stands in while the pane has never had a help string. With `atMouse` the tip is placed at the mouse.
  ZT_ToolTipAttachment(CXString text, ZT_Pane* pane, uint32_t delay = kDefaultDelay, bool track = false,
                       bool atMouse = false);
  ~ZT_ToolTipAttachment() override;

  bool DoEventAttachmentSelf(int32_t code, intptr_t parameter, ZT_M_MenuEnabler* enabler) override;

  /// For ZT_Pane::SetToolTipFactory.
  static std::unique_ptr<ZT_EventHandlerAttachment> MakeFor(ZT_Pane& pane);
  /// At the end of the program: deletes those that were made with `new` and are still there.
  static void FreeAllAttachments();

 private:
  CXString text_;
  ZT_Pane* const pane_;
  std::weak_ptr<gui::Widget> paneWindow_;
  const uint32_t delay_;
  const bool track_;
  const bool atMouse_;
};
