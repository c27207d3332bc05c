// How two assets can be related. Records and plug-ins store these.
#pragma once

#include "platform/com/unknown.h"

/// One lies inside the other: a file in a folder, a picture in a document.
inline constexpr GUID kContainmentRelation = "7C41D1B0-4650-11D2-8F00-0000C0E166DC"_guid;
/// One refers to the other.
inline constexpr GUID kDefaultXRefRelation = "7C41D1B1-4650-11D2-8F00-0000C0E166DC"_guid;
