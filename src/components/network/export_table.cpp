#include "components/network/export_table.h"

#include <algorithm>

namespace network {

void ExportTable::open(const Connection* connection) {
  const std::scoped_lock guard(lock_);
  byConnection_.try_emplace(connection);
}

std::vector<CInterfacePtr<IMessageSink>> ExportTable::close(const Connection* connection) {
  std::vector<CInterfacePtr<IMessageSink>> sinks;
  const std::scoped_lock guard(lock_);
  if (const auto listed = byConnection_.extract(connection)) {
    for (const auto& [sink, id] : listed.mapped()) {
      if (sinks.empty() || sinks.back() != sink) sinks.emplace_back(sink);
      byID_.erase(id);
    }
  }
  return sinks;
}

int32_t ExportTable::add(const Export& entry) {
  const std::scoped_lock guard(lock_);
  const auto listed = byConnection_.find(entry.connection.get());
  if (listed == byConnection_.end()) return 0;
  if (entry.role == Export::Role::kServerObject && listed->second.size() >= kMostObjects) return 0;
  do {
    lastID_ = lastID_ % INT32_MAX + 1;
  } while (!byID_.try_emplace(lastID_, entry).second);
  listed->second.emplace(entry.sink, lastID_);
  return lastID_;
}

std::optional<Export> ExportTable::find(int32_t id) {
  const std::scoped_lock guard(lock_);
  const auto found = byID_.find(id);
  return found == byID_.end() ? std::nullopt : std::optional(found->second);
}

CInterfacePtr<IMessageSink> ExportTable::remove(int32_t id, const Connection* connection) {
  Export removed;
  const std::scoped_lock guard(lock_);
  const auto found = byID_.find(id);
  if (found == byID_.end() || found->second.connection.get() != connection) return nullptr;
  removed = std::move(found->second);
  byID_.erase(found);
  unlist(id, removed);
  const bool wasLast = !byConnection_.at(connection).contains(removed.sink);
  return wasLast && removed.role == Export::Role::kServerObject ? removed.sink : nullptr;
}

bool ExportTable::move(int32_t id, const std::shared_ptr<Connection>& connection) {
  const std::scoped_lock guard(lock_);
  const auto found = byID_.find(id);
  const auto listed = byConnection_.find(connection.get());
  if (found == byID_.end() || listed == byConnection_.end()) return false;
  unlist(id, found->second);
  found->second.connection = connection;
  listed->second.emplace(found->second.sink, id);
  return true;
}

std::vector<std::pair<int32_t, Export>> ExportTable::findAll(IMessageSink* sink) {
  std::vector<std::pair<int32_t, Export>> found;
  const std::scoped_lock guard(lock_);
  for (const auto& [connection, ids] : byConnection_) {
    const auto [first, last] = ids.equal_range(sink);
    for (auto listed = first; listed != last; ++listed) found.emplace_back(*byID_.find(listed->second));
  }
  return found;
}

void ExportTable::unlist(int32_t id, const Export& entry) {
  IDsBySink& ids = byConnection_.at(entry.connection.get());
  const auto [first, last] = ids.equal_range(entry.sink);
  ids.erase(std::find_if(first, last, [&](const auto& listed) { return listed.second == id; }));
}

}  // namespace network
