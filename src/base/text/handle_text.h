// Texts that live in memory handles: length-prefixed UTF-16 ("ISO") texts, which fill their handle
// exactly, and 8-bit texts without terminator. When a handle cannot be resized, the result is
// false, the error is reported and the text is as it was.
#pragma once

#include <string_view>

#include "base/memory/handle.h"
#include "base/text/iso_string.h"

/// The ISO text in a handle, cut to what the handle really holds.
std::u16string_view uisHandleView(ConstHandle handle);
bool uisAssignToHdl(std::u16string_view text, Handle handle);

bool uisCopyPtrToHdl(const uisString255* src, Handle handle);
bool uisCopyPartToHdl(const uisString255* src, int32_t start, int32_t count, Handle handle);
void uisDeleteFromHdl(Handle handle, int32_t start, int32_t count);
bool uisInsertPtrIntoHdl(const uisString255* src, Handle handle, int32_t index);
bool uisAppendPtrToHdl(const uisString255* src, Handle handle);
bool uisConcatToHdl(Handle handle, std::initializer_list<const uisString255*> sources);

bool oiuCStrToIsoHdl(const char* text, Handle isoHandle);
bool oiuHdlToIsoHdl(ConstHandle bytes, Handle isoHandle);
/// Line breaks become CR LF.
bool oiuIsoHdlToHdl(ConstHandle isoHandle, Handle bytes);
/// Zero-terminated, in a block to be freed with `ommDisposePtr`.
bool oiuCStrToNewUString(const char* text, char16_t** out);

unsigned char* upsHandle2PStr(ConstHandle bytes, unsigned char* dst, size_t capacity);
