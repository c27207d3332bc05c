#include "platform/system/user_locale.h"

#include <langinfo.h>

#include <clocale>

namespace platform {
namespace {

UserLocale readUserLocale() {
  UserLocale result;
  const locale_t locale = ::newlocale(LC_NUMERIC_MASK | LC_TIME_MASK, "", nullptr);
  if (!locale) return result;
  if (*::nl_langinfo_l(RADIXCHAR, locale) == ',') result.decimalPoint = ',';
  result.dateFormat = ::nl_langinfo_l(D_FMT, locale);
  result.timeFormat = ::nl_langinfo_l(T_FMT, locale);
  ::freelocale(locale);
  return result;
}

}  // namespace

const UserLocale& userLocale() {
  static const UserLocale locale = readUserLocale();
  return locale;
}

}  // namespace platform
