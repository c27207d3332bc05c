/*
 * Shows one field of all the shown items as a labelled row, and carries its edit back to them.
 * Loading runs from BeginLoading through Gather, item by item, to LoadValue, which makes the
 * gathered value the stored one and displays it. When saving, FindOthersEntry compares an item's
 * present entry with that stored value and SaveValue writes the edit. The entries already decided
 * on are remembered between the two, and are forgotten when a new value is loaded.
 */
#include "apps/folionix/info/info_item.h"

#include <algorithm>

#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/item_kinds.h"
#include "apps/folionix/info/value_text.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "framework/graphics/canvas.h"
#include "framework/graphics/text_trait.h"
#include "framework/graphics/theme.h"
#include "interfaces/catalog/unsaved_changes.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/common_fields.h"
#include "model/fields/field_def.h"
#include "model/session/pictara_session.h"
#include "platform/gui/accessibility.h"
#include "platform/gui/input.h"
#include "platform/gui/port.h"
#include "services/preferences/field_list.h"
#include "ui/dialogs/generic_dialogs.h"

namespace {

constexpr int32_t kMargin = 8;
constexpr int32_t kRowPadding = 3;
/// What an editor's frame takes, above and below together.
constexpr int32_t kEditorFrame = 10;
constexpr int32_t kPrintGap = 8;
constexpr gui::Color kMandatoryColor{0xC8, 0x1E, 0x1E};
constexpr gui::TextFormat kWrapped{.wordBreak = true};

ZT_TextTrait* newTraitFor(const gui::Font& font, gui::Color color) {
  const gui::FontDescription& style = font.description();
  const int32_t face = (style.bold ? kFace_Bold : 0) | (style.italic ? kFace_Italic : 0) |
                       (style.underline ? kFace_Underline : 0) | (style.strikeOut ? kFace_StrikeOut : 0);
  auto* trait = new ZT_TextTrait;
  trait->SetFontName(font.family());
  // The trait takes points, while the font gives its size in pixels.
  trait->SetFontSize(static_cast<int16_t>(font.pixelSize() * gui::kPointsPerInch / gui::kPixelsPerInch));
  trait->SetFontStyle(static_cast<uint8_t>(face));
  trait->SetColor(color);
  return trait;
}

// A missing entry equals another missing one, so a decision about a removed value is remembered
// like any other.
bool isAmong(const std::vector<std::optional<FieldValue>>& entries, const std::optional<FieldValue>& entry) {
  return std::ranges::find(entries, entry) != entries.end();
}

/// Paper has no place for a carriage return on its own.
CXString withLineFeeds(CXString text) {
  text.replaceAllSubstrings(u"\r", u"\n");
  return text;
}

}  // namespace

void info::setShown(ZT_Pane& pane, bool shown) {
  if (!shown) return pane.Hide();
  pane.Show();
  // A superview that is already active will not activate its panes again, so the pane is told
  // here.
  if (pane.GetSuperview()->IsActive()) pane.SuperviewActivate();
}

bool info::isClicking() { return (gui::currentKeyState() & gui::kLeftButton) != 0; }

CInfoItem* CInfoItem::Create(CInfoContents& contents, const tViewFieldInfo& field) {
  using namespace info;
  using namespace record_field_uid;
  // The fields known by their identifier come before the switch, because their type alone would
  // lead to another kind of row.
  if (field.uid == kCategories) return makeCategoriesItem(contents, field);
  if (field.uid == kRelatedSubAssets || field.uid == kRelatedMasterAssets) return makeRelationsItem(contents, field);
  switch (field.type) {
    case BaseType::kBool:
      return makeFlagItem(contents, field);
    case BaseType::kPicture:
      return makePictureItem(contents, field);
    case BaseType::kAudio:
      return makeSoundItem(contents, field);
    case BaseType::kData:
      if (field.interpretation == ValueInterpretation::kAssetReference || field.uid == kAssetRef ||
          field.uid == category_field_uid::kFolderReference) {
        return makeReferencesItem(contents, field);
      }
      // Other data has no editor: the row shows the field's name, and Read gives nothing for it.
      return new CInfoItem(contents, field);
    case BaseType::kStringList:
      // The order decides where several apply: a list of several values is never shown as radio
      // buttons, and radio buttons win over a rating.
      if (field.interpretation == kSeveralValues) return makeCheckListItem(contents, field);
      if (field.radioButtons) return makeRadioItem(contents, field);
      if (field.interpretation == ValueInterpretation::kRating) return makeRatingItem(contents, field);
      return makePopupItem(contents, field);
    default:
      return makeTextItem(contents, field);
  }
}

