// The sinks that peers can reach, by IDs that are unique in the whole process. Safe to call from any thread; it calls
// no sink, and releases none under its lock.
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <unordered_map>
#include <vector>

#include "interfaces/network/target.h"
#include "platform/com/interface_ptr.h"

namespace network {

class Connection;

struct Export {
  /// A server object hears when its last target is released; a caller only when the connection ends.
  enum class Role { kServerObject, kCaller };

  CInterfacePtr<IMessageSink> sink;
  std::shared_ptr<Connection> connection;
  Role role;
};

class ExportTable {
 public:
  /// A connection can have exports from `open` to `close`, which answers each of its sinks once.
  void open(const Connection* connection);
  std::vector<CInterfacePtr<IMessageSink>> close(const Connection* connection);

  /// A program needs a few hundred at once.
  static constexpr size_t kMostObjects = 10'000;

  /// 0 when the connection is closed, or has that many and asks for another server object.
  int32_t add(const Export& entry);
  std::optional<Export> find(int32_t id);

  /// Answers the sink when it must now hear that its peer has gone.
  CInterfacePtr<IMessageSink> remove(int32_t id, const Connection* connection);

  bool move(int32_t id, const std::shared_ptr<Connection>& connection);

  /// Every export of a sink, on any connection.
  std::vector<std::pair<int32_t, Export>> findAll(IMessageSink* sink);

 private:
  using IDsBySink = std::multimap<IMessageSink*, int32_t>;

  void unlist(int32_t id, const Export& entry);

  std::mutex lock_;
  int32_t lastID_ = 0;
  std::unordered_map<int32_t, Export> byID_;
  std::unordered_map<const Connection*, IDsBySink> byConnection_;
};

}  // namespace network
