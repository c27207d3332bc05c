#include "plugins/sdk/module/plug_in.h"

#include "base/resources/resource_strings.h"
#include "base/system/version.h"
#include "platform/system/folders.h"

namespace plug_in {
namespace {

std::string findName() {
  static const char anchor = 0;
  const std::string path = platform::modulePathOf(&anchor);
  const std::string file = path.substr(path.rfind('/') + 1);
  return file.empty() ? "???" : file.substr(0, file.rfind('.'));
}

}  // namespace

const char* name() {
  static const std::string found = findName();
  return found.c_str();
}

const tRsrcFileRec* resources() { return GetModuleRsrcFile(name()); }

CXString string(int32_t id, uint8_t language) {
  const ErrorSilencer silence;
  CXString text;
  if (!rsrcLoadString(resources(), language, id, &text)) return {};
  return CXString::fromRsrc(resources(), id, language);
}

CXString stringWithFallback(int32_t id, uint8_t language) {
  CXString text = string(id, language);
  return text.isEmpty() && language != 0 ? string(id) : text;
}

Failure fail(KitError error, ErrorParameter parameter, std::source_location where) {
  return ::fail(ErrorCode(error, name(), where), std::move(parameter));
}

}  // namespace plug_in

HRESULT GetModuleVersionString(CXString* version) {
  if (!secGetVersionString2(version, true)) return E_FAIL;
  const CXString noBuild = u".0";
  if (version->endsWith(noBuild)) *version = version->substring(0, version->length() - noBuild.length());
  return S_OK;
}
