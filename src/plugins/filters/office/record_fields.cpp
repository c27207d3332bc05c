#include "plugins/filters/office/record_fields.h"

#include "base/time/time_text.h"
#include "plugins/filters/office/field_ids.h"
#include "plugins/filters/office/flashpix_reader.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/filter/filter_module.h"
#include "plugins/sdk/filter/picture_fields.h"

namespace office {
namespace {

using namespace record_field_uid;
using namespace office_field_uid;
using enum BaseType;

enum Text : int32_t { kTrue = 400, kFalse = 401, kMinutes = 402, kOneMinute = 403, kFirstSecurity = 404 };

constexpr auto kTable = joinFields(filter::kPictureFields, std::to_array<tFieldInfoRec>({
                                                               {kTitle, kString, 300},
                                                               {kSubject, kString, 301},
                                                               {kAuthor, kString, 302},
                                                               {kKeywords, kString, 303},
                                                               {kComments, kString, 304},
                                                               {kTemplate, kString, 322},
                                                               {kLastSavedBy, kString, 305},
                                                               {kRevision, kString, 306},
                                                               {kEditingTime, kString, 323},
                                                               {kLastPrinted, kDate, 308},
                                                               {kCreated, kDate, 326},
                                                               {kLastSaved, kDate, 307},
                                                               {kPageCount, kInteger, 327},
                                                               {kWordCount, kInteger, 324},
                                                               {kCharacterCount, kInteger, 325},
                                                               {kSoftware, kString, 310},
                                                               {kSecurity, kString, 330},
                                                               {kCategory, kString, 328},
                                                               {kPresentationFormat, kString, 312},
                                                               {kLineCount, kInteger, 313},
                                                               {kParagraphCount, kInteger, 314},
                                                               {kSlideCount, kInteger, 315},
                                                               {kNoteCount, kInteger, 316},
                                                               {kHiddenSlideCount, kInteger, 317},
                                                               {kClipCount, kInteger, 318},
                                                               {kManager, kString, 319},
                                                               {kCompany, kString, 320},
                                                               {kLinksOutOfDate, kBool, 329},
                                                               {kPartTitles, kString, 331},
                                                               {kUserProperties, kString, 321},
                                                               {kDocumentText, kString, 332},
                                                               {kFootnotes, kString, 333},
                                                               {kEndnotes, kString, 334},
                                                               {kTextBoxes, kString, 335},
                                                               {kCommentText, kString, 336},
                                                               {kRelatedSubAssets, kData, 410},
                                                               {kSlideText, kString, 10013},
                                                               {kNotesText, kString, 10014},
                                                               {kFonts, kString, 10017},
                                                           }));

void setText(IAssetInformation* record, const GUID& field, const CXString& text) {
  CFilterModule::SetStringField(record, field, text);
}

void setCount(IAssetInformation* record, const GUID& field, std::optional<int32_t> count) {
  if (count && *count >= 0) record->setLong(field, *count);
}

void setTime(IAssetInformation* record, const GUID& field, std::optional<FileTime> time) {
  const auto seconds = time ? FileTimeToUnixSeconds(*time) : std::nullopt;
  if (seconds) record->setDate(field, *seconds);
}

/// One entry a line. Only what follows a comma is trimmed.
CXString SplitCommaList(const CXString& list) {
  std::u16string lines;
  bool trims = false;
  for (const char16_t c : list) {
    if (c == u',') {
      if (!trims) lines += u'\r';
      trims = true;
    } else if (!trims || std::u16string_view(u"\t\n\r ").find(c) == std::u16string_view::npos) {
      trims = false;
      lines += c;
    }
  }
  return lines;
}

CXString SecurityText(std::optional<int32_t> security) {
  constexpr int32_t kKnown[] = {0, 1, 2, 4, 8};
  const auto* known = std::ranges::find(kKnown, security.value_or(-1));
  if (known == std::end(kKnown)) return {};
  return plug_in::string(kFirstSecurity + static_cast<int32_t>(known - kKnown));
}

CXString editingTimeText(FileTime time) {
  constexpr uint64_t kUnitsPerMinute = 600'000'000;
  const auto minutes = static_cast<int32_t>(time.units / kUnitsPerMinute);
  return minutes == 1 ? plug_in::string(kOneMinute) : CXString::formatted(plug_in::string(kMinutes), minutes);
}

struct ValueText {
  CXString operator()(std::monostate) const { return {}; }
  CXString operator()(const CXString& text) const { return text; }
  CXString operator()(int32_t number) const { return CXString(number); }
  CXString operator()(bool truth) const { return plug_in::string(truth ? kTrue : kFalse); }
  CXString operator()(FileTime time) const {
    const auto seconds = FileTimeToUnixSeconds(time);
    return seconds ? oiuTimeToDateStr(*seconds) : CXString();
  }
};

}  // namespace

constinit const FieldTable kFields = kTable;

void StoreSummaryFields(const tSummaryInfo& info, IAssetInformation* record) {
  setText(record, kTitle, info.title);
  setText(record, kSubject, info.subject);
  setText(record, kAuthor, info.author);
  setText(record, kKeywords, SplitCommaList(info.keywords));
  setText(record, kComments, info.comments);
  setText(record, kTemplate, info.templateName);
  setText(record, kLastSavedBy, info.lastSavedBy);
  setText(record, kRevision, info.revision);
  if (info.editingTime) setText(record, kEditingTime, editingTimeText(*info.editingTime));
  setTime(record, kLastPrinted, info.lastPrinted);
  setTime(record, kCreated, info.created);
  setTime(record, kLastSaved, info.lastSaved);
  setCount(record, kPageCount, info.pageCount);
  setCount(record, kWordCount, info.wordCount);
  setCount(record, kCharacterCount, info.characterCount);
  setText(record, kSoftware, info.application);
  setText(record, kSecurity, SecurityText(info.security));
}

void StoreDocSummaryFields(const tDocSummaryInfo& info, IAssetInformation* record) {
  setText(record, kCategory, SplitCommaList(info.category));
  setText(record, kPresentationFormat, info.presentationFormat);
  setCount(record, kLineCount, info.lineCount);
  setCount(record, kParagraphCount, info.paragraphCount);
  setCount(record, kSlideCount, info.slideCount);
  setCount(record, kNoteCount, info.noteCount);
  setCount(record, kHiddenSlideCount, info.hiddenSlideCount);
  setCount(record, kClipCount, info.clipCount);
  setText(record, kPartTitles, info.partTitles);
  setText(record, kManager, info.manager);
  setText(record, kCompany, info.company);
  record->setBool(kLinksOutOfDate, info.linksOutOfDate);
}

void StoreUserPropertiesText(const std::vector<CUserProperty>& properties, IAssetInformation* record) {
  CXString text;
  for (const CUserProperty& property : properties) {
    if (!text.isEmpty()) text += u"\r\n";
    text += property.name + u" : " + std::visit(ValueText(), property.value);
  }
  setText(record, kUserProperties, text);
}

void StoreFlashPixFields(const CStructStorage& document, IAssetInformation* record) {
  constexpr uint32_t kPixelsPerInch = 72;
  const auto size = ReadFlashPixSize(document);
  if (size) filter::storeMeasures(record, *size, {kPixelsPerInch}, color_mode::kColor);
}

}  // namespace office
