/*
 * Copies a Java input stream into a native one by calling its `read` method piece by piece. The
 * copy starts in memory and moves to a temporary file once it outgrows the limit; at the end it is
 * set back to its start for the caller.
 */
#include "java/assets/java_stream.h"

#include "base/java/java_frame.h"
#include "base/java/java_objects.h"
#include "base/java/native_call.h"
#include "base/values/stream_access.h"
#include "base/values/value_objects.h"

namespace {

constexpr uint64_t kLongestInMemory = 1 << 20;

/// Deletes its file when released.
CInterfacePtr<IDataStream> newFileStream() {
  const auto file = newFileRef();
  CInterfacePtr<IDataStream> stream;
  if (!file || FAILED(file->makeTemporary(nullptr)) || FAILED(file->openStream(StreamMode::kReadWrite, stream.out()))) {
    return nullptr;
  }
  return stream;
}

}  // namespace

CInterfacePtr<IDataStream> CJDataStream::read(jobject javaStream) {
  constexpr jsize kPiece = 1 << 16;
  const JavaFrame frame;
  JNIEnv* const env = frame.env();
  if (!env) return nullptr;
  const jmethodID readBytes = env->GetMethodID(env->GetObjectClass(javaStream), "read", "([B)I");
  const jbyteArray piece = readBytes ? env->NewByteArray(kPiece) : nullptr;
  auto stream = piece ? newMemoryStream() : nullptr;
  uint64_t length = 0;
  while (stream) {
    const jint count = env->CallIntMethod(javaStream, readBytes, piece);
    if (!jniConvertJavaExceptionToPictaraError(env)) return nullptr;
    // Java returns -1 at the end of the stream; a count of 0 ends the loop too, so a stream that
    // makes no progress cannot hold it forever.
    if (count <= 0) break;
    std::vector<uint8_t> bytes(std::min(count, kPiece));
    env->GetByteArrayRegion(piece, 0, static_cast<jsize>(bytes.size()), reinterpret_cast<jbyte*>(bytes.data()));
    // True at most once, when the limit is crossed. Sixteen full pieces of 65536 bytes make
    // exactly 1048576 and stay in memory; the next byte moves everything to a file. From then on
    // `length` is above the limit and the first test fails.
    if (length <= kLongestInMemory && length + bytes.size() > kLongestInMemory) {
      const auto file = newFileStream();
      if (!file || !streams::copyAll(stream, file)) return nullptr;
      stream = file;
    }
    if (!streams::write(stream, bytes)) return nullptr;
    length += bytes.size();
  }
  if (!stream || FAILED(stream->setPosition(0))) return nullptr;
  return stream;
}
