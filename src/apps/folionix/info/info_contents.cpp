// What the contents of an information view show, and how they keep it up to date.
#include "apps/folionix/info/info_contents.h"

#include <algorithm>
#include <set>

#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/records/named_view_sets.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/error/error.h"
#include "base/language/language.h"
#include "base/resources/module_resources.h"
#include "framework/graphics/theme.h"
#include "framework/mouse/cursor.h"
#include "framework/scrolling/scroll_bar.h"
#include "framework/text/text_field.h"
#include "framework/windows/desktop.h"
#include "interfaces/fields/built_in_fields.h"
#include "model/session/pictara_session.h"
#include "operations/selection/records_ahead.h"
#include "operations/selection/selection_helper.h"
#include "platform/gui/combo_widget.h"
#include "platform/gui/kept_input.h"
#include "platform/gui/typing_guard.h"
#include "services/preferences/application_preferences.h"
#include "services/preferences/preferences.h"

namespace {

using namespace std::chrono_literals;

/// So many items are compared at once, however long it takes.
constexpr size_t kItemsAtOnce = 32;
constexpr size_t kItemsReadAhead = 100;
constexpr auto kLoadingSlice = 6ms;
constexpr auto kLoadingPause = 4ms;
constexpr auto kPauseWhileOutOfReach = 2000ms;
constexpr auto kChangeDelay = 150ms;
/// Many items are compared anew only when nothing has changed for so long.
constexpr auto kPauseForMany = 400ms;
/// When so many items are edited at once that comparing them takes longer, a question too many is better.
constexpr auto kLongestComparison = 2000ms;
/// A change may lead to a question, which should come neither for each of a burst nor in the middle of a sentence.
constexpr auto kPauseWhileEditing = 2000ms;

CRefPtr<CPreferences> preferencesOf(const CCollectionData& data) {
  CRefPtr<CPreferences> preferences;
  data.GetSession()->getPreferences(preferences.out());
  return preferences;
}

CViewFields viewFieldsOf(const CCollectionData& data, LayoutKind kind, const CXString& name) {
  const ErrorSilencer silence;
  CViewFields fields;
  if (kind == LayoutKind::kRecords) {
    fields.BuildLayout(data, recordViewSetNamed(data.GetSession(), name), view_id::kInfoView);
  } else {
    fields.BuildCategoryLayout(data, categoryViewSetNamed(data.GetSession(), name));
  }
  return fields;
}

std::optional<FieldValue> creationOf(const ShownItem& item) {
  return item.tag() ? item.read(record_field_uid::kRecordCreated, BaseType::kDate) : std::nullopt;
}

std::set<std::pair<int32_t, int32_t>> setOf(const std::vector<tRecordRec>& items) {
  std::set<std::pair<int32_t, int32_t>> set;
  for (const tRecordRec& item : items) set.emplace(item.catalogID, item.recordID);
  return set;
}

}  // namespace

CInfoContents::CInfoContents(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                             CCollectionWindow& window, LayoutKind kind, int32_t labelWidth)
    : ZT_View(superview, info),
      ZT_M_Commander(superCommander),
      window_(window),
      data_(window.GetCollection(), [this] { OnOutsideChange(); }),
      shown_(data_, kind),
      scrollBar_(new ZT_ScrollBar(this, {0, 0, ZT_ScrollBar::kThickness, Height()}, gui::Orientation::kVertical, true)),
      labelWidth_(labelWidth) {
  SetBackgroundColor(gui::systemColor(gui::SystemColor::kButtonFace));
  SetUseBackgroundColor(true);
  scrollBar_->AddListener(this);
}

CInfoContents::~CInfoContents() {
  rows_.clear();
  placed_.clear();
  DeleteSubPanes();
}

CInfoItem* CInfoContents::FindRow(const GUID& field) const {
  const auto row = std::ranges::find(rows_, field, [](const CInfoItem* item) { return item->GetField().uid; });
  return row == rows_.end() ? nullptr : *row;
}

CXString CInfoContents::GetFieldName(const GUID& field) const {
  const ErrorSilencer silence;
  CXString name;
  for (const auto& catalog : shown_.catalogs()) {
    if (SUCCEEDED(catalog->layout->getFieldName(field, oiuGetModuleDefaultLanguage(), &name, nullptr))) break;
  }
  return name;
}

CRefPtr<CApplicationPreferences> CInfoContents::GetPreferences() const {
  CRefPtr<CApplicationPreferences> application;
  if (const auto preferences = preferencesOf(data_)) preferences->getApplicationPreferences(application.out());
  return application;
}

