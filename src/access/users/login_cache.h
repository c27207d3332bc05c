// The users whom the server has looked up, with what they may do. Safe to call from any thread.
#pragma once

#include <atomic>
#include <chrono>
#include <mutex>
#include <unordered_map>

#include "access/users/principals.h"
#include "access/users/user_rights.h"

struct KnownUser {
  using Clock = std::chrono::steady_clock;

  bool isExpired() const { return goodUntil < Clock::now(); }

  std::shared_ptr<const UserRights> rights;
  int32_t recordID = 0;  ///< 0 without a record.
  /// What comes from a directory of users must be asked again some time, and what goes by today's date tomorrow.
  Clock::time_point goodUntil = Clock::time_point::max();
  AccountState account;
};

class LoginCache {
 public:
  using Pointer = std::shared_ptr<const KnownUser>;

  /// In any case. Null when there is none.
  Pointer findByName(const CXString& loginName) { return findIn(byName_, loginName); }
  Pointer findByKey(const CXString& userKey) { return findIn(byKey_, userKey); }
  /// Refused when anything was dropped since `changes` was read.
  void put(const CXString& name, Pointer user, uint64_t changes);

  /// That user, and all who were found without a record: one of them may be meant.
  void dropRecord(int32_t recordID);
  void drop(const CXString& loginName);
  void clear();

  /// How often the user's connections have been ended. One that was made at an earlier count is over.
  uint32_t endingsOf(int32_t recordID);
  void endConnectionsOf(int32_t recordID);

  /// Grows with each drop: what was read before may be out of date.
  uint64_t changes() const { return changes_.load(std::memory_order_acquire); }

 private:
  using Users = std::unordered_map<std::u16string, Pointer>;

  Pointer findIn(const Users& users, const CXString& wanted);
  template <class Condition>
  void dropIf(const Condition& isMeant);

  static CXString folded(CXString text);

  std::mutex lock_;
  std::atomic<uint64_t> changes_ = 0;
  Users byName_;
  Users byKey_;
  std::unordered_map<int32_t, uint32_t> endings_;
};
