#include "access/manager/catalog_list.h"

#include <algorithm>
#include <filesystem>

#include "access/manager/manager_error.h"
#include "base/file/path.h"
#include "base/resources/module_resources.h"
#include "base/system/event_log.h"
#include "base/system/system_paths.h"
#include "base/text/number_text.h"
#include "base/xml/xml_files.h"
#include "base/xml/xml_nodes.h"
#include "base/xml/xml_output.h"
#include "platform/system/file_system.h"
#include "platform/system/mounts.h"

namespace {

constexpr char16_t kNamespace[] = u"http://www.orvid.example/ns/DatabasesConfig/1.0";
constexpr char16_t kEntry[] = u"Database";
constexpr char16_t kEngine[] = u"Clsid";
constexpr char16_t kLocation[] = u"ConnectString";
constexpr char16_t kShared[] = u"shared";
constexpr char16_t kWebShared[] = u"webshared";
constexpr char16_t kHoldsUsers[] = u"usersdb";
constexpr char16_t kLastRecord[] = u"lastrecord";
/// Of the whole list, when `CatalogList::renewLocations` has done its work. What is added later means what it says.
constexpr char16_t kRenewed[] = u"relative";
constexpr char16_t kName[] = u"name";
constexpr char16_t kFormer[] = u"former";
constexpr char16_t kTrue[] = u"true";

bool isSet(IDOMElement* element, const char16_t* attribute) {
  CXString value;
  return SUCCEEDED(element->getAttribute(attribute, &value)) && value == kTrue;
}

std::optional<CXString> childText(IDOMElement* element, const char16_t* name) {
  CInterfacePtr<IDOMElement> child;
  if (!xmlGetElementByNameNS(element, kNamespace, name, child.out())) return std::nullopt;
  return xml::textOf(child).trimmed();
}

/// Empty when nothing is noted.
CXString noteOf(IDOMElement* element, const char16_t* attribute) {
  CXString note;
  return element && SUCCEEDED(element->getAttribute(attribute, &note)) ? note : CXString();
}
CXString lastRecordOf(IDOMElement* element) { return noteOf(element, kLastRecord); }

int32_t lastNumberOf(IDOMElement* element) { return text::parseInteger(lastRecordOf(element).toUtf8()); }

/// Nothing for an element that is not complete.
std::optional<ListedCatalog> readEntry(IDOMElement* element) {
  const auto engine = childText(element, kEngine);
  const auto location = childText(element, kLocation);
  const auto engineID = engine ? GUID::parse(engine->toUtf8()) : std::nullopt;
  if (!engineID || !location || location->isEmpty()) return std::nullopt;
  ListedCatalog entry{*engineID,
                      *location,
                      isSet(element, kShared),
                      isSet(element, kWebShared),
                      isSet(element, kHoldsUsers),
                      noteOf(element, kName),
                      noteOf(element, kFormer)};
  if (entry.holdsUsers) entry.webShared = false;
  return entry;
}

constexpr std::string_view kCatalogsFolder = "/catalogs/";

/// What follows the folder of a server's catalogs, for each folder above the file that may be one. The longest is
/// first.
std::vector<std::string> pathsInServerFolders(const std::string& path) {
  std::vector<std::string> found;
  for (size_t at = path.find(kCatalogsFolder); at != std::string::npos; at = path.find(kCatalogsFolder, at + 1)) {
    found.push_back(path.substr(at + kCatalogsFolder.size()));
  }
  return found;
}

/// The file need not exist.
std::string withoutLinks(const std::string& path) {
  const auto folder = platform::realPath(platform::parentPath(path));
  return folder ? platform::joinPath(*folder, platform::fileName(path)) : path;
}

/// Nothing when nobody can tell just now. What is closed to this account is not there for it.
std::optional<bool> isThere(const std::string& path) {
  if (platform::isMissing(path)) return false;
  if (errno == EEXIST) return true;
  return errno == EACCES || errno == EPERM ? std::optional(false) : std::nullopt;
}

/// What an entry means now, or nothing when nobody can tell.
std::optional<CXString> renewedLocation(const CXString& listed) {
  const CXString location = catalogLocation(listed);
  if (!location.startsWith(u"/")) return location;
  const std::string path = nativePath(location);
  for (const std::string& inside : pathsInServerFolders(path)) {
    const std::string server = path.substr(0, path.size() - inside.size() - kCatalogsFolder.size());
    const CXString own(inside);
    const auto isServer = isThere(server + "/conf/databases.xml");
    const auto isOwn = isServer == false ? isServer : isThere(nativePath(catalogPath(own)));
    if (isServer == true && isOwn == true) return own;
    if (isServer != false && isOwn != false) return std::nullopt;
  }
  return location;
}

}  // namespace

