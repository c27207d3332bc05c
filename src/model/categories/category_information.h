// The field values of a catalog's categories, for plug-ins that know only interfaces. One thread uses it at a time.
#pragma once

#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/plugins/field_support.h"
#include "model/categories/category_value_search.h"
#include "model/fields/layout_table.h"
#include "platform/com/com_object.h"

struct CAppEnv;

class CCategoryInformation final
    : public CategoryValueSearch<ComObject<ICategoryInformation, ICategoryInformation2, ICategoryFieldSupport>> {
 public:
  /// `env` must outlive the object.
  CCategoryInformation(ICategories* tree, ICatalog* catalog, CAppEnv* env);

  HRESULT isFieldAvailable(int32_t category, const GUID& field, bool* available) override;
  HRESULT hasValue(int32_t category, const GUID& field, bool* present) override;
  HRESULT deleteValue(int32_t category, const GUID& field) override;

  HRESULT setBool(int32_t category, const GUID& field, bool value) override;
  HRESULT setLong(int32_t category, const GUID& field, int32_t value) override;
  HRESULT setStringListValue(int32_t category, const GUID& field, int32_t entry) override;
  HRESULT setDouble(int32_t category, const GUID& field, double value) override;
  HRESULT setDate(int32_t category, const GUID& field, uint32_t time) override;
  HRESULT setString(int32_t category, const GUID& field, const CXString& value) override;
  HRESULT setBinary(int32_t category, const GUID& field, const void* data, uint32_t size) override;
  HRESULT setPixmap(int32_t category, const GUID& field, IPixmap* picture) override;

  HRESULT getBool(int32_t category, const GUID& field, bool* value) override;
  HRESULT getLong(int32_t category, const GUID& field, int32_t* value) override;
  HRESULT getStringListValue(int32_t category, const GUID& field, int32_t* entry) override;
  HRESULT getDouble(int32_t category, const GUID& field, double* value) override;
  HRESULT getDate(int32_t category, const GUID& field, uint32_t* time) override;
  HRESULT getString(int32_t category, const GUID& field, CXString* value) override;
  HRESULT getBinarySize(int32_t category, const GUID& field, uint32_t* size) override;
  HRESULT getBinary(int32_t category, const GUID& field, void* buffer, uint32_t capacity, uint32_t* size) override;
  HRESULT getPixmap(int32_t category, const GUID& field, IPixmap** picture) override;

  HRESULT isFieldWrittenBack(int32_t category, const GUID& field, bool* wanted) override;
  HRESULT GetCategoryFieldSupport(IFieldSupport** fields) override;

 private:
  CInterfacePtr<IUnsortedIDList> search(const SoughtValue& value) override;

  CInterfacePtr<ICatalog> catalog_;
  CInterfacePtr<ICategories> tree_;
  CInterfacePtr<IFieldSupport> fieldSupport_;
  CAppEnv* env_;
};
