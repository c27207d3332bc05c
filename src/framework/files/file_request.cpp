#include "framework/files/file_request.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QButtonGroup>
#include <QCompleter>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFileIconProvider>
#include <QFileSystemModel>
#include <QGridLayout>
#include <QHeaderView>
#include <QItemSelectionModel>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPointer>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>
#include <QTreeView>
#include <QWindow>
#include <algorithm>
#include <optional>

#include "base/references/portable_file_ref.h"
#include "platform/gui/application.h"
#include "platform/gui/qt_conversions.h"
#include "platform/gui/screen.h"
#include "platform/gui/widget.h"

namespace {

using gui::toQt;

constexpr int kFolderChosen = QDialog::Accepted + 1;

constexpr QSize kDialogSize(860, 520);

/// Where a question starts that names no folder.
QString& lastFolder() {
  static QString folder = QDir::homePath();
  return folder;
}

/// Cameras write "JPG" where filters say "jpg", so a pattern is given in both cases.
QString inAnyCase(const QString& pattern) {
  if (pattern == "*.*") return "*";
  return pattern.toLower() == pattern.toUpper() ? pattern : pattern.toLower() + ' ' + pattern.toUpper();
}

QStringList nameFilters(const std::vector<FileType>& types) {
  QStringList filters;
  for (const FileType& type : types) {
    QStringList patterns;
    for (const CXString& pattern : type.patterns) patterns << inAnyCase(toQt(pattern.view()));
    filters << toQt(type.name.view()) + " (" + patterns.join(' ') + ')';
  }
  return filters;
}

/// With the dot.
QStringList extensionsOf(const FileRequest& request) {
  QStringList extensions('.' + toQt(request.defaultExtension.view()));
  for (const FileType& type : request.types) {
    for (const CXString& pattern : type.patterns) {
      if (pattern.startsWith(u"*.") && pattern != u"*.*") extensions << toQt(pattern.view()).mid(1);
    }
  }
  return extensions;
}

/// With a number when there is a file of that name, which people who only confirm the proposal would lose.
QString unusedName(const QDir& folder, const QString& proposed, const QString& extension) {
  const QString ending = proposed.endsWith(extension, Qt::CaseInsensitive) ? extension : QString();
  const QString stem = proposed.chopped(ending.size());
  QString name = stem;
  for (int number = 2; folder.exists(name + extension); ++number) name = stem + ' ' + QString::number(number);
  return name + ending;
}

/// Qt selects what is named on the way while a path is typed, prefers that to the typed text, and may answer both.
class FileDialog final : public QFileDialog {
 public:
  explicit FileDialog(QWidget* parent) : QFileDialog(parent) {}

  /// A new name that ends with none of them gets the first. Qt takes what follows any dot for an extension.
  void setExtensions(const QStringList& extensions) { extensions_ = extensions; }

  /// For a new file. The name that is shown follows the folder until the user edits it.
  void proposeNewName(const QString& name, const QString& extension) {
    auto* const field = findChild<QLineEdit*>("fileNameEdit");
    const auto propose = [=, shown = QString()](const QString& folder) mutable {
      if (field->text() == shown) field->setText(shown = unusedName(folder, name, extension));
    };
    connect(this, &QFileDialog::directoryEntered, this, propose);
    Q_EMIT directoryEntered(directory().path());
  }

  /// Whether Qt has asked about the file that was chosen at last.
  bool hasAskedToReplace() const { return asksToReplace_; }

  /// From when on Qt's own widgets are there, if it uses them.
  void preferTypedNames() {
    name_ = findChild<QLineEdit*>("fileNameEdit");
    for (const char* view : {"listView", "treeView"}) {
      if (auto* list = findChild<QAbstractItemView*>(view)) list_ = list;
    }
    if (!name_ || !list_) return;
    connect(name_, &QLineEdit::textEdited, this, [this] { typed_ = true; });
    name_->completer()->popup()->installEventFilter(this);
    connect(list_->selectionModel(), &QItemSelectionModel::selectionChanged, this,
            [this] { typed_ = typed_ && name_->hasFocus(); });
  }

