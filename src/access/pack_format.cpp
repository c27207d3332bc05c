#include "access/pack_format.h"

#include "access/access_error.h"
#include "base/values/pack_access.h"

HRESULT ctlNewPackFromFormat(IPack** pack, std::initializer_list<PackFormatItem> items) {
  if (!pack) return fail(AccessError::kBadArgument);
  auto record = newRecordPack();
  for (const PackFormatItem& item : items) {
    const auto put = [&]<class Value>(const Value& value) {
      if constexpr (std::is_null_pointer_v<Value>) {
        return true;
      } else {
        return packs::put(record, item.key, value);
      }
    };
    if (record && !std::visit(put, item.value)) record.release();
  }
  return record.handOut(pack);
}
