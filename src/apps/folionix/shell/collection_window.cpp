// A collection window's panels, layout, title and closing.
#include "apps/folionix/shell/collection_window.h"

#include <algorithm>
#include <unordered_set>

#include "apps/folionix/categories/auto_sync.h"
#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/preview/preview_source.h"
#include "apps/folionix/preview/preview_window.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/records/related_records_view.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/catalog_files.h"
#include "apps/folionix/shell/cataloging_job.h"
#include "apps/folionix/shell/closing_watch.h"
#include "apps/folionix/shell/front_window.h"
#include "apps/folionix/shell/java_host.h"
#include "apps/folionix/shell/panel_row.h"
#include "apps/folionix/shell/panel_tab_group.h"
#include "apps/folionix/shell/remembered.h"
#include "apps/folionix/shell/texts.h"
#include "base/error/error_state.h"
#include "base/resources/module_resources.h"
#include "base/thread/thread_action.h"
#include "base/util/scope_guard.h"
#include "base/values/pack_access.h"
#include "framework/app/event_pump.h"
#include "framework/mouse/cursor.h"
#include "framework/windows/desktop.h"
#include "framework/windows/mdi_main_window.h"
#include "interfaces/catalog/asset_tag_super_collection.h"
#include "interfaces/database/database.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/notify/update_source.h"
#include "model/catalog/catalog.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/files/collection_file.h"
#include "model/files/saved_collection.h"
#include "model/server/server.h"
#include "model/session/pictara.h"
#include "model/session/pictara_session.h"
#include "operations/selection/selection_helper.h"
#include "platform/gui/event_loop.h"
#include "platform/system/file_system.h"
#include "services/databases/catalog_utilities.h"
#include "services/databases/unsaved_changes.h"
#include "ui/dialogs/generic_dialogs.h"
#include "ui/views/layout_info.h"
#include "ui/views/layout_keys.h"
#include "ui/views/view_factory.h"

using shell::Text;

namespace {

// Runs a window over a collection of catalogs: it builds the panels from a layout, saves that
// layout and the collection file as they change, and asks the user before anything is lost.
// OpenCollection sets up the collection, the panels and the saved collection, and sets opened_
// only after that, so that building the window doesn't count as a change. Later changes set
// changed_ and start layoutSaver_, and SaveLayout writes them. When the window closes, lost_ and
// acceptedLosses_ tell the later steps what can't or needn't be saved.
constexpr ZT_Size kUsualSize{800, 450};
constexpr ZT_Size kSmallestSize{320, 200};
// Bounds the recursion through nested split views, so that a damaged layout can't exhaust the
// stack. The content itself has depth 0, and whatever lies deeper than 8 is ignored.
constexpr int32_t kDeepestLayout = 8;
constexpr std::chrono::seconds kLayoutSaveDelay{2};
/// Until a collection that could not be saved is saved again.
constexpr std::chrono::seconds kSavingPause{5};
// Serves both for noting the state after a selection or move, and for trying again to leave out
// new records.
constexpr std::chrono::milliseconds kNotingDelay{300};
// The settings of the session keep this key and the next one. Any value but 0 hides the notice.
constexpr char16_t kHidesOrderNotice[] = u"HidesOrderNotice";
constexpr char16_t kHidesCategoryNotice[] = u"HidesCategoryNotice";

using Panels = std::vector<CInterfacePtr<IPack>>;

// Counted up before use, so the first window gets 1.
int32_t gLastWindowID = 0;

ZT_S_WindowProperty windowProperty() {
  ZT_S_WindowProperty property({ZT_ZERO_POINT, kUsualSize}, kWindowLayer_Regular);
  property.positioning = kPositioning_Stagger;
  property.minSize = kSmallestSize;
  return property;
}

/// The panels of a layout that are no split views, from left to right.
void collectPanels(IPack* view, int32_t depth, Panels* panels) {
  if (!view || depth > kDeepestLayout) return;
  if (packs::find<FourCC>(view, layout::kClass) != CUI_SplitView::kClass) return panels->push_back(view);
  if (const auto list = packs::findPack(view, layout::kSubViews)) {
    // A list that can't be read counts as empty. Going down into an inner split view before its
    // next neighbor keeps the order from left to right.
    for (const auto& inner : packs::listPacks(list).value_or(Panels())) collectPanels(inner, depth + 1, panels);
  }
}

Panels panelsOf(IPack* windowLayout) {
  // A layout that can't be read only yields fewer panels, and BuildPanels makes up for a missing
  // record view.
  const ErrorSilencer silence;
  Panels panels;
  collectPanels(packs::findPack(windowLayout, layout::kContent), 0, &panels);
  return panels;
}

bool isRecordView(IPack* panel) { return packs::find<FourCC>(panel, layout::kClass) == layout::kRecordViewClass; }

CXString nameWithoutExtension(const CXString& path) {
  const CXString name = platform::fileName(path.toUtf8());
  const int32_t dot = name.lastIndexOf(u'.');
  // A dot at the very start begins no extension: "Test.old.kcf" becomes "Test.old", while ".kcf"
  // stays as it is.
  return dot > 0 ? name.substring(0, dot) : name;
}

bool agreesTo(const CXString& question) {
  // Cancel is the default button, and whatever is not a plain OK counts as a refusal.
  return dlgShowDialog2(kDlgIconWarning, question, kDlgOK, kDlgCancel, {}, {}, kDlgCancel) == kDlgOK;
}

/// Changes are saved as they are made, but whoever saves under another name may have meant them for that alone. Nothing
/// when the user cancels.
std::optional<bool> askKeepFormer(const CXString& name) {
  const CXString onlyNew = moduleString(Text::kOnlyNewCollection);
  const CXString both = moduleString(Text::kBothCollections);
  const auto question = CXString::formatted(moduleString(Text::kAskKeepFormer), name, name);
  // Either answer may lose what people have arranged or taken out.
  const DialogLabel answer =
      dlgShowDialog2(kDlgIconQuestion, question, &onlyNew, &both, kDlgCancel, {}, /*defaultLabel=*/kDlgCancel);
  // The answer is the address of the chosen label, so the strings must live until it has been
  // compared. True means that the changes are for the new collection alone.
  return answer == &onlyNew || answer == &both ? std::optional(answer == &onlyNew) : std::nullopt;
}

/// Whether those of `order` that are among `others` stand in another order there.
bool areReordered(std::vector<tRecordRec> order, std::vector<tRecordRec> others) {
  const std::unordered_set<tRecordRec> first(order.begin(), order.end());
  const std::unordered_set<tRecordRec> second(others.begin(), others.end());
  // Both lists are cut down to what they share before they are compared. A B C against C X A
  // becomes A C against C A, which is reordered; against A X C it isn't.
  std::erase_if(order, [&](const tRecordRec& record) { return !second.contains(record); });
  std::erase_if(others, [&](const tRecordRec& record) { return !first.contains(record); });
  return order != others;
}

/// How a collection would differ from what belongs to it now if it held what the window shows.
struct Difference {
  // Set when a record that belongs to the collection is not shown, though it hasn't been deleted.
  bool leavesOut = false;
  // How many of the records shown don't belong to the collection.
  int32_t takenIn = 0;
  bool reorders = false;

