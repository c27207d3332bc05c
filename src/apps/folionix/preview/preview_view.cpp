// A preview view's panes, and how it loads a record.
#include "apps/folionix/preview/preview_view.h"

#include <algorithm>

#include "apps/folionix/controls/choice_popup.h"
#include "apps/folionix/info/info_commands.h"
#include "apps/folionix/preview/movie_contents.h"
#include "apps/folionix/preview/preview_commands.h"
#include "apps/folionix/preview/preview_pixmap_scroll_view.h"
#include "apps/folionix/preview/preview_pixmap_view.h"
#include "apps/folionix/preview/preview_source.h"
#include "apps/folionix/preview/preview_texts.h"
#include "apps/folionix/preview/preview_window.h"
#include "apps/folionix/records/record_list_view.h"
#include "apps/folionix/records/record_view.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "framework/graphics/theme.h"
#include "framework/mouse/cursor.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/users/permission_names.h"
#include "platform/gui/combo_widget.h"
#include "services/permissions/permission_helper.h"
#include "services/preferences/options_generation.h"
#include "ui/toolbar/toolbar.h"

using namespace std::chrono_literals;

namespace {

constexpr ZT_Size kViewSetPopupSize(140, 22);
constexpr int32_t kViewSetPopupMargin = 6;
/// While the record list is in a batch of changes.
constexpr auto kLeastLoadPause = 6s;
constexpr auto kRetryDelay = 100ms;
/// Changes that come faster than this are followed together.
constexpr auto kCatchUpDelay = 50ms;

/// The sound annotation, or else the first sound field.
std::optional<GUID> soundFieldOf(ICatalog* catalog) {
  CInterfacePtr<ITableLayout> layout;
  bool hasAnnotation = false;
  int32_t count = 0;
  if (FAILED(catalog->getRecordLayout(layout.out())) || FAILED(layout->getFieldCount(&count))) return std::nullopt;
  layout->hasField(record_field_uid::kAnnotation, &hasAnnotation);
  if (hasAnnotation) return record_field_uid::kAnnotation;
  for (int32_t index = 0; index < count; ++index) {
    GUID field;
    tTypedString type;
    if (SUCCEEDED(layout->getIndFieldGUID(index, &field)) && SUCCEEDED(layout->getFieldType(field, &type)) &&
        type.type == BaseType::kAudio) {
      return field;
    }
  }
  return std::nullopt;
}

bool mayModify(const SelectedRecord& source) {
  const ErrorSilencer silence;
  return source.tag && CPermissionHelper::hasPermission(source.session, source.tag.get(), permission::kModifyRecords);
}

}  // namespace

COrvidPreviewView::COrvidPreviewView(ZT_View* superview, ZT_M_Commander* superCommander, const ZT_S_PaneInfo& info,
                                     CRecordView& recordView)
    : ZT_View(superview, info),
      ZT_M_Commander(superCommander),
      recordView_(recordView),
      window_(dynamic_cast<CPreviewWindow*>(superview->GetContainingWindow())),
      viewSetName_(recordView.GetCurrentViewSetName()) {
  CreateToolbar();
  CreateContents();
  ApplyViewSet();
  Watch();
  SetIdlerWindow(GetPlatformWindow());
  StartIdling();
}

COrvidPreviewView::~COrvidPreviewView() {
  watcher_->stop();
  DeleteSubPanes();
}

// ---- Panes

void COrvidPreviewView::CreateToolbar() {
  ZT_S_PaneInfo place(ZT_ZERO_POINT, {Width(), kToolbarHeight});
  place.bindings = {.left = true, .top = true, .right = true};
  toolbar_ = new CUI_Toolbar(this, this, place, window_ ? "PreviewWindowToolbar" : "PreviewToolbar", {},
                             &GetModuleRsrcFile()->module, false);
  toolbar_->SetCommandHandler(this);
  if (!window_) return;

  CRefPtr<CRecordViewSets> sets;
  CRecordViewSets::createRecordViewSets(GetData().GetSession(), false, sets.out());
  const std::vector<CXString> names = setNamesIn(sets.get());
  viewSetPopup_ = makeChoicePopup(toolbar_, kViewSetPopupSize, this);
  viewSetPopup_->SetHelpString(moduleString(PreviewText::kViewSetHelp), kHelpString_ShowToolTip);
  setChoices(*viewSetPopup_, names);
  viewSetPopup_->SetControlVal(static_cast<int16_t>(std::ranges::find(names, viewSetName_) - names.begin() + 1), false);
  OnSetSize(GetSize());
}

