#pragma once

#include <span>

#include "interfaces/catalog/super_collection_types.h"

struct IAssetTagSuperCollection;

/// For whoever is about to read these records one by one, with all their values: those of a server come in one go.
void readRecordsAhead(IAssetTagSuperCollection* collection, std::span<const tRecordRec> records);
