// The part of a tag file that says which records of which catalogs describe its asset. No state.
#pragma once

#include "base/pack/pack.h"

/// A list with a record for each catalog. Only a pack that has this item is a tag file.
inline constexpr FourCC kCatalogEntriesKey = "CMet"_fcc;

/// A copy of the tag file's pack that does or does not list the record, and keeps everything else in its place.
Pack withRecordListed(PackView tags, ByteSpan catalog, int32_t recordID, bool listed);
