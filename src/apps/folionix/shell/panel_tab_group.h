// The way of Tab through the panels of a collection window, as they lie at the time: the category tree, the records,
// the related records and the information. Main thread only.
#pragma once

#include "framework/windows/tab_group.h"

class CCollectionWindow;

class PanelTabGroup final : public ZT_TabGroup {
 public:
  explicit PanelTabGroup(CCollectionWindow& window);

  bool OnTabKey(uint16_t key, const ZT_Event& event) override;

 private:
  CCollectionWindow& window_;
};
