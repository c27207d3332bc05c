#include "access/remote/gdb_object.h"

#include "base/settings/registry.h"

CGDBObject::CGDBObject(const char* kindName) {
  if (!kindName) return;
  kindName_ = kindName;
  for (const char* name : {kindName, "DEFAULT"}) {
    if (CRegistry().getValue(HKEY_CURRENT_USER, kTimeoutsKey, name, &timeout_)) break;
  }
}
