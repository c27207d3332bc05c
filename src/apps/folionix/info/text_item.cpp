// The row of a text, a number or a date.
#include <algorithm>

#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/item_kinds.h"
#include "apps/folionix/info/texts.h"
#include "apps/folionix/info/value_text.h"
#include "base/error/error.h"
#include "base/resources/module_resources.h"
#include "cataloging/run/record_templates.h"
#include "cataloging/tag/value_conversion.h"
#include "framework/graphics/theme.h"
#include "framework/text/multi_line_field.h"
#include "services/preferences/field_list.h"
#include "ui/dialogs/generic_dialogs.h"

namespace info {
namespace {

using cataloging::linesWithout;
using cataloging::TextFill;

/// Beyond it every key takes noticeably long.
constexpr uint32_t kLongestEditable = 200'000;
constexpr int32_t kNoLimit = 0;

CXString joined(const CXString& first, const CXString& second, char16_t between = u'\r') {
  return first.isEmpty() || second.isEmpty() ? first + second : first + between + second;
}

/// Return and Escape are the window's keys. They change neither the text nor the selection.
template <class Field>
class RowField : public Field {
 public:
  using Field::Field;

 private:
  bool InputKeystroke(uint16_t code, int32_t keyData) override {
    return !this->IgnoreKey(code) && Field::InputKeystroke(code, keyData);
  }
};

/// May hold line breaks, but none is typed, and only keywords are pasted with theirs.
class OneLineField final : public RowField<ZT_TextField_MultiLine> {
 public:
  OneLineField(CInfoItem& row, const ZT_S_PaneInfo& place)
      : RowField(&row, &row, place, false, false), holdsLines_(row.GetField().uid == record_field_uid::kKeywords) {
    if (!holdsLines_) static_cast<gui::TextWidget&>(*GetPlatformWindow()).pasteAsOneLine();
  }

  CXString TextToPaste() const override {
    return holdsLines_ ? RowField::TextToPaste() : ZT_TextField_SingleLine::TextToPaste();
  }

 private:
  bool IgnoreKey(uint16_t code) override { return code == gui::kKeyReturn || code == gui::kKeyEscape; }

  const bool holdsLines_;
};

class TextItem final : public CInfoItem {
 public:
  TextItem(CInfoContents& contents, const tViewFieldInfo& field) : CInfoItem(contents, field) {
    const ZT_S_PaneInfo place = FirstPlace(TextEditorHeight());
    // Even on one line a text needs the larger editor, since it may hold line breaks.
    if (field.lines > 1) {
      lines_ = new RowField<ZT_TextField_MultiLine>(this, this, place, false, false);
    } else if (field.type == BaseType::kString) {
      lines_ = new OneLineField(*this, place);
    }
    if (lines_) lines_->SetInfoItemNumberOfLines(field.lines);
    text_ = lines_;
    if (!text_) text_ = new RowField<ZT_TextField_SingleLine>(this, this, place);
    text_->SetUseBackgroundColor(true);
    // What doesn't fit would be dropped from a pasted text without a word.
    text_->SetMaxTextLength(kNoLimit);
    Widget().wrapLines(field.lines > 1);
    SetEditor(text_, TextEditorHeight());
  }

  bool IsModified() const override { return Entered() != storedText_ || IsEmptied(); }
  bool IsEmpty() const override { return Entered().trimmed().isEmpty(); }

  bool JoinsTexts() const override { return field_.type == BaseType::kString; }
  std::optional<SaveMode> OwnSaveMode() const override {
    return stored_.differs && added_ && added_->first == Entered() ? std::optional(added_->second) : std::nullopt;
  }

  void ForgetValue() override {
    CInfoItem::ForgetValue();
    joined_.clear();
    hasOldHistory_ = true;
  }

  void RevertDisplay() override {
    CXString text;
    if (stored_.value && !stored_.differs) {
      text = IsReadOnly() ? roundedValueString(field_, *stored_.value) : GetFieldValueString(field_, *stored_.value);
    }
    isCut_ = text.length() > kLongestEditable;
    if (isCut_) text = text.substring(0, kLongestEditable);
    ShowAccess();
    // Setting the same text again would take the caret away from someone who goes on typing after a save. Nothing of
    // other items' texts may be brought back.
    if (std::exchange(hasOldHistory_, false) || text != Entered() || IsEmptied()) SetText(text);
    storedText_ = Entered();
    Widget().setPrompt(Prompt());
  }

