// Records on their way through a drag within the program: their number, then the catalog ID and the record ID of each.
#pragma once

#include <span>
#include <vector>

#include "interfaces/catalog/super_collection_types.h"
#include "platform/gui/transfer.h"

gui::DataFormat recordDragFormat();
gui::DataBytes packRecords(std::span<const tRecordRec> records);
/// Empty when the bytes are anything else.
std::vector<tRecordRec> unpackRecords(std::span<const uint8_t> bytes);
