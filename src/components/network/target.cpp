#include "components/network/target.h"

#include "base/error/error.h"
#include "base/thread/changes_together.h"
#include "components/network/connection.h"
#include "interfaces/network/connection_manager.h"
#include "interfaces/network/cut_off.h"
#include "interfaces/network/request_group.h"
#include "interfaces/network/same_peer.h"
#include "platform/com/com_object.h"

namespace network {
namespace {

struct IConnectionHold : IUnknown {
  static constexpr IID kIID = "3D5A7C15-92E4-4B6F-8A31-C07F2E9B5D64"_guid;

  virtual const std::shared_ptr<Connection>& connection() = 0;
};

/// Keeps a connection open.
class ConnectionHold final : public ComObject<IConnectionHold> {
 public:
  explicit ConnectionHold(std::shared_ptr<Connection> connection) : connection_(std::move(connection)) {
    connection_->hold();
  }
  const std::shared_ptr<Connection>& connection() override { return connection_; }

 private:
  ~ConnectionHold() override { connection_->letGo(); }

  const std::shared_ptr<Connection> connection_;
};

class CTarget final
    : public ComObject<ITarget, ITarget2, ITarget3, ITarget4, ITarget5, ICutOff, IRequestGroup, ISamePeer> {
 public:
  CTarget(std::shared_ptr<Connection> connection, int32_t id)
      : id_(id), hold_(makeObject<ConnectionHold>(std::move(connection))) {}

  HRESULT sendAndWait(int32_t code, IPack* request, IMessageSink* caller, IPack** reply, ITarget** newTarget,
                      uint32_t timeoutMs) override {
    return send({id_, code, request, caller}, reply, newTarget, timeoutMs);
  }

  HRESULT sendLongTask(int32_t code, IPack* request, IMessageSink* caller, IPack** reply, ITarget** newTarget,
                       uint32_t timeoutMs) override {
    return send({id_, code, request, caller, true}, reply, newTarget, timeoutMs);
  }

  HRESULT sendAll(std::span<GroupedRequest> requests, uint32_t timeoutMs) override {
    if (!checkRunning()) return E_FAIL;
    connection()->callAll(id_, requests, timeoutMs ? Clock::now() + std::chrono::milliseconds(timeoutMs) : kNever);
    return S_OK;
  }

  HRESULT post(int32_t code, IPack* pack, IMessageSink* caller) override {
    return checkRunning() ? connection()->post({id_, code, pack, caller}) : E_FAIL;
  }

  HRESULT closeConnection() override { return toResult(checkRunning()); }

  HRESULT isConnected(bool* connected) override {
    *connected = connection()->isOpen();
    return S_OK;
  }

  HRESULT getTargetID(int32_t* id) override {
    *id = id_;
    return S_OK;
  }

  HRESULT getConnection(IUnknown** connection) override {
    const std::scoped_lock guard(lock_);
    return hold_.handOut(connection);
  }

  HRESULT setConnection(IUnknown* connection) override {
    auto other = queryInterface<IConnectionHold>(connection);
    if (!other) return fail(Error::kBadArgument);
    const std::scoped_lock guard(lock_);
    std::swap(hold_, other);
    return S_OK;
  }

  HRESULT hasPeerOf(IUnknown* other, bool* same) override {
    const auto target = queryInterface<ITarget2>(other);
    CInterfacePtr<IUnknown> connection;
    if (!target || FAILED(target->getConnection(connection.out()))) return E_FAIL;
    const auto held = connection.as<IConnectionHold>();
    if (!held) return fail(Error::kBadArgument);
    *same = held->connection()->peer() == this->connection()->peer();
    return S_OK;
  }

  HRESULT getPeerVersion(int32_t* version) override {
    *version = connection()->peerVersion();
    return S_OK;
  }

  HRESULT quitConnection() override {
    connection()->quit();
    return S_OK;
  }

  HRESULT wasCutOff(bool* cutOff) override {
    *cutOff = connection()->wasCutOff();
    return S_OK;
  }

  HRESULT cutOff() override {
    connection()->cutOff();
    return S_OK;
  }

 private:
  ~CTarget() override { connection()->releaseTarget(id_); }

  HRESULT forwardQuery(const IID& iid, void** object) override {
    const auto manager = iid == IConnectionManager::kIID ? connection()->hub().manager() : nullptr;
    return manager ? manager->QueryInterface(iid, object) : E_NOINTERFACE;
  }

  std::shared_ptr<Connection> connection() {
    const std::scoped_lock guard(lock_);
    return hold_->connection();
  }

  bool checkRunning() { return connection()->hub().running() || reportError(NetworkError::kNotRunning); }

  HRESULT send(const OutgoingMessage& message, IPack** reply, ITarget** newTarget, uint32_t timeoutMs) {
    if (reply) *reply = nullptr;
    if (newTarget) *newTarget = nullptr;
    if (!checkRunning()) return E_FAIL;
    if (!reply && !newTarget && !timeoutMs) return connection()->post(message);
    if (auto* const earlier = ChangesTogether::current()) earlier->finish();
    const Deadline deadline = timeoutMs ? Clock::now() + std::chrono::milliseconds(timeoutMs) : kNever;
    return connection()->call(message, deadline, reply, newTarget);
  }

  const int32_t id_;
  std::mutex lock_;
  CInterfacePtr<IConnectionHold> hold_;
};

}  // namespace

CInterfacePtr<ITarget> makeTarget(std::shared_ptr<Connection> connection, int32_t id) {
  return makeObject<CTarget>(std::move(connection), id);
}

}  // namespace network
