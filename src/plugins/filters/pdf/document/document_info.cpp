#include "plugins/filters/pdf/document/pdf_reader.h"
#include "plugins/filters/pdf/text/content_reader.h"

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
  FontRegistry fonts(*this);
  for (uint32_t i = 0; i < GetPageCount() && spendWork(1); ++i) fonts.SetPage(page(i));
  for (const std::string& name : fonts.names()) record.fonts.push_back(CXString(name));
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

std::optional<CXString> CPDFReader::GetText(bool groupBySize, uint32_t maximumBytes) {
  TextCollector text(groupBySize, maximumBytes);
  ContentReader reader(*this, text);
  for (uint32_t i = 0; i < GetPageCount() && !text.isFull(); ++i) {
    if (!spendWork(1)) return std::nullopt;
    reader.SetPage(page(i));
    const PdfDictionary dictionary = pageDictionary(i);
    const PdfValue contents = resolve(dictionary["Contents"]);
    const PdfArray streams = contents.array() ? *contents.array() : PdfArray{dictionary["Contents"]};
    for (const PdfValue& stream : streams) {
      if (!stream.reference()) continue;
      const auto content = ReadIndirectStream(stream);
      if (!content || !reader.RunContent(*content)) return std::nullopt;
    }
  }
  return text.result();
}

std::optional<CPDFDoc::Bytes> CPDFReader::GetDocumentMetadata() {
  constexpr uint64_t kWorkPerByte = 16;  // For the tree that is made of it.
  const auto metadata = GoToObject(resolveDictionary(trailer().root)["Metadata"].reference());
  auto packet = metadata && metadata->dictionary()["Subtype"].isName("XML") ? ReadStream(*metadata) : std::nullopt;
  return packet && spendWork(kWorkPerByte * packet->size()) ? std::move(packet) : std::nullopt;
}
