// libpng ends a failed call with a long jump. PngReadGuard owns the library's read structures and
// keeps the jump inside run(), so that it never crosses a destructor.
#pragma once

#include <png.h>

#include <array>
#include <csetjmp>
#include <cstdio>

namespace media {

class PngReadGuard {
 public:
  PngReadGuard()
      : png_(png_create_read_struct(PNG_LIBPNG_VER_STRING, this, onError, onWarning)),
        info_(png_create_info_struct(png_)) {
    // Nobody asks for these chunks, and the library would take as much memory for one as its length claims.
    static constexpr png_byte kSkipped[][5] = {"tEXt", "zTXt", "iTXt", "sPLT", "pCAL", "sCAL"};
    static_cast<void>(
        run([&] { png_set_keep_unknown_chunks(png_, PNG_HANDLE_CHUNK_NEVER, kSkipped[0], std::size(kSkipped)); }));
  }
  PngReadGuard(const PngReadGuard&) = delete;
  PngReadGuard& operator=(const PngReadGuard&) = delete;
  ~PngReadGuard() { png_destroy_read_struct(&png_, &info_, nullptr); }

  /// False after a fatal error. While it is inside the library, `calls` must hold nothing that has
  /// a destructor.
  template <class Calls>
  [[nodiscard]] [[gnu::noinline]] bool run(Calls&& calls) {
    if (!info_) return false;
    if (setjmp(png_jmpbuf(png_)) != 0) return false;
    calls();
    return true;
  }

  png_structp png() const { return png_; }
  png_infop info() const { return info_; }
  /// The library's words for the last fatal error.
  const char* message() const { return message_.data(); }

 private:
  static void onError(png_structp png, png_const_charp text) {
    auto& message = static_cast<PngReadGuard*>(png_get_error_ptr(png))->message_;
    std::snprintf(message.data(), message.size(), "%s", text);
    png_longjmp(png, 1);
  }
  static void onWarning(png_structp, png_const_charp) {}

  std::array<char, 256> message_{};
  png_structp png_;
  png_infop info_;
};

}  // namespace media
