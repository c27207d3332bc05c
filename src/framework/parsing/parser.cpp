/*
 * Cuts a text, given directly or read from a file, into tokens that callers fetch by number. The
 * text, the delimiters and the choice about quotes stay in the object, so each way of parsing
 * stores them first and then runs the Parse without arguments.
 */
#include "framework/parsing/parser.h"

#include "framework/files/file_spec.h"
#include "platform/system/file.h"

ZT_Parser::ZT_Parser(const ZT_FileSpec* file, const std::string& delimiters, bool dropQuotes)
    : dropQuotes_(dropQuotes) {
  ParseFile(file, delimiters);
}

bool ZT_Parser::Parse() {
  if (text_.empty()) return false;
  tokens_.clear();
  std::string token;
  // Quotes do not shield a delimiter: with quotes dropped, "x,y" in quotes still becomes x and y.
  for (const char character : text_) {
    if (delimiters_.find(character) != std::string::npos) {
      tokens_.push_back(std::exchange(token, {}));
    } else if (!dropQuotes_ || character != '"') {
      token += character;
    }
  }
  if (!token.empty()) tokens_.push_back(token);
  return true;
}

bool ZT_Parser::Parse(const std::string& text, const std::string& delimiters, bool dropQuotes) {
  text_ = text;
  delimiters_ = delimiters;
  dropQuotes_ = dropQuotes;
  return Parse();
}

bool ZT_Parser::ParseFile(const ZT_FileSpec* file, const std::string& delimiters) {
  delimiters_ = delimiters;
  return ReadFile(file) && Parse();
}

bool ZT_Parser::ReadFile(const ZT_FileSpec* file) {
  const auto content = file ? platform::readFile(file->GetFullPath().toUtf8()) : std::nullopt;
  if (content && !content->empty()) text_ = content->c_str();
  return content.has_value();
}

void ZT_Parser::Clear() {
  tokens_.clear();
  text_.clear();
}

bool ZT_Parser::GetToken(int32_t n, std::string& token) const {
  const bool exists = n >= 1 && n <= std::ssize(tokens_);
  token = exists ? tokens_[n - 1] : "";
  return exists;
}

bool ZT_Parser::GetToken(int32_t n, char* buffer, int16_t bufferSize, int16_t* length) const {
  std::string token;
  *length = 0;
  // The closing zero needs one place, so a buffer of 1 gives an empty string and true, even when
  // the token is longer.
  if (!GetToken(n, token) || bufferSize < 1) return false;
  *length = static_cast<int16_t>(token.copy(buffer, bufferSize - 1));
  buffer[*length] = '\0';
  return true;
}
