/*
 * Turns the bytes of a collection file into its main pack and one pack for each listed catalog.
 * `parse` has `readContents` check the leading magic, bring the rest into native byte order and
 * fetch each catalog with `catalogAt`.
 */
#include "model/files/collection_file_reader.h"

#include "base/values/pack_access.h"
#include "interfaces/database/db_persistence_mgr.h"
#include "model/fields/field_error.h"
#include "model/files/collection_keys.h"

namespace collection_file {
namespace {

CInterfacePtr<IPack> catalogAt(IPack* list, int32_t index) {
  const ErrorSilencer silence;
  FourCC type = 0;
  int32_t size = 0;
  // Asks for the size only; the second call fills a buffer of that size.
  if (FAILED(list->listGetData(index, &type, nullptr, &size))) return nullptr;
  std::vector<uint8_t> bytes(size);
  if (bytes.empty() || FAILED(list->listGetData(index, &type, bytes.data(), &size))) return nullptr;

  const auto pack = newPack(bytes);
  // A kind that reads as a record already needs no swap.
  if (pack && packs::kind(pack) != pack_type::kRecord && FAILED(pack->swapByteOrder(/*toForeign=*/false)))
    return nullptr;
  return packs::kind(pack) == pack_type::kRecord ? pack : nullptr;
}

bool readContents(std::span<const uint8_t> bytes, Contents* contents) {
  const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  contents->isVersion6 = text.starts_with(kMagic6);
  if (!contents->isVersion6 && !text.starts_with(kMagic)) return fail(FieldError::kNoCollectionFile);
  if (bytes.size() == kMagic.size()) return fail(Error::kFileBadParameter);

  // Skips the same length for both forms, so `kMagic6` must be as long as `kMagic`.
  contents->pack = newPack(bytes.subspan(kMagic.size()));
  if (!contents->pack || FAILED(contents->pack->swapByteOrder(/*toForeign=*/false))) return false;
  const auto list = packs::getPack(contents->pack, kCatalogs);
  if (!list) return false;
  for (int32_t index = 0, count = packs::count(list); index < count; ++index) {
    // A damaged catalog is kept as null, so that later ones keep their positions.
    contents->catalogs.push_back(catalogAt(list, index));
  }
  return true;
}

}  // namespace

std::optional<Contents> parse(std::span<const uint8_t> bytes) {
  Contents contents;
  if (readContents(bytes, &contents)) return contents;
  // A more exact reason reported earlier is kept.
  if (pendingErrorCode() == 0) reportError(FieldError::kNoCollectionFile);
  return std::nullopt;
}

}  // namespace collection_file