 private:
  /// Qt drops a click that closes the list of proposals, though it was meant for what is beneath.
  bool eventFilter(QObject* receiver, QEvent* event) override {
    auto* const proposals = qobject_cast<QAbstractItemView*>(receiver);
    if (!proposals || event->type() != QEvent::MouseButtonPress) return QFileDialog::eventFilter(receiver, event);
    const auto& press = static_cast<const QMouseEvent&>(*event);
    const QPointF place = windowHandle()->mapFromGlobal(press.globalPosition());
    if (proposals->rect().contains(press.position().toPoint()) || !rect().contains(place.toPoint())) return false;
    proposals->hide();
    QCoreApplication::postEvent(
        windowHandle(), new QMouseEvent(QEvent::MouseButtonPress, place, place, press.globalPosition(), press.button(),
                                        press.buttons(), press.modifiers()));
    return true;
  }

  void accept() override {
    if (typed_ && !name_->text().isEmpty()) list_->selectionModel()->clearSelection();
    if (!extensions_.isEmpty() && !list_->selectionModel()->hasSelection()) completeName();
    asksToReplace_ =
        acceptMode() == AcceptSave && !testOption(DontConfirmOverwrite) && QFileInfo::exists(selectedFiles().value(0));
    QFileDialog::accept();
  }

  /// Before Qt asks whether to replace the file of that name.
  void completeName() {
    const QString path = selectedFiles().value(0);
    const auto endsName = [&path](const QString& extension) { return path.endsWith(extension, Qt::CaseInsensitive); };
    if (path.isEmpty() || QFileInfo(path).isDir() || std::ranges::any_of(extensions_, endsName)) return;
    name_->setText(name_->text() + extensions_.front());
  }

