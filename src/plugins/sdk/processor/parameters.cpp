/*
 * Prepares texts and packs of parameters for editing: changes are made to a copy, whose bytes then
 * replace the content of the host's pack.
 */
#include "plugins/sdk/processor/parameters.h"

CXString quotedName(const CXString& name) {
  CXString bare = name;
  // The name `a"b` comes out as `"ab"`.
  bare.replaceAllSubstrings("\"", "");
  return CXString('"') + bare + '"';
}

CInterfacePtr<IPack> copyOfParameters(IPackSDK* source) {
  const auto pack = queryInterface<IPack>(source);
  return packs::kind(pack) == 0 ? newRecordPack() : packs::clone(pack);
}

HRESULT replaceParameters(IPackSDK* target, IPack* content) {
  const auto bytes = packs::bytes(content);
  return toResult(SUCCEEDED(target->setData(bytes.data(), static_cast<int32_t>(bytes.size()))));
}
