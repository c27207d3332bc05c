// The class ids of this plug-in.
#pragma once

#include "platform/com/guid.h"

inline constexpr CLSID CLSID_OpenDocumentStore = "07543674-B509-4634-9C5B-462225219A1F"_guid;
inline constexpr CLSID CLSID_OpenDocumentFilter = "998B426A-1C66-40B4-9BB5-88C0F17B6BA2"_guid;
