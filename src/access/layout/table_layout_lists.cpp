// The string lists of a layout's fields.
#include <algorithm>

#include "access/catalog/cached_string_list_table.h"
#include "access/database/list_values.h"
#include "access/layout/table_layout_binding.h"
#include "interfaces/database/record_browser.h"
#include "interfaces/values/query.h"

HRESULT CTableLayout::getStringListTable(const GUID& field, CXString* listName, IStringListTable** table) {
  const auto fields = bound();
  const auto found = fields ? findField(field) : nullptr;
  if (!found) return E_FAIL;
  if (listName) *listName = found->type.stringListTable;
  return cachedStringList(fields->database, found->type.stringListTable).handOut(table);
}

CInterfacePtr<IStringListTable> CTableLayout::cachedStringList(IDatabase* database, const CXString& name) {
  std::unique_lock guard(lock_);
  if (const auto known = stringLists_.find(name); known != stringLists_.end()) return known->second;
  guard.unlock();

  CInterfacePtr<IStringListTable> stored;
  if (FAILED(database->getStringListTable(name, stored.out()))) return nullptr;
  // It listens to its table only from its first use, so one that loses the race below simply goes.
  const CInterfacePtr<IStringListTable> made = makeObject<CCachedStringListTable>(stored.get(), this);

  guard.lock();
  const auto kept = closed_ ? nullptr : stringLists_.try_emplace(name, made).first->second;
  guard.unlock();
  if (!kept) reportError(DatabaseError::kLayoutClosed);
  return kept;
}

bool CTableLayout::forgetStringList(const CXString& name) {
  std::unique_lock guard(lock_);
  const auto entry = stringLists_.extract(name);
  guard.unlock();
  if (entry) entry.mapped().as<ICachedStringListTable>()->close();
  return true;
}

bool CTableLayout::stringListChanged(const CXString& name) {
  const auto table = binding();
  if (!table) return true;
  const auto fields = table->cache.loadCache();
  if (!fields) return false;
  const auto user = std::ranges::find_if(fields->all(), [&](const auto& field) {
    return field->type.type == BaseType::kStringList && field->type.stringListTable == name;
  });
  return user != fields->all().end() && refreshField((*user)->fieldID);
}

HRESULT CTableLayout::createStringList(const CXString& wantedName, CXString* actualName, IStringListTable** table) {
  const auto fields = bound();
  CInterfacePtr<IStringListTable> created;
  return fields && createValueTable(fields->database, wantedName, actualName, created.out())
             ? cachedStringList(fields->database, *actualName).handOut(table)
             : E_FAIL;
}

HRESULT CTableLayout::deleteStringList(const CXString& name) {
  const auto fields = bound();
  if (!fields) return E_FAIL;
  if (name.isEmpty()) return fail(AccessError::kBadArgument);
  // Without its list, a field's values would mean nothing any more. And other tables are no lists.
  CInterfacePtr<IStringListTable> list;
  const auto used = isListUsed(fields->database, name);
  if (!used || FAILED(fields->database->getStringListTable(name, list.out()))) return E_FAIL;
  if (*used) return fail(AccessError::kNotAllowed, name);
  list.release();
  return toResult(SUCCEEDED(fields->database->deleteTable(name)) && forgetStringList(name));
}

HRESULT CTableLayout::forEachListField(const CXString& listName,
                                       const std::function<bool(const FieldTable&, int32_t)>& visit) {
  const auto table = bound();
  const auto fields = table ? table->cache.loadCache() : nullptr;
  return toResult(fields && std::ranges::all_of(fields->all(), [&](const auto& field) {
                    const bool concerned = field->type.type == BaseType::kStringList &&
                                           field->type.stringListTable.equals(listName, kCompareIgnoreCase);
                    return !concerned || visit(*table, field->fieldID);
                  }));
}

HRESULT CTableLayout::isStringListValueUsed(const CXString& listName, int32_t value, bool* used) {
  *used = false;
  return forEachListField(listName, [&](const FieldTable& table, int32_t fieldID) {
    return *used || table.isListValueUsed(fieldID, value, used);
  });
}

HRESULT CTableLayout::replaceStringListValue(const CXString& listName, int32_t oldValue, int32_t newValue) {
  // The same value twice stands for none.
  const auto successor = newValue == oldValue ? std::nullopt : std::optional(newValue);
  return forEachListField(listName, [&](const FieldTable& table, int32_t fieldID) {
    return table.replaceListValue(fieldID, oldValue, successor);
  });
}
