// Turns the labels of menus and controls into plain text, in place. No state.
#pragma once

#include "base/text/cxstring.h"

/// Removes every "&" and the shortcut text, and with `cutEllipsis` everything from "..." on.
void StripUIString(CXString& label, bool cutEllipsis);
/// Removes the first access key of the form "(&O)".
void StripBracketShortcutUIString(CXString& label);
/// Removes the first "&" that marks an access key; "&&" stays.
void RemoveFirstAmpersandPrefix(CXString& label);
inline void StripMacUIString(CXString&) {}