tDisplayViewKind CInfoContents::GetViewKind() {
  if (!shown_.areRecords()) return tDisplayViewKind::kCategoryWindow;
  return GetContainingWindow() == &window_ ? tDisplayViewKind::kRecordView : tDisplayViewKind::kRecordWindow;
}

bool CInfoContents::WaitsForRun() { return CSelectionHelper::IsSelectionHelperRunning(); }

bool CInfoContents::HoldsItems() const { return busy_ || gui::isListOpen() || ZT_Desktop::Instance()->HasModalScope(); }

bool CInfoContents::IsBeingTyped() const {
  return IsModified() && FindFocusedRow() && gui::timeSinceKey() < kPauseWhileEditing;
}

bool CInfoContents::AnySoundPlaying() const { return std::ranges::any_of(rows_, &CInfoItem::IsPlaying); }

// ---- Loading

void CInfoContents::RebuildItems(const CXString& viewSetName) {
  viewSetName_ = viewSetName;
  firstVisible_ = 0;
  CreateRows();
  StartLoading(rows_);
}

void CInfoContents::CreateRows() {
  rowsOutdated_ = false;
  const CInfoItem* const focused = FindFocusedRow();
  if (focused) leftField_ = focused->GetField().uid;
  if (const auto* text = focused ? dynamic_cast<ZT_TextField_SingleLine*>(focused->GetEditor()) : nullptr) {
    leftText_.emplace(text->GetTextAsString_Unicode(), text->GetSelection());
  }
  gathering_.clear();
  const std::vector<CInfoItem*> old = std::exchange(rows_, {});
  placed_.clear();
  if (focused) SwitchTarget(this);
  for (CInfoItem* row : old) delete row;
  for (const tViewFieldInfo& field : viewFieldsOf(data_, shown_.kind(), viewSetName_).fields) {
    rows_.push_back(CInfoItem::Create(*this, field));
  }
  PlaceRows();
}

void CInfoContents::AddRowsFor(std::span<const CRefPtr<CPrefsFieldDef>> entries) {
  if (readOnly_ || isOutOfReach_) return;
  // All of them, as each gets its list of values anew and must show that one.
  std::vector<CInfoItem*> loading = rows_;
  std::erase_if(loading, &CInfoItem::IsModified);
  const size_t others = loading.size();
  for (const auto& entry : entries) {
    GUID uid;
    int32_t type = 0;
    if (std::ranges::any_of(rows_, [&](const CInfoItem* row) { return row->IsFilledBy(*entry); }) ||
        !entry->getFieldID(&uid) || !entry->getFieldType(&type)) {
      continue;
    }
    const auto field = describeField(data_, uid);
    if (!field || field->type != BaseType{type}) continue;
    rows_.push_back(CInfoItem::Create(*this, *field));
    loading.push_back(rows_.back());
  }
  if (loading.size() == others) return;
  rowsOutdated_ = true;
  StartLoading(std::move(loading));
}

void CInfoContents::TakeItems(std::vector<tRecordRec> items) {
  shown_.assign(std::move(items));
  categoryWatches_.clear();
  for (const auto& catalog : shown_.catalogs()) categoryWatches_.emplace_back(*catalog, [this] { OnOutsideChange(); });
}

void CInfoContents::GoOn(std::vector<tRecordRec> items) {
  const auto createdBefore = created_;
  data_.GoOn();
  changes_ = {};
  // Where they were in the list of the former connection says nothing of this one.
  TakeItems({});
  TakeItems(std::move(items));
  // When all of a server has been replaced by an older copy, the number may have been given to another record.
  const auto now = createdBefore ? shown_.only() : std::nullopt;
  const auto created = now ? creationOf(*now) : std::nullopt;
  if (created && created != createdBefore) TakeItems({});
  // What has been typed, but waits for its turn, is meant for the texts that were seen then.
  const bool isTyped = gui::isInputKept();
  // Nobody has told this program what others did meanwhile.
  if (IsModified() || isTyped) {
    changes_.items.manyTouched = true;
    OnOutsideChange();
  }
  ReloadValues(isTyped);
}

void CInfoContents::CloseTexts() {
  for (CInfoItem* row : rows_) row->RefreshAccess(true);
  leftField_.reset();
  if (FindFocusedRow()) SwitchTarget(this);
}

void CInfoContents::ShowItems(std::vector<tRecordRec> items) {
  ResetModified();
  TakeItems(std::move(items));
  for (CInfoItem* row : rows_) row->ForgetValue();
  if (rowsOutdated_) CreateRows();
  StartLoading(rows_);
}

