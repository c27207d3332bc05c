#include "operations/catalogs/environment.h"

#include "interfaces/options/option_keys.h"
#include "interfaces/options/options.h"
#include "model/session/app_env.h"
#include "model/session/pictara_session.h"
#include "services/permissions/permissions.h"
#include "services/preferences/application_preferences.h"
#include "services/preferences/preferences.h"
#include "services/sets/named_sets.h"
#include "services/users/user_context.h"

CPictaraSession* sessionOf(CAppEnv* env) {
  const auto wrapper = env ? env->options.as<IOptionsWrapper>() : nullptr;
  CRefPtr<CPreferences> preferences;
  return wrapper && SUCCEEDED(wrapper->getPreferences(preferences.out())) ? preferences->peekPictaraSession() : nullptr;
}

std::vector<GUID> quickSearchFieldsOf(CPictaraSession* session) {
  std::vector<GUID> fields;
  CRefPtr<CApplicationPreferences> preferences;
  if (!CApplicationPreferences::createApplicationPreferences(session, false, preferences.out())) return fields;
  for (const tSearchFieldRec& searched : preferences->getSearchFieldList()) fields.push_back(searched.field);
  return fields;
}

bool findPermissionTemplate(CAppEnv* env, ICatalog* catalog, const CXString& name, IPack** permissions) {
  CPictaraSession* session = sessionOf(env);
  if (!session) return false;
  CXString chosen = name;
  if (name.isEmpty()) {
    CListOf<CXString> allowed;
    if (!session->peekUserContext()->getPermissionTemplateNames(catalog, session, &allowed)) return false;
    if (allowed.end() - allowed.begin() != 1) return true;
    chosen = *allowed.begin();
  }
  CRefPtr<CNamedSets> templates;
  CInterfacePtr<IPack> stored;
  CInterfacePtr<IPack> ofUser;
  CXString user;
  return CNamedSets::createNamedSets(session, false, set_kind::kPermissionTemplate, templates.out()) &&
         templates->findSetPack(chosen, stored.out()) && session->getUserUID(&user) &&
         CPermissions(stored).replaceCurrentUserPlaceholder(user, ofUser.out()) &&
         CPermissions(ofUser).applyTemplateToPermissions(nullptr, permissions);
}