  bool isNone() const { return !leavesOut && takenIn == 0 && !reorders; }
};

std::optional<Difference> compareWithShown(SavedCollection& saved, const CCollectionData& data) {
  const auto belonging = saved.getRecords();
  std::vector<tRecordRec> found;
  // Nothing is answered when either list can't be read. Callers must not take that for "no
  // difference".
  if (!belonging || !data.GetCollection()->getFoundRecords(&found)) return std::nullopt;
  std::unordered_set<tRecordRec> shown(found.begin(), found.end());
  // Nobody misses those that have been deleted.
  const auto isHidden = [&](const tRecordRec& record) { return !shown.contains(record) && !data.IsDeleted(record); };
  // Must be worked out before the next loop, which empties `shown` of the very records that this
  // looks up. Afterwards they would all seem hidden.
  const bool leavesOut = std::ranges::any_of(*belonging, isHidden);
  // What remains is foreign to the collection. If 1 2 3 belong to it and 3 2 5 are shown, then 1
  // is left out, one record is taken in, and the order of 2 and 3 has changed.
  for (const tRecordRec& record : *belonging) shown.erase(record);
  return Difference{leavesOut, static_cast<int32_t>(shown.size()), areReordered(*belonging, std::move(found))};
}

/// Asks before a collection loses, under its own name, what a search or filter only hides, or its order to that of a
/// field, or gets all that a search finds.
bool mayTakeShownRecords(SavedCollection& saved, const CCollectionData& data, const CXString& name) {
  const auto difference = compareWithShown(saved, data);
  // A failed comparison refuses, while no difference at all goes ahead without a question.
  if (!difference || difference->isNone()) return difference.has_value();
  const auto& [leavesOut, takenIn, reorders] = *difference;
  if (!leavesOut && takenIn == 0) return agreesTo(CXString::formatted(moduleString(Text::kAskReorder), name));
  // Leaving out is the graver loss, so the question is about that when both apply, and doesn't
  // mention the number taken in.
  CXString question = leavesOut ? CXString::formatted(moduleString(Text::kAskLeaveOut), name)
                                : CXString::formatted(moduleString(Text::kAskTakeIn), takenIn, name);
  if (reorders) question += u"\n\n" + moduleString(Text::kAlsoReorders);
  return agreesTo(question);
}

/// Whether people have changed the collection since it was opened, and another one that holds what the window shows has
/// all these changes. What a search hides, or a field's order replaces, would be in neither if the first lost them.
bool showsNewEdits(SavedCollection& saved, const CCollectionData& data) {
  const ErrorSilencer thenItKeepsThem;
  // The comparison is made only when there are edits. If it fails the answer is no, and the user
  // is not offered to take anything back.
  const auto difference = saved.hasNewEdits() ? compareWithShown(saved, data) : std::nullopt;
  return difference && !difference->leavesOut && !(difference->reorders && saved.isNewlyArranged());
}

/// Unless the user has switched the notice off.
void tellLater(CCollectionWindow& window, Text notice, const char16_t* hidesNotice) {
  // A drag must end first.
  gui::post([weak = window.GetWeakPointer(), notice, hidesNotice] {
    // This runs from the event loop, when the window may be gone or may have lost its session.
    const auto alive = weak.lock();
    const CRefPtr<CPictaraSession> session(alive ? static_cast<CCollectionWindow&>(*alive).GetSession() : nullptr);
    if (!session) return;
    CCommonCollectionData settings(session.get());
    // Read when the notice is due and not when it was posted, so that switching it off in the
    // meantime counts.
    if (settings.GetLRUValue(hidesNotice, 0) != 0) return;
    const CXString dontShowAgain = moduleString(Text::kDontShowAgain);
    // Escape stands for the second button.
    const DialogLabel answer =
        dlgShowDialog2(kDlgIconNone, moduleString(notice), &dontShowAgain, kDlgOK, {}, {}, kDlgOK);
    if (answer == &dontShowAgain) settings.SetLRUValue(hidesNotice, 1);
  });
}

}  // namespace

// The timer calls LeaveOutNew without any changes, which merely tries again what had to be put
// off.
CCollectionWindow::CCollectionWindow(ZT_M_Commander* superCommander)
    : ZT_Window(superCommander, windowProperty(), {}),
      windowID_(++gLastWindowID),
      newRecordsTimer_([this] { LeaveOutNew({}); }),
      closings_(makeObject<ClosingWatch>()) {
  SetWindowCanAcceptDraggedFiles(true);
  new PanelTabGroup(*this);
}

CCollectionWindow::~CCollectionWindow() { CloseCollection(); }

// ---- Opening