void CInfoContents::PrepareForInput() {
  if (follow_ && !busy_) follow_();
}

void CInfoContents::ReloadValues(bool textsStay) {
  if (window_.IsCutOff()) return;
  if (rowsOutdated_ && !IsModified()) CreateRows();
  std::vector<CInfoItem*> rows = rows_;
  std::erase_if(
      rows, [textsStay](const CInfoItem* row) { return row->IsModified() || (textsStay && row->KeepsLoadedValue()); });
  StartLoading(std::move(rows));
}

void CInfoContents::StartLoading(std::vector<CInfoItem*> rows) {
  shown_.refresh();
  for (CInfoItem* row : rows_) row->BeginLoading();
  gathering_ = rows;
  nextItem_ = 0;
  isOutOfReach_ = false;
  readOnly_ = shown_.empty();
  checksRights_ = !shown_.areRecords() || std::ranges::any_of(shown_.catalogs(), &ShownCatalog::remote);
  GatherFor(kLoadingSlice);
  if (isOutOfReach_) return HideValues();

  for (CInfoItem* row : rows_) row->RefreshAccess(readOnly_);
  for (CInfoItem* row : rows) row->LoadValue(nextItem_ == shown_.size());
  PlaceRows();
  // Not by way of the row, which would select its text, and have what is typed replace that.
  CInfoItem* const left = leftField_ && IsCurrentTarget() ? FindRow(*leftField_) : nullptr;
  if (left && left->CanBecomeTarget()) SwitchTarget(dynamic_cast<ZT_M_Commander*>(left->GetEditor()));
  auto* const text = left && leftText_ ? dynamic_cast<ZT_TextField_SingleLine*>(left->GetEditor()) : nullptr;
  if (text && text->GetTextAsString_Unicode() == leftText_->first) {
    text->SetSelection(leftText_->second.start, leftText_->second.start);
  }
  leftField_.reset();
  leftText_.reset();
  if (IsLoading()) loadTimer_.startOnce(kLoadingPause);
  BroadcastMessage({this, kMessageType_Control, 0});
}

void CInfoContents::GatherFor(std::chrono::milliseconds budget) {
  const auto end = std::chrono::steady_clock::now() + budget;
  for (; IsLoading() && nextItem_ < shown_.size(); ++nextItem_) {
    if (nextItem_ >= kItemsAtOnce && std::chrono::steady_clock::now() >= end) return;
    if (nextItem_ % kItemsReadAhead == 0) shown_.readAhead(nextItem_, kItemsReadAhead);
    const auto item =
        shown_.size() == 1 ? shown_.only(&isOutOfReach_) : shown_.fetch(shown_.ids()[nextItem_], &isOutOfReach_);
    if (isOutOfReach_) break;
    if (!item) continue;
    created_ = shown_.size() == 1 ? creationOf(*item) : std::nullopt;
    readOnly_ = readOnly_ || (checksRights_ && !item->mayModify());
    checksRights_ &= !readOnly_;
    std::erase_if(gathering_, [&](CInfoItem* row) { return !row->Gather(*item); });
  }
  gathering_.clear();
  checksRights_ = false;
}

bool CInfoContents::StaysInUse(const CInfoItem& row) const {
  return row.IsModified() || (row.IsTargetInside() && row.KeepsLoadedValue());
}

/// Only edits stay in sight, and wait. So does the field in which somebody is about to type.
void CInfoContents::HideValues() {
  for (CInfoItem* row : rows_) {
    if (!StaysInUse(*row)) row->RefreshAccess(true);
  }
  if (const CInfoItem* focused = FindFocusedRow(); focused && !StaysInUse(*focused)) {
    leftField_ = focused->GetField().uid;
    SwitchTarget(this);
  }
  PlaceRows();
  DoRefresh();
  loadTimer_.startOnce(kPauseWhileOutOfReach);
  BroadcastMessage({this, kMessageType_Control, 0});
}

void CInfoContents::ContinueLoading() {
  if (window_.IsCutOff()) return;
  if (WaitsForRun()) return loadTimer_.startOnce(kPauseForMany);
  if (isOutOfReach_) {
    return busy_ || gui::isListOpen() ? loadTimer_.startOnce(kPauseWhileOutOfReach) : ReloadValues();
  }
  // An open list must not change under the pointer.
  if (!busy_ && !gui::isListOpen()) {
    const std::vector<CInfoItem*> waiting = gathering_;
    const bool wasReadOnly = readOnly_;
    GatherFor(kLoadingSlice);
    if (isOutOfReach_) return HideValues();
    for (CInfoItem* row : rows_) {
      if (readOnly_ != wasReadOnly) row->RefreshAccess(readOnly_);
      const bool hasFinished = std::ranges::count(waiting, row) > std::ranges::count(gathering_, row);
      if (hasFinished && !row->IsModified()) row->LoadValue(true);
    }
    PlaceRows();
  }
  if (IsLoading()) loadTimer_.startOnce(kLoadingPause);
}

