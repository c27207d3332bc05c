// The items that a field's description shares with its stored properties pack, where they have other keys.
#pragma once

#include "platform/com/guid.h"

struct IPack;

/// Gives the description the stored items, and defaults for those that are missing.
bool describeFieldSettings(IPack* stored, const GUID& field, IPack* description);
/// Makes the stored items those of the description, removing the ones that it lacks.
bool mergeFieldSettings(IPack* description, IPack* stored);