  bool ClearsAll() const override { return IsEmpty(); }

  bool CheckValue() override {
    if (IsEmpty() || parseFieldValue(field_, Entered())) return true;
    if (!contents_.SavesUnasked()) {
      contents_.FocusRow(*this);
      const CXString question = CXString::formatted(moduleString(Complaint()), field_.displayName);
      if (dlgShowDialog2(kDlgIconQuestion, question, kDlgYes, kDlgNo, {}, {}, kDlgYes) != kDlgYes) return false;
    }
    RevertDisplay();
    return true;
  }

  /// The comparison that follows may take long, and the user goes on typing meanwhile.
  void OnSaved(SaveMode mode) override {
    const bool isJoined = stored_.differs && JoinsTexts() && mode != SaveMode::kReplace;
    CInfoItem::ForgetValue();
    joined_.clear();
    const bool allHaveIt = std::ranges::all_of(
        Items().catalogs(), [this](const auto& catalog) { return GetItemFieldUID(*catalog).has_value(); });
    const auto first = isJoined || !allHaveIt ? std::nullopt : Items().fetch(Items().ids().front());
    if (!first) return;
    const auto value = Read(*first, *GetItemFieldUID(first->catalog()));
    if ((MergesEdits() || LeavesSome()) && (value ? DescribeValue(*value) : CXString()) != Entered()) return;
    stored_ = {.items = Items().size(), .value = value};
    RevertDisplay();
  }

 private:
  bool StaysWhileCompared() const override { return true; }
  /// A second line would be out of sight in a field of one.
  char16_t Separator() const { return field_.lines == 1 && field_.uid != record_field_uid::kKeywords ? u' ' : u'\r'; }
  CXString Joined(const CXString& first, const CXString& second) const { return joined(first, second, Separator()); }
  /// The text without what stands after or before it. Nothing when it stands elsewhere.
  std::optional<CXString> Without(const CXString& own, bool after, const CXString& text) const {
    if (text == own) return CXString();
    if (after && text.endsWith(CXString(Separator()) + own)) return text.substring(0, text.length() - own.length() - 1);
    if (!after && text.startsWith(own + Separator())) return text.substring(own.length() + 1);
    return std::nullopt;
  }
  /// Without what a save that was cut short has added, since the user may have corrected it in between.
  CXString WithoutJoined(const CXString& text) const {
    for (const auto& [own, after] : joined_) {
      if (const auto rest = Without(own, after, text)) return *rest;
    }
    return text;
  }
  CXString Entered() const { return text_->GetTextAsString_Unicode(); }
  /// Texts that differ are shown as none, so only an edit tells that the user wants them gone.
  bool IsEmptied() const { return stored_.differs && Entered().isEmpty() && Widget().canUndo(); }
  gui::TextWidget& Widget() const { return static_cast<gui::TextWidget&>(*text_->GetPlatformWindow()); }

  CXString Prompt() const {
    if (stored_.differs) return moduleString(Text::kValuesDiffer);
    const bool takesKeywords = field_.uid == record_field_uid::kKeywords && !IsReadOnly();
    return takesKeywords ? moduleString(Text::kKeywordsPrompt) : CXString();
  }

  void SetText(const CXString& text) {
    text_->SetText_Unicode(text);
    AdaptScrollBar();
  }

  void AdaptScrollBar() {
    if (lines_ && field_.lines > 1) lines_->AdaptEditFieldScrollbar();
  }

  Text Complaint() const {
    if (field_.type == BaseType::kDate) return Text::kBadDateAndTime;
    if (field_.interpretation == kDateOnly) return Text::kBadDate;
    return field_.interpretation == kTimeOnly ? Text::kBadTime : Text::kBadNumber;
  }

  std::optional<FieldValue> Read(const ShownItem& item, const GUID& uid) const override {
    auto value = CInfoItem::Read(item, uid);
    const auto* text = value ? std::get_if<CXString>(&*value) : nullptr;
    if (text && text->isEmpty()) value.reset();
    return value;
  }

