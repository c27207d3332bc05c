#include "services/users/property_cache.h"

#include "base/values/pack_access.h"

namespace {

constexpr FourCC kPermissions = "Perm"_fcc;
constexpr FourCC kConversions = "Conv"_fcc;
constexpr FourCC kServerPermissions = "SPrm"_fcc;

}  // namespace

bool CPropertyCache::initialize(IPack* properties) {
  const auto read = [&](FourCC key, CCachedProperties* into) {
    return !packs::has(properties, key) || CCachedProperties::readProperties(packs::getPack(properties, key), into);
  };
  return read(kPermissions, &permissions_) && read(kConversions, &conversions_) &&
         read(kServerPermissions, &serverPermissions_);
}

bool CPropertyCache::nameAt(const CCachedProperties& properties, const CXString* catalog, int32_t index,
                            CXString* name) {
  CListOf<CXString> names;
  return properties.getObjectNames(&names, catalog) && names.getAt(index, name);
}

void CPropertyCache::getCatalogs(CListOf<CXString>* names) const {
  for (const auto& catalog : permissions_.catalogs()) names->append(catalog.first);
}

int32_t CPropertyCache::countConversions(const CXString* catalog) const {
  CListOf<CXString> names;
  return conversions_.getObjectNames(&names, catalog) ? names.count() : 0;
}

bool CPropertyCache::getIndConversion(int32_t index, CXString* name, CXString* module, CXString* parameter,
                                      const CXString* catalog, CXString* whole) const {
  CXString conversion;
  if (!nameAt(conversions_, catalog, index, &conversion)) return false;
  if (whole) *whole = conversion;
  return CCachedProperties::parseConversionString(conversion, name, module, parameter);
}
