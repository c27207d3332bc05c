// Who has the catalog open, and how they are asked to leave it.
#include "access/database/remote/database_server.h"
#include "access/database/remote/protocol.h"
#include "access/remote/rights.h"
#include "access/users/user_rights.h"
#include "base/time/time_value.h"
#include "base/values/pack_access.h"

namespace message = database_message;
namespace key = database_key;

// All three numbers come from one getClientCounts() call, so the client gets them from the same
// counting. The requesting user is handed in because the counts are made from his point of view.
HRESULT CDatabaseServer::countClients(const Request& request) {
  const auto counts = clients_.getClientCounts(request.user);
  return packs::record(key::kClientCount, counts.all, key::kAdministratorCount, counts.administrators, key::kOtherCount,
                       counts.others)
      .handOut(request.reply);
}

// Finding nobody is an answer, not a failure: the ID then goes out as 0, and the flag beside it is
// what tells the client that there is none.
HRESULT CDatabaseServer::findAdministrator(const Request& request) {
  const auto found = clients_.findAdministrator();
  return packs::record(key::kAdministratorID, found.value_or(0), key::kIsAdministrator, found.has_value())
      .handOut(request.reply);
}

// A request without a usable index and an index for which the list has no client both end in
// E_FAIL, with no reply written.
HRESULT CDatabaseServer::getClient(const Request& request) {
  const auto index = request.number(key::kClientIndex, 0);
  const auto client = index ? clients_.getClientInfo(*index) : std::nullopt;
  if (!client) return E_FAIL;
  return packs::record(key::kUserName, client->name, key::kHost, client->host, key::kIsAdministrator,
                       client->isAdministrator, key::kClientID, client->registrationID)
      .handOut(request.reply);
}

// Shared by every request that asks clients to leave; the selector alone decides who is meant.
// Delay and notice are optional and count as 0 and as an empty text. The result is S_OK whether or
// not anybody matched.
HRESULT CDatabaseServer::disconnect(const Request& request, const CServerTargetList::Selector& selector) {
  const int32_t delay = packs::find<int32_t>(request.pack, key::kDelay).value_or(0);
  const CXString notice = packs::find<CXString>(request.pack, key::kNotice).value_or(CXString());
  // The clients get the delay as a span, the list gets it as a point in time. With a delay of 60,
  // the pack says 60 and the deadline is the present time plus 60.
  clients_.disconnectClients(packs::record(key::kDelay, delay, key::kNotice, notice), selector,
                             oiuCurrentPreciseTime() + delay);
  return S_OK;
}

HRESULT CDatabaseServer::disconnectAll(const Request& request) {
  return disconnect(request, CServerTargetList::othersThan(request.user));
}

HRESULT CDatabaseServer::disconnectClient(const Request& request) {
  const auto id = packs::get<int32_t>(request.pack, key::kClientID);
  return id ? disconnect(request, CServerTargetList::registeredAs(*id)) : E_FAIL;
}

HRESULT CDatabaseServer::disconnectUser(const Request& request) {
  const auto name = packs::get<CXString>(request.pack, key::kUserName);
  return name ? disconnect(request, CServerTargetList::userNamed(*name)) : E_FAIL;
}

// Puts each user through admit() once more and acts just on those who fail it now.
void CDatabaseServer::closeForRefused() {
  const ErrorSilencer theyLearnItAsAClosedCatalog;
  for (const auto& user : clients_.getUsers()) {
    if (SUCCEEDED(admit(user))) continue;
    const auto isOfUser = [&](const CServerTargetList::CRegisteredTarget& client) { return client.user == user; };
    const auto rights = remote::presentRights(user);
    // Who logs on again with his new password finds his windows and what he has typed there.
    rights && rights->hasOldPassword ? clients_.cutOff(isOfUser) : clients_.closeTargets(isOfUser);
  }
}

// The broadcast sits in the callback, so toldOfRights_ decides whether it goes out for this user.
void CDatabaseServer::tellOfNewRights(IUserInfo* user) {
  toldOfRights_.get(user, [&] {
    const auto isOfUser = [&](const CServerTargetList::CRegisteredTarget& client) { return client.user == user; };
    clients_.broadcastTo(isOfUser, message::kUserPermissionsChanged, nullptr);
    return true;
  });
}

// A missing, zero or negative delay closes the catalog at once. With a delay of 30, everybody is
// asked to leave, the requesting client included, and closingPending_ records that the closing
// itself is still to come.
HRESULT CDatabaseServer::closeOnRequest(const Request& request) {
  if (packs::find<int32_t>(request.pack, key::kDelay).value_or(0) <= 0) {
    closeNow();
    return S_OK;
  }
  disconnect(request, CServerTargetList::everybody());
  closingPending_ = true;
  return S_OK;
}
