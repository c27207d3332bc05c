/*
 * Passes changes of the preferences from a session on to a plain callback. A sink is given its
 * session by registerTo, then its paths, and from then on prefsChanged either calls back at once
 * or posts the call to the main thread. The session pointer doubles as the sign of being
 * registered, so unregistering also silences the sink.
 */
#include "services/sinks/notify_prefs.h"

#include "model/session/pictara_session.h"
#include "services/preferences/options_generation.h"

namespace {

// A void pointer has lost its type, so the caller names the interface to count references on. The
// shared pointer remembers how to release it.
template <class Counted>
std::shared_ptr<void> referenceTo(void* object) {
  return std::make_shared<CInterfacePtr<Counted>>(static_cast<Counted*>(object));
}

/// Null when the context is not to be held, or cannot be.
std::shared_ptr<void> hold(const CNotifyPrefs::Context& context, bool wanted) {
  if (wanted && context.type == tRefConType::kObject) return referenceTo<IRef>(context.pointer);
  if (wanted && context.type == tRefConType::kComponent) return referenceTo<IUnknown>(context.pointer);
  return nullptr;
}

}  // namespace

CNotifyPrefs::CNotifyPrefs(Delivery delivery, const Context& context, PathProc callback)
    : delivery_(delivery), context_(context), onPath_(callback), heldContext_(hold(context, context.heldBySink)) {}

CNotifyPrefs::CNotifyPrefs(Delivery delivery, const Context& context, TwoPathProc callback)
    : delivery_(delivery), context_(context), onPaths_(callback), heldContext_(hold(context, context.heldBySink)) {}

void CNotifyPrefs::finalRelease() {
  // Unregistering without a session would raise kNotRegistered.
  if (isRegistered()) unregister();
}

HRESULT CNotifyPrefs::registerTo(CPictaraSession* session) {
  session_ = session;
  return S_OK;
}

HRESULT CNotifyPrefs::addPreferencesChangeListenerPath(const CXString& path) {
  // Reads the shared pointer once, since unregister may clear it between the check and the use.
  CPictaraSession* session = session_;
  if (!session) return fail(ClassesError::kNotRegistered);
  return toResult(session->addPreferencesListener(path, this));
}

HRESULT CNotifyPrefs::removePreferencesChangeListenerPath(const CXString& path) {
  CPictaraSession* session = session_;
  if (!session) return fail(ClassesError::kNotRegistered);
  return toResult(session->removePreferencesListener(path, this));
}

HRESULT CNotifyPrefs::unregister() {
  // Swapping in null lets just one of two simultaneous callers remove the entries; the other gets
  // kNotRegistered.
  CPictaraSession* session = session_.exchange(nullptr);
  if (!session) return fail(ClassesError::kNotRegistered);
  return toResult(session->removeAllPreferencesListenerEntries(this));
}

HRESULT CNotifyPrefs::prefsChanged(const CXString& changedPath, const CXString& listenedPath) {
  if (!isRegistered()) return S_OK;
  if (delivery_ == Delivery::kDirect) {
    callBack(changedPath, listenedPath);
    return S_OK;
  }
  postToMainThread(
      [self = CInterfacePtr(this), held = hold(context_, context_.heldByPostedChanges), changedPath, listenedPath] {
        // The sink may have been unregistered since the posting. The context is then used only if
        // this call or the sink holds a reference to it.
        if (held || self->heldContext_ || self->isRegistered()) self->callBack(changedPath, listenedPath);
      });
  return S_OK;
}

void CNotifyPrefs::callBack(const CXString& changedPath, const CXString& listenedPath) const {
  // Each constructor sets one of the two callbacks, so one of these lines applies.
  if (onPath_) onPath_(context_.pointer, changedPath);
  if (onPaths_) onPaths_(context_.pointer, changedPath, listenedPath);
  // Sessions follow the store through such a callback.
  noteOptionsChanged();
}
