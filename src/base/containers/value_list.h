// Lists of 32-bit values, such as ids, in a memory handle; `handleItems<int32_t>(list)` reads one in place. Null counts
// as empty. Pointers do not fit: keep those in a `CListOf`. Callbacks must not change the list.
#pragma once

#include "base/memory/handle.h"

bool uplNewList(Handle* list);
void uplDisposeList(Handle list);
int32_t uplListSize(ConstHandle list);

/// A bad index gives false and no error.
bool uplInsertInList(Handle list, int32_t value, int32_t index);
bool uplAppendToList(Handle list, int32_t value);
bool uplDeleteFromList(Handle list, int32_t index);
bool uplDeleteThis(Handle list, int32_t value);
void uplDeleteAll(Handle list);

/// 0 for a bad index.
int32_t uplGetFromList(ConstHandle list, int32_t index);
void uplPutInList(Handle list, int32_t index, int32_t value);

/// -1 when absent.
int32_t uplGetIndex(ConstHandle list, int32_t value);

using ValueListCallback = bool (*)(int32_t value, void* context);

/// The first value that `matches`; 0 when none does.
int32_t uplFindInList(ConstHandle list, bool backwards, ValueListCallback matches, void* context);

/// Both answer what the last call answered; true when there was none.
bool uplFor(ConstHandle list, bool backwards, int32_t first, int32_t last, ValueListCallback function, void* context);
bool uplForEach(ConstHandle list, bool backwards, ValueListCallback function, void* context);

/// True when the predicate held for all values, or for none.
bool uplDoWhile(ConstHandle list, bool backwards, ValueListCallback predicate, void* context);
bool uplDoUntil(ConstHandle list, bool backwards, ValueListCallback predicate, void* context);
