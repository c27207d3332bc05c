#include "model/record/field_list.h"

#include "interfaces/engine/master_table.h"
#include "java/peers.h"
#include "model/fields/string_enum_list.h"
#include "model/session/pictara_session.h"

namespace {

using List = java::FieldList;
constexpr JavaMethod kListNatives[] = {
    {List::finalizeNative, finalizeNative},
    {List::getPictaraSession, native<&CFieldList::getPictaraSession>()},
    {List::countFieldListEntries, native<&CFieldList::countFieldListEntry>()},
    {List::getFieldListEntry, native<&CFieldList::getFieldListEntry>()},
    {List::addFieldListEntry,
     native([](CFieldList& list, const GUID& module, const GUID& field, int32_t position, CFieldListEntry** entry) {
       return list.addFieldListEntry(module, field, position, entry);
     })},
    {List::addFieldListEntry1,
     native([](CFieldList& list, const GUID& module, const GUID& field, CFieldListEntry** entry) {
       return list.addFieldListEntry(module, field, entry);
     })},
    {List::addAllMatchingModuleFields, native<&CFieldList::addAllMatchingModuleFields>()},
    {List::moveFieldListEntry, native<&CFieldList::moveFieldListEntry>()},
    {List::removeFieldListEntry, native<&CFieldList::removeFieldListEntry>()},
};

/// How a module wants its field to be set up, in a code of its own.
namespace module_flag {
constexpr uint32_t kEditable = 0x01;
constexpr uint32_t kIndexed = 0x02;
constexpr uint32_t kSuffixesIndexed = 0x04;
constexpr uint32_t kLinkWhenAdding = 0x08;
constexpr uint32_t kReadAllWhenAdding = 0x10;
constexpr uint32_t kLinkWhenUpdating = 0x20;
constexpr uint32_t kReadAllWhenUpdating = 0x40;
constexpr uint32_t kLinkWhenSaving = 0x80;
constexpr uint32_t kCustomIndexer = 0x100;
}  // namespace module_flag

template <uint32_t anyOf>
bool hasFlag(CFieldListEntry& entry, bool* result) {
  uint32_t flags = 0;
  if (!entry.getFieldFlags(&flags)) return false;
  *result = (flags & anyOf) != 0;
  return true;
}

bool getIndexKind(CFieldListEntry& entry, int32_t* kind) {
  uint32_t flags = 0;
  if (!entry.getFieldFlags(&flags)) return false;
  *kind = 0;
  if (flags & module_flag::kIndexed) *kind |= index_bits::kWholeValue;
  if (flags & module_flag::kSuffixesIndexed) *kind |= index_bits::kSuffixes;
  if (flags & module_flag::kCustomIndexer) *kind |= index_bits::kCustomIndexer;
  return true;
}

using Entry = java::FieldListEntry;
constexpr JavaMethod kEntryNatives[] = {
    {Entry::finalizeNative, finalizeNative},
    {Entry::getPictaraSession, native<&CFieldListEntry::getPictaraSession>()},
    {Entry::getModuleName1, native([](CFieldListEntry& entry, uint8_t language, CXString* name) {
       return entry.getModuleName(language, name);
     })},
    {Entry::getName1,
     native([](CFieldListEntry& entry, uint8_t language, CXString* name) { return entry.getName(language, name); })},
    {Entry::getValueInterpretation, native<&CFieldListEntry::getFieldValueInterpretation>()},
    {Entry::getStringEnumList, native<&CFieldListEntry::getStringEnumList>()},
    {Entry::getIndexKind, native<getIndexKind>()},
    {Entry::allowUserToEdit, native<hasFlag<module_flag::kEditable>>()},
    {Entry::linkWhenAdding, native<hasFlag<module_flag::kLinkWhenAdding | module_flag::kReadAllWhenAdding>>()},
    {Entry::readAllWhenAdding, native<hasFlag<module_flag::kReadAllWhenAdding>>()},
    {Entry::linkWhenUpdating, native<hasFlag<module_flag::kLinkWhenUpdating | module_flag::kReadAllWhenUpdating>>()},
    {Entry::readAllWhenUpdating, native<hasFlag<module_flag::kReadAllWhenUpdating>>()},
    {Entry::linkWhenSaving, native<hasFlag<module_flag::kLinkWhenSaving>>()},
};

}  // namespace

CJNIClassRegistration java::FieldList::registration = javaClass<java::FieldList, kListNatives>();
CJNIClassRegistration java::FieldListEntry::registration = javaClass<java::FieldListEntry, kEntryNatives>();
