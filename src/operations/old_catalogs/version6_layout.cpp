#include "operations/old_catalogs/version6_layout.h"

#include <map>

#include "base/language/language.h"
#include "base/values/pack_access.h"
#include "interfaces/database/database.h"
#include "interfaces/database/field_properties.h"
#include "interfaces/database/string_list_table.h"
#include "operations/old_catalogs/old_catalog_error.h"
#include "operations/old_catalogs/old_values.h"

namespace {

class LayoutConversion {
 public:
  LayoutConversion(tDb6File* old, IDatabase* database, ITable* table, FieldMap* fields)
      : old_(old),
        database_(database),
        table_(table),
        properties_(queryInterface<IFieldProperties>(table)),
        fields_(fields) {}

  bool convert(PackView definition) {
    const PackView fields = definition["Flis"_fcc];
    if (!properties_) return false;
    if (!fields) return fail(OldCatalogError::kDamaged);
    const PackView tableProperties = definition["GPro"_fcc];
    const auto keepDeleted = old_values::number(definition["RRcv"_fcc], old_->file.order());
    if ((tableProperties && FAILED(properties_->setTableProperties(newPack(tableProperties.bytes())))) ||
        (keepDeleted && FAILED(table_->setRecordRecovery(*keepDeleted != 0)))) {
      return false;
    }
    for (const PackItem& field : fields) {
      if (!convertField(field.value)) return false;
    }
    for (const PackItem& index : definition["Ilis"_fcc]) {
      if (!addIndex(index.value)) return false;
    }
    return true;
  }

 private:
  std::optional<CXString> textOf(PackView definition, FourCC key) const {
    const auto text = old_values::text(definition[key], old_->file.order());
    return text ? std::optional<CXString>(*text) : std::nullopt;
  }

  bool convertField(PackView definition) {
    const auto uid = definition.getGUID("GlID"_fcc);
    const auto oldID = definition.getLong("FiID"_fcc);
    if (!uid || !oldID) return fail(OldCatalogError::kDamaged);
    ConvertedField field;
    tTypedString type;
    bool exists = false;
    if (FAILED(properties_->findFieldByGUID(*uid, &field.id, nullptr, &type, nullptr, &exists)) ||
        (!exists && !addField(definition, *uid, *oldID, &field.id, &type))) {
      return false;
    }
    field.type = type.type;
    (*fields_)[*oldID] = field;
    return (type.type != BaseType::kStringList || copyStringList(definition, type.stringListTable)) &&
           copyDescription(definition, field.id);
  }

  bool addField(PackView definition, const GUID& uid, int32_t oldID, int32_t* id, tTypedString* type) {
    const auto stored = definition.getLong("BasT"_fcc);
    if (!stored || *stored < 0 || *stored > static_cast<int32_t>(BaseType::kInt64)) {
      return fail(OldCatalogError::kDamaged);
    }
    type->type = static_cast<BaseType>(*stored);
    if (type->type == BaseType::kStringList) {
      CInterfacePtr<IStringListTable> list;
      const CXString wanted = textOf(definition, "SENm"_fcc).value_or(CXString());
      if (FAILED(database_->makeUniqueTableName(wanted, &type->stringListTable)) ||
          FAILED(database_->createStringListTable(type->stringListTable, list.out()))) {
        return false;
      }
    }
    const CXString name = textOf(definition, "FINm"_fcc).value_or(CXString());
    *id = oldID;
    bool added = false;
    if (!isReserved(oldID)) {
      const ErrorSilencer anotherFieldMayHaveTheID;
      added = SUCCEEDED(table_->addField(oldID, name, *type));
    }
    return (added || (SUCCEEDED(table_->newFieldID(id)) && SUCCEEDED(table_->addField(*id, name, *type)))) &&
           SUCCEEDED(properties_->setFieldGUID(*id, uid));
  }

  static bool isReserved(int32_t id) {
    return id >= pseudo_field::kWithoutCategories && id <= pseudo_field::kCategories;
  }

