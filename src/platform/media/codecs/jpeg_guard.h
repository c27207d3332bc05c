// libjpeg ends a failed call with a long jump. These wrappers own a codec object and keep the jump
// inside run(), so that it never crosses a destructor.
#pragma once

#include <csetjmp>
#include <cstdio>
// clang-format off
#include <jpeglib.h>
#include <jerror.h>
// clang-format on

namespace media {

template <class Codec>
class JpegGuard {
 public:
  JpegGuard(const JpegGuard&) = delete;
  JpegGuard& operator=(const JpegGuard&) = delete;

  /// False after a fatal error. While it is inside the library, `calls` must hold nothing that has
  /// a destructor.
  template <class Calls>
  [[nodiscard]] [[gnu::noinline]] bool run(Calls&& calls) {
    if (setjmp(errors_.recovery) != 0) return false;
    calls();
    return true;
  }

  /// Whether coded data ended too early, so that the library made up the rest.
  bool hasMissedData() const { return errors_.hasMissedData; }

  Codec* get() { return &codec_; }
  Codec* operator->() { return &codec_; }

  /// Fails the current run() from a source, destination or progress callback.
  template <class AnyCodec>
  [[noreturn]] static void abandon(AnyCodec* codec) {
    std::longjmp(static_cast<Errors*>(codec->err)->recovery, 1);
  }

 protected:
  JpegGuard() {
    codec_.err = jpeg_std_error(&errors_);
    errors_.error_exit = [](j_common_ptr codec) { abandon(codec); };
    errors_.output_message = [](j_common_ptr) {};
    errors_.emit_message = [](j_common_ptr codec, int) {
      auto& errors = *static_cast<Errors*>(codec->err);
      errors.hasMissedData |= errors.msg_code == JWRN_HIT_MARKER;
    };
  }
  ~JpegGuard() { jpeg_destroy(reinterpret_cast<j_common_ptr>(&codec_)); }

 private:
  struct Errors : jpeg_error_mgr {
    std::jmp_buf recovery;
    bool hasMissedData = false;
  };

  Errors errors_{};
  Codec codec_{};
};

class JpegDecompressor : public JpegGuard<jpeg_decompress_struct> {
 public:
  /// Creates the codec over the source, with limits on what a hostile progressive file may cost.
  [[nodiscard]] bool create(jpeg_source_mgr& source) {
    if (!run([&] { jpeg_create_decompress(get()); })) return false;
    progress_.progress_monitor = [](j_common_ptr codec) {
      if (reinterpret_cast<j_decompress_ptr>(codec)->input_scan_number > kMaxScans) abandon(codec);
    };
    get()->progress = &progress_;
    get()->mem->max_memory_to_use = kMaxWorkingBytes;
    get()->src = &source;
    return true;
  }

 private:
  static constexpr int kMaxScans = 500;
  static constexpr int kMaxWorkingBytes = 1 << 30;

  jpeg_progress_mgr progress_{};
};

class JpegCompressor : public JpegGuard<jpeg_compress_struct> {
 public:
  [[nodiscard]] bool create(jpeg_destination_mgr& destination) {
    if (!run([&] { jpeg_create_compress(get()); })) return false;
    get()->dest = &destination;
    return true;
  }
};

}  // namespace media
