// Deep comparison of packs. The order of a list's items counts, that of a record's does not. Two null packs are equal.
#pragma once

class PackView;
struct IPack;

bool isSamePack(PackView a, PackView b);
bool isSameRecordPack(IPack* a, IPack* b);
bool isSameListPack(IPack* a, IPack* b);
