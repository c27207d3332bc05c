#include "plugins/sdk/store/document_origin.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <vector>

#include "base/error/error_state.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"
#include "plugins/sdk/compound/struct_storage.h"
#include "plugins/sdk/zip/zip_entry_list.h"

namespace {

constexpr uint32_t kLargestPart = 1 << 20;
constexpr std::u16string_view kTable = u".xlsx";

bool hasExtension(std::string_view path, std::u16string_view extension) {
  return CXString(path.substr(std::min(path.rfind('.'), path.size()))).equals(extension, kCompareIgnoreCase);
}

/// Some programs give each new table the date of their own template. Those are from before 2016, or of a whole minute.
bool isOfTemplate(std::string_view date) { return date < "2016" || date.ends_with(":00Z"); }

std::string_view textOf(const std::vector<uint8_t>& bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

/// What stands between the two behind the place. Empty where either is missing.
std::string textBehind(std::string_view text, size_t place, char before, char after) {
  const size_t start = text.find(before, place);
  const size_t end = text.find(after, start);
  return end == text.npos ? std::string() : std::string(text.substr(start + 1, end - start - 1));
}

std::vector<uint8_t> unpack(ByteSource& archive, const tZipEntry& part) {
  constexpr size_t kNameSize = 26;
  std::array<uint8_t, zip::kLocalSize> header{};
  if (part.isEncrypted() || !part.isReadable() || std::max(part.size, part.compressedSize) > kLargestPart ||
      !archive.readAt(part.headerOffset, header)) {
    return {};
  }
  const auto sizeAt = [&](size_t place) { return size_t{header[place]} | size_t{header[place + 1]} << 8; };
  std::vector<uint8_t> packed(part.compressedSize);
  if (!archive.readAt(part.headerOffset + header.size() + sizeAt(kNameSize) + sizeAt(kNameSize + 2), packed)) return {};
  if (part.method == zip::kStored) return packed;
  std::vector<uint8_t> plain(part.size);
  z_stream stream{};
  stream.next_in = packed.data();
  stream.avail_in = static_cast<uInt>(packed.size());
  stream.next_out = plain.data();
  stream.avail_out = static_cast<uInt>(plain.size());
  if (inflateInit2(&stream, -MAX_WBITS) != Z_OK) return {};
  const bool isWhole = inflate(&stream, Z_FINISH) == Z_STREAM_END;
  inflateEnd(&stream);
  return isWhole ? plain : std::vector<uint8_t>();
}

std::string originInPackage(ByteSource& package) {
  const auto parts = CZipEntryList::read(package);
  for (const auto& [name, key] : {std::pair("meta.xml", ":creation-date"), {"docProps/core.xml", ":created"}}) {
    const auto part = parts ? parts->find(name) : std::nullopt;
    if (!part) continue;
    const std::vector<uint8_t> text = unpack(package, (*parts)[*part]);
    return textBehind(textOf(text), textOf(text).find(key), '>', '<');
  }
  return {};
}

std::string originInCompound(IDataStream* file) {
  constexpr uint32_t kCreated = 12;
  const auto storage = CStructStorage::Open(file);
  const auto summary = storage ? storage->OpenPropertySet(property_set::kSummary) : std::nullopt;
  const auto created = summary ? summary->Read(kCreated).GetFILETIME() : std::nullopt;
  return created && created->units != 0 ? std::to_string(created->units) : std::string();
}

/// Stands in the trailer, in front of a number that is new each time.
std::string originInPDF(IDataStream* file, uint64_t size) {
  constexpr uint64_t kEnd = 64 << 10;
  std::vector<uint8_t> end(std::min(size, kEnd));
  if (!streams::readAt(file, size - end.size(), end)) return {};
  const size_t numbers = std::min(textOf(end).rfind("/ID["), textOf(end).rfind("/ID ["));
  CXString origin = textBehind(textOf(end), numbers, '<', '>');
  origin.toLower();  // Programs write hexadecimal digits in either way.
  return origin.toUtf8();
}

}  // namespace

bool mayTellOrigin(std::string_view path) {
  constexpr std::u16string_view kExtensions[] = {u".odt",  u".ods",  u".odp", u".odg", u".docx", u".docm",
                                                 u".pptx", u".pptm", kTable,  u".doc", u".ppt",  u".pdf"};
  return std::ranges::any_of(kExtensions, [&](std::u16string_view known) { return hasExtension(path, known); });
}

std::string documentOriginOf(const std::string& path) {
  const ErrorSilencer quiet;
  const auto file = mayTellOrigin(path) ? openFileStream(path, StreamMode::kRead) : nullptr;
  const uint64_t size = file ? streams::size(file).value_or(0) : 0;
  std::array<uint8_t, 4> start{};
  if (size < start.size() || !streams::readAt(file, 0, start)) return {};
  if (StructStgIsStorage(file)) return originInCompound(file);
  if (start == std::array<uint8_t, 4>{'%', 'P', 'D', 'F'}) return originInPDF(file, size);
  const auto package = newStreamSource(file);
  std::string origin = package && isZipArchive(*package) ? originInPackage(*package) : std::string();
  return hasExtension(path, kTable) && isOfTemplate(origin) ? std::string() : origin;
}
