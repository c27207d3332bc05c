// The dialogs that name, choose and delete saved queries. Main thread only.
#pragma once

#include "apps/folionix/find/saved_queries.h"

class ZT_Window;

/// False for a cancel. `name` comes in as the proposal.
bool RunSaveQueryDialog(ZT_Window* owner, const finding::SavedQueries& queries, CXString* name, bool* shared);

enum class QueryChoice { kLoad, kDelete };

/// False for a cancel. Deletes the queries that the user chooses, or gives the `name` of the one to load.
bool RunChooseQueryDialog(QueryChoice mode, ZT_Window* owner, const finding::SavedQueries& queries,
                          CXString* name = nullptr);
