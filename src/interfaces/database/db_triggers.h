// The triggers that a catalog keeps for itself, for all its records and for all its categories.
// Every call acts for the calling thread's current user. Safe to call from any thread.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

struct IPack;

enum class CatalogTriggerKind : int32_t { kCatalog = 2, kRecords = 4, kCategories = 6 };

struct IDatabaseTriggers : IUnknown {
  static constexpr IID kIID = "BBFF4071-218E-465E-A70B-0D4FD2F13F36"_guid;

  virtual HRESULT installTrigger(CatalogTriggerKind kind, IPack* trigger, int32_t* key) = 0;
  /// Finding nothing to remove is no failure.
  virtual HRESULT removeTrigger(CatalogTriggerKind kind, IPack* trigger) = 0;
  virtual HRESULT removeTriggerByKey(CatalogTriggerKind kind, int32_t key) = 0;
  /// The user's own, or all for a trigger administrator.
  virtual HRESULT getTriggers(CatalogTriggerKind kind, IPack** triggers) = 0;
  /// For running them: needs no user.
  virtual HRESULT getAllTriggers(CatalogTriggerKind kind, IPack** triggers) = 0;
  virtual HRESULT saveTrigger(CatalogTriggerKind kind, int32_t key, IPack* trigger) = 0;
};
