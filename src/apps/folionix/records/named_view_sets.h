// View sets as windows remember them, by their names. An unknown name stands for the default set. These answer null,
// without an error, when there are none.
#pragma once

#include "services/sets/view_sets.h"

CRefPtr<CRecordViewSet> recordViewSetNamed(CPictaraSession* session, const CXString& name);
CRefPtr<CCategoryViewSet> categoryViewSetNamed(CPictaraSession* session, const CXString& name);
