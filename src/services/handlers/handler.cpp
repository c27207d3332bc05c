#include "services/handlers/handler.h"

#include "base/values/pack_access.h"
#include "services/classes_error.h"

namespace handlers {
namespace {

constexpr FourCC kClassKey = "CLDt"_fcc;
constexpr FourCC kClassIDKey = "CLUI"_fcc;
constexpr FourCC kClassNameKey = "CLAN"_fcc;

}  // namespace

bool answerClassName(CountedHandler* handler, IPack* request, IPack** reply) {
  if (!handler) return fail(ClassesError::kNoHandler);
  const auto id = packs::find<GUID>(packs::findPack(request, kClassKey), kClassIDKey);
  CXString name;
  return id && handler->getClassName(*id, &name) && SUCCEEDED(packs::record(kClassNameKey, name).handOut(reply));
}

bool answerClassData(CountedHandler* handler, IPack* request, IPack** reply) {
  if (!handler) return fail(ClassesError::kNoHandler);
  const auto wanted = packs::findPack(request, kClassKey);
  const auto id = packs::find<GUID>(wanted, kClassIDKey);
  const auto name = packs::find<CXString>(wanted, kClassNameKey);
  return id && name && handler->getClassData(*id, *name, reply);
}

bool answerEmptyList(IPack** reply) { return SUCCEEDED(newListPack().handOut(reply)); }

}  // namespace handlers