// ---- Changes made elsewhere

void CInfoContents::OnOutsideChange() {
  if (!std::exchange(changesWait_, true)) changeTimer_.startOnce(IsModified() ? kPauseWhileEditing : kChangeDelay);
}

bool CInfoContents::CollectChanges() {
  RecordChanges changes = data_.TakeChanges();
  if (!shown_.areRecords()) changes = {.replaced = changes.replaced, .touched = {}};
  bool categoriesChanged = false;
  for (CategoryChangeWatch& watch : categoryWatches_) {
    const std::vector<tRecordRec> changed = watch.take();
    categoriesChanged |= !changed.empty();
    if (!shown_.areRecords()) changes.touched.insert(changes.touched.end(), changed.begin(), changed.end());
  }
  changes_.categories |= categoriesChanged;
  return changes_.items.add(changes) || categoriesChanged;
}

bool CInfoContents::IsShown(const std::vector<tRecordRec>& items) const {
  const auto wanted = setOf(items);
  const auto isWanted = [&](const tRecordRec& id) { return wanted.contains({id.catalogID, id.recordID}); };
  return !wanted.empty() && std::ranges::any_of(shown_.ids(), isWanted);
}

void CInfoContents::FindOutdatedEdits() {
  RecordChanges& changes = changes_.items;
  // One stands for all.
  if (changes.manyTouched && !IsShown(changes.touched) && EditsAreOutdated()) {
    changes.touched.push_back(shown_.ids().front());
  }
}

bool CInfoContents::EditsAreOutdated() {
  const std::vector<CInfoItem*> edited = ModifiedRows();
  if (edited.empty() || shown_.empty() || window_.IsCutOff()) return false;
  const bool complete = GatherAll(edited);
  return !window_.IsCutOff() && (!complete || !std::ranges::all_of(edited, &CInfoItem::HoldsLoadedValue));
}

bool CInfoContents::GatherAll(const std::vector<CInfoItem*>& rows) {
  const ZT_Cursor waiting(gui::Cursor::kWait, true);
  for (CInfoItem* row : rows) row->BeginLoading();
  const auto gather = [&](const ShownItem& item) {
    for (CInfoItem* row : rows) row->Gather(item);
    return true;
  };
  return shown_.size() > kItemsAtOnce && std::ranges::all_of(rows, &CInfoItem::IsReadByValue)
             ? VisitValues(rows, gather)
             : VisitItems(gather);
}

void CInfoContents::FindEmptyFields() {
  std::vector<CInfoItem*> rows = ModifiedRows();
  std::erase_if(rows, [](const CInfoItem* row) { return !row->JoinsTexts() || !row->IsPartlyCompared(); });
  if (rows.empty() || !GatherAll(rows)) return;
  for (CInfoItem* row : rows) row->TakeEmptyValue();
}

/// False when one has gone, or it takes too long.
bool CInfoContents::VisitItems(const std::function<bool(const ShownItem&)>& visit) const {
  const auto end = std::chrono::steady_clock::now() + kLongestComparison;
  bool complete = true;
  for (size_t index = 0; index < shown_.size(); ++index) {
    if (index >= kItemsAtOnce && std::chrono::steady_clock::now() >= end) return false;
    if (index % kItemsReadAhead == 0) shown_.readAhead(index, kItemsReadAhead);
    const auto item = shown_.fetch(shown_.ids()[index]);
    complete &= item && visit(*item);
  }
  return complete;
}

bool CInfoContents::VisitValues(const std::vector<CInfoItem*>& rows,
                                const std::function<bool(const ShownItem&)>& visit) const {
  constexpr size_t kRecordsInARequest = 10'000;
  std::vector<GUID> fields;
  for (const CInfoItem* row : rows) fields.push_back(row->GetField().uid);
  const auto end = std::chrono::steady_clock::now() + kLongestComparison;
  for (std::span<const tRecordRec> left = shown_.ids(); !left.empty();) {
    if (left.size() < shown_.size() && std::chrono::steady_clock::now() >= end) return false;
    const auto portion = left.first(std::min(left.size(), kRecordsInARequest));
    if (!shown_.visitValues(portion, fields, visit)) return false;
    left = left.subspan(portion.size());
  }
  return true;
}

