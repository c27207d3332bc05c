#include "services/scheduler/scheduler_manager.h"

CSchedulerManager* CSchedulerManager::getInstance() {
  static CSchedulerManager instance;
  return &instance;
}

bool CSchedulerManager::listActivities(IPack* /*request*/, IPack** reply) {
  const auto scheduler = handler();
  return scheduler ? scheduler->listActivities(reply) : handlers::answerEmptyList(reply);
}

bool CSchedulerManager::getActivityClassName(IPack* request, IPack** reply) {
  return handlers::answerClassName(handler(), request, reply);
}

bool CSchedulerManager::getActivityClassData(IPack* request, IPack** reply) {
  return handlers::answerClassData(handler(), request, reply);
}
