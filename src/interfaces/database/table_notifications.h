// What tables tell the listeners of their IUpdateSource, on the thread that made the change. Results are ignored, and
// records and packs are lent for the call only.
//
// Additions and updates of records are told after the writer's access has ended; deletions and changes of the layout
// while it still holds it.
#pragma once

#include "interfaces/notify/update_source.h"

struct IPack;
struct IRecord;

struct INotifyTableRecords : IUnknown {
  static constexpr IID kIID = "51EA3C41-8508-11D2-A746-0000C000CDD3"_guid;

  virtual HRESULT recordAdded(int32_t id) = 0;
  virtual HRESULT recordUpdated(int32_t id) = 0;
  virtual HRESULT recordDeleted(int32_t id) = 0;
};

/// Follows INotifyTableRecords. `changes` holds, for each field, the record's old and new position in its index.
struct INotifyTableRecordsInternal : IUnknown {
  static constexpr IID kIID = "5570F191-CCB7-11D2-A766-0000C000CDD3"_guid;

  virtual HRESULT recordAdded(int32_t id, IRecord* record, IPack* changes) = 0;
  virtual HRESULT recordUpdated(int32_t id, IRecord* before, IRecord* after, IPack* changes) = 0;
  virtual HRESULT recordDeleted(int32_t id, IRecord* record, IPack* changes) = 0;
};

/// The course of a rebuild of all indexes. One that fails has no end.
struct INotifyTableRecordsInternal2 : IUnknown {
  static constexpr IID kIID = "E3D7D770-690E-11D4-A001-0080AD783050"_guid;

  virtual HRESULT reindexBegin() = 0;
  virtual HRESULT reindexEnd() = 0;
  virtual HRESULT recordReindexed(int32_t id, IRecord* record) = 0;
};

struct INotifyTableLayout : IUnknown {
  static constexpr IID kIID = "37366210-8DBC-11D2-9C8E-0080C78984A7"_guid;

  virtual HRESULT fieldAdded(int32_t field) = 0;
  virtual HRESULT fieldUpdated(int32_t field) = 0;
  virtual HRESULT fieldDeleted(int32_t field) = 0;
};

struct INotifyStringListTable : IUnknown {
  static constexpr IID kIID = "C61DAB51-AB0A-11D2-A75D-0000C000CDD3"_guid;

  virtual HRESULT stringAdded(int32_t id, int32_t position) = 0;
  virtual HRESULT stringChanged(int32_t id) = 0;
  virtual HRESULT stringRemoved(int32_t id) = 0;
};
