// Runs the triggers of a catalog when something happens to it. Their actions belong to the handler that a host has
// registered, and run on the thread that made the change. Without a handler the events return at once.
#pragma once

#include "services/handlers/handler.h"
#include "services/triggers/trigger_list.h"

struct IDatabase;
struct IRecord;
struct ITable;

/// Its classes are the classes of action.
class CTriggerActionHandler : public CountedHandler {
 public:
  virtual bool runAction(IPack* triggerInfo, TriggerEvent event, IPack* conditionData, const GUID& actionClass,
                         IPack* actionData, IPack* eventInfo) = 0;
  virtual bool listActions(TriggerEvent event, IPack** actions) = 0;
};

class CTriggerManager : public HandlerRegistry<CTriggerActionHandler> {
 public:
  static CTriggerManager* getInstance();

  /// For callers that would have to fetch a record only to report an event.
  bool hasHandler() const { return handler() != nullptr; }

  // Events. They answer whether the triggers could be read.
  bool recordAdded(IDatabase* catalog, ITable* table, IRecord* record, int32_t recordID, const CXString& userID);
  bool recordDeleted(IDatabase* catalog, ITable* table, IRecord* record, int32_t recordID, const CXString& userID);
  bool fieldValueChanged(IDatabase* catalog, ITable* table, IRecord* after, IRecord* before, int32_t recordID,
                         const CXString& userID);
  bool catalogSettingsChanged(IDatabase* catalog, const CXString& userID);

  // The requests of clients.
  bool listActions(IPack* request, IPack** reply);
  bool getActionClassName(IPack* request, IPack** reply);
  bool getActionClassData(IPack* request, IPack** reply);

  bool runAction(IPack* triggerInfo, TriggerEvent event, IPack* conditionData, const GUID& actionClass,
                 IPack* actionData, IPack* eventInfo);
};
