/*
 * Shows the records that a chosen filter relates to the master view's selection. The view searches
 * in an empty clone of the master's collection, which it owns and closes, so its results leave the
 * master's alone. A selection message starts a short timer, and the timer, a new choice in the
 * pop-up or a new connection leads to FindRelatedRecords(), which applies the filter and brings
 * the list up to date. The pop-up exists from initialize() to finalize() and also serves as the
 * sign that the view is ready.
 */
#include "apps/folionix/records/related_records_view.h"

#include <algorithm>

#include "apps/folionix/controls/choice_popup.h"
#include "apps/folionix/controls/status_item.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_texts.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/error/error.h"
#include "model/collection/multi_catalog_collection.h"
#include "services/sets/record_filter_sets.h"

namespace {

constexpr std::chrono::milliseconds kFollowDelay{150};
constexpr ZT_Size kFilterPopupSize(190, 20);
/// The status strip has room for a count beside the pop-up.
constexpr int32_t kLeastWidth = 290;
/// Following the selection must not hold up the master.
constexpr int32_t kMostFollowed = 1000;
constexpr char16_t kLastFilterKey[] = u"RecordFilterSet";

CRefPtr<CMultiCatalogCollection> emptyCopyOf(CMultiCatalogCollection* collection) {
  CRefPtr<CMultiCatalogCollection> copy;
  collection->clone(copy.out(), false, {});
  return copy;
}

}  // namespace

CRelatedRecordsView::CRelatedRecordsView(ZT_View* superview, ZT_M_Commander* superCommander, CRecordView& master,
                                         IPack* layout)
    : CRecordView(superview, superCommander, emptyCopyOf(master.GetCollection()).get(), layout, kClass),
      master_(master),
      followTimer_([this] { FindRelatedRecords(); }) {}

// Called here because the base class's destructor can no longer reach this class's override.
CRelatedRecordsView::~CRelatedRecordsView() { finalize(); }

bool CRelatedRecordsView::initialize() {
  if (filterPopup_) return true;
  setTitle(moduleString(RecordText::kRelatedRecords));
  if (!CRecordView::initialize()) return false;
  GetRecordList()->SetNothingFoundHint(moduleString(RecordText::kNothingRelated),
                                       moduleString(RecordText::kNothingRelatedAdvice));
  // The base class must be initialised by now, as it provides the session and the status item that
  // holds the pop-up.
  CRefPtr<CRecordFilterSets> sets;
  CRecordFilterSets::createRecordFilterSets(GetCollectionData()->GetSession(), false, sets.out());
  filterNames_ = setNamesIn(sets.get());
  filterPopup_ = makeChoicePopup(GetStatusItem(), kFilterPopupSize, this);
  setChoices(*filterPopup_, filterNames_);
  GetStatusItem()->AddEntry(filterPopup_);
  master_.AddListener(this);
  // Comes last, since it searches at once and needs the pop-up filled.
  SetRecordFilter(GetCollectionData()->GetLRUText(kLastFilterKey));
  return true;
}

void CRelatedRecordsView::finalize() {
  if (!std::exchange(filterPopup_, nullptr)) return;
  followTimer_.stop();
  // Keeps the clone alive through the base class's finalize(), so that it can be closed after the
  // view has let go of it.
  const CRefPtr<CMultiCatalogCollection> collection(GetCollection());
  CRecordView::finalize();
  collection->close();
}

ZT_Size CRelatedRecordsView::GetMinSize() { return {kLeastWidth, CRecordView::GetMinSize().Height()}; }

void CRelatedRecordsView::close() {
  CCollectionWindow* window = CCollectionWindow::Containing(this);
  window ? window->RemovePanel(this) : CRecordView::close();
}

void CRelatedRecordsView::SetRecordFilter(const CXString& name) {
  const auto found = std::ranges::find(filterNames_, name);
  // The control counts from 1: a name at index 2 gives the value 3. An unknown name falls back to
  // the first filter.
  const auto position = found == filterNames_.end() ? 0 : found - filterNames_.begin();
  filterPopup_->SetControlVal(static_cast<int16_t>(position + 1), false);
  FindRelatedRecords();
}

void CRelatedRecordsView::FindRelatedRecords() {
  // A search that is due anyway would only repeat this one.
  followTimer_.stop();
  const CCollectionData* source = master_.GetCollectionData();
  if (!source) return;
  const ErrorSilencer silence;
  // Set before CatchUp(), as DescribeCounts() reads it. With 1000 selected all are followed; with
  // 1001 the first 1000 are, and the status text says so.
  followsAll_ = source->CountSelected() <= kMostFollowed;
  GetCollection()->applyRecordFilter(source->GetCollection(), source->GetSelectedRecords(kMostFollowed),
                                     filterPopup_->GetSelectionAsString_Unicode(), nullptr);
  CatchUp();
}

CXString CRelatedRecordsView::DescribeCounts(const CXString& counts) const {
  return followsAll_ ? counts : CXString::formatted(moduleString(RecordText::kRelatedToFirst), counts, kMostFollowed);
}

void CRelatedRecordsView::GoOnWith(CServer& server, const std::vector<int32_t>& databaseIDs) {
  CRefPtr<CMultiCatalogCollection> former;
  // False means that there is nothing to take over. Otherwise the former collection is closed only
  // after GoOn() has moved the view on.
  if (!GetCollection()->goOnWith(&server, databaseIDs, former.out())) return;
  GoOn({});
  former->close();
  FindRelatedRecords();
}

void CRelatedRecordsView::ListenForMessage(ZT_Message& message) {
  if (!filterPopup_) return CRecordView::ListenForMessage(message);
  if (message.GetSender() == &master_) {
    // Other messages of the master end here and do not reach the base class.
    if (message.GetType() == kMessageType_Selection) followTimer_.startOnce(kFollowDelay);
  } else if (message.GetSender() == filterPopup_) {
    GetCollectionData()->SetLRUText(kLastFilterKey, filterPopup_->GetSelectionAsString_Unicode());
    FindRelatedRecords();
  } else {
    CRecordView::ListenForMessage(message);
  }
}
