/*
 * Reads what a role grants from its categories in the users catalog and adds several roles up for
 * one user. RoleFields first finds which fields of the category table hold conversions and
 * filters. CRoleProperties::load() then walks the role's node and the nodes of its catalogs,
 * reading those fields where it needs them. CUserProperties::merge() joins the loaded roles, and
 * putInto() writes the sum under the keys that RoleGrants reads.
 */
#include "access/users/role_properties.h"

#include "access/catalog/record_values.h"
#include "access/layout/field_table.h"
#include "access/users/grants.h"
#include "access/users/permission_tree.h"
#include "access/users/role_tree.h"
#include "access/users/user_keys.h"
#include "access/users/user_rights.h"
#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "interfaces/database/database.h"
#include "interfaces/users/permission_names.h"
#include "interfaces/users/users_catalog.h"

using grant::findKind;

namespace {

constexpr FourCC kCatalogs = "Cata"_fcc;

/// What a user administrator may do with the users catalog.
constexpr const char16_t* kUserAdministration[] = {
    permission::kCreateRecords,    permission::kModifyRecords,    permission::kModifyRecordAssetReference,
    permission::kDeleteRecords,    permission::kViewRecords,      permission::kCreateCategories,
    permission::kModifyCategories, permission::kDeleteCategories, permission::kViewCategories,
    permission::kOpenCatalog,
};
/// Their IDs count down from here. Those of all others are categories.
constexpr int32_t kFirstOwnID = -2;

/// A missing field or value leaves `*value` alone.
bool readText(IRecord* record, std::optional<int32_t> field, CXString* value) {
  return !field || !record_values::has(record, *field) || SUCCEEDED(record->getString(*field, value));
}

bool readNumber(IRecord* record, std::optional<int32_t> field, int32_t* value) {
  return !field || !record_values::has(record, *field) || SUCCEEDED(record->getLong(*field, value));
}

}  // namespace

// ---- RoleFields

std::optional<RoleFields> RoleFields::load(IDatabase* users) {
  // Fails only if the table cannot be opened or described. A field that the catalog does not have
  // stays empty, and the readers and writers below pass over it.
  const auto table = FieldTable::open(users, table_name::kCategories);
  const auto described = table ? table->describeAll() : std::nullopt;
  if (!described) return std::nullopt;
  RoleFields fields;
  fields.categories = table->table;
  // Accepts a field by its GUID or by one of its internal names. If several match, the last one
  // described wins.
  const auto select = [](const FieldDescription& field, std::initializer_list<const char16_t*> names, const GUID& guid,
                         std::optional<int32_t>* role) {
    const auto isName = [&](const char16_t* name) { return field.internalName == name; };
    if ((field.hasGUID && field.guid == guid) || std::ranges::any_of(names, isName)) *role = field.id;
  };
  for (const FieldDescription& field : *described) {
    using namespace role_field_uid;
    // The type is checked first, so a field with a matching GUID but another type is ignored. The
    // fields for flags have no names to go by and are found by their GUID alone.
    if (field.type.type == BaseType::kString) {
      select(field, {u"Convert Module"}, GUID_NULL, &fields.convertModule);
      select(field, {u"Convert Parameter", u"Convert Param"}, GUID_NULL, &fields.convertParameter);
      select(field, {u"Live Filtering Category Query"}, kCategoryQuery, &fields.categoryQuery);
      select(field, {u"Live Filtering Record Query"}, kRecordQuery, &fields.recordQuery);
    } else if (field.type.type == BaseType::kInteger) {
      select(field, {}, kQueryFlags, &fields.queryFlags);
      select(field, {}, kCategoryQueryFlags, &fields.categoryQueryFlags);
      select(field, {}, kRecordQueryFlags, &fields.recordQueryFlags);
    }
  }
  return fields;
}

std::vector<int32_t> RoleFields::ids() const {
  std::vector<int32_t> ids;
  for (const auto& field : {convertModule, convertParameter, categoryQuery, recordQuery, queryFlags, categoryQueryFlags,
                            recordQueryFlags}) {
    if (field) ids.push_back(*field);
  }
  return ids;
}

// Requests only the fields that were found, and returns null if the record cannot be read.
CInterfacePtr<IRecord> RoleFields::read(int32_t category) const {
  const auto reader = categories.as<ITableRecordAccess>();
  CInterfacePtr<IRecord> record;
  return reader && SUCCEEDED(reader->getRecord(category, newIDList(ids()), record.out())) ? record : nullptr;
}