CInfoItem::CInfoItem(CInfoContents& contents, const tViewFieldInfo& field)
    : ZT_View(&contents, {ZT_ZERO_POINT, contents.GetSize()}),
      ZT_M_Commander(&contents),
      contents_(contents),
      field_(field) {
  SetBackgroundColor(gui::systemColor(gui::SystemColor::kButtonFace));
  SetUseBackgroundColor(true);
  // Starts as a row without an editor, one line high. A kind that has one must call SetEditor
  // again.
  SetEditor(nullptr, OneLineEditorHeight());
}

const ShownItems& CInfoItem::Items() const { return contents_.GetShownItems(); }

// The same field can have another identifier in each catalog. Nothing is returned for a catalog in
// which BeginLoading did not find it.
std::optional<GUID> CInfoItem::GetItemFieldUID(const ShownCatalog& catalog) const {
  const auto found = uids_.find(catalog.id);
  return found == uids_.end() ? std::nullopt : std::optional(found->second);
}

// ---- Loading

void CInfoItem::BeginLoading() {
  const ErrorSilencer silence;
  // Whatever an earlier load gathered must go, or its values would be compared with those of the
  // items now shown.
  gathered_ = {};
  uids_.clear();
  fieldReadOnly_ = false;
  mandatory_ = false;
  const bool isCategories = field_.uid == record_field_uid::kCategories;
  for (const auto& shown : Items().catalogs()) {
    const auto uid = isCategories ? field_.uid : shown->findField(field_);
    if (!uid) continue;
    uids_.emplace(shown->id, *uid);
    CFieldDef definition;
    const bool defined = definition.initialize(nullptr, shown->catalog, Items().kind(), *uid);
    // One catalog that does not allow editing makes the row read-only for all items, since an edit
    // goes to all of them. A definition that cannot be read counts as not editable.
    fieldReadOnly_ |= shown->readOnly || !defined || !definition.IsEditable(shown->session->peekUserContext());
    // Being mandatory in one of the catalogs is enough.
    mandatory_ |= defined && definition.IsMandatory();
  }
  // If no catalog has the field, an edit would have nowhere to go.
  fieldReadOnly_ |= uids_.empty();
  OnBeginLoading();
}

bool CInfoItem::IsReadByValue() const {
  const auto isOwn = [&](const auto& entry) { return entry.second == field_.uid; };
  // True for records whose catalogs all know the field by the row's own identifier, and also when
  // no catalog has it.
  return Items().areRecords() && field_.uid != record_field_uid::kCategories && std::ranges::all_of(uids_, isOwn);
}

std::optional<FieldValue> CInfoItem::Read(const ShownItem& item, const GUID& uid) const {
  return editor_ ? item.read(uid, field_.type) : std::nullopt;
}

// Takes in one more item and returns whether further ones can still change the result. False lets
// the caller stop early.
bool CInfoItem::Gather(const ShownItem& item) {
  if (!editor_ || (gathered_.items > 0 && IsSettled(gathered_))) return false;
  const auto uid = GetItemFieldUID(item.catalog());
  const auto value = uid ? Read(item, *uid) : std::nullopt;
  const auto* list = value ? std::get_if<StringListValue>(&*value) : nullptr;
  // The lists {1, 2} and {2, 3} give {1, 2, 3} in some and {2} in all.
  if (list) gathered_.inSome.insert(list->begin(), list->end());
  if (gathered_.items++ == 0) {
    gathered_.value = value;
    gathered_.inAll = gathered_.inSome;
  } else if (value != gathered_.value) {
    gathered_.differs = true;
    // An item without a list empties the set. A value equal to the first needs no such step,
    // because the set holds nothing that the first list lacks.
    std::erase_if(gathered_.inAll, [list](int32_t id) { return !list || std::ranges::count(*list, id) == 0; });
  }
  return !IsSettled(gathered_);
}

