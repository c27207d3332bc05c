// The sets that a new installation starts with. docs/settings.md describes them.
#pragma once

struct IOptionsMgr;

/// Adds them to a local store for each kind that has no shared set, as when its file has been set aside as damaged.
/// Fails only when the store cannot be read: sets that cannot be saved still serve this process.
bool installDefaultSets(IOptionsMgr* manager);
