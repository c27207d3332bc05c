// The text field that has the keyboard focus sees menu commands before the commander chain does. Main thread only.
#pragma once

#include <cstdint>

#include "framework/events/attachment.h"

class ZT_M_FocusTextItem : public virtual ZT_M_EventHandlerAttachable {
 public:
  /// Stops being the focused item.
  ~ZT_M_FocusTextItem() override;

  /// Carries out an edit command without passing it up the chain; kCommandNotHandled for any other command.
  virtual int16_t DoMenuCommandExternal(int32_t command) = 0;
  /// Answers true when it has set the command's status.
  virtual bool UpdateMenuStatusExternal(int32_t command, ZT_M_MenuEnabler* enabler) = 0;
};

/// Set and cleared by the text fields.
extern ZT_M_FocusTextItem* gFocusTextItem;
