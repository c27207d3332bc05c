// A record view's life, its panes, and how it follows its collection.
#include "apps/folionix/records/record_view.h"

#include <algorithm>

#include "apps/folionix/controls/choice_popup.h"
#include "apps/folionix/controls/status_item.h"
#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/info/info_pane.h"
#include "apps/folionix/preview/preview_commands.h"
#include "apps/folionix/preview/preview_view.h"
#include "apps/folionix/records/named_view_sets.h"
#include "apps/folionix/records/open_record_views.h"
#include "apps/folionix/records/record_bar.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_texts.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/commands.h"
#include "apps/folionix/shell/java_host.h"
#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/files/window_layout_keys.h"
#include "model/session/pictara_session.h"
#include "ui/views/layout_keys.h"

namespace {

/// Changes that come faster than this are shown together.
constexpr std::chrono::milliseconds kCatchUpDelay{40};
constexpr std::chrono::seconds kLongestWait{2};
constexpr ZT_Size kDefaultSize(640, 480);
constexpr ZT_Size kMinimumSize(240, 160);
constexpr ZT_Size kViewSetPopupSize(150, 20);
constexpr char16_t kLastViewSetKey[] = u"RecordViewSet";

/// The kinds of view as layouts number them.
enum class StoredView : int32_t { kDetails = 1, kThumbnails = 2, kInformation = 3, kPreview = 4 };

ZT_Size sizeIn(IPack* layout) {
  return {packs::find<int32_t>(layout, layout::kWidth).value_or(kDefaultSize.Width()),
          packs::find<int32_t>(layout, layout::kHeight).value_or(kDefaultSize.Height())};
}

CRefPtr<CRecordViewSets> viewSetsOf(CPictaraSession* session) {
  CRefPtr<CRecordViewSets> sets;
  CRecordViewSets::createRecordViewSets(session, false, sets.out());
  return sets;
}

}  // namespace

CRecordView::CRecordView(ZT_View* superview, ZT_M_Commander* superCommander, CMultiCatalogCollection* collection,
                         IPack* layout)
    : CRecordView(superview, superCommander, collection, layout, layout::kRecordViewClass) {}

CRecordView::CRecordView(ZT_View* superview, ZT_M_Commander* superCommander, CMultiCatalogCollection* collection,
                         IPack* layout, FourCC viewClass)
    : CUI_BaseView(superview, viewClass, sizeIn(layout)),
      ZT_M_Commander(superCommander),
      collection_(collection),
      catchUpTimer_([this] { FollowOthers(); }) {
  layout_ = layout;
  packs::readIfPresent(layout, layout::kID, &id_);
  SetBindings(kZT_BindAllEdges);
}

CRecordView::~CRecordView() { CRecordView::finalize(); }

bool CRecordView::initialize() {
  if (data_) return true;
  if (!collection_ || !collection_->peekIAssetTagSuperCollection()) return false;
  data_ = std::make_unique<CCollectionData>(collection_.get(), [this] {
    if (!catchUpTimer_.isRunning()) catchUpTimer_.startOnce(kCatchUpDelay);
  });
  CreatePanes();
  RestoreLayout();
  CatchUp();
  if (const auto* window = CCollectionWindow::Containing(this)) {
    open_record_views::add({window->GetWindowID(), viewID_, this, collection_});
  }
  return true;
}

void CRecordView::finalize() {
  if (!data_) return;
  open_record_views::remove(viewID_);
  catchUpTimer_.stop();
  if (preview_) DeleteSubPane(preview_);
  if (information_) DeleteSubPane(information_);
  const std::unique_ptr<CCollectionData> data = std::move(data_);
  viewSetPopup_ = nullptr;
  if (bar_) DeleteSubPane(bar_);
  if (list_) DeleteSubPane(list_);
  if (status_) DeleteSubPane(status_);
  collection_ = nullptr;
}

// ---- Panes

/// A window deletes the innermost panes first.
void CRecordView::OnSubPaneRemoved(ZT_Pane* pane) {
  if (pane == bar_) bar_ = nullptr;
  if (pane == list_) list_ = nullptr;
  if (pane == preview_) preview_ = nullptr;
  if (pane == information_) information_ = nullptr;
  if (pane == status_) status_ = nullptr;
  CUI_BaseView::OnSubPaneRemoved(pane);
}

