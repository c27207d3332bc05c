// Queries from packs that may come from a peer.
#pragma once

#include "interfaces/values/query.h"
#include "platform/com/interface_ptr.h"

struct IPack;

/// False, with an error, for no pack and for one so deep that loading or evaluating it could overflow the stack.
bool checkQueryNesting(IPack* pack);

/// A complex query of a list, else a plain one; empty on failure.
CInterfacePtr<IQuery> loadQuery(IPack* pack);
