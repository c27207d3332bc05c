/*
 * Turns the flat window values of an old file into nested packs. Values are read over defaults
 * into `Settings`, the panes are chosen and their widths fitted, and then each pane is built as a
 * view inside a split, with one more split around them all. A builder that fails gives null, which
 * the enclosing one passes on, so the result is either complete or empty.
 */
#include "model/files/layout_conversion.h"

#include <algorithm>
#include <cstdlib>

#include "base/values/pack_access.h"
#include "model/files/window_layout_keys.h"

namespace collection_file {
namespace {

using namespace window_layout;
using Pack = CInterfacePtr<IPack>;

/// Where a window's values were kept, and those defaults in which the two windows differ.
struct OldWindow {
  // The constants below are filled by order, so a new key needs its place in both.
  FourCC left, top, width, height, categoryWidth, recordWidth, view, state;
  int32_t defaultView;
  int32_t defaultState;
};

constexpr OldWindow kNormalWindow{"POSX"_fcc, "POSY"_fcc, "WIDT"_fcc, "HEIG"_fcc, "CTWD"_fcc,
                                  "RCWD"_fcc, "VIEW"_fcc, "VSCM"_fcc, 2,          0};
constexpr OldWindow kPaletteWindow{"PPOX"_fcc, "PPOY"_fcc, "PPNW"_fcc, "PPNH"_fcc, "PCTW"_fcc,
                                   "PRCW"_fcc, "PVIE"_fcc, "PSCM"_fcc, 3,          2};
constexpr FourCC kOldColumnWidths = "DTCL"_fcc;
/// The old states counted from 1.
constexpr int32_t kLastOldState = 3;

struct Settings {
  int32_t left = 10;
  int32_t top = 10;
  int32_t width = 800;
  int32_t height = 450;
  int32_t categoryWidth = 200;
  int32_t recordWidth = 460;
  bool showsCategories = true;
  bool showsRecords = true;
  int32_t view = 0;
  int32_t state = 0;
  int32_t viewDivider = 150;
  int32_t windowDivider = 150;
  CXString selectedMaster;
  CXString viewSet;
  std::vector<int32_t> columnWidths;
  bool sorted = false;
  // Has no default, since it is read and used only when `sorted` is set.
  GUID sortField;
  int32_t sortDirection = 0;
};

bool readSettings(IPack* file, const OldWindow& window, Settings* settings) {
  const auto read = [&](FourCC key, auto* value) { return packs::readIfPresent(file, key, value); };
  int32_t oldState = 0;
  if (!read(window.state, &oldState)) return false;
  // A missing state stays 0 and, like 4 or 9, gives the window's default; 3 becomes 2.
  settings->state = oldState >= 1 && oldState <= kLastOldState ? oldState - 1 : window.defaultState;
  settings->view = window.defaultView;
  // One of the two keys alone counts as unsorted.
  settings->sorted = packs::has(file, kSortField) && packs::has(file, kSortDirection);

  // A missing value is no failure here; the chain ends only at one that cannot be read.
  return read(window.left, &settings->left) && read(window.top, &settings->top) &&
         read(window.width, &settings->width) && read(window.height, &settings->height) &&
         read(window.categoryWidth, &settings->categoryWidth) && read(window.recordWidth, &settings->recordWidth) &&
         read(window.view, &settings->view) && read(kViewDivider, &settings->viewDivider) &&
         read(kWindowDivider, &settings->windowDivider) && read(kSelectedMaster, &settings->selectedMaster) &&
         read(kViewSet, &settings->viewSet) && read(kOldColumnWidths, &settings->columnWidths) &&
         (!settings->sorted ||
          (read(kSortField, &settings->sortField) && read(kSortDirection, &settings->sortDirection)));
}

/// A negative width stood for a hidden pane.
void arrangePanes(WindowMode mode, Settings* settings) {
  const bool normal = mode == WindowMode::kNormal;
  // The palette has no category pane, whatever its width says.
  settings->showsCategories = normal && settings->categoryWidth >= 0;
  settings->showsRecords = settings->recordWidth >= 0;
  // Both panes hidden would leave an empty window. Widths of -50 and -60 therefore show both panes
  // in a normal window, and in a palette only the records.
  if (!settings->showsCategories && !settings->showsRecords) {
    settings->showsCategories = normal;
    settings->showsRecords = true;
  }

  const int64_t width = settings->width;
  // In 64 bits, because INT32_MIN has no positive counterpart in 32 and the sum could overflow.
  const int64_t categories = std::abs(int64_t{settings->categoryWidth});
  const int64_t records = std::abs(int64_t{settings->recordWidth});
  // A hidden pane counts too. If the two do not fit, they share the window one to two: 800 gives
  // 266 and 533.
  const bool fits = categories + records <= width;
  settings->categoryWidth = static_cast<int32_t>(fits ? categories : width / 3);
  settings->recordWidth = static_cast<int32_t>(fits ? records : 2 * width / 3);
}

Pack newView(FourCC viewClass, int32_t width, int32_t height, bool boundSideways = true) {
  return packs::record(kClass, viewClass, kBoundLeft, boundSideways, kBoundTop, true, kBoundRight, boundSideways,
                       kBoundBottom, true, kWidth, width, kHeight, height);
}

// Fills `view` itself and returns it. Null comes back if the view or a sub-view is null, so
// callers can pass on unchecked results.
Pack asSplit(const Pack& view, bool vertical, const std::vector<Pack>& subViews) {
  const Pack list = newListPack();
  const auto append = [&](const Pack& subView) { return subView && SUCCEEDED(list->listAppendPack(subView)); };
  const bool built = view && list && std::ranges::all_of(subViews, append) &&
                     packs::put(view, kVertical, vertical, kSubViews, list.get());
  return built ? view : nullptr;
}

Pack categoryPane(const Settings& settings) {
  const Pack view = newView(kCategoryViewClass, settings.categoryWidth, settings.height);
  if (!view || !packs::put(view, kSelectedMaster, settings.selectedMaster)) return nullptr;
  // This split alone is not bound at its left and right, unlike the view in it.
  const Pack split = newView(kSplitViewClass, settings.categoryWidth, settings.height, /*boundSideways=*/false);
  return asSplit(split, /*vertical=*/true, {view});
}

Pack recordPane(const Settings& settings) {
  const Pack view = newView(kRecordViewClass, settings.recordWidth, settings.height);
  const std::span<const int32_t> columns = settings.columnWidths;
  // Column widths are left out when empty, and the sort keys unless the file had both.
  const bool built =
      view && packs::put(view, kViewSet, settings.viewSet, kView, settings.view, kViewDivider, settings.viewDivider) &&
      (columns.empty() || packs::put(view, kColumnWidths, columns)) &&
      (!settings.sorted || packs::put(view, kSortField, settings.sortField, kSortDirection, settings.sortDirection));
  if (!built) return nullptr;
  return asSplit(newView(kSplitViewClass, settings.recordWidth, settings.height), /*vertical=*/true, {view});
}

}  // namespace

CInterfacePtr<IPack> convertVersion6Layout(IPack* filePack, WindowMode mode) {
  Settings settings;
  if (!readSettings(filePack, mode == WindowMode::kNormal ? kNormalWindow : kPaletteWindow, &settings)) return nullptr;
  arrangePanes(mode, &settings);

  std::vector<Pack> panes;
  // The order matters: categories come first, and at least one pane is there because
  // `arrangePanes` never hides both.
  if (settings.showsCategories) panes.push_back(categoryPane(settings));
  if (settings.showsRecords) panes.push_back(recordPane(settings));
  const Pack content = asSplit(newView(kSplitViewClass, settings.width, settings.height), /*vertical=*/false, panes);
  if (!content) return nullptr;
  return packs::record(kLeft, settings.left, kTop, settings.top, kWidth, settings.width, kHeight, settings.height,
                       kState, settings.state, kWindowDivider, settings.windowDivider, kContent, content.get());
}

}  // namespace collection_file