bool CCollectionWindow::OpenCollection(CMultiCatalogCollection* collection, const CCollectionSpec* spec) {
  // Comes first, as the session, the list of files and the panels are all taken from it.
  collection_ = collection;
  ListenForClosing();
  if (const auto preferences = applicationPreferencesOf(GetSession())) {
    const ErrorSilencer notEverybodyMay;
    preferences->liftSortingLimit();
  }
  // A window opened without a spec gets the layout last kept for the same files.
  const auto layout = spec ? spec->normalLayout : shell::rememberedLayout(GetFiles());
  // A file pack means that the records come from a collection file. They are loaded only after the
  // panels have been built.
  const bool hasRecords = spec && spec->filePack;
  if (!BuildPanels(layout) ||
      (hasRecords && !CCollectionFileMCC::loadCollectionFromPack(collection->peekIAssetTagSuperCollection(), nullptr,
                                                                 &spec->catalogIDs, spec->filePack))) {
    // opened_ is still false, so closing saves no layout of the half-built window. The caller has
    // to give the window up.
    DoClose();
    return false;
  }
  if (IsSavedCollection()) {
    // The IDs of the spec take precedence, as they are the ones that the collection file or the
    // copy was matched with. Otherwise those of the open collection serve.
    FollowCollectionFile(spec && !spec->catalogIDs.empty()
                             ? spec->catalogIDs
                             : CatalogIDList(recordView_->GetCollectionData()->GetCatalogIDs()));
    // Others may have cataloged something meanwhile. A duplicate shows what its original does, such as a search.
    const bool isDuplicate = spec && !hasRecords && !spec->catalogIDs.empty();
    // Without this flag LeaveOutNew would keep the newly noted records in view until something
    // else moves or replaces what is shown.
    haveShownChanged_ = !isDuplicate && saved_->noteOthersAsNew();
    for (const auto& [catalogID, path] : spec ? spec->askedCopies : std::map<int32_t, CXString>()) {
      saved_->noteAskedCopy(catalogID, path);
      // Set directly, since MarkChanged does nothing before the window counts as opened.
      changed_ = true;
    }
  }
  if (spec && categoryView_) categoryView_->RestoreState(*spec);
  if (!spec) RestoreTreeState(layout);
  autoSync_ = std::make_unique<tAutoSyncRec>(*this);
  // From here on changes are taken for those of the user and get saved.
  opened_ = true;
  UpdateTitle();
  recordView_->CatchUp();
  // Added only after the view has caught up, so that any message it sends on the way doesn't reach
  // ListenForMessage and mark the layout as changed.
  recordView_->AddListener(this);
  KeepRoomForPanels();
  Place(layout);
  // Only the record view has followed the window to its real size.
  if (const auto content = packs::findPack(layout, layout::kContent)) splitView_->RestoreSizes(content);
  // Without a layout there is nothing to restore, and the window starts with the record info pane
  // toggled.
  if (!layout) info::handleCommand(*this, kCmd_ToggleRecordInfoPane);
  Select();
  recordView_->FocusRecords();
  for (const int32_t catalogID : recordView_->GetCollectionData()->GetCatalogIDs()) {
    JavaHost::current().FireCatalogOpened(windowID_, catalogID);
  }
  NoteServedState();
  NoteTreeState();
  return true;
}

/// Not as the collection's own listener, which an extension may replace.
void CCollectionWindow::ListenForClosing() {
  // The listener lives on its own and only sets an atomic flag, so a notice from another thread
  // doesn't touch the window.
  const auto source = queryInterface<IUpdateSource>(collection_->peekIAssetTagSuperCollection());
  if (source) source->addListener(INotifyClosingSC::kIID, closings_);
}

CCollectionWindow* CCollectionWindow::OpenCopy(const CXString& collectionFile) {
  CCollectionSpec spec;
  CRefPtr<CMultiCatalogCollection> copy;
  spec.normalLayout = GetLayout();
  if (!collection_->clone(copy.out(), /*keepFound=*/true, {})) return nullptr;
  // These are the IDs that the catalogs have in the clone. IDs without a file pack also tell
  // OpenCollection that this is a duplicate, whose shown records must not be noted as new.
  if (saved_ && !collectionFile.isEmpty() && !saved_->getCatalogIDs(*copy.get(), &spec.catalogIDs)) return nullptr;
  auto* window = new CCollectionWindow(GetSuperCommander());
  // Must be known before opening, because FollowCollectionFile starts from this path.
  window->SetCollectionFile(collectionFile);
  if (!window->OpenCollection(copy, &spec)) return nullptr;
  ZT_Desktop::Instance()->PosWindow_Stagger(window);
  return window;
}

void CCollectionWindow::BringToFront() {
  if (IsWindowMinimized()) SetWindowState(gui::WindowState::kNormal);
  Select();
}

void CCollectionWindow::Activate() {
  ZT_Window::Activate();
  shell::noteInFront(*this);
  if (saved_) layoutSaver_.startOnce(kLayoutSaveDelay);
}

bool CCollectionWindow::BuildPanels(IPack* layout) {
  // The record and category views go straight into the row, while other panels wait in miniViews
  // for the column. Any second record view in the layout is passed over, and related records are
  // added only once there is a record view for them to relate to.
  splitView_ = new CPanelRow(this, GetSize());
  const auto addRecordView = [this](IPack* saved) {
    recordView_ = new CRecordView(splitView_, this, collection_, saved);
    splitView_->AddSubView(recordView_, false);
  };
  std::vector<CUI_BaseView*> miniViews;
  for (const auto& saved : panelsOf(layout)) {
    if (isRecordView(saved)) {
      if (!recordView_) addRecordView(saved);
    } else if (recordView_ && packs::find<FourCC>(saved, layout::kClass) == CRelatedRecordsView::kClass) {
      if (!FindRelatedRecordsView()) AddRelatedRecordsView(saved);
    } else if (CUI_BaseView* panel = nullptr; CUI_ViewFactory::createInstanceFromLayout(splitView_, saved, &panel)) {
      // A panel that has become categoryView_ while it was created belongs in the row itself.
      if (panel == categoryView_) {
        splitView_->AddSubView(panel, false);
      } else {
        miniViews.push_back(panel);
      }
    }
  }
  // A layout without a record view, or none at all, gets a default one, and a category view if
  // that is missing too. A layout with a record view but no category view stays as it is.
  if (!recordView_) {
    addRecordView(nullptr);
    if (!categoryView_) AddNewCategoryView();
  }
  // The column is requested inside the loop, so there is none unless a panel needs it.
  for (CUI_BaseView* panel : miniViews) splitView_->AssureColumn().AddSubView(panel, false);
  splitView_->RearrangeSubViews();
  if (CUI_SplitView* column = splitView_->FindColumn()) column->RearrangeSubViews();
  return splitView_->initialize();
}