CXString catalogLocation(const CXString& location) {
  const std::string catalogs = platform::absolutePath(nativePath(ospGetCatalogsDir()));
  const std::string path = platform::absolutePath(nativePath(catalogPath(location)));
  const std::string realPath = withoutLinks(path);
  auto inside = platform::pathBelow(path, catalogs);
  if (!inside) inside = platform::pathBelow(realPath, platform::realPath(catalogs).value_or(catalogs));
  return inside && !inside->empty() ? CXString(inside->substr(1)) : location;
}

bool checkListable(const CXString& location) {
  const CXString listed = catalogLocation(location);
  const auto isControl = [](char16_t c) { return c < u' '; };
  return (xml::escape(listed.view(), XMLEscape::kNone) == listed.view() && listed.trimmed() == listed &&
          std::ranges::none_of(listed.view(), isControl)) ||
         reportError(ManagerError::kPathIsNoText, catalogPath(location));
}

bool mayHaveMoved(const CXString& formerPath, const CXString& path) {
  const auto former = pathsInServerFolders(nativePath(formerPath));
  return std::ranges::any_of(pathsInServerFolders(nativePath(path)),
                             [&](const std::string& inside) { return std::ranges::count(former, inside) != 0; });
}

CXString catalogPath(const CXString& location) {
  if (location.startsWith(u"/")) return location;
  return ofiAppendFileOrFolder(ospGetCatalogsDir(), location);
}

CXString ListedCatalog::knownName() const { return name.isEmpty() ? nameOfNewCatalog(location) : name; }

CXString nameOfNewCatalog(const CXString& path) { return std::filesystem::path(nativePath(path)).stem().string(); }

/// The file while it is read or changed.
class CatalogList::Document {
 public:
  bool load() {
    const bool loaded = xmlReadConfigFile(kFileName, ConfigFolder::kCommon, document_.out()) &&
                        xmlGetFirstElement(document_, root_.out());
    return loaded || fail(ManagerError::kCannotReadList, configFilePath(ConfigFolder::kCommon, kFileName));
  }

  bool store() {
    const bool stored = xmlWriteConfigFile(document_, ConfigFolder::kCommon, kFileName);
    return stored || fail(ManagerError::kCannotWriteList, configFilePath(ConfigFolder::kCommon, kFileName));
  }

  std::vector<CInterfacePtr<IDOMElement>> elements() const { return xml::childElements(root_); }

  /// Null when there is none.
  CInterfacePtr<IDOMElement> find(const CXString& location) const {
    const CXString wanted = catalogLocation(location);
    for (const auto& element : elements()) {
      const auto other = childText(element, kLocation);
      if (other && catalogLocation(*other) == wanted) return element;
    }
    return nullptr;
  }

  bool put(const ListedCatalog& entry) {
    const auto element = build(entry);
    return element && replace(find(entry.location), element);
  }

  bool hasWholePaths() const { return !isSet(root_, kRenewed); }

  bool renewLocations() {
    bool isRenewed = true;
    for (const auto& element : elements()) {
      const auto location = childText(element, kLocation);
      const auto renewed = location ? renewedLocation(*location) : CXString();
      isRenewed &= renewed.has_value();
      if (!location || !renewed || *renewed == *location) continue;
      if (!move(element, *renewed)) return false;
      if (catalogLocation(*location) == *renewed) continue;
      oslReportEvent(EventKind::kInformation, EventNumber::kInformationText,
                     CXString::formatted(moduleString(ManagerText::kServesOwnCopy), catalogPath(*renewed), *location));
    }
    return !isRenewed || SUCCEEDED(root_->setAttribute(kRenewed, kTrue));
  }

  bool remove(const CXString& location) {
    const auto known = find(location);
    if (!known) return true;
    if (lastRecordOf(known).isEmpty()) return SUCCEEDED(root_->removeChild(known));
    const auto rest = buildNote(location);
    return rest && replace(known, rest);
  }

  bool moveEntry(const CXString& location, const CXString& newLocation) {
    const auto element = find(location);
    const int32_t lastRecord = lastNumberOf(element);
    // Saved collections still know the catalog by its former place. One that is made there has other records.
    return element && move(element, catalogLocation(newLocation)) &&
           SUCCEEDED(find(newLocation)->setAttribute(kFormer, catalogLocation(location))) &&
           (lastRecord == 0 || noteLastRecord(location, lastRecord));
  }

  bool noteName(const CXString& location, const CXString& name) {
    const auto element = find(location);
    return !element || SUCCEEDED(element->setAttribute(kName, name));
  }

  bool noteLastRecord(const CXString& location, int32_t id) {
    auto element = find(location);
    if (!element) {
      element = buildNote(location);
      if (!element || FAILED(root_->appendChild(element))) return false;
    }
    return SUCCEEDED(element->setAttribute(kLastRecord, CXString(std::to_string(id))));
  }

