/*
 * Checks the ciphers from the inside out: single AES blocks against known results, then the
 * reading of key lengths, then passwords and encryption with real files. The last test takes its
 * CEncryptInfo from documents under PDF_FIXTURES, so it needs those files and a working CPDFDoc.
 * What it encrypts is random at the start under AES, so it compares sizes and the way back rather
 * than the encrypted bytes.
 */
#include "base/text/cxstring.h"
#include "base/values/value_objects.h"
#include "plugins/filters/pdf/crypt/aes.h"
#include "plugins/filters/pdf/crypt/crypt_filter.h"
#include "plugins/filters/pdf/document/pdf_doc.h"

namespace {

/// Bytes that count up from 0, as the standard's examples use them.
std::vector<uint8_t> counting(size_t count, int step) {
  std::vector<uint8_t> bytes(count);
  for (size_t i = 0; i < count; ++i) bytes[i] = static_cast<uint8_t>(i * step);
  return bytes;
}

TEST(PdfEncryption, AesGivesTheStandardsResults) {
  AESBlock plain;
  // A step of 0x11 gives 00, 11, 22 and so on up to FF.
  std::ranges::copy(counting(16, 0x11), plain.begin());
  const std::pair<size_t, AESBlock> cases[] = {
      {16, {0x69, 0xC4, 0xE0, 0xD8, 0x6A, 0x7B, 0x04, 0x30, 0xD8, 0xCD, 0xB7, 0x80, 0x70, 0xB4, 0xC5, 0x5A}},
      {24, {0xDD, 0xA9, 0x7C, 0xA4, 0x86, 0x4C, 0xDF, 0xE0, 0x6E, 0xAF, 0x70, 0xA0, 0xEC, 0x0D, 0x71, 0x91}},
      {32, {0x8E, 0xA2, 0xB7, 0xCA, 0x51, 0x67, 0x45, 0xBF, 0xEA, 0xFC, 0x49, 0x90, 0x4B, 0x49, 0x60, 0x89}}};
  for (const auto& [keyBytes, expected] : cases) {
    const auto key = counting(keyBytes, 1);
    EXPECT_EQ(AESContext(AESContext::Direction::kEncrypt, key)(plain), expected) << keyBytes;
    EXPECT_EQ(AESContext(AESContext::Direction::kDecrypt, key)(expected), plain) << keyBytes;
  }
  // Ten bytes are none of the three key lengths, so the context stays unusable.
  EXPECT_FALSE(AESContext(AESContext::Direction::kEncrypt, counting(10, 1)).isReady());
}

TEST(PdfEncryption, KeyLengthsMayBeInBytes) {
  // The last three are unsound, being no multiple of 8, too long and negative, and fall back to
  // the 40 that is passed in.
  const std::pair<int64_t, uint32_t> cases[] = {{5, 40}, {16, 128}, {128, 128}, {50, 40}, {256, 40}, {-8, 40}};
  for (const auto& [length, bits] : cases) EXPECT_EQ(CCryptFilter::soundKeyBits(length, 40), bits) << length;
}

TEST(PdfEncryption, TheOwnersPasswordOpensAFileAndWhatIsEncryptedComesBack) {
  using enum CCryptFilter::Method;
  for (const auto& [name, method, bits] :
       {std::tuple("aes_128", kAES, 128), {"rc4_128", kRC4, 128}, {"rc4_40", kRC4, 40}}) {
    SCOPED_TRACE(name);
    CPDFDoc document;
    ASSERT_TRUE(document.Open(openFileStream(CXString(PDF_FIXTURES "/" + std::string(name) + ".pdf"))));
    const PdfDictionary encrypt = document.resolveDictionary(document.trailer().encrypt);
    const CEncryptInfo info{.ownerCheck = *encrypt["O"].string(),
                            .userCheck = *encrypt["U"].string(),
                            .fileID = document.trailer().ids[0].bytes,
                            .permissions = static_cast<uint32_t>(*encrypt["P"].integer()),
                            .revision = *encrypt["R"].count()};
    CCryptFilter filter(method, bits);
    EXPECT_FALSE(filter.AuthenticateOwner("other", info));
    // After a wrong password the filter must refuse to work, even on empty data.
    EXPECT_FALSE(filter.Encrypt({}, {1, 0}));
    ASSERT_TRUE(filter.AuthenticateOwner("own", info));
    // Nothing, one byte less than a block, exactly a block, and two blocks with one byte over.
    for (const size_t length : {0, 15, 16, 33}) {
      const auto plain = counting(length, 3);
      const auto secret = filter.Encrypt(plain, {12, 0});
      ASSERT_TRUE(secret);
      // AES adds the random block and the padding: 15 bytes become 32, 16 become 48 and 33 become
      // 64. RC4 keeps the length.
      EXPECT_EQ(secret->size(), method == kAES ? (length / 16 + 2) * 16 : length);
      // The reference must be the one used to encrypt, because the key depends on it.
      EXPECT_EQ(filter.Decrypt(*secret, {12, 0}), plain);
    }
  }
}

}  // namespace