void CCollectionWindow::Place(IPack* layout) {
  CLayoutInfo saved;
  // The temporary silencer lives to the end of the whole expression, so it covers the reading of
  // the layout and nothing after it.
  const bool known = layout && (ErrorSilencer(), saved.fillFromLayout(layout));
  const ZT_MDIMainWindow* frame = ZT_MDIMainWindow::Instance();
  if (known && frame) {
    // The size goes first, as the place is worked out from it. In a frame 1000 wide, a window 800
    // wide that was saved at 500 moves to 200. One wider than the frame starts at 0.
    SetSize({saved.width, saved.height});
    // The frame may be smaller than it was.
    DoMoveTo({std::max(0, std::min<int32_t>(saved.left, frame->GetContentWidth() - Width())),
              std::max(0, std::min<int32_t>(saved.top, frame->GetContentHeight() - Height()))});
  }
  Show();
  // A window without a known layout is maximized as well. The normal size is set before that, so
  // it is there when the user restores the window.
  if (!known || saved.windowState == gui::WindowState::kMaximized) SetWindowState(gui::WindowState::kMaximized);
}

// ---- The layout

CInterfacePtr<IPack> CCollectionWindow::GetLayout() {
  using namespace layout;
  CInterfacePtr<IPack> content;
  // Nothing can be described before the panels exist or after they are gone. Callers must expect
  // null.
  if (!splitView_ || !splitView_->GetLayout(content.out())) return nullptr;
  const bool isNormal = GetWindowState() == gui::WindowState::kNormal;
  // Only the front window is ever maximized; one behind it will be again when that closes.
  const ZT_Window* front = ZT_Desktop::Instance()->GetTopRegularWindow();
  const bool isBehindMaximized = isNormal && front && front->GetShell()->isMdiChild() && front->IsWindowMaximized();
  const gui::WindowState state = isBehindMaximized ? gui::WindowState::kMaximized : GetWindowState();
  // Only a window in its normal state has a place and size worth keeping. The others get the usual
  // size at the origin. One behind a maximized window is saved as maximized, but with its own
  // place and size.
  const ZT_Point place = isNormal ? GetSavableLocation() : ZT_ZERO_POINT;
  const ZT_Size size = isNormal ? GetSize() : kUsualSize;
  return packs::record(kLeft, place.h(), kTop, place.v(), kWidth, size.Width(), kHeight, size.Height(), kState, state,
                       kContent, content.get());
}

bool CCollectionWindow::GetCollectionSpec(CCollectionSpec* spec) {
  spec->normalLayout = GetLayout();
  if (categoryView_) categoryView_->SaveState(spec);
  // Only a missing layout is a failure; a window without a category view still has a full spec.
  return spec->normalLayout != nullptr;
}

void CCollectionWindow::MarkChanged() {
  if (!opened_) return;
  changed_ = true;
  layoutSaver_.startOnce(kLayoutSaveDelay);
}

void CCollectionWindow::KeepRoomForPanels() {
  // Only the width follows the panels, since they stand side by side. The height keeps its fixed
  // minimum.
  const int32_t width = std::max(splitView_->GetMinSize().Width(), kSmallestSize.Width());
  SetMinMaxSize({width, kSmallestSize.Height()}, ZT_S_WindowProperty::kDefaultMaxSize, true);
}

void CCollectionWindow::OnPanelsChanged() {
  KeepRoomForPanels();
  MarkChanged();
}

void CCollectionWindow::ListenForMessage(ZT_Message& message) {
  if (message.GetType() == kMessageType_RecordViewLayout) MarkChanged();
  // Moved records make the noted state stale, while any other message leaves the flag as it was.
  foundIsNoted_ &= message.GetType() != kMessageType_RecordsMoved;
  if (message.GetType() == kMessageType_RecordsMoved || message.GetType() == kMessageType_Selection) {
    stateNoter_.startOnce(kNotingDelay);
  }
  if (message.GetType() != kMessageType_Selection || !opened_) return;
  // Only the main view decides what is related. A selection among the related records must not
  // make them look outdated.
  if (message.GetSender() == recordView_) relatedRecordsAreCurrent_ = false;
  BroadcastMessage({this, kMessageType_RecordSelection, 0});
  // The selection is reported for the view where it was made, and for the main record view if
  // there are no related records.
  const CRecordView* related = message.GetSender() == recordView_ ? nullptr : FindRelatedRecordsView();
  JavaHost::current().FireRecordSelectionChanged(windowID_, (related ? related : recordView_)->GetViewID());
}

void CCollectionWindow::GenericDoThis(tDoThis what) {
  if (what == kDoThis_LayoutChanged) MarkChanged();
}

void CCollectionWindow::SaveLayout() {
  layoutSaver_.stop();
  if (!opened_) return;
  // Comes before the check for a lost connection, because edits of the collection may still be
  // saved then, without a layout.
  if (saved_) SaveCollectionFile();
  if (lost_ || IsCutOff()) return;
  NoteTreeState();
  // With a collection file the layout has already gone into that, and none is remembered for the
  // single catalogs.
  if (saved_) return ShowWhatOthersSaved();
  const auto layout = GetLayout();
  if (!layout) return;
  SaveTreeState(layout);
  shell::rememberLayout(GetFiles(), layout);
}

