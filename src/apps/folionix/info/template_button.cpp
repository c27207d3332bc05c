/*
 * Offers the session's metadata templates in a menu below the button and applies the chosen one to
 * the information view. The menu is built afresh at each click, so it has the templates of that
 * moment. Where preferences can be shown, it ends with an entry that opens their templates page.
 */
#include "apps/folionix/info/template_button.h"

#include "apps/folionix/controls/choice_popup.h"
#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/texts.h"
#include "base/resources/module_resources.h"
#include "framework/menus/menu.h"
#include "model/session/pictara_session.h"
#include "services/preferences/preferences.h"
#include "services/sets/metadata_templates.h"
#include "services/users/user_context.h"

namespace {

// The names get the commands 1, 2, 3 and so on, so this one stays apart from them up to 32766
// templates.
constexpr int32_t kCmd_ManageTemplates = 32767;
constexpr char kTemplatesPage[] = "METADATA_TEMPLATES";

CRefPtr<CMetadataTemplates> templatesOf(CPictaraSession* session) {
  CRefPtr<CMetadataTemplates> templates;
  CMetadataTemplates::createMetadataTemplates(session, false, templates.out());
  return templates;
}

// Without a user context nothing is restricted; otherwise either permission is enough.
bool mayManageTemplates(const CPictaraSession* session) {
  const CUserContext* user = session ? session->peekUserContext() : nullptr;
  return !user || user->hasPermission(u"$ManageUserMetadataTemplates") ||
         user->hasPermission(u"$ViewSharedMetadataTemplate");
}

}  // namespace

CTemplateButton::CTemplateButton(ZT_View* superview, CInfoContents& contents)
    : CUI_ImageButton(superview, ZT_ZERO_POINT, "InfoTemplate.png", &GetModuleRsrcFile()->module), contents_(contents) {
  SetHelpString(moduleString(info::Text::kTemplateHelp), kHelpString_ShowToolTip);
}

bool CTemplateButton::HasChoice(CPictaraSession* session) {
  return CPreferences::CanShowPrefs() || !setNamesIn(templatesOf(session).get()).empty();
}

void CTemplateButton::HandleClickSelf(ZT_Event&, ZT_Point&, int16_t) {
  contents_.PrepareForInput();
  CPictaraSession* const session = contents_.GetCollectionData().GetSession();
  const CRefPtr<CMetadataTemplates> templates = templatesOf(session);
  if (!templates) return;
  const std::vector<CXString> names = setNamesIn(templates.get());
  const ZT_Ref<ZT_Menu> menu = new ZT_Menu;
  menu->CreateNewPlatformMenu(0, {});
  // The command is the place in `names` plus one, whatever place sorting gives the item. With
  // "Zoo" and "Art", Art comes first in the menu but keeps command 2, so `names[1]` finds it.
  for (const CXString& name : names) menu->InsertItemSorted(name, menu->GetNumberItems() + 1, kCompareIgnoreCase);
  const bool hasPage = CPreferences::CanShowPrefs();
  if (hasPage && !names.empty()) menu->AppendSeperator();
  if (hasPage) menu->AppendItem_Unicode(moduleString(info::Text::kManageTemplates), kCmd_ManageTemplates);
  menu->EnableAllCommands();
  // Has to follow `EnableAllCommands`, which would enable the entry again.
  if (!mayManageTemplates(session)) menu->DisableCommand(kCmd_ManageTemplates);

  ZT_Point corner(0, Height());
  PortToGlobal(corner);
  // The window may close while the menu is open, and `contents_` must not be used after that.
  // Opening the preferences needs no member, so it comes before the check.
  const auto alive = GetPlatformWindow()->weak();
  const int32_t chosen = menu->GetCommand(menu->DoPopup(GetContainingWindow(), corner));
  if (chosen == kCmd_ManageTemplates) return CPreferences::ShowPrefs(kTemplatesPage);
  CRefPtr<CMetadataTemplate> set;
  CRefPtr<CPrefsFieldList> values;
  if (!alive.expired() && chosen >= 1 && chosen <= std::ssize(names) &&
      templates->getSet(names[chosen - 1], set.out()) && set->getFieldList(values.out())) {
    contents_.ApplyMetadataTemplate(*values);
  }
}
