/*
 * Reads and changes table definitions, which are kept as one record per table. Readers go through
 * inspect, which builds a TableDefinition from a snapshot of the record and runs the given work on
 * it; writers go through change, which takes the lock of the records first and stores the
 * definition afterwards if it was changed. Work on fields and indexes is passed to CTableRecFields
 * and CTableRecIndices, which operate on that same definition. A relation is a record that also
 * names a left and a right table, so dropping a table has to clear those names elsewhere.
 */
#include "engine/storage/master/master_table.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/language/language.h"
#include "engine/storage/master/definition_keys.h"
#include "engine/storage/master/table_rec_fields.h"
#include "engine/storage/master/table_rec_indices.h"
#include "interfaces/values/pack.h"

using namespace storage;
using namespace definition_key;

namespace {

// Spreads an optional result over two output pointers. Without a result the value is left
// untouched, so a caller has to look at found before using it.
template <typename T>
void tell(const std::optional<T>& result, T* value, bool* found) {
  setOptional(found, result.has_value());
  if (result) setOptional(value, *result);
}

// A kind may be stored as a single byte or as a long. The byte is tried first, and the result is
// empty if neither form is there.
std::optional<int32_t> storedKind(PackView definition) {
  if (const auto byte = definition[kTableKind].as<uint8_t>()) return *byte;
  return definition.getLong(kTableKind);
}

/// For definitions from before the kind was stored.
TableKind kindByName(const CXString& table) {
  // Every name that is not listed here counts as a string list, so a definition without a stored
  // kind still gets one.
  if (table == u"AssetRecords" || table == u"Categories") return TableKind::kRecordsWithFieldProperties;
  return table == u"RecordCategoryRelations" ? TableKind::kRelation : TableKind::kStringList;
}

// Joins what the fields and the indexes of one definition say about a field. The language in force
// is resolved before the cast to a byte; any other language has to fit into a byte, since 263
// would arrive as 7.
FieldDescription describe(TableDefinition& definition, int32_t field, int32_t language) {
  if (language == IMasterTable2::kLanguageInForce) language = oiuGetModuleDefaultLanguage();
  FieldDescription description = CTableRecFields(definition).getFieldDescription(field, static_cast<uint8_t>(language));
  description.indexKind = CTableRecIndices(definition).getIndexKind(field);
  return description;
}

}  // namespace

// Takes no lock for changes and stores nothing: whatever work alters in the definition is gone on
// return unless work saves it itself, as change does. Without a record for the table the result is
// E_FAIL, and work does not run.
template <typename Work>
HRESULT CDBMasterTable::inspect(const CXString& table, Work work) {
  // Declared before the definition that is built from it, so that it outlives the definition and
  // the work.
  const CNamedRecords::Snapshot record = records_.getRecord(table);
  if (!record) return E_FAIL;
  TableDefinition definition(*record);
  // Work returns nothing and reports a failure by throwing, which guarded turns into the HRESULT.
  return guarded([&] { work(definition); });
}

// The lock is taken before inspect reads the record and held until the update is stored. Otherwise
// two writers could start from the same snapshot, and the later one would undo what the earlier
// one had changed.
template <typename Work>
HRESULT CDBMasterTable::change(const CXString& table, Work work) {
  const auto guard = records_.lockForChange();
  return inspect(table, [&](TableDefinition& definition) {
    work(definition);
    // An exception out of work skips this step, so a failed change leaves the stored record as it
    // was. The update runs inside guarded too, so its own failure also becomes the result of the
    // call.
    if (definition.isChanged()) check(records_.updateRecord(table, definition.view()));
  });
}

// A missing key is not an error but yields the fallback, which the caller therefore cannot tell
// from an equal stored value.
HRESULT CDBMasterTable::getLong(const CXString& table, FourCC key, int32_t fallback, int32_t* value) {
  return inspect(table,
                 [&](TableDefinition& definition) { *value = definition.view().getLong(key).value_or(fallback); });
}

HRESULT CDBMasterTable::setLong(const CXString& table, FourCC key, int32_t value) {
  return change(table, [&](TableDefinition& definition) { check(definition.edit().putLong(key, value)); });
}

// The check and the addition share one lock, so no other writer can add the same name between
// them.
bool CDBMasterTable::createTable(const CXString& name, PackView definition) {
  const auto guard = records_.lockForChange();
  if (records_.hasRecord(name)) return fail(Fault::kTableExists, name.view());
  return records_.addRecord(name, definition);
}

