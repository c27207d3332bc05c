// How a database manager makes a collection of several catalogs that are open in this process.
#pragma once

#include "interfaces/database/super_collection.h"

/// It has no catalogs yet; add them through ISuperCollectionLocal.
CInterfacePtr<ISuperCollection> newLocalSuperCollection();
