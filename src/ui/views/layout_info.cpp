/*
 * Scans a saved window's record for its position, its state and the two kinds of panel of
 * interest, without building anything. fillFromLayout starts at level 0 with readWindow, which
 * calls it again for the content at level 1. From there readPanel notes each panel and the
 * recursion goes through its sub-views. Findings gather in the fields, so the last panel of a kind
 * wins.
 */
#include "ui/views/layout_info.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "ui/views/layout_keys.h"

namespace {

constexpr int32_t kAlternativeView = 3;
constexpr int32_t kMaxLevel = 64;

}  // namespace

CLayoutInfo::CLayoutInfo(bool alternativeDefaults) {
  if (!alternativeDefaults) return;
  windowState = gui::WindowState::kMaximized;
  hasCategoryView = false;
  view = kAlternativeView;
  viewSetting = 0;
}

bool CLayoutInfo::fillFromLayout(IPack* record, int32_t level) {
  if (level == 0) return readWindow(record);
  // Bounds the recursion: level 64 is still read, level 65 fails.
  if (level > kMaxLevel) return fail(Error::kBadArgument);
  CInterfacePtr<IPack> list;
  if (!readPanel(record) || !packs::readIfPresent(record, layout::kSubViews, &list)) return false;
  // A panel without a list of sub-views is a leaf, not an error.
  if (!list) return true;
  const auto panels = packs::listPacks(list);
  return panels && std::ranges::all_of(*panels, [&](IPack* panel) { return fillFromLayout(panel, level + 1); });
}

bool CLayoutInfo::readWindow(IPack* record) {
  using namespace layout;
  // The defaults claim both views, so they are cleared first and set again only by panels actually
  // found.
  hasCategoryView = hasRecordView = false;
  CInterfacePtr<IPack> content;
  return packs::read(record, kLeft, &left, kTop, &top, kWidth, &width, kHeight, &height, kState, &windowState) &&
         packs::readIfPresent(record, kVersion, &version) && packs::read(record, kContent, &content) &&
         fillFromLayout(content, 1);
}

bool CLayoutInfo::readPanel(IPack* record) {
  const auto panelWidth = packs::get<int32_t>(record, layout::kWidth);
  const auto panelClass = packs::get<FourCC>(record, layout::kClass);
  if (panelClass == layout::kCategoryViewClass) {
    hasCategoryView = true;
    categoryViewWidth = panelWidth.value_or(0);
  } else if (panelClass == layout::kRecordViewClass) {
    hasRecordView = true;
    recordViewWidth = panelWidth.value_or(0);
    return panelWidth && packs::readIfPresent(record, layout::kView, &view) &&
           packs::readIfPresent(record, layout::kViewSetting, &viewSetting);
  }
  // Other classes pass too, as long as the record has both a width and a class.
  return panelWidth && panelClass;
}
