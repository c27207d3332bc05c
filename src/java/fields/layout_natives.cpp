#include "model/fields/layout.h"

#include "interfaces/engine/master_table.h"
#include "java/peers.h"
#include "model/catalog/catalog.h"
#include "model/fields/field_definition.h"
#include "model/fields/field_definitions.h"
#include "model/fields/string_enum_list.h"
#include "model/record/field_list.h"
#include "model/session/pictara_session.h"

namespace {

using Layout = java::Layout;
constexpr JavaMethod kLayoutNatives[] = {
    {Layout::finalizeNative, finalizeNative},
    {Layout::getPictaraSession, native<&CLayout::getPictaraSession>()},
    {Layout::getParent, native<getJavaParent<CLayout, CCatalog>>()},
    {Layout::isEqual, native<&CLayout::equals>()},
    {Layout::hashCode, native<&CLayout::hashCode>()},
    {Layout::getFieldDefinitions1, native<&CLayout::getFieldDefinitions>()},
    {Layout::getAvailableFields, native<&CLayout::getAvailableFields>()},
    {Layout::createNewFieldUID, native<&CLayout::createNewFieldUID>()},
    {Layout::createStringEnumList, native<&CLayout::createStringEnumList>()},
    {Layout::removeStringEnumList, native<&CLayout::removeStringEnumList>()},
};

// ---- The fields of a layout, by position, name, short ID or UID

template <class Key>
bool getDefinition(CFieldDefinitions& definitions, const Key& key, CFieldDefinition** definition) {
  return definitions.getFieldDefinition(key, definition);
}
template <class ID>
bool getDefinitionByID(CFieldDefinitions& definitions, const ID& id, CFieldDefinition** definition) {
  return definitions.getFieldDefinitionByID(id, definition);
}
template <class Key>
bool removeDefinition(CFieldDefinitions& definitions, const Key& key) {
  return definitions.removeFieldDefinition(key);
}
template <class ID>
bool removeDefinitionByID(CFieldDefinitions& definitions, const ID& id) {
  return definitions.removeFieldDefinitionByID(id);
}

using Definitions = java::FieldDefinitions;
constexpr JavaMethod kDefinitionsNatives[] = {
    {Definitions::finalizeNative, finalizeNative},
    {Definitions::getPictaraSession, native<&CFieldDefinitions::getPictaraSession>()},
    {Definitions::getParent, native<getJavaParent<CFieldDefinitions, CLayout>>()},
    {Definitions::isEqual, native<&CFieldDefinitions::equals>()},
    {Definitions::hashCode, native<&CFieldDefinitions::hashCode>()},
    {Definitions::countFieldDefinitions, native<&CFieldDefinitions::countFieldDefinition>()},
    {Definitions::getFieldDefinition, native<getDefinition<int32_t>>()},
    {Definitions::getFieldDefinition1, native<getDefinition<CXString>>()},
    {Definitions::getFieldDefinitionByID, native<getDefinitionByID<int32_t>>()},
    {Definitions::getFieldDefinitionByID1, native<getDefinitionByID<GUID>>()},
    {Definitions::removeFieldDefinition, native<removeDefinition<int32_t>>()},
    {Definitions::removeFieldDefinition1, native<removeDefinition<CXString>>()},
    {Definitions::removeFieldDefinitionByID, native<removeDefinitionByID<int32_t>>()},
    {Definitions::removeFieldDefinitionByID1, native<removeDefinitionByID<GUID>>()},
    {Definitions::addFieldDefinition,
     native([](CFieldDefinitions& definitions, const GUID& id, BaseType type, const CXString& name) {
       return definitions.addFieldDefinition(id, type, name);
     })},
    {Definitions::addFieldDefinition1,
     native([](CFieldDefinitions& definitions, const GUID& id, BaseType type, const CXString& name,
               CStringEnumList* strings) { return definitions.addFieldDefinition(id, type, name, strings); })},
};

using Definition = java::FieldDefinition;
constexpr JavaMethod kDefinitionNatives[] = {
    {Definition::finalizeNative, finalizeNative},
    {Definition::getPictaraSession, native<&CFieldDefinition::getPictaraSession>()},
    {Definition::getParent, native<getJavaParent<CFieldDefinition, CFieldDefinitions>>()},
    {Definition::isEqual, native<&CFieldDefinition::equals>()},
    {Definition::hashCode, native<&CFieldDefinition::hashCode>()},
    {Definition::getName, native<&CFieldDefinition::getName>()},
    {Definition::setName, native<&CFieldDefinition::setName>()},
    {Definition::getIndexKind, native<&CFieldDefinition::getIndexKind>()},
    {Definition::setIndexKind, native<&CFieldDefinition::setIndexKind>()},
    {Definition::getValueInterpretation, native<&CFieldDefinition::getValueInterpretation>()},
    {Definition::setValueInterpretation, native<&CFieldDefinition::setValueInterpretation>()},
    {Definition::getStringEnumList, native<&CFieldDefinition::getStringEnumList>()},
    {Definition::getAllowUserToEdit, native<&CFieldDefinition::getAllowUserToEdit>()},
    {Definition::setAllowUserToEdit, native<&CFieldDefinition::setAllowUserToEdit>()},
    {Definition::isMandatoryField1, native<&CFieldDefinition::isMandatory>()},
    {Definition::getHideFieldInSortPopup1, native<&CFieldDefinition::getHideFieldInSortPopup>()},

    {Definition::getInitialValue, native<&CFieldDefinition::getInitialValue>()},
    {Definition::setInitialValue, native<&CFieldDefinition::setInitialValue>()},
    {Definition::getUseInitialValue, native<&CFieldDefinition::getUseInitialValue>()},
    {Definition::setUseInitialValue, native<&CFieldDefinition::setUseInitialValue>()},

    {Definition::getLinkedFieldList, native<&CFieldDefinition::getLinkedFieldList>()},
    {Definition::getLinkToAllMatchingFields, native<&CFieldDefinition::getLinkToAllMatchingField>()},
    {Definition::setLinkToAllMatchingFields, native<&CFieldDefinition::setLinkToAllMatchingField>()},
    {Definition::getLinkWhenAdding, native<&CFieldDefinition::getLinkWhenAdding>()},
    {Definition::setLinkWhenAdding, native<&CFieldDefinition::setLinkWhenAdding>()},
    {Definition::getLinkWhenUpdating, native<&CFieldDefinition::getLinkWhenUpdating>()},
    {Definition::setLinkWhenUpdating, native<&CFieldDefinition::setLinkWhenUpdating>()},
    {Definition::getLinkWhenSavingToAsset, native<&CFieldDefinition::getLinkWhenSavingToAsset>()},
    {Definition::setLinkWhenSavingToAsset, native<&CFieldDefinition::setLinkWhenSavingToAsset>()},
    {Definition::getReadAllWhenAdding, native<&CFieldDefinition::getReadAllWhenAdding>()},
    {Definition::setReadAllWhenAdding, native<&CFieldDefinition::setReadAllWhenAdding>()},
};

}  // namespace

CJNIClassRegistration java::Layout::registration = javaClass<java::Layout, kLayoutNatives>();
CJNIClassRegistration java::FieldDefinitions::registration = javaClass<java::FieldDefinitions, kDefinitionsNatives>();
CJNIClassRegistration java::FieldDefinition::registration = javaClass<java::FieldDefinition, kDefinitionNatives>();
