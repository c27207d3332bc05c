/*
 * Finds the categories that are due and hands them to the window for cataloging. The timer calls
 * AutoSyncIdle, which lets AutoSyncCheckAll through once per interval; that reads each catalog
 * through SyncSettings and passes what is due to AutoSyncRunCategory, where a start by the user
 * arrives too. That method loads the folder, waits for a slow disk by way of searches_, and gives
 * the window a callback that moves the next start on. busy_ keeps checks from nesting, and
 * running_ keeps a category from being started again while its job lasts.
 */
#include "apps/folionix/categories/auto_sync.h"

#include <array>

#include "apps/folionix/categories/category_view.h"
#include "apps/folionix/categories/tree_view.h"
#include "apps/folionix/find/search_scope.h"
#include "apps/folionix/shell/collection_window.h"
#include "apps/folionix/shell/sets_for_cataloging.h"
#include "apps/folionix/shell/write_access.h"
#include "base/error/error.h"
#include "base/settings/prefs.h"
#include "base/time/time_value.h"
#include "base/util/scope_guard.h"
#include "base/values/value_objects.h"
#include "cataloging/run/asset_helpers.h"
#include "framework/windows/desktop.h"
#include "interfaces/assets/asset.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/fields/table_names.h"
#include "interfaces/network/user_info.h"
#include "interfaces/users/permission_names.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "operations/query/query_values.h"
#include "operations/references/xml_asset_ref.h"
#include "services/users/user_context.h"
#include "services/utilities/utils.h"

namespace {

using finding::Member;

constexpr char kIntervalPreference[] = "{2BAD8C7F-E99B-407a-B938-E9FF26C7AFCF}";
// In seconds, like the times it is compared with. A preference of 0 turns the timer's checks off.
constexpr uint32_t kUsualInterval = 60;
constexpr std::chrono::seconds kTick{1};
constexpr int32_t kMillisecondsPerSecond = 1000;
// Both bits, 0x08 and 0x10, have to be set; one alone doesn't make a folder category.
constexpr uint32_t kFolderBits = 0x18;

enum class SyncError : int32_t { kNoFolderCategory = 551, kFolderUnreachable = 553, kNoFolderReference = 554 };

struct Setting {
  GUID uid;
  const char* name;
  BaseType type;
};

constexpr Setting kOn{category_field_uid::kAutoSyncOn, "AutoSync On", BaseType::kBool};
constexpr Setting kUser{category_field_uid::kAutoSyncUser, "AutoSync User", BaseType::kString};
constexpr Setting kNextStart{category_field_uid::kAutoSyncNextStart, "AutoSync Next Start", BaseType::kDate};
// Holds milliseconds, whereas the dates count seconds; AutoSyncNextStart converts.
constexpr Setting kPeriod{category_field_uid::kAutoSyncPeriod, "AutoSync Period", BaseType::kInteger};
constexpr Setting kHandlingSet{category_field_uid::kAutoSyncAssetHandlingSet, "AutoSync Asset Handling Set",
                               BaseType::kString};
constexpr Setting kTemplate{category_field_uid::kAutoSyncPermissionsTemplate, "AutoSync Permissions Template",
                            BaseType::kString};
constexpr Setting kFolder{category_field_uid::kFolderReference, "Folder Reference", BaseType::kData};

/// The settings of one catalog's categories. What is missing or cannot be read counts as absent, silently.
class SyncSettings {
 public:
  SyncSettings(CPictaraSession* session, const Member& member)
      : session_(session), member_(member), layout_(layoutOf(member.catalog, LayoutKind::kCategories)) {}

  /// By UID, else by name; either way only with the right type.
  std::optional<GUID> field(const Setting& setting) const {
    const ErrorSilencer silence;
    GUID uid = setting.uid;
    bool exists = false;
    tTypedString type;
    if (!layout_ || FAILED(layout_->hasField(uid, &exists))) return std::nullopt;
    // The lookup by name puts the found field's UID into `uid`, so the type check below applies to
    // whichever field was found.
    exists = exists || CUtils::getFieldGUIDFromName(session_, member_.catalog, LayoutKind::kCategories, setting.name,
                                                    &uid, false);
    const bool fits = exists && SUCCEEDED(layout_->getFieldType(uid, &type)) && type.type == setting.type;
    return fits ? std::optional(uid) : std::nullopt;
  }

