/*
 * Keeps the index files of one table in line with the master table's definitions and with the
 * table's records. A field's kind bits, type and sort list become a plan of keyed entries; each
 * entry then gets its listed file numbers and, once the files are to be open, an index object.
 * Files are created before they are listed, and unlisted before they are deleted. Indexes can also
 * be filled apart from the table in a CFieldIndexSet and adopted later. Inner steps throw through
 * `check`; the operations that run them in `guarded` answer false or null instead.
 */
#include "engine/table_files/table_index_files.h"

#include "base/com/registry.h"
#include "base/error/error.h"
#include "base/util/scope_guard.h"
#include "engine/storage/index/number_index.h"
#include "engine/storage/index/string_index.h"
#include "engine/storage/master/definition_keys.h"
#include "interfaces/fields/common_fields.h"

using namespace storage;
using namespace index_bits;

namespace {

constexpr GUID kPhonemesGUID = "63618391-C537-4354-B431-9431C484804C"_guid;

/// kNone where the bit is allowed but asks for no index; nothing where the type rules it out.
std::optional<IndexKind> wholeValueKind(BaseType type, const GUID& field, int32_t kindBits) {
  // Data fields may carry the whole-value bit without getting an index for it. Only the phonemes
  // field gets one, and only when kCustomIndexer is set as well.
  if (type == BaseType::kData) {
    return (kindBits & kCustomIndexer) != 0 && field == kPhonemesGUID ? IndexKind::kPhoneme : IndexKind::kNone;
  }
  const IndexKind kind = indexKindOf(type);
  return kind != IndexKind::kNone ? std::optional(kind) : std::nullopt;
}

// Chooses the kind of index for one bit, or nothing if the type rules the bit out. For a
// kStringList field, kSuffixes gives an integer index while kWords gives nothing.
std::optional<IndexKind> kindFor(int32_t bit, BaseType type, const GUID& field, int32_t kindBits) {
  if (bit == kWholeValue) return wholeValueKind(type, field, kindBits);
  if (type == BaseType::kString) return IndexKind::kString;
  if (bit == kSuffixes && type == BaseType::kData && isCrossReferenceField(field)) return IndexKind::kString;
  if (bit == kSuffixes && type == BaseType::kStringList) return IndexKind::kInteger;
  return std::nullopt;
}

// Whole-value and language indexes do without this second file, and so does the integer index that
// a string list has under kSuffixes.
bool needsHasValueList(IndexKey key, const CIndexFile& entry) {
  return entry.kind == IndexKind::kString && (key.flavour == kSuffixes || key.flavour == kWords);
}

// A string index takes its language and the number of its has-value file when it is constructed,
// so `entry.hasValueFile` must be filled in before this call.
CInterfacePtr<IIndexFile> newIndexObject(IndexKey key, const CIndexFile& entry) {
  switch (entry.kind) {
    case IndexKind::kInteger:
      return makeObject<CIntegerIndex>();
    case IndexKind::kLongInteger:
      return makeObject<CLongIntegerIndex>();
    case IndexKind::kReal:
      return makeObject<CRealIndex>();
    case IndexKind::kString:
      return makeObject<CStringIndex>(index_flavour::languageOf(key.flavour), entry.hasValueFile);
    default:
      CInterfacePtr<IPhonemeIndex> index = createInstance<IPhonemeIndex>(CLSID_PhonemeIndex);
      require(index != nullptr, Fault::kMissingInterface);
      return index;
  }
}

// The index of a language that is off the sort list is not loaded again. If it stayed listed, it would come back
// with that language, without the changes made in between.
bool isSortedFor(IMasterTable& master, const CXString& table, IndexKey key) {
  const uint8_t language = index_flavour::languageOf(key.flavour);
  // An index that belongs to no language does not depend on the sort list.
  if (language == 0) return true;
  std::vector<uint8_t> languages;
  check(master.getSortList(table, key.field, &languages));
  return std::ranges::find(languages, language) != languages.end();
}

}  // namespace

// `adoptFieldSet` takes each entry out of the set as it adopts it, so only those left over are
// deleted here. Their `index` is never null, because `newFieldSet` puts an entry in only after
// creating its file.
CFieldIndexSet::~CFieldIndexSet() {
  const ErrorSilencer firstErrorCounts;
  for (const auto& [key, entry] : entries_) entry.index->deleteIndex();
}

