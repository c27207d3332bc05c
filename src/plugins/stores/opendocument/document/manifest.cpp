/*
 * Tells which kind of document a package holds by walking its manifest once. A signature check and
 * a cache keyed by the file's state come before the manifest member is opened, so repeated
 * questions stay cheap. The listener picks a media type and notes whether there is content, and
 * the type is looked up by its suffix in one of two tables. Each failure ends in kNone.
 */
#include "plugins/stores/opendocument/document/manifest.h"

#include "base/error/error.h"
#include "interfaces/assets/zip_assets.h"
#include "plugins/sdk/filter/filter_helpers.h"
#include "plugins/sdk/store/known_files.h"
#include "plugins/stores/opendocument/document/part.h"

namespace {

using enum tODFDocumentKind;

struct MediaType {
  std::string_view name;
  tODFDocumentKind kind;
};

constexpr std::string_view kCurrent = "application/vnd.oasis.opendocument.";
// Names are what follows the prefix and are compared whole, so "text" does not catch "text-master"
// and the order of the rows doesn't matter.
constexpr MediaType kCurrentTypes[] = {
    {"text", kText},
    {"text-template", kTextTemplate},
    {"text-master", kTextMaster},
    {"graphics", kDrawing},
    {"graphics-template", kDrawingTemplate},
    {"presentation", kPresentation},
    {"presentation-template", kPresentationTemplate},
    {"spreadsheet", kSpreadsheet},
    {"spreadsheet-template", kSpreadsheetTemplate},
    {"formula", kFormula},
    {"base", kDatabase},
};
constexpr std::string_view kOld = "application/vnd.sun.xml.";
constexpr MediaType kOldTypes[] = {
    {"base", kDatabase},       {"writer", kOldText},          {"writer.global", kOldTextMaster},
    {"calc", kOldSpreadsheet}, {"impress", kOldPresentation}, {"draw", kOldDrawing},
    {"math", kOldFormula},
};

tODFDocumentKind find(std::span<const MediaType> types, std::string_view name) {
  const auto found = std::ranges::find(types, name, &MediaType::name);
  return found == types.end() ? kNone : found->kind;
}

class ManifestListener final : public PartListener {
 public:
  // A known media type alone is not enough: without an entry for content.xml the answer is kNone.
  tODFDocumentKind kind() const { return hasContent_ ? kind_ : kNone; }

  void startElement(const ElementPath& path, const ElementAttributes& attributes) override {
    constexpr size_t kEntry = 2;
    if (path.depth() != kEntry) return;
    // The first entry with a known type decides. An entry of another type maps to kNone and leaves
    // the search open for the next one.
    if (kind_ == kNone) kind_ = odfKindFromMediaType(attributes["media-type"].toUtf8());
    hasContent_ |= attributes["full-path"] == u"content.xml";
  }

 private:
  tODFDocumentKind kind_ = kNone;
  bool hasContent_ = false;
};

}  // namespace

// For "application/vnd.sun.xml.writer" the old prefix is cut off, and "writer" gives kOldText.
tODFDocumentKind odfKindFromMediaType(std::string_view mediaType) {
  if (mediaType.starts_with(kCurrent)) return find(kCurrentTypes, mediaType.substr(kCurrent.size()));
  if (mediaType.starts_with(kOld)) return find(kOldTypes, mediaType.substr(kOld.size()));
  return kNone;
}

bool odfIsZipPackage(IAssetAccess* asset) { return filter::startsWith(asset, "PK\x03\x04"); }

tODFDocumentKind odfReadManifest(IAssetAccess* package, IODFAssetStore* store) {
  // The host asks several times about each file.
  static KnownFiles<tODFDocumentKind> known;
  const ErrorSilencer silence;
  if (!store || !odfIsZipPackage(package)) return kNone;
  const std::string state = fileStateOf(package);
  if (const auto kind = known.find(state)) return *kind;
  CInterfacePtr<IAssetAccess> manifest;
  ManifestListener listener;
  if (FAILED(store->GetManifestMember(package, manifest.out())) || !odfReadPart(manifest, "manifest", {&listener})) {
    return kNone;
  }
  // A readable manifest is remembered even when it gives kNone. One that could not be read has
  // returned above, so the next call tries again.
  known.add(state, listener.kind());
  return listener.kind();
}
