// The drawing in an Illustrator file: a small dialect of PostScript, in which operands are followed by an operator of
// one or two letters. Drawing is an approximation for thumbnails. Nothing is reported.
#pragma once

#include "plugins/sdk/canvas/canvas.h"
#include "plugins/sdk/postscript/ps_data.h"

/// Fits the drawing into the area. False when the file is not Illustrator's, or nothing was drawn.
bool RenderIllustrator(CPSData& reader, tCanvas& canvas, const gui::Rect& area);

/// The texts of the drawing, the largest first; at most `limit` bytes.
std::string ExtractIllustratorText(CPSData& reader, size_t limit);