  template <class Value>
  std::optional<Value> read(int32_t category, const Setting& setting,
                            HRESULT (ICategories::*get)(int32_t, const GUID&, Value*)) const {
    const ErrorSilencer silence;
    const auto uid = field(setting);
    bool present = false;
    Value value{};
    // Asks whether there is a value before getting it, so that an unset field comes out as absent
    // and not as 0 or empty text.
    const bool found = uid && SUCCEEDED(member_.categories->hasFieldValue(category, *uid, &present)) && present &&
                       SUCCEEDED((member_.categories.get()->*get)(category, *uid, &value));
    return found ? std::optional(value) : std::nullopt;
  }

  /// Empty when there is none.
  std::vector<uint8_t> folderReference(int32_t category) const {
    uint32_t size = read(category, kFolder, &ICategories::getBinarySize).value_or(0);
    std::vector<uint8_t> bytes(size);
    // A size above 0 means that `read` has found the field, so field(kFolder) has a value here. If
    // the bytes cannot be read, the buffer is emptied, lest its zeros pass for a reference.
    if (size > 0 && FAILED(member_.categories->getBinaryValue(category, *field(kFolder), bytes.data(), size, &size))) {
      bytes.clear();
    }
    return bytes;
  }

  /// On a server, only those that name this user.
  std::vector<int32_t> switchedOn() const {
    const auto query = querySwitchedOn();
    CInterfacePtr<IRecordBrowser> browser;
    int32_t count = 0;
    if (query && SUCCEEDED(member_.catalog->newRecordBrowser(query, newIDList(), browser.out()))) {
      browser->browseCount(&count);
    }
    std::vector<int32_t> categories;
    // Without a query or a browser the count is still 0, so the browser isn't touched. When a
    // record fails, those found before it are kept.
    for (int32_t index = 0; index < count; ++index) {
      CInterfacePtr<IRecord> record;
      if (FAILED(index == 0 ? browser->browseFirst(record.out()) : browser->browseNext(record.out())) || !record) break;
      record->getRecordID(&categories.emplace_back());
    }
    return categories;
  }

 private:
  bool require(IQuery* query, Combination how, const Setting& setting, const ConditionValue& value) const {
    const auto uid = field(setting);
    int32_t id = 0;
    int32_t indexKind = 0;
    // Adds the condition only for a field whose index covers whole values; otherwise it answers
    // false, and the caller gives up the query.
    return uid && SUCCEEDED(layout_->getIndexKind(*uid, &indexKind)) && (indexKind & index_bits::kWholeValue) &&
           SUCCEEDED(layout_->getFieldID(*uid, &id)) && value.addTo(query, how, id, QueryOperator::kEqual);
  }

  CInterfacePtr<IQuery> querySwitchedOn() const {
    const auto exists = [this](const Setting& setting) { return field(setting).has_value(); };
    const auto query = newQuery(table_name::kCategories);
    bool remote = false;
    // kTemplate isn't in the list, because a category can do without a permissions template. If
    // one of the others is missing, the catalog has nothing for the timer to start.
    if (!query || !std::ranges::all_of(std::array{kUser, kNextStart, kPeriod, kHandlingSet, kFolder}, exists) ||
        FAILED(member_.catalog->getIsRemote(&remote)) ||
        !require(query, Combination::kOr, kOn, ConditionValue::of<uint8_t>(pack_type::kBool, 1))) {
      return nullptr;
    }
    if (!remote) return query;
    CInterfacePtr<IUserInfo> user;
    CXString name;
    if (SUCCEEDED(member_.catalog->getUserInfo(user.out())) && user) user->getUserName(&name);
    // Without a user name nothing is returned, since the query would otherwise bring the
    // categories of all users.
    return !name.isEmpty() && require(query, Combination::kAnd, kUser, ConditionValue::ofText(name)) ? query : nullptr;
  }

