#include "access/server_modules/table_transactions.h"

#include <algorithm>

#include "access/database/database_error.h"
#include "access/notify/listening.h"
#include "access/server_modules/table_views.h"
#include "base/values/value_objects.h"
#include "interfaces/database/db_categories.h"
#include "interfaces/fields/built_in_fields.h"

namespace {

using namespace category_field_uid;

constexpr GUID kCategoryFields[] = {
    kName,         kCategoryType, kParentID, kOriginalID, kMacintoshVolumeID, kMacintoshDirectoryID, kWindowsFolderPath,
    kURLFolderPath};

constexpr int32_t stored(CategoryType type) { return static_cast<int32_t>(type); }

CInterfacePtr<ITableRecord> viewOf(IRecord* record) { return makeObject<CTableRecord>(record); }

}  // namespace

HRESULT CTableTransactions::initialize(ITable* table, const CServerPlugIns& plugIns, ICatalogInfo* catalog,
                                       IClientInfo* client, IDatabase* database, const CXString& tableName) {
  const auto properties = queryInterface<IFieldProperties>(table);
  if (!properties || !queryInterface<IUpdateSource>(table)) return fail(DatabaseError::kMissingInterface);
  if (tableName == table_name::kCategories && !findCategoryFields(properties)) return E_FAIL;
  table_ = table;
  tableFields_ = makeObject<CTableFields>(FieldTable{tableName, database, table, properties});

  Modules following;
  for (const tServerModuleDesc& entry : plugIns.getModulesOffering(ICatalogTransaction::kIID)) {
    const ErrorSilencer decliningIsNoError;
    CInterfacePtr<ITableTransaction> transaction;
    const HRESULT created = entry.module.as<ICatalogTransaction>()->createTableTransaction(
        catalog, client, tableName.data(), tableFields_, transaction.out());
    if (SUCCEEDED(created) && transaction) following.push_back(transaction);
  }
  if (!following.empty()) modules_ = std::make_shared<const Modules>(std::move(following));

  const bool listens =
      listening::start<INotifyClosing, INotifyTableLayout, INotifyTableRecordsInternal2, INotifyTableRecordsInternal>(
          table, this);
  if (!listens) close();
  return toResult(listens);
}

bool CTableTransactions::findCategoryFields(IFieldProperties* properties) {
  for (const GUID& guid : kCategoryFields) {
    int32_t id = 0;
    bool found = false;
    if (FAILED(properties->findFieldByGUID(guid, &id, nullptr, nullptr, nullptr, &found))) return false;
    if (found) categoryFieldIDs_[guid] = id;
  }
  return true;
}

void CTableTransactions::close() {
  std::unique_lock guard(lock_);
  const auto table = std::move(table_);
  const auto tableFields = std::move(tableFields_);
  const auto releasedOutsideTheLock = std::move(modules_);
  guard.unlock();
  listening::stop<INotifyClosing, INotifyTableLayout, INotifyTableRecordsInternal2, INotifyTableRecordsInternal>(table,
                                                                                                                 this);
}

std::shared_ptr<const CTableTransactions::Modules> CTableTransactions::modules() const {
  const std::scoped_lock guard(lock_);
  return modules_;
}

bool CTableTransactions::isApproved() const {
  const std::scoped_lock guard(lock_);
  return approvedThreads_.contains(std::this_thread::get_id());
}

void CTableTransactions::setApproved(bool approved) {
  const std::scoped_lock guard(lock_);
  if (approved) {
    approvedThreads_.insert(std::this_thread::get_id());
  } else {
    approvedThreads_.erase(std::this_thread::get_id());
  }
}

// ---- Checks

template <class Question>
HRESULT CTableTransactions::approve(Question ask) {
  const auto following = modules();
  if (!following) return S_OK;
  const bool approved = std::ranges::all_of(*following, [&](ITableTransaction* module) {
    const HRESULT answer = ask(module);
    return answer == S_OK || answer == E_NOTIMPL;
  });
  setApproved(approved);
  if (!approved && pendingErrorCode() == 0) fail(AccessError::kChangeRefused);
  return toResult(approved);
}

HRESULT CTableTransactions::addField(const CXString& name, BaseType type) {
  return approve([&](ITableTransaction* module) { return module->canAddField(name.data(), type); });
}

HRESULT CTableTransactions::modifyField(int32_t field) {
  return approve([&](ITableTransaction* module) { return module->canModifyField(field); });
}

HRESULT CTableTransactions::deleteField(int32_t field) {
  return approve([&](ITableTransaction* module) { return module->canDeleteField(field); });
}

HRESULT CTableTransactions::addRecord(IRecord* record) {
  const auto view = viewOf(record);
  return approve([&](ITableTransaction* module) -> HRESULT {
    return record ? module->canAddRecord(view) : fail(AccessError::kBadArgument);
  });
}

HRESULT CTableTransactions::updateRecord(int32_t id, IRecord* values) {
  const auto view = viewOf(values);
  return approve([&](ITableTransaction* module) -> HRESULT {
    return values ? module->canUpdateRecord(id, view) : fail(AccessError::kBadArgument);
  });
}

HRESULT CTableTransactions::deleteRecord(int32_t id) {
  return approve([&](ITableTransaction* module) { return module->canDeleteRecord(id); });
}

// ---- Checks of categories

