// Whether the user wants a collection sorted again after a find.
#pragma once

#include <cstdint>
#include <optional>

class CPictaraSession;

struct SortingPreferences {
  static constexpr int32_t kDefaultMaximumRecords = 1000;

  /// The defaults without a session. Nothing when the session cannot give its preferences.
  static std::optional<SortingPreferences> of(CPictaraSession* session);

  bool keepSorting = true;
  int32_t maximumRecords = kDefaultMaximumRecords;
};
