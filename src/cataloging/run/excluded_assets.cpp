/*
 * Keeps the list of excluded assets in one binary option and answers whether an asset is on it.
 * The read and write functions handle the list as a whole, a pack with one item for each
 * reference. ExcludedAssets resolves the stored references and compares against these, so that an
 * entry added later doesn't show until the list is built again. ProvisionalExclusion changes the
 * option itself: it appends one entry and takes that out when it is destroyed.
 */
#include "cataloging/run/excluded_assets.h"

#include <algorithm>

#include "base/error/error.h"
#include "base/pack/pack_types.h"
#include "base/values/pack_access.h"
#include "interfaces/options/option_ids.h"
#include "interfaces/options/options_mgr.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/environment.h"

namespace cataloging {

// An option of no bytes is an empty list, while nullopt means that the option or its pack couldn't
// be read. Callers have to keep these apart, since writing a list back after a failed read would
// drop the entries that are stored.
std::optional<std::vector<StoredReference>> readExcludedAssetList(IOptions* options) {
  uint32_t size = 0;
  if (FAILED(options->getOptionBinaryValueSize(option_id::kExcludedAssets, &size))) return std::nullopt;
  if (size == 0) return std::vector<StoredReference>();
  std::vector<uint8_t> bytes(size);
  if (FAILED(options->getOptionBinaryValue(option_id::kExcludedAssets, bytes.data(), size, &size))) return std::nullopt;

  const auto list = newPack(bytes);
  int32_t count = 0;
  if (!list || FAILED(list->countItems(&count))) return std::nullopt;
  std::vector<StoredReference> references;
  for (int32_t index = 0; index < count; ++index) {
    FourCC type = 0;
    int32_t length = 0;
    // Asks for the length alone, without a buffer, so that the next call can fill an entry of just
    // that size.
    if (FAILED(list->listGetData(index, &type, nullptr, &length))) return std::nullopt;
    if (FAILED(list->listGetData(index, &type, references.emplace_back(length).data(), &length))) return std::nullopt;
  }
  return references;
}

bool writeExcludedAssetList(IOptions* options, std::span<const StoredReference> references) {
  const auto list = newListPack();
  if (!list) return false;
  for (const StoredReference& reference : references) {
    const auto length = static_cast<int32_t>(reference.size());
    if (FAILED(list->listAppendData(pack_type::kByte, reference.data(), length))) return false;
  }
  const auto bytes = packs::bytes(list);
  // An empty list is stored with size 0 rather than as a pack without items, and
  // readExcludedAssetList returns early for that.
  const auto size = static_cast<uint32_t>(references.empty() ? 0 : bytes.size());
  return SUCCEEDED(options->setOptionBinaryValue(option_id::kExcludedAssets, bytes.data(), size));
}

bool ExcludedAssets::buildExcludedAssetList(CAppEnv* env) {
  assets_.clear();
  const auto references = readExcludedAssetList(env->options);
  if (!references) return false;
  for (const StoredReference& reference : *references) {
    const auto asset = loadAsset(env, reference);
    // A reference that can't be loaded fails the whole list, unlike an asset that merely can't be
    // accessed, which is skipped below with its error silenced.
    if (!asset) return false;
    const ErrorSilencer quiet;
    if (auto access = accessOf(asset)) assets_.push_back(std::move(access));
  }
  return true;
}

bool ExcludedAssets::isAssetExcluded(IAssetAccess* asset) const {
  return std::ranges::any_of(assets_, [&](IAssetAccess* excluded) { return isSameAsset(asset, excluded); });
}

bool ProvisionalExclusion::addAssetToExcludedList(IAssetAccess* asset) {
  auto references = readExcludedAssetList(env_->options);
  const auto reference = saveAsset(assetOf(env_, asset));
  if (!references || !reference) return false;
  references->push_back(*reference);
  if (!writeExcludedAssetList(env_->options, *references)) return false;
  // Set only once the list is written, so that the destructor never removes an equal entry that
  // this object hasn't added. It comes before the flush, as the entry has to go again even if that
  // fails.
  entry_ = reference;
  // A process that is brought down writes nothing any more.
  CPictaraSession* const session = sessionOf(env_);
  const auto store = queryInterface<IOptionsMgr4>(session ? session->peekIOptionsMgr() : nullptr);
  return !store || SUCCEEDED(store->flush());
}

ProvisionalExclusion::~ProvisionalExclusion() {
  if (!entry_) return;
  const ErrorSilencer quiet;
  auto references = readExcludedAssetList(env_->options);
  if (!references) return;
  // The list may hold equal references, so just one is removed, the last.
  const auto own = std::find(references->rbegin(), references->rend(), *entry_);
  if (own == references->rend()) return;
  // The base of a reverse iterator lies one past its element. If the entry is found at index 2,
  // own.base() points to index 3, and the base of the next one to 2.
  references->erase(std::next(own).base());
  writeExcludedAssetList(env_->options, *references);
}

}  // namespace cataloging
