# Everything found here is a Debian package from scripts/packages.txt.
find_package(Threads REQUIRED)
find_package(PkgConfig REQUIRED)
find_package(Qt6 REQUIRED COMPONENTS Widgets PrintSupport Multimedia)
find_package(Java 17 REQUIRED COMPONENTS Development)
find_package(JNI REQUIRED COMPONENTS JVM)
find_program(RSVG_CONVERT rsvg-convert REQUIRED)

pkg_check_modules(zlib REQUIRED IMPORTED_TARGET zlib)
pkg_check_modules(expat REQUIRED IMPORTED_TARGET expat)
pkg_check_modules(jpeg REQUIRED IMPORTED_TARGET libjpeg libturbojpeg)
pkg_check_modules(png REQUIRED IMPORTED_TARGET libpng)
pkg_check_modules(tiff REQUIRED IMPORTED_TARGET libtiff-4)
pkg_check_modules(lcms REQUIRED IMPORTED_TARGET lcms2)
pkg_check_modules(ffmpeg REQUIRED IMPORTED_TARGET libavformat libavcodec libavutil libswscale libswresample)
pkg_check_modules(exempi REQUIRED IMPORTED_TARGET exempi-2.0)
pkg_check_modules(icu REQUIRED IMPORTED_TARGET icu-uc)
pkg_check_modules(sodium REQUIRED IMPORTED_TARGET libsodium)
pkg_check_modules(pam REQUIRED IMPORTED_TARGET pam)
pkg_check_modules(xkbcommon REQUIRED IMPORTED_TARGET xkbcommon)

# Whoever only wants the program needs none of these.
find_package(GTest CONFIG)
find_package(benchmark)
pkg_check_modules(sqlite IMPORTED_TARGET sqlite3)  # the judge in tests and the peer in benchmarks
pkg_check_modules(postgres IMPORTED_TARGET libpq)  # the peer of one benchmark
if(GTest_FOUND AND benchmark_FOUND AND sqlite_FOUND)
  set(FOLIONIX_TESTS ON)
else()
  set(FOLIONIX_TESTS OFF)
  message(STATUS "Tests, benchmarks and fuzz targets are left out, as their packages are missing")
endif()
