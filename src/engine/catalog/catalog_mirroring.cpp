#include "engine/catalog/catalog_mirroring.h"

#include "base/security/passwords.h"
#include "base/security/thread_context.h"
#include "base/system/event_log.h"
#include "base/values/pack_access.h"
#include "base/values/stream_access.h"
#include "base/xml/pack_xml.h"
#include "engine/catalog/common_database.h"
#include "engine/catalog/progress_report.h"
#include "interfaces/database/catalog_properties.h"
#include "interfaces/database/table_mirroring.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"
#include "services/mirroring/db_mirror_manager.h"

using namespace mirror_key;
using catalog_property::kMirroring;

namespace {

constexpr char16_t kSideFileExtension[] = u".kcm";
constexpr int kPollsWithinPatience = 30;
// The switches are stored as numbers.
constexpr int32_t kOn = 1;
constexpr int32_t kOff = 0;

CDBMirrorManager& manager() { return *CDBMirrorManager::getInstance(); }

bool isOn(IPack* mirroring, FourCC key) { return packs::find<int32_t>(mirroring, key).value_or(kOff) != kOff; }

bool isOriginal(IPack* mirroring) { return isOn(mirroring, kWanted) && !isOn(mirroring, kIsCopy); }

bool removeIfPresent(IPack* pack, FourCC key) { return !packs::has(pack, key) || SUCCEEDED(pack->recDeleteItem(key)); }

FourCC passwordType(IPack* configuration) { return packs::LockedBytes(configuration).view()[kPassword].type(); }

bool encryptPassword(IPack* mirroring) {
  const auto configuration = packs::findPack(mirroring, kConfiguration);
  if (passwordType(configuration) != pack_type::kUnicode) return true;
  CXString password;
  return packs::read(configuration, kPassword, &password) &&
         uscPutEncryptedPassword(configuration, kPassword, password) &&
         packs::put(mirroring, kConfiguration, configuration.get());
}

bool decryptPassword(IPack* configuration) {
  if (passwordType(configuration) != pack_type::kByte) return true;
  CXString password;
  return uscGetDecryptedPassword(configuration, kPassword, &password) && packs::put(configuration, kPassword, password);
}

MirrorItem itemOf(MirrorEntryKind kind, const CXString& name) {
  return kind == MirrorEntryKind::kSettings ? MirrorItem::setting(name) : MirrorItem::definition(name);
}

std::string sideFilePath(CXString path) {
  const CXString extension = kCatalogExtension;
  if (path.endsWith(extension, kCompareIgnoreCase)) path = path.substring(0, path.length() - extension.length());
  return (path + CXString(kSideFileExtension)).toUtf8();
}

}  // namespace

std::optional<MirrorSettings> MirrorSettings::read(IPack* properties) {
  const auto mirroring = packs::findPack(properties, kMirroring);
  MirrorSettings settings;
  settings.wanted = isOn(mirroring, kWanted);
  settings.isCopy = isOn(mirroring, kIsCopy);
  settings.active = isOn(mirroring, kActive);
  if (!settings.isOriginal()) return settings;
  const bool complete = packs::read(mirroring, kMode, &settings.mode, kCatalogID, &settings.catalogID, kConfiguration,
                                    &settings.configuration) &&
                        decryptPassword(settings.configuration);
  return complete ? std::optional(settings) : std::nullopt;
}

void logMirroringNotice(MirroringNotice notice, const CXString& catalogName) {
  oslReportEvent(EventKind::kInformation, EventNumber::kInformationText,
                 CXString::formatted(moduleString(notice), catalogName));
}

bool CatalogMirroring::isPossible() { return manager().handler() != nullptr; }

std::optional<GUID> CatalogMirroring::activeID() const {
  if (!active_ || attached_) return std::nullopt;
  const std::scoped_lock guard(idLock_);
  return mirrorID_;
}

bool CatalogMirroring::prepareChange() {
  if (!lacksHandler_.exchange(false)) return true;
  const bool left = leaveMirror();
  lacksHandler_ = !left;
  return left;
}

