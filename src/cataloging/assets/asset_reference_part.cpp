/*
 * Wraps one IAssetRef and passes questions about it on to that object. Queries go through
 * checkConsistency, so a part without an owner or an IAssetRef reports kCatalogNotOpen before the
 * pointer is used. The binary form is layered: getBinaryData calls getData, which reads the stream
 * that getAsDataStream has filled, while setBinaryData goes the other way and loads bytes into the
 * same IAssetRef.
 */
#include "cataloging/assets/asset_reference_part.h"

#include "base/error/error.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "cataloging/assets/asset_reference.h"
#include "model/record/new_object.h"
#include "model/session/pictara_session.h"

CAssetReferencePart::CAssetReferencePart() : CObjectHeap("AssetReferencePart") {}

CAssetReferencePart::~CAssetReferencePart() = default;

// Null arguments are accepted here and show only at the first query.
bool CAssetReferencePart::initialize(CPictaraSession* session, IAssetRef* part, CAssetReference* owner, int32_t level) {
  session_ = session;
  part_ = part;
  owner_ = owner;
  level_ = level;
  return true;
}

void CAssetReferencePart::reset() {
  part_.release();
  owner_.release();
  session_.release();
}

bool CAssetReferencePart::checkConsistency() const { return (owner_ && part_) || reportError(Error::kCatalogNotOpen); }

bool CAssetReferencePart::getPictaraSession(CPictaraSession** session) const {
  return checkConsistency() && shareRef(session_, session);
}

bool CAssetReferencePart::getAssetStorageUID(CLSID* store) const {
  return checkConsistency() && SUCCEEDED(part_->GetStoreClassID(store));
}

// The level is written even when the check fails; it is -1 before initialize, and reset leaves the
// last value.
bool CAssetReferencePart::getLevel(int32_t* level) const {
  *level = level_;
  return checkConsistency();
}

bool CAssetReferencePart::getName(CXString* name) const {
  CXString location;
  return checkConsistency() && SUCCEEDED(part_->GetDisplayName(name, &location));
}

// GetDisplayName yields both texts in one call: getName keeps the first, this method the second.
bool CAssetReferencePart::getDisplayString(CXString* text) const {
  CXString kind;
  return checkConsistency() && SUCCEEDED(part_->GetDisplayName(&kind, text));
}

bool CAssetReferencePart::getAsDataStream(IDataStream** stream) const {
  const auto saved = checkConsistency() ? newMemoryStream() : nullptr;
  // Writing moves the position, so it goes back to 0 for the reader to get the data from its
  // start.
  return saved && SUCCEEDED(part_->SaveToPack(saved)) && SUCCEEDED(saved->setPosition(0)) &&
         SUCCEEDED(saved.handOut(stream));
}

bool CAssetReferencePart::getData(std::vector<uint8_t>* bytes) const {
  CInterfacePtr<IDataStream> stream;
  auto content = getAsDataStream(stream.out()) ? streams::readAll(stream) : std::nullopt;
  // On failure the caller's vector keeps its content.
  if (content) *bytes = std::move(*content);
  return content.has_value();
}

bool CAssetReferencePart::getBinaryData(Handle bytes) const {
  std::vector<uint8_t> data;
  return getData(&data) && ummFillHdlFromPtr(data.data(), static_cast<int32_t>(data.size()), bytes);
}

bool CAssetReferencePart::setBinaryData(std::span<const uint8_t> bytes) {
  const auto stream = checkConsistency() ? newMemoryStream(bytes) : nullptr;
  return stream && SUCCEEDED(part_->LoadFromPack(stream));
}
