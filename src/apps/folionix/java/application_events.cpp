// What the program tells its Java object.
#include "apps/folionix/java/application_peer.h"
#include "apps/folionix/shell/java_host.h"
#include "base/java/java_frame.h"
#include "base/java/native_call.h"
#include "java/peers.h"
#include "model/catalog/catalog_collection.h"

namespace {

/// The one Java object, which lives as long as the VM. Null, with an error or an exception, when there is none.
jobject javaInstance(JNIEnv* env) {
  static std::atomic<jobject> instance = nullptr;
  const CJNIClassRegistration& application = java::Application::registration;
  const jmethodID getInstance = application.getMethod(java::Application::getInstance);
  if (instance || !getInstance) return instance;
  const jobject found = env->CallStaticObjectMethod(application.getClass(), getInstance);
  jobject reference = nullptr;
  if (!jniConvertJavaExceptionToPictaraError(env) || !found || !jniNewGlobalRef(env, found, &reference)) return nullptr;
  jobject earlier = nullptr;
  if (instance.compare_exchange_strong(earlier, reference)) return reference;
  jniDeleteGlobalRef(env, reference);
  return earlier;
}

template <class... Arguments>
bool callOn(JNIEnv* env, jobject object, const CJNIClassRegistration& type, const Member& method,
            Arguments... arguments) {
  const jmethodID id = type.getMethod(method);
  const jvalue values[] = {asJavaValue(arguments)..., jvalue{}};
  if (object && id) env->CallVoidMethodA(object, id, values);
  return jniConvertJavaExceptionToPictaraError(env) && object && id;
}

template <class... Arguments>
bool fire(JNIEnv* env, const Member& event, Arguments... arguments) {
  return callOn(env, javaInstance(env), java::Application::registration, event, arguments...);
}

template <class Peer, class... Numbers>
jobject newPeerObject(JNIEnv* env, Numbers... numbers) {
  const CRefPtr<Peer> peer(makeObject<Peer>(numbers...));
  jobject object = nullptr;
  toJavaObject(env, peer.get(), &object);
  return object;
}

jobject recordsOf(JNIEnv* env, int32_t windowID, int32_t viewID = JavaHost::kFirstRecordView) {
  return newPeerObject<CRecordCollection>(env, windowID, viewID);
}

bool fireCatalogEvent(const Member& event, int32_t windowID, int32_t catalogID, auto... flag) {
  const JavaFrame frame;
  const jobject records = frame.env() ? recordsOf(frame.env(), windowID) : nullptr;
  return records && fire(frame.env(), event, jint{catalogID}, records, flag...);
}

template <class Peer>
bool fireHandleAction(Peer& peer, const CJNIClassRegistration& type, const Member& method) {
  const JavaFrame frame;
  jobject object = nullptr;
  return frame.env() && toJavaObject(frame.env(), &peer, &object) && callOn(frame.env(), object, type, method);
}

}  // namespace

