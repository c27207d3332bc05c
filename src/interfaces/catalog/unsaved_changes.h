// What an asset tag tells of the values that wait to be saved.
#pragma once

#include <span>

#include "interfaces/database/guarded_changes.h"
#include "platform/com/unknown.h"

struct IRecord;

struct IUnsavedChanges : IUnknown {
  static constexpr IID kIID = "1F809BFA-314A-4A7D-AB56-C9B3A38544E7"_guid;

  virtual bool hasChanges() = 0;
  /// From now on a save stores nothing, and fails with `SaveError::kChangedByOthers`, when it would replace a value of
  /// these fields that others have stored since the asset tag was loaded, which must have been with all its fields.
  /// Older servers store it as ever.
  virtual HRESULT guardFields(std::span<const GUID> fields) = 0;
  /// As loaded, or as saved since.
  virtual IRecord* storedValues() = 0;
  /// Gives up the changes, and goes on with these values.
  virtual HRESULT startAnew(IRecord* stored) = 0;
  /// Keeps the changes, and has these values, which others have stored since, beneath them. A tag that waits to save a
  /// guarded field stays as it is.
  virtual HRESULT follow(IRecord* stored) = 0;
};
