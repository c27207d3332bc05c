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

 private:
  CCollectionWindow& window_;
};

namespace shell {

/// Goes through the controls of the window that has the keyboard, and starts with those of its panel.
void switchToNextControl();

}  // namespace shell
