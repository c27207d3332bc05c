#include "addins/page_sentry/common/document_notes.h"

#include <algorithm>
#include <array>

#include "addins/page_sentry/common/tag_file.h"
#include "addins/page_sentry/common/xfer_bytes.h"

using namespace page_host;

namespace {

/// The records that describe a linked file, from its own tag file. None when that says nothing of records.
std::optional<CTagPack> referencesTo(const std::u16string& linkedFile) {
  const auto tags = readTagFile(tagFilePath(linkedFile));
  const auto entries = tags ? tags->recGetItem("CMet"_tag) : std::nullopt;
  if (!entries) return std::nullopt;
  const CTagPack catalogs(*entries);
  if (!catalogs.isList() && !(catalogs.isRecord() && catalogs.items().empty())) return std::nullopt;
  CTagPack references = CTagPack::newList();
  for (const CTagPack::Item& entry : catalogs.items()) {
    const CTagPack catalog(entry);
    const auto name = catalog.recGetItem("CRef"_tag);
    const auto records = catalog.recGetItem("CRec"_tag);
    if (!name || name->data.empty() || !records) continue;
    const CTagPack recordIDs(*records);
    for (const CTagPack::Item& record : recordIDs.items()) {
      if (record.key == 0) continue;
      CTagPack reference = CTagPack::newRecord();
      reference.recPut("CRef"_tag, name->type, name->data);
      reference.recPutLong("RcID"_tag, static_cast<int32_t>(record.key));
      references.listAppendPack(reference);
    }
  }
  return references;
}

class DocumentNotes {
 public:
  DocumentNotes(IHost& host, const NotesScope& scope, const UIDRef& document)
      : host_(host), scope_(scope), database_(document.database), document_(document.instantiate()) {}

  CTagPack take() {
    noteLinks();
    noteFonts();
    if (scope_.isFull()) {
      noteText();
      if (auto* spreads = query<ISpreadList>(document_)) notePicture("SJPG"_tag, spreads->GetSpread(0));
    }
    notePages();
    if (auto* layers = query<ILayerList>(document_)) notes_.recPutLong("NLay"_tag, layers->GetCount());
    noteVersion();
    if (scope_.isFull()) noteXMP();
    return std::move(notes_);
  }

 private:
  void noteLinks() {
    CTagPack paths = CTagPack::newList();
    CTagPack links = CTagPack::newList();
    auto* list = query<ILinkList>(document_);
    for (int32_t index = 0; list && index < list->GetCount(); ++index) {
      auto* data = query<ILinkData>(list->GetLink(index).instantiate());
      if (!data) return;
      const std::u16string path = data->GetFullPath();
      paths.listAppendUString(path);
      const std::u16string file = toSystemPath(host_, scope_, path);
      const auto references = file.empty() ? std::nullopt : referencesTo(file);
      if (!references) continue;
      CTagPack link = CTagPack::newRecord();
      link.recPutUString("Name"_tag, data->GetName());
      link.recPutPack("Refs"_tag, *references);
      links.listAppendPack(link);
    }
    notes_.recPutPack("PLNK"_tag, paths);
    notes_.recPutPack("RLNK"_tag, links);
  }

  void noteFonts() {
    CTagPack fonts = CTagPack::newList();
    auto* list = query<IUsedFontList>(document_);
    for (int32_t index = 0; list && index < list->GetCount(); ++index) {
      auto* family = query<IFontFamily>(database_->Instantiate(list->GetFamily(index)));
      for (int32_t style = 0; family && style < list->GetStyleCount(index); ++style) {
        const std::u16string name = list->GetStyleName(index, style);
        fonts.listAppendUString(family->GetName() + (name.empty() ? u"" : u" ") + name);
      }
    }
    notes_.recPutPack("FONT"_tag, fonts);
  }

  void noteText() {
    std::u16string text;
    auto* stories = query<IStoryList>(document_);
    for (int32_t index = 0; stories && index < stories->GetCount(); ++index) {
      auto* story = query<ITextModel>(stories->GetStory(index).instantiate());
      for (int32_t range = 0; story && range < story->GetRangeCount(); ++range) {
        const std::u16string words = textOf(*story, story->GetRange(range));
        if (words.find_first_not_of(u"\t\n\r\x16\x17 ") == words.npos) continue;
        if (!text.empty()) text += u'\r';
        text += words;
      }
    }
    notes_.recPutUString("DTxt"_tag, text);
  }

