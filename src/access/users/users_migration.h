// The migration of a server's users catalog, whose records are the users and whose categories are the roles with their
// permissions. No state; failures are left in the thread's error state.
#pragma once

class CServerPlugIns;
struct IDatabase;

/// As `migrateCatalog`, but a damaged catalog is repaired first. On every open it also adds what a log-on needs, such
/// as a provider value for each module of `plugIns` that is a directory of users.
bool migrateUsersCatalog(IDatabase* database, const CServerPlugIns& plugIns);
