// The text of a Word document without its field codes, and the files that it refers to. One thread uses a reader.
#pragma once

#include <functional>

#include "plugins/sdk/compound/block_reader.h"
#include "plugins/sdk/compound/struct_storage.h"

/// The parts of a document's text, in the order in which they follow each other.
enum class WordPart { kMain, kFootnotes, kHeaders, kComments, kEndnotes, kTextBoxes, kHeaderTextBoxes };
inline constexpr size_t kWordPartCount = 7;

class CMSWordReader {
 public:
  /// Nothing for an encrypted document, and for one of Word 95 or older.
  static std::optional<CMSWordReader> Open(const CStructStorage& storage);

  /// At most `limit` characters.
  CXString GetText(WordPart part, uint32_t limit);
  /// The paths in the codes of fields, each once.
  std::vector<CXString> GetFieldLinks();
  std::vector<CXString> GetAssociatedFileNames();

 private:
  struct Range {
    uint32_t offset = 0;  ///< In the table stream.
    uint32_t size = 0;
  };
  struct Piece {
    uint32_t start = 0;  ///< The first character.
    uint32_t end = 0;
    uint64_t position = 0;  ///< In the document stream.
    bool isWide = false;
  };
  struct Character {
    char16_t unit = 0;
    uint64_t position = 0;
  };

  explicit CMSWordReader(CInterfacePtr<IDataStream> document) : document_(std::move(document)) {}

  bool readHeader(const CStructStorage& storage);
  bool ReadClx(Range clx);
  void addPieces(ByteReader table);
  uint32_t startOf(WordPart part) const;
  std::vector<Character> ReadCharacters(uint32_t start, uint32_t count);
  std::u16string ReadCleanText(uint32_t start, uint32_t count, size_t limit);
  /// The character that a symbol font shows in place of a parenthesis; the parenthesis itself when there is none.
  char16_t FindSymbolChar(uint64_t position);
  void readCharacterPages();
  void ReadFieldPlc(Range table, uint32_t firstCharacter, const std::function<bool(const CXString&)>& addLink);

  BlockReader document_;
  BlockReader tables_;
  std::vector<Piece> pieces_;
  std::array<uint32_t, kWordPartCount> lengths_{};
  std::array<Range, kWordPartCount> fields_{};
  Range characterPages_;
  Range fileNames_;
  /// Where the text begins that each page of character properties describes, and the number of the page.
  std::vector<std::pair<uint32_t, uint32_t>> pages_;
};
