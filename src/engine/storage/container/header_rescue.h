// Finds out what a damaged header area said: from the rest of it, from its copy and from the pages that it describes.
#pragma once

#include <functional>

#include "engine/storage/container/page_maps.h"
#include "engine/storage/io/journaled_file.h"

namespace storage {

struct RescuedHeader {
  CPageMaps::Format format;
  uint32_t headerPages = 0;
  CPageMaps maps;
};

/// Makes page maps from the content of the pages alone; nothing when that cannot be recognised. `known` are maps that
/// may be wrong or out of date, for the pages whose content does not tell.
using PageSurvey =
    std::function<std::optional<RescuedHeader>(const JournaledFile& file, bool wideMaps, const CPageMaps& known)>;

/// A quick look at a file that doesn't begin as a container: the format of the list of its pages, if it has one that is
/// whole. Hardly any other file could.
std::optional<CPageMaps::Format> findPageList(const JournaledFile& file);

/// Nothing when the file shows no trace of being a container.
std::optional<RescuedHeader> rescueHeader(const JournaledFile& file, const PageSurvey& survey);

}  // namespace storage
