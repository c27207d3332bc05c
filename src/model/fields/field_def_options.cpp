#include "base/values/pack_access.h"
#include "model/fields/field_def.h"
#include "model/fields/field_options.h"
#include "services/users/user_context.h"

namespace {

constexpr int32_t kOrdinaryFlags =
    field_flag::kLinkToAllMatching | field_flag::kLinkWhenAdding | field_flag::kLinkWhenUpdating;
constexpr int32_t kCategoriesFieldFlags =
    kOrdinaryFlags | field_flag::kUserEditable | field_flag::kReadAllWhenAdding | field_flag::kReadAllWhenUpdating;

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
  if (FAILED(list->listGetData(index, &type, nullptr, &length)) || type != pack_type::kUnicode) return std::nullopt;
  std::u16string text(length / sizeof(char16_t), u'\0');
  length = static_cast<int32_t>(text.size() * sizeof(char16_t));
  if (FAILED(list->listGetData(index, &type, text.data(), &length))) return std::nullopt;
  return CXString(std::move(text));
}

}  // namespace

bool CFieldDef::loadPack() {
  if (!checkBound()) return false;
  if (cache_.options) return true;

  // A failed read must not pass for an empty pack, which `Save` would write over the stored one.
  CInterfacePtr<IPack> stored;
  if (isCategoriesField()) {
    if (FAILED(layout_->getLayoutPack(stored.out()))) return false;
  } else if (!newlyCreated_ && FAILED(layout_->getFieldPack(uid_, stored.out()))) {
    return false;
  }
  cache_.options = packs::kind(stored) == 0 ? newRecordPack() : stored;
  return cache_.options != nullptr;
}

template <class Value>
bool CFieldDef::putOption(FourCC key, const Value& value) {
  if (!loadPack() || !packs::put(cache_.options, key, value)) return false;
  cache_.optionsChanged = true;
  return true;
}

int32_t CFieldDef::defaultFlags() const {
  if (isCategoriesField()) return kCategoriesFieldFlags;
  const built_in::Field* row = field_option::findBuiltIn(table_, uid_);
  return row ? row->flags() & (kOrdinaryFlags | field_flag::kUserEditable) : kOrdinaryFlags;
}

int32_t CFieldDef::GetFlags() {
  const ErrorSilencer silence;
  const auto stored = loadPack() ? packs::find<int32_t>(cache_.options, field_property::kFlags) : std::nullopt;
  return stored ? *stored : defaultFlags();
}

bool CFieldDef::SetFlags(int32_t flags) {
  return loadPack() && (flags == GetFlags() || putOption(field_property::kFlags, flags));
}

bool CFieldDef::setFlag(int32_t flag, bool on) {
  return loadPack() && SetFlags(on ? GetFlags() | flag : GetFlags() & ~flag);
}

bool CFieldDef::IsEditable(CUserContext* user) {
  bool fullAccess = false;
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

CXString CFieldDef::GetInitialValue() {
  const ErrorSilencer silence;
  if (!loadPack()) return {};
  return packs::find<CXString>(cache_.options, field_option::kInitialValue).value_or(CXString());
}

bool CFieldDef::SetInitialValue(const CXString& value) {
  return loadPack() && (value == GetInitialValue() || putOption(field_option::kInitialValue, value));
}

ValueInterpretation CFieldDef::getValueInterpretation() {
  const ErrorSilencer silence;
  auto interpretation = ValueInterpretation::kNone;
  if (loadPack()) packs::readIfPresent(cache_.options, field_property::kValueInterpretation, &interpretation);
  return interpretation;
}

bool CFieldDef::setValueInterpretation(ValueInterpretation interpretation) {
  return putOption(field_property::kValueInterpretation, interpretation);
}

bool CFieldDef::storeCustomLinks(IPack* links) { return putOption(field_option::kLinks, links); }