// Works out which indexes a definition asks for, without touching any file. A string field with
// kWholeValue and kSuffixes and the sort list {3} gets three entries: one for each bit and one for
// language 3.
CTableIndexFiles::Plan CTableIndexFiles::planFor(int32_t field, int32_t kindBits) const {
  // The categories field is not looked up in the master table: it counts as an integer field with
  // a fixed GUID.
  tTypedString type{BaseType::kInteger, {}};
  GUID id = field == kCategoriesField ? record_field_uid::kCategories : GUID_NULL;
  if (field != kCategoriesField) {
    check(masterTable_->getFieldInfo(tableName_, field, nullptr, &type));
    check(masterTable_->getFieldGUID(tableName_, field, nullptr, &id));
  }

  Plan plan;
  const auto add = [&](int32_t flavour, IndexKind kind) {
    if (kind != IndexKind::kNone) plan.indexes.emplace_back(IndexKey{field, flavour}, CIndexFile{kind, id, nullptr});
  };
  for (const int32_t bit : {kWholeValue, kSuffixes, kWords}) {
    if ((kindBits & bit) == 0) continue;
    const std::optional<IndexKind> kind = kindFor(bit, type.type, id, kindBits);
    // Neither kNone nor an unsupported bit adds an entry, but only the latter is reported, so that
    // the caller can take it out of the definition.
    add(bit, kind.value_or(IndexKind::kNone));
    if (!kind) plan.unsupportedBits |= bit;
  }
  if ((kindBits & kWholeValue) != 0 && type.type == BaseType::kString) {
    std::vector<uint8_t> languages;
    check(masterTable_->getSortList(tableName_, field, &languages));
    for (const uint8_t language : languages) add(index_flavour::ofLanguage(language), IndexKind::kString);
  }
  if (const auto* factory = (kindBits & kCustomIndexer) != 0 ? findIndexerFactory(id) : nullptr) {
    int32_t position = 0;
    // The position advances even for a sub-index of kind kNone, which `add` leaves out. With the
    // second of three left out, the others keep positions 0 and 2.
    for (const IndexKind kind : factory->describe().subIndexes) add(index_flavour::ofSubIndex(position++), kind);
  }
  return plan;
}

int32_t CTableIndexFiles::kindBitsOf(int32_t field) const {
  int32_t kindBits = 0;
  check(masterTable_->getIndexKind(tableName_, field, &kindBits));
  return kindBits;
}

// The key of an index's main file is its flavour, which for the languages is also the key of their part value.
void CTableIndexFiles::readListing(IndexKey key, CIndexFile& entry) const {
  check(masterTable_->getIndexValue(tableName_, key.field, key.flavour, &entry.mainFile, nullptr));
  if (!needsHasValueList(key, entry)) return;
  check(masterTable_->getIndexFileValue(tableName_, key.field, key.flavour, &entry.hasValueFile, nullptr));
}

void CTableIndexFiles::writeListing(IndexKey key, const CIndexFile& entry) {
  if (entry.hasValueFile != CIndexFile::kNoFile) {
    check(masterTable_->setIndexFileValue(tableName_, key.field, key.flavour, entry.hasValueFile));
  }
  // Whole-value indexes are listed as parts by their language, all others directly by their
  // flavour.
  if (index_flavour::isWholeValue(key.flavour)) {
    check(
        masterTable_->setIndexPartValue(tableName_, key.field, index_flavour::languageOf(key.flavour), entry.mainFile));
  } else {
    check(masterTable_->setIndexValue(tableName_, key.field, key.flavour, entry.mainFile));
  }
}

void CTableIndexFiles::openEntry(IndexKey key, CIndexFile& entry) {
  // `index` is set only after the file has been opened, so an entry with an index object is an
  // open one, and opening it again does nothing.
  if (entry.index) return;
  const CInterfacePtr<IIndexFile> index = newIndexObject(key, entry);
  check(index->openIndex(container_, entry.mainFile));
  entry.index = index;
}

