# For the fuzz targets: the first clang that there is of those that can compile them.
find_program(CLANG NAMES clang++-16 clang++-17 clang++-18 clang++-19 REQUIRED)
set(CMAKE_CXX_COMPILER ${CLANG})
