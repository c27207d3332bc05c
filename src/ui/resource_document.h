// Reading the XML descriptions of dialogs and menus, in the language in force. No state.
#pragma once

#include <optional>

#include "base/resources/resource_strings.h"
#include "base/xml/xml_nodes.h"

namespace ui {

/// The number of the title in the string list of a dialog or a menu.
inline constexpr int32_t kTitleString = -1;

/// Empty, with an error that names the file, when it is missing, damaged, or not of `type` (if one is given).
CInterfacePtr<IDOMDocument> readResourceDocument(const CXString& fileName, const osFileSpec& module,
                                                 const CXString& type = {});
CInterfacePtr<IDOMElement> rootOf(IDOMDocument* document);

/// The list "<name>.Strings"; empty when there is none.
CResourceStrings readOwnStrings(const CXString& name, const osFileSpec& module);
/// The list's string of that number, or else the text with which the element (which may be null) begins.
CXString textFor(const CResourceStrings& strings, int32_t number, IDOMElement* element);

std::optional<CXString> attributeOf(IDOMElement* element, const CXString& name);
/// The decimal number with which the attribute begins, or 0; `fallback` when it is absent.
int32_t numberOf(IDOMElement* element, const CXString& name, int32_t fallback = 0);
bool flagOf(IDOMElement* element, const CXString& name, bool fallback = false);
bool isForThisPlatform(IDOMElement* element);

}  // namespace ui