 private:
  /// The catalog may be listed there already.
  bool move(IDOMElement* element, const CXString& location) {
    auto entry = readEntry(element);
    int32_t lastRecord = lastNumberOf(element);
    if (FAILED(root_->removeChild(element))) return false;
    if (const auto other = find(location)) {
      lastRecord = std::max(lastRecord, lastNumberOf(other));
      if (const auto present = readEntry(other)) {
        const ListedCatalog moved = entry.value_or(*present);
        entry = present;
        entry->shared |= moved.shared;
        entry->webShared |= moved.webShared;
        entry->holdsUsers |= moved.holdsUsers;
      }
    }
    if (entry) entry->location = location;
    return (!entry || put(*entry)) && (lastRecord == 0 || noteLastRecord(location, lastRecord));
  }

  /// `known` may be null.
  bool replace(IDOMElement* known, IDOMElement* element) {
    if (!known) return SUCCEEDED(root_->appendChild(element));
    const auto keep = [&](const char16_t* attribute) {
      const CXString note = noteOf(known, attribute);
      return note.isEmpty() || !noteOf(element, attribute).isEmpty() ||
             SUCCEEDED(element->setAttribute(attribute, note));
    };
    return keep(kLastRecord) && keep(kName) && keep(kFormer) && SUCCEEDED(root_->replaceChild(element, known));
  }

  /// Without an engine, it is no entry.
  CInterfacePtr<IDOMElement> buildNote(const CXString& location) {
    CInterfacePtr<IDOMElement> element;
    const bool built = SUCCEEDED(document_->createElementNS(kNamespace, kEntry, element.out())) &&
                       appendText(element, kLocation, catalogLocation(location));
    return built ? element : nullptr;
  }

  CInterfacePtr<IDOMElement> build(const ListedCatalog& entry) {
    CInterfacePtr<IDOMElement> element;
    const auto flag = [&](const char16_t* name, bool set) {
      return !set || SUCCEEDED(element->setAttribute(name, kTrue));
    };
    const bool built = SUCCEEDED(document_->createElementNS(kNamespace, kEntry, element.out())) &&
                       flag(kShared, entry.shared) && flag(kWebShared, entry.webShared) &&
                       flag(kHoldsUsers, entry.holdsUsers) &&
                       (entry.name.isEmpty() || SUCCEEDED(element->setAttribute(kName, entry.name))) &&
                       appendText(element, kEngine, entry.engine.toString()) &&
                       appendText(element, kLocation, catalogLocation(entry.location));
    return built ? element : nullptr;
  }

  bool appendText(IDOMElement* parent, const char16_t* name, const CXString& text) {
    CInterfacePtr<IDOMElement> element;
    return SUCCEEDED(document_->createElementNS(kNamespace, name, element.out())) && xml::insertText(element, text) &&
           SUCCEEDED(parent->appendChild(element));
  }

  CInterfacePtr<IDOMDocument> document_;
  CInterfacePtr<IDOMElement> root_;
};

std::optional<std::vector<ListedCatalog>> CatalogList::load() {
  const std::scoped_lock guard(lock_);
  Document document;
  if (!document.load()) return std::nullopt;
  std::vector<ListedCatalog> entries;
  for (IDOMElement* element : document.elements()) {
    if (const auto entry = readEntry(element)) entries.push_back(*entry);
  }
  return entries;
}

std::optional<ListedCatalog> CatalogList::find(const CXString& location) {
  const std::scoped_lock guard(lock_);
  Document document;
  const auto element = document.load() ? document.find(location) : nullptr;
  return element ? readEntry(element) : std::nullopt;
}

bool CatalogList::renewLocations() {
  const std::scoped_lock guard(lock_);
  Document document;
  return document.load() && (!document.hasWholePaths() || (document.renewLocations() && document.store()));
}

int32_t CatalogList::lastRecord(const CXString& location) {
  const std::scoped_lock guard(lock_);
  Document document;
  return document.load() ? lastNumberOf(document.find(location)) : 0;
}

bool CatalogList::noteName(const CXString& location, const CXString& name) {
  const std::scoped_lock guard(lock_);
  Document document;
  if (!document.load()) return false;
  return noteOf(document.find(location), kName) == name || (document.noteName(location, name) && document.store());
}

bool CatalogList::noteLastRecord(const CXString& location, int32_t id) {
  const std::scoped_lock guard(lock_);
  Document document;
  return document.load() && document.noteLastRecord(location, id) && document.store();
}

bool CatalogList::put(const ListedCatalog& entry) {
  if (!checkListable(entry.location)) return false;
  const std::scoped_lock guard(lock_);
  Document document;
  return document.load() && document.put(entry) && document.store();
}

bool CatalogList::move(const CXString& location, const CXString& newLocation) {
  const std::scoped_lock guard(lock_);
  Document document;
  return document.load() && document.moveEntry(location, newLocation) && document.store();
}

bool CatalogList::remove(const CXString& location) {
  const std::scoped_lock guard(lock_);
  Document document;
  return document.load() && document.remove(location) && document.store();
}
