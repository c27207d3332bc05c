// The triggers of single records, managed for the calling thread's user. Safe to call from any thread.
// `user` may be null: a table of this process does not read it.
#pragma once

#include "platform/com/unknown.h"

struct IPack;
struct IUserInfo;

struct IRecordTriggers : IUnknown {
  static constexpr IID kIID = "462D5F49-A427-4D99-909F-26358F364BB0"_guid;

  /// For a user who may change nothing in the catalog, the changes succeed without effect.
  virtual HRESULT installTrigger(IUserInfo* user, int32_t recordID, IPack* trigger, int32_t* key) = 0;
  virtual HRESULT removeTrigger(IUserInfo* user, int32_t recordID, IPack* trigger) = 0;
  virtual HRESULT removeTriggerByKey(IUserInfo* user, int32_t recordID, int32_t key) = 0;
  /// The user's own, or all of them for a trigger administrator.
  virtual HRESULT getTriggers(IUserInfo* user, int32_t recordID, IPack** triggers) = 0;
};

struct IRecordTriggers2 : IUnknown {
  static constexpr IID kIID = "6FEE275C-44AE-4A75-B3BE-A9CA07399579"_guid;

  /// Only a trigger administrator may replace another user's trigger.
  virtual HRESULT saveTrigger(IUserInfo* user, int32_t recordID, int32_t key, IPack* trigger) = 0;
};
