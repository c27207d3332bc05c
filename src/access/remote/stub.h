// The base of the stubs through which clients reach an object of this server. Messages come on several threads at once.
//
//   class CNotesServer final : public remote::Stub<CNotesServer, INotes> {
//     std::span<const Message> messages() const override {
//       static constexpr Message kMessages[] = {
//           {message::kCountNotes, &CNotesServer::count},
//           {message::kDeleteNote, &CNotesServer::remove, Takes::kPack, Right::kAdministrator},
//       };
//       return kMessages;
//     }
//     HRESULT remove(const Request& request) {
//       const auto index = request.number(key::kIndex, 0);
//       return index ? request.object->remove(*index) : E_FAIL;
//     }
//   };
#pragma once

#include <algorithm>
#include <optional>
#include <span>
#include <vector>

#include "access/access_error.h"
#include "base/values/pack_access.h"
#include "interfaces/network/target.h"
#include "platform/com/com_object.h"
#include "platform/com/shared_ref.h"

struct IUserInfo;

namespace remote {

enum class Takes { kNothing, kPack };

/// Stubs with finer rights number theirs from `kFirstOwn` on, and test them in `mayUse`.
enum class Right : int32_t { kEverybody, kAdministrator, kFirstOwn = 16 };

/// Reports a refusal; null is nobody.
bool checkAdministrator(IUserInfo* user);

/// A number that the request must hold, within these bounds; else the error is reported.
std::optional<int32_t> readNumber(IPack* request, FourCC key, int32_t least, int32_t most = INT32_MAX);

/// One message, as its handler gets it.
template <class Served>
struct Request {
  std::optional<int32_t> number(FourCC key, int32_t least, int32_t most = INT32_MAX) const {
    return readNumber(pack, key, least, most);
  }

  CInterfacePtr<Served> object;  ///< Stays alive until the handler returns, also when the stub is closed meanwhile.
  IUserInfo* user;               ///< Null when the message does not come from a connection.
  ITarget* sender;               ///< The client's object to call back, or null.
  IPack* pack;                   ///< Never null for a message that takes a pack.
  IPack** reply;
  IMessageSink** newSink;
};

/// Closed until it is given its object, and again when the client has gone. `Self` is the stub's own class.
template <class Self, class Served, class... Interfaces>
class Stub : public ComObject<IMessageSink, ISetBaseObject, Interfaces...> {
 public:
  HRESULT setBaseObject(IUnknown* object) override {
    const auto served = queryInterface<Served>(object);
    served_.set(served);
    return toResult(served != nullptr);
  }

  HRESULT handleMessage(IUserInfo* user, int32_t code, IPack* pack, ITarget* sender, IPack** reply,
                        IMessageSink** newSink) override {
    if (code == kMessagePeerGone) close();
    const Request request{served_.get(), user, sender, pack, reply, newSink};
    if (!request.object) return kSinkClosed;

    const std::span<const Message> known = messages();
    const auto message = std::ranges::find(known, code, &Message::code);
    if (message == known.end()) return fail(unknownMessage());
    if (message->takes == Takes::kPack && !pack) return fail(AccessError::kBadArgument);
    if (!admits(user) || !mayUse(message->right, request)) return E_FAIL;
    return (static_cast<Self*>(this)->*message->handle)(request);
  }

  HRESULT setConnectionManager(IUnknown*) override { return S_OK; }

  /// All that a peer can ask.
  std::vector<int32_t> messageCodes() const {
    std::vector<int32_t> codes;
    for (const Message& message : messages()) codes.push_back(message.code);
    return codes;
  }

 protected:
  using Request = remote::Request<Served>;
  using Right = remote::Right;
  using Takes = remote::Takes;

  struct Message {
    int32_t code;
    HRESULT (Self::*handle)(const Request& request);
    Takes takes = Takes::kNothing;
    Right right = Right::kEverybody;
  };

  virtual std::span<const Message> messages() const = 0;

  /// Whether the user may still use the object at all. A refusal has been reported.
  virtual bool admits(IUserInfo* /*user*/) { return true; }

  /// A refusal has been reported.
  virtual bool mayUse(Right right, const Request& request) {
    return right == Right::kEverybody || (right == Right::kAdministrator && checkAdministrator(request.user));
  }

  /// Null while the stub is closed.
  CInterfacePtr<Served> served() const { return served_.get(); }

  virtual AccessError unknownMessage() const { return AccessError::kUnknownMessage; }

  /// Every later message is answered with `kSinkClosed`; requests in progress still end in order.
  void close() {
    if (const auto served = served_.set(nullptr)) closed(served);
  }

  /// Called once for each object that was served, when the stub lets go of it.
  virtual void closed(Served* /*served*/) {}

 private:
  SharedRef<Served> served_;
};

}  // namespace remote
