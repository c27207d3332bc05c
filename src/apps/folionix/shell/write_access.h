// Who may change a catalog. One that has a password for changes stays locked until the user first edits it and gives
// the password, which then holds while the catalog is open. Main thread only.
#pragma once

#include <span>

#include "interfaces/catalog/super_collection_types.h"

class CPictaraSession;
class CXString;
struct IAssetTagSuperCollection;
struct ICatalog;

namespace shell {

/// Whether the user may make such a change there now: `permission` is a name of permission_names.h. Null allows none.
bool allowsNow(CPictaraSession* session, ICatalog* catalog, const CXString& permission);
/// The same, or once the user has given the password.
bool allows(CPictaraSession* session, ICatalog* catalog, const CXString& permission);
/// Whether that is so for any change of records or categories.
bool isEditable(CPictaraSession* session, ICatalog* catalog);

/// Called before a change that the user asks for. Asks for the password of a locked catalog. False, with an error that
/// nobody gets to see, when the user doesn't give it.
bool unlockForEditing(ICatalog* catalog);
/// For the catalogs of these records.
bool unlockForEditing(IAssetTagSuperCollection& collection, std::span<const tRecordRec> records);

}  // namespace shell
