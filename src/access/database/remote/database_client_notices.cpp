// The listeners of a served catalog, and what its server tells them.
#include "access/collections/remote/read_ahead.h"
#include "access/database/database_error.h"
#include "access/database/remote/closing_notices.h"
#include "access/database/remote/database_client.h"
#include "access/database/remote/protocol.h"
#include "access/remote/category_notices.h"
#include "access/remote/remote_error.h"
#include "base/notify/updates.h"
#include "base/product/product_info.h"
#include "base/resources/module_resources.h"
#include "base/values/pack_access.h"

namespace message = database_message;
namespace key = database_key;

std::shared_ptr<CDBClientUpdateSource> CDatabaseClient::listeners() const {
  const std::scoped_lock guard(lock_);
  return listeners_;
}

bool CDatabaseClient::isClosed() const { return !listeners(); }

bool CDatabaseClient::wasCutOff() const {
  const auto target = getTarget().as<ITarget5>();
  bool cutOff = false;
  return target && SUCCEEDED(target->wasCutOff(&cutOff)) && cutOff;
}

template <class Interface, class... Parameters, class... Arguments>
HRESULT CDatabaseClient::relay(HRESULT (Interface::*event)(Parameters...), const Arguments&... arguments) const {
  const auto source = listeners();
  return source ? source->relay(event, arguments...) : S_OK;
}

HRESULT CDatabaseClient::registerForNotices() {
  if (isRegistered()) return S_OK;
  if (FAILED(ensureRegistered(this))) return E_FAIL;
  dropRights();
  return S_OK;
}

void CDatabaseClient::dropRights() {
  if (const auto user = server().as<IServerUser>()) user->rightsHaveChanged();
  accessIsOld_ = true;
}

HRESULT CDatabaseClient::addListener(const IID& iid, IUnknown* listener) {
  const auto source = listeners();
  if (!source || closing_) return fail(DatabaseError::kNotAccessible);
  if (!source->addListener(iid, listener)) return E_FAIL;
  if (FAILED(registerForNotices())) {
    source->removeListener(listener);
    return E_FAIL;
  }
  if (iid != INotifyDBProperties::kIID) return S_OK;
  bool damaged = false;
  if (FAILED(queryDamaged(&damaged))) return E_FAIL;
  return damaged ? relay(&INotifyDBProperties::isDamaged) : S_OK;
}

HRESULT CDatabaseClient::removeListener(IUnknown* listener) {
  const auto source = listeners();
  if (!source) return S_OK;
  source->removeListener(listener);
  if (source->getListenerCount() > 0) return S_OK;
  unregisterFromServer();
  change([](Cache& cache) { cache = {}; });
  return S_OK;
}

HRESULT CDatabaseClient::handleMessage(IUserInfo*, int32_t code, IPack* pack, ITarget*, IPack**, IMessageSink**) {
  if (isClosed()) return kSinkClosed;
  const auto relayChange = [this](auto event, const auto&... values) { return relay(event, values...); };

  switch (code) {
    case kMessagePeerGone: {
      // A program with windows logs on again after that.
      const bool cutOff = wasCutOff();
      closeLocally();
      if (!closing_ && !cutOff) announceServerClose();
      return S_OK;
    }
    case message::kNameChanged: {
      const auto name = packs::get<CXString>(pack, key::kName);
      if (!name) return E_FAIL;
      change([&](Cache& cache) { cache.name = name; });
      return relay(&INotifyDBProperties::nameChanged, *name);
    }
    case message::kIsDamaged:
      change([](Cache& cache) { cache.damaged = true; });
      return relay(&INotifyDBProperties::isDamaged);
    case message::kIsAccessible: {
      const auto accessible = packs::get<bool>(pack, message::kIsAccessible);
      change([&](Cache& cache) { cache.accessible = accessible; });
      return toResult(accessible.has_value());
    }
    case message::kPasswordChanged:
      return relay(&INotifyDBProperties::writeAccessPasswordChanged);
    case message::kPropertiesChanged:
      change([](Cache& cache) { cache.storedProperties.reset(); });
      return relay(&INotifyDBProperties::catalogPropertiesChanged);
    case message::kUserPermissionsChanged: {
      dropRights();
      ReadAhead::forgetAllEverywhere();
      change([](Cache& cache) { cache.storedProperties.reset(); });  // What they hold depends on the rights.
      const HRESULT told = relay(&INotifyDBProperties::userPermsChanged);
      umsDoUpdate(update_kind::kUserRightsChanged, 0);
      return told;
    }
    case message::kDisconnectAll:
      if (!closing_ && updGetProductHasUI()) showDisconnectNotice(pack);
      return S_OK;
    default:
      break;
  }
  const auto result = remote::relayCategoryNotice(code, pack, relayChange);
  return result ? *result : HRESULT{fail(AccessError::kUnknownMessage)};
}

HRESULT CDatabaseClient::closeLocally() {
  closing_notices::drop(this);
  std::shared_ptr<CDBClientUpdateSource> source;
  CInterfacePtr<IUnknown> server;  // Outlives the guard.
  {
    const std::scoped_lock guard(lock_);
    std::swap(source, listeners_);
    std::swap(server, server_);
    ++changes_;
    cache_.accessible = false;
    cache_.storedProperties.reset();
  }
  unregisterFromServer();
  return source ? source->relay(&INotifyClosing::hasClosed) : S_OK;
}

HRESULT CDatabaseClient::closeCatalog() {
  if (!getTarget()) return fail(AccessError::kNotConnected);
  closing_ = true;
  return closeLocally();
}

// ---- Messages to the user

CXString CDatabaseClient::knownName() const {
  const std::scoped_lock guard(lock_);
  return lastName_;
}

void CDatabaseClient::showDisconnectNotice(IPack* notice) {
  constexpr int32_t kSecondsPerMinute = 60;
  CXString text;
  int32_t delay = 0;
  if (!packs::read(notice, key::kNotice, &text, key::kDelay, &delay)) return;
  closing_notices::show(this, {.catalog = knownName(), .minutes = delay / kSecondsPerMinute, .message = text});
}

void CDatabaseClient::announceServerClose() {
  const std::pair announcement(moduleString(DatabaseText::kServerNoticeTitle),
                               CXString::formatted(moduleString(DatabaseText::kServerHasClosed), knownName()));
  umsDoUpdate(update_kind::kServerHasClosed, reinterpret_cast<intptr_t>(&announcement));
}