void COrvidPreviewView::CreateContents() {
  ZT_S_PaneInfo place(0, kToolbarHeight, Width(), Height());
  place.bindings = kZT_BindAllEdges;
  movieViews_ = makeMovieContents(this, this, place, *this, recordView_.GetCollection());
  for (PreviewMovieContent* movie : movieViews_) {
    movie->AsView().Hide();
    movie->AsBroadcaster().AddListener(this);
  }
  pixmapScrollView_ = new CPreviewPixmapScrollView(*this, place);
  GetPixmapView().AddListener(this);
}

/// A window deletes the innermost panes first.
void COrvidPreviewView::OnSubPaneRemoved(ZT_Pane*) {
  toolbar_ = nullptr;
  viewSetPopup_ = nullptr;
  pixmapScrollView_ = nullptr;
  movie_ = nullptr;
  movieViews_.clear();
}

void COrvidPreviewView::OnSetSize(const ZT_Size& size) {
  ZT_View::OnSetSize(size);
  if (!viewSetPopup_) return;
  const int32_t left = size.Width() - kViewSetPopupSize.Width() - kViewSetPopupMargin;
  // Where it would cover buttons, it waits out of sight.
  viewSetPopup_->SetLocation(
      {left >= toolbar_->getContentWidth() ? left : size.Width(), (kToolbarHeight - viewSetPopup_->Height()) / 2},
      true);
}

CPreviewPixmapView& COrvidPreviewView::GetPixmapView() const { return *pixmapScrollView_->GetPixmapView(); }

ZT_M_Commander& COrvidPreviewView::ContentCommander() const { return movie_ ? movie_->AsCommander() : GetPixmapView(); }

void COrvidPreviewView::SetTargetSelf() {
  if (pixmapScrollView_) SwitchTarget(&ContentCommander());
}

void COrvidPreviewView::OnIdleSelf(ZT_Event&) {
  if (!toolbar_ || !pixmapScrollView_) return;
  UpdateButtons(*toolbar_, *this);
  const uint64_t generation = optionsGeneration();
  if (std::exchange(seenOptions_, generation) != generation) GetPixmapView().FollowPreviewSize();
}

void COrvidPreviewView::ListenForMessage(ZT_Message& message) {
  if (message.GetType() == kMessageType_PreviewChanged) {
    BroadcastMessage({this, kMessageType_PreviewChanged, message.GetMessage()});
  } else if (message.GetSender() == viewSetPopup_ && message.GetType() == kMessageType_Control) {
    OnViewSetChosen();
  }
}

// ---- Settings

CCollectionData& COrvidPreviewView::GetData() const { return *recordView_.GetCollectionData(); }

tPreviewPreferencesRec COrvidPreviewView::GetPreviewPreferences() const {
  const auto preferences = applicationPreferencesOf(GetData().GetSession());
  if (!preferences) return {};
  return preferences->getPreviewViewPreferences(window_ ? PreviewPlace::kWindow : PreviewPlace::kView);
}

void COrvidPreviewView::ApplyViewSet() {
  const auto set = recordViewSetNamed(GetData().GetSession(), viewSetName_);
  background_ = set ? backgroundOf(*set, window_ ? view_id::kPreviewWindow : view_id::kPreviewView)
                    : gui::SystemColor::kButtonFace;
  GetPixmapView().LoadViewSettings();
}

void COrvidPreviewView::SwitchViewSet(const CXString& name) {
  viewSetName_ = name;
  ApplyViewSet();
  LoadPreview(record_, false);
}

void COrvidPreviewView::OnViewSetChosen() {
  SwitchViewSet(viewSetPopup_->GetSelectionAsString_Unicode());
  const auto preferences = applicationPreferencesOf(GetData().GetSession());
  if (preferences && preferences->getSynchViewSets()) recordView_.SwitchViewSet(viewSetName_);
  SwitchTarget(this);
}

// ---- Stepping

RecordPlace::Neighbours COrvidPreviewView::FindNeighbours() const { return place_.findNeighbours(GetData(), record_); }

