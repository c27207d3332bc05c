// The servers of a collection file. Somebody who cannot wait for them logs on from another thread before the file is
// loaded:
//
//   const auto servers = std::make_shared<CollectionServers>(path);
//   if (!servers->isEmpty()) ... servers->logOn(); ... CCollectionFileMCC::LoadUnicode(..., servers.get());
#pragma once

#include <map>
#include <optional>

#include "base/error/error_state.h"
#include "base/text/cxstring.h"
#include "interfaces/values/pack.h"
#include "model/server/server.h"
#include "services/heap/ref.h"

class CollectionServers {
 public:
  /// By address and user name, as the file has them.
  using Login = std::pair<std::optional<CXString>, std::optional<CXString>>;
  static Login loginOf(IPack* catalog);

  CollectionServers() = default;
  /// Asks the user for the passwords that the file lacks, so this is for the main thread. Without a file that can be
  /// read there are no servers.
  explicit CollectionServers(const CXString& path);

  bool isEmpty() const { return entries_.empty(); }
  /// Asks all servers at the same time, and each only once, also when it refuses. Leaves no error.
  void logOn();

  bool knows(const Login& login) const { return entries_.contains(login); }
  /// Null where the log-on has failed, whose error is then pending.
  CRefPtr<CServer> find(const Login& login) const;
  void add(const Login& login, CServer* server) { entries_[login].server = CRefPtr<CServer>(server); }

 private:
  struct Entry {
    CInterfacePtr<IPack> catalog;  ///< The first of the server's. Null when the user has cancelled.
    CRefPtr<CServer> server;
    SavedError error;
  };

  std::map<Login, Entry> entries_;
};
