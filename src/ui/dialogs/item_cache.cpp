/*
 * Writes a dialog's finished layout to a file of fixed-size records and reads it back. Both ways
 * go through kFields in the same order, which keeps encode and decode in step. LoadItemList stamps
 * the source files, then tries two places in turn and takes the first file that decode accepts;
 * SaveItemList stops at the first of them that it can write. The key in the header binds a file to
 * its sources, look, screen and language, and a file whose key differs counts as no cache.
 */
#include "ui/dialogs/item_cache.h"

#include <zlib.h>

#include <variant>

#include "base/bytes/byte_reader.h"
#include "base/bytes/byte_writer.h"
#include "base/language/language.h"
#include "base/resources/resource_files.h"
#include "platform/gui/font.h"
#include "platform/gui/screen.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"
#include "platform/system/folders.h"
#include "ui/dialogs/dialog_loader.h"
#include "ui/dialogs/dialog_metrics.h"

namespace dialogs {
namespace {

using Item = tDialogItemRec;

// Any change to the record's layout needs another marker, or files of the old layout with the same
// size would be misread.
constexpr int32_t kMarker = 17;
constexpr size_t kTitleBytes = 1024;
// 4 for the kind, 4 for each number or Unused in kFields, and kItemTextBytes for each text. A new
// field changes this total, by which decode counts the items.
constexpr size_t kRecordBytes = 708;
constexpr size_t kMaxFileBytes = 8 << 20;

/// The place of a run-time field: always written with this value, and never read.
struct Unused {
  int32_t value = 0;
};

using Field = std::variant<int32_t Item::*, bool Item::*, CXString Item::*, char16_t Item::*, Unused>;

/// A record, after its kind.
constexpr Field kFields[] = {&Item::text,
                             &Item::x,
                             &Item::y,
                             &Item::height,
                             &Item::width,
                             &Item::id,
                             &Item::level,
                             &Item::disabled,
                             &Item::indent,
                             &Item::glue,
                             &Item::gapBelow,
                             &Item::leftAlign,
                             &Item::rightAlign,
                             &Item::yRef,
                             &Item::yCenter,
                             &Item::xCenter,
                             &Item::smallFont,
                             &Item::sameWidth,
                             &Item::sameWidthAsPopupEditPart,
                             &Item::lineCount,
                             &Item::textWidth,
                             &Item::accelerator,
                             &Item::keyItem,
                             &Item::image,
                             &Item::imageFile,
                             &Item::layoutLevel,
                             &Item::frame,
                             &Item::bold,
                             &Item::editable,
                             &Item::lines,
                             &Item::hasSample,
                             &Item::readOnly,
                             &Item::password,
                             &Item::keyFilter,
                             &Item::hScroll,
                             &Item::horizontal,
                             &Item::checkbox,
                             &Item::bottomRef,
                             &Item::header,
                             &Item::sorted,
                             &Item::customDraw,
                             &Item::imageHeight,
                             &Item::imageWidth,
                             &Item::icon,
                             Unused{},
                             Unused{Item::kNoPage},
                             Unused{},
                             Unused{},
                             Unused{},
                             &Item::extraWidth};

void writeText(ByteWriter& out, const CXString& text, size_t bytes) {
  std::string padded(bytes, '\0');
  text.getAsUTF8(padded.data(), bytes);
  out.text(padded);
}

CXString readText(ByteReader& in, size_t bytes) {
  // The last byte is given up for a terminator: a title keeps at most 1023 of its 1024 bytes.
  // Without a zero, find gives npos and all that is left is the text.
  const std::string_view text = in.text(bytes).substr(0, bytes - 1);
  return text.substr(0, text.find('\0'));
}

struct FieldWriter {
  ByteWriter& out;
  const Item& item;

  void operator()(Unused field) { out.i32(field.value); }
  void operator()(CXString Item::*field) { writeText(out, item.*field, kItemTextBytes); }
  // Takes the numbers, and bool and char16_t too, each as 4 bytes; texts go to the exact overload
  // above rather than to this template.
  void operator()(auto field) { out.i32(item.*field); }
};

struct FieldReader {
  ByteReader& in;
  Item& item;

