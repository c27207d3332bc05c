#include "access/manager/catalog_list.h"

#include "access/manager/manager_error.h"
#include "base/file/path.h"
#include "base/system/system_paths.h"
#include "base/text/number_text.h"
#include "base/xml/xml_files.h"
#include "base/xml/xml_nodes.h"

namespace {

constexpr char16_t kNamespace[] = u"http://www.orvid.example/ns/DatabasesConfig/1.0";
constexpr char16_t kEntry[] = u"Database";
constexpr char16_t kEngine[] = u"Clsid";
constexpr char16_t kLocation[] = u"ConnectString";
constexpr char16_t kShared[] = u"shared";
constexpr char16_t kWebShared[] = u"webshared";
constexpr char16_t kHoldsUsers[] = u"usersdb";
constexpr char16_t kLastRecord[] = u"lastrecord";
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
CXString lastRecordOf(IDOMElement* element) {
  CXString id;
  return element && SUCCEEDED(element->getAttribute(kLastRecord, &id)) ? id : CXString();
}

/// Nothing for an element that is not complete.
std::optional<ListedCatalog> readEntry(IDOMElement* element) {
  const auto engine = childText(element, kEngine);
  const auto location = childText(element, kLocation);
  const auto engineID = engine ? GUID::parse(engine->toUtf8()) : std::nullopt;
  if (!engineID || !location || location->isEmpty()) return std::nullopt;
  ListedCatalog entry{*engineID, *location, isSet(element, kShared), isSet(element, kWebShared),
                      isSet(element, kHoldsUsers)};
  if (entry.holdsUsers) entry.webShared = false;
  return entry;
}

}  // namespace

CXString catalogPath(const CXString& location) {
  if (location.startsWith(u"/")) return location;
  return ofiAppendFileOrFolder(ospGetCatalogsDir(), location);
}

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
    for (const auto& element : elements()) {
      const auto other = childText(element, kLocation);
      if (other && catalogPath(*other) == catalogPath(location)) return element;
    }
    return nullptr;
  }

  bool put(const ListedCatalog& entry) {
    const auto element = build(entry);
    return element && replace(find(entry.location), element);
  }

  bool remove(const CXString& location) {
    const auto known = find(location);
    if (!known) return true;
    if (lastRecordOf(known).isEmpty()) return SUCCEEDED(root_->removeChild(known));
    const auto rest = buildNote(location);
    return rest && replace(known, rest);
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
  /// `known` may be null.
  bool replace(IDOMElement* known, IDOMElement* element) {
    if (!known) return SUCCEEDED(root_->appendChild(element));
    const CXString lastRecord = lastRecordOf(known);
    return (lastRecord.isEmpty() || SUCCEEDED(element->setAttribute(kLastRecord, lastRecord))) &&
           SUCCEEDED(root_->replaceChild(element, known));
  }

  /// Without an engine, it is no entry.
  CInterfacePtr<IDOMElement> buildNote(const CXString& location) {
    CInterfacePtr<IDOMElement> element;
    const bool built = SUCCEEDED(document_->createElementNS(kNamespace, kEntry, element.out())) &&
                       appendText(element, kLocation, location);
    return built ? element : nullptr;
  }

  CInterfacePtr<IDOMElement> build(const ListedCatalog& entry) {
    CInterfacePtr<IDOMElement> element;
    const auto flag = [&](const char16_t* name, bool set) {
      return !set || SUCCEEDED(element->setAttribute(name, kTrue));
    };
    const bool built = SUCCEEDED(document_->createElementNS(kNamespace, kEntry, element.out())) &&
                       flag(kShared, entry.shared) && flag(kWebShared, entry.webShared) &&
                       flag(kHoldsUsers, entry.holdsUsers) && appendText(element, kEngine, entry.engine.toString()) &&
                       appendText(element, kLocation, entry.location);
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

int32_t CatalogList::lastRecord(const CXString& location) {
  const std::scoped_lock guard(lock_);
  Document document;
  return document.load() ? text::parseInteger(lastRecordOf(document.find(location)).toUtf8()) : 0;
}

bool CatalogList::noteLastRecord(const CXString& location, int32_t id) {
  const std::scoped_lock guard(lock_);
  Document document;
  return document.load() && document.noteLastRecord(location, id) && document.store();
}

bool CatalogList::put(const ListedCatalog& entry) {
  const std::scoped_lock guard(lock_);
  Document document;
  return document.load() && document.put(entry) && document.store();
}

bool CatalogList::remove(const CXString& location) {
  const std::scoped_lock guard(lock_);
  Document document;
  return document.load() && document.remove(location) && document.store();
}
