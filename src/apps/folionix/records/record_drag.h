// Records on their way through a drag within the program: their number, then the catalog ID and the record ID of each,
// then a mark of their collection, outside which catalog IDs mean nothing. Other running programs have other marks.
#pragma once

#include <span>
#include <vector>

#include "interfaces/catalog/super_collection_types.h"
#include "platform/gui/transfer.h"

gui::DataFormat recordDragFormat();
gui::DataBytes packRecords(std::span<const tRecordRec> records, uint32_t collectionID);
/// Empty when the bytes are anything else. `collectionID` may be null.
std::vector<tRecordRec> unpackRecords(std::span<const uint8_t> bytes, uint32_t* collectionID = nullptr);
