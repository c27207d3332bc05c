#include "access/remote/stub.h"

#include "interfaces/network/user_info.h"

namespace remote {

bool checkAdministrator(IUserInfo* user) {
  bool administrator = false;
  return (user && SUCCEEDED(user->getAdministrator(nullptr, &administrator)) && administrator) ||
         reportError(AccessError::kNotAllowed, u"only the server's administrator may");
}

std::optional<int32_t> readNumber(IPack* request, FourCC key, int32_t least, int32_t most) {
  const auto number = packs::get<int32_t>(request, key);
  if (!number || (*number >= least && *number <= most)) return number;
  fail(AccessError::kBadArgument);
  return std::nullopt;
}

}  // namespace remote
