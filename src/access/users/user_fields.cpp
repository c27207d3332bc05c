#include "access/users/user_fields.h"

#include "access/access_error.h"
#include "access/catalog/record_values.h"
#include "access/users/user_rights.h"
#include "base/language/language.h"
#include "base/values/pack_access.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/fields/built_in_fields.h"

using namespace user_context_key;

namespace {

/// Stands in the value of a string-list field, beside the value's names by language.
constexpr FourCC kValueID = 0;
constexpr char16_t kMaskedPassword[] = u"******";

/// The value of one field, or true without it.
bool putValue(Pack& values, FourCC key, const FieldDescription& field, PackView definition, IRecord* user) {
  CXString text;
  bool flag = false;
  int32_t number = 0;
  int64_t large = 0;
  double real = 0;
  switch (field.type.type) {
    case BaseType::kString:
      if (FAILED(user->getString(field.id, &text))) return false;
      if (field.guid == user_field_uid::kPassword && !text.isEmpty()) text = kMaskedPassword;
      return text.isEmpty() || values.putString(key, text);
    case BaseType::kBool:
      return SUCCEEDED(user->getBool(field.id, &flag)) && values.putBool(key, flag);
    case BaseType::kInteger:
    case BaseType::kDate:
      return SUCCEEDED(user->getLong(field.id, &number)) && values.putLong(key, number);
    case BaseType::kReal:
      return SUCCEEDED(user->getDouble(field.id, &real)) && values.putDouble(key, real);
    case BaseType::kStringList: {
      if (FAILED(user->getLong(field.id, &number))) return false;
      const PackView names = definition[kFieldValueNames][static_cast<FourCC>(number)];
      Pack value = names.isRecord() ? Pack::copyOf(names) : Pack::record();
      // The ID takes the place of the neutral name, and readers without a name in their language look for this one.
      const auto neutral = names.getString(kLanguageNone);
      if (neutral && !names.has(kLanguageEnglish) && !value.putString(kLanguageEnglish, *neutral)) return false;
      return value.putLong(kValueID, number) && values.putPack(key, value);
    }
    case BaseType::kInt64:
      return SUCCEEDED(record_values::getInt64(user, field.id, &large)) && values.putInt64(key, large);
    default:
      return true;
  }
}

}  // namespace

std::shared_ptr<const UserFields> UserFields::load(IDatabase* users) {
  const auto table = FieldTable::open(users, table_name::kAssetRecords);
  auto described = table ? table->describeAll() : std::nullopt;
  if (!described) return nullptr;
  std::erase_if(*described, [](const FieldDescription& field) { return !field.hasGUID; });

  const auto fields = std::make_shared<UserFields>();
  fields->table_ = *table;
  fields->fields_ = std::move(*described);
  return fields->readProviders() && fields->describeExposed() ? fields : nullptr;
}

bool UserFields::isExposed(const FieldDescription& field) {
  const BaseType type = field.type.type;
  return type != BaseType::kData && type != BaseType::kPicture && type != BaseType::kAudio;
}

const FieldDescription* UserFields::find(const GUID& guid) const {
  const auto found = std::ranges::find(fields_, guid, &FieldDescription::guid);
  return found == fields_.end() ? nullptr : &*found;
}

std::optional<int32_t> UserFields::idOf(const GUID& guid) const {
  const FieldDescription* field = find(guid);
  return field ? std::optional(field->id) : std::nullopt;
}

CLSID UserFields::providerOf(int32_t valueID) const {
  const auto found = std::ranges::find(providers_, valueID, &LogOnProvider::valueID);
  return found == providers_.end() ? CLSID{} : found->classID;
}

bool UserFields::readProviders() {
  const FieldDescription* field = find(user_field_uid::kProvider);
  CInterfacePtr<IStringListTable> values;
  int32_t count = 0;
  if (!field) return fail(AccessError::kFieldNotFound);
  if (FAILED(table_.database->getStringListTable(field->type.stringListTable, values.out())) ||
      FAILED(values->countStrings(&count))) {
    return false;
  }
  for (int32_t position = 0; position < count; ++position) {
    int32_t id = 0;
    CXString text;
    if (FAILED(values->getStringAt(position, 0, &id, &text, nullptr))) return false;
    if (const auto classID = GUID::parse(text.toUtf8())) providers_.push_back({id, *classID});
  }
  return true;
}

bool UserFields::describeExposed() {
  definitionList_ = Pack::list();
  definitionRecord_ = Pack::record();
  for (const FieldDescription& field : fields_) {
    if (!isExposed(field)) continue;
    const auto definition = packFieldDefinition(table_.database, field);
    exposedIDs_.push_back(field.id);
    if (!definition || !definitionList_.appendPack(*definition) ||
        !definitionRecord_.putPack(static_cast<FourCC>(exposedIDs_.size()), *definition)) {
      return false;
    }
  }
  return true;
}

std::optional<Pack> packFieldDefinition(IDatabase* users, const FieldDescription& field) {
  Pack definition = Pack::record();
  const packs::LockedBytes names(field.names);
  const packs::LockedBytes properties(field.properties);
  bool packed = definition.putLong(kFieldType, static_cast<int32_t>(field.type.type)) &&
                definition.putLong(kFieldFlags, 0) && definition.putGUID(kFieldGUID, field.guid) &&
                definition.putPack(kFieldNames, names.view().isRecord() ? names.view() : Pack::record().view());
  if (packed && field.type.type == BaseType::kStringList) {
    CInterfacePtr<IStringListTable> values;
    CInterfacePtr<IPack> all;
    packed = SUCCEEDED(users->getStringListTable(field.type.stringListTable, values.out())) &&
             SUCCEEDED(values.as<IStringListTable2>()->getAllStrings(all.out())) &&
             definition.putPack(kFieldValueNames, packs::LockedBytes(all).view());
  }
  if (const auto kind = properties.view().getLong(field_property::kValueInterpretation); packed && kind) {
    packed = definition.putLong(kFieldValueKind, *kind);
  }
  return packed ? std::optional(std::move(definition)) : std::nullopt;
}

std::optional<Pack> getUserFieldValuesByDefinition(const UserFields& fields, IRecord* user, PackView definitions) {
  Pack values = Pack::record();
  for (const PackItem& item : definitions) {
    const auto guid = item.value.getGUID(kFieldGUID);
    const FieldDescription* field = guid ? fields.find(*guid) : nullptr;
    if (!field || !record_values::has(user, field->id)) continue;
    if (!putValue(values, item.key, *field, item.value, user)) return std::nullopt;
  }
  return values;
}
