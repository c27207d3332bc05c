// A string list that is open on a server. It reads the whole list at once, and again after a change. Safe to call from
// any thread.
#pragma once

#include "access/tables/remote/part_proxy.h"
#include "access/tables/remote/served_strings.h"
#include "interfaces/database/string_list_table.h"
#include "interfaces/database/table_notifications.h"

class CStringListTableClient final : public remote::PartProxy<IStringListTable> {
 public:
  CStringListTableClient() : CGDBObject("StringListTableClient"), PartProxy({INotifyStringListTable::kIID}) {}

  HRESULT attachTarget(ITarget* target) override;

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

 private:
  using Strings = std::shared_ptr<const ServedStrings>;

  HRESULT handleNotice(int32_t code, IPack* notice) override;
  void dropAnswers() override { strings_.drop(); }

  /// Null when the server does not hand out the list as a whole.
  Strings strings();
  HRESULT add(int32_t code, const remote::Body& request, int32_t* id) const;

  std::atomic<bool> comesWhole_ = true;
  remote::NoticedAnswer<Strings> strings_;
};
