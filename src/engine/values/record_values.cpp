#include "engine/values/record_values.h"

#include "base/security/thread_context.h"
#include "base/time/time_value.h"
#include "base/values/id_list_access.h"
#include "interfaces/network/user_info.h"

namespace record_values {

namespace {

/// Gives `target` the values of `source`, and takes those that `source` marks as undefined.
bool applyTo(IRecord* target, IRecord* source) {
  const auto marks = newIDList();
  if (!marks || !packOf(source) || FAILED(target->mergeRecord(source)) || FAILED(source->getUndefinedFieldIDs(marks))) {
    return false;
  }
  const auto fields = id_lists::read(marks);
  return fields && std::ranges::all_of(*fields, [&](int32_t field) {
           return !has(target, field) || SUCCEEDED(target->setUndefined(field));
         });
}

CInterfacePtr<IRecord> withChanges(CInterfacePtr<IPack> values, IRecord* changes, int32_t id) {
  const auto record = values ? recordOver(values, id) : nullptr;
  return record && applyTo(record, changes) ? record : nullptr;
}

}  // namespace

bool has(IRecord* record, int32_t field) {
  bool present = false;
  return record && SUCCEEDED(record->hasValue(field, &present)) && present;
}

CInterfacePtr<IPack> packOf(IRecord* record) {
  CInterfacePtr<IPack> values;
  if (FAILED(record->getValuesPack(values.out()))) return nullptr;
  return packs::kind(values) != 0 || SUCCEEDED(values->initRecord()) ? values : nullptr;
}

CInterfacePtr<IRecord> recordOver(IPack* values, int32_t id) {
  const auto record = newRecord();
  return record && SUCCEEDED(record->setValuesPack(values)) && SUCCEEDED(record->setRecordID(id)) ? record : nullptr;
}

CInterfacePtr<IRecord> copyOf(IRecord* record, int32_t id) { return withChanges(newRecordPack(), record, id); }

CInterfacePtr<IRecord> merged(IRecord* stored, IRecord* changes, int32_t id) {
  return withChanges(packs::clone(packOf(stored)), changes, id);
}

bool haveSameValue(IRecord* one, IRecord* other, int32_t field) {
  const packs::LockedBytes ones(packOf(one));
  const packs::LockedBytes others(packOf(other));
  return std::ranges::equal(ones.view()[field].data(), others.view()[field].data());
}

CInterfacePtr<IRecord> filtered(IRecord* stored, std::span<const int32_t> sortedFields, int32_t id) {
  const auto isListed = [&](int32_t field) { return std::ranges::binary_search(sortedFields, field); };
  const auto stays = [&](int32_t field) {
    if (field == pseudo_field::kCategories) return !isListed(pseudo_field::kWithoutCategories);
    return field == pseudo_field::kPermissions || isListed(field);
  };

  const packs::LockedBytes all(packOf(stored));
  const auto values = newRecordPack();
  const auto record = values ? recordOver(values, id) : nullptr;
  if (!record) return nullptr;
  std::vector<int32_t> present;
  for (const auto& [key, value] : all.view()) {
    if (!stays(static_cast<int32_t>(key))) continue;
    const ByteSpan data = value.data();
    if (FAILED(values->recPutData(key, value.type(), data.data(), static_cast<int32_t>(data.size())))) return nullptr;
    present.push_back(static_cast<int32_t>(key));
  }
  std::ranges::sort(present);
  for (const int32_t field : sortedFields) {
    const bool isMissing =
        field != pseudo_field::kWithoutCategories && stays(field) && !std::ranges::binary_search(present, field);
    if (isMissing && FAILED(record->markUndefined(field))) return nullptr;
  }
  return record;
}

std::optional<Clock> clockOfClient() {
  CInterfacePtr<IUserInfo> user;
  if (!uscGetCurrentUserInfo(user.out()) || !user) return Clock::kUTC;
  const auto client = user.as<IUserInfo5>();
  int32_t version = 0;
  if (!client || FAILED(client->getClientVersion(&version, nullptr))) return std::nullopt;
  return version >= kFirstUTCClientVersion ? Clock::kUTC : Clock::kLocal;
}

uint32_t convertDate(uint32_t date, Clock to) {
  uint32_t converted = 0;
  (to == Clock::kUTC ? oiuConvertDateToUTC : oiuConvertDateToLocal)(date, &converted);
  return converted;
}

bool convertRecordDates(IMasterTable* masterTable, const CXString& table, IRecord* record, Clock from, Clock to) {
  if (from == to) return true;
  std::vector<int32_t> dateFields;
  if (FAILED(masterTable->getFieldIDs(table, &dateFields))) return false;
  return std::ranges::all_of(dateFields, [&](int32_t field) {
    if (!has(record, field)) return true;
    int32_t date = 0;
    return SUCCEEDED(record->getLong(field, &date)) &&
           SUCCEEDED(record->putLong(field, static_cast<int32_t>(convertDate(static_cast<uint32_t>(date), to))));
  });
}

}  // namespace record_values
