// The default layout in the user's settings:
//
//   Version, Languages, CatalogProperties
//   Tables\<table>                       TableType, KeepDeletedRecords, AdditionalProperties
//   Tables\<table>\<field>               InternalID, BasicType, StringListTableName, IndexKind, GlobalID, Additional...
//   Tables\<list>\<position>             ID
//   Tables\...\...\<language code>       Name
//   Relations\<relation>                 Left, Right
#include "base/language/language.h"
#include "base/pack/pack.h"
#include "base/product/product_info.h"
#include "base/settings/registry.h"
#include "engine/catalog/catalog_error.h"
#include "engine/layout/layout.h"
#include "interfaces/fields/built_in_fields.h"
#include "interfaces/fields/table_names.h"

using platform::Setting;
using platform::SettingKeys;
using platform::SettingValues;

namespace layout {
namespace {

/// Rises with every change to the built-in layout, or people who have used the program before keep the old one.
constexpr uint32_t kBuiltInVersion = 0x00050016;
constexpr uint32_t kUserDefinedVersion = 0xFFFFFFFF;

constexpr char kTables[] = "Tables";
constexpr char kRelations[] = "Relations";
constexpr char kNeutralLanguage[] = "--";

constexpr char kVersion[] = "Version";
constexpr char kLanguages[] = "Languages";
constexpr char kCatalogProperties[] = "CatalogProperties";
constexpr char kTableType[] = "TableType";
constexpr char kKeepDeletedRecords[] = "KeepDeletedRecords";
constexpr char kProperties[] = "AdditionalProperties";
constexpr char kInternalID[] = "InternalID";
constexpr char kBasicType[] = "BasicType";
constexpr char kStringListTable[] = "StringListTableName";
constexpr char kIndexKind[] = "IndexKind";
constexpr char kGlobalID[] = "GlobalID";
constexpr char kEntryID[] = "ID";
constexpr char kName[] = "Name";
constexpr char kLeft[] = "Left";
constexpr char kRight[] = "Right";
/// The name of a table, field or relation that its key cannot spell.
constexpr char kExactName[] = "ExactName";

constexpr char kSeparator = '\\';

std::string layoutKey() {
  return HKEY_CURRENT_USER.path + "\\Software\\Orvid\\" + std::string(productInfo().name()) +
         "\\Preferences\\DefaultLayout_UTF8x(v9)";
}

std::string languageCode(uint8_t language) {
  CXString code;
  return language != kLanguageNone && uiuLanguageIDToString(language, &code) ? code.toUtf8() : kNeutralLanguage;
}

bool findLanguage(const CXString& code, uint8_t* found) {
  for (const uint8_t language : installedLanguages()) {
    if (!code.equals(languageCode(language), kCompareIgnoreCase)) continue;
    *found = language;
    return true;
  }
  return false;
}

class KeyWriter {
 public:
  KeyWriter(SettingKeys& keys, std::string path) : keys_(keys), path_(std::move(path)), values_(keys[path_]) {}

  KeyWriter subkey(const std::string& name) const { return {keys_, pathOf(name)}; }

  /// Keys ignore case and cannot hold a backslash, but names may do both.
  KeyWriter namedSubkey(const CXString& name) const {
    std::string key = name.toUtf8();
    std::ranges::replace(key, kSeparator, '/');
    while (key.empty() || keys_.contains(pathOf(key))) key += '_';
    const KeyWriter writer = subkey(key);
    if (key != name.toUtf8()) writer.putText(kExactName, name);
    return writer;
  }

  template <class Number>
  void putNumber(const char* name, Number value) const {
    values_[name] = Setting::ofInteger(static_cast<uint32_t>(value));
  }

  void putBytes(const char* name, ByteSpan bytes) const {
    if (!bytes.empty()) values_[name] = {platform::SettingType::kBinary, {bytes.begin(), bytes.end()}};
  }

  void putText(const char* name, const CXString& value) const {
    values_[name] = CRegistry::textSetting(value.toUtf8());
  }

  void putTexts(const Texts& texts) const {
    for (const auto& [language, text] : texts) {
      const std::string code = languageCode(language);
      if (language == kLanguageNone || code != kNeutralLanguage) subkey(code).putText(kName, text);
    }
  }

 private:
  std::string pathOf(const std::string& name) const { return path_.empty() ? name : path_ + kSeparator + name; }

  SettingKeys& keys_;
  const std::string path_;
  SettingValues& values_;
};

class KeyReader {
 public:
  KeyReader(const SettingKeys& keys, std::string path) : keys_(&keys), path_(std::move(path)) {}

