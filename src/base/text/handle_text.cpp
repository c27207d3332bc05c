/*
 * Edits texts stored in resizable memory handles. The changing functions view the old text, build
 * the new one in a string of their own and pass it to uisAssignToHdl, which sizes the handle to
 * fit exactly and writes count and units. Conversions from and to 8-bit text go through UTF-8 in
 * the same way. Since a resize may move the block, no view into a handle may be used after that
 * handle is assigned to.
 */
#include "base/text/handle_text.h"

#include <algorithm>
#include <string>

#include "base/error/error.h"
#include "base/text/narrow_text.h"
#include "base/text/pascal_string.h"
#include "base/text/utf8.h"

namespace {

std::string_view charactersOf(ConstHandle handle) {
  const auto characters = handleItems<char>(handle);
  return {characters.data(), characters.size()};
}

// Brings a position or count into 0 to limit, so that substr and erase cannot throw; a negative
// value counts as 0.
size_t clip(int32_t position, size_t limit) { return std::min<size_t>(std::max(position, 0), limit); }

}  // namespace

std::u16string_view uisHandleView(ConstHandle handle) {
  const size_t capacity = uisCapacity(ommGetHdlSize(handle));
  // Returns before the data is touched when the handle has no room for even one unit.
  if (capacity == 0) return {};
  return uisView(reinterpret_cast<const uisString255*>(handle->data)).substr(0, capacity);
}

bool uisAssignToHdl(std::u16string_view text, Handle handle) {
  // The text lies in the block about to be resized, so it is copied first. The copy is outside the
  // handle, which ends the recursion after one step.
  if (!text.empty() && handleHolds(handle, text.data())) return uisAssignToHdl(std::u16string(text), handle);
  const size_t size = uisByteSize(text.size());
  if (!ommResizeHdl(handle, static_cast<int64_t>(size))) return false;
  // handle->data is read only now, because the resize may have changed it.
  uisAssign(text, reinterpret_cast<uisString255*>(handle->data), size);
  return true;
}

bool uisCopyPtrToHdl(const uisString255* src, Handle handle) { return uisAssignToHdl(uisView(src), handle); }

bool uisCopyPartToHdl(const uisString255* src, int32_t start, int32_t count, Handle handle) {
  const std::u16string_view text = uisView(src);
  return uisAssignToHdl(text.substr(clip(start, text.size()), clip(count, text.size())), handle);
}

void uisDeleteFromHdl(Handle handle, int32_t start, int32_t count) {
  // A copy, since the erased text is written back to the handle it came from.
  std::u16string text(uisHandleView(handle));
  uisAssignToHdl(text.erase(clip(start, text.size()), clip(count, text.size())), handle);
}

bool uisInsertPtrIntoHdl(const uisString255* src, Handle handle, int32_t index) {
  std::u16string text(uisHandleView(handle));
  // A negative index becomes a huge size_t, so one comparison refuses both ends. An index equal to
  // the length is allowed and appends.
  if (static_cast<size_t>(index) > text.size()) return fail(Error::kBadArgument);
  return uisAssignToHdl(text.insert(index, uisView(src)), handle);
}

bool uisAppendPtrToHdl(const uisString255* src, Handle handle) { return uisConcatToHdl(handle, {src}); }

bool uisConcatToHdl(Handle handle, std::initializer_list<const uisString255*> sources) {
  std::u16string text(uisHandleView(handle));
  // All sources are gathered before the handle is written, so they may lie in that same handle.
  for (const uisString255* source : sources) text += uisView(source);
  return uisAssignToHdl(text, handle);
}

bool oiuCStrToIsoHdl(const char* text, Handle isoHandle) {
  // A null pointer gives an empty text.
  return uisAssignToHdl(text::fromUtf8(text ? text : ""), isoHandle);
}

bool oiuHdlToIsoHdl(ConstHandle bytes, Handle isoHandle) {
  return uisAssignToHdl(text::fromUtf8(charactersOf(bytes)), isoHandle);
}

bool oiuIsoHdlToHdl(ConstHandle isoHandle, Handle bytes) {
  // Line breaks are expanded after the conversion, so the handle is sized for the added line
  // feeds.
  const std::string converted = oiuExpandLineBreaks(text::toUtf8(uisHandleView(isoHandle)));
  return ummFillHdlFromPtr(converted.data(), static_cast<int32_t>(converted.size()), bytes);
}

bool oiuCStrToNewUString(const char* text, char16_t** out) {
  const std::u16string converted = text::fromUtf8(text ? text : "");
  void* block = nullptr;
  if (!ommNewPtr(static_cast<int32_t>((converted.size() + 1) * sizeof(char16_t)), &block)) return false;
  *out = static_cast<char16_t*>(block);
  std::ranges::copy(converted, *out);
  return true;
}

unsigned char* upsHandle2PStr(ConstHandle bytes, unsigned char* dst, size_t capacity) {
  return upsAssign(charactersOf(bytes), dst, capacity);
}
