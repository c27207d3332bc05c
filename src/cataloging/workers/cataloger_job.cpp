#include "cataloging/workers/cataloger_job.h"

#include "base/error/error.h"
#include "base/pack/pack.h"
#include "base/values/pack_access.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/network/user_info.h"

namespace {

constexpr FourCC kStoreSettingsKey = "RAST"_fcc;

/// Visits the items of the job's kind in their order, up to the first that fails.
template <class Job, class Visit>
bool visitItems(Job& job, const Visit& required, const Visit& optional) {
  const auto logOn = [&] {
    return required("CSER"_fcc, job.logOn.server) && required("CUSE"_fcc, job.logOn.user) &&
           required("CPAS"_fcc, job.logOn.password);
  };
  const auto catalog = [&] { return required("CCID"_fcc, job.logOn.catalogID); };
  const auto record = [&] { return catalog() && required("CRID"_fcc, job.recordID); };
  const auto set = [&] { return required("AHST"_fcc, job.handlingSet); };
  const auto client = [&] { return required("CUID"_fcc, job.clientID); };
  const auto showUI = [&](const Visit& visit) { return visit("CSUI"_fcc, job.showUI); };
  const auto path = [&] { return required("CPAT"_fcc, job.path); };
  const auto parameters = [&] { return required("CONV"_fcc, job.parameters); };
  const auto converter = [&] { return required("CGUI"_fcc, job.converter); };

  switch (job.kind) {
    case CatalogerCommand::kCatalogAsset:
      return logOn() && catalog() && showUI(required) && required("CCTI"_fcc, job.categoryID) && path() && set() &&
             required("PERT"_fcc, job.permissionTemplate) && required("FLAG"_fcc, job.flags) && client();
    case CatalogerCommand::kCheckIn:
      return logOn() && record() && showUI(required) && required("CKCO"_fcc, job.keepCheckedOut) &&
             required("CIUS"_fcc, job.checkInUser) && required("CCOM"_fcc, job.comment) && set() && client();
    case CatalogerCommand::kUpdate:
      return logOn() && set() && client() && record() && required("CFRC"_fcc, job.force) && showUI(optional);
    case CatalogerCommand::kConvert:
      return logOn() && record() && showUI(optional) && path() && parameters() && set() && client() && converter();
    case CatalogerCommand::kConvertFiles:
      return path() && required("CDST"_fcc, job.destination) && parameters() && set() && converter() &&
             showUI(optional) && optional("AVER"_fcc, job.assetVersion);
    default:
      return false;
  }
}

struct Writer {
  IPack* pack;

  bool operator()(FourCC key, const auto& value) const { return packs::put(pack, key, value); }
};

struct Reader {
  IPack* pack;
  bool required;

  bool operator()(FourCC key, auto& value) const {
    return required ? packs::read(pack, key, &value) : packs::readIfPresent(pack, key, &value);
  }
};

}  // namespace

bool CatalogerJob::logOnTo(ICatalog* catalog, int32_t catalogID) {
  CInterfacePtr<IUserInfo> user;
  if (FAILED(catalog->getUserInfo(user.out()))) return false;
  const auto client = user.as<IUserInfo2>();
  if (!client) return fail(Error::kNotInitialized);
  logOn.catalogID = catalogID;
  return SUCCEEDED(user->getServerName(&logOn.server)) && SUCCEEDED(user->getUserName(&logOn.user)) &&
         SUCCEEDED(user->getPassword(&logOn.password)) && SUCCEEDED(client->getClientID(&clientID));
}

std::vector<uint8_t> CatalogerJob::toOptionPack() const {
  const auto pack = newRecordPack();
  if (!pack || !visitItems(*this, Writer{pack}, Writer{pack})) return {};
  if (!storeSettings.empty() && !packs::put(pack, kStoreSettingsKey, newPack(storeSettings).get())) return {};
  return packs::bytes(pack);
}

std::optional<CatalogerJob> CatalogerJob::fromOptionPack(CatalogerCommand kind, std::span<const uint8_t> bytes) {
  const Pack checked = Pack::fromBytes(bytes);
  const auto pack = checked ? newPack(checked.bytes()) : nullptr;
  CatalogerJob job{.kind = kind};
  if (!pack || !visitItems(job, Reader{pack, true}, Reader{pack, false})) return std::nullopt;
  if (const auto settings = packs::findPack(pack, kStoreSettingsKey)) job.storeSettings = packs::bytes(settings);
  return job;
}
