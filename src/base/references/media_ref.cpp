/*
 * Builds and reads media references as nested packs: a record with the owner's key and a list of
 * slots, each slot a record with a resolver's key, names, folder list and data. Getters copy the
 * part they need out of the record, and setters of lists change such a copy and put it back. A
 * slot that a caller has fetched or made is therefore separate from the reference until
 * `umrSetKeyMediaRefSlot` stores it. Names go through `putName` and `readName`, which turn counted
 * strings into packs of 16-bit characters and back.
 */
#include "base/references/media_ref.h"

#include "base/error/error.h"
#include "base/pack/pack.h"
#include "base/text/iso_string.h"

namespace {

constexpr FourCC kOwnerKey = "kOwn"_fcc;
constexpr FourCC kSlotsKey = "stLs"_fcc;
constexpr FourCC kSlotIDKey = "stID"_fcc;
constexpr FourCC kFileNameKey = "FilN"_fcc;
constexpr FourCC kVolumeNameKey = "VolN"_fcc;
constexpr FourCC kFoldersKey = "FolL"_fcc;
constexpr FourCC kResolverDataKey = "rvDt"_fcc;

constexpr std::u16string_view kUnknownName = u"???";

/// A copy of an item; none, with an error, when it is missing.
Pack itemOf(ConstHandle record, FourCC key) {
  Pack item;
  upkRecGetPack(record, key, item.out());
  return item;
}

// Writes `*key` only when the item is there and can be read as a key; otherwise the caller's value
// stays.
bool getKey(ConstHandle record, FourCC itemKey, ResolverKey* key) {
  const std::optional<ResolverKey> found = itemOf(record, itemKey).view().as<ResolverKey>();
  if (found) *key = *found;
  return found.has_value();
}

/// At the slot with that key, or at the end. Nothing when a slot on the way has no key.
std::optional<PackIterator> findSlot(PackView slots, const ResolverKey& key) {
  PackIterator slot = slots.begin();
  for (; slot != slots.end(); ++slot) {
    const std::optional<ResolverKey> slotKey = slot->value[kSlotIDKey].as<ResolverKey>();
    if (!slotKey) return std::nullopt;
    if (slotKey == key) break;
  }
  return slot;
}

bool putName(Handle slot, FourCC key, std::u16string_view name) {
  return upkRecPut(slot, key, pack_type::kShort, bytesOf(name));
}

/// Empties the name, then has `copy(characters, &length)` fill it.
template <class Copy>
bool readName(int32_t capacityBytes, uisString255* name, Copy copy) {
  // The capacity counts the whole string structure, so the part before the characters is taken off
  // first. With a capacity of `uisByteSize(2)`, 4 bytes are left, and the 6 bytes of "new" do not
  // fit.
  int32_t length = capacityBytes - static_cast<int32_t>(uisByteSize(0));
  name->length = 0;
  if (length < 0 || !copy(name->chars, &length)) return false;
  // `copy` answers in bytes, while the string counts characters: 6 bytes give a length of 3. Until
  // this line the length is 0, so a failed copy leaves an empty name even if some characters were
  // written.
  name->length = length / static_cast<int32_t>(sizeof(char16_t));
  return true;
}

bool getName(ConstHandle slot, FourCC key, int32_t capacityBytes, uisString255* name) {
  return readName(capacityBytes, name, [&](void* characters, int32_t* length) {
    // Presence is asked first because a missing name is a success with 0 bytes. For a present one,
    // `*length` goes in as the room and comes out as the size.
    bool present = false;
    if (!upkRecHasKey(slot, key, &present)) return false;
    if (!present) *length = 0;
    return !present || upkRecGetPtr(slot, key, nullptr, characters, length);
  });
}

}  // namespace

bool umrNewMediaRef(const ResolverKey& owner, Handle* reference) {
  Pack record = Pack::record();
  // The list is stored even though it is empty, because `umrIsValidMediaRef` demands one and the
  // slot functions read it.
  return record.putBytes(kOwnerKey, owner) && record.putPack(kSlotsKey, Pack::list()) && record.handOut(reference);
}

