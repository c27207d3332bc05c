/*
 * Ranks a collection window together with the previews and information windows that belong to it,
 * and reports to the extensions when another collection window comes to the front.
 */
#include "apps/folionix/shell/front_window.h"

#include <algorithm>
#include <utility>

#include "apps/folionix/info/info_view.h"
#include "apps/folionix/preview/preview_window.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/java_host.h"

namespace shell {

// The highest order in the group counts: with the window at 3 and its preview at 7, the answer is
// 7.
uint64_t frontOrderOf(const CCollectionWindow& window) {
  uint64_t order = window.GetFrontOrder();
  for (const CPreviewWindow* preview : CPreviewWindow::WindowsOf(window)) {
    order = std::max(order, preview->GetFrontOrder());
  }
  for (CInfoView* view : CInfoView::ViewsOf(window)) {
    if (const ZT_Window* own = view->GetContainingWindow()) order = std::max(order, own->GetFrontOrder());
  }
  return order;
}

void noteInFront(const CCollectionWindow& window) {
  static int32_t frontWindowID = 0;
  // Comes before the exchange: a window that is not open yet is not remembered, so a later call
  // can still report it.
  if (!window.IsCollectionOpen() || window.IsClosing()) return;
  // Moving between windows of the same group ends here, without a report.
  if (std::exchange(frontWindowID, window.GetWindowID()) == window.GetWindowID()) return;
  JavaHost::current().FireFrontCollectionChanged();
}

}  // namespace shell
