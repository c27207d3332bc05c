#include "cataloging/assets/asset_reference.h"

#include "cataloging/assets/asset.h"
#include "cataloging/assets/asset_error.h"
#include "cataloging/assets/asset_reference_part.h"
#include "cataloging/assets/environments.h"
#include "cataloging/run/asset_helpers.h"
#include "interfaces/assets/asset_versions.h"
#include "interfaces/assets/network_stores.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/users/permission_names.h"
#include "model/catalog/catalog.h"
#include "model/record/new_object.h"
#include "model/record/record.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/catalog_helpers.h"
#include "operations/references/xml_asset_ref.h"
#include "operations/selection/own_asset.h"
#include "services/users/user_context.h"

namespace {

HRESULT answer(bool yes) { return yes ? S_OK : S_FALSE; }

/// Not once the record has got another file. Programs delete the former one then.
bool isOwnOf(IAssetTag* record, CAppEnv* env, IAsset* reference) {
  CInterfacePtr<IAsset> present;
  return SUCCEEDED(record->createAsset(env->assetStoreMgr, present.out())) &&
         cataloging::isSameFile(present, reference);
}

}  // namespace

CAssetReference::CAssetReference() : CObjectHeap("AssetReference") {}

CAssetReference::~CAssetReference() = default;

void CAssetReference::bind(IRef* parent, CPictaraSession* session, const CXString& handlingSet) {
  session_.set(session);
  parent_.set(parent);
  handlingSet_ = handlingSet;
}

bool CAssetReference::pointAt(IAssetAccess* access) {
  CAppEnv* env = cataloging::environmentOf(session_.get(), handlingSet_);
  CInterfacePtr<IAsset> asset;
  if (!env || !access || FAILED(env->assetStoreMgr->NewAsset(asset.out())) ||
      FAILED(asset->SetFromAssetAccess(access))) {
    return false;
  }
  asset_.set(asset);
  return true;
}

bool CAssetReference::initialize(IRef* parent, CPictaraSession* session, const CXString& reference,
                                 const CXString& handlingSet) {
  bind(parent, session, handlingSet);
  CAppEnv* env = cataloging::environmentOf(session, handlingSet);
  if (!env) return false;
  if (!cataloging::isXMLReference(reference)) return pointAt(cataloging::accessFromString(env, reference));
  CInterfacePtr<IAsset> asset;
  const bool read = duXMLAssetRefToAsset(env, reference, asset.out());
  asset_.set(asset);
  return read || fail(Error::kBadArgument);
}

bool CAssetReference::initialize(IRef* parent, CPictaraSession* session, CAsset* asset, const CXString& handlingSet) {
  bind(parent, session, handlingSet);
  if (!asset) return fail(Error::kFileNotFound);
  const auto access = asset->access();
  return access && pointAt(access);
}

bool CAssetReference::initialize(IRef* parent, CPictaraSession* session, IAsset* asset, CRecord* record) {
  bind(parent, session, {});
  asset_.set(asset);
  record_.set(record);
  return true;
}

void CAssetReference::reset() {
  asset_.take();
  record_.take();
  parent_.take();
  session_.take();
}

bool CAssetReference::getParent(IRef** parent) const { return shareRef(parent_.get(), parent); }

bool CAssetReference::getPictaraSession(CPictaraSession** session) const { return shareRef(session_.get(), session); }

bool CAssetReference::getAsXML(CXString* text) const {
  const auto asset = asset_.get();
  if (!asset) return fail(Error::kNotInitialized);
  return duAssetToXMLAssetRef(asset, text, true);
}

uint32_t CAssetReference::hashCode() const {
  CXString text;
  if (!getAsXML(&text)) return 0;
  uint32_t hash = 13;
  for (const char byte : std::string_view(text.getCharBuf())) hash += 17 * static_cast<int8_t>(byte);
  return hash;
}

bool CAssetReference::equals(const CAssetReference* other) const {
  CXString mine;
  CXString theirs;
  return other && getAsXML(&mine) && other->getAsXML(&theirs) && mine == theirs;
}

bool CAssetReference::countParts(int32_t* count) const {
  *count = 0;
  const auto asset = asset_.get();
  if (!asset) return fail(Error::kNotInitialized);
  int32_t levels = 0;
  if (FAILED(asset->GetLevelCount(&levels))) return false;
  for (int32_t level = 0; level < levels; ++level) {
    int32_t parts = 0;
    if (FAILED(asset->GetRefCount(level, &parts))) return false;
    *count += parts;
  }
  return true;
}

