// The searches of `ICategoryInformation` for the categories that have a value. One that fails finds nothing.
#pragma once

#include "base/pack/pack_types.h"
#include "base/text/cxstring.h"
#include "base/values/value_objects.h"
#include "interfaces/catalog/category_information.h"

struct ICatalog;

/// A value of a category field, in the form that queries take.
struct SoughtValue {
  /// Empty when the catalog lacks the field.
  CInterfacePtr<IQuery> queryIn(ICatalog* catalog) const;

  GUID field;
  FourCC type;
  const void* data;
  size_t size;
};

template <class Parent>
class CategoryValueSearch : public Parent {
 public:
  using Parent::Parent;

  HRESULT findByBool(const GUID& field, bool value, IUnsortedIDList** categories) final {
    return find({field, pack_type::kBool, &value, sizeof value}, categories);
  }
  HRESULT findByLong(const GUID& field, int32_t value, IUnsortedIDList** categories) final {
    return find({field, pack_type::kLong, &value, sizeof value}, categories);
  }
  HRESULT findByStringListValue(const GUID& field, int32_t entry, IUnsortedIDList** categories) final {
    return findByLong(field, entry, categories);
  }
  HRESULT findByDouble(const GUID& field, double value, IUnsortedIDList** categories) final {
    return find({field, pack_type::kDouble, &value, sizeof value}, categories);
  }
  HRESULT findByDate(const GUID& field, uint32_t time, IUnsortedIDList** categories) final {
    return find({field, pack_type::kLong, &time, sizeof time}, categories);
  }
  HRESULT findByString(const GUID& field, const CXString& value, IUnsortedIDList** categories) final {
    return find({field, pack_type::kUnicode, value.data(), value.length() * sizeof(char16_t)}, categories);
  }

 private:
  /// Empty on failure, of which it reports nothing.
  virtual CInterfacePtr<IUnsortedIDList> search(const SoughtValue& value) = 0;

  HRESULT find(const SoughtValue& value, IUnsortedIDList** categories) {
    const auto found = search(value);
    return (found ? found : newUnsortedIDList()).handOut(categories);
  }
};
