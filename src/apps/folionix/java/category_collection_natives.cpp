// The category trees of collection windows for Java.
#include "apps/folionix/java/window_peers.h"
#include "base/java/native.h"
#include "java/peers.h"
#include "model/categories/categories.h"
#include "model/categories/category.h"

namespace {

using Class = java::CategoryCollection;
using Peer = CCategoryCollection;

constexpr JavaMethod kNatives[] = {
    {Class::finalizeNative, finalizeNative},
    {Class::getID, native<&Peer::getID>()},
    {Class::isEqual, mainNative<&Peer::equals>()},
    {Class::hashCode, mainNative<&Peer::hashCode>()},
    {Class::getMasterCategoryName, mainNative<&Peer::getMasterCategoryName>()},
    {Class::getParent, native([](Peer& peer, jobject* parent) {
       return findObjectInMainThread<CRecordCollection>(
           [&](CRecordCollection** records) { return peer.getRecordCollection(records); }, parent);
     })},
    {Class::getContextMenu, mainNative([](Peer& peer, CUI_Menu** menu) { return peer.getContextMenu(false, menu); })},
    {Class::getSelectionContextMenu,
     mainNative([](Peer& peer, CUI_Menu** menu) { return peer.getContextMenu(true, menu); })},

    {Class::getCatalogIDs, mainNative<&Peer::getCatalogIDs>()},
    {Class::getCategoriesByCatalogID, mainNative<&Peer::getCategoriesByCatalogID>()},
    {Class::addCategory, mainNative<&Peer::addCategory>()},
    {Class::removeCategory, mainNative<&Peer::removeCategory>()},
    {Class::getCategoryIndex, mainNative<&Peer::getCategoryIndex>()},
    {Class::findCategories, mainNative<&Peer::findCategories>()},
    {Class::findAllCategories, mainNative<&Peer::findAllCategories>()},
    {Class::exportCategoriesToPath, mainNative([](Peer& peer, const CXString& path, bool eightBit, bool selectedOnly) {
       return peer.exportCategories(path, !eightBit, selectedOnly);
     })},
    {Class::importCategoriesFromPath, mainNative<&Peer::importCategories>()},

    {Class::countSelectedCategories, mainNative<&Peer::countSelectedCategories>()},
    {Class::getSelectedCategory, mainNative<&Peer::getSelectedCategory>()},
    {Class::isCategorySelected, mainNative<&Peer::isCategorySelected>()},
    {Class::selectCategory, mainNative<&Peer::selectCategory>()},
    {Class::deselectCategory, mainNative<&Peer::deselectCategory>()},
    {Class::selectAll, mainNative<&Peer::selectAll>()},
    {Class::deselectAll, mainNative<&Peer::deselectAll>()},

    {Class::isExpanded, mainNative<&Peer::isExpanded>()},
    {Class::isCollapsed, mainNative([](Peer& peer, int32_t row, bool* collapsed) {
       bool expanded = false;
       if (!peer.isExpanded(row, &expanded)) return false;
       *collapsed = !expanded;
       return true;
     })},
    {Class::expand, mainNative<&Peer::expand>()},
    {Class::collapse, mainNative<&Peer::collapse>()},
    {Class::expandAll, mainNative<&Peer::expandAll>()},
    {Class::collapseAll, mainNative<&Peer::collapseAll>()},
};

}  // namespace

CJNIClassRegistration java::CategoryCollection::registration = javaClass<java::CategoryCollection, kNatives>();
