#include "access/catalog/cached_string_list_table.h"

#include <vector>

#include "access/catalog/catalog_test_support.h"
#include "access/layout/table_layout.h"

namespace {

/// Counts how often it is read. The others change it.
struct List final : ComObject<IStringListTable> {
  HRESULT countStrings(int32_t* count) override {
    *count = static_cast<int32_t>(ids.size());
    return S_OK;
  }
  HRESULT getStringAt(int32_t position, uint8_t, int32_t* id, CXString* text, bool*) override {
    ++reads;
    *id = ids.at(position);
    *text = CXString(*id);
    return S_OK;
  }
  HRESULT getTableName(CXString* name) override {
    *name = u"List";
    return S_OK;
  }
  HRESULT getStringByID(int32_t, uint8_t, CXString*, bool*) override { return E_NOTIMPL; }
  HRESULT appendString(uint8_t, const CXString&, int32_t*) override { return E_NOTIMPL; }
  HRESULT insertStringAt(uint8_t, const CXString&, int32_t, int32_t*) override { return E_NOTIMPL; }
  HRESULT insertStringBeside(uint8_t, const CXString&, int32_t, StringPlacement, int32_t*) override {
    return E_NOTIMPL;
  }
  HRESULT setString(int32_t, uint8_t, const CXString&) override { return E_NOTIMPL; }
  HRESULT removeStringAt(int32_t) override { return E_NOTIMPL; }
  HRESULT removeStringByID(int32_t) override { return E_NOTIMPL; }
  HRESULT appendStringWithID(uint8_t, const CXString&, int32_t) override { return E_NOTIMPL; }
  HRESULT insertStringAtWithID(uint8_t, const CXString&, int32_t, int32_t) override { return E_NOTIMPL; }
  HRESULT insertStringBesideWithID(uint8_t, const CXString&, int32_t, StringPlacement, int32_t) override {
    return E_NOTIMPL;
  }

  std::vector<int32_t> ids{1, 2, 3};
  int reads = 0;
};

/// Otherwise an import of new entries takes a time that grows with the cube of their number.
TEST(CachedStringListTable, ReadsOnlyTheNewEntryAfterOneHasBeenAppended) {
  const OpenCatalog open;
  CInterfacePtr<IDatabase> database;
  ASSERT_OK(open.catalog->getDatabase(database.out()));
  const auto owner = makeObject<CTableLayout>(LayoutKind::kRecords, database);
  const auto list = makeObject<List>();
  const auto cached = makeObject<CCachedStringListTable>(list.get(), owner.get());
  const auto readAll = [&] {
    std::vector<int32_t> ids(list->ids.size());
    CXString text;
    for (size_t position = 0; position < ids.size(); ++position) {
      EXPECT_OK(cached->getStringAt(static_cast<int32_t>(position), 0, &ids[position], &text, nullptr));
    }
    return ids;
  };
  EXPECT_EQ(readAll(), list->ids);
  EXPECT_EQ(list->reads, 3);
  list->ids.push_back(4);
  cached->stringAdded(4, 3);
  EXPECT_EQ(readAll(), list->ids);
  EXPECT_EQ(list->reads, 4);
  list->ids.insert(list->ids.begin() + 1, 5);
  cached->stringAdded(5, 1);
  EXPECT_EQ(readAll(), list->ids);
  list->ids.erase(list->ids.begin());
  cached->stringRemoved(1);
  EXPECT_EQ(readAll(), list->ids);
  cached->close();
  owner->closeLayout();
}

}  // namespace