void CTableIndexFiles::createEntry(IndexKey key, CIndexFile& entry) {
  entry.hasValueFile = CIndexFile::kNoFile;
  // The has-value list comes first, because the index object is constructed with its number.
  if (needsHasValueList(key, entry)) check(makeObject<CFileIDList>()->create(container_, &entry.hasValueFile));
  const CInterfacePtr<IIndexFile> index = newIndexObject(key, entry);
  check(index->createIndex(container_, &entry.mainFile));
  entry.index = index;
}

// An entry without a file, when none may be created, is left as it is: still known, but without an
// index object.
void CTableIndexFiles::openOrCreate(IndexKey key, CIndexFile& entry, bool mayCreate) {
  if (entry.mainFile != CIndexFile::kNoFile) return openEntry(key, entry);
  if (!mayCreate) return;
  // The work is done on a copy. If creating or listing fails, `entry` still has no file and a
  // later call can try again.
  CIndexFile created = entry;
  createEntry(key, created);
  // Without this, a failed listing would leave behind an index file that no entry refers to.
  ScopeGuard undo([&] { created.index->deleteIndex(); });
  writeListing(key, created);
  undo.dismiss();
  entry = created;
}

// The listing goes first: one that outlived its file would name whatever gets that number next.
void CTableIndexFiles::dropEntry(IndexKey key, CIndexFile& entry) {
  if (entry.mainFile == CIndexFile::kNoFile) return;
  // Deleting goes through the index object, so an index that is still closed has to be opened
  // first.
  openEntry(key, entry);
  check(masterTable_->removeIndexValue(tableName_, key.field, key.flavour, nullptr));
  if (entry.hasValueFile != CIndexFile::kNoFile) {
    check(masterTable_->removeIndexValue(tableName_, key.field, definition_key::indexFile(key.flavour), nullptr));
  }
  // The entry is reset to one without a file before the deletion runs. Should that fail, the entry
  // no longer refers to a file that has already been unlisted.
  check(std::exchange(entry, {entry.kind, entry.fieldGUID, nullptr}).index->deleteIndex());
}

bool CTableIndexFiles::loadDefinitions(bool* repaired) {
  return SUCCEEDED(guarded([&] {
    syncWithMasterTable();
    loadFromMasterTable(repaired);
  }));
}

bool CTableIndexFiles::dropUndefinedIndexes() {
  return SUCCEEDED(guarded([&] { syncWithMasterTable(); }));
}

std::vector<int32_t> CTableIndexFiles::forgetIndexesWithoutFiles() {
  std::vector<int32_t> fields;
  std::erase_if(entries_, [&](const auto& item) {
    const auto& [key, entry] = item;
    if (entry.mainFile != CIndexFile::kNoFile) return false;
    // Comparing with the last field is enough as long as the entries of one field lie next to each
    // other. Entries for the fields 7, 7 and 9 give {7, 9}.
    if (fields.empty() || fields.back() != key.field) fields.push_back(key.field);
    return true;
  });
  return fields;
}

int32_t CTableIndexFiles::builtKindBits(int32_t field) const {
  int32_t kindBits = 0;
  for (const auto& [key, entry] : entries_) {
    if (key.field != field) continue;
    // The flavour of a sub-index is a position rather than a kind bit, so it counts as
    // kCustomIndexer. From a language flavour the mask keeps only the kind bits.
    kindBits |=
        index_flavour::isSubIndex(key.flavour) ? kCustomIndexer : key.flavour & (kWholeValue | kSuffixes | kWords);
  }
  return kindBits;
}

bool CTableIndexFiles::checkValues(IRecord* record) const {
  return SUCCEEDED(guarded([&] { entries_.checkValues(record); }));
}

bool CTableIndexFiles::listRecord(IRecord* record, WordSums& words) const {
  return SUCCEEDED(guarded([&] { check(entries_.listRecord(record, words)); }));
}

bool CTableIndexFiles::haveJust(WordSums& words) const {
  return SUCCEEDED(guarded([&] { check(entries_.haveJust(words)); }));
}

bool CTableIndexFiles::listWords(IRecord* record, const WordSums& words) const {
  return SUCCEEDED(guarded([&] { check(entries_.listWords(record, words)); }));
}

