// Passes clients' questions about scheduled activities to the handler that a host has registered.
#pragma once

#include "services/handlers/handler.h"

class CSchedulerHandler : public CountedHandler {
 public:
  virtual bool listActivities(IPack** activities) = 0;
};

class CSchedulerManager : public HandlerRegistry<CSchedulerHandler> {
 public:
  static CSchedulerManager* getInstance();

  /// An empty list without a handler.
  bool listActivities(IPack* request, IPack** reply);
  bool getActivityClassName(IPack* request, IPack** reply);
  bool getActivityClassData(IPack* request, IPack** reply);
};
