/*
 * Translates between numbered data formats, held as raw bytes, and Qt's MIME types. The type names
 * come from typeOf; putData turns bytes into MIME data and MimeSource::data turns them back, so
 * the two must stay mirror images. SourceMime works on demand: when Qt asks for a type,
 * retrieveData finds the format, gets its bytes from the source, converts them with putData and
 * keeps the result in fetched_. The registered names form one static list, so a private format's
 * number depends on the order of registration in this process, while its MIME type carries the
 * name.
 */
#include "platform/gui/mime_data.h"

#include <QBuffer>
#include <QImage>
#include <QUrl>
#include <cstring>

namespace gui {
namespace {

constexpr DataFormat kFirstRegisteredFormat = 0xC000;
constexpr DataFormat kStandardFormats[] = {kFormatText, kFormatUnicodeText, kFormatDib, kFormatFiles};
constexpr int kBmpFileHeaderSize = 14;
const QLatin1String kPrivateType("application/x-folionix-");
const QLatin1String kUriList("text/uri-list");

// A name's index here plus 0xC000 is its format number, so entries may be appended but not removed
// or reordered.
std::vector<std::string>& registeredNames() {
  static std::vector<std::string> names;
  return names;
}

QString typeOf(DataFormat format) {
  if (format == kFormatText || format == kFormatUnicodeText) return QStringLiteral("text/plain");
  if (format == kFormatDib) return QStringLiteral("application/x-qt-image");
  if (format == kFormatFiles) return kUriList;
  // A number below 0xC000 wraps to a huge index, so it takes the same way as an unregistered one:
  // its decimal digits become the suffix.
  const size_t index = format - kFirstRegisteredFormat;
  if (index >= registeredNames().size()) return kPrivateType + QString::number(format);
  return kPrivateType + QString::fromLatin1(QByteArray::fromStdString(registeredNames()[index]).toPercentEncoding());
}

/// The reverse of typeOf for the program's own formats.
DataFormat privateFormatOf(const QString& type) {
  const QByteArray name = type.mid(kPrivateType.size()).toLatin1();
  bool isNumber = false;
  // Digits alone are the number itself; another suffix is a name and gets registered if new, so
  // listing foreign data can lengthen the list.
  const DataFormat number = name.toUInt(&isNumber);
  return isNumber ? number : registerDataFormat(QByteArray::fromPercentEncoding(name).toStdString());
}

QByteArray toArray(const DataBytes& bytes) { return {reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes)}; }
DataBytes toBytes(const QByteArray& array) { return {array.begin(), array.end()}; }

QString textOf(DataFormat format, const DataBytes& bytes) {
  QString text = format == kFormatText ? QString::fromUtf8(toArray(bytes))
                                       : QString(reinterpret_cast<const QChar*>(bytes.data()), std::ssize(bytes) / 2);
  // Without a null, indexOf gives -1 and left(-1) keeps the whole text.
  text = text.left(text.indexOf(QChar::Null));
  // Pairs go first, or "a\r\nb" would end up with two breaks.
  return text.replace(QLatin1String("\r\n"), QLatin1String("\n")).replace(u'\r', u'\n');
}

DataBytes terminated(DataFormat format, const QString& text) {
  if (format == kFormatText) return toBytes(text.toUtf8().append('\0'));
  const auto* units = reinterpret_cast<const uint8_t*>(text.utf16());
  // The extra unit is the null that utf16() guarantees: "ab" gives 6 bytes.
  return {units, units + (text.size() + 1) * sizeof(char16_t)};
}

// The list is coded by hand because QUrl would damage names that are not UTF-8.
QByteArray uriListOf(const DataBytes& files) {
  QByteArray list;
  for (const std::string& path : unpackFileList(files)) {
    list += "file://" + QByteArray::fromStdString(path).toPercentEncoding("/") + "\r\n";
  }
  return list;
}

std::vector<std::string> localPathsIn(const QByteArray& uriList) {
  std::vector<std::string> paths;
  for (const QByteArray& line : uriList.split('\n')) {
    const QByteArray uri = line.trimmed();
    for (const std::string_view root : {"file:///", "file://localhost/"}) {
      if (!uri.startsWith(QByteArrayView(root.data(), std::ssize(root)))) continue;
      const QByteArray path = QByteArray::fromPercentEncoding(uri.mid(std::ssize(root) - 1));
      // A null inside a path would split it in two in the packed list.
      if (!path.contains('\0')) paths.push_back(path.toStdString());
    }
  }
  return paths;
}

QImage imageOf(const DataBytes& dib) { return QImage::fromData(toArray(dib), "DIB"); }

DataBytes dibOf(const QImage& image) {
  QBuffer file;
  image.save(&file, "BMP");
  // A DIB is a BMP file without its file header. A null image writes nothing and gives empty
  // bytes.
  return toBytes(file.data().mid(kBmpFileHeaderSize));
}

}  // namespace

