#include "access/catalog/record_copy.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "access/catalog/catalog_object_error.h"
#include "base/language/language.h"
#include "base/text/cxstring.h"
#include "base/values/pack_access.h"
#include "interfaces/catalog/asset_information.h"
#include "interfaces/catalog/asset_tag.h"
#include "interfaces/catalog/catalog.h"
#include "interfaces/catalog/categories.h"
#include "interfaces/catalog/table_layout.h"
#include "interfaces/database/pseudo_fields.h"
#include "interfaces/database/string_list_table.h"
#include "services/databases/catalog_utilities.h"
#include "services/databases/list_entries.h"
#include "services/permissions/permissions.h"
#include "services/values/asset_xref_field.h"

namespace record_copy {
namespace {

constexpr int32_t kNoEntry = INT32_MIN;

CInterfacePtr<ICatalog> catalogOf(IUnknown* tag) {
  const auto origin = queryInterface<IAssetTagChangeInfo>(tag);
  CInterfacePtr<ICatalog> catalog;
  if (allGiven(origin)) origin->getCatalog(catalog.out());
  return catalog;
}

CInterfacePtr<ITableLayout> layoutOf(ICatalog* catalog) {
  CInterfacePtr<ITableLayout> layout;
  if (catalog) catalog->getRecordLayout(layout.out());
  return layout;
}

CInterfacePtr<IStringListTable> listOf(ITableLayout* layout, const GUID& field) {
  const ErrorSilencer silence;
  CInterfacePtr<IStringListTable> list;
  layout->getStringListTable(field, nullptr, list.out());
  return list;
}

/// `found` is none when the list has no such text. False when it can't be read.
bool findEntry(IStringListTable* list, uint8_t language, const CXString& wanted, std::optional<int32_t>* found,
               int32_t* count) {
  if (FAILED(list->countStrings(count))) return false;
  for (int32_t position = 0; position < *count && !*found; ++position) {
    int32_t id = 0;
    CXString text;
    if (FAILED(list->getStringAt(position, language, &id, &text, nullptr))) return false;
    if (text == wanted) *found = id;
  }
  return true;
}

/// Each catalog numbers the entries of its lists itself, so they are carried over by the text that people see. An entry
/// that was renamed keeps its former text for other languages, and another one may have that by now. The number of one
/// that is gone from the first list may be another one's in the second, and then becomes `kNoEntry`.
bool translateEntry(IStringListTable* from, IStringListTable* to, int32_t* entry) {
  const uint8_t language = uiuGetModuleDefaultLanguage();
  CXString wanted;
  CXString neutral;
  CXString present;
  bool isHere = false;
  bool isTranslated = false;
  int32_t count = 0;
  if (FAILED(from->countStrings(&count))) return false;
  {
    const ErrorSilencer silence;
    isHere = SUCCEEDED(to->getStringByID(*entry, language, &present, &isTranslated));
    if (FAILED(from->getStringByID(*entry, language, &wanted, nullptr))) {
      if (isHere) *entry = kNoEntry;
      return true;
    }
    if (isHere && present == wanted) return true;
    from->getStringByID(*entry, kLanguageNone, &neutral, nullptr);
  }
  std::optional<int32_t> namesake;
  if (isHere && !isTranslated && present == neutral) {
    // Only the first list has it in this language.
    if (!findEntry(from, language, neutral, &namesake, &count)) return false;
    if (!namesake) return true;
    namesake.reset();
  }
  if (!findEntry(to, language, wanted, &namesake, &count)) return false;
  if (!namesake) namesake = duAddListEntry(to, language, wanted, count);
  *entry = namesake.value_or(*entry);
  return namesake.has_value();
}

/// Each catalog numbers its records itself, and no other record comes along. False when nothing is left.
bool keepDistantRelations(std::vector<uint8_t>* bytes) {
  const ErrorSilencer silence;
  CAssetXRefField relations;
  if (!relations.setData(*bytes)) return false;
  relations.renumberThisCatalog([](int32_t) { return std::nullopt; });
  *bytes = relations.getData();
  return !bytes->empty();
}

/// Where the values of one record layout go in another one. A field that people have made has another ID in each
/// catalog, so its namesake takes the values, provided that it holds the same kind.
class FieldMatch {
 public:
  FieldMatch(ITableLayout* source, ITableLayout* target) : source_(source), target_(target) {}

