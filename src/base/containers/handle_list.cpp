#include "base/containers/handle_list.h"

#include <cstring>
#include <optional>
#include <vector>

namespace {

constexpr size_t kLengthSize = sizeof(int32_t);

/// The item whose length stands at the offset; nothing when it does not lie inside the list.
std::optional<ByteSpan> itemAt(ConstHandle list, std::optional<size_t> offset) {
  const ByteSpan bytes = handleBytes(list);
  if (!offset || bytes.size() - *offset < kLengthSize) return std::nullopt;
  const ByteSpan rest = bytes.subspan(*offset + kLengthSize);
  const auto length = loadValue<uint32_t>(bytes.data() + *offset);
  if (length > rest.size()) return std::nullopt;
  return rest.first(length);
}

/// Where an item starts; for the index after the last, where the list ends.
std::optional<size_t> offsetOf(ConstHandle list, int32_t index) {
  size_t offset = 0;
  for (; index > 0; --index) {
    const auto item = itemAt(list, offset);
    if (!item) break;
    offset += kLengthSize + item->size();
  }
  if (index != 0) return std::nullopt;
  return offset;
}

bool insertAt(Handle list, size_t offset, ConstHandle item) {
  const int32_t length = ommGetHdlSize(item);
  std::vector<uint8_t> entry(kLengthSize);
  std::memcpy(entry.data(), &length, kLengthSize);
  entry.insert(entry.end(), handleBytes(item).begin(), handleBytes(item).end());
  return ummInsertBytesIntoHandle(list, static_cast<int32_t>(offset), static_cast<int32_t>(entry.size()), entry.data());
}

}  // namespace

Handle HLnew() { return OwnedHandle::create().detach(); }

void HLdispose(Handle list) { ommDisposeHdl(list); }

bool HLdeleteAll(Handle list) { return ommResizeHdl(list, 0); }

int32_t HLsize(ConstHandle list) {
  int32_t count = 0;
  for (size_t offset = 0; const auto item = itemAt(list, offset); ++count) {
    offset += kLengthSize + item->size();
  }
  return count;
}

bool HLappend(Handle list, ConstHandle item) { return insertAt(list, ommGetHdlSize(list), item); }

bool HLinsert(Handle list, ConstHandle item, int32_t index) {
  const auto offset = offsetOf(list, index);
  return offset && insertAt(list, *offset, item);
}

bool HLdelete(Handle list, int32_t index) {
  const auto offset = offsetOf(list, index);
  const auto item = itemAt(list, offset);
  return item && spliceHandle(list, *offset, kLengthSize + item->size(), 0);
}

Handle HLget(ConstHandle list, int32_t index) {
  const auto item = itemAt(list, offsetOf(list, index));
  return item ? OwnedHandle::copyOf(*item).detach() : nullptr;
}