void CInfoItem::RefreshAccess(bool readOnly) {
  readOnly_ = readOnly || fieldReadOnly_;
  ShowAccess();
  DoRefresh();
}

void CInfoItem::ShowAccess() {
  if (editor_) readOnly_ ? editor_->Disable() : editor_->Enable();
}

void CInfoItem::LoadValue(bool complete) {
  const bool isFinal = complete || IsSettled(gathered_);
  // While items are still being compared, a row that allows it keeps showing its earlier value
  // instead of flickering through an unfinished one.
  if (!isFinal && stored_.items > 0 && StaysWhileCompared()) return;
  // The decisions were made against the old stored value and mean nothing for the new one.
  ForgetDecisions();
  // Until the comparison is complete, the items count as differing, so that no value is shown as
  // common to all too early.
  stored_ = isFinal ? gathered_ : CommonValue{.differs = true, .partial = true};
  RevertDisplay();
}

// ---- Editing and saving

bool CInfoItem::AllHaveField() const {
  return std::ranges::all_of(Items().ids(), [this](const tRecordRec& id) {
    const auto item = Items().fetch(id);
    const auto uid = item ? GetItemFieldUID(item->catalog()) : std::nullopt;
    // Items that are gone, or whose catalog lacks the field, do not count as missing an entry.
    return !uid || Read(*item, *uid);
  });
}

bool CInfoItem::HasLostField() const {
  const auto& catalogs = Items().catalogs();
  // With no catalogs at all nothing is known, so the field does not count as lost.
  return field_.uid != record_field_uid::kCategories && !catalogs.empty() &&
         std::ranges::none_of(catalogs, [this](const auto& shown) { return shown->findField(field_).has_value(); });
}

CXString CInfoItem::DescribeValue(const FieldValue& value) const { return info::GetFieldValueString(field_, value); }

bool CInfoItem::IsAsEdited(const std::optional<FieldValue>& value) const {
  // Compares what the user would read, so a missing entry equals an emptied editor.
  return (value ? DescribeValue(*value) : CXString()) == PrintText();
}

// Gives the text of an entry that is neither the stored value nor the edit. With A stored and B
// entered, an item that now holds C gives C, while A or B gives nothing. An empty text stands for
// a removed entry.
std::optional<CXString> CInfoItem::FindOthersEntry(const ShownItem& item, bool isInPassing) {
  const auto uid = GetItemFieldUID(item.catalog());
  // Without a common stored value there is nothing to compare with, and a merging edit does not
  // replace the entry.
  if (!uid || stored_.differs || MergesEdits()) return std::nullopt;
  const auto entry = Read(item, *uid);
  if (entry == stored_.value || IsAsEdited(entry)) return std::nullopt;
  if (isAmong(replaceable_, entry) || isAmong(left_, entry)) return std::nullopt;
  const CXString text = entry ? DescribeValue(*entry) : CXString();
  // Returns before anything is noted as told, since nobody gets to see it.
  if (contents_.SavesUnasked()) return text;
  // In passing, the same entry is asked about once. The save itself asks again, unless it has been
  // decided.
  if (isInPassing && isAmong(toldEntries_, entry)) return std::nullopt;
  othersEntry_ = entry;
  toldEntries_.push_back(entry);
  return text;
}

bool CInfoItem::LeavesEntryOf(const ShownItem& item) const {
  const auto uid = LeavesSome() ? GetItemFieldUID(item.catalog()) : std::nullopt;
  // Goes by the entry and not by the item, so one answer covers further items in which the same
  // entry is found.
  return uid && isAmong(left_, Read(item, *uid));
}

bool CInfoItem::SaveValue(const ShownItem& item, SaveRequest request) {
  const auto uid = GetItemFieldUID(item.catalog());
  // A catalog without the field has nothing to store, which must not fail the other items.
  if (!uid) return true;
  if (contents_.SavesUnasked() && FindOthersEntry(item, false)) {
    // Unasked, the entry of others stays: a text is added after it, and a value of another kind is
    // not written at all.
    if (!JoinsTexts()) return true;
    request.mode = SaveMode::kAfter;
    request.besideOthers = true;
  }
  const auto changes = item.tag().as<IUnsavedChanges>();
  if (changes) changes->guardFields(std::array{*uid});
  if (!Write(item, *uid, request)) return false;
  if (Items().size() > 1 && !stored_.differs && !request.besideOthers && !MergesEdits()) {
    const auto own = Read(item, *uid);
    // Notes what this row has written itself. If B reaches the first item, the second fails and
    // the user then enters C, the B found in the first is not taken for an entry of others.
    if (!isAmong(replaceable_, own)) replaceable_.push_back(own);
  }
  return true;
}