// The names are fetched once, so all candidates are tested against the same list. Nothing is
// reserved: by the time of createTable the proposed name may be taken.
CXString CDBMasterTable::proposeTableName(const CXString& wanted) const {
  // Lists of values are known by their names whatever the case.
  return makeUniqueName(wanted, u"Table", [all = records_.names()](const CXString& name) {
    return std::ranges::any_of(all, [&](const CXString& taken) { return taken.equals(name, kCompareIgnoreCase); });
  });
}

// The relation's own record must exist beforehand, because change fails without one. If either
// name cannot be put, check fails and neither is stored.
bool CDBMasterTable::defineRelation(const Relation& relation) {
  return SUCCEEDED(change(relation.name, [&](TableDefinition& definition) {
    Pack& record = definition.edit();
    check(record.putString(kLeftTable, relation.leftTable.view()) &&
          record.putString(kRightTable, relation.rightTable.view()));
  }));
}

std::vector<CDBMasterTable::Relation> CDBMasterTable::relations() const {
  std::vector<Relation> all;
  for (const auto& [name, record] : records_.snapshots()) {
    // The left table alone decides whether a record is a relation; a missing right one is reported
    // as an empty name. dropTable relies on this when it clears the keys.
    const auto left = record->view().getString(kLeftTable);
    if (left) all.push_back({name, *left, record->view().getString(kRightTable).value_or(u"")});
  }
  return all;
}

HRESULT CDBMasterTable::addField(const CXString& table, int32_t field, const CXString& name, const tTypedString& type) {
  return change(table, [&](TableDefinition& definition) { CTableRecFields(definition).addField(field, name, type); });
}

HRESULT CDBMasterTable::removeField(const CXString& table, int32_t field) {
  return change(table, [&](TableDefinition& definition) { CTableRecFields(definition).removeField(field); });
}

// Each call takes its own snapshot, so this count and the getFieldAt calls after it may see
// different states if a writer comes between them.
HRESULT CDBMasterTable::getFieldCount(const CXString& table, int32_t* count) {
  return inspect(table, [&](TableDefinition& definition) { *count = CTableRecFields(definition).fieldList().count(); });
}

HRESULT CDBMasterTable::getFieldAt(const CXString& table, int32_t position, int32_t* field, CXString* name,
                                   tTypedString* type) {
  return inspect(table, [&](TableDefinition& definition) {
    const CTableRecFields fields(definition);
    // The other field methods work by ID, so the position is translated first and the ID handed
    // out along with the rest.
    const int32_t id = fields.getFieldAt(position);
    setOptional(field, id);
    fields.getFieldInfo(id, name, type);
  });
}

HRESULT CDBMasterTable::getFieldInfo(const CXString& table, int32_t field, CXString* name, tTypedString* type) {
  return inspect(table,
                 [&](TableDefinition& definition) { CTableRecFields(definition).getFieldInfo(field, name, type); });
}

HRESULT CDBMasterTable::hasField(const CXString& table, int32_t field, bool* exists) {
  return inspect(table, [&](TableDefinition& definition) { *exists = CTableRecFields(definition).hasField(field); });
}

// Only proposes an ID. Nothing is stored, so a second call may propose the same one until a change
// to the table has recorded it.
HRESULT CDBMasterTable::newFieldID(const CXString& table, int32_t* field) {
  return inspect(table, [&](TableDefinition& definition) {
    const std::optional<int32_t> id = CTableRecFields(definition).newFieldID();
    // Throws before the output is written, so the caller's variable keeps its value when no ID is
    // left.
    require(id.has_value(), Fault::kNoFieldIDLeft);
    *field = *id;
  });
}

HRESULT CDBMasterTable::getUsedFieldIDs(const CXString& table, std::vector<int32_t>* fields) {
  return inspect(table, [&](TableDefinition& definition) { *fields = CTableRecFields(definition).getUsedFieldIDs(); });
}

HRESULT CDBMasterTable::addUsedFieldIDs(const CXString& table, std::span<const int32_t> fields) {
  return change(table, [&](TableDefinition& definition) { CTableRecFields(definition).addUsedFieldIDs(fields); });
}

HRESULT CDBMasterTable::getFieldIDs(const CXString& table, std::vector<int32_t>* fields) {
  return inspect(table, [&](TableDefinition& definition) { *fields = CTableRecFields(definition).getFieldIDs(); });
}

HRESULT CDBMasterTable::setExternalName(const CXString& table, int32_t field, uint8_t language, const CXString& name) {
  return change(
      table, [&](TableDefinition& definition) { CTableRecFields(definition).setExternalName(field, language, name); });
}

