// A string list, which lives wholly in its definition in the master table. Safe to call from any thread: a change takes
// write access from reading the list to storing it, and tells the listeners afterwards.
#pragma once

#include "engine/tables/abstract_table.h"
#include "interfaces/database/string_list_table.h"

class CStringListTable final : public ComDerived<CAbstractTable, IStringListTable, IStringListTable2> {
 public:
  explicit CStringListTable(const TableContext& context);

  HRESULT countStrings(int32_t* count) override;
  HRESULT getStringAt(int32_t position, uint8_t language, int32_t* id, CXString* text, bool* exact) override;
  HRESULT getStringByID(int32_t id, uint8_t language, CXString* text, bool* exact) override;
  HRESULT appendString(uint8_t language, const CXString& text, int32_t* id) override;
  HRESULT insertStringAt(uint8_t language, const CXString& text, int32_t position, int32_t* id) override;
  HRESULT insertStringBeside(uint8_t language, const CXString& text, int32_t neighbourID, StringPlacement placement,
                             int32_t* id) override;
  HRESULT setString(int32_t id, uint8_t language, const CXString& text) override;
  HRESULT removeStringAt(int32_t position) override;
  HRESULT removeStringByID(int32_t id) override;
  HRESULT getTableName(CXString* name) override { return getName(name); }
  HRESULT appendStringWithID(uint8_t language, const CXString& text, int32_t id) override;
  HRESULT insertStringAtWithID(uint8_t language, const CXString& text, int32_t position, int32_t id) override;
  HRESULT insertStringBesideWithID(uint8_t language, const CXString& text, int32_t neighbourID,
                                   StringPlacement placement, int32_t id) override;
  HRESULT getAllStrings(IPack** strings) override;

  HRESULT countRecords(int32_t* count) override { return countStrings(count); }
  /// The strings are the layout, so copying and checking the records only moves the progress on.
  HRESULT copyLayoutFrom(IUnknown* source) override;
  HRESULT copyRecordsFrom(IUnknown* source, IProgress* progress, bool* cancelled) override;
  HRESULT checkRecordFile(IProgress* progress, bool* cancelled) override;

  /// Finds a position in the stored list, or reports why there is none.
  using Locator = std::function<std::optional<int32_t>(IPack* list)>;

 private:
  static constexpr int32_t kNewID = -1;

  CInterfacePtr<IPack> readList() const;
  bool storeList(IPack* list);
  std::optional<int32_t> assignID(IPack* list, int32_t wantedID);
  HRESULT getString(const Locator& locate, uint8_t language, int32_t* id, CXString* text, bool* exact) const;
  HRESULT addString(const Locator& locate, uint8_t language, const CXString& text, int32_t wantedID, int32_t* id);
  HRESULT removeString(const Locator& locate);
};