  // Reads the four bytes and drops them, or the fields after it would shift.
  void operator()(Unused) { in.i32(); }
  void operator()(CXString Item::*field) { item.*field = readText(in, kItemTextBytes); }
  template <class Number>
  void operator()(Number Item::*field) {
    item.*field = static_cast<Number>(in.i32());
  }
};

uint32_t checksumOf(ByteSpan bytes) { return crc32_z(0, bytes.data(), bytes.size()); }

/// The end of the header: what the layout was made for. Three bytes of a checksum stand for the description and its
/// texts, for the font and the scale, and for the number of items, so that a file which ends early is refused too.
std::vector<uint8_t> layoutKey(uint32_t sources, size_t itemCount) {
  // Fills dm before its bytes go into the checksum below; a key taken earlier might not match
  // later ones.
  forceInitMetrics();
  const gui::Font font;
  ByteWriter look;
  look.utf16(font.family()).i32(font.pixelSize()).f64(gui::screenScale()).u32(sources).u64(itemCount);
  look.bytes({reinterpret_cast<const uint8_t*>(&dm), sizeof dm});

  const gui::Size screen = gui::mainScreenSize();
  // The checksum gives up its top byte to make room for the language, which has to fit into eight
  // bits: 0x12345678 and language 3 become 0x34567803.
  return ByteWriter()
      .i32(screen.width)
      .i32(screen.height)
      .u32(checksumOf(look.view()) << 8 | uiuGetModuleDefaultLanguage())
      .take();
}

std::optional<DialogDescription> decode(ByteSpan bytes, uint32_t sources) {
  ByteReader in(bytes);
  if (in.i32() != kMarker) return std::nullopt;
  // The braces matter: they make the title, the width and the height be read in this order, which
  // function arguments would not promise.
  DialogDescription dialog{readText(in, kTitleBytes), {in.i32(), in.i32()}};
  const ByteSpan key = in.bytes(layoutKey(sources, 0).size());
  // The count is not stored but worked out from the size and confirmed by the key: five records
  // cut down to four still divide evenly, yet their key was made for five.
  const size_t count = in.remaining() / kRecordBytes;
  if (count == 0 || in.remaining() % kRecordBytes != 0 || !std::ranges::equal(key, layoutKey(sources, count))) {
    return std::nullopt;
  }

  dialog.items.resize(count);
  for (Item& item : dialog.items) {
    item.type = static_cast<DialogItemKind>(in.i32());
    // The range relies on kButton being the first kind and kRadioGroupEnd the last.
    if (item.type < DialogItemKind::kButton || item.type > DialogItemKind::kRadioGroupEnd) return std::nullopt;
    for (const Field& field : kFields) std::visit(FieldReader{in, item}, field);
  }
  return dialog;
}

std::string encode(const DialogDescription& dialog, uint32_t sources) {
  ByteWriter out;
  writeText(out.i32(kMarker), dialog.title, kTitleBytes);
  out.i32(dialog.size.width).i32(dialog.size.height).bytes(layoutKey(sources, dialog.items.size()));
  for (const Item& item : dialog.items) {
    out.i32(static_cast<int32_t>(item.type));
    for (const Field& field : kFields) std::visit(FieldWriter{out, item}, field);
  }
  return {out.view().begin(), out.view().end()};
}

std::optional<ResourceFile> findSource(const CXString& fileName, const osFileSpec& module) {
  return findResourceFile(fileName, module, uiuGetModuleDefaultLanguage());
}

uint32_t stampOfSources(const CXString& name, const osFileSpec& module, const ResourceFile& description) {
  std::vector<CXString> paths{description.path};
  // The texts are optional; without them the stamp is of the description alone.
  if (const auto texts = findSource(name + u".Strings.xml", module)) paths.push_back(texts->path);
  return stampOfFiles(paths);
}

std::string folderOf(const std::string& path) { return path.substr(0, path.rfind('/')); }

/// In the order of preference. Each resource folder has a folder of its own among the user's caches.
std::array<std::string, 2> cachePaths(const CXString& name, const ResourceFile& description) {
  const std::string source = description.path.toUtf8();
  // The checksum of the source folder tells dialogs of the same name in different folders apart:
  // /a/Login.xml has /a/Login.res beside it, and in the user's cache a Login.res in a folder named
  // by eight hex digits.
  const std::string own = CXString::formatted("%08x/%s.res", checksumOf(bytesOf(folderOf(source))), name).toUtf8();
  return {source.substr(0, source.rfind('.')) + ".res", platform::cacheHome() + "/folionix/dialogs/" + own};
}

}  // namespace

bool LoadItemList(const CXString& name, const osFileSpec& module, DialogDescription* dialog) {
  const auto description = findSource(name + u".xml", module);
  if (!description) return false;
  const uint32_t sources = stampOfSources(name, module, *description);
  // A stale file in the first place does not end the search, as SaveItemList may have had to use
  // the second.
  for (const std::string& path : cachePaths(name, *description)) {
    if (auto cached = decode(bytesOf(platform::readFile(path, kMaxFileBytes).value_or("")), sources)) {
      *dialog = std::move(*cached);
      return true;
    }
  }
  return false;
}

bool SaveItemList(const CXString& name, const osFileSpec& module, const DialogDescription& dialog) {
  const auto description = findSource(name + u".xml", module);
  if (!description) return false;
  const auto [beside, ofUser] = cachePaths(name, *description);
  const std::string bytes = encode(dialog, stampOfSources(name, module, *description));
  // The user's folder is created and written only after the first place has failed; false here
  // means that neither could be written.
  return platform::replaceFile(beside, bytes) ||
         (platform::createFolders(folderOf(ofUser)) && platform::replaceFile(ofUser, bytes));
}

}  // namespace dialogs
