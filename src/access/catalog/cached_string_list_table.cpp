#include "access/catalog/cached_string_list_table.h"

#include "access/catalog/catalog_object_error.h"
#include "access/layout/table_layout.h"
#include "access/notify/listening.h"

CInterfacePtr<IStringListTable> CCachedStringListTable::started() {
  std::unique_lock guard(lock_);
  const auto table = table_;
  const bool closed = closed_;
  const bool usable = table && owner_;
  const bool started = started_;
  guard.unlock();

  if (!usable) {
    reportError(closed ? CatalogObjectError::kStringListClosed : CatalogObjectError::kNoTableOrOwner);
    return nullptr;
  }
  if (started || listenTo(table)) return table;
  close();
  return nullptr;
}

bool CCachedStringListTable::listenTo(IStringListTable* table) {
  CXString name;
  if (FAILED(table->getTableName(&name))) return false;
  {
    const std::scoped_lock guard(lock_);
    if (std::exchange(started_, true)) return true;
    name_ = name;
  }
  if (!queryInterface<IUpdateSource>(table)) return true;
  if (!listening::start<INotifyClosing, INotifyStringListTable>(table, this)) return false;

  // Other threads may have read, or closed the cache, while nobody listened.
  std::unique_lock guard(lock_);
  ++changes_;
  entries_.clear();
  idsByPosition_.clear();
  if (!closed_) return true;
  guard.unlock();
  stopListeningTo(table);
  return fail(CatalogObjectError::kStringListClosed);
}

void CCachedStringListTable::stopListeningTo(IStringListTable* table) {
  listening::stop<INotifyClosing, INotifyStringListTable>(table, this);
}

CInterfacePtr<CTableLayout> CCachedStringListTable::holdOwner() const {
  return CInterfacePtr<CTableLayout>::adopt(owner_ && owner_->tryAddRef() ? owner_ : nullptr);
}

HRESULT CCachedStringListTable::close() {
  const CInterfacePtr<CCachedStringListTable> self(this);
  std::unique_lock guard(lock_);
  if (std::exchange(closed_, true)) return S_OK;
  const auto owner = holdOwner();
  const auto table = std::exchange(table_, nullptr);
  const CXString name = name_;
  const bool started = started_;
  owner_ = nullptr;
  entries_.clear();
  idsByPosition_.clear();
  guard.unlock();

  if (!started) return S_OK;
  if (owner) owner->forgetStringList(name);
  stopListeningTo(table);
  return S_OK;
}

HRESULT CCachedStringListTable::forwardQuery(const IID& iid, void** object) {
  std::unique_lock guard(lock_);
  const auto table = table_;
  guard.unlock();
  return table ? table->QueryInterface(iid, object) : E_NOINTERFACE;
}

HRESULT CCachedStringListTable::forget(int32_t id, int32_t firstMoved) {
  std::unique_lock guard(lock_);
  ++changes_;
  entries_.erase(id);
  idsByPosition_.erase(idsByPosition_.lower_bound(firstMoved), idsByPosition_.end());
  const auto owner = holdOwner();
  const CXString name = name_;
  guard.unlock();

  if (owner) owner->stringListChanged(name);
  return S_OK;
}

// ---- Reading

auto CCachedStringListTable::entryAt(IStringListTable* table, int32_t position, uint8_t language)
    -> std::optional<CCacheEntry> {
  std::unique_lock guard(lock_);
  if (const auto id = idsByPosition_.find(position); id != idsByPosition_.end()) {
    const auto known = entries_.find(id->second);
    if (known != entries_.end() && known->second.language == language) return known->second;
  }
  const uint64_t changes = changes_;
  guard.unlock();

  CCacheEntry entry{0, language, {}, false};
  if (FAILED(table->getStringAt(position, language, &entry.id, &entry.text, &entry.exact))) return std::nullopt;

  guard.lock();
  if (changes == changes_) {
    idsByPosition_[position] = entry.id;
    entries_[entry.id] = entry;
  }
  return entry;
}

