// How the find window saves and loads queries.
#include <algorithm>

#include "apps/folionix/find/find_window.h"
#include "apps/folionix/find/query_dialogs.h"
#include "apps/folionix/find/texts.h"
#include "apps/folionix/shell/application.h"
#include "apps/folionix/shell/collection_window.h"
#include "base/references/portable_file_ref.h"
#include "base/resources/module_resources.h"
#include "framework/files/file_request.h"
#include "framework/text/text_field.h"
#include "framework/windows/desktop.h"
#include "platform/system/file_system.h"
#include "ui/dialogs/generic_dialogs.h"

using namespace finding;

namespace {

// Saves and loads queries, either by name among the saved queries of the session or as files.
// Saving starts from GetQueryText and ends early if that gives nothing. Loading ends in ShowQuery,
// which forgets the names remembered so far and answers the one to remember now. The remembered
// names and the last query decide what the next saving proposes and how it asks before replacing.
constexpr char kExtension[] = "kqe";

CXString proposedName(const CCollectionWindow& owner) {
  CXString name = owner.GetCollectionTitle() + ' ' + moduleString(Text::kQueryNameSuffix);
  ufiSubstituteSecureName(&name);
  return name;
}

/// So that nobody who only confirms the proposal for a new query replaces the one that got it before.
CXString unusedName(const CXString& proposed, const std::vector<CXString>& names) {
  CXString name = proposed;
  const auto isTaken = [&](const CXString& other) { return other.equals(name, kCompareIgnoreCase); };
  // The test refers to `name` itself, so each round checks the newest candidate. If "Find" and
  // "find 2" are taken, the answer is "Find 3".
  for (int32_t number = 2; std::ranges::any_of(names, isTaken); ++number) name = proposed + ' ' + CXString(number);
  return name;
}

/// `isExpected` is for the query that the user has been working on. Another one may only happen to have the name.
bool confirmReplacing(const CXString& name, Text question, bool isExpected) {
  const CXString replace = moduleString(Text::kReplace);
  // The answer is compared by address, not by text: it is the label passed in if the user chose to
  // replace. That label is also the default button when `isExpected`, otherwise Cancel is.
  return dlgShowDialog2(kDlgIconWarning, CXString::formatted(moduleString(question), name), &replace, kDlgCancel, {},
                        {}, isExpected ? &replace : DialogLabel(kDlgCancel)) == &replace;
}

CXString fileNameOf(const CXString& path) { return platform::fileName(path.toUtf8()); }

}  // namespace

SavedQueries CFindWindow::GetSavedQueries() const { return {owner_->GetSession(), scope_.table()}; }

void CFindWindow::SaveQuery() {
  const auto query = GetQueryText();
  const SavedQueries saved = GetSavedQueries();
  CXString name = lastQueryName_.isEmpty() ? unusedName(proposedName(*owner_), saved.names()) : lastQueryName_;
  bool shared = false;
  // Without a valid query the dialog does not even open.
  if (!query || !RunSaveQueryDialog(this, saved, &name, &shared)) return;
  if (std::ranges::count(saved.names(), name) > 0) {
    const bool stopsSharing = saved.isShared(name) && !shared;
    const bool isLast = name == lastQueryName_;
    // What is stored now is compared with what this window last loaded or saved, which shows a
    // change made by somebody else.
    const bool isChanged = isLast && saved.load({name}) != lastQuery_;
    // Ending the sharing is asked about first, even if the query has also been changed.
    const Text question = stopsSharing ? Text::kAskUnshareQuery
                          : isChanged  ? Text::kAskReplaceChangedQuery
                                       : Text::kAskReplaceQuery;
    if (!confirmReplacing(name, question, isLast && !isChanged && !stopsSharing)) return;
  }
  // Remembered before saving, so that another try after a failure proposes the same name.
  // `lastQuery_` changes only on success.
  lastQueryName_ = name;
  if (saved.save(name, *query, shared)) {
    lastQuery_ = *query;
  } else if (owner_->IsCutOff()) {
    // No error shows before the connection is back.
    CApplication::Instance()->NoteWorkWasCutOff();
  }
}

std::optional<CXString> CFindWindow::AskForFile(bool toSave) {
  FileRequest request{.kind = toSave ? FileRequestKind::kSave : FileRequestKind::kOpen,
                      .title = moduleString(toSave ? Text::kSaveQueryFile : Text::kLoadQueryFile),
                      .folder = GetQueryFolderPath(scope_.table()),
                      .defaultExtension = kExtension,
                      .types = {{moduleString(Text::kQueryFiles), {CXString("*.") + kExtension}}},
                      .owner = GetPlatformWindow()};
  request.isNew = lastFileName_.isEmpty();
  // A name is proposed only for saving. The extension is added after proposedName has made its
  // substitutions.
  if (toSave) request.name = request.isNew ? proposedName(*owner_) + '.' + kExtension : lastFileName_;
  const ZT_ModalScope modal;
  const std::vector<CXString> paths = askForFiles(request).paths;
  // No path means that no file was chosen.
  return paths.empty() ? std::nullopt : std::optional(paths.front());
}

void CFindWindow::SaveQueryToFile() {
  const auto query = GetQueryText();
  const auto path = query ? AskForFile(true) : std::nullopt;
  // Only the name is kept, without its folder, and only once the file has been written.
  if (path && WriteQueryFile(*path, query->text)) lastFileName_ = fileNameOf(*path);
}

// Clears both names, so callers must set theirs from the answer afterwards. The answer is empty if
// some line of a simple query was not understood, and the next saving then proposes a new name.
CXString CFindWindow::ShowQuery(const QueryText& query, const CXString& name) {
  // Saved in the other way, it is a new one, and no longer that which was shown before.
  lastQueryName_ = lastFileName_ = {};
  if (query.complex) complexField_->SetText_Unicode(query.text);
  SetComplexView(query.complex);
  const bool isWhole = query.complex || SetQueryText(query.text);
  return isWhole ? name : CXString();
}

void CFindWindow::LoadQuery(const QueryEntry& entry) {
  const auto query = GetSavedQueries().load(entry);
  if (!query) return;
  (entry.isFile ? lastFileName_ : lastQueryName_) = ShowQuery(*query, entry.name);
  // Kept as it was loaded, for the comparison in SaveQuery.
  if (!entry.isFile) lastQuery_ = *query;
}

void CFindWindow::LoadQuery() {
  CXString name;
  if (RunChooseQueryDialog(QueryChoice::kLoad, this, GetSavedQueries(), &name)) LoadQuery({name});
}

void CFindWindow::LoadQueryFromFile() {
  const auto path = AskForFile(false);
  const auto query = path ? ReadQueryFile(*path) : std::nullopt;
  // If the file cannot be read, the window keeps its present query and names.
  if (query) lastFileName_ = ShowQuery(*query, fileNameOf(*path));
}