bool CAssetReference::findPart(const std::function<HRESULT(IAssetRef*)>& matches, CAssetReferencePart** part) {
  *part = nullptr;
  const auto asset = asset_.get();
  int32_t levels = 0;
  if (asset && FAILED(asset->GetLevelCount(&levels))) return false;
  for (int32_t level = 0; level < levels; ++level) {
    int32_t count = 0;
    if (FAILED(asset->GetRefCount(level, &count))) return false;
    for (int32_t index = 0; index < count; ++index) {
      CInterfacePtr<IAssetRef> candidate;
      if (FAILED(asset->GetRef(level, index, candidate.out()))) return false;
      const HRESULT match = matches(candidate);
      if (match != S_FALSE) return match == S_OK && newInitialized(part, session_.get(), candidate, this, level);
    }
  }
  return fail(AssetError::kNoSuchPart);
}

bool CAssetReference::getPart(int32_t index, CAssetReferencePart** part) {
  int32_t position = 0;
  return findPart([&](IAssetRef*) { return answer(position++ == index); }, part);
}

bool CAssetReference::getPart(const CXString& name, CAssetReferencePart** part) {
  const auto hasName = [&](IAssetRef* candidate) {
    CXString kind;
    CXString location;
    return FAILED(candidate->GetDisplayName(&kind, &location)) ? E_FAIL : answer(kind == name);
  };
  return findPart(hasName, part);
}

bool CAssetReference::getPart(const CLSID& store, CAssetReferencePart** part) {
  const auto isOfStore = [&](IAssetRef* candidate) {
    CLSID id{};
    return FAILED(candidate->GetStoreClassID(&id)) ? E_FAIL : answer(id == store);
  };
  return findPart(isOfStore, part);
}

bool CAssetReference::hasPermission(const CXString& permission, ICatalog* catalog,
                                    CPictaraSession* catalogSession) const {
  const CRefPtr<CUserContext> user = catalogSession ? catalogSession->peekUserContext() : nullptr;
  if (!user) return false;
  const auto record = record_.get();
  CInterfacePtr<IAssetTag> tag;
  if (record && record->getIAssetTag(tag.out())) return user->hasPermission(permission, tag.get());
  return catalog && user->hasPermission(permission, catalog);
}

bool CAssetReference::getAsset(bool transfer, CCatalog* catalog, CAsset** asset) {
  *asset = nullptr;
  CInterfacePtr<ICatalog> owner;
  CRefPtr<CPictaraSession> ownerSession;
  const auto record = record_.get();
  if (record) {
    owner = record->peekICatalog();
    record->getPictaraSession(ownerSession.out());
  } else if (catalog) {
    owner = catalog->peekICatalog();
    catalog->getPictaraSession(ownerSession.out());
  }
  const auto may = [&](const CXString& permission) { return hasPermission(permission, owner, ownerSession); };

  const auto reference = asset_.get();
  if (!reference) return fail(Error::kNotInitialized);
  CAppEnv* env = cataloging::environmentOf(session_.get(), handlingSet_);
  if (!env) return false;
  uint32_t flags = 0;
  if (transfer && owner) {
    if (!duSetPreferredServer(env->assetStoreMgr, owner)) return false;
    if (may(permission::kTransferAssets)) flags = resolve_flag::kMayTransfer;
  }
  CInterfacePtr<IAssetAccess> access;
  if (CInterfacePtr<IAssetTag> tag; record && record->getIAssetTag(tag.out()) && isOwnOf(tag, env, reference)) {
    const SelectedRecord own{
        .session = ownerSession, .env = env, .catalog = owner, .tag = tag, .values = tag.as<IAssetInformation>()};
    access = flags == 0 ? openOwnAssetHere(own) : openOwnAsset(own, run_flag::kTransfer, /*mayAsk=*/false);
  } else {
    reference->GetAssetAccess(flags, access.out());
  }
  if (!access) return false;
  if (access.as<IAssetAccessVersions>() && !access.as<IURLAssetAccess>() && !may(permission::kTransferAssets)) {
    return fail(AssetError::kNotPermitted);
  }
  return newInitialized(asset, this, session_.get(), access.get(), may(permission::kDeleteAssets));
}
