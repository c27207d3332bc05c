/*
 * Translates between the records of users and the packs that describe them, and walks the users
 * that a query finds. The type of a field decides both how its value is packed and what is
 * accepted back, so putValue and readValue have to change together. packUser joins the login name,
 * the field values and the roles of one user, with administeredFields choosing the fields. An
 * empty answer or false means failure throughout, and callers pass it on.
 */
#include "access/users/administration/user_packs.h"

#include "access/access_error.h"
#include "access/catalog/record_values.h"
#include "access/users/administration/names.h"
#include "access/users/authenticator.h"
#include "access/users/user_rights.h"
#include "base/error/error_state.h"
#include "base/values/value_objects.h"
#include "interfaces/database/record_browser.h"

using namespace user_pack_key;

namespace user_packs {
namespace {

bool putValue(Pack& item, const FieldDescription& field, IRecord* user) {
  CXString text;
  bool flag = false;
  int32_t number = 0;
  int64_t large = 0;
  double real = 0;
  switch (field.type.type) {
    case BaseType::kString:
      return SUCCEEDED(user->getString(field.id, &text)) && item.putString(kValue, text);
    case BaseType::kBool:
      return SUCCEEDED(user->getBool(field.id, &flag)) && item.putBool(kValue, flag);
    // Dates and string lists are read from the record as 32-bit numbers and travel as such, not as
    // text.
    case BaseType::kInteger:
    case BaseType::kDate:
    case BaseType::kStringList:
      return SUCCEEDED(user->getLong(field.id, &number)) && item.putLong(kValue, number);
    case BaseType::kReal:
      return SUCCEEDED(user->getDouble(field.id, &real)) && item.putDouble(kValue, real);
    case BaseType::kInt64:
      return SUCCEEDED(record_values::getInt64(user, field.id, &large)) && item.putInt64(kValue, large);
    default:
      // A field of another type is no failure: its item carries the GUID without a value.
      // readValue refuses such a type.
      return true;
  }
}

/// Categories that are no roles are left out.
std::optional<Pack> getUserRoleNames(const PermissionTree& tree, IRecord* user) {
  const auto categories = CAuthenticator::getRecordCategories(user);
  if (!categories) return std::nullopt;
  Pack names = Pack::list();
  for (const int32_t category : *categories) {
    if (tree.isRole(category) && !names.appendString(tree.nameOf(category))) return std::nullopt;
  }
  return names;
}

}  // namespace

std::optional<Pack> getUserFieldValues(IRecord* user, const std::vector<const FieldDescription*>& fields) {
  Pack values = Pack::list();
  for (const FieldDescription* field : fields) {
    // A field that the record does not have is left out rather than sent as an empty or zero
    // value, which keeps the two apart.
    if (!record_values::has(user, field->id)) continue;
    Pack item = Pack::record();
    if (!item.putGUID(kField, field->guid) || !putValue(item, *field, user) || !values.appendPack(item)) {
      return std::nullopt;
    }
  }
  return values;
}

std::vector<const FieldDescription*> administeredFields(const UserFields& fields, Passwords passwords) {
  // The answer points into `fields`, which must outlive it.
  std::vector<const FieldDescription*> administered;
  for (const FieldDescription& field : fields.all()) {
    const bool isHidden = field.guid == user_field_uid::kPassword && passwords == Passwords::kLeftOut;
    if (UserFields::isExposed(field) && !isHidden) administered.push_back(&field);
  }
  return administered;
}

std::optional<Pack> packUser(const UserFields& fields, const PermissionTree& tree, IRecord* user, const CXString& name,
                             Passwords passwords) {
  const auto values = getUserFieldValues(user, administeredFields(fields, passwords));
  const auto roles = getUserRoleNames(tree, user);
  Pack pack = Pack::record();
  const bool packed = values && roles && pack.putString(user_context_key::kLoginName, name) &&
                      pack.putPack(kFieldValues, *values) && pack.putPack(user_context_key::kRoleNames, *roles);
  return packed ? std::optional(std::move(pack)) : std::nullopt;
}

std::optional<CXString> loginNameOf(const UserFields& fields, IRecord* user) {
  const auto field = fields.idOf(user_field_uid::kLoginName);
  CXString name;
  // A user without a login name gets an empty one, and so does everybody if the field itself is
  // missing. Only a read that fails gives no answer.
  if (field && record_values::has(user, *field) && FAILED(user->getString(*field, &name))) return std::nullopt;
  return name;
}

// Fills `change` only; storing it is up to the caller.
bool readValue(PackView value, const FieldDescription& field, IRecord* change) {
  const auto put = [&](FourCC type, const auto& found, auto store) {
    // The type must be exactly the one that the field takes: a 32-bit number sent for a 64-bit
    // field is refused, although it would fit. Text alone may come in either of two types.
    const bool hasType = type == value.type() || (type == pack_type::kUnicode && value.type() == pack_type::kText);
    return found && hasType ? SUCCEEDED(store(*found)) : reportError(AccessError::kBadArgument);
  };
  switch (field.type.type) {
    case BaseType::kString:
      return put(pack_type::kUnicode, value.asString(),
                 [&](const auto& text) { return checkText(text) ? change->putString(field.id, text) : E_FAIL; });
    case BaseType::kBool:
      return put(pack_type::kBool, value.asBool(), [&](bool flag) { return change->putBool(field.id, flag); });
    case BaseType::kInteger:
    case BaseType::kDate:
    case BaseType::kStringList:
      return put(pack_type::kLong, value.as<int32_t>(),
                 [&](int32_t number) { return change->putLong(field.id, number); });
    case BaseType::kReal:
      return put(pack_type::kDouble, value.as<double>(),
                 [&](double number) { return change->putDouble(field.id, number); });
    case BaseType::kInt64:
      return put(pack_type::kInt64, value.as<int64_t>(),
                 [&](int64_t number) { return record_values::putInt64(change, field.id, number); });
    default:
      return fail(AccessError::kBadArgument);
  }
}

// Without a condition, the query finds every record of the table.
CInterfacePtr<IQuery> everybody() { return newQuery(table_name::kAssetRecords); }

bool forEachUser(const UserFields& fields, IQuery* query, const std::vector<int32_t>& wanted,
                 const std::function<bool(IRecord*)>& visit) {
  CInterfacePtr<IRecordBrowser> browser;
  if (!query || FAILED(fields.table().database->createRecordBrowser(query, newIDList(wanted), browser.out()))) {
    return false;
  }
  // For two users this calls browseFirst, browseNext and browseNext again, which finds no record
  // and ends the walk with true. When the query finds nobody, browseFirst already does so and
  // `visit` never runs.
  for (auto browse = &IRecordBrowser::browseFirst;; browse = &IRecordBrowser::browseNext) {
    CInterfacePtr<IRecord> user;
    // The error is caught first, because running out of records is the normal end and must not be
    // reported. Other errors are passed on below.
    const SavedError end = SavedError::of([&] { (browser.get()->*browse)(user.out()); });
    if (meansNoSuchRecord(end.code())) return true;
    end.report();
    // False from the visitor ends the walk at once. No error is added here, so the visitor has to
    // have reported its own.
    if (!user || !visit(user)) return false;
  }
}

}  // namespace user_packs
