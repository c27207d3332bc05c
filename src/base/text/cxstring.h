// CXString, the text type of the whole system: a value that holds UTF-16 code units.
//
// 8-bit text is UTF-8. A byte that is not UTF-8 is kept as U+DC00 + byte and given back unchanged,
// so every POSIX path round-trips. The system's line break is CR.
//
// Const members may be called from several threads at once. Pointers and views that a string hands
// out are valid until it is changed or destroyed.
#pragma once

#include <atomic>
#include <compare>
#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

struct tRsrcFileRec;
struct uisString255;

enum tStringComparisonMode : int32_t { kCompareExact = 0, kCompareIgnoreCase = 1 };

/// The units in which lengths are shown. The numbers are stored in preferences.
enum class MeasurementUnit : uint8_t {
  kInches = 0,
  kCentimetres = 1,
  kMillimetres = 2,
  kPoints = 3,
  kPixels = 4,
  kPicas = 5,
};

class CXString {
 public:
  /// As a count or position: up to the end of the text.
  static constexpr uint32_t kToEnd = 0xFFFFFFFF;
  static constexpr int32_t kNotFound = -1;

  // Null pointers give the empty string.
  CXString() noexcept = default;
  CXString(const char* utf8);
  CXString(std::string_view utf8);
  CXString(const std::string& utf8) : CXString(std::string_view(utf8)) {}
  CXString(const char16_t* text) : text_(text ? text : u"") {}
  CXString(const char16_t* text, size_t count) : text_(text, count) {}
  CXString(std::u16string_view text) : text_(text) {}
  CXString(std::u16string text) noexcept : text_(std::move(text)) {}
  explicit CXString(const uisString255* text);
  explicit CXString(char character);
  explicit CXString(char16_t character) : text_(1, character) {}
  /// The decimal text of the number.
  explicit CXString(int32_t number);

  CXString(const CXString& other) : text_(other.text_) {}
  CXString(CXString&& other) noexcept : text_(other.release()) {}
  CXString& operator=(const CXString& other);
  CXString& operator=(CXString&& other) noexcept;
  ~CXString() { dropCopies(); }

  static CXString fromNumber(int64_t number);
  /// From a length byte followed by that many 8-bit characters.
  static CXString fromPascal(const unsigned char* text);
  /// The user's short date and time of a time value.
  static CXString fromTime(uint32_t time);

  // ---- Access and conversion
  uint32_t length() const noexcept { return static_cast<uint32_t>(text_.size()); }
  bool isEmpty() const noexcept { return text_.empty(); }
  std::u16string_view view() const noexcept { return text_; }
  operator std::u16string_view() const noexcept { return text_; }
  /// The code units, zero-terminated.
  const char16_t* data() const noexcept { return text_.c_str(); }
  char16_t operator[](size_t index) const noexcept { return text_[index]; }
  const char16_t* begin() const noexcept { return text_.data(); }
  const char16_t* end() const noexcept { return text_.data() + text_.size(); }

  /// The exact 8-bit form, line breaks untouched. This is the form for paths.
  std::string toUtf8() const;
  /// The 8-bit form with every lone CR written as CR LF. Not for paths.
  const char* getCharBuf() const;
  /// As `getCharBuf`, cut to the whole characters that fit `size` bytes with the terminator.
  void getChars(char* buffer, size_t size) const;
  void getPStr(unsigned char* buffer, size_t size) const;
  /// Zero-terminated UTF-8, cut to the whole characters that fit.
  bool getAsUTF8(char* buffer, size_t size) const;
  /// A length-prefixed copy of any length, owned by the string.
  const uisString255* getIsoStrPtr() const;
  void getIsoStr(uisString255* out, size_t outBytes) const;
  /// A new system string, to be freed with `uStringDispose`.
  bool getNewUString(char16_t** out) const;

  void clear() noexcept;
  /// Takes the text out and leaves the string empty.
  std::u16string release() noexcept;
  void setChars(const char* text);
  bool setIsoString(const uisString255* text);
  /// For text from outside: LF and CR LF become CR. False, and empty, when a sequence is cut short.
  bool setFromUTF8(std::string_view utf8);
  void setDate(uint32_t time, bool dateOnly);

  // ---- Concatenation
  CXString& append(const CXString& other) { return append(other.data(), other.length()); }
  CXString& append(const char16_t* text, size_t count);
  CXString& append(const uisString255* text);
  CXString& operator+=(const CXString& other) { return append(other); }
  CXString& operator+=(char16_t character) { return append(&character, 1); }
  CXString& operator+=(char character) { return append(CXString(character)); }
  friend CXString operator+(CXString a, const CXString& b) { return std::move(a += b); }
  friend CXString operator+(CXString a, char16_t character) { return std::move(a += character); }
  friend CXString operator+(CXString a, char character) { return std::move(a += character); }
  /// Appends the decimal digits of the number.
  friend CXString operator+(CXString a, uint16_t number) { return std::move(a += fromNumber(number)); }

