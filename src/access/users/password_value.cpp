#include "access/users/password_value.h"

#include <array>

#include "base/error/error.h"
#include "base/memory/handle.h"
#include "base/security/passwords.h"
#include "base/security/scrambler.h"
#include "base/values/pack_access.h"
#include "interfaces/users/authentication_manager.h"

using namespace user_pack_key;

namespace {

constexpr size_t kMaxPasswordBytes = 1023;

bool unscramble(IPack* field) {
  const auto scrambled = packs::get<std::vector<uint8_t>>(field, kValue);
  const OwnedHandle handle = scrambled ? OwnedHandle::copyOf(*scrambled) : OwnedHandle();
  std::array<char, kMaxPasswordBytes> plain{};
  auto length = static_cast<int32_t>(plain.size());
  return handle.get() && uscDecryptText(uscPasswordKey(), handle, plain.data(), &length) &&
         packs::put(field, kValue, CXString(std::string_view(plain.data(), length)));
}

}  // namespace

bool unscramblePasswordValue(IPack* user) {
  const auto list = packs::getPack(user, kFieldValues);
  const auto fields = list ? packs::listPacks(list) : std::nullopt;
  if (!fields) return false;
  for (int32_t index = 0; index < std::ssize(*fields); ++index) {
    IPack* const field = (*fields)[index];
    const auto id = packs::get<GUID>(field, kField);
    if (!id) return false;
    if (*id != kUserPasswordField) continue;
    return !packs::has(field, kValue) ||
           (unscramble(field) && SUCCEEDED(list->listDeleteItem(index)) && SUCCEEDED(list->listAppendPack(field)) &&
            packs::put(user, kFieldValues, list));
  }
  return true;
}
