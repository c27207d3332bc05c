// Changes to a record's thumbnail. Nothing here saves the record.
#pragma once

#include <cstdint>

struct SelectedRecord;

/// Any number of quarter turns as one from 0 to 3.
constexpr int32_t normalizedTurns(int32_t quarterTurns) { return (quarterTurns % 4 + 4) % 4; }

/// The quarter turns by which the user has rotated the thumbnail away from the asset.
int32_t thumbnailRotationOf(const SelectedRecord& record);

/// Rotates clockwise, then flips.
bool transformThumbnail(const SelectedRecord& record, int32_t quarterTurns, bool flipHorizontal = false,
                        bool flipVertical = false);

/// Rotates clockwise, and notes it, so that previews follow and updates do it again.
bool rotateThumbnail(const SelectedRecord& record, int32_t quarterTurns);

bool optimizeThumbnail(const SelectedRecord& record);
