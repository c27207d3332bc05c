#include "tests/driver/open_catalog.h"

#include <filesystem>

#include "base/error/error.h"
#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/database/db_commands.h"
#include "model/fields/layout_table.h"
#include "model/fields/plug_in_fields.h"
#include "model/session/pictara.h"
#include "model/session/pictara_session.h"

namespace driver {

CXString absolutePath(const std::string& path) {
  std::error_code error;
  std::string full = std::filesystem::absolute(path, error).lexically_normal();
  if (full.size() > 1 && full.ends_with('/')) full.pop_back();
  return full;
}

CInterfacePtr<IDatabase> openDatabase(const std::string& path) {
  CInterfacePtr<IDatabase> database;
  CPictara::g_pILocalDBMgrCommands->openCatalogFile(newFileRef(absolutePath(path)), database.out());
  return database;
}

OpenCatalog::OpenCatalog(const std::string& path, Mode mode) {
  std::error_code error;
  if (mode == kCreateIfMissing && !std::filesystem::exists(path, error)) {
    CPictaraSession* session = CPictara::peekLocalPictaraSession();
    if (!session || !session->newCatalogCollection(absolutePath(path), collection_.out())) return;
    if (!addPlugInFields(collection_->peekICatalog())) {
      collection_->reset();
      collection_ = nullptr;
    }
  } else if (const auto database = openDatabase(path)) {
    CCatalogCollection::createFromLocalDatabase(database, collection_.out());
  }
}

OpenCatalog::~OpenCatalog() {
  if (collection_) collection_->reset();
}

bool OpenCatalog::close() {
  uerIgnoreError();
  collection_->reset();
  collection_ = nullptr;
  return pendingErrorCode() == 0;
}

bool OpenCatalog::forEachRecord(std::initializer_list<GUID> fields,
                                const std::function<bool(IAssetInformation*)>& visit) const {
  const auto layout = layoutOf(collection_->peekICatalog(), LayoutKind::kRecords);
  const auto wanted = fields.size() == 0 ? nullptr : newIDList();
  if (!layout) return false;
  for (const GUID& field : fields) {
    const ErrorSilencer quiet;
    if (int32_t id = 0; SUCCEEDED(layout->getFieldID(field, &id))) wanted->addID(id, nullptr, nullptr);
  }

  IAssetTagCollection* records = collection_->peekIAssetTagCollection();
  int32_t count = 0;
  CInterfacePtr<IUnsortedIDList> list;
  if (FAILED(records->countRecords(&count)) || (count > 0 && FAILED(records->getRecordIDs(0, count, list.out())))) {
    return false;
  }
  const auto ids = id_lists::read(list);
  return ids && std::ranges::all_of(*ids, [&](int32_t id) {
           CInterfacePtr<IAssetTag> record;
           return SUCCEEDED(records->getAssetTagByID(id, wanted, record.out())) &&
                  visit(record.as<IAssetInformation>());
         });
}

}  // namespace driver