void CTableIndexFiles::syncWithMasterTable() {
  for (auto entry = entries_.begin(); entry != entries_.end();) {
    const auto [field, flavour] = entry->first;
    // An index stays only if its bit is still set and its language, if it has one, is still on the
    // sort list. With kWholeValue alone left, an entry for kSuffixes is dropped.
    if ((kindBitsOf(field) & (index_flavour::isSubIndex(flavour) ? kCustomIndexer : flavour)) != 0 &&
        isSortedFor(*masterTable_, tableName_, entry->first)) {
      ++entry;
      continue;
    }
    dropEntry(entry->first, entry->second);
    // Erased only after the drop has succeeded, so an index whose removal failed stays known and
    // can be dropped by a later call.
    entry = entries_.erase(entry);
  }
}

void CTableIndexFiles::loadFromMasterTable(bool* repaired) {
  // Read beforehand, since an entry moves to the end of the list as soon as a file is listed in it.
  int32_t count = 0;
  check(masterTable_->getIndexCount(tableName_, &count));
  std::vector<int32_t> fields(count);
  for (int32_t i = 0; i < count; ++i) check(masterTable_->getIndexEntryAt(tableName_, i, &fields[i], nullptr));

  for (const int32_t field : fields) {
    const int32_t kindBits = kindBitsOf(field);
    Plan plan = planFor(field, kindBits);
    if (plan.unsupportedBits != 0) {
      // The corrected bits are written back, so the next load finds nothing to repair. The indexes
      // that the remaining bits ask for are still taken up below.
      check(masterTable_->setIndexKind(tableName_, field, kindBits & ~plan.unsupportedBits));
      setOptional(repaired, true);
    }
    for (auto& [key, entry] : plan.indexes) {
      // An index that is already known keeps its entry, with its file numbers and its open object.
      if (entries_.contains(key)) continue;
      readListing(key, entry);
      // While the indexes are closed only the listing is read, and `openAll` does the rest. If
      // opening fails here, the entry is not taken up and a later load tries it again.
      if (indexFilesOpen_) openOrCreate(key, entry, !container_->physicalFile().container().isReadOnly());
      entries_.emplace(key, std::move(entry));
    }
  }
}

bool CTableIndexFiles::openAll(bool readOnly) {
  // After a failure the flag is false, though the indexes opened until then stay open; a second
  // call passes over them. In read-only mode an entry without a file is no failure, but `getIndex`
  // refuses it.
  indexFilesOpen_ = SUCCEEDED(guarded([&] {
    for (auto& [key, entry] : entries_) openOrCreate(key, entry, !readOnly);
  }));
  return indexFilesOpen_;
}

bool CTableIndexFiles::emptyAll() {
  return SUCCEEDED(guarded([&] {
    for (auto& [key, entry] : entries_) {
      // Closed indexes are opened and missing ones created, so after success every entry has an
      // empty, open index.
      openOrCreate(key, entry, true);
      check(entry.index->makeEmpty());
    }
  }));
}

bool CTableIndexFiles::findIndexesWithoutLongWords(TextIndexes* indexes) {
  return SUCCEEDED(guarded([&] {
    for (auto& [key, entry] : entries_) {
      const bool hasParts = key.flavour == kSuffixes && entry.kind == IndexKind::kString;
      // Cross-reference fields have a string index under kSuffixes too, but are left out, as are
      // entries that have no file yet.
      if (!hasParts || entry.mainFile == CIndexFile::kNoFile || isCrossReferenceField(entry.fieldGUID)) continue;
      openEntry(key, entry);
      bool lacksParts = false;
      check(entry.as<IStringIndex>()->lacksPartsOfLongWords(&lacksParts));
      if (lacksParts) indexes->emplace_back(key.field, entry.as<IStringIndex>());
    }
  }));
}

bool CTableIndexFiles::deleteAll() {
  // Cleared first, so that a later `loadDefinitions` reads listings without opening or creating
  // files.
  indexFilesOpen_ = false;
  return SUCCEEDED(guarded([&] {
    // Entries that were dropped before a failure no longer have a file, so a repeated call passes
    // over them and goes on with the rest.
    for (auto& [key, entry] : entries_) dropEntry(key, entry);
    entries_.clear();
    int32_t count = 0;
    for (check(masterTable_->getIndexCount(tableName_, &count)); count > 0; --count) {
      int32_t field = 0;
      // Position 0 is read each time, which relies on a field leaving the list once its kind is 0,
      // so that the next one moves up.
      check(masterTable_->getIndexEntryAt(tableName_, 0, &field, nullptr));
      check(masterTable_->setIndexKind(tableName_, field, 0));
    }
  }));
}

