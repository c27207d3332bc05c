#include "apps/folionix/find/saved_queries.h"

#include <algorithm>
#include <cerrno>

#include "apps/folionix/find/condition.h"
#include "apps/folionix/find/texts.h"
#include "base/error/error_state.h"
#include "base/resources/module_resources.h"
#include "base/system/system_paths.h"
#include "base/values/pack_access.h"
#include "interfaces/options/options_mgr.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_files.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file.h"
#include "platform/system/file_system.h"
#include "services/sets/named_sets.h"
#include "services/users/user_context.h"

namespace finding {
namespace {

constexpr FourCC kTextKey = "QryS"_fcc;
constexpr FourCC kComplexKey = "XQry"_fcc;
constexpr size_t kLargestQueryFile = 1 << 20;
constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";

void sortNames(std::vector<CXString>& names) {
  std::ranges::sort(names);
  names.erase(std::ranges::unique(names).begin(), names.end());
  std::ranges::stable_sort(names, [](const auto& a, const auto& b) { return a.compareTo(b, kCompareIgnoreCase) < 0; });
}

std::vector<CXString> queryFiles(LayoutKind table) {
  const std::string folder = GetQueryFolderPath(table).toUtf8();
  std::vector<CXString> names;
  for (const std::string& name : platform::listFolder(folder).value_or(std::vector<std::string>())) {
    if (!name.starts_with('.') && !platform::isFolder(platform::joinPath(folder, name))) names.emplace_back(name);
  }
  sortNames(names);
  return names;
}

/// Between the user's own and the shared sets. The new one is made first, so that no failure loses both.
bool moveSet(CNamedSets& sets, const CXString& name, bool shared, IPack* query) {
  const CXString spare = name + ' ' + GUID::generate().toString();
  if (!sets.createSet(spare, shared, query)) return false;
  if (sets.deleteSet(name)) return sets.renameSet(spare, name);
  sets.deleteSet(spare);
  return false;
}

}  // namespace

bool SavedQueries::allows(const char16_t* forRecords, const char16_t* forCategories) const {
  const CUserContext* user = session_->peekUserContext();
  return !user || user->hasPermission(table_ == LayoutKind::kRecords ? forRecords : forCategories);
}

bool SavedQueries::mayManageOwn() const { return allows(u"$ManageUserRecordQueries", u"$ManageUserCategoryQueries"); }

bool SavedQueries::mayCreateShared() const {
  return allows(u"$CreateSharedRecordQuery", u"$CreateSharedCategoryQuery");
}

bool SavedQueries::mayDeleteShared() const {
  return allows(u"$DeleteSharedRecordQuery", u"$DeleteSharedCategoryQuery");
}

CRefPtr<CNamedSets> SavedQueries::sets() const {
  CRefPtr<CPreferences> preferences;
  CRefPtr<CNamedSets> sets;
  const FourCC kind = table_ == LayoutKind::kRecords ? set_kind::kRecordQuery : set_kind::kCategoryQuery;
  if (session_->getPreferences(preferences.out())) preferences->getNamedSets(kind, sets.out());
  return sets;
}

std::vector<CXString> SavedQueries::names() const {
  const auto all = sets();
  std::vector<CXString> names(all ? all->countSets() : 0);
  for (int32_t index = 0; CXString & name : names) all->getIndSetName(index++, &name);
  sortNames(names);
  return names;
}

std::vector<CXString> SavedQueries::deletableNames() const {
  const auto all = sets();
  const bool own = mayManageOwn();
  const bool shared = mayDeleteShared();
  std::vector<CXString> deletable = names();
  std::erase_if(deletable, [&](const CXString& name) { return all->isUserSet(name) ? !own : !shared; });
  return deletable;
}

std::vector<QueryEntry> SavedQueries::entries() const {
  std::vector<QueryEntry> entries;
  for (const CXString& name : names()) entries.push_back({name, false});
  for (const CXString& name : queryFiles(table_)) entries.push_back({name, true});
  return entries;
}

bool SavedQueries::isShared(const CXString& name) const {
  const auto all = sets();
  return all && !all->isUserSet(name) && all->isSharedSet(name);
}

std::optional<QueryText> SavedQueries::load(const QueryEntry& entry) const {
  if (entry.isFile) return ReadQueryFile(GetQueryFolderPath(table_) + '/' + entry.name);
  const auto all = sets();
  CInterfacePtr<IPack> set;
  QueryText query;
  if (!all || !all->findSetPack(entry.name, set.out()) || !packs::read(set, kTextKey, &query.text)) return std::nullopt;
  query.complex = packs::find<int32_t>(set, kComplexKey) == 1;
  return query;
}

bool SavedQueries::save(const CXString& name, const QueryText& query, bool shared) const {
  const auto all = sets();
  const auto set = packs::record(kTextKey, query.text, kComplexKey, int32_t{query.complex});
  if (!all || !set) return fail(FindError::kQueryNotSaved, name);
  const bool replacesOwn = all->isUserSet(name);
  const bool replacesShared = !replacesOwn && all->isSharedSet(name);
  // The user's own query hides a shared one of the same name, so nobody has been asked about that.
  const bool meetsHidden = replacesOwn && shared && all->isSharedSet(name);
  if (meetsHidden || (replacesShared && !mayDeleteShared())) return fail(FindError::kMayNotReplace, name);
  const auto store = [&] {
    if (!replacesOwn && !replacesShared) return all->createSet(name, shared, set);
    return shared == replacesShared ? all->replaceSet(name, set) : moveSet(*all.get(), name, shared, set);
  };
  bool stored = false;
  const SavedError reason = SavedError::of([&] { stored = store(); });
  if (stored) return true;
  // The user doesn't see what takes the name.
  const bool isOfOthers = shared && reason.code() == static_cast<int32_t>(OptionsError::kSetNameInUse);
  return reportError(isOfOthers ? FindError::kNameOfOthers : FindError::kQueryNotSaved, name);
}

bool SavedQueries::remove(const CXString& name, bool shared) const {
  const auto all = sets();
  return (all && all->isUserSet(name) != shared && all->deleteSet(name)) ||
         reportError(FindError::kQueryNotDeleted, name);
}

}  // namespace finding

using namespace finding;

CXString GetQueryFolderPath(LayoutKind table) {
  const Text name = table == LayoutKind::kRecords ? Text::kRecordQueryFolder : Text::kCategoryQueryFolder;
  const CXString path = ospGetAppDataDir() + '/' + moduleString(name);
  platform::createFolders(path.toUtf8());
  return path;
}

std::optional<QueryText> ReadQueryFile(const CXString& path) {
  auto bytes = platform::readFile(path.toUtf8(), kLargestQueryFile);
  if (bytes && bytes->starts_with(kByteOrderMark)) bytes->erase(0, kByteOrderMark.size());
  QueryText query;
  if (!bytes || !query.text.setFromUTF8(*bytes)) {
    fail(FindError::kFileUnreadable, path);
    return std::nullopt;
  }
  query.complex = formOf(query.text) == QueryForm::kComplex;
  return query;
}

bool WriteQueryFile(const CXString& path, const CXString& text) {
  if (!checkReplacesNoCatalog(path)) return false;
  return platform::replaceFile(path.toUtf8(), text.toUtf8()) ||
         reportError(FindError::kFileUnwritable, path, SystemError{errno});
}
