#include "engine/catalog/mirrored_definition.h"

#include "base/values/pack_access.h"
#include "engine/catalog/common_database.h"
#include "engine/storage/master/definition_keys.h"

using namespace definition_key;

namespace {

CInterfacePtr<IPack> packOrNull(PackView view) { return view ? newPack(view.bytes()) : nullptr; }

PackView indexEntryOf(PackView definition, int32_t field) {
  for (const PackItem& entry : definition[kIndexes]) {
    if (entry.value.getLong(kFieldID) == field) return entry.value;
  }
  return {};
}

CInterfacePtr<IPack> displayNamesOf(PackView field) {
  Pack names = Pack::record();
  for (const PackItem& name : field[kDisplayNames]) {
    names.putString(name.value.getLong(kLanguage).value_or(0), name.value.getString(kDisplayName).value_or(u""));
  }
  return field.has(kDisplayNames) ? packOrNull(names) : nullptr;
}

/// Fields and indexes change through the table, which has files to keep in step; descriptions through the master table.
struct FieldFollower {
  bool removeFieldsMissingFrom(PackView fields) const {
    int32_t count = 0;
    if (FAILED(table->getFieldCount(&count))) return false;
    std::vector<int32_t> own(count);
    for (int32_t position = 0; position < count; ++position) {
      if (FAILED(table->getFieldAt(position, &own[position], nullptr, nullptr))) return false;
    }
    return std::ranges::all_of(own, [&](int32_t id) { return fields.has(id) || SUCCEEDED(table->removeField(id)); });
  }

  bool followField(int32_t id, PackView field) const {
    const CXString internalName = field.getString(kInternalName).value_or(u"");
    const tTypedString type{static_cast<BaseType>(field.getLong(kBaseType).value_or(0)),
                            field.getString(kStringListTable).value_or(u"")};
    bool exists = false;
    if (FAILED(master.hasField(name, id, &exists))) return false;
    if (!exists && FAILED(table->addField(id, internalName, type))) return false;

    bool hasGUID = false;
    GUID ownGUID;
    const std::optional<GUID> guid = field.getGUID(kGlobalID);
    return SUCCEEDED(master.getFieldGUID(name, id, &hasGUID, &ownGUID)) &&
           (hasGUID || !guid || SUCCEEDED(master.setFieldGUID(name, id, *guid))) &&
           SUCCEEDED(master.setFieldDescription(name, id, internalName, 0, {}, displayNamesOf(field),
                                                packOrNull(field[kFieldProperties])));
  }

  bool followIndex(int32_t id, PackView entry) const {
    const int32_t kind = entry.getLong(kIndexKind).value_or(0);
    const std::vector<int32_t> stored = entry[kSortList].asArray<int32_t>();
    const std::vector<uint8_t> languages(stored.begin(), stored.end());
    int32_t ownKind = 0;
    std::vector<uint8_t> ownLanguages;
    if (FAILED(table->getFieldIndexKind(id, &ownKind))) return false;
    if (kind != ownKind && FAILED(table->setFieldIndexKind(id, kind))) return false;
    if (kind == 0) return true;
    if (FAILED(master.getSortList(name, id, &ownLanguages))) return false;
    const bool languagesDiffer = entry.has(kSortList) && languages != ownLanguages;
    if (languagesDiffer && FAILED(master.setSortList(name, id, languages))) return false;
    return (kind == ownKind && !languagesDiffer) || SUCCEEDED(table->buildFieldIndexNoFlag(id, nullptr, false));
  }

  bool follow(PackView definition) const {
    const auto properties = packOrNull(definition[kTableProperties]);
    const auto recovery = definition.getLong(kRecordRecovery);
    if ((properties && FAILED(master.setTableProperties(name, properties))) ||
        (recovery && FAILED(table->setRecordRecovery(*recovery != 0))) ||
        !removeFieldsMissingFrom(definition[kFields])) {
      return false;
    }
    for (const PackItem& field : definition[kFields]) {
      const auto id = static_cast<int32_t>(field.key);
      if (!followField(id, field.value) || !followIndex(id, indexEntryOf(definition, id))) return false;
    }
    return true;
  }

  CDBMasterTable& master;
  const CXString& name;
  CInterfacePtr<ITable> table;
};

bool followStringList(CDBMasterTable& master, const CXString& name, PackView definition) {
  const auto counter = definition.getLong(kStringListCounter);
  const auto strings = packOrNull(definition[kStringList]);
  return (!counter || SUCCEEDED(master.setStringListCounter(name, *counter))) &&
         (!strings || SUCCEEDED(master.putStringList(name, strings)));
}

}  // namespace

bool applyMirroredDefinition(CCommonDatabase& catalog, const CXString& table, PackView definition) {
  const auto kind = definition.getLong(kTableKind);
  if (!kind || static_cast<TableKind>(*kind) >= TableKind::kRelation) return true;
  if (static_cast<TableKind>(*kind) == TableKind::kStringList) {
    return catalog.tables().tableAs<ITablePrivate>(table) && followStringList(catalog.masterTable(), table, definition);
  }
  const FieldFollower follower{catalog.masterTable(), table, catalog.tables().tableAs<ITable>(table)};
  return follower.table && follower.follow(definition);
}