bool umrCreateDefaultMediaRef(Handle* reference) {
  Pack slot = Pack::record();
  Pack slots = Pack::list();
  Pack record = Pack::record();
  return slot.putBytes(kSlotIDKey, ResolverKey{}) && putName(slot.get(), kFileNameKey, kUnknownName) &&
         putName(slot.get(), kVolumeNameKey, kUnknownName) && slots.appendPack(slot) &&
         record.putPack(kSlotsKey, slots) && record.handOut(reference);
}

bool umrCopyMediaRef(ConstHandle reference, Handle* copy) { return ummNewHdlFromHdl(reference, copy); }
void umrDisposeMediaRef(Handle reference) { upkDispose(reference); }

bool umrIsValidMediaRef(ConstHandle reference) {
  const PackView record(reference);
  const PackView slots = record[kSlotsKey];
  PackIterator slot = slots.begin();
  while (slot != slots.end() && slot->value.has(kSlotIDKey)) ++slot;
  // The walk stops at the first slot without a key, so standing at the end means that all have
  // one. Damage can end the walk as well, which is why it is asked for separately.
  return record.has(kOwnerKey) && slots.isList() && slot == slots.end() && !slot.damaged();
}

bool umrGetOwningResolverKey(ConstHandle reference, ResolverKey* key) { return getKey(reference, kOwnerKey, key); }

bool umrCountMediaRefSlots(ConstHandle reference, int32_t* count) {
  return upkCountItems(itemOf(reference, kSlotsKey).get(), count);
}

bool umrGetNthMediaRefSlot(ConstHandle reference, int32_t index, Handle* slot) {
  return upkListGetIndPack(itemOf(reference, kSlotsKey).get(), index, slot);
}

bool umrGetNthMediaRefSlotKey(ConstHandle reference, int32_t index, ResolverKey* key) {
  Pack slot;
  return umrGetNthMediaRefSlot(reference, index, slot.out()) && getKey(slot.get(), kSlotIDKey, key);
}

bool umrGetKeyMediaRefSlot(ConstHandle reference, const ResolverKey& key, Handle* slot) {
  *slot = nullptr;
  const Pack slots = itemOf(reference, kSlotsKey);
  const std::optional<PackIterator> found = findSlot(slots, key);
  // When no slot matches, the iterator stands at the end and gives no pack to hand out, so the
  // answer is false and `*slot` stays null.
  return found && Pack::copyOf((*found)->value).handOut(slot);
}

bool umrSetKeyMediaRefSlot(Handle slot, const ResolverKey& key, Handle reference) {
  // All changes are made to a copy of the list, and the reference takes it only in the last step.
  // If an earlier step fails, the reference keeps its old slots, though the caller's slot may
  // already have the new key.
  const Pack slots = itemOf(reference, kSlotsKey);
  const std::optional<PackIterator> old = findSlot(slots, key);
  if (!old) return fail(Error::kBadArgument, upkCodeText(kSlotIDKey));
  // Removing the old slot before appending keeps the key from occurring twice and moves it to the
  // end: storing keys 1, 2 and 1 again leaves 2, 1.
  if (*old != std::default_sentinel && !upkListDeleteItem(slots.get(), old->index())) return false;
  // The key must be in the slot before the slot is appended, since the list takes a copy.
  return upkRecPut(slot, kSlotIDKey, pack_type::kByte, key) && upkListAppendPack(slots.get(), slot) &&
         upkRecPutPack(reference, kSlotsKey, slots.get());
}

bool umrNewMediaRefSlot(Handle* slot) { return upkNewRec(slot); }
void umrDisposeMediaRefSlot(Handle slot) { upkDispose(slot); }

bool umrSlotGetFileName(ConstHandle slot, int32_t capacityBytes, uisString255* name) {
  return getName(slot, kFileNameKey, capacityBytes, name);
}

bool umrSlotGetVolumeName(ConstHandle slot, int32_t capacityBytes, uisString255* name) {
  return getName(slot, kVolumeNameKey, capacityBytes, name);
}

