// The categories of a served catalog, as its own proxy and those of its collections offer them. List it among the
// interfaces of the proxy's ComObject. Nothing is cached, and listeners hear of changes from the server.
#pragma once

#include "interfaces/database/db_categories.h"
#include "interfaces/values/pack.h"
#include "platform/com/interface_ptr.h"

namespace remote {

struct CategoryProxy : IDBCategories {
  HRESULT exportCategories(IPack** tree) override;
  HRESULT createCategory(int32_t parentID, const CXString& name, int32_t* id) override;
  HRESULT createRelatedCategory(int32_t parentID, int32_t originalID, const CXString& name, int32_t* id) override;
  HRESULT createNumberedCategory(int32_t parentID, int32_t volumeID, int32_t directoryID, const CXString& name,
                                 int32_t* id) override;
  HRESULT createFolderCategory(int32_t parentID, const CXString& path, const CXString& name, int32_t* id) override;
  HRESULT createURICategory(int32_t parentID, const CXString& uri, const CXString& name, int32_t* id) override;
  HRESULT deleteCategory(int32_t id) override;
  HRESULT moveCategory(int32_t id, int32_t parentID) override;
  HRESULT makeOrdinaryCategory(int32_t id) override;
  HRESULT makeRelatedCategory(int32_t id, int32_t originalID) override;
  HRESULT makeNumberedCategory(int32_t id, int32_t volumeID, int32_t directoryID) override;
  HRESULT makeFolderCategory(int32_t id, const CXString& path) override;
  HRESULT makeURICategory(int32_t id, const CXString& uri) override;
  HRESULT renameCategory(int32_t id, const CXString& name) override;

 protected:
  /// Sends the message and waits. `reply` may be null.
  virtual HRESULT askForCategories(int32_t code, IPack* request, IPack** reply) = 0;

 private:
  HRESULT create(int32_t code, IPack* request, int32_t* id);
};

}  // namespace remote
