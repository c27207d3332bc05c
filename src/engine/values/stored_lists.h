// The pseudo-fields of a record that hold lists: its categories, its triggers and its permissions.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "platform/com/interface_ptr.h"

struct IPack;
struct IRecord;

/// The trigger or permission list: an empty pack when the record has none, and null when it cannot be read.
CInterfacePtr<IPack> readStoredList(IRecord* record, int32_t pseudoField);
/// An empty list removes the pseudo-field.
bool writeStoredList(IRecord* record, int32_t pseudoField, IPack* list);

/// The IDs of the record's categories, in no particular order.
std::optional<std::vector<int32_t>> ReadRecordIDListField(IRecord* record);
bool WriteRecordIDListField(IRecord* record, std::span<const int32_t> categories);

/// The category under which records of another one are stored.
using AssignedCategory = std::function<int32_t(int32_t)>;

/// Replaces the record's categories by those under which it is to be stored.
bool storeUnderAssigned(IRecord* record, const AssignedCategory& assigned);

/// Where the changes say which categories they started from, makes them the same additions to and removals from the
/// stored ones. `added` receives the former.
bool rebaseCategories(IRecord* stored, IRecord* changes, const AssignedCategory& assigned, std::vector<int32_t>* added);
