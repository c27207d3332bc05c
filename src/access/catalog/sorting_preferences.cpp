#include "access/catalog/sorting_preferences.h"

std::optional<SortingPreferences> SortingPreferences::of(CPictaraSession* /*session*/) { return SortingPreferences(); }
