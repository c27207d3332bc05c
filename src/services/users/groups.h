// The groups of a catalog's users. The first is built in: it has the ID 0 and can be neither renamed nor removed.
#pragma once

#include "services/users/catalog_bound.h"

class CGroup final : public CatalogBound {
 public:
  CGroup() : CatalogBound("Group") {}
  bool initialize(CPictaraSession* session, CCatalog* catalog, int32_t id);

  bool getID(int32_t* id) const;
  bool getName(CXString* name) const;
  bool setName(const CXString& name);

 private:
  int32_t id_ = -1;
};

class CGroups final : public CatalogBound {
 public:
  CGroups() : CatalogBound("Groups") {}

  bool countGroup(int32_t* count) const;
  bool getGroup(int32_t index, CGroup** group) const;
  /// Names are found without regard to case, though they may differ in nothing else.
  bool getGroup(const CXString& name, CGroup** group) const;
  bool getGroupByID(int32_t id, CGroup** group) const;
  bool addGroup(const CXString& name, CGroup** group);

  /// The group's users move to the built-in group.
  bool removeGroup(int32_t index);
  bool removeGroup(const CXString& name);
  bool removeGroupByID(int32_t id);

 private:
  bool getGroupIDFromIndex(int32_t index, int32_t* id) const;
  bool getGroupIDFromName(const CXString& name, int32_t* id) const;
  bool removeGroupFromAllUsers(int32_t id);
};
