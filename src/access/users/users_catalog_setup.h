// Makes the users catalog of a new server.
#pragma once

#include "interfaces/users/users_catalog.h"
#include "platform/com/com_object.h"

class CUsersCatalogSetup final : public ComObject<IUsersCatalogSetup> {
 public:
  HRESULT createUsersCatalog(const CXString& path) override;
};
