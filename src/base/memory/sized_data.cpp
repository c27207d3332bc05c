/*
 * Puts the length and the bytes into one `malloc` block, the bytes right behind the header, so a
 * single `free` releases both.
 */
#include "base/memory/sized_data.h"

#include <cstdlib>
#include <cstring>

SizedDataResult cruCreateSizedDataObject(const void* data, int32_t length, SizedData** object) {
  if (length < 0 || !object || (length > 0 && !data)) return SizedDataResult::kBadArgument;
  auto* block = static_cast<SizedData*>(std::malloc(sizeof(SizedData) + length));
  if (!block) return SizedDataResult::kOutOfMemory;
  block->length = length;
  // An empty object may come with null data, which `memcpy` must not be given even for zero bytes.
  if (length > 0) std::memcpy(block + 1, data, length);
  *object = block;
  return SizedDataResult::kDone;
}

SizedDataResult cruAccessSizedDataObject(SizedData* object, void** data, int32_t* length) {
  if (!object || !data || !length) return SizedDataResult::kBadArgument;
  *length = object->length;
  *data = object->length > 0 ? object + 1 : object;
  return SizedDataResult::kDone;
}

void cruDisposeSizedDataObject(SizedData* object) { std::free(object); }