  CPictaraSession* const session_;
  const Member member_;
  const CInterfacePtr<ITableLayout> layout_;
};

// Looked up by ID each time, because the collection may have changed between the start of a run
// and its callback.
std::optional<Member> memberOf(const CCollectionWindow& window, int32_t catalogID) {
  const std::vector<Member> members = finding::membersOf(window.GetCollection());
  const auto found = std::ranges::find(members, catalogID, &Member::catalogID);
  return found == members.end() ? std::nullopt : std::optional(*found);
}

bool takesRecords(CPictaraSession& session, ICatalog* catalog) {
  return shell::allowsNow(&session, catalog, permission::kCreateRecords);
}

CInterfacePtr<IAsset> loadFolder(CPictaraSession& session, std::span<const uint8_t> reference, CAppEnv** env) {
  const ErrorSilencer silence;
  return session.getAppEnv({}, env) ? cataloging::loadAsset(*env, reference) : nullptr;
}

// Null for a folder that couldn't be loaded as well as for one without access; the caller reports
// both as unreachable.
CInterfacePtr<IAssetAccessCollection> assetsOf(const CInterfacePtr<IAsset>& folder) {
  const ErrorSilencer silence;
  CInterfacePtr<IAssetAccess> access;
  CInterfacePtr<IAssetAccessCollection> assets;
  if (folder && SUCCEEDED(folder->GetAssetAccess(0, access.out())) && access) {
    duGetIAssetAccessCollection(access, assets.out());
  }
  return assets;
}

}  // namespace

uint32_t AutoSyncNextStart(uint32_t start, int32_t periodInMilliseconds, uint32_t now) {
  const int64_t period = periodInMilliseconds / kMillisecondsPerSecond;
  // Besides keeping a start that is still to come, this makes sure that the unsigned `now - start`
  // below cannot wrap.
  if (start >= now) return start;
  if (period <= 0) return now;
  // Rounds up to whole periods. With start 1000, a period of 60000 ms and now 1130, (130 + 59) /
  // 60 gives 3, so the next start is 1180.
  const int64_t periods = (now - start + period - 1) / period;
  // Added up in 64 bits and capped, so that a long period neither overflows nor yields
  // kInvalidTime.
  return static_cast<uint32_t>(std::min<int64_t>(start + periods * period, kInvalidTime - 1));
}

// lastCheck_ begins at the current time, so the first check comes a full interval after the
// window's start. timer_ is the last member and thus is destroyed first, before the maps that its
// callback uses.
tAutoSyncRec::tAutoSyncRec(CCollectionWindow& window)
    : window_(window), lastCheck_(oiuCurrentTime()), timer_([this] { AutoSyncIdle(oiuCurrentTime()); }) {
  timer_.start(kTick);
}

void tAutoSyncRec::AutoSyncIdle(uint32_t now) {
  // Behind a dialog, something else may be at work on the catalog.
  if (busy_ || !window_.IsCollectionOpen() || ZT_Desktop::Instance()->HasModalScope()) return;
  const uint32_t interval = CPrefs().getPrefInteger(kIntervalPreference, kUsualInterval);
  // The difference is unsigned. If the clock is set back from 1000 to 990, it becomes huge and the
  // check runs at once, instead of waiting until the old time is reached again.
  if (interval == 0 || now - lastCheck_ < interval) return;
  const ScopedValue checking(busy_, true);
  // Set before the check, so the interval counts from its beginning however long it takes.
  lastCheck_ = now;
  AutoSyncCheckAll(now);
}

void tAutoSyncRec::AutoSyncCheckAll(uint32_t now) {
  const ErrorSilencer silence;
  for (const Member& member : finding::membersOf(window_.GetCollection())) {
    const SyncSettings settings(window_.GetSession(), member);
    for (const int32_t category : settings.switchedOn()) {
      const auto start = settings.read(category, kNextStart, &ICategories::getDateValue);
      // The answer is ignored, so that one failure doesn't hold up the rest. A category that
      // didn't start keeps its next start and is tried again at the next check.
      if (start && *start < now) AutoSyncRunCategory({category, member.catalogID});
    }
  }
}

std::optional<CategoryRow> tAutoSyncRec::SelectedCategory() const {
  CTreeView* tree = window_.GetCategoryView() ? window_.GetCategoryView()->GetCurrentTree() : nullptr;
  if (!tree || tree->GetOutline().selection().empty()) return std::nullopt;
  const CategoryKey first = tree->GetOutline().selection().keys().front();
  // A root isn't a category that could run, so it counts as no selection.
  return first.isRoot() ? std::nullopt : tree->GetOutline().Describe(first);
}

bool tAutoSyncRec::CanRunSelected() const {
  const auto category = SelectedCategory();
  return category && (category->flags & kFolderBits) == kFolderBits;
}

void tAutoSyncRec::AutoSyncRunSelected() {
  const auto category = SelectedCategory();
  const auto member = category ? memberOf(window_, category->key.catalogID) : std::nullopt;
  if (!member || !shell::unlockForEditing(member->catalog)) return;
  // The later call passes no callback, so it counts as one of the timer's: it asks nothing, and
  // ends if a set would have to be asked for.
  AutoSyncRunCategory(category->key, [this, key = category->key] { AutoSyncRunCategory(key); });
}