void CRecordView::CreatePanes() {
  const ZT_S_PaneInfo whole(ZT_ZERO_POINT, GetSize());
  bar_ = new CRecordBar(*this);
  list_ = new CRecordListView(this, this, whole, *data_, [this](const GUID& field) { OnColumnClicked(field); });
  list_->SetBindings({});
  list_->AddListener(this);
  gui::setAccessibleName(*list_->GetPlatformWindow(),
                         moduleString(IsMainView() ? RecordText::kRecords : RecordText::kRelatedRecords));
  status_ = new CStatusItem(this, {0, 0, Width(), CStatusItem::UsualHeight()});
  viewSetPopup_ = makeChoicePopup(status_, kViewSetPopupSize, this);
  viewSetPopup_->SetHelpString(moduleString(RecordText::kViewSetHelp), kHelpString_ShowToolTip);
  IsMainView() ? status_->AddEntry(viewSetPopup_) : viewSetPopup_->Hide();
  PlacePanes();
}

void CRecordView::PlacePanes() {
  const int32_t top = getViewContentRect().top();
  const int32_t listTop = top + CRecordBar::UsualHeight();
  const int32_t listBottom = std::max(Height() - CStatusItem::UsualHeight(), listTop);
  bar_->SetPortBoundsRect({0, top, Width(), listTop}, true);
  list_->SetPortBoundsRect({0, listTop, Width(), listBottom}, true);
  if (preview_) preview_->SetPortBoundsRect(list_->GetPortBoundsRect(), true);
  if (information_) information_->SetPortBoundsRect(list_->GetPortBoundsRect(), true);
  status_->SetPortBoundsRect({0, listBottom, Width(), listBottom + CStatusItem::UsualHeight()}, true);
}

void CRecordView::OnSetSize(const ZT_Size& size) {
  CUI_BaseView::OnSetSize(size);
  if (data_) PlacePanes();
}

ZT_Size CRecordView::GetMinSize() { return kMinimumSize; }

void CRecordView::FocusRecords() {
  if (information_ && viewKind_ == tPreferredView::kInfo) return FocusInformation();
  if (preview_ && viewKind_ == tPreferredView::kPreview) return SwitchTarget(preview_);
  SwitchTarget(list_);
  // As the target already, it would leave the keys to a pop-up that has been used.
  list_->GetPlatformWindow()->setFocus();
}

// ---- The layout

bool CRecordView::GetLayout(IPack** result) {
  using namespace window_layout;
  CInterfacePtr<IPack> record;
  if (!CUI_BaseView::GetLayout(record.out())) return false;
  if (!data_) return SUCCEEDED(record.handOut(result));

  const std::vector<int32_t> widths = list_->GetColumnWidths();
  const Sorting sorting = GetSorting();
  StoredView view = viewKind_ == tPreferredView::kDetails ? StoredView::kDetails : StoredView::kThumbnails;
  if (viewKind_ == tPreferredView::kPreview) view = StoredView::kPreview;
  if (viewKind_ == tPreferredView::kInfo) view = StoredView::kInformation;
  return packs::put(record, kViewSet, viewSetName_, kView, view) &&
         (widths.empty() || packs::put(record, kColumnWidths, std::span<const int32_t>(widths))) &&
         (!sorting.field || packs::put(record, kSortField, *sorting.field, kSortDirection, sorting.direction)) &&
         SUCCEEDED(record.handOut(result));
}

