// The calendar's state, buttons, counts and searches.
#include "apps/folionix/categories/calendar_view.h"

#include <numeric>

#include "apps/folionix/categories/calendar_texts.h"
#include "apps/folionix/controls/menu_button.h"
#include "apps/folionix/controls/status_item.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "base/settings/prefs.h"
#include "base/time/time_value.h"
#include "base/values/pack_access.h"
#include "framework/menus/menu.h"
#include "framework/windows/window.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/table_names.h"
#include "model/collection/multi_catalog_collection.h"
#include "operations/query/query_values.h"
#include "platform/gui/accessibility.h"
#include "platform/gui/input.h"
#include "ui/views/layout_keys.h"
#include "ui/views/view_factory.h"

namespace {

constexpr ZT_Point kButtonPlace{0, 2};
constexpr int32_t kTallestAtFirst = 200;
constexpr int32_t kExactTime = 1;
constexpr std::chrono::seconds kLookPause{2};

/// The same four characters name a preference and a key of the layout.
struct Setting {
  const char* preference;
  FourCC key;
};

constexpr Setting kShowYearSetting{"SHWY", "SHWY"_fcc};
constexpr Setting kYearSetting{"SELY", "SELY"_fcc};
constexpr Setting kMonthSetting{"SELM", "SELM"_fcc};
constexpr Setting kFieldSetting{"SELF", "SELF"_fcc};

class CCalenderSubViewFactory final : public CUI_ViewFactory {
 public:
  bool createFromLayout(ZT_View* superview, IPack* record, CUI_BaseView** panel) override {
    if (packs::find<FourCC>(record, layout::kClass) != CCalenderSubView::kClass) return false;
    *panel = new CCalenderSubView(superview, record);
    return true;
  }
};

CCalenderSubViewFactory gFactory;

bool addPeriod(IQuery* query, int32_t fieldID, CalendarPage::Period period) {
  const auto bound = [](uint32_t time) { return ConditionValue::of(pack_type::kLong, time, kExactTime); };
  return bound(period.first).addTo(query, Combination::kOr, fieldID, QueryOperator::kGreaterOrEqual) &&
         bound(period.last).addTo(query, Combination::kAnd, fieldID, QueryOperator::kLessOrEqual);
}

}  // namespace

CCalenderSubView::CCalenderSubView(ZT_View* superview, const ZT_Size& size)
    : CGenericSubView(superview, kClass, {size.Width(), std::min<int32_t>(size.Height(), kTallestAtFirst)}) {
  LoadPreferences();
}

CCalenderSubView::CCalenderSubView(ZT_View* superview, IPack* layout) : CGenericSubView(superview, layout) {
  LoadPreferences();
  const ErrorSilencer silence;
  const auto number = [layout](Setting setting) { return packs::find<int32_t>(layout, setting.key); };
  page_.showYear = number(kShowYearSetting).value_or(page_.showYear) != 0;
  if (number(kYearSetting) > 0) page_.year = *number(kYearSetting);
  if (number(kMonthSetting) > 0) page_.month = *number(kMonthSetting);
  page_.clamp();
  dateField_ = packs::find<GUID>(layout, kFieldSetting.key).value_or(dateField_);
}

CCalenderSubView::~CCalenderSubView() {
  PrefsBatch batch;
  batch.setInteger(kYearSetting.preference, page_.year);
  batch.setInteger(kMonthSetting.preference, page_.month);
  batch.setString(kFieldSetting.preference, dateField_.toString());
  batch.store();
  CPrefs().setPrefBool(kShowYearSetting.preference, page_.showYear);
}

void CCalenderSubView::LoadPreferences() {
  id_ = kViewID;
  frozen_ = true;
  const CPrefs preferences;
  const CalendarPage today = CalendarPage::today();
  page_.year = static_cast<int32_t>(preferences.getPrefInteger(kYearSetting.preference, today.year));
  page_.month = static_cast<int32_t>(preferences.getPrefInteger(kMonthSetting.preference, today.month));
  page_.showYear = preferences.getPrefBool(kShowYearSetting.preference, false);
  page_.clamp();
  dateField_ = GUID::parse(preferences.getPrefString(kFieldSetting.preference).toUtf8())
                   .value_or(record_field_uid::kRecordModified);
}

