/*
 * Sorts the master fields of a collection into those that can serve as captions and those that
 * hold sounds. Binary data and pictures fit neither list and are left out, as are fields that
 * can't be described.
 */
#include "apps/folionix/slideshow/field_lists.h"

#include "apps/folionix/records/collection_data.h"
#include "base/error/error.h"

namespace slideshow {
namespace {

void InsertFieldRecSorted(std::vector<tViewFieldInfo>& list, const tViewFieldInfo& field) {
  const auto comesLater = [&](const tViewFieldInfo& other) {
    return other.displayName.compareTo(field.displayName) > 0;
  };
  // Goes in before the first later name, so fields with equal names keep the order in which they
  // came.
  list.insert(std::ranges::find_if(list, comesLater), field);
}

}  // namespace

FieldLists::FieldLists(const CCollectionData& data) {
  const ErrorSilencer silence;
  IAssetTagSuperCollection& records = *data.GetSuperCollection();
  // Stays 0 if the count can't be had, and both lists are then empty.
  int32_t count = 0;
  records.countMasterFields(&count);
  for (int32_t index = 0; index < count; ++index) {
    GUID uid;
    const auto field = SUCCEEDED(records.getIndMasterField(index, &uid)) ? describeField(data, uid) : std::nullopt;
    if (!field || field->type == BaseType::kData || field->isPicture()) continue;
    InsertFieldRecSorted(field->type == BaseType::kAudio ? sounds : captions, *field);
  }
}

int32_t FindFieldRecByUID(const std::vector<tViewFieldInfo>& list, const GUID& field) {
  const auto found = std::ranges::find(list, field, &tViewFieldInfo::uid);
  return found == list.end() ? 0 : static_cast<int32_t>(found - list.begin()) + 1;
}

}  // namespace slideshow
