#pragma once

#include <cstdint>

class CAsset;
class COrvidPackage;
class CXString;

/// A preview of the asset as a thumbnail with plain pixels, made as the asset handling set says. No side is longer than
/// `size`, in which 0 is no limit.
bool createPixmapFromAsset(CAsset* asset, const CXString& handlingSet, uint32_t size, uint32_t rotation,
                           COrvidPackage** result);
