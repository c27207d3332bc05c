// Tells a file that has been edited from another one that has taken its place.
#pragma once

#include <string>

namespace cataloging {

/// Whether the two files are different photos, and not one that has been edited. Scans and many movies don't tell when
/// they were made. In doubt they are different, so that none is lost.
bool showAnother(const std::string& source, const std::string& copy, bool isSameFile);

}  // namespace cataloging
