// Carries edited field descriptions into a table.
#include <algorithm>
#include <unordered_set>

#include "access/database/database_settings.h"
#include "access/database/field_settings.h"
#include "access/database/list_values.h"
#include "access/server_modules/table_transactions.h"
#include "base/language/language.h"
#include "base/values/pack_access.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/fields/common_fields.h"
#include "services/databases/catalog_utilities.h"

namespace {

using namespace description_key;
using Descriptions = std::vector<CInterfacePtr<IPack>>;

GUID guidOf(IPack* description) { return packs::find<GUID>(description, kGUID).value_or(GUID_NULL); }

/// The neutral name, or else that of the first language that has one.
CXString firstName(IPack* names) {
  std::vector<uint8_t> languages = nameLanguages();
  languages.insert(languages.begin(), kLanguageNone);
  for (const uint8_t language : languages) {
    if (const auto name = packs::find<CXString>(names, language); name && !name->isEmpty()) return *name;
  }
  return {};
}

int32_t allowedIndexKind(const FieldDescription& field, int32_t wanted) {
  const bool searchableByParts = field.type.type == BaseType::kString || field.type.type == BaseType::kStringList ||
                                 field.guid == record_field_uid::kRelatedMasterAssets ||
                                 field.guid == record_field_uid::kRelatedSubAssets;
  return searchableByParts ? wanted : wanted & ~index_bits::kSuffixes;
}

/// Fields of either table may share a list.
bool deleteListIfUnused(IDatabase* database, const CXString& listName) {
  const auto used = isListUsed(database, listName);
  if (!used || *used) return used.has_value();
  {
    const ErrorSilencer silence;
    CInterfacePtr<IStringListTable> list;
    if (FAILED(database->getStringListTable(listName, list.out()))) return true;
  }
  return SUCCEEDED(database->deleteTable(listName));
}

class FieldEditor {
 public:
  FieldEditor(const FieldTable& fields, CTableTransactions* guard) : fields_(fields), guard_(guard) {}

  bool deleteFieldsMissingFrom(const Descriptions& descriptions) const {
    std::unordered_set<GUID> listed;
    for (const auto& description : descriptions) listed.insert(guidOf(description));
    const auto all = fields_.describeAll();
    return all && std::ranges::all_of(*all, [&](const FieldDescription& field) {
             const bool stays = field.hasGUID && (listed.contains(field.guid) || !duIsFieldDeletable(field.guid));
             return stays || deleteField(field);
           });
  }

  bool applyIfModified(IPack* description) const {
    if (packs::find<int32_t>(description, kIsModified).value_or(0) == 0) return true;
    const GUID guid = guidOf(description);
    if (guid == record_field_uid::kCategories) return applyToCategoriesField(description);
    std::optional<FieldDescription> field;
    if (!fields_.describe(guid, &field)) return false;
    return field ? applyFieldDescription(description, *field, false) : createFieldFromDescription(description);
  }

 private:
  bool deleteField(const FieldDescription& field) const {
    return (!guard_ || SUCCEEDED(guard_->deleteField(field.id))) && SUCCEEDED(fields_.table->removeField(field.id)) &&
           (field.type.type != BaseType::kStringList ||
            deleteListIfUnused(fields_.database, field.type.stringListTable));
  }

  bool applyToCategoriesField(IPack* description) const {
    CInterfacePtr<IPack> settings;
    return SUCCEEDED(fields_.properties->getTableProperties(settings.out())) &&
           mergeFieldSettings(description, settings) && SUCCEEDED(fields_.properties->setTableProperties(settings));
  }

