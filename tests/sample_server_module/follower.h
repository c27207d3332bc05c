// What a test hands a sample watcher, so as to decide on the changes of a table and to hear of them.
#pragma once

#include <functional>
#include <string>

#include "base/error/error.h"
#include "base/text/system_string.h"
#include "base/values/value_objects.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/plugins/table_transaction.h"
#include "platform/com/com_object.h"

/// Takes over the text that `get` hands out; "-" for none.
inline std::string textFrom(const std::function<HRESULT(char16_t**)>& get) {
  const ErrorSilencer silence;
  char16_t* text = nullptr;
  get(&text);
  return text ? CXString(UStringPtr(text).get()).toUtf8() : "-";
}

inline std::string textOf(ITableRecord* record, int32_t field = record_field_id::kRecordName) {
  return textFrom([&](char16_t** text) { return record->getString(field, text); });
}

inline CInterfacePtr<IRecord> named(const CXString& name) {
  const auto record = newRecord();
  record->putString(record_field_id::kRecordName, name);
  return record;
}

/// Writes down what it is asked and told, and gives `answer` to all of it.
class Follower final : public ComObject<ITableTransaction> {
 public:
  std::string take() { return std::exchange(log_, {}); }

  HRESULT answer = S_OK;
  std::function<void(ITableRecord*)> onQuestion = [](ITableRecord*) {};
  std::function<void()> onNotice = [] {};

  HRESULT canAddRecord(ITableRecord* record) override { return ask("add " + textOf(record), record); }
  HRESULT canUpdateRecord(int32_t id, ITableRecord* values) override {
    return ask("update " + std::to_string(id) + " " + textOf(values), values);
  }
  HRESULT canDeleteRecord(int32_t id) override { return ask("delete " + std::to_string(id)); }
  HRESULT canAddField(const char16_t* name, BaseType type) override {
    return ask("add field " + CXString(name).toUtf8() + " " + std::to_string(static_cast<int>(type)));
  }
  HRESULT canModifyField(int32_t) override { return ask("modify field"); }
  HRESULT canDeleteField(int32_t) override { return ask("delete field"); }

  HRESULT recordAdded(int32_t, ITableRecord* record) override { return hear("added " + textOf(record)); }
  HRESULT recordUpdated(int32_t, ITableRecord* before, ITableRecord* after) override {
    return hear(textOf(before) + " became " + textOf(after));
  }
  HRESULT recordDeleted(int32_t, ITableRecord* record) override { return hear("deleted " + textOf(record)); }
  HRESULT rebuildStarted() override { return hear("rebuilding"); }
  HRESULT rebuildFinished() override { return hear("rebuilt"); }
  HRESULT recordRebuilt(int32_t, ITableRecord* record) override { return hear(textOf(record)); }
  HRESULT fieldAdded(int32_t) override { return hear("field added"); }
  HRESULT fieldUpdated(int32_t) override { return hear("field updated"); }
  HRESULT fieldDeleted(int32_t) override { return hear("field deleted"); }

 private:
  HRESULT ask(const std::string& question, ITableRecord* record = nullptr) {
    log_ += question + "? ";
    if (record) onQuestion(record);
    return answer;
  }
  HRESULT hear(const std::string& notice) {
    log_ += notice + ". ";
    std::exchange(onNotice, [] {})();
    return answer;
  }

  std::string log_;
};