DataFormat registerDataFormat(std::string_view name) {
  std::vector<std::string>& names = registeredNames();
  const auto index = static_cast<size_t>(std::ranges::find(names, name) - names.begin());
  if (index == names.size()) names.emplace_back(name);
  return kFirstRegisteredFormat + static_cast<DataFormat>(index);
}

// Each path is followed by one null, and no further null closes the list: "/a" and "/b" take 6
// bytes.
DataBytes packFileList(std::span<const std::string> paths) {
  DataBytes bytes;
  for (const std::string& path : paths) bytes.insert(bytes.end(), path.c_str(), path.c_str() + path.size() + 1);
  return bytes;
}

std::vector<std::string> unpackFileList(std::span<const uint8_t> bytes) {
  std::vector<std::string> paths;
  while (!bytes.empty() && bytes.front() != 0) {
    paths.emplace_back(bytes.begin(), std::ranges::find(bytes, 0));
    // The last path may lack its null; min keeps subspan within the bytes then.
    bytes = bytes.subspan(std::min(paths.back().size() + 1, bytes.size()));
  }
  return paths;
}

void putData(QMimeData& mime, DataFormat format, const DataBytes& bytes) {
  if (format == kFormatText || format == kFormatUnicodeText) return mime.setText(textOf(format, bytes));
  if (format == kFormatDib) return mime.setImageData(imageOf(bytes));
  mime.setData(typeOf(format), format == kFormatFiles ? uriListOf(bytes) : toArray(bytes));
}

void putCopiedFiles(QMimeData& mime, const DataBytes& files) {
  // This type wants bare line feeds and none after the last address.
  const QByteArray list = uriListOf(files).replace("\r\n", "\n").trimmed();
  mime.setData(QStringLiteral("x-special/gnome-copied-files"), "copy\n" + list);
}

std::vector<DataFormat> MimeSource::formats() const {
  if (!mime_) return {};
  std::vector<DataFormat> found;
  // Each question waits for seconds when the clipboard belongs to a program that hangs.
  const QStringList types = mime_->formats();
  for (const QString& type : types) {
    if (type.startsWith(kPrivateType)) found.push_back(privateFormatOf(type));
  }
  for (const DataFormat format : kStandardFormats) {
    if (types.contains(typeOf(format))) found.push_back(format);
  }
  return found;
}

std::optional<DataBytes> MimeSource::data(DataFormat format) const {
  if (!mime_ || !mime_->hasFormat(typeOf(format))) return std::nullopt;
  if (format == kFormatText || format == kFormatUnicodeText) return terminated(format, mime_->text());
  if (format == kFormatDib) return dibOf(qvariant_cast<QImage>(mime_->imageData()));
  const QByteArray bytes = mime_->data(typeOf(format));
  if (format != kFormatFiles) return toBytes(bytes);
  const std::vector<std::string> paths = localPathsIn(bytes);
  // A list with only remote addresses counts as no data, although formats() names kFormatFiles for
  // it.
  return paths.empty() ? std::nullopt : std::optional(packFileList(paths));
}

QStringList SourceMime::formats() const {
  QStringList types;
  for (const DataFormat format : formats_) types.append(typeOf(format));
  // Both text formats map to text/plain.
  types.removeDuplicates();
  return types;
}

QVariant SourceMime::retrieveData(const QString& type, QMetaType) const {
  // Where both text formats are offered, the one listed first is fetched for text/plain.
  const auto format = std::ranges::find(formats_, type, typeOf);
  if (format == formats_.end()) return {};
  // After detach() only what is already in fetched_ can be answered.
  if (source_ && !fetched_.hasFormat(type)) {
    if (const std::optional<DataBytes> bytes = source_->data(*format)) putData(fetched_, *format, *bytes);
  }
  return *format == kFormatDib ? fetched_.imageData() : QVariant(fetched_.data(type));
}

uint32_t effectsOf(Qt::DropActions actions) {
  static_assert(+kDropCopy == Qt::CopyAction && +kDropMove == Qt::MoveAction && +kDropLink == Qt::LinkAction);
  // The assertion lets the bits pass unchanged; the mask cuts others, so Qt::TargetMoveAction
  // (0x8002) becomes kDropMove.
  return actions.toInt() & (kDropCopy | kDropMove | kDropLink);
}

Qt::DropActions actionsOf(uint32_t effects) {
  return Qt::DropActions::fromInt(effects & (kDropCopy | kDropMove | kDropLink));
}

}  // namespace gui
