#include "cataloging/assets/asset_enumeration.h"

#include "base/error/error.h"
#include "cataloging/assets/asset.h"
#include "interfaces/assets/file_asset_access.h"
#include "model/record/new_object.h"
#include "model/session/pictara_session.h"

CAssetEnumeration::CAssetEnumeration() : CObjectHeap("AssetEnumeration") {}

CAssetEnumeration::~CAssetEnumeration() = default;

bool CAssetEnumeration::initialize(CPictaraSession* session, IAssetParser* parser, bool mayDelete) {
  reset();
  session_ = session;
  parser_ = parser;
  mayDelete_ = mayDelete;
  return true;
}

bool CAssetEnumeration::initialize(CPictaraSession* session, IAssetAccessCollection2* collection) {
  reset();
  session_ = session;
  collection_ = collection;
  return SUCCEEDED(collection->GetCount(&count_));
}

void CAssetEnumeration::reset() {
  pending_.release();
  parser_.release();
  collection_.release();
  session_.release();
  count_ = 0;
  next_ = 0;
}

bool CAssetEnumeration::getPictaraSession(CPictaraSession** session) const {
  if (!session_) return fail(Error::kNotInitialized);
  return shareRef(session_, session);
}

HRESULT CAssetEnumeration::fetchNext() {
  if (collection_) return next_ < count_ ? collection_->GetItem(next_++, pending_.out()) : S_FALSE;
  while (parser_) {
    GUID relation{};
    const HRESULT result = parser_->Next(pending_.out(), &relation);
    if (result != S_OK || relation == kFileAssetType) return result;
  }
  return S_FALSE;
}

bool CAssetEnumeration::loadNextAsset() {
  if (!session_) return fail(Error::kNotInitialized);
  if (ended_ || pending_) return true;
  const HRESULT result = fetchNext();
  if (result != S_OK) {
    ended_ = true;
    pending_.release();
    parser_.release();
    collection_.release();
  }
  return SUCCEEDED(result);
}

bool CAssetEnumeration::hasMoreAssets(bool* more) {
  const bool loaded = loadNextAsset();
  *more = pending_ != nullptr;
  return loaded;
}

bool CAssetEnumeration::getNextAsset(CAsset** asset) {
  *asset = nullptr;
  if (!loadNextAsset()) return false;
  const auto next = std::exchange(pending_, nullptr);
  return !next || newInitialized(asset, this, session_, next.get(), mayDelete_);
}
