// Helpers for reading the XML descriptions of dialogs, menus and string lists. No state.
#pragma once

#include "interfaces/dom/dom.h"

/// The element after `current`; without one the first in `parent`; without either the first in the document element.
/// Null at the end. The document keeps the element alive: no reference is handed out.
IDOMElement* getNextDOMElement(IDOMDocument* document, IDOMNode* parent, IDOMElement* current,
                               CXString* name = nullptr);

/// The node's value and those of the text nodes that follow it directly; `trim` cuts white space off both ends.
bool getNodeValue_withAllSiblings(IDOMNode* first, CXString* text, bool trim);

/// The text of the first "title" element that is not meant for another platform; empty when there is none.
bool rsrcFindDialogTitle(IDOMDocument* document, CXString* title);
