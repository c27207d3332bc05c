# Language, warnings, sanitizers, and what keeps the build fast.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_LINK_DEPENDS_NO_SHARED ON)

if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU" AND CMAKE_CXX_COMPILER_VERSION VERSION_LESS 12 OR
   CMAKE_CXX_COMPILER_ID STREQUAL "Clang" AND CMAKE_CXX_COMPILER_VERSION VERSION_LESS 16)
  message(FATAL_ERROR "Folionix needs g++ 12 or clang 16, or a later one")
endif()

# Other versions of the compilers may know further warnings.
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU" AND CMAKE_CXX_COMPILER_VERSION MATCHES "^12[.]")
  set(strict -Werror)
endif()
set(CMAKE_JAVA_COMPILE_FLAGS --release 17)
if(Java_VERSION_MAJOR EQUAL 17)
  list(APPEND CMAKE_JAVA_COMPILE_FLAGS -Xlint:all -Werror)
endif()

include_directories(${PROJECT_SOURCE_DIR}/src)
add_compile_options(-fPIC -pthread -fno-semantic-interposition -Wall -Wextra ${strict} -Wno-missing-field-initializers)
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
  # With optimisation, g++ 12 raises these inside correct uses of the standard library.
  add_compile_options(-Wno-restrict -Wno-maybe-uninitialized -Wno-array-bounds -Wno-stringop-overflow
                      -Wno-stringop-overread)
endif()
add_link_options(-pthread -fuse-ld=mold LINKER:--as-needed)

if(FOLIONIX_SANITIZE)
  add_compile_options(-fsanitize=${FOLIONIX_SANITIZE} -fno-sanitize-recover=all -fno-omit-frame-pointer)
  add_link_options(-fsanitize=${FOLIONIX_SANITIZE})
  add_library(sanitizer_suppressions OBJECT ${CMAKE_CURRENT_LIST_DIR}/sanitizer_suppressions.cpp)
  link_libraries("$<$<STREQUAL:$<TARGET_PROPERTY:TYPE>,EXECUTABLE>:$<TARGET_OBJECTS:sanitizer_suppressions>>")
endif()
if(FOLIONIX_FUZZ)
  add_compile_options(-fsanitize=fuzzer-no-link)
endif()
if(FOLIONIX_STRICT_LINK)
  add_link_options(LINKER:-z,defs)
endif()

find_program(CCACHE ccache)
if(CCACHE)
  # Relative paths let several checkouts share one cache; the sloppiness admits precompiled headers.
  set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
      CCACHE_INODECACHE=1 CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
endif()

# Three precompiled headers, each built once and reused: pch_std, pch_qt and pch_test.
set(standard_headers <algorithm> <array> <atomic> <chrono> <condition_variable> <cstdint> <cstring> <functional> <map>
    <memory> <mutex> <optional> <set> <shared_mutex> <span> <string> <string_view> <thread> <unordered_map>
    <unordered_set> <utility> <variant> <vector>)
set(empty_source ${PROJECT_BINARY_DIR}/empty.cpp)
file(CONFIGURE OUTPUT ${empty_source} CONTENT "")
foreach(kind std qt test)
  add_library(pch_${kind} OBJECT EXCLUDE_FROM_ALL ${empty_source})
  target_precompile_headers(pch_${kind} PRIVATE ${standard_headers})
endforeach()

add_library(qt INTERFACE)
target_link_libraries(qt INTERFACE Qt6::Widgets Qt6::PrintSupport)
target_compile_definitions(qt INTERFACE QT_NO_KEYWORDS)
target_link_libraries(pch_qt PRIVATE qt)
target_precompile_headers(pch_qt PRIVATE <QApplication> <QImage> <QPainter> <QWidget> <QtGui/qevent.h>)
if(FOLIONIX_TESTS)
  target_link_libraries(pch_test PRIVATE GTest::gmock)
  target_precompile_headers(pch_test PRIVATE <filesystem> <random> <gmock/gmock.h> <gtest/gtest.h>)
endif()