std::optional<tRecordRec> COrvidPreviewView::FindSuccessor(int32_t distance, bool wrap) const {
  constexpr int32_t kMostTries = 5;  // Others may delete that one, too.
  for (int32_t round = 0; round < kMostTries; ++round) {
    const RecordPlace place = place_.follow(GetData(), record_);
    const int32_t last = GetData().CountRecords() - 1;
    if (last < 0) return std::nullopt;
    const int32_t wanted = place.index + distance;
    const int32_t index = wrap && wanted > last ? 0 : std::clamp(wanted, 0, last);
    auto record = GetData().GetRecordOf(place.state, index);
    // The collection may not have heard yet that this one has gone.
    if (record && record == record_) record = GetData().GetRecordOf(place.state, index < last ? index + 1 : index - 1);
    if (record) return record;
  }
  return std::nullopt;
}

std::optional<tRecordRec> COrvidPreviewView::FindRecord(int32_t command, bool wrap) const {
  const CCollectionData& data = GetData();
  const int32_t last = data.CountRecords() - 1;
  if (command == kCmd_PreviewFirstRecord) return data.GetRecordAt(0);
  if (command == kCmd_PreviewLastRecord) return data.GetRecordAt(last);
  const int32_t distance = command == kCmd_PreviewNextRecord ? 1 : command == kCmd_PreviewPreviousRecord ? -1 : 0;
  const bool isListed = record_ && data.IndexOf(*record_);
  if (distance == 0 && (isListed || (record_ && data.GetAssetTag(*record_)))) return record_;
  if (isListed) {
    const RecordPlace::Neighbours neighbours = FindNeighbours();
    const auto beside = data.GetRecordOf(neighbours.state, distance > 0 ? neighbours.after : neighbours.before);
    return beside || !wrap ? beside : data.GetRecordAt(0);
  }
  // It has left the collection, and another one has taken its place.
  return FindSuccessor(std::min(distance, 0), wrap);
}

void COrvidPreviewView::GoToRecord(int32_t command, bool wrap) {
  direction_ = command == kCmd_PreviewPreviousRecord || command == kCmd_PreviewLastRecord ? -1 : 1;
  const auto record = FindRecord(command, wrap);
  if (CCollectionWindow* const owner = CCollectionWindow::Containing(&recordView_)) owner->NoteLostResult();
  if (!record || (record == record_ && command != kReload)) return;
  const auto former = record_;
  SetPendingRecord(*record);
  if (window_ && former != record) SelectAfter(former);
}

void COrvidPreviewView::GoOnByClock() {
  const auto former = record_;
  // Nobody has seen what its disk has not given yet.
  const auto seen = beforeClock_ && !seenSince_ ? beforeClock_ : former;
  GoToRecord(kCmd_PreviewNextRecord, true);
  if (former == record_) return;
  beforeClock_ = seen;
  seenSince_.reset();
}

void COrvidPreviewView::StopClock() {
  const auto judged = GetJudgedRecord();
  const auto shown = record_;
  if (!shown || judged == shown) return;
  SetPendingRecord(*judged);
  SelectAfter(shown);
}

void COrvidPreviewView::GoToSuccessor() {
  // What the user chooses from an open menu is meant for the record that he sees.
  if (gui::isListOpen()) return successorTimer_.startOnce(kRetryDelay);
  if (const auto record = FindSuccessor(0, false)) return SetPendingRecord(*record);
  LoadPreview(std::nullopt);
}

void COrvidPreviewView::GoToSuccessorAfterMenu() {
  if (record_ && !GetData().IndexOf(*record_)) GoToSuccessor();
}

void COrvidPreviewView::SetPendingRecord(const tRecordRec& record) {
  const auto former = std::exchange(record_, record);
  if (former != record) beforeClock_.reset();
  place_.note(GetData(), record_);
  loadTimer_.startOnce(0ms);
  if (former != record && !window_) recordView_.GetRecordList()->SelectRecords({&record, 1});
}

void COrvidPreviewView::SelectAfter(const std::optional<tRecordRec>& former) {
  const auto described = std::exchange(described_, std::nullopt);
  const std::vector<tRecordRec> selected = GetData().GetSelectedRecords(2);
  const auto isOwn = [&](const tRecordRec& record) { return record == former || record == described; };
  if (selected.size() > 1 || !std::ranges::all_of(selected, isOwn)) return;
  if (!info::hasEdits(window_->GetOwner())) {
    recordView_.GetRecordList()->SelectRecords({&*record_, 1});
  } else if (!selected.empty()) {
    described_ = selected.front();
    hasGoneOn_ = true;
  }
}

