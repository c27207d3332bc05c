// Text imports into one catalog of a CMultiCatalogCollection.
#include "base/values/value_objects.h"
#include "model/collection/binding.h"
#include "operations/exchange/import.h"

bool CMultiCatalogCollection::prepareImport(int32_t catalogID, const CXString& path, LayoutKind kind,
                                            CImport* importer) {
  const auto binding = open();
  const auto file = binding ? openFileStream(path) : nullptr;
  CInterfacePtr<ICatalog> catalog;
  CInterfacePtr<IAssetTagCollection> records;
  CInterfacePtr<ICategories> categories;
  CAppEnv* environment = nullptr;
  return file &&
         SUCCEEDED(binding->records->getCatalogByID(catalogID, catalog.out(), records.out(), categories.out())) &&
         binding->session->getDefaultAppEnvByICatalog(catalog, &environment) &&
         importer->initialize(environment, catalog, categories, kind == LayoutKind::kRecords ? records : nullptr, file,
                              kind, true);
}

bool CMultiCatalogCollection::importRecords(int32_t catalogID, const CXString& permissions, const CXString& path) {
  CImport importer;
  return prepareImport(catalogID, path, LayoutKind::kRecords, &importer) && importer.usePermissions(permissions) &&
         importer.ImportAssetTags(nullptr);
}

bool CMultiCatalogCollection::importCategories(int32_t catalogID, const CXString& path) {
  CImport importer;
  return prepareImport(catalogID, path, LayoutKind::kCategories, &importer) &&
         importer.ImportCategories(true, nullptr, nullptr);
}