void CCollectionWindow::SaveTreeState(IPack* layout) const {
  CCollectionSpec state;
  if (!categoryView_) return;
  // Takes only which categories are expanded, and writes it into the layout along with the
  // catalogs they belong to.
  categoryView_->SaveExpansion(&state);
  const CatalogIDList catalogs(recordView_->GetCollectionData()->GetCatalogIDs());
  CCollectionFileMCC::saveExpandedCategories(&catalogs, state.expandedCategories, layout);
}

/// Hidden categories come back, as a catalog should show all that it has.
void CCollectionWindow::RestoreTreeState(IPack* layout) {
  const ErrorSilencer silence;
  CCollectionSpec state;
  const CatalogIDList catalogs(recordView_->GetCollectionData()->GetCatalogIDs());
  if (categoryView_ && layout &&
      CCollectionFileMCC::loadExpandedCategories(&catalogs, &state.expandedCategories, layout)) {
    categoryView_->RestoreState(state);
  }
}

void CCollectionWindow::FollowCollectionFile(const CatalogIDList& catalogIDs) {
  // The former one must be gone before its successor is made, or both would follow the same
  // collection for a while.
  saved_.reset();
  saved_ = std::make_unique<SavedCollection>(collectionFile_, collection_, catalogIDs, [self = GetWeakPointer()] {
    // The change is only posted, so the call may come from any thread. The weak pointer covers a
    // window that has gone before the message arrives.
    postToMainThread([self] {
      if (const auto window = self.lock()) static_cast<CCollectionWindow&>(*window).MarkChanged();
    });
  });
  changed_ |= saved_->hasMovedCatalog();
}

void CCollectionWindow::FollowRenamedFile() {
  // A file found under another name becomes the window's own, and the title follows.
  if (saved_ && saved_->findFile() != collectionFile_) SetCollectionFile(saved_->findFile());
}

void CCollectionWindow::SaveCollectionFile() {
  if (!changed_ && !saved_->isEdited()) return;
  FollowRenamedFile();
  std::optional<ErrorSilencer> onlyTheLayout;
  // Failing to save a mere layout bothers nobody. With edits at stake the error stays visible, and
  // SaveOrExplain turns it into a reason.
  if (!saved_->isEdited()) onlyTheLayout.emplace();
  CCollectionSpec spec;
  const bool hasLayout = !lost_ && !IsCutOff() && GetCollectionSpec(&spec);
  // After a failure changed_ stays set, so the next call tries again.
  if (saved_->save(hasLayout ? &spec : nullptr)) changed_ = false;
}

bool CCollectionWindow::ShowSavedRecords() {
  auto records = saved_ ? saved_->getRecords() : std::nullopt;
  if (!records || !recordView_->FindRecords([&] { return collection_->showRecords(*records); })) return false;
  // The records are handed over only now, as the search above still refers to them, and only when
  // they are really shown.
  saved_->noteShown(std::move(*records));
  return true;
}

void CCollectionWindow::LeaveOutNew(const RecordChanges& changes) {
  // An empty list of new records is fine, and is what the timer passes.
  if (!saved_ || !saved_->noteNew(changes.created)) return;
  // Gathered over several calls until the records are left out, so a move isn't forgotten while
  // that is put off.
  haveShownChanged_ |= changes.moved || changes.replaced;
  // New records stay in view as long as what is shown has neither moved nor been replaced.
  if (!haveShownChanged_) return;
  // What people bring in themselves belongs to the collection only at the end of that.
  const auto joins = [](const auto& job) { return job->order().collection != nullptr; };
  // While such a job, an operation or a modal dialog is under way this is put off, and the timer
  // asks again until none is.
  if (std::ranges::any_of(jobs_, joins) || isInOperation() || ZT_Desktop::Instance()->HasModalScope()) {
    return newRecordsTimer_.startOnce(kNotingDelay);
  }
  haveShownChanged_ = false;
  saved_->leaveOutNew();
}

void CCollectionWindow::ForgetNew() {
  if (saved_) saved_->forgetNew();
}

bool CCollectionWindow::AddToShown(const std::function<bool()>& find) {
  // `find` adds records to what is shown. If all of the collection was in view before, the user is
  // then asked whether the new ones are to belong to it. Without a saved collection there is
  // nothing to ask.
  if (!saved_) return find();
  // What a live filter hides has been found as well, and people are to see what they are asked about.
  CXString filter;
  collection_->getRecordLiveFilter(&filter);
  // Set up before the filter is lifted, so that it comes back on every way out, after the question
  // too. The guard holds its own reference to the collection.
  const ScopeGuard filterAgain([&filter, collection = collection_] {
    if (!filter.isEmpty()) collection->setRecordLiveFilter(filter);
  });
  if (!filter.isEmpty() && !collection_->setRecordLiveFilter({})) return false;
  std::vector<tRecordRec> before;
  const auto showsCollection = [&] {
    const ErrorSilencer thenNobodyIsAsked;
    const auto difference = compareWithShown(*saved_, *recordView_->GetCollectionData());
    // What is added to a search belongs to that.
    return difference && !difference->leavesOut && collection_->getFoundRecords(&before);
  };
  // Must run before the search, as it also fills `before` with what is shown until then.
  const bool asks = showsCollection();
  // A failed search is the caller's failure, and nobody is asked about it.
  if (!find()) return false;
  std::vector<tRecordRec> added;
  if (!asks || !collection_->getFoundRecords(&added)) return true;
  // Others that do not belong to it may have been shown already, and were perhaps refused.
  const std::unordered_set<tRecordRec> known(before.begin(), before.end());
  // If 1 and 2 were shown and the search leaves 1, 2 and 3, only 3 is asked about, even if 2
  // doesn't belong to the collection.
  std::erase_if(added, [&](const tRecordRec& record) { return known.contains(record); });
  if (added.empty()) return true;
  const auto count = static_cast<int32_t>(added.size());
  const auto question = CXString::formatted(moduleString(Text::kAskJoinFound), count, GetCollectionTitle());
  const ZT_Cursor arrow(gui::Cursor::kArrow, true);
  const bool join = dlgShowDialog2(kDlgIconQuestion, question, kDlgYes, kDlgNo, {}, {}, kDlgNo) == kDlgYes;
  // A "no" still answers true, since the search itself has succeeded and its records stay shown.
  return !join || collection_->addRecords(added, nullptr, false);
}

