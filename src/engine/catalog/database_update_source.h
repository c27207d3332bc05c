// The listeners of a catalog. Safe to call from any thread.
#pragma once

#include "engine/tables/abstract_update_source.h"
#include "interfaces/database/db_notifications.h"

class CDatabaseUpdateSource : public CAbstractUpdateSource {
 public:
  CDatabaseUpdateSource()
      : CAbstractUpdateSource(
            {INotifyClosing::kIID, INotifyDBProperties::kIID, INotifyDBCategories::kIID, INotifyIdle::kIID}) {}
};
