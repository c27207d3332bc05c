#include "cataloging/run/record_templates.h"

#include "base/error/error.h"
#include "base/values/pack_access.h"
#include "cataloging/run/cataloging_error.h"
#include "cataloging/tag/value_conversion.h"
#include "model/session/pictara_session.h"
#include "operations/catalogs/environment.h"
#include "services/permissions/permissions.h"
#include "services/preferences/preferences.h"
#include "services/sets/asset_handling_sets.h"
#include "services/sets/metadata_templates.h"
#include "services/users/user_context.h"

namespace cataloging {
namespace {

CRefPtr<CPrefsFieldList> fieldsOfTemplate(const CPreferences& preferences, const CXString& name) {
  const ErrorSilencer quiet;
  CRefPtr<CMetadataTemplates> templates;
  CRefPtr<CMetadataTemplate> chosen;
  CRefPtr<CPrefsFieldList> fields;
  if (preferences.getMetadataTemplates(templates.out()) && templates->getSet(name, chosen.out())) {
    chosen->getFieldList(fields.out());
  }
  return fields;
}

bool applyText(const CPrefsFieldDef& entry, const GUID& field, IAssetInformation* record) {
  CXString text;
  tFillMode mode{};
  if (!entry.getStringValue(&text, &mode)) return false;
  const CXString current = textOf(record, field).value_or(CXString());
  const auto fill = static_cast<TextFill>(mode);
  const CXString filled = (field == record_field_uid::kKeywords ? filledKeywords : filledText)(current, text, fill);
  return (fill != TextFill::kReplace && filled == current) || SUCCEEDED(record->setString(field, filled));
}

}  // namespace

CXString filledText(const CXString& current, const CXString& addition, TextFill fill) {
  if (fill == TextFill::kReplace || current.isEmpty()) return addition;
  if (addition.isEmpty()) return current;
  if (fill == TextFill::kAppend) return current.endsWith(addition) ? current : current + u' ' + addition;
  return current.startsWith(addition) ? current : addition + u' ' + current;
}

CXString filledKeywords(const CXString& current, const CXString& addition, TextFill fill) {
  if (fill == TextFill::kReplace) return addition;
  const CXString missing = linesWithout(addition, current);
  if (current.isEmpty() || missing.isEmpty()) return current + missing;
  return fill == TextFill::kAppend ? current + u'\r' + missing : missing + u'\r' + current;
}

RecordTemplates::RecordTemplates(CAppEnv* env, ITableLayout* layout) : env_(env), layout_(layout) {}

RecordTemplates::~RecordTemplates() = default;

bool RecordTemplates::initMetadataFieldList() {
  const auto wrapper = env_->options.as<IOptionsWrapper>();
  CXString setName;
  if (!wrapper || FAILED(wrapper->getAssetHandlingSet(&setName))) return fail(Error::kBadArgument);
  if (setName.isEmpty()) return true;

  CRefPtr<CPreferences> preferences;
  CRefPtr<CAssetHandlingSets> sets;
  CRefPtr<CAssetHandlingSet> set;
  if (FAILED(wrapper->getPreferences(preferences.out())) || !preferences->getAssetHandlingSets(sets.out()) ||
      !sets->getSet(setName, set.out())) {
    return false;
  }
  CXString name;
  if (!set->getUseMetadataTemplate() || !set->getMetadataTemplateName(&name) || name.isEmpty()) return true;
  fields_ = fieldsOfTemplate(*preferences, name);
  return fields_ || reportError(CatalogingError::kNoMetadataTemplate, name);
}

bool RecordTemplates::initPermissions(ICatalog* catalog, const CXString& name) {
  if (!name.isEmpty()) return findPermissionTemplate(env_, catalog, name, permissions_.out());
  CPictaraSession* const session = sessionOf(env_);
  CUserContext* const user = session ? session->peekUserContext() : nullptr;
  CUserContext::Names names;
  if (!user) return fail(Error::kNotInitialized);
  if (!user->getPermissionTemplateNames(catalog, session, &names)) return false;
  return names.empty() || findPermissionTemplate(env_, catalog, names[0], permissions_.out());
}

bool RecordTemplates::applyMetadataFieldList(IAssetInformation* record) const {
  for (int32_t index = 0; fields_ && index < fields_->countFields(); ++index) {
    CRefPtr<CPrefsFieldDef> entry;
    if (!fields_->getPrefsIndFieldDefinition(index, entry.out())) return false;
    if (entry->getFill() && !applyEntry(*entry, record)) return false;
  }
  return true;
}

bool RecordTemplates::applyEntry(const CPrefsFieldDef& entry, IAssetInformation* record) const {
  GUID field;
  int32_t entryType = 0;
  tTypedString type;
  if (!entry.hasValue()) return true;
  if (!entry.getFieldID(&field) || !entry.getFieldType(&entryType)) return false;
  if (!hasField(layout_, field)) return true;
  if (FAILED(layout_->getFieldType(field, &type))) return false;
  if (type.type != BaseType{entryType}) return true;

  const tFieldMapEntry target{field, type.type, false};
  int32_t number = 0;
  switch (type.type) {
    case BaseType::kString:
      return applyText(entry, field, record);
    case BaseType::kBool:
    case BaseType::kInteger:
      return entry.getLongValue(&number) && writeInteger(record, target, number);
    case BaseType::kDate:
      return entry.getLongValue(&number) && writeDate(record, target, static_cast<uint32_t>(number));
    case BaseType::kStringList: {
      std::vector<int32_t> entries;
      if (!entry.getLongArray(&entries)) return false;
      // Somebody may have removed some from the list since.
      std::erase_if(entries, [&](int32_t id) { return listEntryText(layout_, field, id).isEmpty(); });
      return entries.empty() || writeIntegers(record, target, entries);
    }
    case BaseType::kReal: {
      double real = 0;
      return entry.getRealValue(&real) && writeReal(record, target, real);
    }
    case BaseType::kInt64: {
      int64_t wide = 0;
      return entry.getLong64Value(&wide) && writeInteger(record, target, wide);
    }
    default:
      return true;
  }
}

bool RecordTemplates::applyPermissionTemplate(IAssetInformation* record) const {
  if (!permissions_) return true;
  const auto guarded = queryInterface<IAssetInformation5>(record);
  CPermissions permissions(packs::clone(permissions_));
  return guarded && SUCCEEDED(guarded->setPermissions(&permissions));
}

}  // namespace cataloging
