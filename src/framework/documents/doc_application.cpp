#include "framework/documents/doc_application.h"

#include <algorithm>

#include "framework/app/environment.h"
#include "framework/app/startup.h"
#include "framework/documents/document.h"
#include "framework/files/file_spec.h"
#include "framework/menus/menu_bar.h"

namespace {

constexpr size_t kMaxNamesLength = 32767;

bool isSingleDocumentProgram() { return ZT_Environment::GetMenuBarStyle() == kMenuBarStyle_OwnerWindow; }

/// Takes the first name, and the white space after it, off `names`.
std::u16string_view takeName(std::u16string_view& names) {
  const bool quoted = names.starts_with(u'"');
  if (quoted) names.remove_prefix(1);
  const std::u16string_view name = names.substr(0, names.find(quoted ? u'"' : u' '));
  names.remove_prefix(std::min(name.size() + 1, names.size()));
  names.remove_prefix(std::min(names.find_first_not_of(u" \t\r\n"), names.size()));
  return name;
}

}  // namespace

void ZT_DocApplication::DoAppInit() { HandleDroppedFiles(ZT_Startup::fzCmdLine); }

void ZT_DocApplication::HandleDroppedFiles(std::u16string_view names) {
  if (names.size() > kMaxNamesLength) return;
  while (!names.empty()) {
    ZT_FileSpec file(takeName(names));
    if (file.IsValid()) OpenDocumentFile(file);
  }
}

void ZT_DocApplication::MakeMenuBar() {
  ZT_MenuBar::Init();
  if (!isSingleDocumentProgram()) ZT_Application::MakeMenuBar();
}

void ZT_DocApplication::AddClosedDocument(ZT_Document* document) {
  if (document && std::ranges::count(closedDocuments_, document) == 0) closedDocuments_.push_back(document);
}

void ZT_DocApplication::DoIdleTimeEvents(ZT_Event& event) {
  while (!closedDocuments_.empty()) {
    ZT_Document* document = closedDocuments_.back();
    if (document->GetSaveInProgress() && document->GetCloseInProgress()) break;
    closedDocuments_.pop_back();
    if (singleDocument_ == document) singleDocument_ = nullptr;
    delete document;
  }
  ZT_Application::DoIdleTimeEvents(event);
}

int16_t ZT_DocApplication::DoMenuCommand(int32_t command) {
  if (command != kCmd_New && command != kCmd_Open) return ZT_Application::DoMenuCommand(command);
  MakeDocument(command);
  return kCommandHandled;
}

void ZT_DocApplication::MakeDocument(int32_t command) {
  const bool single = isSingleDocumentProgram();
  if (single && command == kCmd_Open && singleDocument_) {
    if (auto* window = dynamic_cast<ZT_DocumentWindow*>(singleDocument_->GetMainWindow())) window->DoClose();
  }
  if (single && (singleWindow_ || singleDocument_)) return;
  ZT_Document* document = command == kCmd_New ? NewDocument() : OpenDocument();
  if (single) singleDocument_ = document;
}

void ZT_DocApplication::UpdateMenuStatus(int32_t command, ZT_M_MenuEnabler* enabler) {
  if (command == kCmd_New || command == kCmd_Open) {
    ZT_MenuBar::Instance()->EnableMenuCommand(command);
  } else {
    ZT_Application::UpdateMenuStatus(command, enabler);
  }
}

bool ZT_DocApplication::AllowSubcommanderRemoval(ZT_M_Commander* subcommander) {
  if (subcommander == singleWindow_ || subcommander == singleDocument_) {
    singleWindow_ = nullptr;
    singleDocument_ = nullptr;
  }
  return true;
}
