/*
 * Two listeners draw on the style declarations of both formats. One gathers distinct font
 * families, from a part's declarations or, failing these, from its styles. The other collects page
 * layouts by name and the master pages that refer to them, and joins the two only when asked for
 * the size, so their order in the part doesn't matter.
 */
#include "plugins/stores/opendocument/document/styles.h"

#include "plugins/stores/opendocument/document/values.h"

namespace {

constexpr size_t kSection = 2;  ///< The root's children.

bool isOneOf(std::string_view name, std::string_view current, std::string_view old) {
  return name == current || name == old;
}

}  // namespace

void FontListener::startElement(const ElementPath& path, const ElementAttributes& attributes) {
  const std::string_view name = path.name();
  if (path.depth() == 1) {
    // The root's start resets what belongs to one part. The fonts found so far stay, so one that
    // both styles and content name is listed once.
    declaresFonts_ = hasDeclared_ = false;
    ofStyles_.clear();
  } else if (path.depth() == kSection) {
    declaresFonts_ |= isOneOf(name, "font-face-decls", "font-decls");
  } else if (path.depth() == kSection + 1 && isOneOf(name, "font-face", "font-decl") &&
             isOneOf(path.parent(), "font-face-decls", "font-decls")) {
    if (attributes.has("font-family")) add(attributes["font-family"]);
  } else if (path.depth() > kSection && isOneOf(name, "text-properties", "properties") && !declaresFonts_ &&
             ofStyles_.size() < kMostKept && isOneOf(path[kSection - 1], "styles", "automatic-styles") &&
             attributes.has("font-family")) {
    // Held back until the root closes, since declarations may still follow and would make these
    // superfluous.
    ofStyles_.push_back(attributes["font-family"]);
  }
}

void FontListener::endElement(const ElementPath& path) {
  // Set at the end of the declaring section rather than at its start; otherwise the walk could
  // stop after the first font.
  if (path.depth() == kSection) hasDeclared_ |= declaresFonts_;
  if (path.depth() != 1 || declaresFonts_) return;
  std::ranges::for_each(ofStyles_, [this](const CXString& each) { add(each); });
}

void FontListener::add(const CXString& family) {
  CXString name = family;
  // Without the quotes, 'Times New Roman' and Times New Roman count as the same family.
  name.replaceAllSubstrings(u"'", u"");
  if (known_.size() < kMostKept && known_.insert(name).second) odfListAppend(fonts_, name);
}

void PageSizeListener::startElement(const ElementPath& path, const ElementAttributes& attributes) {
  if (path.depth() <= kSection || layouts_.size() == kMostKept) return;
  const std::string_view name = path.name();
  if (path[kSection - 1] == "automatic-styles") {
    if (path.depth() == kSection + 1 && isOneOf(name, "page-layout", "page-master")) {
      layouts_.push_back({attributes["name"]});
    } else if (path.depth() == kSection + 2 && isOneOf(path.parent(), "page-layout", "page-master") &&
               isOneOf(name, "page-layout-properties", "properties") && !layouts_.back().size) {
      // The last layout is the open parent, which was added when it started. Only its first
      // properties element counts.
      layouts_.back().size = {odfParseLength(attributes["page-width"]), odfParseLength(attributes["page-height"])};
    }
  } else if (path.depth() == kSection + 1 && path.parent() == "master-styles" && name == "master-page") {
    const CXString layout = attributes[attributes.has("page-layout-name") ? "page-layout-name" : "page-master-name"];
    const CXString page = attributes["name"];
    if (!firstLayout_) firstLayout_ = layout;
    // A page named Default or Standard takes precedence wherever it stands. If the first page uses
    // layout "pm2" and Standard uses "pm1", the size is that of "pm1".
    if (!standardLayout_ && (page == u"Default" || page == u"Standard")) standardLayout_ = layout;
  }
}

PageSizeListener::Size PageSizeListener::size() const {
  const auto& wanted = standardLayout_ ? standardLayout_ : firstLayout_;
  const auto found = wanted ? std::ranges::find(layouts_, *wanted, &Layout::name) : layouts_.end();
  // A layout that is missing or states no size gives 0 by 0.
  return found == layouts_.end() ? Size() : found->size.value_or(Size());
}
