// The initial values that a catalog's field definitions give to new records, as they were at the start of a run.
#pragma once

#include "cataloging/run/asset_helpers.h"
#include "cataloging/tag/field_maps.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"

namespace cataloging {

class FieldPresets {
 public:
  FieldPresets(CAppEnv* env, ICatalog* catalog, ICategories* categories, ITableLayout* layout)
      : env_(env), catalog_(catalog), categories_(categories), layout_(layout) {}

  bool load();
  /// A text that is no date, or no entry of the field's list, sets nothing and is no failure.
  bool presetFields(IAssetInformation* record) const;

 private:
  struct Preset {
    tFieldMapEntry target;
    bool takesSeveralEntries;
    CXString text;
  };

  bool presetFieldCustom(const Preset& preset, IAssetInformation* record) const;
  bool presetListEntries(const Preset& preset, IAssetInformation* record) const;
  bool presetCategories(const CXString& text, IAssetInformation* record) const;

  CAppEnv* const env_;
  const CInterfacePtr<ICatalog> catalog_;
  const CInterfacePtr<ICategories> categories_;
  const CInterfacePtr<ITableLayout> layout_;
  std::vector<Preset> presets_;
};

}  // namespace cataloging
