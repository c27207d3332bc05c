// Where a record waits for its own file when another one has taken that one's place: inside the other one, where no new
// file can ever lie and pass for it.
#pragma once

#include <string>

std::string waitingPlace(const std::string& path);

/// Where the file of a record that waits there has lain. Any other path stays as it is.
std::string placeOfWaiting(const std::string& path);
