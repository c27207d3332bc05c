// Remembers which fields of a module feed a catalog field, until a field of that layout changes or its catalog closes.
// Safe to call from any thread.
#pragma once

#include "base/containers/list_of.h"
#include "platform/com/guid.h"

struct ICatalog;
struct ITableLayout;

/// False, with `moduleFields` empty, when the answer is not cached.
bool getCachedFieldLinks(CListOf<GUID>& moduleFields, ITableLayout* layout, const GUID& catalogField,
                         const CLSID& module);

/// An empty answer is remembered too. Those for the categories field never are, since its changes are not announced.
bool cacheFieldLinks(ITableLayout* layout, const GUID& catalogField, ICatalog* catalog, const CLSID& module,
                     const CListOf<GUID>& moduleFields);