void CInfoItem::ConfirmClearingAll() {
  if (!stored_.differs || !ClearsAll()) return;
  const auto question = CXString::formatted(moduleString(info::Text::kAskClearDifferent), field_.displayName,
                                            static_cast<int32_t>(Items().size()));
  // Without anybody to ask, the answer is no, and the differing values stay.
  const bool agreed = !contents_.SavesUnasked() &&
                      dlgShowDialog2(kDlgIconQuestion, question, kDlgYes, kDlgNo, {}, {}, kDlgNo) == kDlgYes;
  if (!agreed) RevertDisplay();
}

bool CInfoItem::ConfirmReplacingAll() {
  if (Items().size() < 2) return true;
  if (contents_.SavesUnasked()) {
    // True after a revert means that nothing is left to refuse. The caller need not revert again.
    RevertDisplay();
    return true;
  }
  const CXString replace = moduleString(info::Text::kReplaceOthers);
  const auto question = CXString::formatted(moduleString(info::Text::kAskReplaceAll), field_.displayName,
                                            static_cast<int32_t>(Items().size()));
  return dlgShowDialog2(kDlgIconQuestion, question, &replace, kDlgCancel, {}, {}, kDlgCancel) == &replace;
}

bool CInfoItem::ReplacesOtherValues() const {
  // Stops at the first item whose value differs from the edit. Items without a value do not count,
  // since filling them replaces nothing.
  return IsModified() && !MergesEdits() && std::ranges::any_of(Items().ids(), [this](const tRecordRec& id) {
           const auto item = Items().fetch(id);
           const auto uid = item ? GetItemFieldUID(item->catalog()) : std::nullopt;
           const auto value = uid ? Read(*item, *uid) : std::nullopt;
           return value && !IsAsEdited(value);
         });
}

void CInfoItem::ForgetDecisions() {
  toldEntries_.clear();
  replaceable_.clear();
  left_.clear();
}

bool CInfoItem::IsFilledBy(const CPrefsFieldDef& entry) const {
  GUID uid;
  int32_t type = 0;
  // The type must match in any case. After that the same displayed name is enough, so a template
  // made for another catalog can fill its namesake here.
  return entry.getFieldID(&uid) && entry.getFieldType(&type) && BaseType{type} == field_.type &&
         (uid == field_.uid || contents_.GetFieldName(uid) == field_.displayName);
}

void CInfoItem::ApplyTemplate(const CPrefsFieldDef& entry) {
  if (readOnly_ || !IsFilledBy(entry)) return;
  // Must come before the question, because ReplacesOtherValues compares the items with what is now
  // in the editor.
  TakeTemplateValue(entry);
  // A template also fills fields that nobody is looking at. About different texts the save asks.
  if (stored_.differs && !JoinsTexts() && ReplacesOtherValues() && !ConfirmReplacingAll()) {
    RevertDisplay();
  }
}

// ---- Place and focus

int32_t CInfoItem::OneLineEditorHeight() const { return field_.font.lineHeight() + kEditorFrame; }

// Four lines of 15 give 70, and SetEditor makes that a row of 76.
int32_t CInfoItem::TextEditorHeight() const { return field_.lines * field_.font.lineHeight() + kEditorFrame; }

ZT_S_PaneInfo CInfoItem::FirstPlace(int32_t height) const { return {0, 0, Width(), height}; }

// Takes the height of the editor, without the padding that the row adds above and below. Null
// leaves a row with its label alone.
void CInfoItem::SetEditor(ZT_Pane* editor, int32_t height) {
  editor_ = editor;
  SetSize({Width(), height + 2 * kRowPadding});
  // Puts the editor below the row in the chain of commanders, which IsTargetInside climbs.
  if (auto* commander = dynamic_cast<ZT_M_Commander*>(editor)) commander->SetSuperCommander(this);
  if (editor && editor->GetPlatformWindow()) gui::setAccessibleName(*editor->GetPlatformWindow(), field_.displayName);
  if (editor && field_.color) editor->AttachTextTrait(newTraitFor(field_.font, *field_.color));
}