  bool exists() const { return keys_->contains(path_); }
  KeyReader subkey(const std::string& name) const { return {*keys_, path_.empty() ? name : path_ + kSeparator + name}; }
  CXString name() const { return text(kExactName).value_or(path_.substr(path_.rfind(kSeparator) + 1)); }

  std::vector<KeyReader> subkeys() const {
    std::vector<KeyReader> found;
    const auto end = keys_->lower_bound(path_ + static_cast<char>(kSeparator + 1));
    for (auto key = keys_->lower_bound(path_ + kSeparator); key != end; ++key) {
      if (key->first.rfind(kSeparator) == path_.size()) found.emplace_back(*keys_, key->first);
    }
    return found;
  }

  std::optional<uint32_t> number(const char* name) const {
    const Setting* value = find(name);
    return value ? value->integer() : std::nullopt;
  }

  std::vector<uint8_t> bytes(const char* name) const {
    const Setting* value = find(name);
    return value ? std::vector<uint8_t>(value->bytes.begin(), value->bytes.end()) : std::vector<uint8_t>();
  }

  /// A damaged pack counts as none.
  PackBytes pack(const char* name) const {
    const ErrorSilencer optional;
    const Pack sound = Pack::fromBytes(bytes(name));
    return {sound.bytes().begin(), sound.bytes().end()};
  }

  std::optional<CXString> text(const char* name) const {
    const Setting* value = find(name);
    const auto text = value ? CRegistry::textOf(*value) : std::nullopt;
    return text ? std::optional<CXString>(*text) : std::nullopt;
  }

  Texts texts() const {
    Texts texts;
    for (const KeyReader& key : subkeys()) {
      const CXString code = key.name();
      uint8_t language = kLanguageNone;
      const auto text = key.text(kName);
      if (text && (code.toUtf8() == kNeutralLanguage || findLanguage(code, &language))) texts[language] = *text;
    }
    return texts;
  }

 private:
  const Setting* find(const char* name) const {
    const auto key = keys_->find(path_);
    if (key == keys_->end()) return nullptr;
    const auto value = key->second.find(name);
    return value == key->second.end() ? nullptr : &value->second;
  }

