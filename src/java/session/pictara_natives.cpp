#include "base/language/language.h"
#include "cataloging/workers/cataloger_channel.h"
#include "cataloging/workers/cataloger_manager.h"
#include "java/peers.h"
#include "java/session/java_program.h"
#include "model/session/pictara.h"

namespace {

// These two run without the frame of other natives, which needs the system.
void JNICALL start(JNIEnv*, jclass, jstring) { startForJavaProgram(); }
void JNICALL stop(JNIEnv*, jclass) { stopForJavaProgram(); }

constexpr jni::Type kText[] = {{"Ljava/lang/String;"}, {}};
constexpr jni::Type kNothing[] = {{}};
constexpr jni::Candidates kStart{{}, {[] { return reinterpret_cast<void*>(&start); }, kText, {"V"}}};
constexpr jni::Candidates kStop{{}, {[] { return reinterpret_cast<void*>(&stop); }, kNothing, {"V"}}};

constexpr JavaMethod kNatives[] = {
    {java::Pictara::PictaraStart1, kStart},
    {java::Pictara::PictaraStop1, kStop},
    {java::Pictara::getLanguageID, native<uiuGetModuleDefaultLanguage>()},
    {java::Pictara::findToken, native([](int32_t kind, CXString* text) { return CPictara::findToken(kind, *text); })},
    {java::Pictara::setMaxTools, native<&CCatalogerManager::setMaxCatalogers>()},
    {java::Pictara::setToolTimeout, native([](int32_t milliseconds) {
       return CCatalogerChannel::setReadTimeout(std::chrono::milliseconds(milliseconds));
     })},
    {java::Pictara::setAutomaticGarbageCollection, native<setAutomaticGarbageCollection>()},
};

}  // namespace

CJNIClassRegistration java::Pictara::registration = javaClass<java::Pictara, kNatives>();
