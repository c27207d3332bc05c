#include "services/triggers/trigger_list.h"

#include "base/time/time_value.h"
#include "base/values/pack_access.h"
#include "services/classes_error.h"
#include "services/pack/ref_pack.h"
#include "services/triggers/trigger_manager.h"
#include "services/utilities/pack_comparison.h"

using namespace trigger_key;

namespace {

bool putIfGiven(IPack* record, FourCC key, IPack* part) { return !part || packs::put(record, key, part); }

CInterfacePtr<IPack> optionalPart(IPack* record, FourCC key) {
  return packs::has(record, key) ? packs::getPack(record, key) : rpkNewRec();
}

}  // namespace

CTriggerList::CTriggerList(IPack* triggers, CXString userID, bool mayChangeForeignTriggers)
    : triggers_(triggers), mayChangeForeignTriggers_(mayChangeForeignTriggers), userID_(std::move(userID)) {}

bool CTriggerList::getTriggerList(IPack** triggers) const { return SUCCEEDED(triggers_.handOut(triggers)); }

bool CTriggerList::installTrigger(IPack* trigger, uint32_t* key) {
  if (!triggers_) return false;
  *key = oiuCurrentTime();
  while (packs::has(triggers_, *key)) ++*key;
  return packs::put(triggers_, *key, trigger);
}

bool CTriggerList::installTrigger(IPack* info, TriggerEvent event, IPack* conditionData, const GUID& actionClass,
                                  IPack* actionData, uint32_t* key) {
  const auto condition = packs::record(kEvent, event);
  const auto action = packs::record(kAction, actionClass);
  const auto trigger = newRecordPack();
  return condition && action && trigger && putIfGiven(condition, kConditionData, conditionData) &&
         putIfGiven(action, kActionData, actionData) && putIfGiven(trigger, kInfo, info) &&
         packs::put(trigger, kCondition, condition, kAction, action) && installTrigger(trigger, key);
}

bool CTriggerList::saveTrigger(uint32_t key, IPack* trigger) {
  bool allowed = true;
  if (!triggers_ || (packs::has(triggers_, key) && !mayChange(key, &allowed))) return false;
  if (!allowed) return fail(ClassesError::kForeignTrigger);
  return packs::put(triggers_, key, trigger);
}

bool CTriggerList::findTrigger(IPack* trigger, uint32_t* key) {
  if (!assureFastCopy()) return false;
  FourCC candidate = 0;
  for (int32_t index = 0; SUCCEEDED(triggers_->recGetKeyAt(index, &candidate)); ++index) {
    if (!isSameRecordPack(packs::getPack(triggers_, candidate), trigger)) continue;
    *key = candidate;
    return true;
  }
  return false;
}

bool CTriggerList::removeTrigger(uint32_t key, bool* removed) {
  *removed = false;
  if (!triggers_) return false;
  if (!packs::has(triggers_, key)) return true;
  bool allowed = false;
  if (!mayChange(key, &allowed)) return false;
  *removed = allowed && SUCCEEDED(triggers_->recDeleteItem(key));
  return *removed == allowed;
}

bool CTriggerList::removeTrigger(IPack* trigger, bool* removed) {
  *removed = false;
  uint32_t key = 0;
  return triggers_ && (!findTrigger(trigger, &key) || removeTrigger(key, removed));
}

bool CTriggerList::removeForeignTriggers() {
  if (mayChangeForeignTriggers_) return true;
  if (!assureFastCopy()) return false;
  for (int32_t index = packs::count(triggers_) - 1; index >= 0; --index) {
    FourCC key = 0;
    bool own = false;
    if (FAILED(triggers_->recGetKeyAt(index, &key)) || !mayChange(key, &own)) return false;
    if (!own && FAILED(triggers_->listDeleteItem(index))) return false;
  }
  return true;
}

bool CTriggerList::isOwner(IPack* info, bool* owner) const {
  const auto ownerID = packs::find<CXString>(info, kOwner);
  *owner = ownerID == userID_;
  return ownerID.has_value();
}

void CTriggerList::process(CTriggerConditionChecker* checker) {
  if (!assureFastCopy()) return;
  FourCC key = 0;
  for (int32_t index = 0; SUCCEEDED(triggers_->recGetKeyAt(index, &key)); ++index) {
    if (!processTrigger(packs::getPack(triggers_, key), checker)) return;
  }
}

bool CTriggerList::processTrigger(IPack* trigger, CTriggerConditionChecker* checker) const {
  const auto condition = packs::findPack(trigger, kCondition);
  const auto event = packs::find<TriggerEvent>(condition, kEvent);
  const auto conditionData = optionalPart(condition, kConditionData);
  if (!event || !conditionData) return false;
  const auto eventInfo = checker->check(*event, conditionData);
  if (!eventInfo) return true;

  const auto info = optionalPart(trigger, kInfo);
  const auto action = packs::findPack(trigger, kAction);
  const auto actionClass = packs::find<GUID>(action, kAction);
  const auto actionData = optionalPart(action, kActionData);
  if (!info || !actionClass || !actionData || !packs::put(info, kInitiatingUser, userID_)) return false;
  CTriggerManager::getInstance()->runAction(info, *event, conditionData, *actionClass, actionData, eventInfo);
  return true;
}

bool CTriggerList::assureFastCopy() {
  if (triggers_.as<IRefPack>()) return true;
  triggers_ = rpkClonePack(triggers_);
  return triggers_ != nullptr;
}

bool CTriggerList::mayChange(uint32_t key, bool* allowed) const {
  *allowed = true;
  return mayChangeForeignTriggers_ || isOwner(packs::findPack(packs::findPack(triggers_, key), kInfo), allowed);
}
