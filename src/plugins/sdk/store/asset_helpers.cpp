#include "plugins/sdk/store/asset_helpers.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/util/scope_guard.h"
#include "base/values/stream_access.h"
#include "interfaces/values/progress.h"
#include "platform/com/interface_ptr.h"

CXString copyNameOf(IAssetAccess* asset) {
  CXString name;
  const auto named = queryInterface<IAssetAccess2>(asset);
  if (!named || FAILED(named->GetCopyName(&name))) asset->GetName(&name);
  return name;
}

CXString safeFileName(const CXString& name) {
  constexpr std::u16string_view kForbidden = u"<>:\"\\/|?*";
  const bool namesAFolder = name == "." || name == "..";
  std::u16string safe(name.view());
  std::ranges::replace_if(
      safe, [&](char16_t unit) { return namesAFolder || unit == 0 || kForbidden.find(unit) != kForbidden.npos; }, u'_');
  return safe;
}

CopyName::CopyName(IAssetAccess* source) : base(safeFileName(copyNameOf(source))) {
  if (FAILED(source->GetExtension(&extension)) || extension.isEmpty()) {
    extension = CXString();
    return;
  }
  extension = safeFileName(extension);
  if (!extension.startsWith(".")) extension = CXString(".") + extension;
  if (base.endsWith(extension, kCompareIgnoreCase)) {
    base = CXString(base.view().substr(0, base.view().size() - extension.view().size()));
  }
}

CXString CopyName::variant(int32_t number) const { return base + (number ? CXString(number) : CXString()) + extension; }

HRESULT copyStream(IDataStream* source, IDataStream* target, IProgress* progress) {
  constexpr uint64_t kChunkSize = 65536;
  const auto size = streams::size(source);
  const auto position = streams::position(source);
  if (!size || !position || FAILED(source->setPosition(0))) return E_FAIL;
  const ScopeGuard restore([&] { source->setPosition(*position); });

  // A progress counts in 31 bits.
  const uint64_t bytesPerStep = *size / INT32_MAX + 1;
  if (progress) progress->setMaximum(static_cast<int32_t>(*size / bytesPerStep));

  for (uint64_t done = 0; done < *size; done += kChunkSize) {
    const uint64_t count = std::min(kChunkSize, *size - done);
    if (!streams::copy(source, target, count)) return E_FAIL;
    if (!progress) continue;
    if (bool cancelled = false; SUCCEEDED(progress->isCancelled(&cancelled)) && cancelled) {
      fail(Error::kUserCancel);
      return E_ABORT;
    }
    progress->setValue(static_cast<int32_t>((done + count) / bytesPerStep));
  }
  return S_OK;
}

Pack ReadPackFromStream(IDataStream* stream) {
  const auto bytes = streams::readAll(stream);
  return bytes ? Pack::fromBytes(*bytes) : Pack();
}

bool WritePackToStream(IDataStream* stream, PackView pack) {
  const Pack stored = Pack::copyOf(pack);
  return stored && upkSwap(stored.get(), false) && SUCCEEDED(stream->setPosition(0)) &&
         streams::write(stream, stored.bytes()) && SUCCEEDED(stream->setSize(stored.bytes().size()));
}