// Serves the table's own indexes and those of a field set alike. A null `oldRecord` means an
// addition, a null `newRecord` a removal.
bool CTableIndexFiles::update(const CIndexFiles& entries, IRecord* oldRecord, IRecord* newRecord, IPack* changes) {
  return SUCCEEDED(guarded([&] { entries.updateRecord(oldRecord, newRecord, container_->physicalFile(), changes); }));
}

std::unique_ptr<CFieldIndexSet> CTableIndexFiles::newFieldSet(int32_t field) {
  auto set = std::make_unique<CFieldIndexSet>();
  const HRESULT result = guarded([&] {
    Plan plan = planFor(field, kindBitsOf(field));
    // Only the whole-value bit may be unsupported here; any other makes the call fail before a
    // file is created.
    require((plan.unsupportedBits & ~kWholeValue) == 0, Fault::kBadArgument);
    for (auto& [key, entry] : plan.indexes) {
      // Indexes that the table already has are not made again. The second test would catch a key
      // that the plan holds twice.
      if (entries_.contains(key) || set->entries_.contains(key)) continue;
      createEntry(key, entry);
      set->entries_.emplace(key, std::move(entry));
    }
  });
  // On failure `set` is destroyed on return, and its destructor deletes the indexes created until
  // then.
  return SUCCEEDED(result) ? std::move(set) : nullptr;
}

bool CTableIndexFiles::adoptFieldSet(CFieldIndexSet& set) {
  return SUCCEEDED(guarded([&] {
    while (!set.entries_.empty()) {
      const auto& [key, entry] = *set.entries_.begin();
      if (const auto replaced = entries_.find(key); replaced != entries_.end()) {
        // The old index must go before the new one is listed. Both use the same key, so dropping
        // it afterwards would remove the new listing.
        dropEntry(key, replaced->second);
        entries_.erase(replaced);
      }
      writeListing(key, entry);
      // The entry changes owner only once it is listed. If listing fails, it is still in the set,
      // which deletes its file; entries adopted before it stay with the table.
      entries_.insert(set.entries_.extract(set.entries_.begin()));
    }
  }));
}

// A missing index gives true with a null pointer and `*exists` false, so callers must look at both
// results. The pointer handed out carries a reference of its own, which the caller has to release.
template <typename Interface>
bool CTableIndexFiles::getIndex(IndexKey key, IndexKind kind, Interface** index, bool* exists) const {
  const auto entry = entries_.find(key);
  *index = nullptr;
  *exists = entry != entries_.end();
  if (!*exists) return true;
  if (entry->second.kind != kind || !entry->second.index) return fail(Fault::kBadArgument);
  *index = CInterfacePtr<Interface>(entry->second.as<Interface>()).detach();
  return true;
}

bool CTableIndexFiles::getIntegerIndex(int32_t field, int32_t flavour, IIntegerIndex** index, bool* exists) const {
  return getIndex({field, flavour}, IndexKind::kInteger, index, exists);
}

bool CTableIndexFiles::getLongIntegerIndex(int32_t field, int32_t flavour, ILongIntegerIndex** index,
                                           bool* exists) const {
  return getIndex({field, flavour}, IndexKind::kLongInteger, index, exists);
}

bool CTableIndexFiles::getRealIndex(int32_t field, int32_t flavour, IRealIndex** index, bool* exists) const {
  return getIndex({field, flavour}, IndexKind::kReal, index, exists);
}

bool CTableIndexFiles::getStringIndex(int32_t field, int32_t flavour, IStringIndex** index, bool* exists) const {
  return getIndex({field, flavour}, IndexKind::kString, index, exists);
}

bool CTableIndexFiles::getPhonemeIndex(int32_t field, int32_t flavour, IPhonemeIndex** index, bool* exists) const {
  return getIndex({field, flavour}, IndexKind::kPhoneme, index, exists);
}

bool CTableIndexFiles::newCustomIndexer(int32_t field, std::unique_ptr<CCustomIndexer>* indexer) const {
  return SUCCEEDED(guarded([&] { *indexer = entries_.newCustomIndexer(field); }));
}
