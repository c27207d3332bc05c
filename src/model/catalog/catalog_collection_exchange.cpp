// Bringing records into a catalog collection, and writing it out.
#include "base/values/value_objects.h"
#include "interfaces/notify/cataloging_progress.h"
#include "interfaces/notify/update_source.h"
#include "interfaces/users/permission_names.h"
#include "model/catalog/catalog_collection.h"
#include "model/files/collection_file.h"
#include "model/session/pictara_session.h"
#include "operations/exchange/import.h"
#include "services/permissions/permission_helper.h"

bool CCatalogCollection::setCatalogingProgress(ICatalogingProgress* progress) {
  const auto source = records_.as<IUpdateSource>();
  if (!checkConsistency() || !source) return false;
  const auto previous = progress_.set(progress);
  const bool removed = !previous || SUCCEEDED(source->removeListener(previous));
  return progress ? SUCCEEDED(source->addListener(ICatalogingProgress::kIID, progress)) : removed;
}

bool CCatalogCollection::import(LayoutKind table, const CXString& setName, const CXString& templateName,
                                const CXString& path) {
  const bool ofRecords = table == LayoutKind::kRecords;
  const CXString needed = ofRecords ? permission::kCreateRecords : permission::kCreateCategories;
  const auto session = openSession();
  CAppEnv* env = nullptr;
  if (!session || !CPermissionHelper::checkPermission(session, catalogObject_, needed) ||
      !session->getAppEnv(setName, catalogObject_, nullptr, &env, false, kCatalogingSetKind)) {
    return false;
  }
  const auto stream = openFileStream(path);
  CImport reader;
  if (!stream ||
      !reader.initialize(env, catalogObject_, categories_, ofRecords ? records_.get() : nullptr, stream, table, true)) {
    return false;
  }
  return ofRecords ? reader.usePermissions(templateName) && reader.ImportAssetTags(nullptr)
                   : reader.ImportCategories(true, nullptr, nullptr);
}

bool CCatalogCollection::importRecords(const CXString& setName, const CXString& templateName, const CXString& path) {
  return import(LayoutKind::kRecords, setName, templateName, path);
}

bool CCatalogCollection::importCategories(const CXString& setName, const CXString& path) {
  return import(LayoutKind::kCategories, setName, {}, path);
}

bool CCatalogCollection::save(const CXString& path) {
  const auto file = newFileRef(path);
  return checkConsistency() && file && CCollectionFileMCC::Save5(records_, database_, catalogObject_, file);
}