  QLineEdit* name_ = nullptr;
  QAbstractItemView* list_ = nullptr;
  bool typed_ = false;
  bool asksToReplace_ = false;
  QStringList extensions_;
};

void configure(FileDialog& dialog, const FileRequest& request) {
  constexpr QFileDialog::FileMode kModes[] = {QFileDialog::ExistingFile, QFileDialog::ExistingFiles,
                                              QFileDialog::AnyFile, QFileDialog::Directory};
  // Only Qt's own dialog has room for more controls, and asks about the name with its extension before it replaces a
  // file: others ask about what was typed, and Qt adds the extension afterwards.
  const bool saves = request.kind == FileRequestKind::kSave;
  dialog.setOption(QFileDialog::DontUseNativeDialog,
                   saves || !request.choices.empty() || !request.folderButton.isEmpty());
  dialog.setFileMode(kModes[static_cast<int>(request.kind)]);
  dialog.setAcceptMode(saves ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
  dialog.setOption(QFileDialog::ShowDirsOnly, request.kind == FileRequestKind::kFolder);
  dialog.setOption(QFileDialog::DontConfirmOverwrite, !request.confirmOverwrite);
  dialog.setOption(QFileDialog::HideNameFilterDetails);
  if (saves && !request.defaultExtension.isEmpty()) {
    dialog.setDefaultSuffix(toQt(request.defaultExtension.view()));
    dialog.setExtensions(extensionsOf(request));
  }
  if (!request.title.isEmpty()) dialog.setWindowTitle(toQt(request.title.view()));
  if (!request.types.empty()) dialog.setNameFilters(nameFilters(request.types));
  dialog.setDirectory(request.folder.isEmpty() ? lastFolder() : toQt(request.folder.view()));
  CXString name = request.name;
  // A proposal may come from a catalog that is called "2024/25", which would be a file in another folder.
  if (saves) ufiSubstituteSecureName(&name);
  if (name.isEmpty()) return;
  if (saves && request.isNew) {
    dialog.proposeNewName(toQt(name.view()), '.' + toQt(request.defaultExtension.view()));
  } else {
    dialog.selectFile(toQt(name.view()));
  }
}

/// As it comes, Qt's own dialog cuts off sizes, types and dates.
void widenColumns(QFileDialog& dialog) {
  const auto* list = dialog.findChild<QTreeView*>();
  if (!list) return;
  // Large displays can be small when they are scaled, and the buttons are at the bottom.
  const QWidget& shownOn = dialog.parentWidget() ? *dialog.parentWidget() : dialog;
  dialog.resize(kDialogSize.boundedTo(shownOn.screen()->availableSize() - QSize(0, gui::titleBarHeight())));
  list->header()->setStretchLastSection(false);
  list->header()->setSectionResizeMode(0, QHeaderView::Stretch);
  for (int column = 1; const char* sample : {"888.88 bytes", "plain text document", "88 May 8888 88:88:88"}) {
    list->header()->resizeSection(column++, list->fontMetrics().horizontalAdvance(QString(sample) + "MM"));
  }
}

QButtonGroup* addChoices(QFileDialog& dialog, const FileRequest& request) {
  auto* group = new QButtonGroup(&dialog);
  auto* grid = qobject_cast<QGridLayout*>(dialog.layout());
  for (int index = 0; grid && index < std::ssize(request.choices); ++index) {
    auto* button = new QRadioButton(toQt(request.choices[index].view()));
    button->setChecked(index == request.choice);
    group->addButton(button, index);
    grid->addWidget(button, grid->rowCount(), 1, 1, -1);
  }
  return group;
}

/// The folder that is typed or selected, or else the one that is shown. None when what is typed does not exist.
std::optional<QString> folderMeant(const QFileDialog& dialog) {
  const QDir shown = dialog.directory();
  QFileInfo meant;
  if (const QString typed = dialog.findChild<QLineEdit*>("fileNameEdit")->text(); !typed.isEmpty()) {
    meant = QFileInfo(shown, typed);
    if (!meant.exists()) return std::nullopt;
  } else if (const auto rows = dialog.findChild<QTreeView*>()->selectionModel()->selectedRows(); rows.size() == 1) {
    meant = QFileInfo(rows[0].data(QFileSystemModel::FilePathRole).toString());
  }
  return meant.isDir() ? meant.absoluteFilePath() : shown.absolutePath();
}

void addFolderButton(QFileDialog& dialog, const CXString& text) {
  auto* buttons = dialog.findChild<QDialogButtonBox*>();
  if (text.isEmpty() || !buttons) return;
  QObject::connect(buttons->addButton(toQt(text.view()), QDialogButtonBox::ActionRole), &QPushButton::clicked, &dialog,
                   [&dialog = static_cast<QDialog&>(dialog), &files = dialog] {
                     // Qt's dialog says itself that a name does not exist, and stays open.
                     folderMeant(files) ? dialog.done(kFolderChosen) : dialog.accept();
                   });
}

}  // namespace

FileAnswer askForFiles(const FileRequest& request) {
  FileAnswer answer{.paths = {}, .choice = request.choice};
  if (!gui::isInteractive()) return answer;
  gui::ensureApplication();
  const QWidget* owner = request.owner ? request.owner->native() : nullptr;
  // The owner may be closed while the dialog is open, and then takes the dialog with it.
  const QPointer<FileDialog> dialog = new FileDialog(owner ? owner->window() : QApplication::activeWindow());
  configure(*dialog, request);
  dialog->preferTypedNames();
  widenColumns(*dialog);
  const QButtonGroup* choices = addChoices(*dialog, request);
  addFolderButton(*dialog, request.folderButton);
  const int result = dialog->exec();
  if (result != QDialog::Rejected && dialog) {
    const QStringList paths =
        result == kFolderChosen ? QStringList(folderMeant(*dialog).value_or(QString())) : dialog->selectedFiles();
    for (const QString& path : paths) answer.paths.emplace_back(QDir::cleanPath(path).toStdU16String());
    if (choices->checkedButton()) answer.choice = choices->checkedId();
    answer.replaces = dialog->hasAskedToReplace();
    // A folder that one question has asked for, such as that of the programs, is no place for the next to start in.
    if (request.folder.isEmpty() && !paths.isEmpty()) lastFolder() = QFileInfo(paths.front()).absolutePath();
  }
  delete dialog;
  return answer;
}

gui::Image fileIcon(const CXString& path, int32_t edge) {
  gui::ensureApplication();
  return gui::Image(QFileIconProvider().icon(QFileInfo(toQt(path.view()))).pixmap(edge).toImage());
}
