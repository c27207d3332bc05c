#include "java/peers.h"
#include "model/fields/string_enum.h"
#include "model/fields/string_enum_list.h"
#include "model/session/pictara_session.h"

namespace {

using List = java::StringEnumList;
constexpr JavaMethod kListNatives[] = {
    {List::finalizeNative, finalizeNative},
    {List::getPictaraSession, native<&CStringEnumList::getPictaraSession>()},
    {List::addString, native([](CStringEnumList& list, const CXString& text, int32_t index, int32_t* id) {
       return list.addString(text, index, id);
     })},
    {List::addString1,
     native([](CStringEnumList& list, const CXString& text, int32_t* id) { return list.addString(text, id); })},
    {List::countStrings, native<&CStringEnumList::countString>()},
    {List::getID, native<&CStringEnumList::getID>()},
    {List::getString, native([](CStringEnumList& list, int32_t index, uint8_t language, CStringEnum** entry) {
       return list.getString(index, language, entry);
     })},
    {List::getStringByID, native<&CStringEnumList::getStringByID>()},
    {List::getName, native<&CStringEnumList::getName>()},
    {List::removeString, native<&CStringEnumList::removeString>()},
    {List::removeStringByID, native<&CStringEnumList::removeStringByID>()},
};

using Entry = java::StringEnum;
constexpr JavaMethod kEntryNatives[] = {
    {Entry::finalizeNative, finalizeNative},
    {Entry::getPictaraSession, native<&CStringEnum::getPictaraSession>()},
    {Entry::getString, native<&CStringEnum::getString>()},
    {Entry::setString, native<&CStringEnum::setString>()},
};

}  // namespace

CJNIClassRegistration java::StringEnumList::registration = javaClass<java::StringEnumList, kListNatives>();
CJNIClassRegistration java::StringEnum::registration = javaClass<java::StringEnum, kEntryNatives>();