  bool copyStringList(PackView definition, const CXString& newName) {
    const auto oldName = textOf(definition, "SENm"_fcc);
    CInterfacePtr<IStringListTable> list;
    if (!oldName) return fail(OldCatalogError::kDamaged);
    const Pack old = db6FindNamedRecord(old_, tDb6File::kDefinitions, *oldName);
    if (!old || FAILED(database_->getStringListTable(newName, list.out()))) return false;
    for (const PackItem& entry : old.view()["StrL"_fcc]) {
      const auto id = entry.value.getLong("SLID"_fcc);
      std::map<uint8_t, CXString> texts;
      for (const PackItem& text : entry.value["SLVl"_fcc]) {
        const auto value = old_values::text(text.value, old_->file.order());
        if (!value) return fail(OldCatalogError::kDamaged);
        texts[static_cast<uint8_t>(text.key)] = *value;
      }
      if (!id) return fail(OldCatalogError::kDamaged);
      if (!replaceEntry(list, *id, texts)) return false;
    }
    const auto last = old.view().getLong("SLMx"_fcc);
    return !last || *last < 0 || useUp(list, *last);
  }

  /// Records may have kept the number of an entry that was removed, which no new one must get.
  static bool useUp(IStringListTable* list, int32_t id) {
    const ErrorSilencer mayBeThere;
    return FAILED(list->appendStringWithID(kLanguageNone, {}, id)) || SUCCEEDED(list->removeStringByID(id));
  }

  /// An entry that the new list has already may have texts in more languages, which say something else.
  static bool replaceEntry(IStringListTable* list, int32_t id, const std::map<uint8_t, CXString>& texts) {
    if (texts.empty()) return true;
    {
      const ErrorSilencer mayBeNew;
      list->removeStringByID(id);
    }
    // The first text, which is that for all languages if there is one, also stands in for those that are missing.
    const auto& [language, first] = *texts.begin();
    return SUCCEEDED(list->appendStringWithID(language, first, id)) &&
           std::all_of(std::next(texts.begin()), texts.end(),
                       [&](const auto& text) { return SUCCEEDED(list->setString(id, text.first, text.second)); });
  }

  bool copyDescription(PackView definition, int32_t id) {
    for (const PackItem& name : definition["FENm"_fcc]) {
      const auto language = name.value.getLong("LaID"_fcc);
      const auto text = textOf(name.value, "ExNm"_fcc);
      if (language && text && FAILED(properties_->setExternalName(id, *text, static_cast<uint8_t>(*language))))
        return false;
    }
    const PackView fieldProperties = definition["FPro"_fcc];
    return !fieldProperties || SUCCEEDED(properties_->setFieldProperties(id, newPack(fieldProperties.bytes())));
  }

  /// The table keeps the indexes that it has. There are no records yet.
  bool addIndex(PackView definition) {
    const auto oldID = definition.getLong("FiID"_fcc);
    const auto field = oldID ? fields_->find(*oldID) : fields_->end();
    if (field == fields_->end()) return true;
    const int32_t id = field->second.id;
    const int32_t wanted = definition.getLong("IxKd"_fcc).value_or(0);
    int32_t present = 0;
    if (FAILED(table_->getFieldIndexKind(id, &present))) return false;
    if ((present | wanted) == present) return true;
    const auto builder = queryInterface<ITable2>(table_);
    return SUCCEEDED(table_->setFieldIndexKind(id, present | wanted)) &&
           SUCCEEDED(builder->buildFieldIndex(id, /*empty=*/true, nullptr, false));
  }

  tDb6File* const old_;
  IDatabase* const database_;
  ITable* const table_;
  const CInterfacePtr<IFieldProperties> properties_;
  FieldMap* const fields_;
};

}  // namespace

bool db6ConvertFieldLayout(tDb6File* old, PackView definition, IDatabase* database, ITable* table, FieldMap* fields) {
  return LayoutConversion(old, database, table, fields).convert(definition);
}