  bool createFieldFromDescription(IPack* description) const {
    const GUID guid = packs::has(description, kGUID) ? guidOf(description) : GUID::generate();
    const CXString name = firstName(packs::findPack(description, kNames));
    tTypedString type;
    if (!packs::read(description, kType, &type.type)) return false;
    if (name.isEmpty() || type.type < BaseType::kString || type.type > BaseType::kInt64) {
      return fail(AccessError::kBadArgument);
    }

    const bool isList = type.type == BaseType::kStringList;
    if (isList && FAILED(fields_.database->makeUniqueTableName(name, &type.stringListTable))) return false;
    const auto id = fields_.newFieldID();
    CInterfacePtr<IStringListTable> list;
    std::optional<FieldDescription> field;
    return id && (!guard_ || SUCCEEDED(guard_->addField(name, type.type))) &&
           (!isList || SUCCEEDED(fields_.database->createStringListTable(type.stringListTable, list.out()))) &&
           fields_.addField(*id, guid, name, type) && fields_.describe(guid, &field) &&
           (field || reportError(DatabaseError::kNoSuchField)) && applyFieldDescription(description, *field, true);
  }

  bool applyFieldDescription(IPack* description, const FieldDescription& field, bool isNew) const {
    const auto values = packs::findPack(description, kListValues);
    const CXString& listName = field.type.stringListTable;
    return (!guard_ || SUCCEEDED(guard_->modifyField(field.id))) && applyIndexKind(description, field, isNew) &&
           applyNamesAndSettings(description, field) &&
           (!values || listName.isEmpty() || applyListValues(fields_, listName, values)) &&
           applySortLanguages(description, field.id, isNew);
  }

  bool applyIndexKind(IPack* description, const FieldDescription& field, bool isNew) const {
    const int32_t wanted = packs::find<int32_t>(description, kIndexKind).value_or(field.indexKind);
    return wanted == field.indexKind || fields_.setIndexes(field.id, allowedIndexKind(field, wanted), isNew);
  }

  bool applyNamesAndSettings(IPack* description, const FieldDescription& field) const {
    const auto names = packs::findPack(description, kNames);
    const auto settings = field.properties ? field.properties : newRecordPack();
    if (!settings || !mergeFieldSettings(description, settings)) return false;

    if (const auto direct = fields_.properties.as<IFieldProperties3>()) {
      const auto neutral = packs::find<CXString>(names, kLanguageNone);
      const bool renamed =
          neutral && *neutral != field.internalName && neutral != packs::find<CXString>(field.names, kLanguageNone);
      return SUCCEEDED(
          direct->setFieldDescription(field.id, renamed ? *neutral : CXString(), kLanguageNone, {}, names, settings));
    }
    const auto applyName = [&](uint8_t language) {
      const auto name = packs::find<CXString>(names, language);
      return !name || name->isEmpty() || SUCCEEDED(fields_.properties->setExternalName(field.id, *name, language));
    };
    return std::ranges::all_of(nameLanguages(), applyName) &&
           SUCCEEDED(fields_.properties->setFieldProperties(field.id, settings));
  }

  bool applySortLanguages(IPack* description, int32_t fieldID, bool isNew) const {
    const auto wanted = packs::find<std::vector<int32_t>>(description, kSortLanguages);
    if (!wanted) return true;
    const auto sorting = fields_.properties.as<IFieldProperties5>();
    if (!sorting) return fail(DatabaseError::kMissingInterface);
    return SUCCEEDED(sorting->setSortList(fieldID, std::vector<uint8_t>(wanted->begin(), wanted->end()))) &&
           fields_.buildIndexes(fieldID, isNew);
  }

  const FieldTable& fields_;
  CTableTransactions* const guard_;
};

}  // namespace

bool applyFieldDescriptions(const FieldTable& fields, IPack* descriptions, CTableTransactions* guard) {
  const auto list = packs::listPacks(descriptions);
  const CTableTransactions::ChangeScope scope(guard);
  const FieldEditor editor(fields, guard);
  return list && editor.deleteFieldsMissingFrom(*list) &&
         std::ranges::all_of(*list, [&](IPack* description) { return editor.applyIfModified(description); });
}
