// What the owners of an event loop (the application, dialogs, the splash screen) have in common: they offer each key
// to the accelerators, let the event reach its window, and give idle time afterwards. Main thread only.
#pragma once

#include "framework/events/attachment.h"
#include "framework/events/event.h"

class ZT_M_EventDispatcher : public virtual ZT_M_EventHandlerAttachable {
 public:
  /// Becomes the current event handler.
  ZT_M_EventDispatcher();
  ~ZT_M_EventDispatcher() override;

  /// Runs the idlers, except after painting: an idler that draws must not keep the loop busy.
  virtual void DoIdleTimeEvents(ZT_Event& event);
  virtual void OnMouseMoved(const ZT_Event&) {}

  void DispatchEvent(ZT_Event& event) { DispatchEvent_Win(event); }
  void HandleResumeEvent();
  void HandleSuspendEvent();
  void HandleMouseMovedEvent() {}

  static void UpdateMenus();
  static ZT_M_EventDispatcher* GetEventHandler() { return gCurrentEventHandler; }

  static ZT_M_EventDispatcher* gCurrentEventHandler;

 protected:
  virtual void DispatchEvent_Win(ZT_Event& event);
};
