// The fields of a users catalog's records, as they were at one moment. Never changes, so threads may share one.
#pragma once

#include <memory>

#include "access/layout/field_table.h"
#include "base/pack/pack.h"
#include "interfaces/users/users_catalog.h"

class UserFields {
 public:
  /// Null, with an error, also for a catalog without the provider field.
  static std::shared_ptr<const UserFields> load(IDatabase* users);

  /// Pictures, sounds and raw data are never shown to clients.
  static bool isExposed(const FieldDescription& field);

  const FieldTable& table() const { return table_; }
  /// In table order, only those with a GUID.
  const std::vector<FieldDescription>& all() const { return fields_; }
  /// Null when the catalog lacks the field.
  const FieldDescription* find(const GUID& guid) const;
  std::optional<int32_t> idOf(const GUID& guid) const;

  /// The exposed fields, for reading users' records.
  const std::vector<int32_t>& exposedIDs() const { return exposedIDs_; }
  /// Their definitions as clients get them: a list, and a record keyed 1, 2, 3 ... in the same order.
  PackView definitionList() const { return definitionList_; }
  PackView definitionRecord() const { return definitionRecord_; }

  /// A provider that nobody is when the value is unknown.
  CLSID providerOf(int32_t valueID) const;

 private:
  bool readProviders();
  bool describeExposed();

  FieldTable table_;
  std::vector<FieldDescription> fields_;
  std::vector<int32_t> exposedIDs_;
  Pack definitionList_;
  Pack definitionRecord_;
  std::vector<LogOnProvider> providers_;
};

/// As `user_context_key` says; nothing on failure. Reads the field's value list afresh.
std::optional<Pack> packFieldDefinition(IDatabase* users, const FieldDescription& field);

/// The user's values for these definitions, under the same keys. Nothing on failure.
std::optional<Pack> getUserFieldValuesByDefinition(const UserFields& fields, IRecord* user, PackView definitions);
