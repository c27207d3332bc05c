// What the mirroring, trigger and scheduler registries share. Each forwards to one handler, which a host supplies.
#pragma once

#include <atomic>
#include <mutex>

#include "base/text/cxstring.h"
#include "services/heap/ref.h"

struct IPack;

/// The base of a host's handlers. It starts without a reference, so a registry is usually its only owner.
class CountedHandler : public IRef {
 public:
  void AddRef() override { ++references_; }
  void Release() override {
    if (--references_ == 0) delete this;
  }

  /// The name and the data of one of the classes (of action, activity or catalog) that the handler knows.
  virtual bool getClassName(const GUID& id, CXString* name) = 0;
  virtual bool getClassData(const GUID& id, const CXString& name, IPack** data) = 0;

 protected:
  virtual ~CountedHandler() = default;

 private:
  std::atomic<int32_t> references_ = 0;
};

namespace handlers {

/// These answer a client's request about a class. Without a handler they report `ClassesError::kNoHandler`.
bool answerClassName(CountedHandler* handler, IPack* request, IPack** reply);
bool answerClassData(CountedHandler* handler, IPack* request, IPack** reply);
bool answerEmptyList(IPack** reply);

}  // namespace handlers

/// Holds the registered handler. Safe to call from any thread; a call in progress keeps its handler alive.
template <class Handler>
class HandlerRegistry {
 public:
  bool setHandler(Handler* handler) {
    CRefPtr<Handler> previous = handler;
    const std::scoped_lock guard(lock_);
    std::swap(previous, handler_);
    return true;
  }

  /// Does nothing unless `handler` is the registered one.
  bool removeHandler(Handler* handler) {
    CRefPtr<Handler> previous;
    const std::scoped_lock guard(lock_);
    if (handler_ == handler) std::swap(previous, handler_);
    return true;
  }

  CRefPtr<Handler> handler() const {
    const std::scoped_lock guard(lock_);
    return handler_;
  }

 private:
  mutable std::mutex lock_;
  CRefPtr<Handler> handler_;
};
