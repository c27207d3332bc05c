/*
 * Decides whether a user may edit a field. The checks run from the field's flag through full
 * catalog access to a list of editors, which is compared with the user's ID and role names.
 * Whatever cannot be read counts against the user.
 */
#include "base/values/pack_access.h"
#include "model/fields/field_def.h"
#include "model/fields/field_options.h"
#include "services/users/user_context.h"

namespace {

/// The user's ID and the names of the user's roles; nothing when one of them cannot be had.
CListOf<CXString> namesOf(CUserContext* user) {
  CXString name;
  int32_t roles = 0;
  if (!user || !user->getUniqueUserID(&name) || !user->countRoles(&roles)) return {};
  CListOf<CXString> names{name};
  for (int32_t role = 0; role < roles; ++role) {
    if (!user->getIndRoleName(role, &name)) return {};
    names.append(name);
  }
  return names;
}

std::optional<CXString> textAt(IPack* list, int32_t index) {
  FourCC type = 0;
  int32_t length = 0;
  // The first call, without a buffer, gives the type and the length in bytes; the second fetches
  // the text. An odd length is cut to whole characters, so 7 bytes give 3 characters.
  if (FAILED(list->listGetData(index, &type, nullptr, &length)) || type != pack_type::kUnicode) return std::nullopt;
  std::u16string text(length / sizeof(char16_t), u'\0');
  length = static_cast<int32_t>(text.size() * sizeof(char16_t));
  if (FAILED(list->listGetData(index, &type, text.data(), &length))) return std::nullopt;
  return CXString(std::move(text));
}

}  // namespace

bool CFieldDef::IsEditable(CUserContext* user) {
  bool fullAccess = false;
  // Loading comes first because `hasFlag` would answer from the defaults after a failed read.
  // Without the editable flag, even full access does not help.
  if (!loadPack() || !hasFlag(field_flag::kUserEditable) || FAILED(catalog_->getHasFullAccess(&fullAccess))) {
    return false;
  }
  if (fullAccess || !hasFlag(field_flag::kFieldLevelRights)) return true;

  const CListOf<CXString> names = namesOf(user);
  const auto editors = packs::findPack(cache_.options, field_option::kEditors);
  for (int32_t index = 0, count = packs::count(editors); index < count; ++index) {
    const auto editor = textAt(editors, index);
    if (editor && names.contains(*editor)) return true;
  }
  return false;
}