void CRecordView::RestoreLayout() {
  using namespace window_layout;
  const ErrorSilencer silence;
  list_->SetColumnWidths(packs::find<std::vector<int32_t>>(layout_, kColumnWidths).value_or(std::vector<int32_t>()));
  viewSetName_ = packs::find<CXString>(layout_, kViewSet).value_or(data_->GetLRUText(kLastViewSetKey));
  if (packs::find<StoredView>(layout_, kView) == StoredView::kDetails) viewKind_ = tPreferredView::kDetails;
  if (packs::find<StoredView>(layout_, kView) == StoredView::kPreview) viewKind_ = tPreferredView::kPreview;
  if (packs::find<StoredView>(layout_, kView) == StoredView::kInformation && CanShowInformation()) {
    viewKind_ = tPreferredView::kInfo;
  }
  ApplyViewSet();

  const auto field = packs::find<GUID>(layout_, kSortField);
  if (!field) return;
  const bool descending = packs::find<SortDirection>(layout_, kSortDirection) == SortDirection::kDescending;
  bool sorted = false;
  collection_->setPreferredSorting(*field);
  collection_->setPreferredSortDirection(descending ? SortDirection::kDescending : SortDirection::kAscending);
  collection_->sortIfAllowed(&sorted);
}

void CRecordView::OnLayoutChanged() { BroadcastMessage(ZT_Message(this, kMessageType_RecordViewLayout, 0)); }

// ---- View sets

void CRecordView::ApplyViewSet() {
  const auto sets = viewSetsOf(data_->GetSession());
  viewSetNames_ = setNamesIn(sets.get());
  if (sets && std::ranges::count(viewSetNames_, viewSetName_) == 0) viewSetName_ = sets->getDefaultSetName();
  setChoices(*viewSetPopup_, viewSetNames_);
  const auto position = std::ranges::find(viewSetNames_, viewSetName_) - viewSetNames_.begin();
  viewSetPopup_->SetControlVal(static_cast<int16_t>(position + 1), false);

  ListFields();
  bar_->ShowViewKind(viewKind_);
  bar_->ListSortFields();
  ShowPreview(viewKind_ == tPreferredView::kPreview);
  ShowInformation(viewKind_ == tPreferredView::kInfo);
  UpdateSortIndicator();
}

void CRecordView::ListFields() {
  const bool details = viewKind_ == tPreferredView::kDetails;
  CViewFields fields;
  fields.BuildLayout(*data_, recordViewSetNamed(data_->GetSession(), viewSetName_).get(),
                     details ? view_id::kDetailsView : view_id::kThumbnailView);
  list_->SetViewFields(std::move(fields), details ? kListviewMode_Report : kListviewMode_Thumbnails);
  catalogIDs_ = data_->GetCatalogIDs();
}

void CRecordView::SetViewKind(tPreferredView kind) {
  if (kind != viewKind_ && !MayLeaveInformation()) return bar_->ShowViewKind(viewKind_);
  const bool known = kind == tPreferredView::kDetails || kind == tPreferredView::kPreview ||
                     (kind == tPreferredView::kInfo && CanShowInformation());
  viewKind_ = known ? kind : tPreferredView::kThumbnails;
  ApplyViewSet();
  OnLayoutChanged();
}

void CRecordView::SwitchViewSet(const CXString& name) {
  if (!MayLeaveInformation()) return ApplyViewSet();
  viewSetName_ = name;
  tPreferredView kind = viewKind_;
  const auto set = recordViewSetNamed(data_->GetSession(), name);
  if (set && set->getUsePreferredView()) set->getPreferredView(&kind);
  SetViewKind(kind);
  data_->SetLRUText(kLastViewSetKey, viewSetName_);
}

// ---- Following the collection

void CRecordView::GatherChanges() {
  const RecordChanges changes = data_->TakeChanges();
  waitingChanges_.add(changes);
  if (CCollectionWindow* const saved = GetSavedWindow()) saved->LeaveOutNew(changes);
}

/// What others add or move waits while the user is about to click.
void CRecordView::FollowOthers() {
  if (!data_) return;
  GatherChanges();
  const auto now = std::chrono::steady_clock::now();
  if (!waitsSince_) waitsSince_ = now;
  // An edit may be heard of before its move in a sorted list.
  const bool hasMoved = waitingChanges_.moved || list_->HaveRowsMoved();
  const bool onlyMoves = hasMoved && !waitingChanges_.replaced && !waitingChanges_.fieldsChanged;
  if (onlyMoves && list_->IsPointedAt() && now - *waitsSince_ < kLongestWait) {
    return catchUpTimer_.startOnce(kCatchUpDelay);
  }
  CatchUp();
}

