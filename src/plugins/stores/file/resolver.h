// Finds where the file of a reference lies now: at its stored path, through a share, or on a medium that is mounted
// elsewhere or shows its names in another form. A photo on a removable medium is told from all others that have had or
// have the same name. Remembers for a while which servers are away.
#pragma once

#include "plugins/stores/file/reference_pack.h"

/// With `labelCheck`, a file on a disc is taken only from a disc with the stored label.
std::optional<std::string> ResolveReference(const FileReference& reference, const VolumeTable& volumes,
                                            bool labelCheck);

/// Where the file of a removable medium or a network drive should lie now. That may be mounted elsewhere than when the
/// reference was made, as on another computer, and another one in that place. Empty for files on other disks, and while
/// the medium is away.
std::string placeOnMedium(const FileReference& reference, const VolumeTable& volumes);

/// Whether this computer has the disk that held the file. That of another one may have other files at the same paths,
/// also while it is here over the network.
bool isDiskInComputer(const FileReference& reference, const VolumeTable& volumes);
/// Whether that is here, be it over the network.
bool isDiskHere(const FileReference& reference, const VolumeTable& volumes);

/// For a file that is not found: whether the user could make it appear by inserting a medium.
bool needsRemovableMedium(const FileReference& reference, const VolumeTable& volumes);
/// For a file that is not found: whether it may still lie on a disk or network folder that is not there now.
bool isDiskAway(const FileReference& reference, const VolumeTable& volumes);
