// A store's own slot in the media references of version-4 catalogs.
#pragma once

#include <span>

#include "base/pack/pack.h"
#include "base/text/cxstring.h"

/// In stored byte order; none when a name does not fit. The folders run from the volume's root down, and `data` is the
/// reference itself.
Pack makeMediaRefSlot(const CXString& volume, std::span<const CXString> folders, const CXString& file, PackView data);
/// The reference that the slot holds.
Pack mediaRefSlotData(ConstHandle slot);
