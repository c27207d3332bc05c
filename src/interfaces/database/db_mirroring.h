// How a mirror handler reads a catalog, applies its changes to a copy, and rebuilds it. It may use its own threads.
// A record's `data` is the pack of its values, keyed by field ID.
#pragma once

#include <cstdint>

#include "platform/com/unknown.h"

class CXString;
struct IPack;

/// What a mirrored entry is. These are also the phases of a rebuild.
enum class MirrorEntryKind : int32_t { kNone = -1, kTableDefinition = 0, kSettings = 1, kRecord = 2 };

/// Offered for the time of one rebuild. What does not fit the current phase is accepted and ignored.
struct IDBRebuild : IUnknown {
  static constexpr IID kIID = "6B0ECCF2-D240-4030-8D5D-1B1B4133A1F0"_guid;

  /// `table` and `count` are for the records of one table.
  virtual HRESULT beginRebuildPhase(MirrorEntryKind phase, const CXString& table, int32_t count) = 0;
  virtual HRESULT addRebuildRecord(int32_t id, IPack* data) = 0;
  virtual HRESULT putRebuildData(const CXString& name, IPack* entry) = 0;
  virtual HRESULT endRebuildPhase() = 0;
};

struct IDBMirroring2 : IUnknown {
  static constexpr IID kIID = "B69D8819-8680-4780-BF37-A5CB8F39C578"_guid;

  /// A mirror copy is read-only until it is reset, which makes it an ordinary catalog.
  virtual HRESULT isMirrorResetPending(bool* pending) = 0;
  virtual HRESULT resetMirrorSettings() = 0;
  /// Empties the catalog, for a full transfer that lasts until the end.
  virtual HRESULT beginMirrorReload() = 0;
  virtual HRESULT endMirrorReload() = 0;

  virtual HRESULT applyAddedRecord(const CXString& table, int32_t id, IPack* data) = 0;
  /// A new table definition or settings record.
  virtual HRESULT applySettings(MirrorEntryKind kind, const CXString& name, IPack* entry) = 0;
  virtual HRESULT applyChangedRecord(const CXString& table, int32_t id, IPack* data) = 0;
  /// A changed table definition or settings record.
  virtual HRESULT applyStructureChange(MirrorEntryKind kind, const CXString& name, IPack* entry) = 0;
  virtual HRESULT applyDeletedRecord(const CXString& table, int32_t id) = 0;
  /// Only a table definition can be deleted; any other kind keeps the table.
  virtual HRESULT applyTableDeletion(MirrorEntryKind kind, const CXString& table) = 0;

  virtual HRESULT getRecordCount(const CXString& table, int32_t* count) = 0;
  virtual HRESULT getSettingsCount(MirrorEntryKind kind, int32_t* count) = 0;
  /// `id` may be null.
  virtual HRESULT readRecordAt(const CXString& table, int32_t position, int32_t* id, IPack** data) = 0;
  /// The entry has its name under 'RcNm'.
  virtual HRESULT readSettingsAt(MirrorEntryKind kind, int32_t index, IPack** entry) = 0;
};
