// The dialogs that name and delete saved queries. Main thread only.
#pragma once

#include "apps/folionix/find/saved_queries.h"

class ZT_Window;

/// False for a cancel. `name` comes in as the proposal.
bool RunSaveQueryDialog(ZT_Window* owner, const finding::SavedQueries& queries, CXString* name, bool* shared);
/// Deletes the queries that the user chooses.
void RunChooseQueryDialog(ZT_Window* owner, const finding::SavedQueries& queries);