// Fills in what is stored and leaves the rest of the query as the caller set it, such as the role
// ID from loadLiveQuery(). In a catalog without these fields it succeeds and changes nothing.
// After a failure the query may be partly filled.
bool RoleFields::readQuery(int32_t category, CCatalogLiveQuery* query) const {
  const auto record = read(category);
  return record && readNumber(record, queryFlags, &query->flags) &&
         readText(record, categoryQuery, &query->categoryQuery) &&
         readNumber(record, categoryQueryFlags, &query->categoryQueryFlags) &&
         readText(record, recordQuery, &query->recordQuery) &&
         readNumber(record, recordQueryFlags, &query->recordQueryFlags);
}

// Gathers all values in one record, so that texts and flags reach the table in a single update and
// no reader meets a new text with old flags. Fields that do not exist are skipped without an
// error.
bool RoleFields::storeQuery(int32_t category, const CCatalogLiveQuery& query) const {
  const auto change = newRecord();
  const auto putNumber = [&](std::optional<int32_t> field, int32_t number) {
    return !field || SUCCEEDED(change->putLong(*field, number));
  };
  return change && putNumber(queryFlags, query.flags) && putText(change, categoryQuery, query.categoryQuery) &&
         putNumber(categoryQueryFlags, query.categoryQueryFlags) && putText(change, recordQuery, query.recordQuery) &&
         putNumber(recordQueryFlags, query.recordQueryFlags) && SUCCEEDED(categories->updateRecord(category, change));
}

// An empty text is stored as no value. readText() then leaves its target alone, which gives an
// empty text again for a fresh query.
bool RoleFields::putText(IRecord* change, std::optional<int32_t> field, const CXString& text) {
  return !field || SUCCEEDED(text.isEmpty() ? change->setUndefined(*field) : change->putString(*field, text));
}

// ---- CUserProperties

void CUserProperties::merge(const CUserProperties& role) {
  for (const grant::Kind& kind : grant::kKinds) {
    const auto granted = role.grants.find(kind.key);
    if (granted == role.grants.end()) continue;
    // Kinds that can differ between catalogs are merged with their catalogs, the others only in
    // their global part.
    kind.perCatalog ? grants[kind.key].merge(granted->second) : grants[kind.key].mergeGlobal(granted->second);
  }
  liveQueries.merge(role.liveQueries);
  // The roles are appended and not melted into one, because RoleGrants::showAll() must find a
  // single role that both permits the view and has no filter.
  rolesPermissions.insert(rolesPermissions.end(), role.rolesPermissions.begin(), role.rolesPermissions.end());
}

bool CUserProperties::putInto(Pack& userContext) const {
  const auto put = [&](FourCC key, IPack* pack) {
    return pack && userContext.putPack(key, packs::LockedBytes(pack).view());
  };
  // Each kind is written even if nothing of it was granted, with an empty list in its place. Kinds
  // per catalog pass their catalogs and no global IDs, the others the reverse.
  return std::ranges::all_of(grant::kKinds,
                             [&](const grant::Kind& kind) {
                               static const CNamedStringIDList kNothing;
                               const auto granted = grants.find(kind.key);
                               const CNamedStringIDList& list = granted == grants.end() ? kNothing : granted->second;
                               CInterfacePtr<IPack> pack;
                               return CCachedProperties::buildProperties(
                                          list.names(), kind.perCatalog ? nullptr : &list.globalIDs(),
                                          kind.perCatalog ? &list.catalogs() : nullptr, pack.out()) &&
                                      put(kind.key, pack);
                             }) &&
         put(user_context_key::kLiveQueries, liveQueries.toPack()) &&
         put(user_context_key::kRolesPermissions, packRolesPermissions(rolesPermissions));
}

// ---- CRoleProperties

bool CRoleProperties::load(const PermissionTree& tree, const RoleFields& fields, int32_t role, IDatabase* users,
                           bool full) {
  *this = {};
  // From here on the steps build on each other: the ID is needed for the filters, and the stored
  // grants decide which further ones are added at the end.
  roleID_ = makeRoleKey(tree.keyNameOf(role));
  for (const grant::Kind& kind : grant::kKinds) {
    if (!loadKind(tree, fields, role, kind.key, nullptr)) return false;
  }
  // What hangs directly on the role was loaded above with a null catalog; this loop adds what it
  // grants in single catalogs.
  for (const int32_t node : tree.kidsOf(role, role_node::kCatalogs)) {
    const CXString& catalog = tree.nameOf(node);
    catalogs_.push_back(catalog);
    for (const grant::Kind& kind : grant::kKinds) {
      if (kind.perCatalog && !loadKind(tree, fields, node, kind.key, &catalog)) return false;
    }
    if (!loadLiveQuery(fields, node, catalog)) return false;
  }
  // Otherwise only what is stored is wanted, without the grants that follow from server
  // permissions and without the list of permissions by role.
  if (!full) return true;

  const CNamedStringIDList& server = grants[grant::kServerPermissions];
  if (server.findName(permission::kCanAccessAllCatalogs)) grantEverywhere();
  if (server.findName(permission::kUserAdmin) && !grantUserAdministration(users)) return false;
  // Comes last because it takes a copy of the permissions. Those added by the two steps before
  // would be absent from it in any other order.
  rolesPermissions.emplace_back(roleID_, grants[grant::kPermissions]);
  return true;
}

