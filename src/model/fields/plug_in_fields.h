// Gives a new catalog fields for what plug-ins read. They have the plug-ins' own IDs, so the values arrive by
// themselves. A plug-in that reads something new adds a row to the table, and a name to Strings.plug_in_fields.xml.
#pragma once

#include "platform/com/guid.h"

struct ICatalog;

/// Passes over those that the catalog has.
bool addPlugInFields(ICatalog* catalog);

bool isPlugInField(const GUID& field);

/// Whether the field is one of these that most records have no value for: all but the title, which users type too.
bool isSeldomFilled(const GUID& field);