bool CCollectionWindow::ArrangeAsSaved() {
  const auto records = saved_ ? saved_->getRecords() : std::nullopt;
  // Changes only the order in view; without a saved collection there is no order to go back to,
  // and the answer is false.
  return records && collection_->arrangeRecords(*records);
}

void CCollectionWindow::NoteArranged() {
  // The flag is left alone while there is a saved collection. Otherwise it is set at the first
  // call, so a window tells this once at most.
  if (!saved_ && !std::exchange(toldThatOrderPasses_, true)) tellLater(*this, Text::kOrderPasses, kHidesOrderNotice);
}

void CCollectionWindow::NoteRelisted() {
  if (saved_ || std::exchange(toldThatCategoriesStay_, true)) return;
  tellLater(*this, Text::kCategoriesStay, kHidesCategoryNotice);
}

bool CCollectionWindow::SaveCollectionAs(const CXString& path, bool isCopy) {
  // Brings the current file up to date first, so that edits still waiting aren't tied to the new
  // one.
  SaveLayout();
  const auto isOwn = saved_ ? SavedCollection::isOwnFile(collectionFile_, path) : std::optional(false);
  CCollectionSpec spec;
  // Nothing is written when it can't be told whether the path is the window's own file.
  if (!isOwn || !GetCollectionSpec(&spec)) return false;
  if (*isOwn && !isCopy && !mayTakeShownRecords(*saved_, *recordView_->GetCollectionData(), GetCollectionTitle())) {
    return false;
  }
  // Its catalogs that are out of reach show nothing, and have not been given up.
  if (*isOwn) {
    if (!saved_->takeShownRecords() || !saved_->save(&spec)) return false;
    // Follows only a successful save, so that edits which didn't reach the file are not taken for
    // accepted.
    saved_->acceptEdits();
    return true;
  }
  // The new one could only hold them while their catalogs are open.
  const bool leavesClosed = saved_ && !isCopy && saved_->hasRecordsOfClosedCatalogs();
  if (leavesClosed && !agreesTo(CXString::formatted(moduleString(Text::kAskLeaveClosed), GetCollectionTitle()))) {
    return false;
  }
  const bool mayTakeBack =
      saved_ && !isCopy && !leavesClosed && showsNewEdits(*saved_, *recordView_->GetCollectionData());
  // Nothing means that the user canceled, false that the former collection keeps its changes, and
  // true that it takes them back.
  const auto keepsFormer = mayTakeBack ? askKeepFormer(GetCollectionTitle()) : std::optional(false);
  // The new file is written before the former collection loses anything. If that fails, everything
  // stays as it was.
  if (!keepsFormer || !CCollectionFileMCC::SaveUnicode(&spec, collection_, path)) return false;
  // After a copy the window goes on with its former file, and a window without a collection file
  // goes on without one.
  if (isCopy || !IsSavedCollection()) return true;
  // Must come before FollowCollectionFile, which destroys this saved collection and makes another
  // for the new path.
  if (*keepsFormer) saved_->takeBackEdits();
  SetCollectionFile(path);
  FollowCollectionFile(CatalogIDList(recordView_->GetCollectionData()->GetCatalogIDs()));
  haveShownChanged_ = saved_->noteOthersAsNew();
  return true;
}

std::optional<CXString> CCollectionWindow::SaveOrExplain() {
  // Keeps the error that saving leaves behind, so that the dialog below can't disturb it.
  const SavedError failure = SavedError::of([this] { SaveLayout(); });
  if (saved_ && !CApplication::IsEndingSession() && saved_->takeMadeAnew()) {
    const CXString text =
        CXString::formatted(moduleString(Text::kCollectionMadeAnew), GetCollectionTitle(), collectionFile_);
    dlgShowDialog(kDlgIconWarning, text, kDlgOK);
  }
  // A reason is given only if edits are still unsaved. A layout that couldn't be saved alone is no
  // reason to hold up the user.
  return saved_ && saved_->isEdited() && failure ? std::optional(failure.text()) : std::nullopt;
}

void CCollectionWindow::SaveInPassing() {
  const auto reason = SaveOrExplain();
  if (reason) layoutSaver_.startOnce(kSavingPause);
  // The exchange notes this result and yields the one before, so a row of failures is told once.
  // With failure, failure, success, failure the user hears of the first and the last.
  if (std::exchange(toldOfFailure_, reason.has_value()) || !reason) return;
  const CXString text = CXString::formatted(moduleString(Text::kSavedLater), GetCollectionTitle(), *reason);
  dlgShowDialog(kDlgIconWarning, text, kDlgOK);
}

// ---- Catalogs

CPictaraSession* CCollectionWindow::GetSession() const {
  return collection_ ? collection_->peekPictaraSession() : nullptr;
}

CListOf<CXString> CCollectionWindow::GetViewSetNames(bool ofRecords) const {
  CListOf<CXString> names;
  CRefPtr<CPreferences> preferences;
  if (CPictaraSession* session = GetSession(); session && session->getPreferences(preferences.out())) {
    preferences->getSetNames(ofRecords ? set_kind::kRecordView : set_kind::kCategoryView, SetScope::kAll, &names);
  }
  return names;
}

int32_t CCollectionWindow::CountCatalogs() const {
  int32_t count = 0;
  if (collection_) collection_->countCatalogs(&count);
  return count;
}

