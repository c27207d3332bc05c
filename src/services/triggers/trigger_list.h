// Works on a pack of triggers for one user, usually for the length of one call. One thread at a time.
//
// The pack is a record of triggers under their installation times. The list may replace it by a copy, so whoever has
// changed the list reads the pack back with `getTriggerList`.
#pragma once

#include "base/text/cxstring.h"
#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"

enum class TriggerEvent : FourCC {
  kCatalogSettingsChanged = "CSCh"_fcc,
  kRecordAdded = "RCAd"_fcc,
  kRecordDeleted = "RCDl"_fcc,
  kFieldValueChanged = "FVal"_fcc,
};

namespace trigger_key {
inline constexpr FourCC kInfo = "Info"_fcc;
inline constexpr FourCC kOwner = "Ownr"_fcc;
inline constexpr FourCC kInitiatingUser = "InUs"_fcc;

inline constexpr FourCC kCondition = "Cond"_fcc;
inline constexpr FourCC kEvent = "Type"_fcc;
inline constexpr FourCC kConditionData = "TypD"_fcc;
inline constexpr FourCC kAnyField = "DNUF"_fcc;
inline constexpr FourCC kWatchedField = "Fild"_fcc;

/// The action, and in it the id of its class.
inline constexpr FourCC kAction = "Actn"_fcc;
inline constexpr FourCC kActionData = "ActD"_fcc;
}  // namespace trigger_key

/// Stands for one event.
class CTriggerConditionChecker {
 public:
  /// What the action is told about the event; empty when the condition does not hold.
  virtual CInterfacePtr<IPack> check(TriggerEvent event, IPack* conditionData) = 0;

 protected:
  ~CTriggerConditionChecker() = default;
};

class CTriggerList {
 public:
  CTriggerList(IPack* triggers, CXString userID, bool mayChangeForeignTriggers);

  bool getTriggerList(IPack** triggers) const;

  /// `info` and the two data packs may be null.
  bool installTrigger(IPack* trigger, uint32_t* key);
  bool installTrigger(IPack* info, TriggerEvent event, IPack* conditionData, const GUID& actionClass, IPack* actionData,
                      uint32_t* key);
  /// Replaces or adds. Fails for a trigger that the user could not remove.
  bool saveTrigger(uint32_t key, IPack* trigger);
  bool findTrigger(IPack* trigger, uint32_t* key);

  /// A trigger that is missing or belongs to somebody else is no failure: it is just not removed.
  bool removeTrigger(uint32_t key, bool* removed);
  bool removeTrigger(IPack* trigger, bool* removed);
  /// Leaves what the user may see.
  bool removeForeignTriggers();

  /// False when `info` names no owner.
  bool isOwner(IPack* info, bool* owner) const;

  /// Runs the actions of the triggers whose conditions hold, in their order.
  void process(CTriggerConditionChecker* checker);

 private:
  bool assureFastCopy();
  bool mayChange(uint32_t key, bool* allowed) const;
  bool processTrigger(IPack* trigger, CTriggerConditionChecker* checker) const;

  CInterfacePtr<IPack> triggers_;
  bool mayChangeForeignTriggers_;
  CXString userID_;
};
