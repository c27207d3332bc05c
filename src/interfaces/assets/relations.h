// How two assets can be related. Records and plug-ins store these.
#pragma once

#include "platform/com/unknown.h"

/// One lies inside the other: a file in a folder, a picture in a document.
inline constexpr GUID kContainmentRelation = "7C41D1B0-4650-11D2-8F00-0000C0E166DC"_guid;
/// One refers to the other.
inline constexpr GUID kDefaultXRefRelation = "7C41D1B1-4650-11D2-8F00-0000C0E166DC"_guid;
/// One is a version of the other that was made from it.
inline constexpr GUID kVariantRelation = "6FE3B22C-390E-44B3-99E5-DF25DE94893B"_guid;
/// Either can stand for the other.
inline constexpr GUID kAlternateRelation = "9ED0887F-40E8-4091-A91C-DE356C869251"_guid;
