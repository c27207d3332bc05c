/*
 * Keeps a record file and a map of names to packs in step, so that lookups are answered from
 * memory and changes go to both. Opening fills the map from the file; after that each change takes
 * the change lock, asks the observer, writes the file and only then touches the map. The map has
 * its own lock, held just for the moment of copying or replacing an entry, so readers do not wait
 * while the file is written. Each replacement of the map or of an entry raises the generation.
 */
#include "engine/storage/master/named_records.h"

#include "base/error/error.h"
#include "base/util/scope_guard.h"
#include "engine/storage/master/definition_keys.h"

using namespace storage;

// The names are cleared before the new file is made, so a failure leaves an empty store that
// reports itself as not loaded.
bool CNamedRecords::create() {
  const auto guard = lockForChange();
  {
    const std::scoped_lock entriesGuard(entriesLock_);
    entries_.clear();
    ++generation_;
  }
  file_ = makeObject<CRecordFile>();
  loaded_ = SUCCEEDED(file_->createAt(container_, logicalFile_));
  return loaded_;
}

bool CNamedRecords::open(bool* damaged) {
  return SUCCEEDED(guarded([&] {
    const Container& container = container_->physicalFile().container();
    // A vacant place means that the container has no such file at all. That fails the opening,
    // while unreadable records inside a file only set the damage flag.
    if (container.pagesOf(logicalFile_) == CPageMaps::kVacant)
      throw StorageError(Fault::kBadContainer, container.path());
    file_ = makeObject<CRecordFile>();
    check(file_->open(container_, logicalFile_));
    check(loadNames(damaged));
  }));
}

// The snapshots must be taken first, because loadNames replaces the map with what the file still
// holds. Suppose A and B were loaded, and the repaired file has two records named A and none named
// B: the second A is a stray and is deleted, then B is added from memory. For a name that the file
// still has, the file's record is kept. The chain stops at the first step that fails.
bool CNamedRecords::repair() {
  const auto guard = lockForChange();
  if (!file_) return fail(Fault::kNoLogicalFile);
  const auto loaded = snapshots();
  std::vector<int32_t> strays;
  const auto drop = [&](int32_t id) { return SUCCEEDED(file_->deleteRecord(id, false, nullptr)); };
  const auto keep = [&](const auto& named) { return hasRecord(named.first) || addRecord(named.first, *named.second); };
  return SUCCEEDED(file_->beginBatch()) && SUCCEEDED(file_->checkAndRepair(nullptr)) && SUCCEEDED(file_->endBatch()) &&
         loadNames(nullptr, &strays) && std::ranges::all_of(strays, drop) && std::ranges::all_of(loaded, keep);
}

bool CNamedRecords::restoreMissing(Bytes olderFile,
                                   const std::function<Pack(const CXString& name, PackView record)>& adapt) {
  if (olderFile.size() <= BlockFile::kFirstBlock) return true;
  const auto guard = lockForChange();
  const auto older = makeObject<CRecordFile>();
  int32_t number = 0;
  if (FAILED(older->create(container_, &number))) return false;
  // The older state lives in a temporary file of the same container, which is deleted on every way
  // out from here.
  const ScopeGuard remove([&] { older->deleteFile(); });
  return SUCCEEDED(guarded([&] {
    Container& container = container_->physicalFile().container();
    {
      const Container::Change change(container);
      // Only the bytes from kFirstBlock on are copied; what lies before them stays as create()
      // made it. The repair below has to run before records are counted or read.
      LogicalFile(container, number).write(BlockFile::kFirstBlock, olderFile.subspan(BlockFile::kFirstBlock));
    }
    int32_t count = 0;
    check(older->checkAndRepair(nullptr));
    check(older->getRecordCount(&count));
    std::vector<int32_t> ids(count);
    if (count > 0) check(older->getRecordIDs(0, count, ids.data(), &count));
    for (const int32_t id : ids) {
      Pack record;
      check(older->readRecord(id, &record));
      const auto name = record.view().getString(definition_key::kRecordName);
      // Each added record enters the map at once, so if the older file has a name twice, the first
      // record that is added wins.
      if (!name || hasRecord(*name)) continue;
      if (const Pack adapted = adapt(*name, record)) check(addRecord(*name, adapted));
    }
  }));
}

