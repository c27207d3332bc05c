/*
 * Builds the ID texts of users and options and recognises dotted addresses. For the current user,
 * the thread's user object, which may be null, goes to getUserUID; that asks the object, or for
 * null joins the prefix and the local name.
 */
#include "services/utilities/identifiers.h"

#include <algorithm>

#include "base/product/product_info.h"
#include "base/security/thread_context.h"
#include "base/system/host.h"
#include "interfaces/network/user_info.h"
#include "interfaces/options/option_keys.h"
#include "interfaces/users/user_context.h"
#include "platform/com/interface_ptr.h"

CXString getLocalUserName() { return productInfo().isAnyServer() ? CXString(kServerUserName) : osuGetUserName(); }

CXString getUserUIDByName(const CXString& name) { return CXString(kLocalUserIDPrefix) + name; }

bool getUserUID(IUnknown* user, CXString* id) {
  if (!user) {
    *id = getUserUIDByName(getLocalUserName());
    return true;
  }
  // An object that does not answer the interface gives false, not the local user's ID.
  const auto context = queryInterface<IUserContext2>(user);
  return context && SUCCEEDED(context->getUniqueUserID(id));
}

bool getUserUIDForCurrentUser(CXString* id) {
  CInterfacePtr<IUserInfo> user;
  uscGetCurrentUserInfo(user.out());
  return getUserUID(user, id);
}

CXString guidToLowerCaseString(const GUID& id) {
  // Plug-ins read dozens of options for each file. The bit that makes letters small is set in all other characters
  // here.
  std::string text = id.toString();
  // A is 0x41 and becomes 0x61, while the digits from 0x30, the hyphen 0x2D and the braces stay
  // the same.
  for (char& character : text) character |= 0x20;
  return text;
}

bool isIPAddress(std::string_view text) {
  // Only characters are counted, not the size of the numbers. A colon or letter fails, so IPv6
  // texts do not pass.
  return text.find_first_not_of("0123456789.") == std::string_view::npos && std::ranges::count(text, '.') == 3;
}
