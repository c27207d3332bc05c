// Computes where a dialog's items lie and how large its window is, from their nesting, their measured texts and the
// metrics `dm`. Main thread only.
#pragma once

#include <span>

#include "ui/dialogs/dialog_item.h"

namespace dialogs {

void layOut(DialogDescription& dialog);

/// Where the item's control lies in the window, or in its tab page.
gui::Rect controlFrameOf(const tDialogItemRec& item);

using Items = std::span<tDialogItemRec>;

/// The items below `items[index]`, to any depth.
Items subItemsOf(Items items, size_t index);

// The passes that follow the first placing, in the order in which they run.

void ResizeItems(Items run, bool horizontal, int32_t width);
/// Answers by how much the dialog grows.
int32_t Apply_YX_Refs(DialogDescription& dialog);
void ExpandGroupItems(const tDialogItemRec& container, Items subItems);
void ApplyGlue(Items items);
void ApplySpecialAlignments(DialogDescription& dialog);

}  // namespace dialogs
