// The servers that this user has met, with their keys: a text file that all his programs share. A line holds the
// server as the user named it, and its key. Safe to use from any thread and process.
#pragma once

#include <cstdint>
#include <string>

#include "base/text/cxstring.h"

namespace network {

class KnownServers {
 public:
  KnownServers();

  static std::string nameOf(const CXString& host, uint16_t port);

  /// False, with an error, for a list that is there and cannot be read.
  bool read();
  bool has(const std::string& server) const { return find(list_, server).line != 0; }
  /// Reports a server that shows another key than it did. One that is not in the list has not shown any.
  bool recognizes(const std::string& server, const std::string& key) const { return check(list_, server, key); }
  /// The first key under a name stays. Where the list cannot be written, the server is not remembered.
  bool remember(const std::string& server, const std::string& key) const;

 private:
  struct Entry {
    std::string_view key;
    int32_t line = 0;  ///< From 1.
  };

  static Entry find(std::string_view list, const std::string& server);
  bool check(std::string_view list, const std::string& server, const std::string& key) const;

  const CXString path_;
  std::string list_;
};

}  // namespace network
