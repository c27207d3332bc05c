/*
 * Resolves font descriptions to QFonts and measures text with them. A Font holds only a shared
 * record, found by its description in a table behind a mutex; a default Font has none and uses the
 * desktop's. The measuring methods all go through native(), which reuses the QFont on the main
 * thread and builds a new one elsewhere.
 */
#include "platform/gui/font.h"

#include <QFont>
#include <QFontInfo>
#include <QFontMetrics>
#include <QGuiApplication>
#include <QThread>
#include <map>
#include <mutex>
#include <ranges>

#include "platform/gui/application.h"
#include "platform/gui/qt_conversions.h"

namespace gui {
namespace {

constexpr int kUnlimited = 1 << 24;

/// Always sized in pixels, so that it means the same on a screen, an image and a printer.
QFont makeFont(const FontDescription& description) {
  ensureApplication();
  const QFont desktop = QGuiApplication::font();
  QFont font(description.family.empty() ? desktop.family() : toQt(description.family));
  // Qt gives a pixel size of -1 for a font set in points, which is then converted: 12 points
  // become 12 * 96 / 72 = 16 pixels.
  const int desktopSize =
      desktop.pixelSize() > 0 ? desktop.pixelSize() : qRound(desktop.pointSizeF() * kPixelsPerInch / kPointsPerInch);
  font.setPixelSize(description.pixelSize > 0 ? description.pixelSize : desktopSize);
  font.setBold(description.bold);
  font.setItalic(description.italic);
  font.setUnderline(description.underline);
  font.setStrikeOut(description.strikeOut);
  return font;
}

}  // namespace

struct Font::Record {
  FontDescription description;
  /// Qt keeps font engines by thread, so only the main thread reuses a QFont.
  mutable std::optional<QFont> onMainThread;
};

Font::Font(const FontDescription& description) {
  static std::mutex lock;
  // Weak, so that the table keeps no record alive. An entry whose last Font has gone fails to
  // lock, and is replaced below.
  static std::map<FontDescription, std::weak_ptr<const Record>> records;
  const std::scoped_lock guard(lock);
  if (const auto found = records.find(description); found != records.end()) record_ = found->second.lock();
  if (record_) return;
  // Swept only when a new record is made, which keeps the table from growing with descriptions no
  // longer in use.
  std::erase_if(records, [](const auto& entry) { return entry.second.expired(); });
  record_ = std::make_shared<const Record>(Record{description, {}});
  records[description] = record_;
}

const Font::Record& Font::record() const {
  // Never destroyed: it may be used until Qt has gone.
  static const Record* const desktop = new Record;
  return record_ ? *record_ : *desktop;
}

QFont Font::native() const {
  ensureApplication();
  if (QThread::currentThread() != qApp->thread()) return makeFont(description());
  // Needs no lock, because other threads have returned above.
  std::optional<QFont>& font = record().onMainThread;
  if (!font) font = makeFont(description());
  return *font;
}

const FontDescription& Font::description() const { return record().description; }
std::u16string Font::family() const { return QFontInfo(native()).family().toStdU16String(); }
int32_t Font::pixelSize() const { return native().pixelSize(); }
int32_t Font::ascent() const { return QFontMetrics(native()).ascent(); }
int32_t Font::cellHeight() const { return QFontMetrics(native()).height(); }
int32_t Font::lineHeight() const { return std::max(cellHeight(), QFontMetrics(native()).lineSpacing()); }
int32_t Font::width(std::u16string_view text) const { return QFontMetrics(native()).horizontalAdvance(toQt(text)); }

size_t Font::fittingLength(std::u16string_view text, int32_t room) const {
  if (width(text) <= room) return text.size();
  const auto lengths = std::views::iota(uint32_t{1}, static_cast<uint32_t>(text.size()) + 1);
  const auto fits = [&](uint32_t length) { return width(text.substr(0, length)) <= room; };
  // A binary search, which relies on longer prefixes being no narrower. If 6 of 10 units fit, the
  // first length that does not is 7, at index 6, so the answer is 6. It is 0 when not even one
  // unit fits.
  const size_t length = std::ranges::partition_point(lengths, fits) - lengths.begin();
  // A cut after a high surrogate would split a pair, so that unit is left out as well.
  return length > 0 && QChar::isHighSurrogate(text[length - 1]) ? length - 1 : length;
}

Size Font::measure(std::u16string_view text, int32_t width, const TextFormat& format) const {
  // Without word breaks `width` has no effect, and only line breaks in the text end a line.
  const QRect room(0, 0, format.wordBreak ? width : kUnlimited, kUnlimited);
  return fromQt(QFontMetrics(native()).boundingRect(room, toQtFlags(format), toQtLines(text, format)).size());
}

// singleLine wins over wordBreak. endEllipsis sets no flag here.
int toQtFlags(const TextFormat& format) {
  int flags = toQt(format.alignment);
  flags |= format.centerVertically ? Qt::AlignVCenter : Qt::AlignTop;
  if (format.singleLine) flags |= Qt::TextSingleLine;
  if (format.wordBreak && !format.singleLine) flags |= Qt::TextWordWrap;
  if (format.mnemonics) flags |= Qt::TextShowMnemonic;
  if (format.expandTabs) flags |= Qt::TextExpandTabs;
  return flags;
}

QString toQtLines(std::u16string_view text, const TextFormat& format) {
  // Pairs are replaced first, or "\r\n" would become two line breaks.
  QString lines = toQt(text).replace(QLatin1String("\r\n"), QLatin1String("\n")).replace(u'\r', u'\n');
  return format.singleLine ? lines.replace(u'\n', u' ') : lines;
}

}  // namespace gui