bool tAutoSyncRec::AutoSyncRunCategory(CategoryKey category, std::function<void()> whenItAnswers) {
  // Noted now, because whenItAnswers is moved from further down.
  const bool byUser = whenItAnswers != nullptr;
  const auto member = memberOf(window_, category.catalogID);
  if (!member) return false;
  CPictaraSession& session = *window_.GetSession();
  // A category without an entry gets an empty pointer here, which counts as expired and lets the
  // run go on.
  if (!running_[category].expired() || !takesRecords(session, member->catalog)) return true;

  const int32_t id = category.categoryID;
  CXString name;
  uint32_t flags = 0;
  if (FAILED(member->categories->getCategoryName(id, &name)) ||
      FAILED(member->categories.as<ICategories2>()->getCategoryType(id, &flags))) {
    return false;
  }
  if ((flags & kFolderBits) != kFolderBits) return fail(SyncError::kNoFolderCategory, name);
  const SyncSettings settings(&session, *member);
  const std::vector<uint8_t> reference = settings.folderReference(id);
  if (reference.empty()) return fail(SyncError::kNoFolderReference, name);

  CAppEnv* env = nullptr;
  const auto folder = loadFolder(session, reference, &env);
  const auto search = searches_.find(category);
  // A disk that is slow each time would otherwise never have its turn.
  const bool hasAnswered = search != searches_.end() && !search->second.isRunning();
  // The timer leaves a search that is still running alone. A start by the user replaces it, so
  // that the new callback is the one that gets called.
  if (search != searches_.end() && !hasAnswered && !whenItAnswers) return true;
  searches_.erase(category);
  // What the timer has begun is still due at its next check.
  const auto goOn = whenItAnswers ? std::move(whenItAnswers) : [] {};
  // If the disk doesn't answer quickly, the search stays in searches_ and calls goOn later. A
  // folder that couldn't be loaded skips this and fails below as unreachable.
  if (folder && !hasAnswered && !searches_.try_emplace(category, goOn).first->second.isQuick(env, {folder})) {
    return true;
  }
  searches_.erase(category);
  const auto assets = assetsOf(folder);
  if (!assets) return fail(SyncError::kFolderUnreachable, name);

  CXString setName = settings.read(id, kHandlingSet, &ICategories::getStringValue).value_or(CXString());
  CXString templateName = settings.read(id, kTemplate, &ICategories::getStringValue).value_or(CXString());
  // Only the job's callback holds this pointer for long; running_ just watches it. When the window
  // drops the job, or this method returns early, the entry expires by itself and the category can
  // start again.
  const auto run = std::make_shared<CategoryKey>(category);
  running_[category] = run;
  if (byUser) {
    if (!window_.ResolveHandlingSetAndTemplate(member->catalog, &setName, &templateName)) return false;
  } else {
    // Nobody waits for a question, and it would take the keys of whoever is typing.
    const auto sets = shell::setsForCataloging(*window_.GetCollection(), member->catalog, setName, templateName);
    // Once the category's own permission template has gone, another one might show the files to the wrong people.
    if (!sets || (sets->permissionTemplate.ask && !templateName.isEmpty())) return false;
    setName = sets->handlingSet.name;
    templateName = sets->permissionTemplate.name;
  }
  return window_.CatalogAssetCollection(assets, setName, templateName, category.catalogID, id,
                                        [this, run] { AutoSyncUpdateNextStart(*run); });
}

// Takes the key by value, so it doesn't depend on the job's own copy. The settings are read
// afresh, since they may have been changed during the run. After a start by hand ahead of time,
// the next start is still to come and stays as it was.
void tAutoSyncRec::AutoSyncUpdateNextStart(CategoryKey category) {
  const ErrorSilencer silence;
  running_.erase(category);
  const auto member = memberOf(window_, category.catalogID);
  if (!member) return;
  const SyncSettings settings(window_.GetSession(), *member);
  const auto start = settings.read(category.categoryID, kNextStart, &ICategories::getDateValue);
  const auto period = settings.read(category.categoryID, kPeriod, &ICategories::getLongValue);
  if (!start || !period) return;
  member->categories->setDateValue(category.categoryID, *settings.field(kNextStart),
                                   AutoSyncNextStart(*start, *period, oiuCurrentTime()));
}
