#include "engine/storage/master/table_definition.h"

#include "base/values/pack_access.h"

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
  for (int32_t number = 0; number < kNumbers && isTaken(name); ++number) name = stem + u' ' + CXString(number);
  return name;
}

}  // namespace storage
