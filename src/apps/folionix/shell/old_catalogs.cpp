/*
 * Converts a catalog of an older kind into a new file after a chain of questions: the old file,
 * whether to go on when it holds users and roles, and the new file. An unanswered or refused
 * question, or an old file that doesn't open, ends the command before the conversion starts.
 */
#include "apps/folionix/shell/old_catalogs.h"

#include "apps/folionix/shell/file_questions.h"
#include "base/com/registry.h"
#include "base/file/path.h"
#include "base/resources/module_resources.h"
#include "model/session/app_env.h"
#include "model/session/pictara.h"
#include "model/session/pictara_session.h"
#include "operations/old_catalogs/old_catalog.h"
#include "ui/dialogs/generic_dialogs.h"

namespace shell {
namespace {

bool ConfirmUserAndRoleCatalog() {
  // Only Yes gives true, so every other answer from the dialog counts as a refusal.
  return dlgShowDialog2(kDlgIconWarning, moduleString(Text::kAskConvertUsers), kDlgYes, kDlgNo, {}, {}, kDlgNo) ==
         DialogLabel(kDlgYes);
}

std::optional<CXString> AskForNewCatalogFile(const CXString& oldPath) {
  CXString name = ofiGetBaseName(oldPath);
  ofiStripFileNameExtension(&name);
  return askFileToSave(Text::kSaveConverted, DocumentKind::kCatalog,
                       CXString::formatted(moduleString(Text::kConvertedName), name));
}

}  // namespace

void ConvertOldCatalog() {
  CAppEnv* env = nullptr;
  CPictaraSession* const session = CPictara::peekLocalPictaraSession();
  // The conversion needs the session's asset store manager, so without a session not even the
  // first question is asked.
  if (!session || !session->getAppEnv({}, nullptr, nullptr, &env)) return;
  const auto oldPath = askOldCatalog();
  const auto old = oldPath ? OldCatalog::open(*oldPath) : nullptr;
  if (!old || (old->hasUsersAndRoles() && !ConfirmUserAndRoleCatalog())) return;
  const auto newPath = AskForNewCatalogFile(*oldPath);
  if (!newPath) return;

  const auto progress = createInstance<IProgress>(CLSID_ProgressDialog);
  const CXString title = ofiGetBaseName(*oldPath);
  if (progress) progress->init(&title, /*interruptible=*/true, /*withBar=*/true);
  // The progress object may be null here; the conversion is started all the same.
  if (old->convertTo(*newPath, env->assetStoreMgr, progress) == ConversionOutcome::kIncomplete) {
    dlgShowWarning(GetModuleRsrcFile(), static_cast<uint32_t>(Text::kNotAllConverted));
  }
}

}  // namespace shell
