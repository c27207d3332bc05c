// The sinks for the objects of one catalog. See notify_sink.h.
#pragma once

#include "interfaces/database/db_notifications.h"
#include "interfaces/database/table_notifications.h"
#include "interfaces/notify/collection_events.h"
#include "services/sinks/notify_sink.h"

/// For a catalog or its database.
class CNotifyClosing final : public NotifySink<INotifyClosing, &INotifyClosing::hasClosed> {
 public:
  using NotifySink::NotifySink;

 private:
  // The pattern of all sinks here: the override passes its arguments unchanged to `deliver`, which
  // is told the event as a template argument. Each event is thus named in the base's list and
  // again in its override, and the two have to be kept in step.
  HRESULT hasClosed() override { return deliver<&Events::hasClosed>(); }
};

// Follows the records of a collection together with their positions in it, unlike
// CNotifyTableRecords, whose events carry only an ID.
class CNotifyCollectionRecords final
    : public NotifySink<INotifyCollectionRecords, &INotifyCollectionRecords::recordAdded,
                        &INotifyCollectionRecords::recordUpdated, &INotifyCollectionRecords::recordDeleted,
                        &INotifyCollectionRecords::collectionChanged> {
 public:
  using NotifySink::NotifySink;

 private:
  HRESULT recordAdded(int32_t id, int32_t position) override { return deliver<&Events::recordAdded>(id, position); }
  // Both positions are passed on along with `moved`, even when they are equal, so the receiver
  // decides what to make of them.
  HRESULT recordUpdated(int32_t id, int32_t from, int32_t to, bool moved) override {
    return deliver<&Events::recordUpdated>(id, from, to, moved);
  }
  HRESULT recordDeleted(int32_t id, int32_t position) override { return deliver<&Events::recordDeleted>(id, position); }
  // Carries only a count and no record IDs, so it cannot tell a receiver which records differ.
  HRESULT collectionChanged(int32_t count) override { return deliver<&Events::collectionChanged>(count); }
};

/// For a collection's records or a catalog's categories.
class CNotifyTableRecords final
    : public NotifySink<INotifyTableRecords, &INotifyTableRecords::recordAdded, &INotifyTableRecords::recordUpdated,
                        &INotifyTableRecords::recordDeleted> {
 public:
  using NotifySink::NotifySink;

 private:
  // Shares its name with an event of CNotifyCollectionRecords but has no position, so the two
  // sinks cannot stand in for each other.
  HRESULT recordAdded(int32_t id) override { return deliver<&Events::recordAdded>(id); }
  HRESULT recordUpdated(int32_t id) override { return deliver<&Events::recordUpdated>(id); }
  HRESULT recordDeleted(int32_t id) override { return deliver<&Events::recordDeleted>(id); }
};

// Reports changes to the fields themselves, not to the values that records have in them.
class CNotifyTableLayout final
    : public NotifySink<INotifyTableLayout, &INotifyTableLayout::fieldAdded, &INotifyTableLayout::fieldUpdated,
                        &INotifyTableLayout::fieldDeleted> {
 public:
  using NotifySink::NotifySink;

 private:
  HRESULT fieldAdded(int32_t field) override { return deliver<&Events::fieldAdded>(field); }
  HRESULT fieldUpdated(int32_t field) override { return deliver<&Events::fieldUpdated>(field); }
  HRESULT fieldDeleted(int32_t field) override { return deliver<&Events::fieldDeleted>(field); }
};

// Follows the category tree. The events identify categories by ID, apart from the reset, which
// carries nothing and so names no category that changed.
class CNotifyDBCategories final
    : public NotifySink<INotifyDBCategories, &INotifyDBCategories::categoryAdded,
                        &INotifyDBCategories::relatedCategoryAdded, &INotifyDBCategories::categoryDeleted,
                        &INotifyDBCategories::categoryChangedParent, &INotifyDBCategories::categoryChangedType,
                        &INotifyDBCategories::categoryChangedToRelated, &INotifyDBCategories::categoryRenamed,
                        &INotifyDBCategories::categoryTreeReset> {
 public:
  using NotifySink::NotifySink;

 private:
  // The parent comes first here and in relatedCategoryAdded, but second in categoryChangedParent.
  // The IDs have the same type, so the compiler would accept them in the wrong order.
  HRESULT categoryAdded(int32_t parentID, int32_t id, CategoryType type, const CXString& name) override {
    return deliver<&Events::categoryAdded>(parentID, id, type, name);
  }
  // Carries three IDs in a row: the parent, the original category and the new related one.
  HRESULT relatedCategoryAdded(int32_t parentID, int32_t originalID, int32_t id, const CXString& name) override {
    return deliver<&Events::relatedCategoryAdded>(parentID, originalID, id, name);
  }
  HRESULT categoryDeleted(int32_t id) override { return deliver<&Events::categoryDeleted>(id); }
  HRESULT categoryChangedParent(int32_t id, int32_t parentID) override {
    return deliver<&Events::categoryChangedParent>(id, parentID);
  }
  HRESULT categoryChangedType(int32_t id, CategoryType type) override {
    return deliver<&Events::categoryChangedType>(id, type);
  }
  // The category keeps its own ID; `originalID` is the one it is now related to.
  HRESULT categoryChangedToRelated(int32_t id, int32_t originalID) override {
    return deliver<&Events::categoryChangedToRelated>(id, originalID);
  }
  HRESULT categoryRenamed(int32_t id, const CXString& name) override {
    return deliver<&Events::categoryRenamed>(id, name);
  }
  HRESULT categoryTreeReset() override {
    // The one event here that checks the registration itself, and it reports kNotRegistered to the
    // sender before `deliver` is reached.
    if (!isRegistered()) return fail(ClassesError::kNotRegistered);
    return deliver<&Events::categoryTreeReset>();
  }
};

// Only an added string comes with a position; for a change or a removal the receiver has just the
// ID to go by.
class CNotifyStringListTable final
    : public NotifySink<INotifyStringListTable, &INotifyStringListTable::stringAdded,
                        &INotifyStringListTable::stringChanged, &INotifyStringListTable::stringRemoved> {
 public:
  using NotifySink::NotifySink;

 private:
  HRESULT stringAdded(int32_t id, int32_t position) override { return deliver<&Events::stringAdded>(id, position); }
  HRESULT stringChanged(int32_t id) override { return deliver<&Events::stringChanged>(id); }
  HRESULT stringRemoved(int32_t id) override { return deliver<&Events::stringRemoved>(id); }
};
