// The clients that have registered with a stub for its notices. Safe to call from any thread.
#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/network/target.h"
#include "platform/com/interface_ptr.h"

struct IUserInfo;

class CServerTargetList {
 public:
  struct CRegisteredTarget {
    CInterfacePtr<ITarget> target;
    int32_t registrationID = 0;
    CInterfacePtr<IUserInfo> user;  ///< One object for each connection.
    int32_t productCode = 0;
    int32_t protocolVersion = 0;
    std::optional<double> disconnectDeadline;  ///< On the clock of `oiuCurrentPreciseTime`.
  };
  using Selector = std::function<bool(const CRegisteredTarget&)>;

  struct ClientCounts {
    int32_t all = 0;
    int32_t administrators = 0;
    int32_t others = 0;  ///< Neither administrators nor clients of the user who asks.
  };
  struct ClientInfo {
    CXString name;
    CXString host;  ///< Without the port.
    bool isAdministrator = false;
    int32_t registrationID = 0;
  };

  /// With `closeByQuit`, a client that stays beyond its time loses its connection, and not only its registration.
  explicit CServerTargetList(bool closeByQuit = false) : closeByQuit_(closeByQuit) {}

  /// Handles the messages under the stub's registration code.
  HRESULT handleRegistration(IPack* request, IUserInfo* user, ITarget* sender, IPack** reply);

  /// Posts to the clients in the order of their registration, and forgets those whose connection has ended. Notices
  /// that one thread sends arrive in their order. Never waits for a client.
  void broadcast(int32_t code, IPack* pack);
  /// Only to the clients that `selector` picks. It must not use this list.
  void broadcastTo(const Selector& selector, int32_t code, IPack* pack);

  /// Asks clients to leave by that time; `closeExpiredTargets` then sees to it.
  void disconnectClients(IPack* notice, const Selector& selector, double deadline);
  static Selector everybody();
  /// Neither administrators nor clients of the user who asks.
  static Selector othersThan(IUserInfo* asking);
  static Selector registeredAs(int32_t registrationID);
  /// Ignores case.
  static Selector userNamed(const CXString& name);

  void closeExpiredTargets();
  /// The same for clients that are to log on again by themselves.
  void cutOffExpired();
  /// Tells clients that what they have registered with is gone. Their connections and their other objects stay.
  void closeTargets(const Selector& selector);
  void closeAllTargets() { closeTargets(everybody()); }
  /// Ends the connections of clients, which then log on again by themselves.
  void cutOff(const Selector& selector);
  void removeDeadTargets();

  int32_t getCount() const;
  std::vector<CInterfacePtr<IUserInfo>> getUsers() const;
  ClientCounts getClientCounts(IUserInfo* asking) const;
  /// The registration of the first administrator.
  std::optional<int32_t> findAdministrator() const;
  /// Fails for an index past the end.
  std::optional<ClientInfo> getClientInfo(int32_t index) const;

  /// Also true for a user who has not registered.
  bool hasProductCode(IUserInfo* user) const;
  bool isNewerClient(IUserInfo* user) const;
  /// Null for a user who has not registered.
  CInterfacePtr<ITarget> getTargetOfUser(IUserInfo* user) const;
  /// Whether the user has been asked to leave, and has time until then.
  bool hasTimeToLeave(IUserInfo* user) const;
  /// Whether a user with that key is registered.
  bool isUserConnected(const CXString& userKey) const;

 private:
  std::optional<CRegisteredTarget> findUser(IUserInfo* user) const;
  /// Takes the targets out that `selector` picks.
  std::vector<CRegisteredTarget> extract(const Selector& selector);
  std::vector<CRegisteredTarget> extractExpired();

  const bool closeByQuit_;
  mutable std::mutex lock_;
  std::vector<CRegisteredTarget> targets_;
  int32_t lastRegistrationID_ = 0;
};
