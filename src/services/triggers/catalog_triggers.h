// The checkers of the four catalog events. Each lives for one event, borrows what it is given, and builds the event's
// description once, for the first trigger that matches. No trigger matches in a mirror copy.
#pragma once

#include <optional>

#include "services/triggers/trigger_list.h"

struct IDatabase;
struct ITable;

/// The items of an event's description.
namespace trigger_event_key {
inline constexpr FourCC kCatalog = "Ctlg"_fcc;
inline constexpr FourCC kTable = "Tabl"_fcc;
inline constexpr FourCC kNewValues = "nRec"_fcc;
inline constexpr FourCC kOldValues = "oRec"_fcc;
inline constexpr FourCC kDeletedValues = "Reco"_fcc;
inline constexpr FourCC kFieldType = "FTyp"_fcc;
inline constexpr FourCC kFieldNames = "FNam"_fcc;
inline constexpr FourCC kRecordID = "rcID"_fcc;
inline constexpr FourCC kRecordName = "RNam"_fcc;
inline constexpr FourCC kCategoryID = "ctID"_fcc;
inline constexpr FourCC kCategoryName = "CNam"_fcc;
inline constexpr FourCC kCategoryPath = "CPth"_fcc;
}  // namespace trigger_event_key

/// The record or category that an event concerns. Its values are null before it is added and after it is deleted.
struct TriggerSubject {
  IDatabase* catalog;
  ITable* table;
  int32_t recordID;
  IPack* before;
  IPack* after;

  CXString tableName() const;
};

class CCatalogSettingsChangedTrigger final : public CTriggerConditionChecker {
 public:
  explicit CCatalogSettingsChangedTrigger(IDatabase* catalog) : catalog_(catalog) {}
  CInterfacePtr<IPack> check(TriggerEvent event, IPack* conditionData) override;

 private:
  IDatabase* catalog_;
  CInterfacePtr<IPack> description_;
};

class CRecordAddedTrigger final : public CTriggerConditionChecker {
 public:
  explicit CRecordAddedTrigger(const TriggerSubject& subject) : subject_(subject) {}
  CInterfacePtr<IPack> check(TriggerEvent event, IPack* conditionData) override;

 private:
  TriggerSubject subject_;
  CInterfacePtr<IPack> description_;
};

class CRecordDeletedTrigger final : public CTriggerConditionChecker {
 public:
  explicit CRecordDeletedTrigger(const TriggerSubject& subject) : subject_(subject) {}
  CInterfacePtr<IPack> check(TriggerEvent event, IPack* conditionData) override;

 private:
  TriggerSubject subject_;
  CInterfacePtr<IPack> description_;
};

class CFieldValueChangedTrigger final : public CTriggerConditionChecker {
 public:
  explicit CFieldValueChangedTrigger(const TriggerSubject& subject) : subject_(subject) {}
  CInterfacePtr<IPack> check(TriggerEvent event, IPack* conditionData) override;

 private:
  std::optional<int32_t> changedField(IPack* conditionData) const;

  TriggerSubject subject_;
  CInterfacePtr<IPack> description_;
  int32_t describedField_ = 0;
};
