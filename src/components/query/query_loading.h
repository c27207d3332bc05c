// Queries from packs that may come from a peer.
#pragma once

#include "interfaces/values/query.h"
#include "platform/com/interface_ptr.h"

struct IPack;

/// False, with an error, for a pack that is missing, cut short, or so deep that evaluating it could overflow the stack.
bool checkQueryPack(IPack* pack);

/// A complex query of a list, else a plain one; empty on failure.
CInterfacePtr<IQuery> loadQuery(IPack* pack);
