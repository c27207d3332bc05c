// The catalogs of servers: how the user reaches and chooses them, and how the program finds them again. Main thread
// only. A failure leaves an error that tells the user what is wrong; a cancel leaves error 1.
#pragma once

#include <optional>
#include <vector>

#include "apps/folionix/shell/document.h"
#include "services/heap/ref.h"

class CServer;

namespace shell {

struct ServerLogin {
  /// The password is no part of what names a connection.
  bool operator==(const ServerLogin& other) const { return address == other.address && userName == other.userName; }

  CXString address;
  CXString userName;  ///< Empty for a guest.
  CXString password;
};

std::optional<ServerLogin> askForServer();
/// Both without the password.
ServerLogin loginOf(CServer& server);
std::optional<ServerLogin> loginFor(const Document& catalog);
/// Asks for the password, unless there is none or the user lets it be remembered.
bool completeLogin(ServerLogin* login);
/// Asks for it even if it is remembered, since the server has refused that. Null also for another user.
CRefPtr<CServer> connectWithNewPassword(CServer& lost);
/// Shows that it waits, and lets the user cancel.
CRefPtr<CServer> connectTo(const ServerLogin& login);

/// By their IDs on the server. Empty for a cancel. Those in `hidden` are not offered.
std::vector<int32_t> chooseServedCatalogs(CServer& server, const std::vector<int32_t>& hidden = {});
std::optional<int32_t> findServedCatalog(CServer& server, const Document& catalog);

/// Its name and its server. Where it lies there is nothing to its users.
CXString describeServed(const Document& catalog);

}  // namespace shell
