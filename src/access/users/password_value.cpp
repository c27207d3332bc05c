#include "access/users/password_value.h"

#include <array>

#include "access/catalog/record_values.h"
#include "base/error/error.h"
#include "base/memory/handle.h"
#include "base/security/md5.h"
#include "base/security/passwords.h"
#include "base/security/scrambler.h"
#include "base/time/time_value.h"
#include "base/values/pack_access.h"
#include "interfaces/database/field_properties.h"
#include "interfaces/users/users_catalog.h"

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

bool isDigest(const CXString& text) {
  return text.length() == kMD5TextSize - 1 &&
         text.view().find_first_not_of(u"0123456789abcdefABCDEF") == std::u16string_view::npos;
}

std::optional<int32_t> findField(IFieldProperties* fields, const GUID& guid) {
  int32_t id = 0;
  bool found = false;
  return SUCCEEDED(fields->findFieldByGUID(guid, &id, nullptr, nullptr, nullptr, &found)) && found ? std::optional(id)
                                                                                                   : std::nullopt;
}

}  // namespace

bool digestPassword(CXString* password) {
  return isDigest(*password) || *password == kUseSystemAccount || *password == kNoPassword ||
         uscHashString(*password, kHashGuard, password);
}

bool digestPasswordValue(IFieldProperties* fields, IRecord* values) {
  const auto field = fields ? findField(fields, user_field_uid::kPassword) : std::nullopt;
  if (!field || !record_values::has(values, *field)) return true;
  CXString password;
  if (FAILED(values->getString(*field, &password))) return false;
  const CXString given = password;
  if (!digestPassword(&password)) return false;
  if (password == given) return true;
  const auto changed = findField(fields, user_field_uid::kPasswordChanged);
  return SUCCEEDED(values->putString(*field, password)) &&
         (!changed || SUCCEEDED(values->putLong(*changed, static_cast<int32_t>(oiuCurrentTime()))));
}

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