bool CCalenderSubView::GetLayout(IPack** layout) {
  return CGenericSubView::GetLayout(layout) && packs::put(*layout, kShowYearSetting.key, int32_t{page_.showYear}) &&
         packs::put(*layout, kYearSetting.key, page_.year) && packs::put(*layout, kMonthSetting.key, page_.month) &&
         packs::put(*layout, kFieldSetting.key, dateField_);
}

bool CCalenderSubView::initialize() {
  if (!CGenericSubView::initialize()) return false;
  header_->SetText(moduleString(calendar_text::kCalendar));
  SetSuperCommander(window_);
  gui::setAccessibleRole(*GetPlatformWindow(), gui::AccessibleRole::kGroup);
  CreateButtons();
  window_->AddToolTipPane(this);
  return true;
}

// ---- Going from page to page

void CCalenderSubView::CreateButtons() {
  const auto add = [this](Button which, const char* image, int32_t help) {
    auto* button = new CUI_ImageButton(header_, kButtonPlace, image, &GetModuleRsrcFile()->module);
    button->SetHelpString(moduleString(help), kHelpString_ShowToolTip);
    button->SetMessage(which);
    button->AddListener(this);
    header_->AddEntry(buttons_[which] = button);
  };
  add(kNextYear, "DoubleArrowRight.png", calendar_text::kNextYear);
  add(kNextMonth, "ArrowRight.png", calendar_text::kNextMonth);
  add(kPreviousMonth, "ArrowLeft.png", calendar_text::kPreviousMonth);
  add(kPreviousYear, "DoubleArrowLeft.png", calendar_text::kPreviousYear);
  add(kCurrentMonth, "CurrentMonth.png", calendar_text::kCurrentMonth);
  add(kShowYear, "ShowYear.png", calendar_text::kShowYear);
  EnableButtons();
}

void CCalenderSubView::EnableButtons() {
  for (const auto& [which, button] : buttons_) button->SetValue(which == kShowYear && page_.showYear, false);
  buttons_[kNextYear]->EnableDisableButton(page_.canStep(CalendarPage::kMonths));
  buttons_[kPreviousYear]->EnableDisableButton(page_.canStep(-CalendarPage::kMonths));
  buttons_[kNextMonth]->EnableDisableButton(!page_.showYear && page_.canStep(1));
  buttons_[kPreviousMonth]->EnableDisableButton(!page_.showYear && page_.canStep(-1));
  buttons_[kShowYear]->SetHelpString(
      moduleString(page_.showYear ? calendar_text::kShowMonth : calendar_text::kShowYear));
}

void CCalenderSubView::ShowPage(const CalendarPage& page) {
  page_ = page;
  counts_.clear();
  selection_.clear();
  hovered_.reset();
  clicked_.reset();
  statsNeeded_ = true;
  EnableButtons();
  window_->MarkChanged();
  DoRefresh();
}

void CCalenderSubView::Step(int32_t months) {
  CalendarPage page = page_;
  page.step(months);
  ShowPage(page);
}

void CCalenderSubView::ListenForMessage(ZT_Message& message) {
  const auto which = static_cast<Button>(message.GetMessage());
  const auto button = buttons_.find(which);
  if (button == buttons_.end() || message.GetSender() != button->second) {
    return CGenericSubView::ListenForMessage(message);
  }
  const CalendarPage today = CalendarPage::today();
  switch (which) {
    case kNextYear:
      return Step(CalendarPage::kMonths);
    case kPreviousYear:
      return Step(-CalendarPage::kMonths);
    case kNextMonth:
      return Step(1);
    case kPreviousMonth:
      return Step(-1);
    case kCurrentMonth:
      return ShowPage({today.year, today.month, page_.showYear});
    case kShowYear:
      return ShowPage({page_.year, page_.month, !page_.showYear});
  }
}

gui::Result CCalenderSubView::HandleWinProcMessage(const gui::Message& message) {
  if (message.code == gui::MessageCode::kLeftDoubleClick && CellWithRecordsAt(ZT_Point(message.position)) != clicked_) {
    return HandleWinProcMessage(gui::asFirstPress(message));
  }
  if (message.code != gui::MessageCode::kVerticalScroll) return CGenericSubView::HandleWinProcMessage(message);
  const int32_t months = page_.showYear ? CalendarPage::kMonths : 1;
  Step(message.scroll == gui::ScrollCode::kLineUp ? -months : months);
  return 0;
}