void CRecordView::CatchUp() {
  if (!data_) return;
  catchUpTimer_.stop();
  waitsSince_.reset();
  GatherChanges();
  const RecordChanges changes = std::exchange(waitingChanges_, {});
  if (changes.fieldsChanged || catalogIDs_ != data_->GetCatalogIDs()) ApplyViewSet();
  list_->CatchUp(changes);
  if (information_ && changes.replaced) information_->FollowSelection();
  if (changes.replaced || changes.moved) BroadcastMessage(ZT_Message(this, kMessageType_RecordsMoved, 0));
  UpdateSortIndicator();
  UpdateStatus();
  if (data_->CountSelected() != reportedSelection_) OnSelectionChanged();
  PreviewSelection(changes.replaced);
}

void CRecordView::GoOn(const std::vector<tRecordRec>& selected) {
  data_->GoOn();
  list_->GoOn();
  ListFields();
  list_->CatchUp({.replaced = true, .touched = {}});
  if (!selected.empty()) list_->SelectRecords(selected);
  // A click that has waited for the connection was aimed at a place on the screen.
  list_->ScrollBack();
  const bool previews = preview_ && viewKind_ == tPreferredView::kPreview && !selected.empty();
  if (preview_) preview_->GoOn(previews ? std::optional(selected.front()) : std::nullopt);
  CatchUp();
  // It may have been typed just before.
  if (bar_->IsLive()) ApplyLiveFilter(bar_->GetSearchField()->GetWords());
}

void CRecordView::Reload() {
  if (data_) list_->Reload();
}

void CRecordView::UpdateStatus() {
  const int32_t found = data_->CountRecords();
  const int32_t total = IsMainView() ? std::max(data_->CountTotalRecords(), found) : found;
  const RecordText all = total == 1 ? RecordText::kOneRecord : RecordText::kAllRecords;
  const CXString counts =
      DescribeCounts(CXString::formatted(moduleString(found < total ? RecordText::kSomeRecords : all), found, total));
  const int32_t selected = data_->CountSelected();
  status_->SetText(selected == 0 ? counts : CXString::formatted(moduleString(RecordText::kSelected), counts, selected));
}

void CRecordView::ShowFileCount(int32_t files) {
  const int32_t selected = data_->CountSelected();
  if (files >= selected) return UpdateStatus();
  status_->SetText(CXString::formatted(moduleString(RecordText::kSomeFiles), files, selected));
}

void CRecordView::OnSelectionChanged() {
  if (auto* const window = IsMainView() ? CCollectionWindow::Containing(this) : nullptr) window->NoteSelection();
  reportedSelection_ = data_->CountSelected();
  if (information_) information_->FollowSelection();
  // Commands are for what is selected, and the user means what he sees.
  if (reportedSelection_ > 0) PreviewSelection(false);
  UpdateStatus();
  UpdateMenus();
  BroadcastMessage(ZT_Message(this, kMessageType_Selection, kListMessage_SelectionChanged));
}

void CRecordView::ReportClick() {
  auto* const window = CCollectionWindow::Containing(this);
  if (window) window->NoteClick();
  const auto clicked = list_->CountSelected() > 0 ? list_->GetFocusedRecord() : std::nullopt;
  if (!window || !clicked) return;
  if (!list_->WasDragStarted()) info::bringWindowsBack(*window);
  JavaHost::current().FireThumbnailClicked(window->GetWindowID(), viewID_, clicked->recordID);
}

void CRecordView::ListenForMessage(ZT_Message& message) {
  const ZT_MESSAGE_TYPE type = message.GetType();
  if (data_ && message.GetSender() == list_) {
    if (type == kMessageType_Selection) OnSelectionChanged();
    if (type == kMessageType_ColumnResized) OnLayoutChanged();
    if (type == kMessageType_ListClick) DoMenuCommand(kCmd_OpenPreviewWindow);
    if (type == kMessageType_ListMouseDown) ReportClick();
  } else if (data_ && message.GetSender() == viewSetPopup_) {
    if (type != kMessageType_Control) return;
    SwitchViewSet(viewSetPopup_->GetSelectionAsString_Unicode());
    FocusRecords();
  } else {
    CUI_BaseView::ListenForMessage(message);
  }
}
