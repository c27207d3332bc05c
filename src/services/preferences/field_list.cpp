/*
 * Reads what is stored about the fields of a view or template: identity, type, preset value, font
 * and layout. CPrefsFieldList turns an ID into an index and the index into an item of its list,
 * which CPrefsFieldDef::createFieldDef wraps in an object of its own under the list's session. The
 * getters for single values go through readValue, which checks the stored type before it reads the
 * value.
 */
#include "services/preferences/field_list.h"

#include "services/preferences/application_preferences.h"

namespace {

constexpr FourCC kFieldID = "GUID"_fcc;
constexpr FourCC kFieldType = "FTyp"_fcc;
constexpr FourCC kFieldName = "FNam"_fcc;
constexpr FourCC kValue = "Valu"_fcc;
constexpr FourCC kFillMode = "FilM"_fcc;
constexpr FourCC kFill = "Fill"_fcc;
constexpr FourCC kEnumViewMode = "EVwM"_fcc;
constexpr FourCC kImageSize = "IMGS"_fcc;
constexpr FourCC kLineCount = "TNOL"_fcc;
constexpr FourCC kAlignment = "ALGN"_fcc;
constexpr FourCC kInterpretation = "VInt"_fcc;
constexpr FourCC kPlatformFonts[] = {"WINF"_fcc, "MACF"_fcc, "UNXF"_fcc};

/// The one image size that is stored in pixels.
constexpr int32_t kFixedImageSize = 128;
constexpr int32_t kFallbackImageSize = 256;

// These numbers are compared with what is stored in the records, so they must not be renumbered.
enum class ValueType : int32_t { kText = 0, kBool = 1, kLong = 2, kReal = 3, kDate = 4, kStringList = 7, kLong64 = 9 };

// Reads the value only if the stored type is one of `types`. A record without a type matches none
// of them, so its value is not read.
template <class Value, class... Types>
bool readValue(IPack* field, Value* value, Types... types) {
  const auto type = prefs::value<ValueType>(field, kFieldType);
  return (... || (type == types)) && prefs::read(field, kValue, value);
}

}  // namespace

// The order of kPlatformFonts decides, not the running platform: a record with both MACF and UNXF
// gives MACF.
CInterfacePtr<IPack> getFontPack(IPack* owner) {
  for (const FourCC key : kPlatformFonts) {
    if (auto font = prefs::child(owner, key)) return font;
  }
  return nullptr;
}

// A null record has no ID and fails here, which is how a bad index or an unknown ID ends.
// `*definition` is then left alone, because prefs::create, which clears it, is not reached.
bool CPrefsFieldDef::createFieldDef(CPictaraSession* session, bool child, IPack* record, CPrefsFieldDef** definition) {
  return prefs::value<CXString>(record, kFieldID) && prefs::create(definition, session, child, record);
}

bool CPrefsFieldDef::getFieldID(CXString* id) const { return prefs::read(pack(), kFieldID, id); }
bool CPrefsFieldDef::getFieldID(GUID* id) const { return prefs::readID(pack(), kFieldID, id); }
bool CPrefsFieldDef::getFieldType(int32_t* type) const { return prefs::read(pack(), kFieldType, type); }
bool CPrefsFieldDef::getFieldName(CXString* name) const { return prefs::read(pack(), kFieldName, name); }

bool CPrefsFieldDef::hasValue() const { return packs::has(pack(), kValue); }

bool CPrefsFieldDef::getStringValue(CXString* value, tFillMode* fillMode) const {
  const bool found = readValue(pack(), value, ValueType::kText);
  // The mode is written even when the text is not found, so the caller need not preset it.
  if (fillMode) *fillMode = found ? tFillMode{prefs::number(pack(), kFillMode)} : tFillMode::kDefault;
  return found;
}

bool CPrefsFieldDef::getLongValue(int32_t* value) const {
  // Types 1, 2, 4 and 7 are all read as a 32-bit number. Type 9 is refused here and needs
  // getLong64Value.
  return readValue(pack(), value, ValueType::kBool, ValueType::kLong, ValueType::kDate, ValueType::kStringList);
}

bool CPrefsFieldDef::getLong64Value(int64_t* value) const { return readValue(pack(), value, ValueType::kLong64); }
bool CPrefsFieldDef::getRealValue(double* value) const { return readValue(pack(), value, ValueType::kReal); }

bool CPrefsFieldDef::getLongArray(std::vector<int32_t>* values) const {
  values->clear();
  // Only the component pack widens narrower numbers.
  return !hasValue() || prefs::read(newPack(packs::bytes(pack())), kValue, values);
}

// A missing entry counts as 1 and so as true; a stored number other than 1, such as 2, gives
// false.
bool CPrefsFieldDef::getFill() const { return prefs::number(pack(), kFill, 1) == 1; }
int32_t CPrefsFieldDef::getEnumViewMode() const { return prefs::number(pack(), kEnumViewMode); }
int32_t CPrefsFieldDef::getValueInterpretation() const { return prefs::number(pack(), kInterpretation); }
bool CPrefsFieldDef::getAlignment(int32_t* alignment) const { return prefs::read(pack(), kAlignment, alignment); }

int32_t CPrefsFieldDef::getTextNumberOfLines(bool* present) const {
  if (present) *present = packs::has(pack(), kLineCount);
  // One line is the default, so `present` is the way to tell a stored 1 from a missing entry.
  return prefs::number(pack(), kLineCount, 1);
}

bool CPrefsFieldDef::getImageSize(int32_t* size) const {
  int32_t code = 0;
  if (!prefs::read(pack(), kImageSize, &code)) return false;
  *size = code == kFixedImageSize ? kFixedImageSize : kFallbackImageSize;
  CRefPtr<CApplicationPreferences> application;
  // If the application's preferences cannot be opened, an object that was not initialized is asked
  // instead, so the call below has an object in either case.
  if (!CApplicationPreferences::createApplicationPreferences(session(), isChild(), application.out())) {
    application = makeObject<CApplicationPreferences>();
  }
  // The result is not checked: where the call leaves `*size` alone, the preset stands, 128 for
  // code 128 and 256 for any other code.
  application->getThumbnailSize(tImageViewSize{code}, size);
  return true;
}

bool CPrefsFieldDef::getFontSpec(tPrefsFontSpec* font) const {
  // Stops at the first part that is missing, with the parts before it already written to `font`.
  return getFontName(&font->name) && getFontSize(&font->size) && getFontStyle(&font->style) &&
         getFontColor(&font->color);
}

bool CPrefsFieldList::getPrefsIndFieldDefinition(int32_t index, CPrefsFieldDef** definition) const {
  return CPrefsFieldDef::createFieldDef(session(), isChild(), prefs::itemAt(pack(), index), definition);
}

bool CPrefsFieldList::getPrefsFieldDefinition(const CXString& id, CPrefsFieldDef** definition) const {
  // An ID that is not found gives index -1, for which itemAt returns null and createFieldDef
  // fails.
  return getPrefsIndFieldDefinition(findSetInList(pack(), kFieldID, id, kCompareIgnoreCase).index, definition);
}

bool CPrefsFieldList::getPrefsFieldDefinition(const GUID& id, CPrefsFieldDef** definition) const {
  // The ID is compared as text, so the stored one must be written as toString writes it, apart
  // from case.
  return getPrefsFieldDefinition(CXString(id.toString()), definition);
}
