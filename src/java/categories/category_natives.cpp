#include "model/categories/category.h"

#include "base/containers/list_of.h"
#include "java/peers.h"
#include "model/catalog/catalog_collection.h"
#include "model/categories/categories.h"
#include "model/record/fields.h"
#include "model/record/record.h"
#include "model/session/pictara_session.h"

namespace {

/// The catalog's default asset handling set.
const CXString kDefaultEnvironment;

template <class Key>
bool getCategory(CCategories& categories, const Key& key, CCategory** category) {
  return categories.getCategory(key, category);
}

template <class Key>
bool removeCategory(CCategories& categories, const Key& key) {
  return categories.removeCategory(key, kDefaultEnvironment);
}

bool addCategory(CCategories& categories, CCategory* source, CCategory** category) {
  return categories.addCategory(kDefaultEnvironment, source, category);
}

bool findIDsBelow(CCategories& categories, const CXString& url, std::vector<int32_t>* ids) {
  CListOf<int32_t> found;
  if (!categories.findURLSubCategoryIDs(url, &found)) return false;
  ids->assign(found.begin(), found.end());
  return true;
}

using Categories = java::Categories;
constexpr JavaMethod kCategoriesNatives[] = {
    {Categories::finalizeNative, finalizeNative},
    {Categories::getPictaraSession, native<&CCategories::getPictaraSession>()},
    {Categories::getParent, native<getJavaParent<CCategories, CRecord, CCategory, CCatalogCollection>>()},
    {Categories::isEqual, native<&CCategories::equals>()},
    {Categories::hashCode, native<&CCategories::hashCode>()},

    {Categories::countCategories, native<&CCategories::countCategory>()},
    {Categories::getCategory, native<getCategory<int32_t>>()},
    {Categories::getCategory1, native<getCategory<CXString>>()},
    {Categories::getCategoryByID, native<&CCategories::getCategoryByID>()},
    {Categories::findWindowsDirectoryCategory, native<&CCategories::findWindowsDirectoryCategory>()},
    {Categories::findMacOSDirectoryCategory, native<&CCategories::findMacOSDirectoryCategory>()},
    {Categories::findURLDirectoryCategory, native<&CCategories::findURLDirectoryCategory>()},
    {Categories::findURLSubCategoryIDs, native<findIDsBelow>()},

    {Categories::newCategory,
     native([](CCategories& categories, CCategory** category) { return categories.newCategory(category); })},
    {Categories::newCategory1, native([](CCategories& categories, const CXString& name, CCategory** category) {
       return categories.newCategory(name, category);
     })},
    {Categories::newWindowsDirectoryCategory, native<&CCategories::newWindowsDirectoryCategory>()},
    {Categories::newMacOSDirectoryCategory, native<&CCategories::newMacOSDirectoryCategory>()},
    {Categories::newURLDirectoryCategory, native<&CCategories::newURLDirectoryCategory>()},
    {Categories::newRelatedCategoryN, native<&CCategories::newRelatedCategory>()},
    {Categories::newMasterCategory1, native<&CCategories::newMasterCategory>()},
    {Categories::addCategory, native<addCategory>()},
    {Categories::addRecordCategory, native<&CCategories::addRecordCategory>()},

    {Categories::removeCategory, native<removeCategory<int32_t>>()},
    {Categories::removeCategory1, native<removeCategory<CXString>>()},
    {Categories::removeCategoryByID, native([](CCategories& categories, int32_t id) {
       return categories.removeCategoryByID(id, kDefaultEnvironment);
     })},
    {Categories::exportCategories, native<&CCategories::exportCategories>()},
};

using Category = java::Category;
constexpr JavaMethod kCategoryNatives[] = {
    {Category::finalizeNative, finalizeNative},
    {Category::getPictaraSession, native<&CCategory::getPictaraSession>()},
    {Category::getParent, native<getJavaParent<CCategory, CCategories>>()},
    {Category::getCatalogCollection, native<&CCategory::getCatalogCollection>()},
    {Category::isEqual, native<&CCategory::equals>()},
    {Category::hashCode, native<&CCategory::hashCode>()},

    {Category::getName, native<&CCategory::getName>()},
    {Category::getType, native<&CCategory::getType>()},
    {Category::getLevel, native<&CCategory::getLevel>()},
    {Category::getCollectionIndex, native<&CCategory::getCollectionIndex>()},
    {Category::isDisabled, native<&CCategory::isDisabled>()},
    {Category::getIsReadOnly, native<&CCategory::getIsReadOnly>()},
    {Category::getFields, native<&CCategory::getFields>()},

    {Category::getParentCategory, native<&CCategory::getParentCategory>()},
    {Category::setParentCategory, native([](CCategory& category, jni::Optional<CCategory> parent) {
       return category.setParentCategory(parent.object);
     })},
    {Category::getOriginalCategory, native<&CCategory::getOriginalCategory>()},
    {Category::setOriginalCategory, native<&CCategory::setOriginalCategory>()},
    {Category::getSubCategories, native<&CCategory::getSubCategories>()},
    {Category::exportCategory, native<&CCategory::exportCategory>()},
};

}  // namespace

CJNIClassRegistration java::Categories::registration = javaClass<java::Categories, kCategoriesNatives>();
CJNIClassRegistration java::Category::registration = javaClass<java::Category, kCategoryNatives>();
