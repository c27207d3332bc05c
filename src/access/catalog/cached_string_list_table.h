// A string list of a table layout, with the strings that were read kept in memory. The list's notifications keep them
// current and go on to the layout. Safe to call from any thread. Other interfaces are those of the list behind it.
//
// The list holds the cache as a listener, so it lives until the list closes or `close` is called.
#pragma once

#include <map>
#include <mutex>
#include <unordered_map>

#include "base/text/cxstring.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/database/table_notifications.h"
#include "interfaces/notify/update_source.h"
#include "platform/com/com_object.h"

class CTableLayout;

struct ICachedStringListTable : IUnknown {
  static constexpr IID kIID = "A724A0A1-A599-11D2-A759-0000C000CDD3"_guid;

  virtual HRESULT close() = 0;
};

class CCachedStringListTable final
    : public ComObject<IStringListTable, INotifyClosing, ICachedStringListTable, INotifyStringListTable> {
 public:
  /// The owner is not counted: it closes the cache before it goes.
  CCachedStringListTable(IStringListTable* table, CTableLayout* owner) : table_(table), owner_(owner) {}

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
  HRESULT getTableName(CXString* name) override;
  HRESULT appendStringWithID(uint8_t language, const CXString& text, int32_t id) override;
  HRESULT insertStringAtWithID(uint8_t language, const CXString& text, int32_t position, int32_t id) override;
  HRESULT insertStringBesideWithID(uint8_t language, const CXString& text, int32_t neighbourID,
                                   StringPlacement placement, int32_t id) override;

  HRESULT hasClosed() override { return close(); }
  HRESULT close() override;

  HRESULT stringAdded(int32_t id, int32_t position) override { return forget(id, position); }
  HRESULT stringChanged(int32_t id) override { return forget(id, kNoneMoved); }
  HRESULT stringRemoved(int32_t id) override { return forget(id, 0); }

 private:
  struct CCacheEntry {
    int32_t id = 0;
    uint8_t language = 0;
    CXString text;
    bool exact = false;
  };
  static constexpr int32_t kNoneMoved = INT32_MAX;

  HRESULT forwardQuery(const IID& iid, void** object) override;

  /// The list, listened to from the first call on. Null, with the reason reported, when it cannot be used.
  CInterfacePtr<IStringListTable> started();
  bool listenTo(IStringListTable* table);
  void stopListeningTo(IStringListTable* table);
  template <class... Parameters, class... Arguments>
  HRESULT forward(HRESULT (IStringListTable::*operation)(Parameters...), const Arguments&... arguments);

  std::optional<CCacheEntry> entryAt(IStringListTable* table, int32_t position, uint8_t language);
  std::optional<CCacheEntry> entryWithID(IStringListTable* table, int32_t id, uint8_t language);
  void fillOnce(IStringListTable* table, uint8_t language);
  static HRESULT handOut(const std::optional<CCacheEntry>& entry, int32_t* id, CXString* text, bool* exact);
  /// Most entries come at the end, and a long import must not read the others again for each.
  HRESULT forget(int32_t id, int32_t firstMoved);
  /// Needs the lock. Empty when the owner is going.
  CInterfacePtr<CTableLayout> holdOwner() const;

  /// Never held during a call to the list, whose notifications come while it holds the catalog.
  std::mutex lock_;
  CInterfacePtr<IStringListTable> table_;
  CTableLayout* owner_;
  CXString name_;
  bool started_ = false;
  bool closed_ = false;
  bool filled_ = false;
  uint64_t changes_ = 0;  ///< What was read while this moved on is not kept.
  std::unordered_map<int32_t, CCacheEntry> entries_;
  std::map<int32_t, int32_t> idsByPosition_;
};
