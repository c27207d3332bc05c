// The saved record queries and query files at the end of the program's Find menu. Main thread only.
#pragma once

#include "apps/folionix/find/saved_queries.h"

class CCollectionWindow;
class CUI_Menu;

inline constexpr int32_t kFindMenuID = 150;

/// Lists the queries of the window's session anew. Without a window there are none.
void BuildFindQueryMenu(CUI_Menu* menu, const CCollectionWindow* window);
bool IsFindQueryCommand(int32_t command);
/// Runs the query of the menu's entry in the window.
bool HandleFindQueryMenu(int32_t command, CCollectionWindow* window);

/// Replaces the window's found records.
bool RunSavedQuery(CCollectionWindow* window, const finding::QueryText& query);
/// `window` may be null, which is reported.
bool RunQueryFile(CCollectionWindow* window, const CXString& path);
