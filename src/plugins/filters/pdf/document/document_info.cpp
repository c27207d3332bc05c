#include "base/text/code_page.h"
#include "base/text/utf8.h"
#include "plugins/filters/pdf/document/pdf_reader.h"
#include "plugins/filters/pdf/text/annotations.h"
#include "plugins/filters/pdf/text/content_reader.h"
#include "plugins/filters/pdf/text/encodings.h"

namespace {

/// Ghostscript gives one also to documents without a title.
void removeMadeUpTitle(CPDFDoc::Bytes& packet) {
  constexpr std::string_view kProgram = "Ghostscript";
  constexpr std::string_view kTitle = ">Untitled</rdf:li></rdf:Alt></dc:title>";
  const auto found = std::ranges::search(packet, kTitle);
  if (found.empty() || std::ranges::search(packet, kProgram).empty()) return;
  packet.erase(found.begin() + 1, found.begin() + static_cast<ptrdiff_t>(kTitle.find('<')));
}

}  // namespace

CTypeSpecificRec CPDFReader::GetDocumentInfo() {
  CTypeSpecificRec record{.version = version(), .pageCount = GetPageCount(), .isEncrypted = isEncrypted()};
  ReadInfo(record);
  CollectFonts(record);
  ReadCatalogExtras(record);
  return record;
}

CXString CPDFReader::textOf(const PdfValue& value) {
  const PdfValue text = resolve(value);
  return text.string() ? pdf_text::decodeTextString(*text.string()) : CXString();
}

void CPDFReader::ReadInfo(CTypeSpecificRec& record) {
  const PdfDictionary info = resolveDictionary(trailer().info);
  record.creator = textOf(info["Creator"]);
  record.author = textOf(info["Author"]);
  record.producer = textOf(info["Producer"]);
  record.keywords = textOf(info["Keywords"]);
  record.title = textOf(info["Title"]);
  record.subject = textOf(info["Subject"]);
}

void CPDFReader::CollectFonts(CTypeSpecificRec& record) {
  FontNames fonts(*this);
  for (uint32_t i = 0; i < GetPageCount() && spendWork(1); ++i) {
    fonts.addFrom(inheritedValue(page(i), "Resources"));
    for (const Appearance& appearance : readAppearances(*this, pageDictionary(i))) {
      fonts.addFrom(appearance.form.dictionary()["Resources"]);
    }
  }
  for (const std::string& name : fonts.all()) {
    record.fonts.push_back(text::isValidUtf8(name) ? text::fromUtf8(name) : text::fromForeign(name));
  }
}

void CPDFReader::ReadCatalogExtras(CTypeSpecificRec& record) {
  const PdfDictionary catalog = resolveDictionary(trailer().root);
  if (catalog["JT"].reference()) ReadJobTicket(resolveDictionary(catalog["JT"]), record);
  // A script that lies elsewhere is known by the number of its object.
  const PdfValue& script = catalog["JavaScript"];
  record.javaScript = script.reference() ? script.reference().number : script.number().value_or(-1);
  if (catalog["URI"].reference()) record.baseURI = textOf(resolveDictionary(catalog["URI"])["Base"]);
}

void CPDFReader::ReadJobTicket(const PdfDictionary& ticket, CTypeSpecificRec& record) {
  const auto version = resolve(ticket["V"]).number();
  if (!version) return;
  record.jobTicketVersion = *version;
  record.jobTicketManager = textInside(ticket["A"], "JTM");
  record.auditComment = textInside(ticket["A"], "C");
  record.jobName = textInside(ticket["Cn"], "JN");
}

CXString CPDFReader::textInside(const PdfValue& value, const char* key) {
  const PdfValue found = resolve(value);
  if (!found.array()) return textOf(resolveDictionary(found)[key]);
  CXString text;
  for (const PdfValue& item : *found.array()) {
    const PdfDictionary dictionary = resolveDictionary(item);
    if (dictionary.contains(key)) text = textOf(dictionary[key]);
  }
  return text;
}

CXString CPDFReader::GetText(bool groupBySize, uint32_t maximumBytes) {
  TextCollector text(groupBySize, maximumBytes);
  TextReading reading{*this, text};
  for (uint32_t i = 0; i < GetPageCount() && !text.isFull() && spendWork(1); ++i) {
    text.breakLine();
    readPageText(i, reading);
  }
  return text.result();
}

void CPDFReader::readPageText(uint32_t index, TextReading& reading) {
  const PdfDictionary dictionary = pageDictionary(index);
  const PdfValue resources = inheritedValue(page(index), "Resources");
  const PdfValue contents = resolve(dictionary["Contents"]);
  ContentReader content(reading, resources);
  for (const PdfValue& stream : contents.array() ? *contents.array() : PdfArray{dictionary["Contents"]}) {
    if (const auto instructions = ReadIndirectStream(stream)) content.RunContent(*instructions);
  }
  for (const Appearance& appearance : readAppearances(*this, dictionary)) {
    ContentReader(reading, resources, appearance.toPage).showForm(appearance.form);
  }
  for (const auto& [text, box] : readUndrawnValues(*this, dictionary)) {
    constexpr double kUsualSize = 12;
    const PageMatrix start{kUsualSize, 0, 0, kUsualSize, box.left, box.bottom};
    reading.text.breakLine();
    reading.text.add({text, start, {box.right, box.bottom}, true});
  }
}

std::optional<CPDFDoc::Bytes> CPDFReader::GetDocumentMetadata() {
  constexpr uint64_t kWorkPerByte = 16;  // For the tree that is made of it.
  const auto metadata = GoToObject(resolveDictionary(trailer().root)["Metadata"].reference());
  auto packet = metadata && metadata->dictionary()["Subtype"].isName("XML") ? ReadStream(*metadata) : std::nullopt;
  if (!packet || !spendWork(kWorkPerByte * packet->size())) return std::nullopt;
  if (textOf(resolveDictionary(trailer().info)["Title"]).isEmpty()) removeMadeUpTitle(*packet);
  return packet;
}