  /// `match` is none when the target has no such field. False when that can't be told.
  bool find(const GUID& field, BaseType type, std::optional<GUID>* match) {
    bool isThere = false;
    if (FAILED(target_->hasField(field, &isThere))) return false;
    if (isThere) {
      *match = field;
      return true;
    }
    NamedField wanted;
    if (!describe(source_, field, &wanted) || !listNamesakes()) return false;
    const auto found = std::ranges::find_if(
        free_, [&](const NamedField& other) { return other.name == wanted.name && other.type == type; });
    if (found == free_.end()) return true;
    *match = found->field;
    free_.erase(found);  // No second one of the name writes over it.
    return true;
  }

 private:
  struct NamedField {
    GUID field;
    BaseType type{};
    CXString name;
  };

  /// With the name that people see.
  static bool describe(ITableLayout* layout, const GUID& field, NamedField* described) {
    tTypedString type;
    bool isDefined = false;
    described->field = field;
    if (FAILED(layout->getFieldType(field, &type)) ||
        FAILED(layout->getFieldName(field, uiuGetModuleDefaultLanguage(), &described->name, &isDefined))) {
      return false;
    }
    described->type = type.type;
    return isDefined || SUCCEEDED(layout->getFieldName(field, kLanguageNone, &described->name, nullptr));
  }

  bool listNamesakes() {
    int32_t count = 0;
    if (isListed_) return true;
    if (FAILED(target_->getFieldCount(&count))) return false;
    for (int32_t index = 0; index < count; ++index) {
      NamedField own;
      bool isShared = false;
      if (FAILED(target_->getIndFieldGUID(index, &own.field)) || FAILED(source_->hasField(own.field, &isShared)) ||
          (!isShared && !describe(target_, own.field, &own))) {
        return false;
      }
      if (!isShared && !own.name.isEmpty()) free_.push_back(std::move(own));
    }
    return isListed_ = true;
  }

  ITableLayout* const source_;
  ITableLayout* const target_;
  std::vector<NamedField> free_;
  bool isListed_ = false;
};

/// The value of one field on its way from record to record.
struct FieldCopy {
  template <class Interface, class Value, class Argument>
  bool plain(HRESULT (Interface::*get)(const GUID&, Value*), HRESULT (Interface::*set)(const GUID&, Argument)) const {
    const auto from = queryInterface<Interface>(source);
    const auto to = queryInterface<Interface>(target);
    Value value{};
    return allGiven(from, to) && SUCCEEDED((from.get()->*get)(field, &value)) &&
           SUCCEEDED((to.get()->*set)(targetField, value));
  }

  bool listEntries() const {
    const auto from = queryInterface<IAssetInformation4>(source);
    const auto to = queryInterface<IAssetInformation4>(target);
    int32_t count = 0;
    if (!allGiven(from, to) || FAILED(from->getStringListValues(field, nullptr, &count))) return false;
    std::vector<int32_t> entries(count);
    if (FAILED(from->getStringListValues(field, entries.data(), &count))) return false;
    const auto sourceList = listOf(sourceLayout, field);
    const auto targetList = listOf(targetLayout, targetField);
    if (sourceList && targetList) {
      for (int32_t& entry : entries) {
        if (!translateEntry(sourceList, targetList, &entry)) return false;
      }
      std::erase(entries, kNoEntry);
    }
    return entries.empty() ||
           SUCCEEDED(to->setStringListValues(targetField, entries.data(), static_cast<int32_t>(entries.size())));
  }

  bool binary() const {
    uint32_t size = 0;
    if (FAILED(source->getBinarySize(field, &size))) return false;
    std::vector<uint8_t> bytes(size);
    if (size != 0 && FAILED(source->getBinary(field, bytes.data(), size, &size))) return false;
    if (!sameCatalog && CAssetXRefField::isHeldBy(field) && !keepDistantRelations(&bytes)) return true;
    return SUCCEEDED(target->setBinary(targetField, bytes.data(), static_cast<uint32_t>(bytes.size())));
  }