  bool Write(const ShownItem& item, const GUID& uid, const SaveRequest& request) override {
    CXString entered = Entered();
    if (field_.type != BaseType::kString) {
      return item.write(uid, IsEmpty() ? std::nullopt : parseFieldValue(field_, entered));
    }
    if (stored_.differs && ClearsAll()) return item.write(uid, std::nullopt);
    auto old = std::get<CXString>(Read(item, uid).value_or(CXString()));
    const bool areKeywords = field_.uid == record_field_uid::kKeywords;
    if ((!stored_.differs && !request.besideOthers) || request.mode == SaveMode::kReplace) {
      if (areKeywords && !stored_.differs) entered = cataloging::linesWithEdits(old, storedText_, entered);
      return item.write(uid, entered.isEmpty() ? std::nullopt : std::optional<FieldValue>(entered));
    }
    if (areKeywords) entered = linesWithout(entered, old);
    const bool after = request.mode == SaveMode::kAfter;
    // Nobody wants the name in the field a second time, which some of the items had already.
    if (entered.isEmpty() || Without(entered, after, old)) return true;
    if (request.repeated && !areKeywords) old = WithoutJoined(old);
    const std::pair own(entered, after);
    if (!areKeywords && std::ranges::count(joined_, own) == 0) joined_.push_back(own);
    return item.write(uid, after ? Joined(old, entered) : Joined(entered, old));
  }

  bool MergesEdits() const override { return field_.uid == record_field_uid::kKeywords; }

  CXString FilledWith(const CXString& text, TextFill fill) const {
    if (field_.uid == record_field_uid::kKeywords) return cataloging::filledKeywords(Entered(), text, fill);
    if (fill == TextFill::kReplace) return text;
    const bool after = fill == TextFill::kAppend;
    // The same template may be chosen again by mistake.
    if (Without(text, after, Entered())) return Entered();
    return after ? Joined(Entered(), text) : Joined(text, Entered());
  }

  void TakeTemplateValue(const CPrefsFieldDef& entry) override {
    if (isCut_) return;
    CXString text;
    tFillMode mode{};
    int32_t narrow = 0;
    int64_t wide = 0;
    double real = 0;
    if (field_.type == BaseType::kString && entry.getStringValue(&text, &mode)) {
      const auto fill = static_cast<TextFill>(mode);
      const SaveMode side = fill == TextFill::kPrepend ? SaveMode::kBefore : SaveMode::kAfter;
      const bool isAddition = fill != TextFill::kReplace && stored_.differs && (!IsModified() || OwnSaveMode() == side);
      SetText(FilledWith(text, fill));
      added_.reset();
      if (isAddition) added_.emplace(Entered(), side);
    } else if (field_.type == BaseType::kReal && entry.getRealValue(&real)) {
      SetText(GetFieldValueString(field_, real));
    } else if (field_.type == BaseType::kInt64 && entry.getLong64Value(&wide)) {
      SetText(GetFieldValueString(field_, wide));
    } else if (entry.getLongValue(&narrow)) {
      const bool isDate = field_.type == BaseType::kDate;
      SetText(GetFieldValueString(field_, isDate ? FieldValue(DateValue{static_cast<uint32_t>(narrow)}) : narrow));
    }
  }

  void ShowAccess() override {
    const bool readOnly = IsReadOnly() || isCut_;
    text_->SetReadOnly(readOnly);
    text_->SetBackgroundColor(readOnly ? theme::face() : theme::list(), true);
  }

  void PlaceEditor(const ZT_Rect& area) override {
    CInfoItem::PlaceEditor(area);
    AdaptScrollBar();
  }

  void SetTargetSelf() override {
    CInfoItem::SetTargetSelf();
    text_->SelectAll();
  }

  CXString PrintText() const override { return Entered(); }

  ZT_TextField_SingleLine* text_ = nullptr;
  ZT_TextField_MultiLine* lines_ = nullptr;
  CXString storedText_;
  /// What templates add to each of different texts, and on which side, until somebody edits it.
  std::optional<std::pair<CXString, SaveMode>> added_;
  /// What has been put after or before other texts since the items were shown or saved.
  std::vector<std::pair<CXString, bool>> joined_;
  /// The editor holds only the beginning of the value, which must not be saved over the whole.
  bool isCut_ = false;
  /// What can be undone belongs to the items that were shown before.
  bool hasOldHistory_ = false;
};

}  // namespace

CInfoItem* makeTextItem(CInfoContents& contents, const tViewFieldInfo& field) { return new TextItem(contents, field); }

}  // namespace info
