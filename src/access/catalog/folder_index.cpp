#include "access/catalog/folder_index.h"

#include "access/catalog/record_values.h"
#include "access/notify/listening.h"
#include "base/error/error.h"
#include "base/values/value_objects.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/fields/built_in_fields.h"

namespace {

size_t hashOf(const CXString& text) { return std::hash<std::u16string_view>()(text.view()); }

}  // namespace

CInterfacePtr<FolderIndex> FolderIndex::open(IDatabase* database, int32_t pathField, int32_t urlField) {
  const ErrorSilencer silencer;
  const auto categories = FieldTable::open(database, table_name::kCategories);
  if (!categories || !categories->table.as<IEnterpriseTable>()) return nullptr;
  const auto index = makeObject<FolderIndex>(*categories, pathField, urlField);
  return listening::start<INotifyTableRecords>(categories->table, index.get()) ? index : nullptr;
}

FolderIndex::FolderIndex(FieldTable categories, int32_t pathField, int32_t urlField)
    : categories_(std::move(categories)), pathField_(pathField), urlField_(urlField) {}

void FolderIndex::close() {
  closed_ = true;
  listening::stop<INotifyTableRecords>(categories_.table, this);
}

HRESULT FolderIndex::recordUpdated(int32_t id) {
  const std::scoped_lock guard(lock_);
  if (used_) changed_[id] = ++changes_;
  return S_OK;
}

void FolderIndex::forgetAll() {
  const std::scoped_lock guard(lock_);
  ++wantedLoad_;
}

CInterfacePtr<IRecord> FolderIndex::read(int32_t id) const {
  CInterfacePtr<IRecord> category;
  const auto fields = newIDList(std::array{pathField_, urlField_});
  return SUCCEEDED(categories_.table.as<IEnterpriseTable>()->getRecord(id, fields, category.out())) ? category
                                                                                                    : nullptr;
}

bool FolderIndex::addEntriesOf(IRecord* category, Entries& entries) const {
  int32_t id = 0;
  if (FAILED(category->getRecordID(&id))) return false;
  for (const int32_t field : {pathField_, urlField_}) {
    CXString text;
    if (record_values::has(category, field) && SUCCEEDED(category->getString(field, &text))) {
      entries.emplace_back(hashOf(text), id);
    }
  }
  return true;
}

bool FolderIndex::load() {
  std::unique_lock guard(lock_);
  used_ = true;
  const uint64_t load = wantedLoad_;
  if (finishedLoad_ == load) return true;
  guard.unlock();

  Entries found;
  const auto browser = categories_.browse(newQuery(categories_.name), {pathField_, urlField_});
  if (!forEachRecord(browser, [&](IRecord* category) { return addEntriesOf(category, found); })) return false;
  std::ranges::sort(found);  // which the set takes in at constant cost
  guard.lock();
  entries_.insert(found.begin(), found.end());
  finishedLoad_ = std::max(finishedLoad_, load);
  return true;
}

// A change stays listed until its entries are in place, so that no other thread's question can miss it.
void FolderIndex::readChanged() {
  std::unique_lock guard(lock_);
  const auto changed = changed_;
  guard.unlock();

  Entries found;
  for (const auto& [id, change] : changed) {
    if (const auto category = read(id)) addEntriesOf(category, found);
  }
  guard.lock();
  entries_.insert(found.begin(), found.end());
  for (const auto& [id, change] : changed) {
    if (const auto latest = changed_.find(id); latest != changed_.end() && latest->second == change)
      changed_.erase(latest);
  }
}

auto FolderIndex::candidatesFor(const CXString& text) -> std::optional<Records> {
  const ErrorSilencer silencer;  // An entry may be that of a deleted category.
  if (closed_ || !load()) return std::nullopt;
  readChanged();

  const size_t hash = hashOf(text);
  std::unique_lock guard(lock_);
  const Entries matching(entries_.lower_bound({hash, INT32_MIN}), entries_.upper_bound({hash, INT32_MAX}));
  guard.unlock();

  Records candidates;
  for (const auto& entry : matching) {
    if (auto category = read(entry.second)) candidates.push_back(std::move(category));
  }
  return candidates;
}
