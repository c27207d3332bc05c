// The forms in which a record holds values that are more than a number or a text. Failures are left in the thread's
// error state.
#pragma once

#include <optional>
#include <vector>

#include "base/text/cxstring.h"
#include "interfaces/values/pack.h"
#include "interfaces/values/record.h"
#include "platform/com/interface_ptr.h"

struct IPixmap;

namespace record_values {

using Bytes = std::vector<uint8_t>;

/// False for a null record.
bool has(IRecord* record, int32_t field);

HRESULT getDate(IRecord* record, int32_t field, uint32_t* time);
/// With every CR LF as CR.
HRESULT getText(IRecord* record, int32_t field, CXString* text);
HRESULT getInt64(IRecord* record, int32_t field, int64_t* value);
HRESULT getNumbers(IRecord* record, int32_t field, int32_t* values, int32_t* count);
HRESULT getBinarySize(IRecord* record, int32_t field, uint32_t* size);
/// `*size` receives the number of bytes that were copied.
HRESULT getBinary(IRecord* record, int32_t field, void* buffer, uint32_t capacity, uint32_t* size);
/// Scaled down towards the size, in which 0 means no limit.
HRESULT getPicture(IRecord* record, int32_t field, int32_t width, int32_t height, IPixmap** picture);

std::optional<Bytes> bytes(IRecord* record, int32_t field);
std::optional<std::vector<int32_t>> numbers(IRecord* record, int32_t field);
/// An empty pack when the record has no permissions of its own.
CInterfacePtr<IPack> permissions(IRecord* record);

HRESULT putInt64(IRecord* record, int32_t field, int64_t value);
HRESULT putNumbers(IRecord* record, int32_t field, const int32_t* values, int32_t count);

/// The binary value that stands for a pack, or for a picture.
std::optional<Bytes> storedForm(IPack* pack);
std::optional<Bytes> storedForm(IPixmap* picture);

}  // namespace record_values
