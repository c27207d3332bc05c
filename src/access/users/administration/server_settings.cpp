/*
 * Collects into one pack what an administrator can choose from: the names of users, roles,
 * catalogs and permissions, and the shared sets in the server's options. Each helper builds one
 * list from the permission tree or the options and answers nothing when it fails, which
 * getServerSettingsPack turns into a refusal of the whole pack. Catalogs and permissions are also
 * gathered from the roles themselves, so a catalog that is no longer served still appears. Nothing
 * is stored here.
 */
#include <set>

#include "access/access_error.h"
#include "access/users/administration/names.h"
#include "access/users/administration/user_administration.h"
#include "access/users/as_server.h"
#include "access/users/grants.h"
#include "access/users/role_tree.h"
#include "base/values/pack_access.h"
#include "services/utilities/option_path.h"

namespace {

constexpr FourCC kIsSimple = "SiMo"_fcc;
constexpr FourCC kRoleNames = "RNms"_fcc;
constexpr FourCC kCatalogNames = "CNms"_fcc;
constexpr FourCC kPermissionNames = "PNms"_fcc;
constexpr FourCC kQueryText = "QryS"_fcc;

// Each kind serves twice, as a step in the options path and as the key of its list in the answer.
// Kinds whose sets should carry their query text must also be named in getServerSettingsPack.
constexpr FourCC kOfferedSets[] = {set_kind::kAssetHandling,    set_kind::kRecordView,   set_kind::kCategoryView,
                                   set_kind::kAssetAction,      set_kind::kRecordQuery,  set_kind::kCategoryQuery,
                                   set_kind::kMetadataTemplate, set_kind::kPrint,        set_kind::kPermissionTemplate,
                                   set_kind::kCollection,       set_kind::kSchedulerJob, set_kind::kRecordFilter};

template <class Names>
std::optional<Pack> packNames(const Names& names) {
  Pack list = Pack::list();
  const bool packed = std::ranges::all_of(names, [&](const CXString& name) { return list.appendString(name); });
  return packed ? std::optional(std::move(list)) : std::nullopt;
}

/// Visits the server's sets of a kind until `visit` fails. There may be none.
bool forEachSet(IOptionsMgr2* options, FourCC kind, const std::function<bool(PackView)>& visit) {
  CInterfacePtr<IPack> sets;
  {
    // A lookup that fails is silenced and leaves `sets` null, which counts as having none. The
    // scope ends before the visits, so that their errors are reported again.
    const ErrorSilencer aKindWithoutSetsIsEmpty;
    options->getOptionAtPath(optionsPathStep(option_key::kSharedSets) + optionsPathStep(kind), sets.out());
  }
  const packs::LockedBytes locked(sets);
  for (const PackItem& set : locked.view()) {
    // Visitors need not report anything themselves. One set that cannot be read fails the whole
    // list.
    if (!visit(set.value)) return fail(AccessError::kBadArgument);
  }
  return true;
}

std::optional<Pack> getSetNamesPack(IOptionsMgr2* options, FourCC kind) {
  Pack names = Pack::list();
  const bool listed = forEachSet(options, kind, [&](PackView set) {
    const auto name = set.getString(option_key::kSetName);
    return name && names.appendString(*name);
  });
  return listed ? std::optional(std::move(names)) : std::nullopt;
}

/// With the text of each query.
std::optional<Pack> getQuerySetsPack(IOptionsMgr2* options, FourCC kind) {
  Pack queries = Pack::list();
  const bool listed = forEachSet(options, kind, [&](PackView set) {
    const auto name = set.getString(option_key::kSetName);
    const auto text = set.getString(kQueryText);
    Pack query = Pack::record();
    return name && text && query.putString(option_key::kSetName, *name) && query.putString(kQueryText, *text) &&
           queries.appendPack(query);
  });
  return listed ? std::optional(std::move(queries)) : std::nullopt;
}

/// Those that the server has, and those that only roles still know.
std::optional<Pack> getCatalogNamesPack(const PermissionTree& tree, IPack* served) {
  std::set<CXString, CCachedProperties::IgnoringCase> names;
  const packs::LockedBytes locked(served);
  if (!locked.view().isList()) return fail(AccessError::kBadArgument), std::nullopt;
  // Served names go in first, and a set keeps the entry that it already has: with Photos served
  // and photos in a role, the answer has Photos alone. An entry that is no text becomes an empty
  // name, which is erased below.
  for (const PackItem& name : locked.view()) names.emplace(name.value.asString().value_or(u""));
  for (const int32_t role : tree.roles()) {
    for (const int32_t catalog : tree.kidsOf(role, role_node::kCatalogs)) names.insert(tree.nameOf(catalog));
  }
  names.erase(CXString());
  return packNames(names);
}

std::optional<Pack> getPermissionNamesPack(const PermissionTree& tree) {
  std::vector<CXString> names;
  std::set<std::u16string> met;
  const auto add = [&](int32_t owner) {
    for (const int32_t node : tree.kidsOf(owner, role_node::kPermissions)) {
      // Names are compared exactly here, unlike those of catalogs, so two that differ in case both
      // appear. The set only finds repeats; the vector keeps the order in which the names were
      // first met.
      if (met.emplace(tree.nameOf(node).view()).second) names.push_back(tree.nameOf(node));
    }
  };
  for (const int32_t role : tree.roles()) {
    // Permissions hang below the role itself and below each of its catalogs, so both levels are
    // searched.
    add(role);
    std::ranges::for_each(tree.kidsOf(role, role_node::kCatalogs), add);
  }
  return packNames(names);
}

}  // namespace

HRESULT UserAdministration::getServerSettingsPack(IPack** settings) {
  const AsServer server;
  const auto tree = authenticator_->tree();
  // Without a tree or a source of catalog names this stays null, and the request fails before
  // anything is packed.
  const auto catalogs = tree && catalogNames_ ? catalogNames_() : nullptr;
  CInterfacePtr<IPack> userNames;
  CInterfacePtr<IPack> roleNames;
  if (!catalogs || FAILED(getUserNamesPack(userNames.out())) || FAILED(getRoleNamesPack(roleNames.out())))
    return E_FAIL;

  Pack all = Pack::record();
  const auto put = [&](FourCC key, const std::optional<Pack>& pack) { return pack && all.putPack(key, *pack); };
  if (!all.putBool(kIsSimple, tree->isSimpleMode()) ||
      !all.putPack(role_pack_key::kUserNames, packs::LockedBytes(userNames).view()) ||
      !all.putPack(kRoleNames, packs::LockedBytes(roleNames).view()) ||
      !put(kCatalogNames, getCatalogNamesPack(*tree, catalogs))) {
    return E_FAIL;
  }
  const auto options = queryInterface<IOptionsMgr2>(authenticator_->options());
  const auto putSets = [&](FourCC kind) {
    const bool hasQueries = kind == set_kind::kRecordQuery || kind == set_kind::kCategoryQuery;
    return put(kind, hasQueries ? getQuerySetsPack(options, kind) : getSetNamesPack(options, kind));
  };
  // Without the options interface the answer is still given, only with no sets in it. With it, a
  // single kind that fails refuses the whole pack.
  if ((options && !std::ranges::all_of(kOfferedSets, putSets)) ||
      !put(kPermissionNames, getPermissionNamesPack(*tree))) {
    return E_FAIL;
  }
  return newPack(all.bytes()).handOut(settings);
}
