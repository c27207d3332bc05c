// A category tree's life, and what it tells others.
#include "apps/folionix/categories/tree_view.h"

#include "base/resources/module_resources.h"
#include "framework/text/text_field.h"
#include "model/collection/multi_catalog_collection.h"
#include "platform/gui/input.h"

namespace {

uint32_t nextSerial() {
  static uint32_t last = 0;
  return ++last;
}

gui::AccessibleRow::Branch branchOf(const CategoryRow& row) {
  using enum gui::AccessibleRow::Branch;
  if (!row.isExpandable()) return kNone;
  return row.isExpanded() ? kOpen : kClosed;
}

}  // namespace

std::map<uint32_t, CTreeView*>& CTreeView::LiveTrees() {
  static std::map<uint32_t, CTreeView*> trees;
  return trees;
}

CTreeView::CTreeView(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info, CategoryHost host,
                     const CXString& master, CategoryOutline::ChangeHandler onChange)
    : ZT_View(superview, info),
      ZT_M_Commander(superCommander),
      ZT_M_DragSource(DragFormats()),
      host_(std::move(host)),
      serial_(nextSerial()),
      outline_(master,
               [this, onChange](CCategoryRec& section, const CategoryChanges& changes) {
                 Refresh();
                 if (onChange) onChange(section, changes);
               }),
      verticalBar_(GetPlatformWindow(), gui::Orientation::kVertical),
      horizontalBar_(GetPlatformWindow(), gui::Orientation::kHorizontal),
      renameTimer_([this] { StartInPlaceEdit(); }) {
  LiveTrees()[serial_] = this;
  const osFileSpec* module = &GetModuleRsrcFile()->module;
  nodeImage_.initialize(u"NodeArrow.png", module);
  expandedImage_.initialize(u"ExpandedArrow.png", module);
  expandableImage_.initialize(u"ExpandableArrow.png", module);
  editField_ = new ZT_TextField_SingleLine(this, this, {ZT_ZERO_POINT, ZT_Size(1, 1), /*visible=*/false});
  editField_->AddListener(this);
  gui::setAccessibleName(*editField_->GetPlatformWindow(), moduleString(categories::Text::kCategoryName));
  SetDestPane(this);
  SetAppearance({});
  gui::setAccessibleRows(*GetPlatformWindow(), this);
  RebuildSections();
}

CTreeView::~CTreeView() {
  LiveTrees().erase(serial_);
  gui::setAccessibleRows(*GetPlatformWindow(), nullptr);
  GetPlatformWindow()->setHandler(nullptr);
  DeleteSubPanes();
}

void CTreeView::Teardown() {
  renameTimer_.stop();
  EndInPlaceEdit();
  outline_.ReleaseSections();
}

CPictaraSession* CTreeView::Session() const { return host_.collection->peekPictaraSession(); }

void CTreeView::RebuildSections() {
  outline_.RebuildSections(host_.collection->peekIAssetTagSuperCollection());
  Refresh();
}

void CTreeView::Refresh() {
  UpdateScrollBars();
  PlaceEditField();
  Invalidate();
  BroadcastMessage(ZT_Message(this, kMessageType_Control, ZT_Message::kNoMessage));
}

void CTreeView::OnSelectionChanged() {
  renameTimer_.stop();
  Invalidate();
  gui::announceFocusedRow(*GetPlatformWindow());
  BroadcastMessage(ZT_Message(this, kMessageType_Selection, ZT_Message::kNoMessage));
  UpdateMenus();
}

int32_t CTreeView::countAccessibleRows() { return std::clamp(outline_.CountRows() - topRow_, 0, pageRows_); }

gui::AccessibleRow CTreeView::accessibleRow(int32_t index) {
  const auto row = outline_.GetRowInfo(topRow_ + index);
  if (!row) return {};
  return {row->row,
          std::u16string(row->name.view()),
          GetTextRect(*row),
          outline_.selection().contains(row->key),
          HasKeyboard(*row),
          branchOf(*row),
          CXString::formatted(moduleString(categories::Text::kLevel), row->level).release()};
}

void CTreeView::OnExpansionChanged() {
  const CategorySelection& selection = outline_.selection();
  if (RowOf(focused_) == kNoRow) focused_ = selection.empty() ? std::nullopt : std::optional(selection.keys().front());
  Refresh();
  host_.markChanged();
  OnSelectionChanged();
}

void CTreeView::ChangeSelection(const std::function<void(CategoryOutline&)>& change) {
  EndInPlaceEdit();
  change(outline_);
  OnSelectionChanged();
}

void CTreeView::ChangeExpansion(const std::function<void(CategoryOutline&)>& change) {
  EndInPlaceEdit();
  change(outline_);
  OnExpansionChanged();
}

void CTreeView::FocusSelection() {
  const CategorySelection& selection = outline_.selection();
  if (!selection.empty()) focused_ = selection.keys().front();
  Refresh();
}

void CTreeView::SelectEntries(std::span<const CategoryKey> keys) {
  TakeKeyboard();
  SelectForOthers(keys);
}

void CTreeView::SelectForOthers(std::span<const CategoryKey> keys) {
  outline_.SelectEntries(keys);
  focused_.reset();
  OnExpansionChanged();
  anchor_ = focused_;
  ShowRow(RowOf(focused_));
}

void CTreeView::TakeKeyboard() {
  SwitchTarget(this);
  GetPlatformWindow()->setFocus();
}

void CTreeView::SetTargetSelf() {
  targetSince_ = gui::messageTime();
  GetPlatformWindow()->setFocus();
  Invalidate();
}

void CTreeView::StopBeingTargetSelf() {
  renameTimer_.stop();
  Invalidate();
}