void CatalogMirroring::observe(CNamedRecords& store, MirrorEntryKind kind) {
  store.setObserver([this, &store, kind](const CXString& name, PackView record) {
    if (!prepareChange()) return false;
    const std::optional<GUID> id = activeID();
    if (!id) return true;
    if (!record) return manager().itemDeleted(*id, itemOf(kind, name));
    const auto content = newPack(record.bytes());
    return content && (store.hasRecord(name) ? manager().itemChanged(*id, itemOf(kind, name), content)
                                             : manager().itemAdded(*id, itemOf(kind, name), content));
  });
}

void CatalogMirroring::start(const GUID& id, bool attached) {
  const std::scoped_lock guard(idLock_);
  mirrorID_ = id;
  attached_ = attached;
  active_ = true;
}

void CatalogMirroring::stop(bool forGood) {
  const ErrorSilencer mirrorMayBeGone;
  if (active_.exchange(false)) manager().stopMirroring(mirrorID_, forGood);
  attached_ = false;
}

void CatalogMirroring::unregister() {
  stop(false);
  lacksHandler_ = false;
}

bool CatalogMirroring::registerAsStored() {
  const auto properties = catalog_.miscTable().getCatalogProperties();
  const auto mirroring = packs::findPack(properties, kMirroring);
  const auto settings = MirrorSettings::read(properties);
  if (settings && !settings->isOriginal()) {
    resetPending_ = settings->wanted;
    return true;
  }
  if (settings && !settings->active) {
    // The first transfer never ended, so the mirror is incomplete.
    logMirroringNotice(MirroringNotice::kSwitchedOff, catalog_.name());
    const ErrorSilencer catalogMayBeReadOnly;
    catalog_.writing([&] { return packs::put(mirroring, kWanted, kOff) && store(properties, mirroring); });
    return true;
  }
  if (settings && !isPossible()) {
    lacksHandler_ = true;
    return true;
  }
  if (!settings || !manager().startMirroring(settings->catalogID, settings->mode, settings->configuration, false)) {
    logMirroringNotice(MirroringNotice::kRegistrationFailed, catalog_.name());
    return false;
  }
  start(settings->catalogID, false);
  writeSideFile(mirroring);
  return true;
}

bool CatalogMirroring::storeCatalogProperties(IPack* properties) {
  if (!removeIfPresent(properties, catalog_property::kStatistics)) return false;
  const auto current = packs::findPack(catalog_.miscTable().getCatalogProperties(), kMirroring);
  const bool isMirrored = isOriginal(current);
  auto mirroring = packs::findPack(properties, kMirroring);
  // Properties that say nothing about mirroring leave it running.
  if (!mirroring && isMirrored) mirroring = current;
  if (!mirroring) return catalog_.miscTable().setCatalogProperties(properties);

  // A client that read the settings before the catalog left its mirror sends them back as they were.
  const bool isOutdated = isOriginal(mirroring) && !isMirrored && !isPossible() && packs::has(current, kCatalogID) &&
                          packs::find<GUID>(mirroring, kCatalogID) == packs::find<GUID>(current, kCatalogID);
  if (isOutdated && !packs::put(mirroring, kWanted, kOff, kActive, kOff)) return false;

  const bool attach = isOn(mirroring, kAttach);
  if (!removeIfPresent(mirroring, kAttach)) return false;
  if (attach) stop(false);
  if (!isOriginal(mirroring)) {
    stop(true);
    return (!isMirrored || packs::put(mirroring, kWanted, kOff, kActive, kOff)) && store(properties, mirroring);
  }
  if (attach || !isMirrored) return switchOn(properties, mirroring, attach);
  const auto id = packs::get<GUID>(current, kCatalogID);
  return id && packs::put(mirroring, kCatalogID, *id, kActive, kOn) && store(properties, mirroring);
}

bool CatalogMirroring::switchOn(IPack* properties, IPack* mirroring, bool attach) {
  const auto configuration = packs::findPack(mirroring, kConfiguration);
  if (!configuration) return fail(CatalogError::kNoMirrorConfiguration);
  const auto mode = packs::get<GUID>(mirroring, kMode);
  const GUID id = (attach ? packs::find<GUID>(mirroring, kCatalogID) : std::nullopt).value_or(GUID::generate());
  if (!mode || !decryptPassword(configuration) || !manager().startMirroring(id, *mode, configuration, !attach)) {
    return false;
  }

  // Stored as not active at first, so that a transfer that is broken off shows at the next opening.
  const bool stored = packs::put(mirroring, kCatalogID, id, kActive, kOff) && store(properties, mirroring);
  start(id, attach);
  const bool running = stored && (attach || (transferEverything() && manager().initialCopyDone(id, true)));
  if (!running) stop(true);
  const int32_t state = running ? kOn : kOff;
  return packs::put(mirroring, kWanted, state, kActive, state) && store(properties, mirroring) && running;
}

