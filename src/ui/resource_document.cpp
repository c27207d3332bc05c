/*
 * Loads an XML resource in the module's default language and reads texts, numbers and flags from
 * its elements. Callers get a document that has a root, or null and one error that names the file.
 * Texts come from the string list first and from the element only when the list has none.
 */
#include "ui/resource_document.h"

#include <algorithm>
#include <cstdlib>

#include "base/language/language.h"
#include "base/resources/resource_files.h"
#include "base/resources/resource_xml.h"
#include "ui/ui_error.h"

namespace ui {

CInterfacePtr<IDOMDocument> readResourceDocument(const CXString& fileName, const osFileSpec& module,
                                                 const CXString& type) {
  const uint8_t language = uiuGetModuleDefaultLanguage();
  CInterfacePtr<IDOMDocument> document;
  {
    const ErrorSilencer silent;
    const bool ofType = convertFileToDOMDocument(fileName, module, language, type, document.out());
    // Without a type the answer of the conversion does not count, and a root is enough.
    if ((ofType || type.isEmpty()) && rootOf(document)) return document;
  }
  // Stands outside the block because the silencer must be gone before the error is reported.
  reportError(findResourceFile(fileName, module, language) ? UIError::kResourceDamaged : UIError::kResourceMissing,
              fileName);
  return nullptr;
}

CInterfacePtr<IDOMElement> rootOf(IDOMDocument* document) {
  // Not documentElement, which knows only a root that a document type has declared.
  CInterfacePtr<IDOMElement> root;
  if (document) xmlGetFirstElement(document, root.out());
  return root;
}

CResourceStrings readOwnStrings(const CXString& name, const osFileSpec& module) {
  const ErrorSilencer silent;
  const tRsrcFileRec list{name + u".Strings", module};
  return {&list, uiuGetModuleDefaultLanguage()};
}

CXString textFor(const CResourceStrings& strings, int32_t number, IDOMElement* element) {
  CXString text;
  if (strings.loadString(number, &text)) {
    // A backslash followed by n in the list stands for a line break.
    text.replaceAllSubstrings(u"\\n", u"\r");
    return text;
  }
  text.clear();
  const auto first = xml::firstChild(element);
  // An element that begins with a comment has no text, even if some follows.
  if (first && xml::typeOf(first) != DOMNodeType::kComment) getNodeValue_withAllSiblings(first, &text, true);
  text.AdaptToProduct();
  return text;
}

std::optional<CXString> attributeOf(IDOMElement* element, const CXString& name) {
  CXString value;
  return SUCCEEDED(element->getAttribute(name, &value)) ? std::optional(value) : std::nullopt;
}

int32_t numberOf(IDOMElement* element, const CXString& name, int32_t fallback) {
  const auto value = attributeOf(element, name);
  if (!value) return fallback;
  // "12px" gives 12, "px" gives 0 and "3000000000" is held at 2147483647.
  return static_cast<int32_t>(
      std::clamp<int64_t>(std::strtoll(value->getCharBuf(), nullptr, 10), INT32_MIN, INT32_MAX));
}

bool flagOf(IDOMElement* element, const CXString& name, bool fallback) {
  const auto value = attributeOf(element, name);
  // Only the exact word counts: "TRUE", "1" and an empty value are false even if the fallback is
  // true.
  return value ? *value == u"true" : fallback;
}

bool isForThisPlatform(IDOMElement* element) { return attributeOf(element, u"platform").value_or(u"win") == u"win"; }

}  // namespace ui
