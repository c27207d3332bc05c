/*
 * Lets Java read, write and position native data streams. Array transfers check the slice first
 * and then go through a buffer of limited size, so a large array is never copied whole. Reading,
 * skipping and `available` all rely on `countBytesLeft` to find the end, which Java expects as -1
 * or as a smaller count, not as an error. Input and output streams share the same C++ class and
 * differ only in their tables.
 */
#include <algorithm>

#include "java/peers.h"
#include "model/session/pictara_session.h"

namespace {

/// So many bytes at a time pass between a stream and a Java array.
constexpr jint kPiece = 1 << 16;

// A position beyond the end counts as the end. With size 10 and position 14 the result is 10 - 10
// = 0, where a plain subtraction of unsigned numbers would wrap to a huge value.
bool countBytesLeft(CDataStream& stream, uint64_t* left) {
  uint64_t position = 0;
  uint64_t size = 0;
  if (!stream.getPos(&position) || !stream.getSize(&size)) return false;
  *left = size - std::min(position, size);
  return true;
}

/// A part of a Java array.
struct Slice {
  jbyteArray array;
  jint start;
  jint length;

  bool lies(JNIEnv* env) const {
    if (!array || start < 0 || length < 0) return fail(Error::kBadArgument);
    // Compares with the room after `start` and does not add `start` and `length`, since that sum
    // could overflow. For an array of 100 and a start of 90, a length of 10 passes and 11 fails. A
    // start beyond the array makes the room negative, which no length satisfies.
    return length <= env->GetArrayLength(array) - start || fail(Error::kBadArgument);
  }
};

/// -1 at the end, as Java wants it. The size is asked for only there, since it costs as much as reading.
bool readByte(CDataStream& stream, int32_t* value) {
  // The byte is unsigned, so 0xFF reaches Java as 255 and cannot be mistaken for the -1 that marks
  // the end. A failed read counts as the end only if no bytes are left; otherwise the native
  // fails.
  uint8_t byte = 0;
  const bool hasRead = stream.read(&byte, 1);
  *value = hasRead ? byte : -1;
  uint64_t left = 0;
  return hasRead || (countBytesLeft(stream, &left) && left == 0);
}

bool readSlice(CDataStream& stream, jobject array, int32_t start, int32_t length, int32_t* count) {
  JNIEnv* env = nullptr;
  Slice slice{static_cast<jbyteArray>(array), start, length};
  uint64_t left = 0;
  if (!jniAttachCurrentThread(&env) || !slice.lies(env) || !countBytesLeft(stream, &left)) return false;
  if (left == 0) {
    *count = -1;
    return true;
  }
  *count = static_cast<int32_t>(std::min<uint64_t>(length, left));
  std::vector<uint8_t> bytes(std::min(*count, kPiece));
  // A count of 150000 is passed in pieces of 65536, 65536 and 18928 bytes. If a later piece fails,
  // the earlier ones are already in the Java array and the stream has moved on.
  for (jint done = 0; done < *count;) {
    const jint size = std::min(*count - done, kPiece);
    if (!stream.read(bytes.data(), size)) return false;
    env->SetByteArrayRegion(slice.array, start + done, size, reinterpret_cast<const jbyte*>(bytes.data()));
    done += size;
  }
  return true;
}

bool skip(CDataStream& stream, int64_t distance, int64_t* skipped) {
  uint64_t left = 0;
  uint64_t position = 0;
  if (!countBytesLeft(stream, &left) || !stream.getPos(&position)) return false;
  // Java allows a negative distance, which skips nothing, and one past the end, which stops at the
  // end. With 30 bytes left, -5 gives 0 and 100 gives 30. The number really skipped is what Java
  // gets back.
  const uint64_t wanted = std::min<uint64_t>(std::max<int64_t>(distance, 0), left);
  *skipped = static_cast<int64_t>(wanted);
  return wanted == 0 || stream.setPos(position + wanted);
}

// Java's `available` is an `int`, so more than 2147483647 remaining bytes are reported as just
// that number.
bool countAvailable(CDataStream& stream, int32_t* count) {
  uint64_t left = 0;
  if (!countBytesLeft(stream, &left)) return false;
  *count = static_cast<int32_t>(std::min<uint64_t>(left, INT32_MAX));
  return true;
}

// Mirrors `readSlice` without clipping, since writing may extend the stream. A failure stops the
// loop, but the pieces before it are already written. A length of 0 succeeds without a call to the
// stream.
bool writeSlice(CDataStream& stream, jobject array, int32_t start, int32_t length) {
  JNIEnv* env = nullptr;
  const Slice slice{static_cast<jbyteArray>(array), start, length};
  if (!jniAttachCurrentThread(&env) || !slice.lies(env)) return false;
  std::vector<uint8_t> bytes(std::min(length, kPiece));
  for (jint done = 0; done < length;) {
    const jint size = std::min(length - done, kPiece);
    env->GetByteArrayRegion(slice.array, start + done, size, reinterpret_cast<jbyte*>(bytes.data()));
    if (!stream.write(bytes.data(), size)) return false;
    done += size;
  }
  return true;
}

constexpr JavaMethod kInputNatives[] = {
    {java::InputDataStream::finalizeNative, finalizeNative},
    {java::InputDataStream::getPictaraSession, native<&CDataStream::getPictaraSession>()},
    {java::InputDataStream::read, native<readByte>()},
    {java::InputDataStream::read2, native<readSlice>()},
    {java::InputDataStream::skip, native<skip>()},
    {java::InputDataStream::available, native<countAvailable>()},
    {java::InputDataStream::close, native<&CDataStream::close>()},
    {java::InputDataStream::getSize, native<&CDataStream::getSize>()},
    {java::InputDataStream::getPos, native<&CDataStream::getPos>()},
    {java::InputDataStream::setPos, native<&CDataStream::setPos>()},
    {java::InputDataStream::movePos, native<&CDataStream::movePos>()},
};

constexpr JavaMethod kOutputNatives[] = {
    {java::OutputDataStream::finalizeNative, finalizeNative},
    {java::OutputDataStream::getPictaraSession, native<&CDataStream::getPictaraSession>()},
    {java::OutputDataStream::write, native([](CDataStream& stream, uint8_t value) { return stream.write(&value, 1); })},
    {java::OutputDataStream::write2, native<writeSlice>()},
    {java::OutputDataStream::flush, native<&CDataStream::flush>()},
    {java::OutputDataStream::close, native<&CDataStream::close>()},
    {java::OutputDataStream::getSize, native<&CDataStream::getSize>()},
    {java::OutputDataStream::getPos, native<&CDataStream::getPos>()},
    {java::OutputDataStream::setPos, native<&CDataStream::setPos>()},
    {java::OutputDataStream::movePos, native<&CDataStream::movePos>()},
};

}  // namespace

CJNIClassRegistration java::InputDataStream::registration = javaClass<java::InputDataStream, kInputNatives>();
CJNIClassRegistration java::OutputDataStream::registration = javaClass<java::OutputDataStream, kOutputNatives>();