bool CatalogMirroring::transferEverything() {
  CInterfacePtr<IProgress> progress;
  uscGetCurrentProgress(progress.out());
  ProgressReport(progress).beginPhase(CatalogText::kTransferringToMirror);

  const auto transfer = [&](const CNamedRecords& store, MirrorEntryKind kind) {
    return std::ranges::all_of(store.snapshots(), [&](const auto& entry) {
      return manager().itemAdded(mirrorID_, itemOf(kind, entry.first), newPack(entry.second->bytes()));
    });
  };
  // String lists travel in their definitions, and the categories of a record in the record.
  const auto transferRecords = [](ITablePrivate* table) {
    const auto records = queryInterface<IDBMirroring>(table);
    return !records || SUCCEEDED(records->mirrorTable());
  };
  return transfer(catalog_.miscTable(), MirrorEntryKind::kSettings) &&
         transfer(catalog_.masterTable().records(), MirrorEntryKind::kTableDefinition) &&
         std::ranges::all_of(catalog_.allTables(), transferRecords) && catalog_.categories().saveCache();
}

bool CatalogMirroring::switchOff() {
  const auto properties = catalog_.miscTable().getCatalogProperties();
  const auto mirroring = packs::findPack(properties, kMirroring);
  if (!mirroring) return properties != nullptr;
  stop(true);
  return packs::put(mirroring, kWanted, kOff, kActive, kOff, kIsCopy, kOff) && store(properties, mirroring) &&
         catalog_.announce(&INotifyDBProperties::catalogPropertiesChanged);
}

bool CatalogMirroring::leaveMirror() {
  logMirroringNotice(MirroringNotice::kLeftMirror, catalog_.name());
  lacksHandler_ = false;
  return switchOff();
}

bool CatalogMirroring::store(IPack* properties, IPack* mirroring) {
  if (!encryptPassword(mirroring) || !packs::put(properties, kMirroring, mirroring) ||
      !catalog_.miscTable().setCatalogProperties(properties)) {
    return false;
  }
  writeSideFile(mirroring);
  return true;
}

void CatalogMirroring::writeSideFile(IPack* mirroring) {
  const ErrorSilencer onlyAConvenience;
  const std::string path = sideFilePath(catalog_.container()->container().path());
  if (!isOriginal(mirroring)) platform::removeFile(path);
  if (!active_) return;

  const auto settings = packs::clone(mirroring);
  const auto stream = newMemoryStream();
  if (!settings || !stream || !removeIfPresent(settings, kActive) || !encryptPassword(settings)) return;
  const auto bytes = OwnedHandle::copyOf(packs::bytes(settings));
  if (!xmlPackToXMLDataStream(bytes, XMLEncoding{}, true, stream)) return;
  if (const auto text = streams::readAll(stream)) {
    platform::replaceFile(path, std::string(text->begin(), text->end()), platform::FilePrivacy::kOwnerOnly);
  }
}

bool CatalogMirroring::awaitEmptyQueue(const GUID& catalogID, std::chrono::milliseconds patience) {
  int64_t lastSize = 0;
  auto lastChange = std::chrono::steady_clock::now();
  while (true) {
    CInterfacePtr<IPack> status;
    int64_t size = 0;
    if (!manager().getMirrorInfo(catalogID, status.out()) ||
        !packs::readIfPresent(status, kMirrorQueueSizeKey, &size)) {
      return false;
    }
    if (size == 0) return true;
    const auto now = std::chrono::steady_clock::now();
    if (std::exchange(lastSize, size) != size) lastChange = now;
    if (now - lastChange > patience) return fail(CatalogError::kMirrorTimeout);
    std::this_thread::sleep_for(patience / kPollsWithinPatience);
  }
}
