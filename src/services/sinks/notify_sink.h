// A sink listens to an IUpdateSource and turns its events into calls of plain functions:
//
//   SinkRegistration<CNotifyTableRecords> sink_;
//   sink_.listenTo(table, Delivery::kDirect, this, nullptr, onUpdated, onDeleted);
//
// There is one callback for each event, in the interface's order, and any may be null. It gets the context and the
// event's arguments. The owner registers and unregisters from one thread; events may come from any.
//
// The sink never counts its context. Events that have been posted to the main thread are delivered even after
// `unregister`, so the owner keeps the context valid until then or checks it in the callback.
#pragma once

#include <atomic>
#include <mutex>
#include <tuple>

#include "base/text/cxstring.h"
#include "base/thread/thread_action.h"
#include "interfaces/notify/update_source.h"
#include "platform/com/com_object.h"
#include "services/classes_error.h"

enum class Delivery {
  kDirect,      ///< At once, on the notifying thread.
  kMainThread,  ///< Later and in order, with copies of the arguments, even when raised on the main thread.
};

namespace sink_detail {

template <class Method>
struct CallbackFor;

template <class Interface, class... Args>
struct CallbackFor<HRESULT (Interface::*)(Args...)> {
  using Type = void (*)(void* context, Args...);
};

template <auto kEvent>
struct Slot {
  using Callback = typename CallbackFor<decltype(kEvent)>::Type;
  Callback callback;
};

}  // namespace sink_detail

template <class Interface, auto... kEvents>
class NotifySink : public ComObject<Interface> {
 public:
  NotifySink(Delivery delivery, void* context, typename sink_detail::Slot<kEvents>::Callback... callbacks)
      : delivery_(delivery), context_(context), slots_(sink_detail::Slot<kEvents>{callbacks}...) {}

  /// Leaves the previous source. The new one keeps the sink alive until `unregister`.
  HRESULT registerTo(IUnknown* object) {
    if (source_) unregister();
    source_ = queryInterface<IUpdateSource>(object);
    if (!source_) return E_NOINTERFACE;
    // Some sources tell a new listener their state at once.
    registered_ = true;
    return source_->addListener(Interface::kIID, this->unknown());
  }

  HRESULT unregister() {
    if (!source_) return fail(ClassesError::kNotRegistered);
    registered_ = false;
    const CInterfacePtr<IUpdateSource> source = std::move(source_);
    return source->removeListener(this->unknown());
  }

  bool isRegistered() const { return registered_; }

 protected:
  using Events = Interface;

  /// Always succeeds, so that the source goes on to its other listeners.
  template <auto kEvent, class... Args>
  HRESULT deliver(const Args&... args) {
    const auto callback = std::get<sink_detail::Slot<kEvent>>(slots_).callback;
    if (!callback || !registered_) return S_OK;
    if (delivery_ == Delivery::kDirect) {
      callback(context_, args...);
    } else {
      postToMainThread([callback, context = context_, args...] { callback(context, args...); });
    }
    return S_OK;
  }

 private:
  const Delivery delivery_;
  void* const context_;
  const std::tuple<sink_detail::Slot<kEvents>...> slots_;
  CInterfacePtr<IUpdateSource> source_;
  std::atomic<bool> registered_ = false;
};

/// Owns a sink, and unregisters it when it goes.
template <class Sink>
class SinkRegistration {
 public:
  SinkRegistration() = default;
  SinkRegistration(const SinkRegistration&) = delete;
  SinkRegistration& operator=(const SinkRegistration&) = delete;
  ~SinkRegistration() { reset(); }

  template <class... Callbacks>
  bool listenTo(IUnknown* source, Delivery delivery, void* context, Callbacks... callbacks) {
    reset();
    sink_ = makeObject<Sink>(delivery, context, callbacks...);
    if (SUCCEEDED(sink_->registerTo(source))) return true;
    reset();
    return false;
  }

  void reset() {
    const CInterfacePtr<Sink> sink = std::move(sink_);
    if (!sink || !sink->isRegistered()) return;
    const ErrorSilencer silence;
    sink->unregister();
  }

  explicit operator bool() const { return sink_.get() != nullptr; }

 private:
  CInterfacePtr<Sink> sink_;
};
