// Turns catalog files into members for a collection. A failure leaves an error that tells the user what is wrong; a
// cancel leaves none. A damaged catalog is offered repair. Main thread only.
#pragma once

#include "apps/folionix/shell/document.h"
#include "services/heap/ref.h"

class CCatalog;
class CCatalogCollection;
struct IDatabase;

namespace shell {

bool checkReadable(const CXString& path);
/// Whether another removable disk is now in the place of the one on which the catalog was last opened. Disks of one
/// make have the same name, and so have a disk and its backup.
bool isOnOtherDisk(const CXString& path);
/// If so, asks whether to open the catalog there, which may be an older copy.
bool confirmDisk(const CXString& path);
/// For a new catalog.
void noteDisk(const CXString& path);
CRefPtr<CCatalogCollection> openCatalogFile(const CXString& path);
/// Asks the user where it is to lie. `pattern`, which may be null, lends it its fields.
CRefPtr<CCatalogCollection> askAndCreateCatalog(const CCatalog* pattern);

/// The catalog that a user has without making one.
CXString defaultCatalogPath();
bool createDefaultCatalogIfMissing();

/// Null, and empty, once the catalog has closed.
CInterfacePtr<IDatabase> databaseOf(const CCatalog* catalog);
bool isServed(const CCatalog* catalog);
/// Whether the path leads to the file of the open catalog, which may have been renamed or replaced since.
bool isFileOf(const CCatalog* catalog, const CXString& path);
/// As in a Document.
CXString pathOf(const CCatalog* catalog);
Document documentOf(const CCatalog* catalog);

}  // namespace shell
