// Turns the notices of changed categories back into calls, for the proxies of catalogs and of collections.
#pragma once

#include <optional>

#include "access/collections/remote/read_ahead.h"
#include "access/remote/category_protocol.h"
#include "base/values/pack_access.h"
#include "interfaces/database/db_notifications.h"

namespace remote {

/// `relay(&INotifyDBCategories::categoryRenamed, id, name)` is called with the change, and its answer handed on.
/// Nothing for another notice.
template <class Relay>
std::optional<HRESULT> relayCategoryNotice(int32_t code, IPack* pack, const Relay& relay) {
  using Notify = INotifyDBCategories;
  namespace message = category_message;
  namespace key = category_key;

  // The records of such categories lose them without being changed themselves.
  if (code == message::kTreeReset || code == message::kDelete) ReadAhead::forgetAllEverywhere();
  if (code == message::kTreeReset) return relay(&Notify::categoryTreeReset);

  int32_t id = 0;
  int32_t other = 0;
  CategoryType type{};
  CXString name;
  switch (code) {
    case message::kAdd:
      if (!packs::read(pack, key::kParentID, &other, key::kID, &id, key::kType, &type, key::kName, &name)) break;
      return relay(&Notify::categoryAdded, other, id, type, name);
    case message::kAddRelated: {
      int32_t parent = 0;
      if (!packs::read(pack, key::kParentID, &parent, key::kOriginalID, &other, key::kID, &id, key::kName, &name))
        break;
      return relay(&Notify::relatedCategoryAdded, parent, other, id, name);
    }
    case message::kDelete:
      if (!packs::read(pack, key::kID, &id)) break;
      return relay(&Notify::categoryDeleted, id);
    case message::kMove:
      if (!packs::read(pack, key::kID, &id, key::kParentID, &other)) break;
      return relay(&Notify::categoryChangedParent, id, other);
    case message::kTypeChanged:
      if (!packs::read(pack, key::kID, &id, key::kType, &type)) break;
      return relay(&Notify::categoryChangedType, id, type);
    case message::kMakeRelated:
      if (!packs::read(pack, key::kID, &id, key::kOriginalID, &other)) break;
      return relay(&Notify::categoryChangedToRelated, id, other);
    case message::kRename:
      if (!packs::read(pack, key::kID, &id, key::kName, &name)) break;
      return relay(&Notify::categoryRenamed, id, name);
    default:
      return std::nullopt;
  }
  return E_FAIL;
}

}  // namespace remote