// A null catalog makes the grants global.
bool CRoleProperties::loadKind(const PermissionTree& tree, const RoleFields& fields, int32_t owner, FourCC kind,
                               const CXString* catalog) {
  CNamedStringIDList& granted = grants[kind];
  // Added even if nothing is granted in it, since a global permission holds only in catalogs that
  // the list knows.
  if (catalog) granted.addCatalog(*catalog);
  for (const int32_t node : tree.kidsOf(owner, findKind(kind)->node)) {
    CXString name = tree.nameOf(node);
    // A conversion carries its module and parameters in its name, separated by tabs: "Web" with
    // the module "Resize" and the parameter "800" becomes "Web\tResize\t800". One without a module
    // is left out, but a record that cannot be read fails the load.
    if (kind == grant::kConversions) {
      const auto record = fields.read(node);
      CXString module;
      CXString parameters;
      if (!record || !readText(record, fields.convertModule, &module) ||
          !readText(record, fields.convertParameter, &parameters)) {
        return false;
      }
      if (module.isEmpty()) continue;
      name = name + u"\t" + module + u"\t" + parameters;
    }
    granted.addName(name, node, catalog);
  }
  return true;
}

bool CRoleProperties::loadLiveQuery(const RoleFields& fields, int32_t node, const CXString& catalog) {
  // The role ID travels with the query, so that filters for the same catalog can be told apart by
  // role after a merge.
  CCatalogLiveQuery query{.roleID = roleID_};
  if (!fields.readQuery(node, &query)) return false;
  liveQueries.addQuery(catalog, std::move(query));
  return true;
}

void CRoleProperties::grantEverywhere() {
  const CXString everywhere = permission::kAllCatalogs;
  catalogs_.push_back(everywhere);
  for (const grant::Kind& kind : grant::kKinds) {
    // Kinds that do not extend to all catalogs keep only the grants that were made for them.
    if (kind.inAllCatalogs) grants[kind.key].grantGlobalIn(everywhere);
  }
}

bool CRoleProperties::grantUserAdministration(IDatabase* users) {
  CXString usersCatalog;
  if (FAILED(users->getCatalogName(&usersCatalog))) return false;
  catalogs_.push_back(usersCatalog);
  // These permissions have no category whose ID they could use, so they get negative ones: the
  // first in the table is -2, the next -3, and the tenth -11.
  int32_t id = kFirstOwnID;
  for (const char16_t* permission : kUserAdministration) {
    grants[grant::kPermissions].addName(permission, id--, &usersCatalog);
  }
  return true;
}

// Ignores case, as the search for a catalog's node in the role tree does.
bool CRoleProperties::hasCatalog(const CXString& catalog) const {
  return std::ranges::any_of(catalogs_, [&](const CXString& own) { return own.equals(catalog, kCompareIgnoreCase); });
}

// Adds to what the object already holds, so it is meant for a fresh one. A catalog name that is
// not a string fails the whole pack.
bool CRoleProperties::readFromPack(IPack* pack) {
  const packs::LockedBytes locked(pack);
  for (const PackItem& catalog : locked.view()[kCatalogs]) {
    const auto name = catalog.value.asString();
    if (!name) return fail(Error::kBadArgument);
    catalogs_.emplace_back(*name);
  }
  for (const grant::Kind& kind : grant::kKinds) {
    if (packs::has(pack, kind.key) && !grants[kind.key].readFromCachedPack(packs::getPack(pack, kind.key)))
      return false;
  }
  // The filters are required: a pack without them is refused, whereas kinds of grants and the
  // permissions by role may be absent.
  const auto queries = packs::getPack(pack, user_context_key::kLiveQueries);
  if (!queries || !liveQueries.readFromPack(queries, false)) return false;
  const auto roles = packs::findPack(pack, user_context_key::kRolesPermissions);
  return !roles || readRolesPermissions(roles, &rolesPermissions);
}
