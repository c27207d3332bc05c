// A counted reference to a session. What the session itself owns takes a child reference, which does not keep it open.
#pragma once

class CPictaraSession;

class SessionRef {
 public:
  SessionRef() = default;
  SessionRef(const SessionRef&) = delete;
  SessionRef& operator=(const SessionRef&) = delete;
  ~SessionRef() { reset(); }

  void reset(CPictaraSession* session = nullptr, bool child = false);

  CPictaraSession* get() const { return session_; }
  CPictaraSession* operator->() const { return session_; }
  explicit operator bool() const { return session_ != nullptr; }
  bool isChild() const { return child_; }

  /// An ordinary reference; false, and null, without a session.
  bool handOut(CPictaraSession** session) const;

 private:
  CPictaraSession* session_ = nullptr;
  bool child_ = false;
};
