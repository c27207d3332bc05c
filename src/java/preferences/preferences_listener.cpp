#include "java/preferences/preferences_listener.h"

#include "base/java/java_listener.h"
#include "model/session/pictara_session.h"

namespace {

void tellJava(void* context, const CXString& changedPath, const CXString& listenedPath) {
  using Class = java::PreferencesImpl;
  const CRefPtr<CPictaraSession> session(static_cast<CPictaraSession*>(static_cast<IRef*>(context)));
  javaEvents().post(newJavaEvent([session, changedPath, listenedPath] {
    callListener<Class>(nullptr, Class::preferencesChanged, CInterfacePtr(session).detach(), changedPath, listenedPath);
  }));
}

}  // namespace

PreferencesListener::PreferencesListener(CPictaraSession* session) : CObjectHeap("PreferencesListener") {
  const CNotifyPrefs::Context context{
      .pointer = static_cast<IRef*>(session), .type = tRefConType::kObject, .heldBySink = true};
  sink_ = makeObject<CNotifyPrefs>(Delivery::kDirect, context, tellJava);
  sink_->registerTo(session);
}

bool PreferencesListener::add(const CXString& path) { return SUCCEEDED(sink_->addPreferencesChangeListenerPath(path)); }

bool PreferencesListener::remove(const CXString& path) {
  return SUCCEEDED(sink_->removePreferencesChangeListenerPath(path));
}

void PreferencesListener::reset() {
  if (sink_->isRegistered()) sink_->unregister();
}

bool newPreferencesListener(CPictaraSession* session, PreferencesListener** listener) {
  return SUCCEEDED(makeObject<PreferencesListener>(session).handOut(listener));
}

namespace {

constexpr JavaMethod kNatives[] = {
    {java::NotifyPrefs::addPreferencesChangeListener1, native<&PreferencesListener::add>()},
    {java::NotifyPrefs::removePreferencesChangeListener1, native<&PreferencesListener::remove>()},
};

}  // namespace

CJNIClassRegistration java::NotifyPrefs::registration = javaClass<java::NotifyPrefs, kNatives>();
