// The user's layout for new catalogs, which presents its structure as a catalog does. Safe to call from any thread.
// Counting the tables reads the settings anew, so whoever walks the layout sees it as it was at that moment.
#pragma once

#include <memory>
#include <mutex>

#include "engine/layout/layout.h"
#include "interfaces/database/database.h"
#include "interfaces/database/qor_db.h"
#include "platform/com/com_object.h"

class CDefaultLayout : public ComObject<IDatabasePrivate, IDefaultLayoutSetup> {
 public:
  HRESULT getTableCount(int32_t* count) override;
  HRESULT getTableAt(int32_t index, ITablePrivate** table) override;
  HRESULT createRelation(const CXString& name, const CXString& leftTable, const CXString& rightTable) override;
  HRESULT countRelations(int32_t* count) override;
  HRESULT getRelationAt(int32_t index, CXString* name, CXString* leftTable, CXString* rightTable) override;
  HRESULT getCommandsClassID(CLSID* id) override;
  HRESULT getCatalogProperties(IPack** properties) override;
  HRESULT getPropertiesDialogClassIDs(CLSID* server, CLSID* client) override;

  HRESULT resetToBuiltIn() override;
  HRESULT saveLayoutOf(IDatabasePrivate* source) override;
  HRESULT isUserDefined(bool* userDefined) override;

 protected:
  virtual std::optional<layout::Layout> load() { return layout::loadDefaultLayout(); }

 private:
  using Snapshot = std::shared_ptr<const layout::Layout>;

  /// Both are null on failure.
  Snapshot reload();
  Snapshot current();

  std::mutex lock_;
  Snapshot layout_;
};

/// The same for the layout that the program comes with, which nobody can change.
class CBuiltInLayout final : public CDefaultLayout {
 protected:
  std::optional<layout::Layout> load() override { return layout::builtInLayout(); }
  void* findInterface(const IID& iid) override { return com_detail::match<IDatabasePrivate>(this, iid); }
};