// Fills a map of its own and swaps it in at the end, so readers see either the old names or the
// new ones, never a part. A record that cannot be read is skipped and is not a stray. With three
// records named A, A and B, the map gets two entries; two is less than three, so damage is
// reported and the second A is the stray.
bool CNamedRecords::loadNames(bool* damaged, std::vector<int32_t>* strays) {
  bool incomplete = false;
  int32_t count = 0;
  if (FAILED(file_->isMarkedAsChanging(&incomplete)) || FAILED(file_->getRecordCount(&count))) return false;

  std::map<CXString, Entry> entries;
  const ErrorSilencer toldByTheFlag;
  for (int32_t position = 0; position < count; ++position) {
    int32_t id = 0;
    int32_t copied = 0;
    if (FAILED(file_->getRecordIDs(position, 1, &id, &copied))) break;
    Pack record;
    if (FAILED(file_->readRecord(id, &record))) continue;
    const auto name = record.view().getString(definition_key::kRecordName);
    const bool listed = name && entries.try_emplace(*name, Entry{id, std::make_shared<Pack>(std::move(record))}).second;
    if (!listed && strays) strays->push_back(id);
  }
  if (incomplete || std::ssize(entries) < count) setOptional(damaged, true);

  const std::scoped_lock guard(entriesLock_);
  entries_ = std::move(entries);
  ++generation_;
  loaded_ = true;
  return true;
}

bool CNamedRecords::reportDamage() const {
  fail(Fault::kDamaged);
  container_->physicalFile().handleDamage();
  return false;
}

// Returns a copy of the entry. Its shared pointer keeps the pack alive and unchanged after the
// lock is released, even if the name is updated or removed meanwhile.
std::optional<CNamedRecords::Entry> CNamedRecords::find(const CXString& name) const {
  const std::shared_lock guard(entriesLock_);
  const auto found = entries_.find(name);
  return found == entries_.end() ? std::nullopt : std::optional(found->second);
}

bool CNamedRecords::hasRecord(const CXString& name) const { return find(name).has_value(); }

std::vector<CXString> CNamedRecords::names() const {
  const std::shared_lock guard(entriesLock_);
  std::vector<CXString> all;
  for (const auto& [name, entry] : entries_) all.push_back(name);
  return all;
}

std::vector<std::pair<CXString, CNamedRecords::Snapshot>> CNamedRecords::snapshots() const {
  const std::shared_lock guard(entriesLock_);
  std::vector<std::pair<CXString, Snapshot>> all;
  for (const auto& [name, entry] : entries_) all.emplace_back(name, entry.record);
  return all;
}

CNamedRecords::Snapshot CNamedRecords::getRecord(const CXString& name) const {
  if (std::optional<Entry> entry = find(name)) return std::move(entry->record);
  reportDamage();
  return nullptr;
}

bool CNamedRecords::addRecord(const CXString& name, PackView record) { return store(name, record, true); }

bool CNamedRecords::updateRecord(const CXString& name, PackView record) { return store(name, record, false); }

bool CNamedRecords::store(const CXString& name, PackView record, bool isNew) {
  const auto guard = lockForChange();
  if (!file_) return fail(Fault::kNoLogicalFile);
  const std::optional<Entry> old = find(name);
  // Catches both wrong cases: adding a name that exists (true == true) and updating one that does
  // not (false == false).
  if (old.has_value() == isNew) return reportDamage();

  const auto named = std::make_shared<Pack>(record ? Pack::copyOf(record) : Pack::record());
  // The name is written into the record itself, since loadNames has nothing else to rebuild the
  // map from. A name already in the caller's pack does not count.
  if (!named->putString(definition_key::kRecordName, name.view())) return false;
  if (observer_ && !observer_(name, *named)) return false;
  int32_t id = old ? old->recordID : 0;
  if (isNew && FAILED(file_->newRecordID(&id))) return false;
  // The file comes before the map, so a failed write leaves readers with the old record.
  if (FAILED(isNew ? file_->addRecord(id, named->view()) : file_->writeRecord(id, named->view()))) return false;
  {
    const std::scoped_lock entriesGuard(entriesLock_);
    entries_[name] = {id, named};
    ++generation_;
  }
  return true;
}

bool CNamedRecords::removeRecord(const CXString& name) {
  const auto guard = lockForChange();
  const std::optional<Entry> entry = find(name);
  if (!entry) return reportDamage();
  if (observer_ && !observer_(name, {})) return false;
  if (FAILED(file_->deleteRecord(entry->recordID, false, nullptr))) return false;
  {
    const std::scoped_lock entriesGuard(entriesLock_);
    entries_.erase(name);
    ++generation_;
  }
  return true;
}
