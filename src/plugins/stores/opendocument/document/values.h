// The values in the XML of documents, and the lists and links that are made of them. No state.
#pragma once

#include <optional>

#include "plugins/stores/opendocument/document/document.h"

/// The moment of "2006-12-07T10:20:30" as local time. None before 1970, or for a text that is no date.
std::optional<uint32_t> odfParseDate(const CXString& text);
/// Rounded; 0 for a text without digits.
int32_t odfParseCount(const CXString& text);
/// In inches; 0 for an unknown unit.
double odfParseLength(const CXString& text);

void odfListAppend(CXString& list, const CXString& item);

/// Escapes are UTF-8. What is no escape stays as it is.
CXString odfPercentDecode(const CXString& link);
/// Turns a link of the older format into one of today's: without "#" inside the package, and with "../" beside it.
CXString odfNormalizeHref(const CXString& link);
/// The path of a link that leads out of the package at `package`. Other links stay as they are.
CXString odfResolveHref(const CXString& package, const CXString& link);