namespace JPictaraApplication {

bool getJavaInstance(jobject* instance) {
  JNIEnv* env = nullptr;
  const jobject found = jniAttachCurrentThread(&env) ? javaInstance(env) : nullptr;
  *instance = found ? env->NewLocalRef(found) : nullptr;
  return *instance != nullptr;
}

bool initialize(JNIEnv* env) {
  const CRefPtr<CPictaraApplication> peer = makeObject<CPictaraApplication>();
  const CJNIClassRegistration& application = java::Application::registration;
  const jmethodID method = application.getMethod(java::Application::initialize);
  const PeerHandle handle = method ? newPeerHandle(peer.get()) : 0;
  if (!handle) return false;
  env->CallStaticVoidMethod(application.getClass(), method, jint{handle});
  return jniConvertJavaExceptionToPictaraError(env);
}

bool FireCatalogingStarted(int32_t threadID, CCatalogCollection& catalog) {
  const JavaFrame frame;
  jobject object = nullptr;
  return frame.env() && toJavaObject(frame.env(), &catalog, &object) &&
         fire(frame.env(), java::Application::fireCatalogingStarted, jint{threadID}, object);
}

bool FireCatalogingFinished(int32_t threadID) {
  const JavaFrame frame;
  return frame.env() && fire(frame.env(), java::Application::fireCatalogingFinished, jint{threadID});
}

jobject GetCatalogingProcess(JNIEnv* env, int32_t threadID) {
  const jobject application = javaInstance(env);
  const jmethodID method = java::Application::registration.getMethod(java::Application::getCatalogingProcess);
  const jobject process = application && method ? env->CallObjectMethod(application, method, jint{threadID}) : nullptr;
  return jniConvertJavaExceptionToPictaraError(env) ? process : nullptr;
}

bool FireCatalogOpened(int32_t windowID, int32_t catalogID) {
  return fireCatalogEvent(java::Application::fireCatalogOpened, windowID, catalogID);
}

bool FireCatalogClosed(int32_t windowID, int32_t catalogID) {
  return fireCatalogEvent(java::Application::fireCatalogClosed, windowID, catalogID, jboolean{JNI_FALSE});
}

bool FireContextMenuEvent(const Member& event, CUI_Menu& menu, const ContextMenuPlace& place) {
  const JavaFrame frame;
  JNIEnv* const env = frame.env();
  jobject menuObject = nullptr;
  if (!env || !toJavaObject(env, &menu, &menuObject)) return false;
  const jobject records = recordsOf(env, place.windowID);
  const jobject categories =
      place.isRecordList ? nullptr : newPeerObject<CCategoryCollection>(env, place.windowID, place.tabID);
  return records && (categories || place.isRecordList) &&
         fire(env, event, records, categories, menuObject, jboolean{place.isSelectionMenu});
}

bool FireFrontCollectionChanged() {
  const JavaFrame frame;
  return frame.env() && fire(frame.env(), java::Application::fireFrontCollectionChanged);
}

bool FireRecordSelectionChanged(int32_t windowID, int32_t viewID) {
  const JavaFrame frame;
  const jobject records = frame.env() ? recordsOf(frame.env(), windowID, viewID) : nullptr;
  return records &&
         callOn(frame.env(), records, java::RecordCollection::registration,
                java::RecordCollection::fireSelectionChanged) &&
         fire(frame.env(), java::Application::fireRecordSelectionChanged, records);
}

bool FireCategorySelectionChanged(int32_t windowID, int32_t tabID) {
  const JavaFrame frame;
  const jobject categories = frame.env() ? newPeerObject<CCategoryCollection>(frame.env(), windowID, tabID) : nullptr;
  return categories &&
         callOn(frame.env(), categories, java::CategoryCollection::registration,
                java::CategoryCollection::fireSelectionChanged) &&
         fire(frame.env(), java::Application::fireCategorySelectionChanged, categories);
}

// ---- Events of windows

bool FireRecordEvent(const Member& event, int32_t windowID, int32_t recordID, int32_t catalogID) {
  const JavaFrame frame;
  const jobject records = frame.env() ? recordsOf(frame.env(), windowID) : nullptr;
  return records &&
         callOn(frame.env(), records, java::RecordCollection::registration, event, jint{recordID}, jint{catalogID});
}

bool FireThumbnailClicked(int32_t windowID, int32_t viewID, int32_t recordID) {
  const JavaFrame frame;
  const jobject records = frame.env() ? recordsOf(frame.env(), windowID, viewID) : nullptr;
  return records && callOn(frame.env(), records, java::RecordCollection::registration,
                           java::RecordCollection::fireThumbnailClicked, jint{recordID});
}

bool FireCategoryEvent(const Member& event, int32_t windowID, int32_t tabID, int32_t categoryID, int32_t catalogID) {
  const JavaFrame frame;
  const jobject categories = frame.env() ? newPeerObject<CCategoryCollection>(frame.env(), windowID, tabID) : nullptr;
  return categories && callOn(frame.env(), categories, java::CategoryCollection::registration, event, jint{categoryID},
                              jint{catalogID});
}

// ---- Commands

bool FireHandleAction(CUI_MenuItem& item) {
  return fireHandleAction(item, java::MenuItem::registration, java::MenuItem::fireHandleAction);
}

bool FireHandleAction(CToolbarButton& button) {
  return fireHandleAction(button, java::ToolbarButton::registration, java::ToolbarButton::fireHandleAction);
}

}  // namespace JPictaraApplication