HRESULT CDBMasterTable::getExternalName(const CXString& table, int32_t field, uint8_t language, CXString* name,
                                        bool* found) {
  return inspect(table, [&](TableDefinition& definition) {
    setOptional(found, CTableRecFields(definition).getExternalName(field, language, name));
  });
}

HRESULT CDBMasterTable::setFieldGUID(const CXString& table, int32_t field, const GUID& id) {
  return change(table, [&](TableDefinition& definition) { CTableRecFields(definition).setFieldGUID(field, id); });
}

HRESULT CDBMasterTable::getFieldGUID(const CXString& table, int32_t field, bool* hasID, GUID* id) {
  return inspect(
      table, [&](TableDefinition& definition) { tell(CTableRecFields(definition).getFieldGUID(field), id, hasID); });
}

HRESULT CDBMasterTable::findFieldByGUID(const CXString& table, const GUID& id, int32_t* field, bool* found) {
  return inspect(table, [&](TableDefinition& definition) {
    const std::optional<int32_t> match = CTableRecFields(definition).findFieldByGUID(id);
    // A missing match is an error only for callers that pass no found pointer. With one, the call
    // succeeds, found becomes false and field stays untouched.
    require(match || found, Fault::kNoSuchField);
    tell(match, field, found);
  });
}

HRESULT CDBMasterTable::getFieldProperties(const CXString& table, int32_t field, IPack** properties) {
  return inspect(table, [&](TableDefinition& definition) {
    check(CTableRecFields(definition).getFieldProperties(field).handOut(properties));
  });
}

HRESULT CDBMasterTable::setFieldProperties(const CXString& table, int32_t field, IPack* properties) {
  return change(
      table, [&](TableDefinition& definition) { CTableRecFields(definition).setFieldProperties(field, properties); });
}

HRESULT CDBMasterTable::setIndexKind(const CXString& table, int32_t field, int32_t kindBits) {
  return change(table,
                [&](TableDefinition& definition) { CTableRecIndices(definition).setIndexKind(field, kindBits); });
}

HRESULT CDBMasterTable::getIndexKind(const CXString& table, int32_t field, int32_t* kindBits) {
  return inspect(table,
                 [&](TableDefinition& definition) { *kindBits = CTableRecIndices(definition).getIndexKind(field); });
}

HRESULT CDBMasterTable::getIndexCount(const CXString& table, int32_t* count) {
  return inspect(table, [&](TableDefinition& definition) { *count = CTableRecIndices(definition).count(); });
}

// The position counts index entries, as getIndexCount does, and not fields; the field that the
// entry belongs to comes back through field.
HRESULT CDBMasterTable::getIndexEntryAt(const CXString& table, int32_t position, int32_t* field, int32_t* kindBits) {
  return inspect(table, [&](TableDefinition& definition) {
    const CTableRecIndices::Entry entry = CTableRecIndices(definition).getIndexEntryAt(position);
    setOptional(field, entry.field);
    setOptional(kindBits, entry.kindBits);
  });
}

// A missing value is no error: the call succeeds with found set to false. The variants for files
// and parts below only build the key and share this behaviour.
HRESULT CDBMasterTable::getIndexValue(const CXString& table, int32_t field, FourCC key, int32_t* value, bool* found) {
  return inspect(table, [&](TableDefinition& definition) {
    tell(CTableRecIndices(definition).getIndexValue(field, key), value, found);
  });
}

HRESULT CDBMasterTable::setIndexValue(const CXString& table, int32_t field, FourCC key, int32_t value) {
  return change(table,
                [&](TableDefinition& definition) { CTableRecIndices(definition).setIndexValue(field, key, value); });
}

HRESULT CDBMasterTable::removeIndexValue(const CXString& table, int32_t field, FourCC key, bool* found) {
  return change(table, [&](TableDefinition& definition) {
    // Set before change stores the record, so found means something only if the whole call
    // succeeds.
    setOptional(found, CTableRecIndices(definition).removeIndexValue(field, key));
  });
}

HRESULT CDBMasterTable::getIndexFileValue(const CXString& table, int32_t field, int32_t kind, int32_t* value,
                                          bool* found) {
  // The kind is merged into the key by a bitwise or, so kind 0 gives the base key itself. Reading
  // and writing must build it the same way.
  return getIndexValue(table, field, indexFile(kind), value, found);
}

