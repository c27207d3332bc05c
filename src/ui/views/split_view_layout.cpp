// How a split view is saved, and rebuilt from what was saved.
#include "base/values/pack_access.h"
#include "base/values/value_objects.h"
#include "ui/views/layout_keys.h"
#include "ui/views/split_view.h"
#include "ui/views/view_factory.h"

namespace {

// Claims a record by its class and leaves other kinds to the remaining factories. The new view's
// constructor goes through the factories again for its children, so nested split views also come
// back through here.
class CSplitViewFactory final : public CUI_ViewFactory {
 public:
  bool createFromLayout(ZT_View* superview, IPack* record, CUI_BaseView** panel) override {
    if (packs::find<FourCC>(record, layout::kClass) != CUI_SplitView::kClass) return false;
    *panel = new CUI_SplitView(superview, record);
    return true;
  }
};

// Being constructed is what registers it with the factories, so nothing has to call it by name.
CSplitViewFactory splitViewFactory;

}  // namespace

CUI_SplitView::CUI_SplitView(ZT_View* superview, IPack* record)
    : CUI_BaseView(superview, record), vertical_(packs::find<bool>(record, layout::kVertical).value_or(false)) {
  const auto list = packs::findPack(record, layout::kSubViews);
  const int32_t count = list ? packs::count(list) : 0;
  for (int32_t i = 0; i < count; ++i) {
    CInterfacePtr<IPack> item;
    CUI_BaseView* panel = nullptr;
    // A record that cannot be read or made ends the loop, and the panels before it stay. A list of
    // three with a bad second one gives a view with one panel.
    if (FAILED(list->listGetPack(i, item.out())) || !CUI_ViewFactory::createInstanceFromLayout(this, item, &panel)) {
      break;
    }
    AddSubView(panel, false);
  }
}

bool CUI_SplitView::GetLayout(IPack** result) {
  CInterfacePtr<IPack> record;
  const auto list = newListPack();
  if (!list || !CUI_BaseView::GetLayout(record.out())) return false;
  for (CUI_BaseView* panel : panels_) {
    CInterfacePtr<IPack> item;
    if (!panel->GetLayout(item.out()) || !packs::put(item, layout::kWidth, SavedWidth(*panel)) ||
        FAILED(list->listAppendPack(item))) {
      return false;
    }
  }
  // The result is handed out last, so a failure before this leaves the caller's pointer untouched.
  return packs::put(record, layout::kVertical, vertical_, layout::kSubViews, list.get()) &&
         SUCCEEDED(record.handOut(result));
}

bool CUI_SplitView::applySize(CUI_BaseView& panel, IPack* record) {
  auto* inner = dynamic_cast<CUI_SplitView*>(&panel);
  if (inner && !inner->applySizesFromLayout(record)) return false;
  // A missing side falls back to this view's own. With both missing the size equals this view's,
  // and the panel is left as it is.
  const ZT_Size size(packs::find<int16_t>(record, layout::kWidth).value_or(Width()),
                     packs::find<int16_t>(record, layout::kHeight).value_or(Height()));
  if (size != GetSize() && !panel.isCollapsed()) panel.OnSetSize(size);
  return true;
}

bool CUI_SplitView::applySizesFromLayout(IPack* record) {
  CInterfacePtr<IPack> list;
  bool applied = packs::readIfPresent(record, layout::kSubViews, &list);
  // If there are more records than panels, or the reverse, the shorter list decides.
  const int32_t count = list ? std::min<int32_t>(packs::count(list), std::ssize(panels_)) : 0;
  for (int32_t i = 0; applied && i < count; ++i) {
    CInterfacePtr<IPack> item;
    applied = SUCCEEDED(list->listGetPack(i, item.out())) && applySize(*panels_[i], item);
  }
  // Done also after a failure, since panels before it may already have new sizes.
  RearrangeSubViews();
  return applied;
}