auto CCachedStringListTable::entryWithID(IStringListTable* table, int32_t id, uint8_t language)
    -> std::optional<CCacheEntry> {
  std::unique_lock guard(lock_);
  const auto known = entries_.find(id);
  if (known != entries_.end() && known->second.language == language) return known->second;
  const uint64_t changes = changes_;
  guard.unlock();

  CCacheEntry entry{id, language, {}, false};
  if (FAILED(table->getStringByID(id, language, &entry.text, &entry.exact))) return std::nullopt;

  guard.lock();
  if (changes == changes_) entries_[id] = entry;
  return entry;
}

void CCachedStringListTable::fillOnce(IStringListTable* table, uint8_t language) {
  {
    const std::scoped_lock guard(lock_);
    if (std::exchange(filled_, true)) return;
  }
  const ErrorSilencer silencer;
  int32_t count = 0;
  table->countStrings(&count);
  for (int32_t position = 0; position < count; ++position) {
    if (!entryAt(table, position, language)) return;
  }
}

HRESULT CCachedStringListTable::handOut(const std::optional<CCacheEntry>& entry, int32_t* id, CXString* text,
                                        bool* exact) {
  if (!entry) return E_FAIL;
  if (id) *id = entry->id;
  if (text) *text = entry->text;
  if (exact) *exact = entry->exact;
  return S_OK;
}

HRESULT CCachedStringListTable::getStringAt(int32_t position, uint8_t language, int32_t* id, CXString* text,
                                            bool* exact) {
  const auto table = started();
  return table ? handOut(entryAt(table, position, language), id, text, exact) : E_FAIL;
}

HRESULT CCachedStringListTable::getStringByID(int32_t id, uint8_t language, CXString* text, bool* exact) {
  const auto table = started();
  if (!table) return E_FAIL;
  fillOnce(table, language);
  return handOut(entryWithID(table, id, language), nullptr, text, exact);
}

// ---- What only the list itself can do. Its changes come back as notifications.

template <class... Parameters, class... Arguments>
HRESULT CCachedStringListTable::forward(HRESULT (IStringListTable::*operation)(Parameters...),
                                        const Arguments&... arguments) {
  const auto table = started();
  return table ? (table.get()->*operation)(arguments...) : E_FAIL;
}

HRESULT CCachedStringListTable::countStrings(int32_t* count) { return forward(&IStringListTable::countStrings, count); }

HRESULT CCachedStringListTable::getTableName(CXString* name) { return forward(&IStringListTable::getTableName, name); }

HRESULT CCachedStringListTable::appendString(uint8_t language, const CXString& text, int32_t* id) {
  return forward(&IStringListTable::appendString, language, text, id);
}

HRESULT CCachedStringListTable::insertStringAt(uint8_t language, const CXString& text, int32_t position, int32_t* id) {
  return forward(&IStringListTable::insertStringAt, language, text, position, id);
}

HRESULT CCachedStringListTable::insertStringBeside(uint8_t language, const CXString& text, int32_t neighbourID,
                                                   StringPlacement placement, int32_t* id) {
  return forward(&IStringListTable::insertStringBeside, language, text, neighbourID, placement, id);
}

HRESULT CCachedStringListTable::setString(int32_t id, uint8_t language, const CXString& text) {
  return forward(&IStringListTable::setString, id, language, text);
}

HRESULT CCachedStringListTable::removeStringAt(int32_t position) {
  return forward(&IStringListTable::removeStringAt, position);
}

HRESULT CCachedStringListTable::removeStringByID(int32_t id) {
  return forward(&IStringListTable::removeStringByID, id);
}

HRESULT CCachedStringListTable::appendStringWithID(uint8_t language, const CXString& text, int32_t id) {
  return forward(&IStringListTable::appendStringWithID, language, text, id);
}

HRESULT CCachedStringListTable::insertStringAtWithID(uint8_t language, const CXString& text, int32_t position,
                                                     int32_t id) {
  return forward(&IStringListTable::insertStringAtWithID, language, text, position, id);
}

HRESULT CCachedStringListTable::insertStringBesideWithID(uint8_t language, const CXString& text, int32_t neighbourID,
                                                         StringPlacement placement, int32_t id) {
  return forward(&IStringListTable::insertStringBesideWithID, language, text, neighbourID, placement, id);
}
