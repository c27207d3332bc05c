// Media references: record packs that name an asset file for several resolvers. A reference holds its owner's key and
// one slot for each resolver, with the file's name, volume and folders and that resolver's own data.
//
// Slots are copied in and out; handles handed out belong to the caller. There is no other state.
#pragma once

#include <array>

#include "base/memory/handle.h"

struct uisString255;

using ResolverKey = std::array<uint8_t, 16>;

bool umrNewMediaRef(const ResolverKey& owner, Handle* reference);

/// Stands for an unknown file. It has no owner, and so is not valid.
bool umrCreateDefaultMediaRef(Handle* reference);
bool umrCopyMediaRef(ConstHandle reference, Handle* copy);
void umrDisposeMediaRef(Handle reference);
bool umrIsValidMediaRef(ConstHandle reference);
bool umrGetOwningResolverKey(ConstHandle reference, ResolverKey* key);

bool umrCountMediaRefSlots(ConstHandle reference, int32_t* count);
bool umrGetNthMediaRefSlot(ConstHandle reference, int32_t index, Handle* slot);
bool umrGetNthMediaRefSlotKey(ConstHandle reference, int32_t index, ResolverKey* key);

/// False and null, with no error, when there is none.
bool umrGetKeyMediaRefSlot(ConstHandle reference, const ResolverKey& key, Handle* slot);

/// Gives the slot that key, and stores it as the last one in place of any other with the key.
bool umrSetKeyMediaRefSlot(Handle slot, const ResolverKey& key, Handle reference);

bool umrNewMediaRefSlot(Handle* slot);
void umrDisposeMediaRefSlot(Handle slot);

/// A missing name is empty; one that does not fit is an error.
bool umrSlotGetFileName(ConstHandle slot, int32_t capacityBytes, uisString255* name);
bool umrSlotGetVolumeName(ConstHandle slot, int32_t capacityBytes, uisString255* name);
bool umrSlotSetFileName(const uisString255* name, Handle slot);
bool umrSlotSetVolumeName(const uisString255* name, Handle slot);

/// Folders run from the volume's root down.
bool umrSlotCountFolders(ConstHandle slot, int32_t* count);
bool umrSlotGetNthFolderName(ConstHandle slot, int32_t index, int32_t capacityBytes, uisString255* name);
bool umrSlotClearFolderList(Handle slot);
bool umrSlotAppendFolderName(const uisString255* name, Handle slot);

/// The names are separated by NUL characters.
bool umrSlotSetFolderList(const uisString255* names, Handle slot);

/// The data go in as a big-endian pack and come out in this machine's order.
bool umrSlotSetResolverData(const void* data, int32_t length, Handle slot);
bool umrSlotGetResolverDataHdl(ConstHandle slot, Handle* data);

/// Copies at most `*length` bytes, if there is a destination, and answers the full size.
bool umrSlotGetResolverData(ConstHandle slot, int32_t* length, void* destination);
