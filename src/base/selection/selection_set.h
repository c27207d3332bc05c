// Selection sets: one bit for each element of a row, most significant first, in a memory handle. The caller keeps the
// number of elements. Bits outside the set read as clear and cannot be changed. They take no lock.
#pragma once

#include "base/memory/handle.h"

bool oseNew(Handle* set);
void oseDispose(Handle set);

void oseSetSelection(bool selected, int32_t first, int32_t count, Handle set);
void oseSelectAll(Handle set, bool selected);
bool oseIsSelected(int32_t element, ConstHandle set);
int32_t oseCountSelected(ConstHandle set, int32_t elementCount);

/// Moves `element`, which starts as -1, on to the next selected one, or to `elementCount` when there is none. A start
/// behind which no element can follow is left alone.
bool oseGetNextSelect(int32_t* element, int32_t elementCount, ConstHandle set);

/// Inserts unselected elements. False when memory runs out.
bool oseAddElems(int32_t count, int32_t position, Handle set);
void oseDeleteAllElems(Handle set);
void oseDeleteElem(int32_t element, int32_t elementCount, Handle set);
void oseMoveElem(int32_t from, int32_t to, int32_t elementCount, Handle set);