void CInfoItem::LayoutControls(int32_t top, int32_t width, int32_t labelWidth) {
  SetLocation({0, top}, true);
  // The new label width is stored before the comparison can end, so that drawing and printing use
  // it. A row that has merely moved skips the rest.
  const bool sameWidths = std::exchange(labelWidth_, labelWidth) == labelWidth && width == Width();
  if (sameWidths) return;
  SetSize({width, Height()});
  // With a width of 400 and labels of 120 the editor reaches from 120 to 392. In a narrow view it
  // keeps a width of at least 8.
  PlaceEditor({labelWidth, kRowPadding, std::max(width - kMargin, labelWidth + kMargin), Height() - kRowPadding});
  DoRefresh();
}

void CInfoItem::PlaceEditor(const ZT_Rect& area) {
  if (editor_) editor_->SetPortBoundsRect(area, true);
}

void CInfoItem::OnDrawSelf(ZT_Region&) {
  gui::Port& port = *GetCanvas()->GetPlatformPort();
  const gui::PortStateGuard state(port);
  port.state().font = field_.font;
  // The colour for mandatory fields wins over the field's own.
  port.state().textColor =
      mandatory_ ? theme::hintOn(theme::face(), kMandatoryColor) : field_.color.value_or(theme::text());
  port.state().textBackground = gui::TextBackground::kTransparent;
  // The height of one line keeps the name beside the first line of a taller editor.
  port.drawText({kMargin, kRowPadding, labelWidth_ - kRowPadding, kRowPadding + OneLineEditorHeight()},
                (mandatory_ ? field_.displayName + u'*' : field_.displayName).view(),
                {.singleLine = true, .centerVertically = true, .endEllipsis = true});
}

bool CInfoItem::IsTargetInside() const {
  // Starts at the current target itself, so the row also counts when it is the target.
  for (const ZT_M_Commander* target = GetSafeCurrentTarget(); target; target = target->GetSafeSuperCommander()) {
    if (target == this) return true;
  }
  return false;
}

bool CInfoItem::CanBecomeTarget() {
  // Without an editor the cast gives null, and the later conditions are not reached.
  return dynamic_cast<ZT_M_Commander*>(editor_) && editor_->IsVisible() && editor_->IsEnabled();
}

void CInfoItem::SetTargetSelf() {
  if (CanBecomeTarget()) SwitchTarget(dynamic_cast<ZT_M_Commander*>(editor_));
}

// ---- Printing

int32_t CInfoItem::PrintValueHeight(int32_t width) const {
  // Must measure with the same text and format that PrintValue draws with, or the value would not
  // fit the area reserved for it.
  return field_.font.measure(withLineFeeds(PrintText()).view(), width, kWrapped).height;
}

void CInfoItem::PrintValue(gui::Port& port, const gui::Rect& area) const {
  port.drawText(area, withLineFeeds(PrintText()).view(), kWrapped);
}

int32_t CInfoItem::PrintHeight(int32_t width) const {
  // On a width of 500 with labels of 120 the value is measured for 380. A value 45 high gives 53,
  // and an empty one still gets the height of its label.
  return std::max(PrintValueHeight(width - labelWidth_), field_.font.lineHeight()) + kPrintGap;
}

void CInfoItem::PrintItem(gui::Port& port, const gui::Rect& area) const {
  // Restores the port's font and colours, so that the next row does not inherit them.
  const gui::PortStateGuard state(port);
  port.state().font = field_.font;
  // Paper takes black rather than the theme's text colour, which may be meant for a dark
  // background.
  port.state().textColor = field_.color.value_or(gui::kBlack);
  port.state().textBackground = gui::TextBackground::kTransparent;
  port.drawText({area.left, area.top, area.left + labelWidth_ - kMargin, area.bottom}, field_.displayName.view(),
                {.singleLine = true, .endEllipsis = true});
  // Starts at the same label width that PrintHeight has subtracted, which keeps the line breaks as
  // measured.
  PrintValue(port, {area.left + labelWidth_, area.top, area.right, area.bottom});
}
