// Tells a file that has been edited from another one that has taken its place.
#pragma once

#include <string>

struct IPixmap;

namespace cataloging {

/// Whether both photos tell when they were taken, and neither is an edited version of the other one, or the same with a
/// corrected clock.
bool areOtherPhotos(const std::string& path, const std::string& otherPath);

/// Whether the two files are different photos, and not one that has been edited. Scans and many movies don't tell when
/// they were made. In doubt they are different, so that none is lost.
bool showAnother(const std::string& source, const std::string& copy, bool isSameFile);

/// Whether both thumbnails are of one picture, however it is turned. An edited one differs.
bool lookAlike(IPixmap* thumbnail, IPixmap* other);

/// How much they differ in all, to tell which of some pictures that look alike is the other one's.
int differenceOf(IPixmap* thumbnail, IPixmap* other);

}  // namespace cataloging
