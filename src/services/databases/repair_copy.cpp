#include "services/databases/repair_copy.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "base/error/error_state.h"
#include "base/resources/module_resources.h"
#include "base/system/event_log.h"
#include "base/values/pack_access.h"
#include "interfaces/database/database.h"
#include "interfaces/database/qor_db.h"
#include "interfaces/database/remote_database.h"
#include "interfaces/database/table.h"
#include "platform/com/interface_ptr.h"
#include "platform/system/file_system.h"
#include "services/databases/unsaved_changes.h"

namespace {

constexpr uint32_t kRepairedWithCopy = 46061;
constexpr std::chrono::seconds kPauseBeforeNextAttempt{1};

}  // namespace

CatalogContents::CatalogContents(IDatabase* database) {
  const ErrorSilencer quiet;
  const auto structure = queryInterface<IDatabasePrivate>(database);
  int32_t tables = 0;
  bool damaged = true;
  CInterfacePtr<IPack> pack;
  isKnown = structure && SUCCEEDED(database->queryDamaged(&damaged)) && !damaged &&
            SUCCEEDED(structure->getTableCount(&tables)) && SUCCEEDED(database->getCatalogProperties(pack.out()));
  if (isKnown) properties = packs::bytes(pack);
  for (int32_t index = 0; isKnown && index < tables; ++index) {
    CInterfacePtr<ITablePrivate> table;
    CXString name;
    int32_t count = 0;
    isKnown = SUCCEEDED(structure->getTableAt(index, table.out())) && SUCCEEDED(table->getName(&name)) &&
              SUCCEEDED(table->countRecords(&count));
    counts[name] = count;
  }
}

bool CatalogContents::hasAllOf(const CatalogContents& earlier) const {
  return isKnown && earlier.isKnown && properties == earlier.properties &&
         std::ranges::all_of(earlier.counts, [this](const auto& table) {
           const auto found = counts.find(table.first);
           return found != counts.end() && found->second >= table.second;
         });
}

CXString duKeepDamagedFile(IDatabase* database) {
  const ErrorSilencer quiet;
  CXString path;
  if (FAILED(database->getFilePath(&path))) return {};
  const std::string source = path.toUtf8();
  bool damaged = false;
  // Elsewhere the latest changes may not be in the file itself yet.
  const bool isComplete = SUCCEEDED(database->queryDamaged(&damaged)) && damaged &&
                          platform::isMissing(source + "-journal", platform::Links::kKeep);
  const auto file = queryInterface<IQorDB>(database);
  const CXString copy = duPathForCopy(source, "damaged");
  if (copy.isEmpty()) return {};
  const auto keep = [&] {
    return SUCCEEDED(isComplete && file ? file->copyFileTo(copy) : database->backupTo(copy, nullptr, nullptr));
  };
  if (keep()) return copy;
  // The disk may have failed for a moment only.
  std::this_thread::sleep_for(kPauseBeforeNextAttempt);
  return keep() ? copy : CXString();
}

HRESULT duRepairKeepingCopy(IDatabase* database, const std::function<HRESULT()>& repair) {
  if (queryInterface<IRemoteDatabase>(database)) return repair();
  const CatalogContents before(database);
  const CXString copy = duKeepDamagedFile(database);
  const HRESULT result = repair();
  if (copy.isEmpty()) return result;
  // A repair that fails leaves the file as it was.
  if (FAILED(result) || CatalogContents(database).hasAllOf(before)) {
    platform::removeFile(copy.toUtf8());
    return result;
  }
  CXString path;
  if (const ErrorSilencer quiet; FAILED(database->getFilePath(&path))) path = copy;
  oslReportEvent(EventKind::kInformation, EventNumber::kInformationText,
                 CXString::formatted(moduleString(kRepairedWithCopy), path, copy));
  return result;
}
