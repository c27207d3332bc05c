// The listeners of a served catalog's proxy.
#pragma once

#include "access/notify/general_update_source.h"
#include "interfaces/database/db_notifications.h"
#include "interfaces/notify/update_source.h"

struct CDBClientUpdateSource : CGeneralUpdateSource {
  CDBClientUpdateSource() {
    for (const IID& iid : {INotifyClosing::kIID, INotifyDBProperties::kIID, INotifyDBCategories::kIID}) {
      declareNotification(iid);
    }
  }
};
