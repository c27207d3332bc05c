/*
 * Fills the descriptive fields of a record while the metadata part is being parsed. Character data
 * is gathered for one element at a time and stored at its end through a table that maps local
 * names to members, whereas the counts come from the attributes of a single element. Fields that
 * the part doesn't mention keep their value.
 */
#include "plugins/stores/opendocument/document/meta.h"

#include "plugins/stores/opendocument/document/part.h"
#include "plugins/stores/opendocument/document/values.h"

namespace {

constexpr std::pair<std::string_view, CXString tODFDocumentRec::*> kTexts[] = {
    {"generator", &tODFDocumentRec::generator},
    {"title", &tODFDocumentRec::title},
    {"description", &tODFDocumentRec::description},
    {"subject", &tODFDocumentRec::subject},
    {"initial-creator", &tODFDocumentRec::initialCreator},
    {"creation-date", &tODFDocumentRec::creationDate},
    {"creator", &tODFDocumentRec::creator},
    {"date", &tODFDocumentRec::modificationDate},
    {"print-date", &tODFDocumentRec::printDate},
};

constexpr std::pair<std::string_view, std::optional<int32_t> tODFDocumentRec::*> kCounts[] = {
    {"page-count", &tODFDocumentRec::pageCount},
    {"paragraph-count", &tODFDocumentRec::paragraphCount},
    {"word-count", &tODFDocumentRec::wordCount},
    {"character-count", &tODFDocumentRec::characterCount},
};

class MetaListener final : public PartListener {
 public:
  explicit MetaListener(tODFDocumentRec& document) : document_(document) {}

  bool found() const { return found_; }

  void startElement(const ElementPath& path, const ElementAttributes& attributes) override {
    // Nothing clears the text when an element ends, so this keeps one statement's text out of the
    // next.
    text_.clear();
    found_ |= path.depth() == kMeta && path.name() == "meta";
    if (!isStatement(path) || path.name() != "document-statistic") return;
    for (const auto& [name, count] : kCounts) {
      // An absent attribute leaves the count empty, which differs from a stated zero.
      if (attributes.has(name)) document_.*count = odfParseCount(attributes[name]);
    }
  }

  void characters(const ElementPath& path, std::string_view text) override {
    if (isStatement(path)) text_ += text;
  }

  void endElement(const ElementPath& path) override {
    if (!isStatement(path)) return;
    const CXString text = xml::toSystemText(text_);
    if (path.name() == "keyword") odfListAppend(document_.keywords, text);
    for (const auto& [name, member] : kTexts) {
      // Of repeated elements the last one with text wins; an empty one doesn't wipe out an earlier
      // value. Keywords add up instead.
      if (path.name() == name && !text.isEmpty()) document_.*member = text;
    }
  }

 private:
  static constexpr size_t kMeta = 2;

  /// The older format has its keywords in an element of their own.
  static bool isStatement(const ElementPath& path) {
    // In meta/title the title has depth 3 and nothing is subtracted. In meta/keywords/keyword the
    // keyword has depth 4, less 1 for its wrapper, so both arrive at 3. The depth is compared
    // first, which makes sure that the level indexed next exists.
    const size_t depth = path.depth() - (path.parent() == "keywords");
    return depth == kMeta + 1 && path[kMeta - 1] == "meta";
  }

  tODFDocumentRec& document_;
  std::string text_;
  bool found_ = false;
};

}  // namespace

// Fields are written during the walk, so the record may be partly filled when this returns false.
bool odfReadMeta(IAssetAccess* part, tODFDocumentRec& document) {
  constexpr uint64_t kLargestMeta = 16 << 20;
  MetaListener listener(document);
  return odfReadPart(part, "document-meta", {&listener}, kLargestMeta) && listener.found();
}