  const SettingKeys* keys_;
  std::string path_;
};

void writeField(const KeyWriter& key, const Field& field) {
  key.putNumber(kInternalID, field.id);
  key.putNumber(kBasicType, field.type.type);
  key.putNumber(kIndexKind, field.indexKind);
  if (field.type.type == BaseType::kStringList) key.putText(kStringListTable, field.type.stringListTable);
  if (field.uid) key.putBytes(kGlobalID, bytesOfValue(*field.uid));
  key.putBytes(kProperties, field.properties);
  key.putTexts(field.displayNames);
}

void writeTable(const KeyWriter& key, const Table& table) {
  key.putNumber(kTableType, table.kind);
  if (table.hasRecords()) key.putNumber(kKeepDeletedRecords, table.keepDeletedRecords);
  key.putBytes(kProperties, table.properties);
  for (const Field& field : table.fields) writeField(key.namedSubkey(field.name), field);
  for (size_t position = 0; position < table.entries.size(); ++position) {
    const KeyWriter entry = key.subkey(CXString::formatted(u"%08d", position).toUtf8());
    entry.putNumber(kEntryID, table.entries[position].id);
    entry.putTexts(table.entries[position].texts);
  }
}

bool readField(const KeyReader& key, Field& field) {
  const auto id = key.number(kInternalID);
  const auto type = key.number(kBasicType);
  if (!id || !type) return fail(CatalogError::kLayoutNotStored);
  field.id = static_cast<int32_t>(*id);
  field.name = key.name();
  field.type = {static_cast<BaseType>(*type), key.text(kStringListTable).value_or(u"")};
  field.indexKind = static_cast<int32_t>(key.number(kIndexKind).value_or(0));
  if (const auto uid = key.bytes(kGlobalID); uid.size() == sizeof(GUID)) {
    std::memcpy(static_cast<void*>(&field.uid.emplace()), uid.data(), sizeof(GUID));
  }
  field.displayNames = key.texts();
  field.properties = key.pack(kProperties);
  return true;
}

bool readEntry(const KeyReader& key, ListEntry& entry) {
  const auto id = key.number(kEntryID);
  if (!id) return fail(CatalogError::kLayoutNotStored);
  entry = {static_cast<int32_t>(*id), key.texts()};
  if (entry.texts.empty()) return fail(CatalogError::kEntryWithoutText);
  entry.texts.try_emplace(kLanguageNone, entry.texts.begin()->second);
  return true;
}

bool readTable(const KeyReader& key, Table& table) {
  const auto kind = key.number(kTableType);
  if (!kind || *kind > static_cast<uint32_t>(TableKind::kRelation)) return fail(CatalogError::kLayoutNotStored);
  table.name = key.name();
  table.kind = static_cast<TableKind>(*kind);
  table.keepDeletedRecords = key.number(kKeepDeletedRecords).value_or(1) != 0;
  table.properties = key.pack(kProperties);
  for (const KeyReader& item : key.subkeys()) {
    if (table.hasRecords() && !readField(item, table.fields.emplace_back())) return false;
    if (table.kind == TableKind::kStringList && !readEntry(item, table.entries.emplace_back())) return false;
  }
  if (table.hasRecords() && table.name.equals(table_name::kCategories, kCompareIgnoreCase)) {
    addMissingBuiltInCategoryFields(table);
  }
  return true;
}

bool isCurrent(const KeyReader& root) {
  const uint32_t version = root.number(kVersion).value_or(0);
  if (version != kBuiltInVersion) return version > kBuiltInVersion;
  const std::vector<uint8_t> stored = root.bytes(kLanguages);
  return std::ranges::all_of(installedLanguages(),
                             [&](uint8_t language) { return std::ranges::count(stored, language) > 0; });
}

SettingKeys keysOf(const Layout& layout) {
  SettingKeys keys;
  const KeyWriter root(keys, "");
  root.putNumber(kVersion, layout.userDefined ? kUserDefinedVersion : kBuiltInVersion);
  root.putBytes(kLanguages, installedLanguages());
  root.putBytes(kCatalogProperties, layout.properties);
  const KeyWriter tables = root.subkey(kTables);
  for (const Table& table : layout.tables) writeTable(tables.namedSubkey(table.name), table);
  const KeyWriter relations = root.subkey(kRelations);
  for (const Relation& relation : layout.relations) {
    const KeyWriter key = relations.namedSubkey(relation.name);
    key.putText(kLeft, relation.leftTable);
    key.putText(kRight, relation.rightTable);
  }
  return keys;
}

/// The records and the categories are in every catalog. The records of the server's users, which have no assets, are
/// not those that a catalog of pictures needs.
std::optional<CXString> missingTable(const Layout& layout) {
  for (const CXString name : {table_name::kAssetRecords, table_name::kCategories}) {
    const auto isThat = [&](const Table& table) {
      return table.hasRecords() && table.name.equals(name, kCompareIgnoreCase) &&
             (name != table_name::kAssetRecords ||
              std::ranges::count(table.fields, record_field_uid::kAssetRef, &Field::uid) > 0);
    };
    if (std::ranges::none_of(layout.tables, isThat)) return name;
  }
  return std::nullopt;
}

}  // namespace

bool storeDefaultLayout(const Layout& layout) {
  if (const auto missing = missingTable(layout)) return reportError(LayoutError::kLacksTable, *missing);
  return platform::SettingsStore::user().replaceSubtree(layoutKey(), keysOf(layout)) ||
         reportError(CatalogError::kLayoutNotStored);
}

std::optional<Layout> loadDefaultLayout() {
  auto stored = platform::SettingsStore::user().subtree(layoutKey());
  if (!stored) {
    fail(CatalogError::kLayoutNotStored);
    return std::nullopt;
  }
  SettingKeys keys = std::move(*stored);
  const KeyReader root(keys, "");
  if (!isCurrent(root)) {
    keys = keysOf(builtInLayout());
    // Settings that cannot be written are no reason to refuse a new catalog.
    platform::SettingsStore::user().replaceSubtree(layoutKey(), keys);
  }
  if (!root.subkey(kTables).exists() || !root.subkey(kRelations).exists()) {
    fail(CatalogError::kLayoutNotStored);
    return std::nullopt;
  }

  Layout layout;
  layout.userDefined = root.number(kVersion) == kUserDefinedVersion;
  layout.properties = root.pack(kCatalogProperties);
  for (const KeyReader& key : root.subkey(kTables).subkeys()) {
    if (!readTable(key, layout.tables.emplace_back())) return std::nullopt;
  }
  for (const KeyReader& key : root.subkey(kRelations).subkeys()) {
    layout.relations.push_back({key.name(), key.text(kLeft).value_or(u""), key.text(kRight).value_or(u"")});
  }
  if (missingTable(layout)) return builtInLayout();  // An earlier version has stored it.
  return layout;
}

}  // namespace layout
