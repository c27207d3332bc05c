#include "plugins/sdk/module/option_table.h"

#include "base/error/error.h"
#include "base/text/system_string.h"

namespace option_values {
namespace {

bool hasValue(IOptions* options, const GUID& key) {
  bool present = false;
  return options && SUCCEEDED(options->optionHasValue(key, &present)) && present;
}

}  // namespace

bool read(IOptions* options, const GUID& key, int32_t* value) {
  const ErrorSilencer quiet;
  int32_t stored = 0;
  if (!hasValue(options, key) || FAILED(options->getOptionIntegerValue(key, &stored))) return false;
  *value = stored;
  return true;
}

bool read(IOptions* options, const GUID& key, CXString* value) {
  const ErrorSilencer quiet;
  char16_t* stored = nullptr;
  if (!hasValue(options, key) || FAILED(options->getOptionStringValue(key, &stored))) return false;
  *value = CXString(UStringPtr(stored).get());
  return true;
}

bool write(IOptions* options, const GUID& key, int32_t value) {
  return SUCCEEDED(options->setOptionIntegerValue(key, value));
}

bool write(IOptions* options, const GUID& key, const CXString& value) {
  return SUCCEEDED(options->setOptionStringValue(key, std::u16string(value.view()).c_str()));
}

}  // namespace option_values
