// The started library and its local session, for the tests of what hangs on a session's preferences.
#pragma once

#include <gmock/gmock.h>

#include "services/preferences/pack_lookup.h"
#include "services/preferences/preferences.h"
#include "tests/support/started_model.h"

class PreferencesSession : public StartedModel {
 public:
  PreferencesSession() {
    if (!session->getPreferences(preferences.out())) throw std::runtime_error("The session has no preferences.");
  }

  CRefPtr<CPreferences> preferences;
};

/// What a method hands out through its last argument.
template <class Result, class Object, class Method, class... Args>
CRefPtr<Result> made(const Object& object, Method method, const Args&... args) {
  CRefPtr<Result> result;
  if (!((*object).*method)(args..., result.out())) throw std::runtime_error("Nothing was handed out.");
  return result;
}

inline prefs::PackPtr listOf(std::initializer_list<prefs::PackPtr> items) {
  const auto list = newListPack();
  for (const auto& item : items) list->listAppendPack(item);
  return list;
}

#define EXPECT_REFUSED(call, error)                             \
  do {                                                          \
    EXPECT_FALSE(call);                                         \
    EXPECT_EQ(pendingErrorCode(), static_cast<int32_t>(error)); \
    uerIgnoreError();                                           \
  } while (false)
