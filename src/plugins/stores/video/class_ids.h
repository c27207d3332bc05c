// The class ids of this plug-in.
#pragma once

#include "platform/com/guid.h"

// COM finds each class by its id alone, so a changed id would break existing registrations.
inline constexpr CLSID CLSID_MPEGFilter = "6F279423-AFD7-11D4-B6C4-0080AD7830A1"_guid;
inline constexpr CLSID CLSID_MPEGAssetStore = "393EB20F-1BCD-40BD-9813-FB7A28090B12"_guid;
inline constexpr CLSID CLSID_VideoAssetProcessor = "6F165126-0DAD-4CF3-9451-E40C51ACD728"_guid;