CRefPtr<CCatalog> CCollectionWindow::GetCatalogAt(int32_t index, int32_t* catalogID) const {
  // Without its connection the window has none, and is asked all the time. That is nobody's failure.
  const ErrorSilencer quiet;
  CRefPtr<CCatalog> catalog;
  std::vector<int32_t> ids;
  // Asked for only once, as one may close at any moment.
  if (!collection_ || !collection_->getCatalogIDs(&ids) || index < 0 || index >= std::ssize(ids) ||
      !collection_->getCatalogByID(ids[index], catalog.out())) {
    return nullptr;
  }
  // Written only on success; otherwise the caller's variable keeps its value.
  if (catalogID) *catalogID = ids[index];
  return catalog;
}

bool CCollectionWindow::AddCatalogCollection(CCatalogCollection* catalog, bool asks) {
  // Must come before the catalog is added, since without a collection file the layout is
  // remembered under the list of catalog files, and that is about to change.
  SaveLayout();
  int32_t catalogID = 0;
  if (!collection_->addCatalogCollection(catalog, &catalogID)) return false;
  if (saved_) JoinCollection(catalogID, asks);
  RenewRelatedRecords();
  OnCatalogsChanged();
  recordView_->SortAgain();
  JavaHost::current().FireCatalogOpened(windowID_, catalogID);
  return true;
}

/// Whoever adds a catalog may want all its records in the collection, or only to choose some. If the collection has
/// some already, these are the ones.
void CCollectionWindow::JoinCollection(int32_t catalogID, bool asks) {
  bool isNew = false;
  if (!saved_->addCatalog(catalogID, &isNew)) return;
  // It belongs to the collection from now on, also while none of its records does, and may have been renamed.
  MarkChanged();
  std::vector<tRecordRec> records;
  // Stays empty for a catalog that the collection knew already, so nobody is asked, and only its
  // saved records are shown.
  if (isNew) collection_->getFoundRecords(&records);
  std::erase_if(records, [catalogID](const tRecordRec& record) { return record.catalogID != catalogID; });
  const auto isMeant = [&] {
    CRefPtr<CCatalog> catalog;
    CXString name;
    if (collection_->getCatalogByID(catalogID, catalog.out())) catalog->getName(&name);
    const auto count = static_cast<int32_t>(records.size());
    const auto question = CXString::formatted(moduleString(Text::kAskJoinAll), name, count, GetCollectionTitle());
    return dlgShowDialog2(kDlgIconQuestion, question, kDlgYes, kDlgNo, {}, {}, kDlgNo) == kDlgYes;
  };
  // Without `asks` all records of a new catalog join at once. After a "no" the view goes back to
  // the records that belong to the collection.
  if (records.empty() || (asks && !isMeant())) {
    ShowSavedRecords();
  } else {
    collection_->addRecords(records, nullptr, false);
  }
}

bool CCollectionWindow::HasCatalog(const CXString& path) const {
  for (int32_t index = 0; index < CountCatalogs(); ++index) {
    const CCatalog* const catalog = GetCatalogAt(index);
    // Served catalogs are compared by their path as text, the others by the file behind it.
    if (shell::isServed(catalog) ? shell::pathOf(catalog) == path : shell::isFileOf(catalog, path)) return true;
  }
  return false;
}

void CCollectionWindow::SetCollectionFile(const CXString& path) {
  collectionFile_ = path;
  UpdateTitle();
}

std::vector<CXString> CCollectionWindow::GetFiles() const {
  // The collection file stands for all its catalogs. This list is also what a layout is remembered
  // under, so a change here affects which layouts are found again.
  if (!collectionFile_.isEmpty()) return {collectionFile_};
  std::vector<CXString> files;
  for (int32_t index = 0; index < CountCatalogs(); ++index) files.push_back(shell::pathOf(GetCatalogAt(index)));
  return files;
}

CXString CCollectionWindow::GetCollectionTitle() const {
  if (!collectionFile_.isEmpty()) return nameWithoutExtension(collectionFile_);
  std::vector<CXString> names;
  if (collection_) collection_->getCatalogNames(&names);
  CXString title;
  // Two catalogs "A" and "B" give "A + B".
  for (const CXString& name : names) title += title.isEmpty() ? name : " + " + name;
  return title;
}

void CCollectionWindow::UpdateTitle() {
  // Without a connection the catalogs have no names.
  if (IsCutOff()) return;
  CXString title = GetCollectionTitle();
  // A backup or a copied file has the name of its original, and a collection is often given that of its catalog.
  const auto files = GetFiles();
  const auto isAmbiguous = [&] {
    std::vector<CXString> catalogs;
    if (!IsSavedCollection()) return nameWithoutExtension(files.front()) != title;
    return collection_ && collection_->getCatalogNames(&catalogs) && std::ranges::count(catalogs, title) > 0;
  };
  // The count is checked first, as the test for ambiguity takes the front of the list. A catalog
  // named "Test" in the file "Backup.kcf" gets the title "Test – Backup.kcf".
  if (files.size() == 1 && isAmbiguous()) {
    title += u" – " + CXString(platform::fileName(files.front().toUtf8()));
  }
  SetTitle_Unicode(HasWritableCatalog() ? title : CXString::formatted(moduleString(Text::kReadOnlyTitle), title));
}

void CCollectionWindow::FollowRights() {
  info::followRights(*this);
  if (categoryView_) categoryView_->ReloadCategories();
  // The title tells whether anything can be written, so it changes along with the rights.
  UpdateTitle();
}

// ---- Closing

bool CCollectionWindow::ConfirmClosing() {
  // Changes in the info windows come first, as they must reach the catalogs before those are
  // saved.
  if (CSelectionHelper::IsSelectionHelperRunning() || !info::confirmSaveChanges(*this)) return false;
  if (IsCataloging() && !CApplication::IsEndingSession() &&
      dlgShowDialog(kDlgIconQuestion, moduleString(Text::kAskStopCataloging), kDlgOK, kDlgCancel) != kDlgOK) {
    return false;
  }
  // Without a connection nothing could be saved, so there is nothing to ask.
  return IsCutOff() || SaveBeforeClosing();
}

