/*
 * Carries a catalog's settings over a connection, so that the dialog can run at the client. The
 * client requests the figures once, unpacks the reply into its own copy and runs the dialog on
 * itself; the getters answer from that copy, and only the save mode goes back. The server turns
 * each message into calls on its settings object. Both ends use the codes and keys below, so a
 * change to one of them breaks the exchange with a peer that has the old value.
 */
#include "engine/commands/remote_properties.h"

#include "base/values/pack_access.h"
#include "engine/commands/commands_error.h"

namespace {

constexpr int32_t kGetFigures = "Get "_fcc;
constexpr int32_t kSaveAtOnce = "Flus"_fcc;
constexpr int32_t kSaveLater = "!Fls"_fcc;
// The limit for each message, not for the whole exchange. The caller is blocked while it waits.
constexpr uint32_t kTimeoutMs = 3000;

constexpr FourCC kSavesAtOnceKey = "Flus"_fcc;
constexpr FourCC kReadOnlyKey = "Read"_fcc;
// Used for packing and for unpacking, so a new number needs only one row here. All members have
// the same type, so the compiler does not notice a key paired with the wrong one.
constexpr std::pair<FourCC, int32_t CatalogFigures::*> kNumbers[] = {
    {"Avai"_fcc, &CatalogFigures::usedInTotal},    {"Used"_fcc, &CatalogFigures::usedByCatalog},
    {"Need"_fcc, &CatalogFigures::recommended},    {"Min "_fcc, &CatalogFigures::required},
    {"DBSp"_fcc, &CatalogFigures::reclaimable},    {"DisS"_fcc, &CatalogFigures::freeOnDisk},
    {"#Del"_fcc, &CatalogFigures::deletedRecords},
};

CInterfacePtr<IPack> packOf(const CatalogFigures& figures) {
  auto pack = packs::record(kSavesAtOnceKey, figures.savesAtOnce);
  for (const auto& [key, member] : kNumbers) {
    // On the first pass this also catches a pack that could not be created, before anything is put
    // into it.
    if (!pack || !packs::put(pack, key, figures.*member)) return nullptr;
  }
  return packs::put(pack, kReadOnlyKey, figures.readOnly) ? pack : nullptr;
}

// May leave the figures partly filled when it fails. attachTarget then shows no dialog.
bool readFigures(IPack* pack, CatalogFigures* figures) {
  for (const auto& [key, member] : kNumbers) {
    if (!packs::read(pack, key, &(figures->*member))) return false;
  }
  return packs::read(pack, kSavesAtOnceKey, &figures->savesAtOnce) &&
         packs::readIfPresent(pack, kReadOnlyKey, &figures->readOnly);
}

}  // namespace

bool CQorDBPropDlgClient::send(int32_t code, IPack** reply) {
  if (!target_) return fail(CommandError::kNoPeer);
  return SUCCEEDED(target_->sendAndWait(code, nullptr, nullptr, reply, nullptr, kTimeoutMs));
}

// Does not return until the dialog is closed, so the result also tells whether the save mode could
// be sent. The target is kept because setSaveMode needs it after OK.
HRESULT CQorDBPropDlgClient::attachTarget(ITarget* target) {
  target_ = target;
  // Figures from an earlier target must not show through where the reply lacks a value.
  figures_ = {};
  CInterfacePtr<IPack> reply;
  if (!send(kGetFigures, reply.out())) return E_FAIL;
  // The message can succeed and still bring no pack.
  if (!reply) return fail(CatalogError::kBadArgument);
  return toResult(readFigures(reply, &figures_) && runPropertiesDialog(this));
}

// Shows the settings it is given directly. Neither the target nor the copied figures take part.
HRESULT CQorDBPropDlgClient::show(IQorDBSettings* settings, intptr_t /*owner*/) {
  if (!settings) return fail(CatalogError::kNullPointer);
  return toResult(runPropertiesDialog(settings));
}

// Called back by the dialog through CatalogFigures::of. Like the other getters it sends nothing
// and cannot fail, since attachTarget filled the copy beforehand.
HRESULT CQorDBPropDlgClient::getMemoryFigures(int32_t* usedInTotal, int32_t* usedByCatalog, int32_t* recommended,
                                              int32_t* required) {
  *usedInTotal = figures_.usedInTotal;
  *usedByCatalog = figures_.usedByCatalog;
  *recommended = figures_.recommended;
  *required = figures_.required;
  return S_OK;
}

HRESULT CQorDBPropDlgClient::getDiskFigures(int32_t* reclaimable, int32_t* freeOnDisk) {
  *reclaimable = figures_.reclaimable;
  *freeOnDisk = figures_.freeOnDisk;
  return S_OK;
}

HRESULT CQorDBPropDlgClient::getSaveMode(bool* atOnce) {
  *atOnce = figures_.savesAtOnce;
  return S_OK;
}

HRESULT CQorDBPropDlgClient::setSaveMode(bool atOnce) {
  figures_.savesAtOnce = atOnce;
  // The mode is in the code itself, so the message has no pack and no reply is asked for.
  return toResult(send(atOnce ? kSaveAtOnce : kSaveLater, nullptr));
}

HRESULT CQorDBPropDlgClient::getDeletedRecordCount(int32_t* count) {
  *count = figures_.deletedRecords;
  return S_OK;
}

HRESULT CQorDBPropDlgClient::isReadOnly(bool* readOnly) {
  *readOnly = figures_.readOnly;
  return S_OK;
}

HRESULT CQorDBPropDlgServer::setBaseObject(IUnknown* object) {
  // An object without this interface leaves the member null, and handleMessage then refuses
  // requests.
  settings_ = queryInterface<IQorDBSettings>(object);
  return toResult(settings_ || reportError(CatalogError::kBadArgument));
}

HRESULT CQorDBPropDlgServer::handleMessage(IUserInfo*, int32_t code, IPack*, ITarget*, IPack** reply, IMessageSink**) {
  // Nothing is kept for a single client, so there is nothing to release. This comes before the
  // check of the codes, which would refuse it.
  if (code == kMessagePeerGone) return S_OK;
  if (code != kGetFigures && code != kSaveAtOnce && code != kSaveLater) return fail(CommandError::kUnknownMessage);
  if (!settings_) return fail(CommandError::kNoPeer);
  // Unknown codes are gone by now, so what is not a request for figures is one of the two save
  // codes, and a single comparison yields the mode.
  if (code != kGetFigures) return settings_->setSaveMode(code == kSaveAtOnce);
  // Read anew for each request, so a client that asks again gets current figures.
  const auto figures = CatalogFigures::of(settings_);
  return figures ? packOf(*figures).handOut(reply) : E_FAIL;
}