  // ---- Comparison and search
  /// -1, 0 or 1, by code units.
  int compareTo(const CXString& other, tStringComparisonMode mode = kCompareExact) const noexcept;
  bool equals(const CXString& other, tStringComparisonMode mode = kCompareExact) const noexcept;
  /// Only the empty string starts or ends with the empty string.
  bool startsWith(const CXString& other, tStringComparisonMode mode = kCompareExact) const noexcept;
  bool startsWith(const CXString& other, uint32_t position, tStringComparisonMode mode) const noexcept;
  bool endsWith(const CXString& other, tStringComparisonMode mode = kCompareExact) const noexcept;
  bool contains(const CXString& other) const noexcept { return indexOf(other) != kNotFound; }
  int32_t indexOf(const CXString& other, uint32_t from = 0) const noexcept;
  int32_t indexOf(char16_t character, uint32_t from = 0) const noexcept;
  /// The last occurrence that starts before `position`.
  int32_t lastIndexOf(const CXString& other, uint32_t position = kToEnd) const noexcept;
  int32_t lastIndexOf(char16_t character, uint32_t position = kToEnd) const noexcept;

  friend bool operator==(const CXString& a, const CXString& b) noexcept { return a.text_ == b.text_; }
  template <std::convertible_to<std::u16string_view> Text>
  requires(!std::is_base_of_v<CXString, Text>) bool operator==(const Text& other) const noexcept {
    return view() == std::u16string_view(other);
  }
  friend std::strong_ordering operator<=>(const CXString& a, const CXString& b) noexcept { return a.text_ <=> b.text_; }

  // ---- Editing
  CXString substring(uint32_t start, uint32_t count = kToEnd) const;
  /// Without leading and trailing blanks, tabs and line breaks.
  CXString trimmed() const;
  /// Replaces from the end to the start and answers the number of replacements.
  int replaceAllSubstrings(const CXString& find, const CXString& replacement);
  void toUpper();
  void toLower();
  /// Upper case without accents.
  void stripUpper();

  // ---- Numbers as the user reads and types them
  void floatToString(double value, uint32_t decimals);
  bool stringToFloat(double* value) const;
  void byteCountToString(uint64_t bytes);
  uint64_t byteCountFromString() const;
  void measurementToString(double inches, MeasurementUnit unit, double resolution);
  double measurementFromString(MeasurementUnit unit, double resolution) const;

  // ---- Formatting and resources
  /// One argument of `Format`: a text or an integer.
  struct FormatArgument;

  /// Sets the text from a printf-style format (%s %d %i %u %x %X %c %%, with flags, width and
  /// precision) and answers its length. No format can read past the arguments given.
  template <typename... Arguments>
  int Format(const CXString& format, const Arguments&... arguments);
  template <typename... Arguments>
  static CXString formatted(const CXString& format, const Arguments&... arguments) {
    CXString result;
    result.Format(format, arguments...);
    return result;
  }

  /// Text `id` of a module's string list, at most 1,022 characters, with line breaks and product
  /// placeholders resolved. Language 0 is the language in force.
  void loadRsrc(const tRsrcFileRec* list, uint32_t id, uint8_t language = 0);
  static CXString fromRsrc(const tRsrcFileRec* list, uint32_t id, uint8_t language = 0);
  /// Replaces __APPLICATION__, __COMPANY__ and __HOMEPAGE__.
  void AdaptToProduct();
  /// Shows the text to a developer, on standard error.
  void MessageBoxMe() const;

 private:
  struct Copies;

  int formatFrom(const CXString& format, std::initializer_list<FormatArgument> arguments);
  Copies& copies() const;
  void freeCopies() noexcept;
  void dropCopies() noexcept {
    if (copies_.load(std::memory_order_relaxed)) freeCopies();
  }

  std::u16string text_;
  /// The 8-bit and length-prefixed forms, made when first asked for.
  mutable std::atomic<Copies*> copies_ = nullptr;
};

struct CXString::FormatArgument {
  template <std::integral Integer>
  FormatArgument(Integer value) : number(static_cast<int64_t>(value)), isWide(sizeof(Integer) > sizeof(int32_t)) {}
  FormatArgument(CXString value) : text(std::move(value)), isText(true) {}

  CXString text;
  int64_t number = 0;
  bool isWide = false;
  bool isText = false;
};

template <typename... Arguments>
int CXString::Format(const CXString& format, const Arguments&... arguments) {
  return formatFrom(format, {FormatArgument(arguments)...});
}

/// A path. It is POSIX text, compared with case.
class osFileSpec : public CXString {
 public:
  using CXString::CXString;
  osFileSpec() = default;
  osFileSpec(CXString path) noexcept : CXString(std::move(path)) {}
};

bool stringToFileSpec(const char* text, CXString* path);

template <>
struct std::hash<CXString> {
  size_t operator()(const CXString& text) const noexcept { return std::hash<std::u16string_view>()(text.view()); }
};

template <>
struct std::hash<osFileSpec> : std::hash<CXString> {};
