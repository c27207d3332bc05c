// What the faces of one cataloging asset tag share.
#pragma once

#include <memory>

#include "cataloging/tag/field_maps.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/plugins/field_support.h"
#include "platform/com/com_object.h"

class CCatalogingProgress;

namespace cataloging {

/// Where categories are looked up and made: the catalog's whole tree, where `shown` may be only a part of it.
CInterfacePtr<ICategories> categoriesInUse(ICatalog* catalog, ICategories* shown);

struct TagContext {
  bool isWriting() const { return step == CatalogingStep::kAdding || step == CatalogingStep::kUpdating; }
  /// What a field of the attached module feeds in this step.
  std::span<const tFieldMapEntry> targets(LayoutKind table, const GUID& moduleField);

  IUnknown* owner;
  CAppEnv* env;
  CInterfacePtr<ICatalog> catalog;
  CInterfacePtr<ICategories> shownCategories;
  CInterfacePtr<ICategories> categories;
  CCatalogingProgress* progress;
  std::shared_ptr<FieldMaps> maps;

  CatalogingStep step = CatalogingStep::kAdding;
  CInterfacePtr<IAssetInformation> record;
  CInterfacePtr<IAssetTagCategories> recordCategories;

  CLSID module;
  CInterfacePtr<IFieldSupport> moduleFields;
  CInterfacePtr<IFieldSupport> moduleCategoryFields;
  /// The module that has last reported referenced assets.
  CLSID referencingModule;
};

/// Some of the tag's interfaces, as a member of it: identity and reference count are the tag's.
template <class... Interfaces>
class TagFace : public Interfaces... {
 public:
  explicit TagFace(TagContext& context) : tag_(context) {}
  virtual ~TagFace() = default;

  HRESULT QueryInterface(const IID& iid, void** object) override { return tag_.owner->QueryInterface(iid, object); }
  uint32_t AddRef() override { return tag_.owner->AddRef(); }
  uint32_t Release() override { return tag_.owner->Release(); }
  void* findInterface(const IID& iid) { return com_detail::matchFirst<Interfaces...>(this, iid); }

 protected:
  TagContext& tag_;
};

}  // namespace cataloging
