// Deep comparison of packs. The order of a list's items counts, that of a record's does not. Two null packs are equal.
#pragma once

struct IPack;

bool isSameRecordPack(IPack* a, IPack* b);
bool isSameListPack(IPack* a, IPack* b);
