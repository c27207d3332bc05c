#include "plugins/stores/zip/zip_reference.h"

#include "base/text/encoding.h"
#include "interfaces/assets/asset.h"
#include "plugins/stores/zip/zip_asset.h"

namespace {

constexpr FourCC kStoredPath = "ZIPC"_fcc;
/// Read from older references, and never written.
constexpr FourCC kTextPath = "ZIPP"_fcc;
/// Only of a member that is not the first of its name.
constexpr FourCC kRepetition = "ZIPN"_fcc;

Pack stateOf(std::string_view path, size_t repetition) {
  Pack state = Pack::record();
  const bool built = state.putBytes(kStoredPath, bytesOf(path)) &&
                     (repetition == 0 || state.putLong(kRepetition, static_cast<int32_t>(repetition)));
  return built ? std::move(state) : Pack();
}

std::optional<std::string> storedPath(PackView state) {
  if (const PackView bytes = state[kStoredPath]) return std::string(bytes.data().begin(), bytes.data().end());
  const auto text = state.getString(kTextPath);
  return text ? text::encode(kEncodingDos437, *text) : std::nullopt;
}

}  // namespace

CZipAssetRef::CZipAssetRef(ZipStoreContext context, Pack state)
    : CPackReference(CLSID_ZipArchiveStore, std::move(state)), context_(std::move(context)) {}

CZipAssetRef::CZipAssetRef(ZipStoreContext context, std::string_view path, size_t repetition)
    : CZipAssetRef(std::move(context), stateOf(path, repetition)) {}

bool CZipAssetRef::isReference(PackView record) const { return storedPath(record).has_value(); }

std::optional<CXString> CZipAssetRef::location() const {
  if (!state()) return std::nullopt;
  if (const auto text = state().getString(kTextPath)) return CXString(*text);
  const auto path = storedPath(state());
  return path ? std::optional(zip::decodeName(context_.options.nameEncoding, *path)) : std::nullopt;
}

HRESULT CZipAssetRef::Resolve(uint32_t flags, IAssetAccess* container, IAssetAccess** asset) {
  const auto path = state() ? storedPath(state()) : std::nullopt;
  const auto archive = path && container ? CZipArchive::open(context_, container) : nullptr;
  if (!archive) return E_FAIL;
  const auto question = flags & resolve_flag::kMayAskUser ? PasswordQuestion::kForMember : PasswordQuestion::kNone;
  const int32_t repetition = state().getLong(kRepetition).value_or(0);
  return memberNamed(archive, *path, question, static_cast<size_t>(std::max(repetition, 0))).handOut(asset);
}
