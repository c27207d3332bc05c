/*
 * Asks for files in dialogs and remembers where the user last chose some. Each question fills in a
 * FileRequest and passes it to `ask`, which adds the owner window and the starting folder, runs
 * the dialog and stores the folder of the answer. Questions about documents go through
 * askDocument, which derives the file types from the kind. Documents and files to catalog have
 * separate remembered folders. A cancel changes no preference and comes back as an empty optional
 * or vector.
 */
#include "apps/folionix/shell/file_questions.h"

#include "base/resources/module_resources.h"
#include "base/settings/prefs.h"
#include "framework/files/file_request.h"
#include "framework/windows/desktop.h"
#include "framework/windows/mdi_main_window.h"
#include "platform/system/file_system.h"
#include "platform/system/folders.h"

namespace shell {
namespace {

constexpr char kDocumentFolderPreference[] = "LastDocumentFolder";
constexpr char kAssetFolderPreference[] = "LastAssetFolder";

struct DocumentType {
  Text name;
  const char* extension;
};

// Kinds without a case of their own, kCatalog among them, count as catalogs.
DocumentType typeOf(DocumentKind kind) {
  switch (kind) {
    case DocumentKind::kCollection:
      return {Text::kCollectionFiles, "kfe"};
    case DocumentKind::kRecordExport:
      return {Text::kRecordFiles, "kre"};
    case DocumentKind::kCategoryExport:
      return {Text::kCategoryFiles, "kce"};
    case DocumentKind::kQuery:
      return {Text::kQueryFiles, "kqe"};
    default:
      return {Text::kCatalogFiles, "kcf"};
  }
}

/// Starts in the folder that the preference remembers.
std::vector<CXString> ask(FileRequest request, const char* folderPreference) {
  request.owner = ZT_MDIMainWindow::GetMDIFrameWindow();
  // The home folder serves until a choice has been remembered.
  request.folder = CPrefs().getPrefString(folderPreference, platform::homeFolder());
  const ZT_ModalScope modal;
  std::vector<CXString> paths = askForFiles(request).paths;
  // The first path decides for all of them. For a chosen folder it is the parent that is kept:
  // after "/home/a/pictures" the next dialog starts in "/home/a", where its neighbours are.
  if (!paths.empty()) CPrefs().setPrefString(folderPreference, platform::parentPath(paths.front().toUtf8()));
  return paths;
}

std::optional<CXString> askDocument(FileRequest request, DocumentKind kind) {
  const DocumentType type = typeOf(kind);
  request.defaultExtension = type.extension;
  // For kQuery the first type is "*.kqe", followed by all files.
  request.types = {{moduleString(type.name), {CXString("*.") + type.extension}},
                   {moduleString(Text::kAllFiles), {"*"}}};
  if (request.kind == FileRequestKind::kOpen && kind == DocumentKind::kCatalog) {
    // Inserted before the last entry, so that all files stay at the end: catalogs, backups,
    // queries, all files.
    request.types.insert(request.types.end() - 1,
                         {{moduleString(Text::kBackupFiles), {"*.bak"}}, {moduleString(Text::kQueryFiles), {"*.kqe"}}});
  }
  const auto paths = ask(std::move(request), kDocumentFolderPreference);
  return paths.empty() ? std::nullopt : std::optional(paths.front());
}

}  // namespace

std::optional<CXString> askFileToOpen(Text title, DocumentKind kind) {
  return askDocument({.kind = FileRequestKind::kOpen, .title = moduleString(title)}, kind);
}

std::optional<CXString> askFileToSave(Text title, DocumentKind kind, const CXString& name, bool isNew) {
  // The name comes without an extension: "Trip" as a kQuery is proposed as "Trip.kqe".
  const CXString fileName = name + '.' + typeOf(kind).extension;
  return askDocument({.kind = FileRequestKind::kSave, .title = moduleString(title), .name = fileName, .isNew = isNew},
                     kind);
}

std::optional<CXString> askOldCatalog() {
  // Goes past askDocument, so it sets no default extension and offers no backups or queries, but
  // it shares the documents' folder.
  const auto paths = ask(
      {.kind = FileRequestKind::kOpen,
       .title = moduleString(Text::kChooseOldCatalog),
       .types = {{moduleString(Text::kOldCatalogFiles), {"*.kcf", "*.KCF"}}, {moduleString(Text::kAllFiles), {"*"}}}},
      kDocumentFolderPreference);
  return paths.empty() ? std::nullopt : std::optional(paths.front());
}

std::vector<CXString> askFilesToCatalog() {
  return ask({.kind = FileRequestKind::kOpenMany, .title = moduleString(Text::kChooseFiles)}, kAssetFolderPreference);
}

std::vector<CXString> askFolderToCatalog() {
  return ask({.kind = FileRequestKind::kFolder, .title = moduleString(Text::kChooseFolder)}, kAssetFolderPreference);
}

}  // namespace shell
