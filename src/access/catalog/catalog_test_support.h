// A catalog object over a real catalog, for this folder's tests.
#pragma once

#include <gtest/gtest.h>

#include "access/catalog/catalog_obj.h"
#include "base/error/error.h"
#include "base/values/id_list_access.h"
#include "base/values/value_objects.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/asset_tag_collection.h"
#include "interfaces/fields/built_in_fields.h"
#include "tests/support/results.h"
#include "tests/support/test_catalog.h"

/// The error with which a call has failed, which is then forgotten; -1 for a success.
inline int32_t errorOf(HRESULT result) {
  const int32_t code = FAILED(result) ? pendingErrorCode() : -1;
  uerResetError_func();
  return code;
}

/// What a getter answers through its last argument.
template <class T, class Object, class Getter, class... Arguments>
T ask(const Object& object, Getter getter, const Arguments&... arguments) {
  T value{};
  EXPECT_OK(((object.get())->*getter)(arguments..., &value));
  return value;
}

class OpenCatalog {
 public:
  OpenCatalog() { bind(); }

  void bind(const CXString* password = nullptr) {
    catalog = makeObject<CCatalogObj>();
    EXPECT_OK(catalog->initialize(file.get(), nullptr, password, nullptr));
  }

  void reopen() {
    file.reopen();
    bind();
  }

  /// A field that `number` tells from the others.
  static GUID fieldNumbered(uint32_t number) {
    GUID field = "00000000-1111-2222-3333-444444444444"_guid;
    field.Data1 = number;
    return field;
  }

  GUID addField(uint32_t number, BaseType type, LayoutKind kind = LayoutKind::kRecords) {
    const GUID field = fieldNumbered(number);
    const tTypedString typed{type, type == BaseType::kStringList ? table_name::kLabel : u""};
    EXPECT_OK(layout(kind)->createField(field, CXString::formatted("Field%d", number), typed));
    return field;
  }

  CInterfacePtr<ITableLayout> layout(LayoutKind kind) {
    CInterfacePtr<ITableLayout> found;
    EXPECT_OK(kind == LayoutKind::kRecords ? catalog->getRecordLayout(found.out())
                                           : catalog->getCategoryLayout(found.out()));
    return found;
  }

  CInterfacePtr<IAssetTag> newTag() {
    CInterfacePtr<IAssetTag> tag;
    EXPECT_OK(catalog->newAssetTag(tag.out()));
    return tag;
  }

  /// The caller closes it.
  CInterfacePtr<IAssetTagCollection> allRecords() {
    CInterfacePtr<IAssetTagCollection> records;
    EXPECT_OK(catalog->newAssetTagCollection(newQuery(table_name::kAssetRecords), records.out()));
    return records;
  }

  CInterfacePtr<IAssetTag> storedTag(int32_t id) {
    const auto records = allRecords();
    CInterfacePtr<IAssetTag> tag;
    EXPECT_OK(records->getAssetTagByID(id, nullptr, tag.out()));
    records->close();
    return tag;
  }

  CInterfacePtr<ICategories> categories() {
    CInterfacePtr<ICategories> shared;
    EXPECT_OK(catalog->getCategories(shared.out()));
    return shared;
  }

  TestCatalog file;
  CInterfacePtr<CCatalogObj> catalog;

 private:
  ErrorKeeper keeper_;
};
