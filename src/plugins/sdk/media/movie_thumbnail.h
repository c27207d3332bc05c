// The frame that stands for a movie.
#pragma once

#include "platform/media/movie.h"

/// The frame at that time, and the first for a time beyond the end. Many films begin in black: their poster serves in
/// place of a first frame that shows nothing.
media::Result<media::Picture> ThumbnailFrame(media::Movie& movie, double seconds, media::Size box);
