// A directory of the fields that modules offer for one table: first the cataloger's, then those of the asset stores,
// then those of the filters. It shows the modules as they were when it was filled. One thread uses it at a time.
#pragma once

#include <vector>

#include "interfaces/catalog/catalog.h"
#include "interfaces/plugins/field_support.h"
#include "model/fields/layout_table.h"

struct CAppEnv;
struct IPlugInModule;

/// Stands for the cataloger where a module is named.
inline constexpr CLSID kCatalogerModule = "00000000-0000-0000-0000-0000C0000000"_guid;

struct tModuleField {
  CLSID module;
  GUID field;

  friend bool operator==(const tModuleField&, const tModuleField&) = default;
};

class CModuleFields {
 public:
  /// `env` is borrowed. Without a catalog, metadata bridges have no fields.
  bool bind(CAppEnv* env, ICatalog* catalog, tLayoutTable table);
  /// Which kinds of module are listed; at first none.
  void setWanted(bool cataloger, bool assetStores, bool filters);

  bool fill();
  /// As of the last `fill`.
  int32_t count() const;
  /// Fills first.
  bool getIndField(int32_t position, CLSID* module, GUID* moduleField);

  bool getFieldSupport(const CLSID& module, IFieldSupport** fields);
  /// Fails for an unknown module, which still gets a name that says so.
  bool getModuleName(const CLSID& module, uint8_t language, CXString* name);
  /// In the language in force; empty when the module has no name for the field.
  bool getFieldName(const GUID& moduleField, const CLSID& module, CXString* name);
  bool getFieldNameIn(const GUID& moduleField, const CLSID& module, uint8_t language, bool* found, CXString* name);
  bool getFieldType(const GUID& moduleField, const CLSID& module, BaseType* type);
  bool getFieldFlags(const GUID& moduleField, const CLSID& module, uint32_t* flags);
  bool getFieldValueInterpretation(const GUID& moduleField, const CLSID& module, ValueInterpretation* interpretation);

 private:
  struct Kind {
    bool wanted = false;
    bool gathered = false;
    std::vector<tModuleField> fields;
  };

  CInterfacePtr<IFieldSupport> fieldSupportOf(const CLSID& module);
  CInterfacePtr<IPlugInModule> findModule(const CLSID& module) const;
  bool gather(const CLSID& module, Kind* kind);
  template <class Manager>
  bool gatherAll(Manager* manager, Kind* kind);

  CAppEnv* env_ = nullptr;
  CInterfacePtr<ICatalog> catalog_;
  tLayoutTable table_ = LayoutKind::kRecords;
  Kind cataloger_;
  Kind assetStores_;
  Kind filters_;
};