bool COrvidPreviewView::SelectForWriting() {
  // Once, since whoever has chosen to go on with his caption then does so.
  if (!std::exchange(hasGoneOn_, false) || !record_ || !described_ || record_ == described_) return false;
  if (GetData().GetSelectedRecords(2) != std::vector{*described_}) return false;
  recordView_.GetRecordList()->SelectRecords({&*record_, 1});
  return true;
}

void COrvidPreviewView::LoadPendingRecord() {
  const bool inBatch = !recordView_.GetRecordList()->GetDrawing();
  if (GetPixmapView().IsBusy() || (inBatch && std::chrono::steady_clock::now() - lastLoad_ < kLeastLoadPause)) {
    return loadTimer_.startOnce(kRetryDelay);
  }
  LoadPreview(record_, record_ != loadedRecord_);
  UpdateMenus();
}

// ---- Changes made elsewhere

void COrvidPreviewView::Watch() {
  watcher_->start(GetData().GetSuperCollection(), [this] {
    if (!catchUpTimer_.isRunning()) catchUpTimer_.startOnce(kCatchUpDelay);
  });
}

void COrvidPreviewView::GoOn(const std::optional<tRecordRec>& record) {
  watcher_->moveTo(GetData().GetSuperCollection());
  place_ = {};
  beforeClock_.reset();
  loadedRecord_ = record_ = record;
  if (record) return loadTimer_.startOnce(0ms);
  LoadPreview(std::nullopt);
}

/// The record that is shown may have been turned or deleted, or its file changed.
void COrvidPreviewView::CatchUp() {
  // Its disk may take long, and what has changed meanwhile is looked at then.
  if (IsWaitingForDisk()) return;
  const RecordChanges changes = watcher_->take();
  if (!record_ || IsLoadPending() || !pixmapScrollView_) return;
  const ErrorSilencer silence;
  place_ = place_.follow(GetData(), record_);
  if (!changes.manyTouched && std::ranges::count(changes.touched, *record_) == 0) return;

  const auto tag = GetData().GetAssetTag(*record_);
  const CCollectionWindow* owner = CCollectionWindow::Containing(&recordView_);
  // Without a connection all records seem to have gone.
  if (!tag) return owner && owner->IsCutOff() ? void() : GoToSuccessor();
  if (assetModificationOf(tag) != shownState_.modified) return SetPendingRecord(*record_);
  const int32_t rotation = previewRotationOf(tag);
  GetPixmapView().FollowRecord({*record_, tag}, rotation - std::exchange(shownState_.rotation, rotation));
}

// ---- Loading

bool COrvidPreviewView::LoadPreview(const std::optional<tRecordRec>& record, bool fit) {
  // Until its picture is there, the place is that of another one.
  const bool isAwaited = IsWaitingForDisk() && record == loadedRecord_;
  const int32_t page = isAwaited ? opening_.page : record == loadedRecord_ ? GetPixmapView().GetPage() : 0;
  loadTimer_.stop();
  readAheadTimer_.stop();
  search_.stop();
  loader_.stop();
  audio_.stop();
  loadedRecord_ = record_ = record;
  place_.note(GetData(), record_);
  if (movie_) movie_->ReleaseMovie();

  const ErrorKeeper keep;
  const ZT_Cursor wait(gui::Cursor::kWait, true);
  opening_ = {.fit = fit || (isAwaited && opening_.fit), .page = page};
  const bool found = record_ && findPreviewSource(GetData(), *record_, &opening_.source, &opening_.asset);
  // Whoever rates at the speed of his keys waits for no picture.
  mayModify_ = mayModify(opening_.source);
  return found ? Fetch() : ShowOpened(false);
}

bool COrvidPreviewView::Fetch() {
  opening_.fetched = std::make_shared<FetchedAsset>();
  const auto search =
      [find = AssetSearch::finding(opening_.source.env, {opening_.asset}),
       fetch = fetchingAsset(opening_.source, opening_.asset, GetPixmapView().ReadColors(), opening_.fetched)] {
        find();
        fetch();
      };
  if (search_.isQuick(search)) return ShowOpened(true);
  ShowWaiting();
  return false;
}

void COrvidPreviewView::ShowWaiting() {
  // A picture that is loaded again keeps its place until then.
  if (!opening_.fit && !movie_ && GetPixmapView().HasPicture()) return;
  ShowContent(nullptr);
  GetPixmapView().SetMessageText(moduleString(PreviewText::kWaitingForDisk), opening_.source.name);
}

