#include "java/peers.h"
#include "model/session/pictara_session.h"
#include "services/users/groups.h"

namespace {

template <class Key>
bool getGroup(CGroups& groups, const Key& key, CGroup** group) {
  return groups.getGroup(key, group);
}
template <class Key>
bool removeGroup(CGroups& groups, const Key& key) {
  return groups.removeGroup(key);
}

using Groups = java::Groups;
constexpr JavaMethod kGroupsNatives[] = {
    {Groups::finalizeNative, finalizeNative},
    {Groups::getPictaraSession, native<getInheritedSession<CGroups>>()},
    {Groups::countGroups, native<&CGroups::countGroup>()},
    {Groups::getGroup, native<getGroup<int32_t>>()},
    {Groups::getGroup1, native<getGroup<CXString>>()},
    {Groups::getGroupByID, native<&CGroups::getGroupByID>()},
    {Groups::addGroup, native<&CGroups::addGroup>()},
    {Groups::removeGroup, native<removeGroup<int32_t>>()},
    {Groups::removeGroup1, native<removeGroup<CXString>>()},
    {Groups::removeGroupByID, native<&CGroups::removeGroupByID>()},
};

using Group = java::Group;
constexpr JavaMethod kGroupNatives[] = {
    {Group::finalizeNative, finalizeNative},      {Group::getPictaraSession, native<getInheritedSession<CGroup>>()},
    {Group::getID, native<&CGroup::getID>()},     {Group::getName, native<&CGroup::getName>()},
    {Group::setName, native<&CGroup::setName>()},
};

}  // namespace

CJNIClassRegistration java::Groups::registration = javaClass<java::Groups, kGroupsNatives>();
CJNIClassRegistration java::Group::registration = javaClass<java::Group, kGroupNatives>();
