#include "base/security/md5.h"

namespace {

constexpr size_t kBlockSize = 64;
constexpr size_t kLengthSize = 8;

constexpr uint32_t kSines[] = {
    0xD76AA478, 0xE8C7B756, 0x242070DB, 0xC1BDCEEE, 0xF57C0FAF, 0x4787C62A, 0xA8304613, 0xFD469501,
    0x698098D8, 0x8B44F7AF, 0xFFFF5BB1, 0x895CD7BE, 0x6B901122, 0xFD987193, 0xA679438E, 0x49B40821,
    0xF61E2562, 0xC040B340, 0x265E5A51, 0xE9B6C7AA, 0xD62F105D, 0x02441453, 0xD8A1E681, 0xE7D3FBC8,
    0x21E1CDE6, 0xC33707D6, 0xF4D50D87, 0x455A14ED, 0xA9E3E905, 0xFCEFA3F8, 0x676F02D9, 0x8D2A4C8A,
    0xFFFA3942, 0x8771F681, 0x6D9D6122, 0xFDE5380C, 0xA4BEEA44, 0x4BDECFA9, 0xF6BB4B60, 0xBEBFBC70,
    0x289B7EC6, 0xEAA127FA, 0xD4EF3085, 0x04881D05, 0xD9D4D039, 0xE6DB99E5, 0x1FA27CF8, 0xC4AC5665,
    0xF4292244, 0x432AFF97, 0xAB9423A7, 0xFC93A039, 0x655B59C3, 0x8F0CCC92, 0xFFEFF47D, 0x85845DD1,
    0x6FA87E4F, 0xFE2CE6E0, 0xA3014314, 0x4E0811A1, 0xF7537E82, 0xBD3AF235, 0x2AD7D2BB, 0xEB86D391,
};
constexpr int kRotations[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

void digestBlock(std::array<uint32_t, 4>& state, const uint8_t* block) {
  auto [a, b, c, d] = state;
  for (size_t step = 0; step < std::size(kSines); ++step) {
    const size_t round = step / 16;
    const uint32_t mixes[] = {(b & c) | (~b & d), (d & b) | (~d & c), b ^ c ^ d, c ^ (b | ~d)};
    const size_t words[] = {step, 5 * step + 1, 3 * step + 5, 7 * step};
    const auto word = loadValue<uint32_t>(block + words[round] % 16 * sizeof(uint32_t), ByteOrder::kLittle);
    const uint32_t sum = a + mixes[round] + kSines[step] + word;
    a = d;
    d = c;
    c = b;
    b += std::rotl(sum, kRotations[round][step % 4]);
  }
  state = {state[0] + a, state[1] + b, state[2] + c, state[3] + d};
}

}  // namespace

void MD5Init(MD5_CTX* context) { *context = {{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476}, 0, {}}; }

void MD5Update(MD5_CTX* context, const void* bytes, size_t count) {
  for (ByteSpan rest(static_cast<const uint8_t*>(bytes), count); !rest.empty();) {
    const size_t used = context->byteCount % kBlockSize;
    const size_t taken = std::min(rest.size(), kBlockSize - used);
    std::copy_n(rest.begin(), taken, context->buffer.begin() + used);
    context->byteCount += taken;
    rest = rest.subspan(taken);
    if (used + taken == kBlockSize) digestBlock(context->state, context->buffer.data());
  }
}

void MD5Final(uint8_t* digest, MD5_CTX* context) {
  constexpr uint8_t kPadding[kBlockSize] = {0x80};
  uint8_t bitCount[kLengthSize];
  storeValue(bitCount, context->byteCount * 8, ByteOrder::kLittle);
  MD5Update(context, kPadding, kBlockSize - (context->byteCount + kLengthSize) % kBlockSize);
  MD5Update(context, bitCount, kLengthSize);
  for (const uint32_t word : context->state) {
    storeValue(digest, word, ByteOrder::kLittle);
    digest += sizeof word;
  }
  *context = {};
}

void MD5Print(char* text, const uint8_t* digest) {
  constexpr char kDigits[] = "0123456789abcdef";
  for (const uint8_t byte : ByteSpan(digest, sizeof(MD5Digest))) {
    *text++ = kDigits[byte >> 4];
    *text++ = kDigits[byte & 0xF];
  }
  *text = '\0';
}

void MD5String(char* text, const void* bytes, size_t count) {
  MD5Print(text, md5Of({static_cast<const uint8_t*>(bytes), count}).data());
}

MD5Digest md5Of(ByteSpan bytes) {
  MD5_CTX context;
  MD5Init(&context);
  MD5Update(&context, bytes.data(), bytes.size());
  MD5Digest digest;
  MD5Final(digest.data(), &context);
  return digest;
}
