#include "apps/folionix/records/record_bar.h"

#include <algorithm>

#include "apps/folionix/controls/choice_popup.h"
#include "apps/folionix/records/record_texts.h"
#include "apps/folionix/records/record_view.h"
#include "base/error/error.h"
#include "framework/controls/check_box.h"
#include "framework/graphics/canvas.h"
#include "framework/graphics/theme.h"
#include "interfaces/database/super_collection.h"
#include "platform/gui/port.h"

namespace {

constexpr int16_t kControlHeight = 24;
constexpr int32_t kGap = 6;
constexpr int32_t kNarrowestSearch = 110;
constexpr int32_t kWidestSearch = 280;
constexpr ZT_Size kSortFieldSize(160, kControlHeight);
constexpr ZT_Size kChoiceSize(112, kControlHeight);

// The items of the pop-ups.
constexpr char16_t kHistoryKey[] = u"QuickSearchHistory";
constexpr int32_t kLongestHistory = 20;

constexpr int16_t kUnsortedItem = 1;
constexpr int16_t kFirstFieldItem = 2;
constexpr int16_t kAscendingItem = 1;
constexpr int16_t kDescendingItem = 2;

}  // namespace

CRecordBar::CRecordBar(CRecordView& view)
    : ZT_View(&view, {0, 0, view.Width(), UsualHeight()}),
      view_(view),
      search_(new CSearchField(this, &view, {0, 0, kWidestSearch, kControlHeight},
                               [this](CSearchField::Event event) { OnSearchEvent(event); })),
      live_(new ZT_CheckBox(this, {0, 0, kNarrowestSearch, kControlHeight}, moduleString(RecordText::kLiveFilter))),
      sortField_(makeChoicePopup(this, kSortFieldSize, this)),
      direction_(makeChoicePopup(this, kChoiceSize, this)),
      viewKind_(makeChoicePopup(this, kChoiceSize, this)) {
  search_->SetBackgroundColor(gui::systemColor(gui::SystemColor::kWindow));
  live_->SetSize({live_->GetBestSize().Width(), roomForText(kControlHeight)});
  live_->SetHelpString(moduleString(RecordText::kLiveFilterHelp), kHelpString_ShowToolTip);
  live_->AddListener(this);
  setChoices(*direction_, {moduleString(RecordText::kAscending), moduleString(RecordText::kDescending)});
  sortField_->SetHelpString(moduleString(RecordText::kSortHelp), kHelpString_ShowToolTip);
  direction_->SetHelpString(moduleString(RecordText::kDirectionHelp), kHelpString_ShowToolTip);
  viewKind_->SetHelpString(moduleString(RecordText::kViewKindHelp), kHelpString_ShowToolTip);
  // In the order of tPreferredView, whose numbers are then those of the items.
  setChoices(*viewKind_, {moduleString(RecordText::kThumbnails), moduleString(RecordText::kDetails),
                          moduleString(RecordText::kInformation), moduleString(RecordText::kPreview)});
  PlaceControls();
}

// ---- Showing what holds

void CRecordBar::ListSortFields() {
  const ErrorSilencer silence;
  std::vector<CSuperLayoutFieldData> fields;
  view_.GetCollectionData()->GetSuperCollection()->getSuperLayoutFieldData(&fields);
  std::erase_if(fields, [](const auto& field) { return !field.sortIndexed; });
  std::ranges::sort(fields,
                    [](const auto& a, const auto& b) { return a.name.compareTo(b.name, kCompareIgnoreCase) < 0; });

  std::vector texts{moduleString(RecordText::kUnsorted)};
  sortFields_.clear();
  for (const CSuperLayoutFieldData& field : fields) {
    texts.push_back(CXString::formatted(moduleString(RecordText::kSortBy), field.name));
    sortFields_.push_back(field.fieldUID);
  }
  setChoices(*sortField_, texts);
}

void CRecordBar::ShowSorting(const std::optional<GUID>& field, SortDirection direction) {
  const auto found = field ? std::ranges::find(sortFields_, *field) : sortFields_.end();
  const auto item = found == sortFields_.end() ? kUnsortedItem : found - sortFields_.begin() + kFirstFieldItem;
  sortField_->SetControlVal(static_cast<int16_t>(item), false);
  direction_->SetControlVal(direction == SortDirection::kAscending ? kAscendingItem : kDescendingItem, false);
}

void CRecordBar::ShowViewKind(tPreferredView kind) { viewKind_->SetControlVal(static_cast<int16_t>(kind), false); }

