// Packs by handle: typed values, lists and keyed records that nest (see pack_types.h). `Pack` and `PackView` are the
// more convenient way to the same bytes.
//
// A wrong type of pack, damage, a missing key, a bad index or too small a destination reports `Error::kBadArgument`
// and leaves the pack unchanged. Handles handed out belong to the caller. An out `type` may be null. A `length` that
// is passed by pointer gives the destination's capacity in bytes and receives the value's length.
#pragma once

#include <string>

#include "base/memory/handle.h"
#include "base/pack/pack_types.h"
#include "platform/com/guid.h"

struct uisString255;

bool upkNewList(Handle* pack);
bool upkNewRec(Handle* pack);
bool upkNewFromPtr(FourCC type, const void* value, int32_t length, Handle* pack);
bool upkNewFromHdl(FourCC type, ConstHandle value, Handle* pack);
void upkDispose(Handle pack);

bool upkGetType(ConstHandle pack, FourCC* type);
bool upkGetSize(ConstHandle pack, int32_t* length);
bool upkGetPtr(ConstHandle pack, FourCC* type, void* destination, int32_t* length);
bool upkGetHdl(ConstHandle pack, FourCC* type, Handle* value);
bool upkCountItems(ConstHandle pack, int32_t* count);

/// Converts the whole pack from the other byte order, or to it. A failure leaves it partly converted.
bool upkSwap(Handle pack, bool fromForeign);

/// Corrects the item counts of the pack and of all containers in it.
bool upkRepair(Handle pack, bool* changed);

/// Whether the bytes are a sound pack, and in which byte order. Reports no error.
bool upkDetect(const void* bytes, int32_t length, bool* foreignOrder);

/// A key or type code as error messages show it: 'Vers'.
std::u16string upkCodeText(FourCC code);

// Lists. Reading the items by ascending index costs the same for each.
bool upkListAppend(Handle list, FourCC type, ByteSpan value);
bool upkListAppendPtr(Handle list, FourCC type, const void* value, int32_t length);
bool upkListAppendHdl(Handle list, FourCC type, ConstHandle value);
bool upkListAppendPack(Handle list, ConstHandle nested);
bool upkListAppendPackPtr(Handle list, const void* nested, int32_t length);
bool upkListAppendIsoStringList(Handle list, const uisString255* const* texts, int32_t count);
bool upkListInsertPtr(Handle list, int32_t index, FourCC type, const void* value, int32_t length);
bool upkListInsertPack(Handle list, int32_t index, ConstHandle nested);
bool upkListInsertPackPtr(Handle list, int32_t index, const void* nested, int32_t length);

/// Without a destination it gives only the type and length.
bool upkListGetIndPtr(ConstHandle list, int32_t index, FourCC* type, void* destination, int32_t* length);
bool upkListGetIndHdl(ConstHandle list, int32_t index, FourCC* type, Handle* value);
bool upkListGetIndPack(ConstHandle list, int32_t index, Handle* nested);
bool upkListDeleteItem(Handle list, int32_t index);

// Records. A value of unchanged length is replaced in place; any other moves its key to the end.
bool upkRecPut(Handle record, FourCC key, FourCC type, ByteSpan value);
bool upkRecPutPtr(Handle record, FourCC key, FourCC type, const void* value, int32_t length);
bool upkRecPutHdl(Handle record, FourCC key, FourCC type, ConstHandle value);
bool upkRecPutPack(Handle record, FourCC key, ConstHandle nested);
bool upkRecPutPackPtr(Handle record, FourCC key, const void* nested, int32_t length);
bool upkRecPutBool(Handle record, FourCC key, bool value);
bool upkRecPutLong(Handle record, FourCC key, int32_t value);
bool upkRecPutDouble(Handle record, FourCC key, double value);
bool upkRecPutInt64(Handle record, FourCC key, int64_t value);
bool upkRecPutGUID(Handle record, FourCC key, const GUID& value);
bool upkRecPutPString(Handle record, FourCC key, const uint8_t* pascalString);
bool upkRecPutIsoString(Handle record, FourCC key, const uisString255* text);
bool upkRecPutUString(Handle record, FourCC key, const char16_t* text);

bool upkRecHasKey(ConstHandle record, FourCC key, bool* present);
bool upkRecGetItemInfo(ConstHandle record, FourCC key, FourCC* type, int32_t* length);
bool upkRecGetIndKey(ConstHandle record, int32_t index, FourCC* key);
bool upkRecGetPtr(ConstHandle record, FourCC key, FourCC* type, void* destination, int32_t* length);
bool upkRecGetHdl(ConstHandle record, FourCC key, FourCC* type, Handle* value);
bool upkRecGetPack(ConstHandle record, FourCC key, Handle* nested);
bool upkRecDeleteItem(Handle record, FourCC key);

/// These take an item of any type that fits; a shorter one fills only the first bytes of the value.
bool upkRecGetBool(ConstHandle record, FourCC key, bool* value);
bool upkRecGetLong(ConstHandle record, FourCC key, int32_t* value);
bool upkRecGetDouble(ConstHandle record, FourCC key, double* value);
bool upkRecGetInt64(ConstHandle record, FourCC key, int64_t* value);
bool upkRecGetGUID(ConstHandle record, FourCC key, GUID* value);

/// These read "UChr" and "text" items, cut to the capacity. An item of another type gives false and no error.
bool upkRecGetPString(ConstHandle record, FourCC key, int32_t capacityBytes, uint8_t* pascalString);
bool upkRecGetIsoString(ConstHandle record, FourCC key, int32_t capacityBytes, uisString255* text);

/// A handle that holds a `uisString255`; a "Long" item gives its decimal text.
bool upkRecGetIsoHdl(ConstHandle record, FourCC key, Handle* text);

/// A system string, for `uStringDispose`, of a "UChr" item.
bool upkRecGetUString(ConstHandle record, FourCC key, char16_t** text);

/// A nested container arrives as a whole pack, type word first. Clearing `*goOn` ends the walk with true, answering
/// false ends it with false.
using PackListCallback = bool (*)(int32_t index, FourCC type, int32_t length, const void* data, void* context,
                                  bool* goOn);
using PackRecordCallback = bool (*)(FourCC key, FourCC type, int32_t length, const void* data, void* context,
                                    bool* goOn);
bool upkListEnumerate(const void* list, int32_t length, PackListCallback callback, void* context);
bool upkRecEnumerate(const void* record, int32_t length, PackRecordCallback callback, void* context);