// ---- The date field

bool CCalenderSubView::ChooseDateField() {
  dateFields_ = finding::SearchScope(window_->GetCollection(), LayoutKind::kRecords).fields();
  std::erase_if(dateFields_, [](const finding::Field& field) { return field.type != BaseType::kDate; });
  if (dateFields_.empty()) return false;
  const auto known = std::ranges::find(dateFields_, dateField_, &finding::Field::uid);
  const finding::Field& chosen = known == dateFields_.end() ? dateFields_.front() : *known;
  dateField_ = chosen.uid;
  viewSetButton_->SetHelpString(chosen.name);
  return true;
}

void CCalenderSubView::FillViewSetMenu(ZT_Menu* menu) {
  menu->RemoveAllItems();
  ChooseDateField();
  for (int32_t item = 0; const finding::Field& field : dateFields_) {
    menu->AppendItem_Unicode(literalMenuText(field.name), ++item);
    if (field.uid == dateField_) viewSetButton_->SetPopupValue(item);
  }
}

void CCalenderSubView::OnViewSetChosen(int32_t item, int32_t previousItem, ZT_Menu*) {
  if (item == previousItem || item < 1 || item > std::ssize(dateFields_)) return;
  dateField_ = dateFields_[item - 1].uid;
  viewSetButton_->SetHelpString(dateFields_[item - 1].name);
  ShowPage(page_);
}

// ---- Counts

void CCalenderSubView::OnIdleSelf(ZT_Event&) {
  if (!window_->IsCollectionOpen()) return;
  const auto now = std::chrono::steady_clock::now();
  if (statsNeeded_ || now - lastLook_ >= kLookPause) {
    lastLook_ = now;
    const int32_t total = window_->GetFirstRecordView()->GetCollectionData()->CountTotalRecords();
    statsNeeded_ |= std::exchange(totalRecords_, total) != total;
  }
  if (statsNeeded_) ReadCounts();
}

void CCalenderSubView::ReadCounts() {
  const ErrorSilencer silence;
  statsNeeded_ = false;
  ChooseDateField();
  counts_.assign(page_.countCells() + 1, 0);
  CMultiCatalogCollection* collection = window_->GetCollection();
  const auto readDays = [&](int32_t month, std::span<int32_t> days) {
    return collection->getDailyStatistics(dateField_, uiuTimeFromDate(page_.year, month, 1), days);
  };
  if (!page_.showYear) readDays(page_.month, std::span(counts_).subspan(1));
  for (int32_t month = 1; page_.showYear && month <= CalendarPage::kMonths; ++month) {
    std::vector<int32_t> days(page_.daysOf(month));
    if (!readDays(month, days)) break;
    counts_[month] = std::reduce(days.begin(), days.end());
  }
  counts_[kTitleCell] = std::reduce(counts_.begin(), counts_.end());
  DoRefresh();
}

// ---- Searching

bool CCalenderSubView::AddConditions(IQuery* query, int32_t fieldID) const {
  // Conditions combine from left to right, so periods add up only in rising order, which is that of the set.
  return std::ranges::all_of(selection_, [&](int32_t cell) {
    return addPeriod(query, fieldID, cell == kTitleCell ? page_.wholePeriod() : page_.periodOf(cell));
  });
}

bool CCalenderSubView::SearchSelected() {
  if (selection_.empty()) return false;
  CListOf<tQueryRec> queries;
  for (const finding::Member& member : finding::membersOf(window_->GetCollection())) {
    const auto layout = layoutOf(member.catalog, LayoutKind::kRecords);
    const auto query = newQuery(table_name::kAssetRecords);
    int32_t fieldID = 0;
    if (!layout || !query || FAILED(layout->getFieldID(dateField_, &fieldID)) || !AddConditions(query, fieldID)) {
      return false;
    }
    queries.append({member.catalogID, query});
  }
  if (page_.showYear && *selection_.begin() != kTitleCell) page_.month = *selection_.begin();
  return window_->GetFirstRecordView()->FindRecords(queries);
}
