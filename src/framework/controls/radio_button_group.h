// Keeps at most one of its controls switched on. Positions count from 1. It owns no control; one that is destroyed
// leaves the group. Main thread only.
#pragma once

#include <memory>
#include <vector>

#include "framework/messages/listener.h"

class ZT_Control;
class ZT_View;

class ZT_RadioButtonGroup : public ZT_M_Listener {
 public:
  /// The first control is turned on; a later one that is on takes over.
  void AddButton(ZT_Control* control);
  void RemoveButton(ZT_Control* control);
  int16_t GetNumberButtons() const { return static_cast<int16_t>(buttons_.size()); }
  /// Null outside the group.
  ZT_Control* GetNthButton(int16_t n) const;
  /// 0 for a control that is not a member.
  int16_t GetButtonPosition(const ZT_Control* control) const;
  void TurnButtonOn(int16_t n);
  int16_t GetOnButton() const { return GetButtonPosition(onButton_); }
  void SetViewContainer(ZT_View* view) { viewContainer_ = view; }
  ZT_View* GetViewContainer() const { return viewContainer_; }
  std::weak_ptr<ZT_RadioButtonGroup> GetWeakPointer() const { return self_; }

  void ListenForMessage(ZT_Message& message) override;

 protected:
  std::vector<ZT_Control*> GetControlsArray() const { return buttons_; }

 private:
  void HandOver(ZT_Control* onButton);

  ZT_Control* onButton_ = nullptr;
  std::vector<ZT_Control*> buttons_;
  ZT_View* viewContainer_ = nullptr;
  std::shared_ptr<ZT_RadioButtonGroup> self_{this, [](ZT_RadioButtonGroup*) {}};
};