// ---- What the user does

bool CRecordBar::IsLive() const { return live_->GetControlVal() == kCheckState_On; }

void CRecordBar::SetLive(bool live) {
  live_->SetControlVal(live ? kCheckState_On : kCheckState_Off, false);
  OnLiveSwitched();
}

void CRecordBar::OnLiveSwitched() {
  if (IsLive()) {
    ZT_M_Commander::SwitchTarget(search_);
    if (!search_->GetWords().isEmpty()) view_.ApplyLiveFilter(search_->GetWords());
  } else {
    search_->SetWords({});
    view_.ClearLiveFilter();
  }
}

void CRecordBar::OnSearchEvent(CSearchField::Event event) {
  if (event == CSearchField::Event::kConfirmed && !search_->GetWords().isEmpty()) {
    view_.GetCollectionData()->AddToPrefStringList(kHistoryKey, search_->GetWords(), kLongestHistory);
  }
  if (event == CSearchField::Event::kRecalled) {
    RecallWords();
  } else if (event == CSearchField::Event::kLeft) {
    view_.FocusRecords();
  } else if (search_->GetWords().isEmpty()) {
    if (IsLive()) view_.ClearLiveFilter();
    view_.TakeBackQuickSearch();
  } else if (IsLive()) {
    view_.ApplyLiveFilter(search_->GetWords(), /*anew=*/event == CSearchField::Event::kConfirmed);
  } else if (event == CSearchField::Event::kConfirmed) {
    view_.QuickSearch(search_->GetWords());
  }
}

/// Those that were searched for before the present ones, or else the last.
void CRecordBar::RecallWords() {
  const std::vector<CXString> history = view_.GetCollectionData()->GetPrefStringList(kHistoryKey);
  const auto present = std::ranges::find(history, search_->GetWords());
  if (present == history.begin()) return;
  search_->SetWords(*std::prev(present));
  search_->SelectAll();
}

void CRecordBar::OnSortFieldChosen() {
  const int32_t index = sortField_->GetControlVal() - kFirstFieldItem;
  view_.SortByField(index >= 0 ? sortFields_[index] : IAssetTagSuperCollection::kNoSortField);
}

void CRecordBar::ListenForMessage(ZT_Message& message) {
  if (message.GetType() != kMessageType_Control) return;
  const void* sender = message.GetSender();
  if (sender == live_) return OnLiveSwitched();
  if (sender == sortField_) OnSortFieldChosen();
  if (sender == direction_) {
    view_.SetSortDirection(direction_->GetControlVal() == kAscendingItem ? SortDirection::kAscending
                                                                         : SortDirection::kDescending);
  }
  if (sender == viewKind_) view_.SetViewKind(static_cast<tPreferredView>(viewKind_->GetControlVal()));
  view_.FocusRecords();
}

// ---- Look

void CRecordBar::OnSetSize(const ZT_Size& size) {
  ZT_View::OnSetSize(size);
  PlaceControls();
}

/// In a narrow bar the pop-ups give way to the search field; the order last, as the View menu has the others too.
void CRecordBar::PlaceControls() {
  const int32_t height = roomForText(kControlHeight);
  const int32_t top = (UsualHeight() - height) / 2;
  int32_t spare = Width() - kNarrowestSearch - live_->Width() - 3 * kGap;
  for (ZT_PopupMenu* popup : {sortField_, viewKind_, direction_}) {
    const int32_t needed = popup->Width() + kGap;
    const bool fits = needed <= spare;
    fits ? popup->Show() : popup->Hide();
    if (fits) spare -= needed;
  }
  int32_t right = Width() - kGap;
  for (ZT_PopupMenu* popup : {viewKind_, direction_, sortField_}) {
    if (popup->GetVisibleState() == kTriState_Off) continue;
    popup->SetLocation({right - popup->Width(), top}, true);
    right -= popup->Width() + kGap;
  }
  const int32_t width = std::clamp(right - live_->Width() - 2 * kGap, kNarrowestSearch, kWidestSearch);
  search_->SetLocation({kGap, top}, true);
  search_->SetSize({width, height});
  live_->SetLocation({width + 2 * kGap, top}, true);
  DoRefresh();
}

void CRecordBar::OnDrawSelf(ZT_Region&) {
  gui::Port& port = *GetCanvas()->GetPlatformPort();
  port.fill(gui::Rect{0, 0, Width(), Height()}, {theme::face()});
  port.fill(gui::Rect{0, Height() - 1, Width(), Height()}, {theme::line()});
}
