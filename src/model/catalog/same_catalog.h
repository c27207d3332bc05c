#pragma once

struct ICatalog;

/// Each opening of a served catalog makes another object for it. False for a null one.
bool isSameCatalog(ICatalog* a, ICatalog* b);