void CInfoContents::DropDeleted(const std::vector<tRecordRec>& candidates) {
  const auto suspects = setOf(candidates);
  std::vector<tRecordRec> left = shown_.ids();
  std::vector<tRecordRec> doubtful = left;
  const auto isSuspect = [&](const tRecordRec& id) { return suspects.contains({id.catalogID, id.recordID}); };
  std::erase_if(doubtful, std::not_fn(isSuspect));
  std::span<const tRecordRec> unread = doubtful;
  std::erase_if(left, [&](const tRecordRec& id) {
    if (!isSuspect(id)) return false;
    if (shown_.areRecords() && (doubtful.size() - unread.size()) % kItemsReadAhead == 0) {
      readRecordsAhead(data_.GetSuperCollection(), unread.first(std::min(unread.size(), kItemsReadAhead)));
    }
    unread = unread.subspan(1);
    bool isOutOfReach = false;
    return !shown_.fetch(id, &isOutOfReach) && !isOutOfReach;
  });
  // They all seem to have gone when the connection is cut at this moment.
  if (window_.IsCutOff()) return;
  // This also lets go of a catalog that has left the collection.
  shown_.assign(std::move(left));
  if (!shown_.empty()) return;
  const auto edits = TakeEdits();
  ShowItems({});
  if (edits && !SavesUnasked()) info::tellOfLostEdits(moduleString(info::Text::kEditsHaveNoPlace), *edits);
}

void CInfoContents::DropDeletedEdits() {
  if (!IsModified() || window_.IsCutOff()) return;
  CollectChanges();
  const std::vector<tRecordRec>& touched = changes_.items.touched;
  // Nobody tells of items that this user may no longer see. Of many, the first one does.
  const bool perhapsAll = shown_.size() <= kItemsAtOnce || !shown_.fetch(shown_.ids().front());
  if (perhapsAll || IsShown(touched)) DropDeleted(perhapsAll ? shown_.ids() : std::vector(touched));

  for (CInfoItem* row : rows_) row->DropDeletedParts();
  std::vector<CInfoItem*> lost = ModifiedRows();
  std::erase_if(lost, [](const CInfoItem* row) { return !row->HasLostField(); });
  // Without a connection no catalog seems to have any fields.
  if (lost.empty() || window_.IsCutOff()) return;
  const CXString texts = TextsOf(lost);
  for (CInfoItem* row : lost) row->RevertDisplay();
  if (!SavesUnasked()) info::tellOfLostEdits(moduleString(info::Text::kFieldIsGone), texts);
}

/// While others change one record after the other, a long comparison would begin again and again.
void CInfoContents::FollowChanges() {
  // Without a connection, all items look as if they had been deleted.
  if (window_.IsCutOff()) return changeTimer_.startOnce(kPauseWhileEditing);
  if (WaitsForRun() || gui::isInputKept()) return changeTimer_.startOnce(kPauseForMany);
  const auto sinceKey = gui::timeSinceKey();
  if (IsModified() && sinceKey < kPauseWhileEditing) return changeTimer_.startOnce(kPauseWhileEditing - sinceKey);
  // Whoever is typing in another program is asked once he comes back.
  if (IsModified() && !gui::hasKeyboard()) return changeTimer_.startOnce(kPauseForMany);
  const bool comparesMany = !busy_ && shown_.size() > kItemsAtOnce;
  if (comparesMany && CollectChanges()) return changeTimer_.startOnce(kPauseForMany);
  ApplyPendingChanges();
}

void CInfoContents::ApplyPendingChanges() {
  if (HoldsItems()) return changeTimer_.startOnce(kChangeDelay);
  changeTimer_.stop();
  changesWait_ = false;
  CollectChanges();
  FindOutdatedEdits();
  const auto [changes, categoriesChanged] = std::exchange(changes_, {});
  const bool touched = IsShown(changes.touched);
  if (!touched && !changes.manyTouched && !changes.fieldsChanged && !changes.replaced && !categoriesChanged) return;

  DropDeleted(changes.manyTouched && shown_.size() <= kItemsAtOnce ? shown_.ids() : changes.touched);
  if (touched) ConfirmSaveChanges(info::Text::kAskSaveAfterChange);
  // A catalog that joins the collection may bring fields along.
  const bool otherFields =
      changes.fieldsChanged ||
      (changes.replaced && viewFieldsOf(data_, shown_.kind(), viewSetName_).fields.size() != rows_.size());
  rowsOutdated_ |= otherFields;
  ReloadValues();
}
