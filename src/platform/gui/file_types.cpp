/*
 * Finds the description and icon of a file extension in the MIME database and the installed icon
 * themes. Both answers are cached, each cache behind its own mutex. An icon request gets its type
 * first, which releases the type lock before the icon lock is taken, so the two are not held
 * together.
 */
#include "platform/gui/file_types.h"

#include <QFile>
#include <QMimeDatabase>
#include <QStandardPaths>
#include <algorithm>
#include <array>
#include <map>
#include <mutex>

namespace gui {
namespace {

/// The database takes long to answer, and a folder has many files of one kind.
struct FileType {
  QMimeType type;
  std::u16string description;
};

// Only the name is matched, so no such file has to exist. An unknown extension gives an empty
// FileType, whose invalid type makes fileTypeIcon answer null.
FileType lookUp(const std::u16string& extension) {
  const QString name = "file." + QString::fromStdU16String(extension);
  const QMimeType type = QMimeDatabase().mimeTypeForFile(name, QMimeDatabase::MatchExtension);
  if (type.isDefault()) return {};
  return {type, type.comment().toStdU16String()};
}

FileType typeOf(std::u16string_view extension) {
  constexpr size_t kMostKept = 1000;
  if (extension.starts_with(u'.')) extension.remove_prefix(1);
  if (extension.empty()) return {};
  static std::mutex lock;
  static std::map<std::u16string, FileType, std::less<>> known;
  const std::scoped_lock guard(lock);
  if (const auto found = known.find(extension); found != known.end()) return found->second;
  // Names that only look like extensions must not pile up.
  if (known.size() >= kMostKept) known.clear();
  const std::u16string key(extension);
  // Unknown extensions are kept too, and are not looked up again. The result is a copy, so a later
  // clear cannot invalidate it.
  return known.emplace(key, lookUp(key)).first->second;
}

// QIcon serves only the main thread of a program with a display, so the usual themes are searched here.
Image loadIcon(const QString& name, int32_t edge) {
  std::array sizes = {32, 48, 64, 128, 256, 24, 16};
  // Sizes that need no enlarging come first, in the listed order: an edge of 48 tries 48, 64, 128,
  // 256, then 32, 24, 16.
  std::ranges::stable_partition(sizes, [&](int size) { return size >= edge; });
  for (const int size : sizes) {
    for (const char* theme : {"hicolor", "Adwaita", "gnome"}) {
      const QString place = QString("icons/%1/%2x%2/mimetypes/%3.png").arg(theme).arg(size).arg(name);
      const QString path = QStandardPaths::locate(QStandardPaths::GenericDataLocation, place);
      if (path.isEmpty()) continue;
      QFile file(path);
      if (!file.open(QIODevice::ReadOnly)) continue;
      const QByteArray bytes = file.readAll();
      return Image::decode({reinterpret_cast<const uint8_t*>(bytes.data()), static_cast<size_t>(bytes.size())});
    }
  }
  return {};
}

}  // namespace

std::u16string fileTypeDescription(std::u16string_view extension) { return typeOf(extension).description; }

Image fileTypeIcon(std::u16string_view extension, int32_t edge) {
  const QMimeType type = typeOf(extension).type;
  if (!type.isValid()) return {};

  static std::mutex lock;
  static std::map<std::pair<QString, int32_t>, Image> icons;
  const std::scoped_lock guard(lock);
  // Keyed by type, so that jpg and jpeg share an icon. The null image placed here stays when
  // nothing is found, which saves another search.
  const auto [icon, isNew] = icons.try_emplace({type.name(), edge});
  if (isNew) icon->second = loadIcon(type.iconName(), edge);
  if (isNew && icon->second.isNull()) icon->second = loadIcon(type.genericIconName(), edge);
  return icon->second;
}

}  // namespace gui
