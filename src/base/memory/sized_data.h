// Sized data objects: heap blocks of a 32-bit count and that many bytes. Whoever holds one disposes
// of it. Nothing is reported into the error state.
#pragma once

#include <cstdint>

enum class SizedDataResult : int32_t { kDone = 0, kOutOfMemory = 1001, kBadArgument = 21001 };

struct SizedData {
  int32_t length;
};

SizedDataResult cruCreateSizedDataObject(const void* data, int32_t length, SizedData** object);
/// The data of an empty object is the object itself.
SizedDataResult cruAccessSizedDataObject(SizedData* object, void** data, int32_t* length);
void cruDisposeSizedDataObject(SizedData* object);

// Private and message data objects are the same thing under other names.
inline constexpr auto& cruCreatePrivateDataObject = cruCreateSizedDataObject;
inline constexpr auto& cruAccessPrivateDataObject = cruAccessSizedDataObject;
inline constexpr auto& cruDisposePrivateDataObject = cruDisposeSizedDataObject;
inline constexpr auto& cruCreateMessageDataObject = cruCreateSizedDataObject;
inline constexpr auto& cruAccessMessageDataObject = cruAccessSizedDataObject;
inline constexpr auto& cruDisposeMessageDataObject = cruDisposeSizedDataObject;