bool CCollectionWindow::SaveBeforeClosing() {
  const CXString tryAgain = moduleString(Text::kTryAgain);
  const CXString saveCopy = moduleString(Text::kSaveCopy);
  const CXString discard = moduleString(Text::kDiscardChanges);
  // Saves one catalog or the collection file, and asks again until that works, its loss is
  // accepted or the user cancels. True lets the closing go on.
  const auto isSettled = [&](const CXString& path, const CXString& name, const auto& saveOrExplain,
                             IDatabase* database) {
    while (std::ranges::count(acceptedLosses_, path) == 0) {
      // The collection file's saver doesn't set this, so its failures count as passing and offer
      // another try.
      SavingTrouble trouble = SavingTrouble::kPassing;
      const std::optional<CXString> reason = saveOrExplain(&trouble);
      if (!reason) return true;
      const bool isFileGone = trouble == SavingTrouble::kFileGone;
      const bool isEnding = CApplication::IsEndingSession();
      if (trouble == SavingTrouble::kForGood && !isEnding) {
        const CXString question = CXString::formatted(moduleString(Text::kNeverSaved), name, *reason);
        // Trying again would be pointless here, so the user can only cancel or discard.
        if (dlgShowDialog(kDlgIconError, question, kDlgCancel, &discard) != &discard) return false;
        acceptedLosses_.push_back(path);
        return true;
      }
      const CXString question = isFileGone ? CXString::formatted(moduleString(Text::kCatalogFileGone), name)
                                           : CXString::formatted(moduleString(Text::kNotSaved), name, *reason);
      const CXString& remedy = isFileGone ? saveCopy : tryAgain;
      // Nobody can be asked while the session ends. The changes go into a copy before the answer
      // is taken to be discarding.
      if (isEnding && isFileGone) duKeepChangesInCopy(database);
      const DialogLabel answer =
          isEnding ? &discard : dlgShowDialog(kDlgIconError, question, &remedy, kDlgCancel, &discard);
      // If the copy fails, the path isn't accepted as lost, and the loop asks once more.
      const bool isCopied = answer == &saveCopy && SUCCEEDED(CPictara::g_pILocalDBMgrCommands->backupCatalog(database));
      // This ends the loop, and keeps CleanupWindowContent from trying to save the collection file
      // again.
      if (answer == &discard || isCopied) acceptedLosses_.push_back(path);
      if (answer != &discard && answer != &remedy) return false;
      // The user is told what is lost, and may want to enter that again.
      CApplication* const application = CApplication::Instance();
      const bool isReopened = answer == &tryAgain && trouble == SavingTrouble::kBrokenOff && application &&
                              shell::confirmDisk(path) && application->ReopenBrokenOffCatalogs();
      if (isReopened || IsCutOff()) return false;
    }
    return true;
  };
  for (int32_t index = 0; index < CountCatalogs(); ++index) {
    const auto catalog = GetCatalogAt(index);
    const auto database = shell::databaseOf(catalog);
    // Catalogs without a local database are passed over.
    if (!database.as<IQorDB>()) continue;  // A server sees to its own.
    CXString name;
    duGetNonEmptyCatalogName(database, &name, false);
    const auto save = [&](SavingTrouble* trouble) { return duSaveOrExplain(database, trouble); };
    if (!isSettled(shell::pathOf(catalog), name, save, database)) return false;
  }
  // Comes after the catalogs. It has no database to hand over, and needs none, as its trouble is
  // never that of a missing catalog file.
  return !saved_ ||
         isSettled(
             collectionFile_, GetCollectionTitle(), [this](SavingTrouble*) { return SaveOrExplain(); }, nullptr);
}

// jobs_ is emptied before the jobs are destroyed. Each destructor waits for the asset at hand, and
// whoever looks at jobs_ meanwhile finds none.
void CCollectionWindow::StopCataloging() { std::exchange(jobs_, {}); }

bool CCollectionWindow::OKToCloseWindow() {
  if (!lost_ && !ConfirmClosing()) {
    // The user may go on working after this, so what was accepted as lost now must be asked about
    // again at the next attempt.
    ForgetAcceptedLosses();
    return false;
  }
  // Only once closing is settled, as a stopped run doesn't go on if the user cancels.
  StopCataloging();
  return true;
}

void CCollectionWindow::CleanupWindowContent() {
  // Once set it stays set, so the connection coming back doesn't revive a window that is being
  // cleaned up.
  lost_ |= IsCutOff();
  std::optional<ErrorSilencer> nothingCanBeSaved;
  if (lost_) nothingCanBeSaved.emplace();
  if (CApplication* application = CApplication::Instance()) {
    lost_ ? application->NoteCutOff() : application->NoteClosed(*this);
  }
  CloseFindWindows();
  // Left out if the user gave up the changes to the collection file, which would otherwise be
  // tried again here.
  if (std::ranges::count(acceptedLosses_, collectionFile_) == 0) SaveLayout();
  info::closeInfoWindows(*this);
  // Only after the last saving, which would do nothing without it. Later changes, such as those
  // from panels being taken down, no longer count.
  opened_ = false;
  CleanupWindowContentFinished();
}

void CCollectionWindow::CloseCollection() {
  std::optional<ErrorSilencer> theServerHasGone;
  if (lost_) theServerHasGone.emplace();
  for (const auto& [table, window] : findWindows_) delete window.lock().get();
  // Repeated here for a window destroyed without having been asked to close. The jobs must end
  // while the collection they work for is still open.
  StopCataloging();
  info::closeInfoWindows(*this);
  CPreviewWindow::DeleteWindowsOf(*this);
  // The panels go first, since they work with the collection.
  if (splitView_) splitView_->finalize();
  // The panels belong to the split view and are destroyed with it, so these pointers are cleared
  // before they would dangle.
  recordView_ = nullptr;
  categoryView_ = nullptr;
  delete std::exchange(splitView_, nullptr);
  // Must last until close() has returned, so that the losses already accepted hold while the
  // catalogs are closed.
  const LossAccepted asTheUserSaid(acceptedLosses_);
  if (collection_) collection_->close();
}
