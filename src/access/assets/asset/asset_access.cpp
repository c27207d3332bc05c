/*
 * Answers questions about an asset from a fixed description and two optional streams. Details that
 * are absent give E_NOTIMPL instead of an empty value. Copying and comparing use the same open
 * methods that callers use, so they work with any other implementation of the interface as the
 * partner.
 */
#include "access/assets/asset/asset_access.h"

#include "base/values/stream_access.h"
#include "platform/com/answer.h"

namespace {

class CAssetParser final : public ComObject<IAssetParser> {
 public:
  // The list ends at the first call, and the caller's pointer is cleared.
  HRESULT Next(IAssetAccess** asset, GUID*) override {
    *asset = nullptr;
    return S_FALSE;
  }
};

HRESULT answerIfGiven(CXString* result, const CXString& text) {
  return text.isEmpty() ? E_NOTIMPL : answer(result, text);
}

using StreamOpener = HRESULT (IAssetAccess::*)(StreamMode, IDataStream**);

// The member pointer lets the same steps serve data and fork. The source is opened first, so if it
// has no such stream, the target is never opened for writing.
HRESULT copyStream(StreamOpener open, IAssetAccess* source, IAssetAccess* target) {
  CInterfacePtr<IDataStream> from;
  CInterfacePtr<IDataStream> to;
  HRESULT result = (source->*open)(StreamMode::kRead, from.out());
  if (SUCCEEDED(result)) result = (target->*open)(StreamMode::kWrite, to.out());
  // When both sides hand out the same stream there is nothing to copy, and the result is still
  // that of the successful opening.
  if (FAILED(result) || from.get() == to.get()) return result;
  return toResult(streams::copyAll(from, to));
}

}  // namespace

HRESULT CAssetAccess::GetName(CXString* name) { return answerIfGiven(name, description_.name); }

HRESULT CAssetAccess::GetExtension(CXString* extension) { return answerIfGiven(extension, description_.extension); }

HRESULT CAssetAccess::GetMacTypeCreator(CXString* type, CXString* creator) {
  // Both codes are given or neither, so a caller never gets a type without its creator.
  if (description_.macType.isEmpty() || description_.macCreator.isEmpty()) return E_NOTIMPL;
  answer(type, description_.macType);
  return answer(creator, description_.macCreator);
}

HRESULT CAssetAccess::GetDates(uint32_t* created, uint32_t* modified) {
  if (!description_.created || !description_.modified) return E_NOTIMPL;
  answer(created, *description_.created);
  return answer(modified, *description_.modified);
}

HRESULT CAssetAccess::GetAssetParser(IAssetParser** parser) { return makeObject<CAssetParser>().handOut(parser); }

HRESULT CAssetAccess::IsSameAsset(IAssetAccess* other, bool* same) {
  CInterfacePtr<IDataStream> theirs;
  const bool opened = other && SUCCEEDED(other->OpenDataStream(StreamMode::kRead, theirs.out()));
  // Compares the streams themselves and not their bytes: equal contents in two streams count as
  // different. A missing or unreadable partner is no error but gives false.
  return answer(same, opened && theirs.get() == data_.get());
}

HRESULT CAssetAccess::CopyFrom(IAssetAccess* source) {
  const HRESULT result = copyStream(&IAssetAccess::OpenDataStream, source, this);
  return FAILED(result) ? result : copyStream(&IAssetAccess::OpenForkStream, source, this);
}