bool COrvidPreviewView::Open(Opening& opening) {
  const auto questions = fullScreen_ ? PreviewQuestions::kNone : PreviewQuestions::kAllowed;
  if (!opening.fetched->asset) return openPreviewSource(opening.asset, questions, &opening.source);
  opening.source.asset = opening.fetched->asset;
  return true;
}

bool COrvidPreviewView::ShowOpened(bool found) {
  const ErrorKeeper keep;
  const auto alive = GetPlatformWindow()->weak();
  const ZT_Cursor wait(gui::Cursor::kWait, true);
  Opening opening = std::exchange(opening_, {});
  SelectedRecord& source = opening.source;
  bool mayOpen = found;
  if (found && !opening.isRepeated && opening.fetched->mayBeLocked() && !fullScreen_) {
    mayOpen = openPreviewSource(opening.asset, PreviewQuestions::kAllowed, &source);
    if (alive.expired() || record_ != source.id) return false;
    if (mayOpen) {
      opening.isRepeated = true;
      opening_ = std::move(opening);
      return Fetch();
    }
  }
  const bool opened = mayOpen && Open(opening);
  if (alive.expired()) return false;
  fetched_ = opening.fetched;
  if (!opened) opening.fetched = std::make_shared<FetchedAsset>();
  const bool isMovie = opened && ShowMovie(opening);
  if (!opened || isMovie || opening.fetched->asset) return Finish(std::move(opening), isMovie);

  auto loading = GetPixmapView().LoadingPicture(opening.source);
  opening_ = std::move(opening);
  if (auto loaded = loader_.start(std::move(loading))) return ShowLoaded(*std::move(loaded));
  ShowWaiting();
  return false;
}

void COrvidPreviewView::TakeLoaded(LoadedPicture loaded) {
  // The mouse marks a part of the former one.
  if (GetPixmapView().IsBusy()) return loadTimer_.startOnce(kRetryDelay);
  ShowLoaded(std::move(loaded));
  UpdateMenus();
}

bool COrvidPreviewView::ShowLoaded(LoadedPicture loaded) {
  Opening opened = std::exchange(opening_, {});
  opened.fetched->picture = std::move(loaded.picture);
  opened.fetched->reason = std::move(loaded.reason);
  return Finish(std::move(opened), false);
}

bool COrvidPreviewView::Finish(Opening opened, bool isMovie) {
  const ErrorKeeper keep;
  const SelectedRecord& source = opened.source;
  if (!isMovie) ShowContent(nullptr);
  const bool shown =
      isMovie || (!opened.fetched->picture.isEmpty() &&
                  GetPixmapView().SetPicture(source, opened.fit, opened.page, std::move(opened.fetched->picture)));
  if (!shown) {
    const CXString reason = record_ ? takePreviewErrorText(source.name) : CXString();
    GetPixmapView().SetMessageText(opened.fetched->reason.isEmpty() ? reason : opened.fetched->reason, source.name);
  }
  lastLoad_ = std::chrono::steady_clock::now();
  if (!seenSince_) seenSince_ = lastLoad_;
  if (!source.tag) return false;

  const ErrorSilencer silence;
  shownState_ = {assetModificationOf(source.tag), previewRotationOf(source.tag)};
  catchUpTimer_.startOnce(kCatchUpDelay);
  if (shown) PlaySound(source);
  readAheadTimer_.startOnce(0ms);
  return shown;
}

bool COrvidPreviewView::ShowMovie(const Opening& opened) {
  SelectedRecord movie = opened.source;
  if (opened.fetched->copy) movie.asset = opened.fetched->copy;
  const bool isHere = !opened.fetched->isFromServer || opened.fetched->copy;
  return !fullScreen_ && isHere && ShowMovie(movie);
}

bool COrvidPreviewView::ShowMovie(const SelectedRecord& source) {
  const auto plays = [&](PreviewMovieContent* movie) {
    const ErrorSilencer silence;
    return movie->OpenMovie(source.id, source.asset);
  };
  const auto movie = std::ranges::find_if(movieViews_, plays);
  if (movie == movieViews_.end()) return false;
  GetPixmapView().ReleasePicture();
  ShowContent(*movie);
  FitContent();
  BroadcastMessage({this, kMessageType_PreviewChanged, 0});
  return true;
}

