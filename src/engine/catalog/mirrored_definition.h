// Makes a table of a mirror copy follow the definition of its original. The caller holds write access.
#pragma once

#include "base/pack/pack_view.h"
#include "base/text/cxstring.h"

class CCommonDatabase;

bool applyMirroredDefinition(CCommonDatabase& catalog, const CXString& table, PackView definition);