HRESULT CDBMasterTable::setIndexFileValue(const CXString& table, int32_t field, int32_t kind, int32_t value) {
  return setIndexValue(table, field, indexFile(kind), value);
}

HRESULT CDBMasterTable::getIndexPartValue(const CXString& table, int32_t field, uint8_t part, int32_t* value,
                                          bool* found) {
  // The part lies above the low 16 bits and 1 is added: part 7 gives 0x70001.
  return getIndexValue(table, field, indexPart(part), value, found);
}

// Unlike the setter for files, this one leaves the key to CTableRecIndices, which has to arrive at
// the same key that getIndexPartValue reads.
HRESULT CDBMasterTable::setIndexPartValue(const CXString& table, int32_t field, uint8_t part, int32_t value) {
  return change(
      table, [&](TableDefinition& definition) { CTableRecIndices(definition).setIndexPartValue(field, part, value); });
}

HRESULT CDBMasterTable::getSortList(const CXString& table, int32_t field, std::vector<uint8_t>* languages) {
  return inspect(table,
                 [&](TableDefinition& definition) { *languages = CTableRecIndices(definition).getSortList(field); });
}

HRESULT CDBMasterTable::setSortList(const CXString& table, int32_t field, std::span<const uint8_t> languages) {
  return change(table,
                [&](TableDefinition& definition) { CTableRecIndices(definition).setSortList(field, languages); });
}

HRESULT CDBMasterTable::getTableFile(const CXString& table, FourCC key, int32_t* number, bool* listed) {
  return inspect(table,
                 [&](TableDefinition& definition) { tell(definition.view()[kFiles].getLong(key), number, listed); });
}

HRESULT CDBMasterTable::setTableFile(const CXString& table, FourCC key, int32_t number) {
  return change(table, [&](TableDefinition& definition) {
    // The nested list is changed as a copy, or as a new record if the table has none yet, and then
    // put back whole under its key.
    Pack files = copyOrRecord(definition.view()[kFiles]);
    check(files.putLong(key, number) && definition.edit().putPack(kFiles, files));
  });
}

HRESULT CDBMasterTable::removeTableFile(const CXString& table, FourCC key, bool* listed) {
  return change(table, [&](TableDefinition& definition) {
    Pack files = copyOrRecord(definition.view()[kFiles]);
    const bool had = files.view().has(key);
    setOptional(listed, had);
    // If the key was not listed, the definition is not touched and change has nothing to store.
    if (had) check(files.remove(key) && definition.edit().putPack(kFiles, files));
  });
}

// Reading can write here: a kind that had to be derived from the name is stored, so that later
// calls find it and no longer depend on the name.
HRESULT CDBMasterTable::readTableKind(const CXString& table, TableKind* kind) {
  return inspect(table, [&](TableDefinition& definition) {
    const std::optional<int32_t> stored = storedKind(definition.view());
    *kind = stored ? static_cast<TableKind>(*stored) : kindByName(table);
    if (stored) return;
    // Storing the derived kind is only an extra. Its result is dropped and its error silenced
    // until the end of this block, so a catalog that cannot be written still answers.
    const ErrorSilencer catalogMayBeReadOnly;
    // Goes through change with a definition of its own, since edits to the one that inspect made
    // here would be lost.
    writeTableKind(table, *kind);
  });
}

HRESULT CDBMasterTable::writeTableKind(const CXString& table, TableKind kind) {
  return setLong(table, kTableKind, static_cast<int32_t>(kind));
}

HRESULT CDBMasterTable::setTableRecordRecovery(const CXString& table, int32_t value) {
  return setLong(table, kRecordRecovery, value);
}

HRESULT CDBMasterTable::getTableRecordRecovery(const CXString& table, int32_t* value) {
  // A table without this setting reads as 0.
  return getLong(table, kRecordRecovery, 0, value);
}

HRESULT CDBMasterTable::getTableProperties(const CXString& table, IPack** properties) {
  return inspect(table, [&](TableDefinition& definition) {
    check(toPackObject(definition.view()[kTableProperties]).handOut(properties));
  });
}

HRESULT CDBMasterTable::setTableProperties(const CXString& table, IPack* properties) {
  return change(table,
                [&](TableDefinition& definition) { putPackObject(definition.edit(), kTableProperties, properties); });
}

HRESULT CDBMasterTable::getStringList(const CXString& table, IPack** list) {
  return inspect(table, [&](TableDefinition& definition) {
    const PackView stored = definition.view()[kStringList];
    // A table without a stored list gets a new empty one, so callers need no special case for it.
    check((stored ? toPackObject(stored) : toPackObject(Pack::list())).handOut(list));
  });
}

