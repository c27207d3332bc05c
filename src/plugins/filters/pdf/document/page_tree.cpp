#include <cmath>

#include "plugins/filters/pdf/document/pdf_doc.h"

namespace {

constexpr int32_t kDeepestTree = 100;

}  // namespace

bool CPDFDoc::LoadPageTree() {
  const auto catalog = GoToObject(trailer_.root);
  std::set<uint32_t> visited;
  return catalog && catalog->dictionary()["Pages"].reference() &&
         WalkPageTree(catalog->dictionary()["Pages"].reference(), 0, visited);
}

bool CPDFDoc::WalkPageTree(PDFReference node, int32_t depth, std::set<uint32_t>& visited) {
  // The file may list pages that it lacks.
  if (xref_[node.number].kind == CXRefEntry::Kind::kFree) return true;
  const auto object = GoToObject(node);
  if (!object || depth > kDeepestTree) return false;
  if (!object->dictionary().contains("Kids")) {
    pages_.push_back(node);
    return true;
  }
  if (!visited.insert(node.number).second) return false;
  const PdfValue kids = resolve(object->dictionary()["Kids"]);
  return kids.array() && std::ranges::all_of(*kids.array(), [&](const PdfValue& kid) {
           return WalkPageTree(kid.reference(), depth + 1, visited);
         });
}

void CPDFDoc::climb(PDFReference page, const std::function<bool(const PdfDictionary&)>& visit) {
  const auto own = GoToObject(page);
  if (!own || !visit(own->dictionary())) return;
  PDFReference parent = own->dictionary()["Parent"].reference();
  for (int32_t depth = 0; parent && depth <= kDeepestTree; ++depth) {
    const PdfDictionary& node = nodeAbove(parent);
    if (!visit(node)) return;
    parent = node["Parent"].reference();
  }
}

/// Many pages share these, and a node may list thousands of pages.
const PdfDictionary& CPDFDoc::nodeAbove(PDFReference node) {
  constexpr uint64_t kMostKept = 32 << 20;  // By the work of reading them, which grows with their size.
  if (const auto known = nodes_.find(node); known != nodes_.end()) return known->second.dictionary();
  if (nodesKept_ > kMostKept) {
    nodes_.clear();
    nodesKept_ = 0;
  }
  const uint64_t workBefore = work_.left();
  PdfObject object = GoToObject(node).value_or(PdfObject());
  nodesKept_ += workBefore - work_.left();
  return nodes_.emplace(node, std::move(object)).first->second.dictionary();
}

PdfValue CPDFDoc::inheritedValue(PDFReference page, std::string_view key) {
  PdfValue found;
  climb(page, [&](const PdfDictionary& node) {
    found = resolve(node[key]);
    return found.isNull();
  });
  return found;
}

std::optional<CPDFInheritableInfo> CPDFDoc::GetInheritedPageInfo(PDFReference page) {
  constexpr int64_t kQuarter = 90;
  CPDFInheritableInfo info;
  bool isSound = true;
  const auto readBox = [&](const PdfDictionary& node, const char* key, std::optional<CPDFRect>& box) {
    if (box || !node.contains(key)) return;
    box = resolveBox(node[key]);
    isSound &= box.has_value();
  };
  climb(page, [&](const PdfDictionary& node) {
    readBox(node, "MediaBox", info.mediaBox);
    readBox(node, "CropBox", info.cropBox);
    if (!info.quarterTurns && node.contains("Rotate")) {
      const auto angle = resolve(node["Rotate"]).integer();
      isSound &= angle && *angle % kQuarter == 0;
      info.quarterTurns = static_cast<int32_t>((angle.value_or(0) / kQuarter % 4 + 4) % 4);
    }
    return isSound && !(info.mediaBox && info.cropBox && info.quarterTurns);
  });
  return isSound && info.mediaBox ? std::optional(info) : std::nullopt;
}
