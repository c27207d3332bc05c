#pragma once

struct IProgress;
struct ISuperCollection;

/// Merges the sorted catalogs of `collection` step by step. A cancel is no failure, and leaves the items as they were.
/// `progress` and `cancelled` may be null.
bool driveSuperCollectionMerge(IProgress* progress, ISuperCollection* collection, bool* cancelled);