CInterfacePtr<IRecord> CTableTransactions::categoryRecord(std::initializer_list<CategoryValue> values) const {
  const auto record = newRecord();
  const auto put = [&](const CategoryValue& item) {
    const auto field = categoryFieldIDs_.find(item.field);
    if (field == categoryFieldIDs_.end()) return true;
    const auto* text = std::get_if<CXString>(&item.value);
    return SUCCEEDED(text ? record->putString(field->second, *text)
                          : record->putLong(field->second, std::get<int32_t>(item.value)));
  };
  return record && std::ranges::all_of(values, put) ? record : nullptr;
}

HRESULT CTableTransactions::addCategory(const CXString& name, int32_t parentID) {
  return addRecord(
      categoryRecord({{kName, name}, {kCategoryType, stored(CategoryType::kOrdinary)}, {kParentID, parentID}}));
}

HRESULT CTableTransactions::addRelatedCategory(const CXString& name, int32_t parentID, int32_t originalID) {
  return addRecord(categoryRecord({{kName, name},
                                   {kCategoryType, stored(CategoryType::kRelated)},
                                   {kParentID, parentID},
                                   {kOriginalID, originalID}}));
}

HRESULT CTableTransactions::addMacOSDirectoryCategory(const CXString& name, int32_t parentID, int32_t volumeID,
                                                      int32_t directoryID) {
  return addRecord(categoryRecord({{kName, name},
                                   {kCategoryType, stored(CategoryType::kNumbered)},
                                   {kParentID, parentID},
                                   {kMacintoshVolumeID, volumeID},
                                   {kMacintoshDirectoryID, directoryID}}));
}

HRESULT CTableTransactions::addWindowsDirectoryCategory(const CXString& name, int32_t parentID, const CXString& path) {
  return addRecord(categoryRecord({{kName, name},
                                   {kCategoryType, stored(CategoryType::kFolder)},
                                   {kParentID, parentID},
                                   {kWindowsFolderPath, path}}));
}

HRESULT CTableTransactions::addURLDirectoryCategory(const CXString& name, int32_t parentID, const CXString& url) {
  return addRecord(categoryRecord(
      {{kName, name}, {kCategoryType, stored(CategoryType::kURI)}, {kParentID, parentID}, {kURLFolderPath, url}}));
}

HRESULT CTableTransactions::setCategoryParent(int32_t id, int32_t parentID) {
  return updateRecord(id, categoryRecord({{kParentID, parentID}}));
}

HRESULT CTableTransactions::makeNormalCategory(int32_t id) {
  return updateRecord(id, categoryRecord({{kCategoryType, stored(CategoryType::kOrdinary)}}));
}

HRESULT CTableTransactions::makeRelatedCategory(int32_t id, int32_t originalID) {
  return updateRecord(id, categoryRecord({{kCategoryType, stored(CategoryType::kRelated)}, {kOriginalID, originalID}}));
}

HRESULT CTableTransactions::setMacOSDirectory(int32_t id, int32_t volumeID, int32_t directoryID) {
  return updateRecord(id, categoryRecord({{kCategoryType, stored(CategoryType::kNumbered)},
                                          {kMacintoshVolumeID, volumeID},
                                          {kMacintoshDirectoryID, directoryID}}));
}

HRESULT CTableTransactions::setWindowsDirectory(int32_t id, const CXString& path) {
  return updateRecord(id, categoryRecord({{kCategoryType, stored(CategoryType::kFolder)}, {kWindowsFolderPath, path}}));
}

HRESULT CTableTransactions::setURLDirectory(int32_t id, const CXString& url) {
  return updateRecord(id, categoryRecord({{kCategoryType, stored(CategoryType::kURI)}, {kURLFolderPath, url}}));
}

HRESULT CTableTransactions::renameCategory(int32_t id, const CXString& name) {
  return updateRecord(id, categoryRecord({{kName, name}}));
}

// ---- Notices

template <class Notice, class... Arguments>
HRESULT CTableTransactions::tell(Notice notice, const Arguments&... arguments) const {
  if (const auto following = modules()) {
    for (ITableTransaction* module : *following) (module->*notice)(arguments...);
  }
  return S_OK;
}

HRESULT CTableTransactions::fieldAdded(int32_t field) {
  return isApproved() ? tell(&ITableTransaction::fieldAdded, field) : S_OK;
}

HRESULT CTableTransactions::fieldUpdated(int32_t field) {
  return isApproved() ? tell(&ITableTransaction::fieldUpdated, field) : S_OK;
}

HRESULT CTableTransactions::fieldDeleted(int32_t field) {
  return isApproved() ? tell(&ITableTransaction::fieldDeleted, field) : S_OK;
}

HRESULT CTableTransactions::recordAdded(int32_t id, IRecord* record, IPack*) {
  return isApproved() ? tell(&ITableTransaction::recordAdded, id, viewOf(record)) : S_OK;
}

HRESULT CTableTransactions::recordUpdated(int32_t id, IRecord* before, IRecord* after, IPack*) {
  return isApproved() ? tell(&ITableTransaction::recordUpdated, id, viewOf(before), viewOf(after)) : S_OK;
}

HRESULT CTableTransactions::recordDeleted(int32_t id, IRecord* record, IPack*) {
  return isApproved() ? tell(&ITableTransaction::recordDeleted, id, viewOf(record)) : S_OK;
}

HRESULT CTableTransactions::reindexBegin() { return tell(&ITableTransaction::rebuildStarted); }

HRESULT CTableTransactions::reindexEnd() { return tell(&ITableTransaction::rebuildFinished); }

HRESULT CTableTransactions::recordReindexed(int32_t id, IRecord* record) {
  return tell(&ITableTransaction::recordRebuilt, id, viewOf(record));
}
