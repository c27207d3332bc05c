/*
 * Helpers for definition records: they turn packs into COM objects and back, find free names, and
 * separate what a definition says about a table from the logical files it points to. Files are
 * named in two places, the table's own file list and the entries of its indexes, and the last two
 * functions must agree on both.
 */
#include "engine/storage/master/table_definition.h"

#include "base/values/pack_access.h"
#include "engine/storage/master/definition_keys.h"

using namespace definition_key;

namespace storage {

CInterfacePtr<IPack> toPackObject(PackView pack) {
  CInterfacePtr<IPack> object = pack ? newPack(pack.bytes()) : newRecordPack();
  check(object != nullptr);
  return object;
}

void putPackObject(Pack& target, FourCC key, IPack* pack) {
  require(pack != nullptr, Fault::kBadArgument);
  check(target.putPack(key, copyOrRecord(packs::LockedBytes(pack).view())));
}

CXString makeUniqueName(const CXString& wanted, const CXString& fallback,
                        const std::function<bool(const CXString&)>& isTaken) {
  constexpr size_t kNameLength = 31, kStemLength = 27;
  constexpr int32_t kNumbers = 1000;
  CXString name = wanted.isEmpty() ? fallback : CXString(wanted.view().substr(0, kNameLength));
  const CXString stem = name.view().substr(0, kStemLength);
  // The stem of 27 characters leaves room for a space and three digits, so "stem 999" is still 31
  // long. The first number tried is 0: a taken "Orders" becomes "Orders 0".
  for (int32_t number = 0; number < kNumbers && isTaken(name); ++number) name = stem + u' ' + CXString(number);
  return name;
}

Pack portableDefinition(PackView stored) {
  Pack indexes = Pack::list();
  // Index entries are rebuilt from the field ID and the kind alone, so everything else in them is
  // left behind, the sort list included.
  for (const PackItem& index : stored[kIndexes]) {
    Pack entry = Pack::record();
    if (!entry.putLong(kFieldID, index.value.getLong(kFieldID).value_or(0)) ||
        !entry.putLong(kIndexKind, index.value.getLong(kIndexKind).value_or(0)) || !indexes.appendPack(entry)) {
      return {};
    }
  }
  Pack definition = Pack::copyOf(stored);
  if (!definition.remove(kFiles) || (stored.has(kIndexes) && !definition.putPack(kIndexes, indexes))) return {};
  return definition;
}

std::vector<int32_t> listedFiles(PackView definition) {
  std::vector<int32_t> files;
  const PackView own = definition[kFiles];
  for (const PackItem& file : own) files.push_back(own.getLong(file.key).value_or(0));
  for (const PackItem& index : definition[kIndexes]) {
    for (const PackItem& item : index.value) {
      const auto key = static_cast<FourCC>(item.key);
      // Any other key in an index entry counts as a file number. A new key with another meaning
      // must be excluded here, or its value would be listed as a file.
      const bool isFile = key != kFieldID && key != kIndexKind && key != kSortList;
      if (isFile) files.push_back(index.value.getLong(item.key).value_or(0));
    }
  }
  std::erase_if(files, [](int32_t file) { return file <= 0; });
  return files;
}

}  // namespace storage
