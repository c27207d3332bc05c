// The dialog "Advanced Settings": a catalog's memory and disk figures, and when it saves its changes.
#pragma once

#include <optional>

#include "base/text/cxstring.h"

struct IQorDBSettings;

/// What the dialog shows. Sizes are in kilobytes.
struct CatalogFigures {
  static std::optional<CatalogFigures> of(IQorDBSettings* settings);

  int32_t usedInTotal = 0;
  int32_t usedByCatalog = 0;
  int32_t recommended = 0;
  int32_t required = 0;
  int32_t reclaimable = 0;
  int32_t freeOnDisk = 0;
  int32_t deletedRecords = 0;
  bool savesAtOnce = false;
  bool readOnly = false;
};

/// Modal, on the main thread. OK stores the save mode, unless the catalog is read-only.
bool runPropertiesDialog(IQorDBSettings* settings);

CXString kilobytesToText(int32_t kilobytes);