HRESULT CDBMasterTable::putStringList(const CXString& table, IPack* list) {
  return change(table, [&](TableDefinition& definition) { putPackObject(definition.edit(), kStringList, list); });
}

HRESULT CDBMasterTable::getStringListCounter(const CXString& table, int32_t* value) {
  // A missing counter reads as -1, which keeps it apart from a stored 0.
  return getLong(table, kStringListCounter, -1, value);
}

HRESULT CDBMasterTable::setStringListCounter(const CXString& table, int32_t value) {
  return setLong(table, kStringListCounter, value);
}

HRESULT CDBMasterTable::getTableCount(int32_t* count) {
  *count = static_cast<int32_t>(records_.names().size());
  return S_OK;
}

HRESULT CDBMasterTable::getTableName(int32_t position, CXString* name) {
  const std::vector<CXString> names = records_.names();
  // The position is checked against the same copy of the names that it then indexes. With three
  // names, 0 to 2 are valid, and 3 or -1 gives kBadArgument.
  if (position < 0 || position >= std::ssize(names)) return fail(Fault::kBadArgument);
  *name = names[position];
  return S_OK;
}

HRESULT CDBMasterTable::dropTable(const CXString& table) {
  // Held over the removal and all updates of relations. As change takes it again further down, the
  // lock must let the same thread enter more than once.
  const auto guard = records_.lockForChange();
  if (!records_.removeRecord(table)) return E_FAIL;
  // The relations are collected after the removal and into a vector of their own, so the loop can
  // update records while it runs, and a dropped relation does not meet itself.
  for (const Relation& relation : relations()) {
    // One matching side is enough, whatever the case of the name: a relation between Records and
    // Categories is cleared when either of them is dropped.
    if (!table.equals(relation.leftTable, kCompareIgnoreCase) &&
        !table.equals(relation.rightTable, kCompareIgnoreCase)) {
      continue;
    }
    const HRESULT result = change(relation.name, [](TableDefinition& definition) {
      // The relation's record stays and loses only its two table names. After that relations() no
      // longer lists it.
      check(definition.edit().remove(kLeftTable) && definition.edit().remove(kRightTable));
    });
    // Ends at the first failure. By then the table is already gone, and relations that were
    // handled before stay cleared.
    if (FAILED(result)) return result;
  }
  return S_OK;
}

uint64_t CDBMasterTable::getGeneration() { return records_.generation(); }

HRESULT CDBMasterTable::getFieldDescriptionAt(const CXString& table, int32_t position, int32_t language,
                                              FieldDescription* description) {
  return inspect(table, [&](TableDefinition& definition) {
    *description = describe(definition, CTableRecFields(definition).getFieldAt(position), language);
  });
}

HRESULT CDBMasterTable::getFieldDescriptionByGUID(const CXString& table, const GUID& id, int32_t language,
                                                  FieldDescription* description) {
  return inspect(table, [&](TableDefinition& definition) {
    const std::optional<int32_t> field = CTableRecFields(definition).findFieldByGUID(id);
    // There is no found output here as in findFieldByGUID, so an unknown GUID is always an error.
    require(field.has_value(), Fault::kNoSuchField);
    *description = describe(definition, *field, language);
  });
}

HRESULT CDBMasterTable::setFieldDescription(const CXString& table, int32_t field, const CXString& internalName,
                                            uint8_t language, const CXString& displayName, IPack* names,
                                            IPack* properties) {
  // All parts of the description go into one change, so the record is stored once and readers see
  // either none of them or all.
  return change(table, [&](TableDefinition& definition) {
    CTableRecFields(definition).setFieldDescription(field, internalName, language, displayName, names, properties);
  });
}

HRESULT CDBMasterTable::getFieldList(const CXString& table, IPack** fields) {
  return inspect(table, [&](TableDefinition& definition) {
    const CTableRecFields stored(definition);
    // Builds a separate record keyed by field ID, so the additions below never reach the stored
    // definition.
    Pack list = Pack::record();
    for (const PackItem& item : stored.fieldList()) {
      // A copy, because the index kind is kept with the indexes and is added to the field only for
      // this answer.
      Pack field = Pack::copyOf(item.value);
      check(field.putLong(kIndexKind, CTableRecIndices(definition).getIndexKind(item.key)) &&
            list.putPack(item.key, field));
    }
    check(toPackObject(list).handOut(fields));
  });
}
