/*
 * Assembles the record of a document from its metadata, styles and content, in that order. One
 * font listener hears both styles and content, while the objects of the styles are gathered apart
 * and joined behind those of the content. Damaged metadata or styles give up the whole record;
 * damaged content only leaves it without text and references, and not marked as whole.
 */
#include "plugins/stores/opendocument/document/reader.h"

#include "base/error/error.h"
#include "interfaces/assets/zip_assets.h"
#include "platform/com/interface_ptr.h"
#include "plugins/sdk/store/known_files.h"
#include "plugins/stores/opendocument/document/meta.h"
#include "plugins/stores/opendocument/document/objects.h"
#include "plugins/stores/opendocument/document/styles.h"
#include "plugins/stores/opendocument/document/text.h"
#include "plugins/stores/opendocument/document/values.h"

namespace {

/// The files outside of the package, one a line.
CXString referencesIn(const CODFObjectList& objects, const CXString& package) {
  CXString references;
  for (const CODFObject& object : objects) {
    // "Pictures/a.png" is a member of the package and is left out; "../logo.png" is resolved
    // against the package's path and listed.
    const bool isInside = object.reference.startsWith(u"Pictures/") || object.reference.startsWith(u"./");
    if (!isInside) odfListAppend(references, odfResolveHref(package, object.reference));
  }
  return references;
}

}  // namespace

std::optional<tODFDocumentRec> odfReadDocument(IAssetAccess* package, IODFAssetStore* store,
                                               const OdfReading& reading) {
  const ErrorSilencer silence;
  const std::string state = fileStateOf(package);
  tODFDocumentRec document;
  // Any part may be missing: formulas and databases have no styles.
  CInterfacePtr<IAssetAccess> part;
  const bool hasMeta = SUCCEEDED(store->GetMetaMember(package, part.out()));
  if (hasMeta && !odfReadMeta(part, document)) return std::nullopt;

  FontListener fonts;
  PageSizeListener page;
  CODFObjectList ofStyles;
  // This listener counts as needed, so the styles are read to their end even when the fonts are
  // already known.
  ObjectListener styleObjects(reading.kind, ofStyles);
  const bool hasStyles = SUCCEEDED(store->GetStylesMember(package, part.out()));
  if (hasStyles && !odfReadPart(part, "document-styles", {&fonts, &page, &styleObjects})) return std::nullopt;
  document.pageWidth = page.size().width;
  document.pageHeight = page.size().height;

  if (reading.kind != tODFDocumentKind::kDatabase && SUCCEEDED(store->GetContentMember(package, part.out()))) {
    const auto objects = std::make_shared<CODFObjectList>();
    // When no references are wanted, this listener doesn't keep the walk going, and its list may
    // remain incomplete.
    ObjectListener contentObjects(reading.kind, *objects, reading.collectsReferences);
    TextListener text(reading.textLimit);
    if (odfReadPart(part, "document-content", {&fonts, &text, &contentObjects})) {
      document.text = text.takeText();
      document.isWhole = hasMeta;
      std::ranges::for_each(ofStyles, [&](const CODFObject& each) { objects->append(each); });
      if (reading.collectsReferences) document.references = referencesIn(*objects, reading.path);
      // Only a list that has heard the root's end is shared, because odfCollectPackageObjects
      // returns a cached list as the complete one. The objects of the styles must have been added
      // by now.
      if (contentObjects.hasHeardAll()) odfKeepPackageObjects(state, objects);
    }
  }
  // Set outside of the block above, so the fonts of the styles are kept when there is no content
  // to read.
  document.fonts = fonts.fonts();
  return document;
}