  bool as(BaseType type) const {
    using Values = IAssetInformation;
    switch (type) {
      case BaseType::kString:
        return plain(&Values::getString, &Values::setString);
      case BaseType::kBool:
        return plain(&Values::getBool, &Values::setBool);
      case BaseType::kInteger:
        return plain(&Values::getLong, &Values::setLong);
      case BaseType::kReal:
        return plain(&Values::getDouble, &Values::setDouble);
      case BaseType::kDate:
        return plain(&Values::getDate, &Values::setDate);
      case BaseType::kInt64:
        return plain(&IAssetInformation4::getLong64, &IAssetInformation4::setLong64);
      case BaseType::kStringList:
        return listEntries();
      case BaseType::kData:
      case BaseType::kPicture:
      case BaseType::kAudio:
        return binary();
    }
    return true;
  }

  IAssetInformation* source;
  IAssetInformation* target;
  ITableLayout* sourceLayout;
  ITableLayout* targetLayout;
  bool sameCatalog;
  GUID field;
  GUID targetField;
};

}  // namespace

bool copyValues(IUnknown* source, IUnknown* target) {
  const auto sourceCatalog = catalogOf(source);
  const auto targetCatalog = catalogOf(target);
  const auto sourceLayout = layoutOf(sourceCatalog);
  const auto targetLayout = layoutOf(targetCatalog);
  const auto from = queryInterface<IAssetInformation>(source);
  const auto to = queryInterface<IAssetInformation>(target);
  int32_t count = 0;
  if (!allGiven(sourceLayout, targetLayout, from, to) || FAILED(sourceLayout->getFieldCount(&count))) return false;

  const bool sameCatalog = isSameObject(databaseOf(sourceCatalog), databaseOf(targetCatalog));
  FieldMatch fields(sourceLayout, targetLayout);
  for (int32_t index = 0; index < count; ++index) {
    GUID field{};
    bool present = false;
    if (FAILED(sourceLayout->getIndFieldGUID(index, &field)) || FAILED(from->hasValue(field, &present))) return false;
    if (!present) continue;
    tTypedString type;
    std::optional<GUID> match;
    if (FAILED(sourceLayout->getFieldType(field, &type)) || !fields.find(field, type.type, &match) ||
        (match && !FieldCopy{from, to, sourceLayout, targetLayout, sameCatalog, field, *match}.as(type.type))) {
      return false;
    }
  }
  return true;
}

bool copyAssetNotes(IUnknown* source, IUnknown* target) {
  const auto presence = queryInterface<IAssetInformation3>(source);
  const auto from = queryInterface<IAssetInformation5>(source);
  const auto to = queryInterface<IAssetInformation5>(target);
  bool present = false;
  int32_t count = 0;
  if (!allGiven(presence, from, to) || FAILED(presence->hasValueByID(pseudo_field::kAssetNotes, &present)))
    return false;
  if (!present) return true;
  if (FAILED(from->getStringListValuesByID(pseudo_field::kAssetNotes, nullptr, &count))) return false;
  std::vector<int32_t> notes(count);
  return SUCCEEDED(from->getStringListValuesByID(pseudo_field::kAssetNotes, notes.data(), &count)) &&
         SUCCEEDED(to->setStringListValuesByID(pseudo_field::kAssetNotes, notes.data(), count));
}

bool copyCategories(IUnknown* source, ICategories* sourceCategories, IUnknown* target, ICategories* targetCategories) {
  const auto from = queryInterface<IAssetTagCategories>(source);
  const auto to = queryInterface<IAssetTagCategories>(target);
  int32_t count = 0;
  if (!allGiven(from, to) || FAILED(from->countCategories(&count))) return false;

  for (int32_t index = 0; index < count; ++index) {
    int32_t id = 0;
    CXString path;
    if (FAILED(from->getCategoryID(index, &id)) || FAILED(sourceCategories->getCategoryPath(id, &path)) ||
        FAILED(targetCategories->createCategoryPath(path, &id, true)) || FAILED(to->addCategory(id))) {
      return false;
    }
  }
  return true;
}

bool copyPermissions(IUnknown* source, IUnknown* target) {
  const auto from = queryInterface<IAssetInformation5>(source);
  const auto to = queryInterface<IAssetInformation5>(target);
  CPermissions permissions;
  if (!allGiven(from, to) || FAILED(from->getPermissions(&permissions))) return false;
  // A record without a list of its own must not gain an empty one, which grants nothing.
  return packs::count(permissions.peekIPermissionsPack()) == 0 || SUCCEEDED(to->setPermissions(&permissions));
}

}  // namespace record_copy
