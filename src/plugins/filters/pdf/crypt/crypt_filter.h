// The standard security of PDF files: keys made from a password, and RC4 or AES over strings and streams. Plain values.
#pragma once

#include <optional>
#include <vector>

#include "base/bytes/byte_order.h"
#include "plugins/sdk/pdf/pdf_object.h"

/// What the file says about its encryption.
struct CEncryptInfo {
  static constexpr std::string_view kIdentity = "Identity";

  std::string ownerCheck;
  std::string userCheck;
  /// The first of the file's two identifiers.
  std::string fileID;
  uint32_t permissions = 0;
  uint32_t revision = 2;
  uint32_t version = 1;
  bool encryptsMetadata = true;
  std::string streamFilter{kIdentity};
  std::string stringFilter{kIdentity};
  std::string embeddedFileFilter;
};

class CCryptFilter {
 public:
  using Bytes = std::vector<uint8_t>;
  enum class Method { kNone, kRC4, kAES };

  static constexpr uint32_t kDefaultKeyBits = 40;
  /// The length in a file may be in bytes. An unsound one leaves `bits` as they were.
  static uint32_t soundKeyBits(int64_t length, uint32_t bits);

  CCryptFilter() = default;
  CCryptFilter(Method method, uint32_t keyBits)
      : method_(method), keyBytes_(method == Method::kAES ? 16 : keyBits / 8) {}

  /// True when the password opens the file, which the filter then decrypts.
  bool AuthenticateUser(std::string_view password, const CEncryptInfo& info);
  bool AuthenticateOwner(std::string_view password, const CEncryptInfo& info);
  bool IsAuthenticated() const { return isAuthenticated_; }

  /// Of a string or stream of that object. Empty when the data cannot be what was encrypted.
  std::optional<Bytes> Decrypt(ByteSpan data, PDFReference object) const;
  std::optional<Bytes> Encrypt(ByteSpan data, PDFReference object) const;

 private:
  Bytes fileKey(std::string_view password, const CEncryptInfo& info) const;
  Bytes objectKey(PDFReference object) const;

  Method method_ = Method::kNone;
  uint32_t keyBytes_ = 0;
  Bytes key_;
  bool isAuthenticated_ = false;
};
