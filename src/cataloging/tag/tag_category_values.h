// The face through which plug-ins read and write the fields of categories, under their own field ids. Values are not
// converted, and the first one that a field of a category gets in a step stays.
#pragma once

#include <set>

#include "cataloging/tag/tag_context.h"
#include "model/categories/category_value_search.h"

namespace cataloging {

class TagCategoryValues final : public CategoryValueSearch<TagFace<ICategoryInformation, ICategoryInformation2>> {
 public:
  using CategoryValueSearch::CategoryValueSearch;

  void startStep() { written_.clear(); }

  HRESULT isFieldAvailable(int32_t category, const GUID& field, bool* available) override;
  HRESULT isFieldWrittenBack(int32_t category, const GUID& field, bool* wanted) override;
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

 private:
  using tCategoryFieldRec = std::pair<int32_t, GUID>;

  std::span<const tFieldMapEntry> targets(const GUID& field) { return tag_.targets(LayoutKind::kCategories, field); }
  const GUID* fieldWithValue(int32_t category, const GUID& field);
  template <class Store>
  HRESULT write(int32_t category, const GUID& field, BaseType type, const Store& store);
  template <class Setter, class... Values>
  HRESULT writePlain(int32_t category, const GUID& field, BaseType type, Setter setter, Values... values);
  template <class Getter, class... Results>
  HRESULT read(int32_t category, const GUID& field, Getter getter, Results... results);
  CInterfacePtr<IUnsortedIDList> search(const SoughtValue& value) override;

  std::set<tCategoryFieldRec> written_;
};

}  // namespace cataloging
