// Finds the record files of a container that has lost its page maps. Their blocks follow one another without gaps and
// hold their own offsets, and the indexes of a record file note whose they are.
#pragma once

#include "engine/storage/container/header_rescue.h"

namespace storage {

/// All record files, and of the other files the `known` pages that belong to no record file.
std::optional<RescuedHeader> surveyPages(const JournaledFile& file, bool wideMaps, const CPageMaps& known);

}  // namespace storage
