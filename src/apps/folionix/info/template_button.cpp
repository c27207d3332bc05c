#include "apps/folionix/info/template_button.h"

#include "apps/folionix/controls/choice_popup.h"
#include "apps/folionix/info/info_contents.h"
#include "apps/folionix/info/texts.h"
#include "base/resources/module_resources.h"
#include "framework/menus/menu.h"
#include "services/sets/metadata_templates.h"

namespace {

constexpr int32_t kCmd_ManageTemplates = 32767;

}  // namespace

CTemplateButton::CTemplateButton(ZT_View* superview, CInfoContents& contents)
    : CUI_ImageButton(superview, ZT_ZERO_POINT, "InfoTemplate.png", &GetModuleRsrcFile()->module), contents_(contents) {
  SetHelpString(moduleString(info::Text::kTemplateHelp), kHelpString_ShowToolTip);
}

void CTemplateButton::HandleClickSelf(ZT_Event&, ZT_Point&, int16_t) {
  CRefPtr<CMetadataTemplates> templates;
  if (!CMetadataTemplates::createMetadataTemplates(contents_.GetCollectionData().GetSession(), false,
                                                   templates.out())) {
    return;
  }
  const std::vector<CXString> names = setNamesIn(templates.get());
  const ZT_Ref<ZT_Menu> menu = new ZT_Menu;
  menu->CreateNewPlatformMenu(0, {});
  for (const CXString& name : names) menu->InsertItemSorted(name, menu->GetNumberItems() + 1, kCompareIgnoreCase);
  if (!names.empty()) menu->AppendSeperator();
  menu->AppendItem_Unicode(moduleString(info::Text::kManageTemplates), kCmd_ManageTemplates);
  menu->EnableAllCommands();
  // The pages of the preferences need a Java host.
  menu->DisableCommand(kCmd_ManageTemplates);

  ZT_Point corner(0, Height());
  PortToGlobal(corner);
  const auto alive = GetPlatformWindow()->weak();
  const int32_t chosen = menu->GetCommand(menu->DoPopup(GetContainingWindow(), corner));
  CRefPtr<CMetadataTemplate> set;
  CRefPtr<CPrefsFieldList> values;
  if (!alive.expired() && chosen >= 1 && chosen <= std::ssize(names) &&
      templates->getSet(names[chosen - 1], set.out()) && set->getFieldList(values.out())) {
    contents_.ApplyMetadataTemplate(*values);
  }
}
