// The sets that a new installation starts with. docs/settings.md describes them.
#pragma once

struct IOptionsMgr;

/// Adds them to the shared sets of a local store that has no shared asset handling set. Sets of the same name stay.
bool installDefaultSets(IOptionsMgr* manager);
