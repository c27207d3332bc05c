#include "services/triggers/trigger_manager.h"

#include "base/values/pack_access.h"

namespace {

constexpr FourCC kEventOfRequest = "CdTp"_fcc;

}  // namespace

CTriggerManager* CTriggerManager::getInstance() {
  static CTriggerManager instance;
  return &instance;
}

bool CTriggerManager::listActions(IPack* request, IPack** reply) {
  const auto actions = handler();
  if (!actions) return handlers::answerEmptyList(reply);
  const auto event = packs::get<TriggerEvent>(request, kEventOfRequest);
  return event && actions->listActions(*event, reply);
}

bool CTriggerManager::getActionClassName(IPack* request, IPack** reply) {
  return handlers::answerClassName(handler(), request, reply);
}

bool CTriggerManager::getActionClassData(IPack* request, IPack** reply) {
  return handlers::answerClassData(handler(), request, reply);
}

bool CTriggerManager::runAction(IPack* triggerInfo, TriggerEvent event, IPack* conditionData, const GUID& actionClass,
                                IPack* actionData, IPack* eventInfo) {
  const auto actions = handler();
  return !actions || actions->runAction(triggerInfo, event, conditionData, actionClass, actionData, eventInfo);
}
