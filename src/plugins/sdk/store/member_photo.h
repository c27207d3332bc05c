// Tells a photo inside a file that has been edited there from another one that has got its name.
#pragma once

#include <string>
#include <string_view>

#include "base/pack/pack.h"

struct IAssetAccess;

/// When the photo was taken, and what tells its picture, for a reference to keep. Empty for what is no photo or doesn't
/// say when it was taken.
std::string photoMarkOf(IAssetAccess* member);
/// What tells its picture, whatever programs write about it. Empty for formats other than JPEG.
std::string_view pictureIn(std::string_view photoMark);
/// Whether it is another photo than the one with that mark. In doubt it has been edited, or its clock corrected.
bool isOtherPhoto(IAssetAccess* member, PackView formerMark);