  /// The last character of a range only ends it.
  static std::u16string textOf(ITextModel& story, std::pair<int32_t, int32_t> range) {
    constexpr char32_t kFirstPair = 0x10000;
    std::u16string text;
    for (int32_t position = range.first; position < range.first + range.second - 1; ++position) {
      const char32_t character = story.GetCharacter(position);
      if (character < kFirstPair) {
        text += static_cast<char16_t>(character);
      } else {
        text += static_cast<char16_t>(0xD800 + ((character - kFirstPair) >> 10));
        text += static_cast<char16_t>(0xDC00 + (character & 0x3FF));
      }
    }
    return text;
  }

  void notePages() {
    constexpr double kMargin = 1e-8;  ///< Sides that differ by less are equal.
    auto* pages = query<IPageList>(document_);
    if (!pages) return;
    double width = 0;
    double height = 0;
    notes_.recPutLong("NPag"_tag, pages->GetCount());
    for (int32_t index = 0; index < pages->GetCount(); ++index) {
      auto* page = query<IGeometry>(database_->Instantiate(pages->GetPage(index)));
      if (!page) continue;
      const PMRect box = page->GetBoundingBox();
      if (box.right - box.left > width + kMargin) width = box.right - box.left;
      if (box.bottom - box.top > height + kMargin) height = box.bottom - box.top;
    }
    if (width > 0 && height > 0) {
      notes_.recPutLong("Wid "_tag, static_cast<int32_t>(width + 1));
      notes_.recPutLong("Hei "_tag, static_cast<int32_t>(height + 1));
    }
    if (scope_.isFull() && pages->GetCount() > 0) notePicture("JPGP"_tag, pages->GetPage(0));
  }

  void notePicture(TagCode key, int32_t item) {
    constexpr int32_t kEncoding = 0;
    constexpr int32_t kQuality = 2;
    auto* snapshot = host_.NewSnapshot({database_, item}, scope_.snapshotArguments);
    CMyXferBytes jpeg;
    if (snapshot && snapshot->GetStatus() == 0 && snapshot->ExportImageToJPEG(&jpeg, kEncoding, kQuality) == 0) {
      notes_.recPut(key, "Byte"_tag, jpeg.bytes());
    }
  }

  void noteVersion() {
    const auto [major, minor] = database_->GetVersion();
    notes_.recPutLong("MajV"_tag, major);
    notes_.recPutLong("MinV"_tag, minor);
    const int32_t code = database_->GetCode();
    if (code >= 0 && code <= 2) notes_.recPutLong("Ord "_tag, code);
  }

  void noteXMP() {
    auto* metadata = query<IMetaData>(document_);
    CMyXferBytes packet;
    if (metadata && metadata->WriteXMP(&packet) == 1) notes_.recPut("XAPD"_tag, "Byte"_tag, packet.bytes());
  }

  IHost& host_;
  const NotesScope scope_;
  IDataBase* const database_;
  IObject* const document_;
  CTagPack notes_ = CTagPack::newRecord();
};

}  // namespace

std::u16string toSystemPath(IHost& host, const NotesScope& scope, const std::u16string& hostPath) {
  constexpr std::array kMessages = {"Invalid filename or volume name.", "FSMakeFSSpec() failed.",
                                    "Invalid path or filename.", "Invalid dirID.", "Problem with delimiter."};
  auto* converter =
      scope.hasPathConverter ? query<IPathConverter>(host.CreateObject(IPathConverter::kClassID)) : nullptr;
  if (!converter) return hostPath;
  std::u16string converted;
  const int32_t code = converter->Convert(hostPath, &converted);
  if (code == 0) return converted.empty() ? hostPath : converted;
  if (code > 0 && code <= std::ssize(kMessages)) host.ErrorAlert(kMessages[static_cast<size_t>(code - 1)]);
  return {};
}

void noteDocument(IHost& host, const NotesScope& scope, const UIDRef& document, const std::u16string& path) {
  if (path.empty() || !query<IDocument>(document.instantiate())) return;
  const std::u16string file = toSystemPath(host, scope, path);
  if (!file.empty()) writeTagFile(file, DocumentNotes(host, scope, document).take());
}
