#include "plugins/sdk/store/asset_helpers.h"

#include <algorithm>
#include <climits>
#include <cstdio>
#include <ctime>

#include "base/error/error.h"
#include "base/file/companions.h"
#include "base/file/path.h"
#include "base/text/utf8.h"
#include "base/util/scope_guard.h"
#include "base/values/stream_access.h"
#include "interfaces/assets/file_asset_access.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/category_list.h"
#include "interfaces/fields/common_fields.h"
#include "interfaces/values/progress.h"
#include "platform/com/interface_ptr.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"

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

CXString withoutExtension(const CXString& name) {
  constexpr size_t kLongestExtension = 4;
  const size_t dot = name.view().rfind(u'.');
  if (dot == name.view().npos) return name;
  const std::u16string_view extension = name.view().substr(dot + 1);
  const auto isLetter = [](char16_t unit) { return (unit | 0x20) >= u'a' && (unit | 0x20) <= u'z'; };
  const bool isExtension =
      extension.empty() || (extension.size() <= kLongestExtension && extension.find(u' ') == extension.npos &&
                            std::ranges::any_of(extension, isLetter));
  return isExtension ? CXString(name.view().substr(0, dot)) : name;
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

std::string shortenedName(std::string_view name, size_t endingBytes) {
  return std::string(text::utf8Prefix(name, NAME_MAX - std::min<size_t>(NAME_MAX, endingBytes)));
}

CXString CopyName::variant(int32_t number) const {
  const CXString ending = (number ? CXString(copyNumber(base.view(), number)) : CXString()) + extension;
  return CXString(shortenedName(base.toUtf8(), ending.toUtf8().size())) + ending;
}

HRESULT copyStream(IDataStream* source, platform::AtomicFile& target, IProgress* progress) {
  constexpr uint64_t kChunkSize = 65536;
  const auto size = streams::size(source);
  const auto position = streams::position(source);
  if (!size || !position || FAILED(source->setPosition(0))) return E_FAIL;
  const ScopeGuard restore([&] { source->setPosition(*position); });

  // A progress counts in 31 bits.
  const uint64_t bytesPerStep = *size / INT32_MAX + 1;
  if (progress) progress->setMaximum(static_cast<int32_t>(*size / bytesPerStep));

  std::vector<uint8_t> chunk(std::min(kChunkSize, *size));
  for (uint64_t done = 0; done < *size; done += kChunkSize) {
    const uint64_t count = std::min(kChunkSize, *size - done);
    if (FAILED(source->read(chunk.data(), count)) || !target.write(chunk.data(), count)) return E_FAIL;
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

CXString categoryPath(std::span<const CXString> names) {
  std::u16string path;
  for (const CXString& name : names) {
    if (!path.empty()) path += u':';
    // A colon that belongs to a name is doubled.
    for (const char16_t unit : name.view()) path.append(unit == u':' ? 2 : 1, unit);
  }
  return path;
}

bool assignCategory(IAssetInformation* record, std::span<const CXString> names) {
  const ErrorSilencer quiet;
  const GUID& field = record_field_uid::kCategories;
  const auto categories = queryInterface<ICategoryList>(record);
  bool wanted = false;
  if (!categories || FAILED(record->isFieldAvailable(field, &wanted)) || !wanted) return false;
  const CXString path = categoryPath(names);
  int32_t id = 0;
  return (categories->FindCategory(path, &id) == S_OK ||
          SUCCEEDED(categories->CreateCategoryPath(path, ICategoryList::kDefaultRoot, &id))) &&
         SUCCEEDED(record->setLong(field, id));
}

CXString modificationID(const platform::Timestamp& time) {
  const std::time_t seconds = time.seconds;
  std::tm fields{};
  ::gmtime_r(&seconds, &fields);
  char text[64];
  const size_t length = std::strftime(text, sizeof text, "%Y-%m-%d %H:%M:%S", &fields);
  std::snprintf(text + length, sizeof text - length, ".%09u", time.nanoseconds);
  return text;
}

CXString modificationIDOf(IAssetAccess* asset, uint32_t modified) {
  CXString path;
  const auto file = queryInterface<IWinFileAssetAccess>(asset);
  const auto status = file && SUCCEEDED(file->GetPath(&path)) ? platform::fileStatus(nativePath(path)) : std::nullopt;
  return modificationID(status ? status->modified : platform::Timestamp{modified, 0});
}

int32_t AssetStoreHashName(const CXString& name) {
  constexpr uint32_t kFactor = 52;
  constexpr int32_t kModulus = 1'800'000'271;
  int32_t hash = 1;
  for (const char byte : name.toUtf8()) {
    const auto signedByte = static_cast<uint32_t>(static_cast<int8_t>(byte));
    hash = static_cast<int32_t>(static_cast<uint32_t>(hash) * kFactor + signedByte) % kModulus;
  }
  return hash;
}
