// Splits a text or a file at delimiter characters. Every delimiter ends a token, so tokens may be empty, but none
// follows a final delimiter. Tokens count from 1. A plain value.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class ZT_FileSpec;

class ZT_Parser {
 public:
  explicit ZT_Parser(bool dropQuotes = false) : dropQuotes_(dropQuotes) {}
  ZT_Parser(const std::string& text, const std::string& delimiters) { Parse(text, delimiters, false); }
  ZT_Parser(const ZT_FileSpec* file, const std::string& delimiters, bool dropQuotes);
  virtual ~ZT_Parser() = default;

  /// False, keeping the tokens, for an empty text.
  bool Parse();
  bool Parse(const std::string& text, const std::string& delimiters, bool dropQuotes);
  bool ParseFile(const ZT_FileSpec* file, const std::string& delimiters);
  /// Up to its first zero byte. An empty file leaves the text as it was.
  bool ReadFile(const ZT_FileSpec* file);
  void Clear();

  bool GetToken(int32_t n, std::string& token) const;
  /// As much as fits, with a terminating zero.
  bool GetToken(int32_t n, char* buffer, int16_t bufferSize, int16_t* length) const;

 private:
  std::vector<std::string> tokens_;
  bool dropQuotes_ = false;
  std::string delimiters_ = ",";
  std::string text_;
};
