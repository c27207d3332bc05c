// The way of Tab through the panels of a collection window, as they lie at the time: the category tree, the records,
// the related records and the information. It passes over the controls around them, which have a key of their own. Main
// thread only.
#pragma once

#include "framework/windows/tab_group.h"

class CCollectionWindow;

inline constexpr int32_t kCmd_NextControl = 622;

class PanelTabGroup final : public ZT_TabGroup {
 public:
  explicit PanelTabGroup(CCollectionWindow& window);

  bool OnTabKey(uint16_t key, const ZT_Event& event) override;
  /// Starts with those of the panel that has the keyboard.
  void SwitchToNextControl();

 private:
  CCollectionWindow& window_;
};
