#include "java/peers.h"
#include "model/catalog/catalog_collection.h"
#include "model/collection/multi_catalog_collection.h"
#include "model/session/pictara.h"
#include "model/session/pictara_session.h"
#include "services/users/user_context.h"

namespace {

/// Throws itself when the system has not been started.
bool takeLocalSession(jni::This& object, bool* result) {
  if (!CPictara::g_bInited) {
    const jclass type = object.env()->FindClass("java/lang/Exception");
    if (type) object.env()->ThrowNew(type, "Pictara Module not initialized. PictaraStart has not been called");
    return false;
  }
  CPictaraSession* session = CPictara::peekLocalPictaraSession();
  *result = session && object.setPeer(session);
  return *result;
}

constexpr JavaMethod kNatives[] = {
    {java::PictaraSession::initNative, native<takeLocalSession>()},
    {java::PictaraSession::finalizeNative, finalizeNative},
    {java::PictaraSession::getLanguageID, native([](CPictaraSession&) -> uint8_t { return CPictara::g_LanguageID; })},
    {java::PictaraSession::setLanguageID, native<&CPictaraSession::setDefaultLanguage>()},
    {java::PictaraSession::getUserContext, native([](CPictaraSession& session, CUserContext** context) {
       return SUCCEEDED(CRefPtr<CUserContext>(session.peekUserContext()).handOut(context));
     })},
    {java::PictaraSession::newMultiCatalogCollection, native<&CPictaraSession::newMultiCatalogCollection>()},
    {java::PictaraSession::newCatalogCollection, native<&CPictaraSession::newCatalogCollection>()},
    {java::PictaraSession::openCollectionN, native<&CPictaraSession::openCollection>()},
};

}  // namespace

CJNIClassRegistration java::PictaraSession::registration = javaClass<java::PictaraSession, kNatives>();
