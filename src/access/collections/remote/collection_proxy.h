// How the proxies of collections ask their stubs.
#pragma once

#include "access/remote/asking.h"
#include "access/remote/client_target_list.h"
#include "access/remote/remote_error.h"

class CollectionProxy : public CClientTargetList {
 protected:
  struct Answer {
    explicit operator bool() const { return succeeded; }

    bool succeeded = false;
    CInterfacePtr<IPack> pack;
    CInterfacePtr<ITarget> target;
  };

  using Body = remote::Body;

  /// `whenDetached` is the error of a proxy that has no target.
  explicit CollectionProxy(AccessError whenDetached) : whenDetached_(whenDetached) {}

  /// Null when there is none, which is reported.
  CInterfacePtr<ITarget> requireTarget() const;
  /// The stub can call `caller`, which may be null, until it has answered. A long task waits for the server's others.
  Answer ask(int32_t code, const Body& body = {}, IMessageSink* caller = nullptr, bool isLongTask = false) const;
  HRESULT tell(int32_t code, const Body& body = {}) const { return toResult(ask(code, body).succeeded); }

  /// Pairs of key and destination, all of which the answer must hold.
  template <class... Items>
  HRESULT fetch(int32_t code, const Body& body, Items... items) const {
    if (!(... && isGiven(items))) return fail(AccessError::kNullResult);
    const Answer answer = ask(code, body);
    return toResult(answer && packs::read(answer.pack, items...));
  }

 private:
  template <class Item>
  static bool isGiven(const Item& item) {
    if constexpr (std::is_pointer_v<Item>) return item != nullptr;
    return true;
  }

  const AccessError whenDetached_;
};