void COrvidPreviewView::ShowContent(PreviewMovieContent* movie) {
  if (movie == movie_) return;
  const auto paneOf = [this](PreviewMovieContent* content) -> ZT_View& {
    return content ? content->AsView() : *pixmapScrollView_;
  };
  const bool hadKeys = FindCurrentTargetPane() != nullptr;
  paneOf(std::exchange(movie_, movie)).Hide();
  paneOf(movie).Show();
  if (hadKeys) SwitchTarget(&ContentCommander());
}

void COrvidPreviewView::PlaySound(const SelectedRecord& source) {
  const auto preferences = applicationPreferencesOf(source.session);
  const auto kind = window_ ? tDisplayViewKind::kPreviewWindow : tDisplayViewKind::kPreviewView;
  const auto field =
      preferences && preferences->getPlayFirstAudioField(kind) ? soundFieldOf(source.catalog) : std::nullopt;
  uint32_t size = 0;
  if (!field || FAILED(source.values->getBinarySize(*field, &size)) || size == 0) return;
  std::vector<uint8_t> bytes(size);
  if (SUCCEEDED(source.values->getBinary(*field, bytes.data(), size, &size)) && audio_.setData(bytes)) {
    audio_.startPlaying();
  }
}

void COrvidPreviewView::FindNext() {
  const ErrorSilencer silence;
  next_.clear();
  std::vector<CInterfacePtr<IAsset>> assets;
  const RecordPlace::Neighbours neighbours = FindNeighbours();
  for (int32_t distance = 0; distance < ReadAhead::kDepth; ++distance) {
    int32_t index = direction_ > 0 ? neighbours.after + distance : neighbours.before - distance;
    // The loop begins anew there.
    if (fullScreen_ && index >= GetData().CountRecords()) index -= GetData().CountRecords();
    if (index < 0 || index >= GetData().CountRecords()) break;
    const auto next = GetData().GetRecordAt(index);
    Opening found;
    if (!next || !findPreviewSource(GetData(), *next, &found.source, &found.asset)) continue;
    assets.push_back(found.asset);
    next_.push_back(std::move(found));
  }
  areNextFiles_ = std::make_shared<std::vector<bool>>(next_.size());
  if (next_.empty() || nextSearch_.isQuick(AssetSearch::finding(next_.front().source.env, assets, areNextFiles_))) {
    ReadNextAhead();
  }
}

void COrvidPreviewView::ReadNextAhead() {
  const ErrorSilencer silence;
  std::vector<SelectedRecord> sources;
  for (size_t index = 0; Opening & next : next_) {
    if ((*areNextFiles_)[index++] && openPreviewSource(next.asset, PreviewQuestions::kNone, &next.source)) {
      sources.push_back(std::move(next.source));
    }
  }
  next_.clear();
  GetPixmapView().ReadPicturesAhead(sources);
}

// ---- The content

CXString COrvidPreviewView::GetTitle() const { return movie_ ? movie_->GetTitle() : GetPixmapView().GetTitle(); }

ZT_Size COrvidPreviewView::GetPreferredSize() const {
  return (movie_ ? movie_->GetPreferredSize() : GetPixmapView().GetImageSize()) + ZT_Size(0, kToolbarHeight);
}

ZT_Size COrvidPreviewView::GetAvailableSize() const {
  if (fullScreen_) return window_->SizeToLargest();
  return (window_ ? window_->SizeToLargest() : GetSize()) - ZT_Size(0, kToolbarHeight);
}

void COrvidPreviewView::FitContent() { movie_ ? movie_->FitContent() : GetPixmapView().FitToView(); }

void COrvidPreviewView::EnterFullScreenContent(ZT_Pane* stage) {
  fullScreen_ = true;
  GetPixmapView().SetFullScreenPane(stage);
  if (movie_) LoadPreview(record_);
}

void COrvidPreviewView::LeaveFullScreenContent() {
  fullScreen_ = false;
  GetPixmapView().SetFullScreenPane(nullptr);
  // The record may be a movie, which can play again.
  const ErrorSilencer silence;
  Opening shown;
  if (!record_ || IsWaitingForDisk() || !findPreviewSource(GetData(), *record_, &shown.source, &shown.asset)) return;
  if (fetched_ && fetched_->copy) {
    shown.source.asset = fetched_->copy;
    ShowMovie(shown.source);
    return;
  }
  if (!search_.isQuick(shown.source.env, {shown.asset})) return search_.stop();
  if (openPreviewSource(shown.asset, PreviewQuestions::kNone, &shown.source)) ShowMovie(shown.source);
}
