#include "services/preferences/sorting_preferences.h"

#include "model/session/pictara_session.h"
#include "services/preferences/application_preferences.h"
#include "services/preferences/preferences.h"

std::optional<SortingPreferences> SortingPreferences::of(CPictaraSession* session) {
  if (!session) return SortingPreferences();
  CRefPtr<CPreferences> all;
  CRefPtr<CApplicationPreferences> application;
  if (!session->getPreferences(all.out()) || !all->getApplicationPreferences(application.out()) || !application) {
    return std::nullopt;
  }
  return SortingPreferences{application->getSearchKeepSortingPersistant(),
                            application->getSearchMaxRecordsForSorting()};
}
