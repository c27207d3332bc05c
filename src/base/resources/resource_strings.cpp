#include "base/resources/resource_strings.h"

#include <algorithm>
#include <set>

#include "base/bytes/byte_reader.h"
#include "base/bytes/byte_writer.h"
#include "base/file/path.h"
#include "base/resources/resource_files.h"
#include "base/resources/resource_xml.h"
#include "base/resources/string_list_file.h"
#include "base/text/iso_string.h"
#include "base/text/number_text.h"
#include "base/xml/xml_nodes.h"
#include "platform/system/atomic_file.h"
#include "platform/system/file_system.h"

namespace {

using resources::StringEntries;
using FileNames = std::vector<CXString>;

/// Each of them has its own fallback, so a translation may cover only some topics. The module's own file comes first,
/// and so before a topic that several modules share and that has a text of the same number.
FileNames xmlFilesOf(const tRsrcFileRec& list, uint8_t language) {
  std::set<CXString> names;
  for (const ResourceFolder folder : {ResourceFolder::kOfLanguage, ResourceFolder::kEnglish, ResourceFolder::kCommon}) {
    const auto listing = platform::listFolder(nativePath(getResourceFileSpec({}, list.module, language, folder)));
    for (const CXString name : listing.value_or(std::vector<std::string>())) {
      // The lists of a dialog or a menu are named "<name>.Strings", and are no topics of a list "<name>".
      const bool isOwnList = name != list.listName + u".xml" && name.endsWith(u".Strings.xml");
      if (name.startsWith(list.listName + u'.') && name.endsWith(u".xml") && !isOwnList) names.insert(name);
    }
  }
  FileNames ordered(names.begin(), names.end());
  std::ranges::stable_partition(ordered, [&](const CXString& name) { return name == list.listName + u".xml"; });
  return ordered;
}

CXString cachePathOf(const tRsrcFileRec& list, uint8_t language) {
  return getResourceFileSpec(list.listName + u".res", list.module, availableResourceLanguage(list.module, language));
}

uint32_t stampOf(const tRsrcFileRec& list, uint8_t language, const FileNames& sources) {
  std::vector<CXString> paths;
  for (const CXString& name : sources) {
    if (const auto source = findResourceFile(name, list.module, language)) paths.push_back(source->path);
  }
  return stampOfFiles(paths);
}

// The cache is the list, followed by the stamp of the files that it was made from.

std::optional<StringEntries> LoadStringList(const tRsrcFileRec& list, uint8_t language, uint32_t stamp) {
  const auto content = platform::readFile(nativePath(cachePathOf(list, language)));
  if (!content || content->size() < sizeof stamp) return std::nullopt;
  const ByteSpan bytes = bytesOf(*content);
  const size_t length = bytes.size() - sizeof stamp;
  return ByteReader(bytes.subspan(length)).u32() == stamp ? resources::decodeStringList(bytes.first(length))
                                                          : std::nullopt;
}

/// An installation is often read-only, and the list works without its cache.
void SaveStringList(const tRsrcFileRec& list, uint8_t language, const StringEntries& entries, uint32_t stamp) {
  const std::vector<uint8_t> bytes = ByteWriter().bytes(resources::encodeStringList(entries)).u32(stamp).take();
  platform::AtomicFile file(nativePath(cachePathOf(list, language)));
  if (file.write(bytes.data(), bytes.size())) file.commit();
}

bool appendEntries(const CXString& name, const osFileSpec& module, uint8_t language, StringEntries& entries) {
  CInterfacePtr<IDOMDocument> document;
  if (!convertFileToDOMDocument(name, module, language, u"strings", document.out())) return false;
  CXString tag;
  for (IDOMElement* element = nullptr; (element = getNextDOMElement(document, nullptr, element, &tag));) {
    CXString id;
    if (tag != u"string" || FAILED(element->getAttribute(u"id", &id))) continue;
    CXString value;
    getNodeValue_withAllSiblings(xml::firstChild(element), &value, false);
    entries.push_back({text::parseInteger(id.trimmed().toUtf8()), std::move(value)});
  }
  return true;
}

StringEntries loadEntries(const tRsrcFileRec& list, uint8_t language) {
  const FileNames sources = xmlFilesOf(list, language);
  if (sources.empty()) return {};
  const uint32_t stamp = stampOf(list, language, sources);
  if (auto cached = LoadStringList(list, language, stamp)) return std::move(*cached);

  StringEntries entries;
  bool complete = true;
  for (const CXString& name : sources) complete &= appendEntries(name, list.module, language, entries);
  std::ranges::stable_sort(entries, {}, &CResourceStrings::Entry::id);
  if (complete) SaveStringList(list, language, entries, stamp);
  return entries;
}

}  // namespace

CResourceStrings::CResourceStrings(const tRsrcFileRec* list, uint8_t language) {
  if (list) entries_ = loadEntries(*list, language);
}

bool CResourceStrings::loadRawString(int32_t id, CXString* text) const {
  const auto entry = std::ranges::lower_bound(entries_, id, {}, &Entry::id);
  const bool found = entry != entries_.end() && entry->id == id;
  *text = found ? entry->text : u"*** " + CXString(id) + u" ***";
  return found;
}

bool CResourceStrings::loadString(int32_t id, CXString* text) const {
  const bool found = loadRawString(id, text);
  text->AdaptToProduct();
  return found;
}

bool CResourceStrings::loadString(int32_t id, uisString255* text, size_t textBytes) const {
  CXString whole;
  const bool found = loadRawString(id, &whole);
  uisAssign(whole.view(), text, textBytes);
  return found;
}
