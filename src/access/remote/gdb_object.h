// What the local, client and server forms of the catalog objects share: a kind, and the time for which a client of that
// kind waits for its server. Derive from it virtually. It never changes, so any thread may read it.
#pragma once

#include <cstdint>

#include "base/thread/locks.h"

class CGDBObject {
 public:
  static constexpr uint32_t kDefaultTimeout = 30 * 60 * 1000;
  /// The user's settings: milliseconds under the name of a kind, or under "DEFAULT" for all others.
  static constexpr char kTimeoutsKey[] = "SOFTWARE\\Orvid\\GeneralDB\\Timeouts";

  CGDBObject() = default;
  /// `kindName` is a literal.
  explicit CGDBObject(const char* kindName);
  virtual ~CGDBObject() = default;

  const char* kindName() const { return kindName_; }
  /// In milliseconds.
  uint32_t timeout() const { return timeout_; }

 private:
  const char* kindName_ = "<?\?\?>";
  uint32_t timeout_ = kDefaultTimeout;
};

using CGDBSimpleLock = CZthSimpleLock;
/// A stub holds it for reading while it serves a message, and for writing while it changes what it serves.
using CGdbReadWriteLock = CZthReadWriteLock;