bool umrSlotSetFileName(const uisString255* name, Handle slot) { return putName(slot, kFileNameKey, uisView(name)); }

bool umrSlotSetVolumeName(const uisString255* name, Handle slot) {
  return putName(slot, kVolumeNameKey, uisView(name));
}

bool umrSlotCountFolders(ConstHandle slot, int32_t* count) {
  bool present = false;
  if (!upkRecHasKey(slot, kFoldersKey, &present)) return false;
  *count = 0;
  // A slot without a folder list has 0 folders and is no error. The temporary copy of the list
  // lives until the count is done.
  return !present || upkCountItems(itemOf(slot, kFoldersKey).get(), count);
}

bool umrSlotGetNthFolderName(ConstHandle slot, int32_t index, int32_t capacityBytes, uisString255* name) {
  return readName(capacityBytes, name, [&](void* characters, int32_t* length) {
    // A negative index is refused before the list is copied out of the slot.
    return index >= 0 && upkListGetIndPtr(itemOf(slot, kFoldersKey).get(), index, nullptr, characters, length);
  });
}

bool umrSlotClearFolderList(Handle slot) {
  bool present = false;
  return upkRecHasKey(slot, kFoldersKey, &present) && (!present || upkRecDeleteItem(slot, kFoldersKey));
}

bool umrSlotAppendFolderName(const uisString255* name, Handle slot) {
  // Presence is checked first because `itemOf` reports an error for a missing list, and here that
  // only means that this is the first folder.
  Pack folders = PackView(slot).has(kFoldersKey) ? itemOf(slot, kFoldersKey) : Pack::list();
  return folders.append(pack_type::kShort, bytesOf(uisView(name))) && upkRecPutPack(slot, kFoldersKey, folders.get());
}

bool umrSlotSetFolderList(const uisString255* names, Handle slot) {
  Pack folders = Pack::list();
  // Each round takes the text up to the next NUL and drops it together with that NUL. "A\0\0B"
  // gives "A", then an empty name that is skipped, then "B". The last name has no NUL after it, so
  // `min` keeps the removal within what is left.
  for (std::u16string_view rest = uisView(names); !rest.empty();) {
    const std::u16string_view name = rest.substr(0, rest.find(u'\0'));
    if (!name.empty() && !folders.append(pack_type::kShort, bytesOf(name))) return false;
    rest.remove_prefix(std::min(name.size() + 1, rest.size()));
  }
  // The new list replaces the old one as a whole, and an empty string stores an empty list.
  return upkRecPutPack(slot, kFoldersKey, folders.get());
}

bool umrSlotSetResolverData(const void* data, int32_t length, Handle slot) {
  return length >= 0 && upkRecPutPtr(slot, kResolverDataKey, pack_type::kByte, data, length);
}

bool umrSlotGetResolverDataHdl(ConstHandle slot, Handle* data) {
  bool present = false;
  if (!upkRecHasKey(slot, kResolverDataKey, &present)) return false;
  // Missing data are answered with an empty handle, not with an error.
  if (!present) return ommNewHdl(0, data);
  OwnedHandle pack;
  // The stored bytes are a big-endian pack, so they are swapped only on a machine of the other
  // order. If the swap fails, `pack` still owns the copy and frees it.
  return upkRecGetHdl(slot, kResolverDataKey, nullptr, pack.out()) &&
         (ByteOrder::kNative == ByteOrder::kBig || upkSwap(pack, true)) && pack.handOut(data);
}

bool umrSlotGetResolverData(ConstHandle slot, int32_t* length, void* destination) {
  OwnedHandle data;
  if (!umrSlotGetResolverDataHdl(slot, data.out())) return false;
  // `*length` is read as the room before the next step overwrites it, so it must be set whenever
  // there is a destination. With room for 4 bytes and 8 stored, 4 are copied, 8 is answered and
  // the result is still true; callers compare the two to notice a cut.
  if (destination) std::copy_n(data.data(), std::min(*length, data.size()), static_cast<uint8_t*>(destination));
  *length = data.size();
  return true;
}
