# How deliverables and tests are declared. Sources are found by folder, so there are no lists of files.
include(GoogleTest)

set(FOLIONIX_BIN ${PROJECT_BINARY_DIR}/bin)
set(FOLIONIX_INSTALL_DIR lib/folionix)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${FOLIONIX_BIN})
set(CMAKE_INSTALL_RPATH $ORIGIN $ORIGIN/..)

# folionix_add(<name> LIBRARY|MODULE|PLUGIN|PROGRAM|STATIC
#              [INTO <folder>]        below bin/: Components, Filters, AssetStores
#              [FOLDERS <folder>...]  default: the current one
#              [EXCEPT <folder>...]   subfolders that belong to another deliverable
#              [QT_FOLDERS <folder>...]  further folders, which may include Qt
#              [LINK <library>...]    for it and for whoever links it
#              [USE <library>...]     for it and its tests alone
#              [TESTS_LINK <library>...]  for its tests alone
#              [TESTS_NEED <target>...]   modules and programs that its tests load at run time
#              [FIXTURES <name>=<folder>...])  folders whose paths its tests know by these names
#
# A MODULE is a component server, and a PLUGIN one that exports only its entry points. Every resources/ folder is laid
# out in <name>.lproj beside the binary, with each SVG file rendered as PNG. The *_test.cpp files of src/a/b/ and below
# become the program a_b_test, with the ctest label a.
function(folionix_add name kind)
  cmake_parse_arguments(PARSE_ARGV 2 arg "" "INTO" "FOLDERS;EXCEPT;QT_FOLDERS;LINK;USE;TESTS_LINK;TESTS_NEED;FIXTURES")
  if(NOT arg_FOLDERS)
    set(arg_FOLDERS .)
  endif()
  cmake_path(APPEND FOLIONIX_BIN ${arg_INTO} OUTPUT_VARIABLE output)

  _folionix_objects(${name}_code std ${arg_FOLDERS})
  set(objects $<TARGET_OBJECTS:${name}_code>)
  if(arg_QT_FOLDERS)
    _folionix_objects(${name}_qt_code qt ${arg_QT_FOLDERS})
    list(APPEND objects $<TARGET_OBJECTS:${name}_qt_code>)
    list(APPEND arg_USE qt)
  endif()

  if(kind STREQUAL "PROGRAM")
    add_executable(${name} ${objects})
  elseif(kind STREQUAL "STATIC")
    add_library(${name} STATIC ${objects})
  else()
    add_library(${name} SHARED ${objects})
    set_target_properties(${name} PROPERTIES PREFIX "" LIBRARY_OUTPUT_DIRECTORY ${output})
  endif()
  target_link_libraries(${name} PUBLIC ${arg_LINK} PRIVATE ${arg_USE})
  if(kind MATCHES "MODULE|PLUGIN")
    # Every module has the same entry points, and some have classes of the same name.
    target_link_options(${name} PRIVATE LINKER:-Bsymbolic)
    add_dependencies(modules ${name})
  endif()
  if(NOT kind STREQUAL "STATIC")
    install(TARGETS ${name} DESTINATION ${FOLIONIX_INSTALL_DIR}/${arg_INTO})
    set(resource_folders ${arg_FOLDERS} ${arg_QT_FOLDERS})
    if(kind STREQUAL "PLUGIN")
      # The about box and the messages of the kit.
      file(RELATIVE_PATH kit ${CMAKE_CURRENT_SOURCE_DIR} ${PROJECT_SOURCE_DIR}/src/plugins/sdk/resources)
      list(APPEND resource_folders ${kit})
    endif()
    _folionix_resources(${name} ${output} ${resource_folders})
  endif()

  set(tested ${name})
  if(kind MATCHES "PLUGIN|PROGRAM")
    # These export nothing to link to, so tests take what they call from an archive of the same code. They have a
    # `main` of their own.
    list(TRANSFORM objects REPLACE "(.+)" "$<FILTER:\\1,EXCLUDE,/main[.]cpp[.]o>")
    add_library(${name}_archive STATIC EXCLUDE_FROM_ALL ${objects})
    target_link_libraries(${name}_archive PUBLIC ${arg_LINK} ${arg_USE})
    set(tested ${name}_archive)
  endif()
  list(REMOVE_ITEM arg_USE qt)
  _folionix_unit_tests(${arg_FOLDERS} ${arg_QT_FOLDERS})
endfunction()

# Builds every component server and plug-in.
add_custom_target(modules)
# Lays out the resources of every deliverable, without building its code.
add_custom_target(resources)

# folionix_test(<name> LABEL <label> SOURCES <file>... [LINK <library>...] [NEEDS <target>...]
#                [PROCESSORS <number>])
function(folionix_test name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "LABEL;PROCESSORS" "SOURCES;LINK;NEEDS")
  if(NOT arg_PROCESSORS)
    set(arg_PROCESSORS 1)
  endif()
  add_executable(${name} ${arg_SOURCES})
  target_compile_definitions(${name} PRIVATE FOLIONIX_MODULE="Tests")
  target_include_directories(${name} PRIVATE ${PROJECT_SOURCE_DIR})
  target_precompile_headers(${name} REUSE_FROM pch_test)
  target_link_libraries(${name} PRIVATE ${arg_LINK} test_support GTest::gmock GTest::gtest_main PkgConfig::sqlite)
  add_dependencies(${name} OrvidComponents ${arg_NEEDS})
  # Where AddressSanitizer guesses at the places of threads' data, the leak checker crashes now and then.
  set(sanitizer intercept_tls_get_addr=0)
  if(arg_LABEL STREQUAL "e2e")
    # It also does in a whole program whose threads are just ending.
    string(APPEND sanitizer ":detect_leaks=0")
  endif()
  gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 NO_PRETTY_VALUES
                       PROPERTIES LABELS ${arg_LABEL} TIMEOUT 600 PROCESSORS ${arg_PROCESSORS}
                                  ENVIRONMENT ASAN_OPTIONS=${sanitizer})
  # The target tests_<label> builds what the tests of a label need.
  if(NOT TARGET tests_${arg_LABEL})
    add_custom_target(tests_${arg_LABEL})
    add_dependencies(tests_${arg_LABEL} modules)
  endif()
  add_dependencies(tests_${arg_LABEL} ${name})
endfunction()

set(FOLIONIX_JAVA_INCLUDE ${PROJECT_BINARY_DIR}/include)
file(MAKE_DIRECTORY ${FOLIONIX_JAVA_INCLUDE}/java)

# folionix_java_sources(<folder>...) lets the sources of these folders, and them alone, include jni.h and java/api.h.
function(folionix_java_sources)
  _folionix_glob(sources *.cpp ${ARGN})
  set_source_files_properties(${sources} PROPERTIES
    INCLUDE_DIRECTORIES "${FOLIONIX_JAVA_INCLUDE};${JNI_INCLUDE_DIRS}"
    OBJECT_DEPENDS ${FOLIONIX_JAVA_INCLUDE}/java/api.h)
endfunction()

function(_folionix_glob result pattern)
  list(TRANSFORM ARGN PREPEND ${CMAKE_CURRENT_SOURCE_DIR}/)
  list(TRANSFORM ARGN REPLACE "/\\.$" "")
  list(TRANSFORM ARGN APPEND /${pattern})
  file(GLOB_RECURSE files CONFIGURE_DEPENDS ${ARGN})
  set(${result} ${files} PARENT_SCOPE)
endfunction()

function(_folionix_objects target pch)
  _folionix_glob(sources *.cpp ${ARGN})
  list(FILTER sources EXCLUDE REGEX "_test\\.cpp$")
  foreach(folder IN LISTS arg_EXCEPT)
    list(FILTER sources EXCLUDE REGEX "/${folder}/")
  endforeach()
  add_library(${target} OBJECT ${sources} ${empty_source})
  target_compile_definitions(${target} PRIVATE FOLIONIX_MODULE="${name}")
  target_link_libraries(${target} PRIVATE ${arg_LINK} ${arg_USE})
  if(pch STREQUAL "qt")
    target_link_libraries(${target} PRIVATE qt)
  endif()
  if(kind MATCHES "PLUGIN|STATIC")
    target_compile_options(${target} PRIVATE -fvisibility=hidden)
    # Clang would refuse the shared precompiled header for that difference alone.
    target_compile_options(${target} PRIVATE "$<$<CXX_COMPILER_ID:Clang>:SHELL:-Xclang -fno-validate-pch>")
  endif()
  target_precompile_headers(${target} REUSE_FROM pch_${pch})
endfunction()

function(_folionix_unit_tests)
  if(NOT FOLIONIX_TESTS)
    return()
  endif()
  _folionix_glob(sources *_test.cpp ${ARGN})
  foreach(source IN LISTS sources)
    file(RELATIVE_PATH path ${PROJECT_SOURCE_DIR}/src ${source})
    string(REGEX MATCH "^(plugins/[^/]+/[^/]+|apps/[^/]+/[^/]+|[^/]+/[^/]+|[^/]+)/" folder ${path})
    string(REPLACE "/" "_" program ${folder}test)
    list(APPEND programs ${program})
    list(APPEND ${program}_sources ${source})
  endforeach()
  list(REMOVE_DUPLICATES programs)
  foreach(program IN LISTS programs)
    string(REGEX MATCH "^[^_]+" label ${program})
    folionix_test(${program} LABEL ${label} SOURCES ${${program}_sources} LINK ${tested} ${arg_USE} ${arg_TESTS_LINK}
                  NEEDS ${name} ${arg_TESTS_NEED})
    foreach(fixtures IN LISTS arg_FIXTURES)
      string(REGEX MATCH "(.+)=(.+)" _ ${fixtures})
      cmake_path(ABSOLUTE_PATH CMAKE_MATCH_2 NORMALIZE)
      target_compile_definitions(${program} PRIVATE ${CMAKE_MATCH_1}="${CMAKE_MATCH_2}")
    endforeach()
  endforeach()
endfunction()

function(_folionix_resources name output)
  # getResourceFileSpec knows the same two exceptions.
  string(REPLACE "Orvid_Lib" "OrvidLib" base ${name})
  string(REGEX REPLACE "^[Ff]olionix$" "App" base ${base})
  _folionix_glob(sources * ${ARGN})
  list(FILTER sources INCLUDE REGEX "/resources/")
  list(FILTER sources EXCLUDE REGEX "\\.(h|cpp)$")
  list(REMOVE_DUPLICATES sources)
  foreach(source IN LISTS sources)
    file(RELATIVE_PATH path ${PROJECT_SOURCE_DIR} ${source})
    if(NOT path MATCHES ".*/resources/(.*)")
      continue()
    endif()
    set(path ${base}.lproj/${CMAKE_MATCH_1})
    string(REGEX REPLACE "\\.svg$" ".png" path ${path})
    cmake_path(GET path PARENT_PATH folder)
    file(MAKE_DIRECTORY ${output}/${folder})
    set(files ${output}/${path})
    if(source MATCHES "\\.svg$")
      # The second one is for screens with more pixels.
      string(REGEX REPLACE "\\.png$" "@2x.png" fine ${output}/${path})
      list(APPEND files ${fine})
      set(commands COMMAND ${RSVG_CONVERT} --output ${output}/${path} ${source}
                   COMMAND ${RSVG_CONVERT} --zoom 2 --output ${fine} ${source})
    else()
      set(commands COMMAND ${CMAKE_COMMAND} -E copy ${source} ${output}/${path})
    endif()
    add_custom_command(OUTPUT ${files} ${commands} DEPENDS ${source} VERBATIM)
    cmake_path(APPEND FOLIONIX_INSTALL_DIR ${arg_INTO} ${folder} OUTPUT_VARIABLE destination)
    install(FILES ${files} DESTINATION ${destination})
    list(APPEND resources ${files})
  endforeach()
  add_custom_target(${name}_resources DEPENDS ${resources})
  add_dependencies(${name} ${name}_resources)
  add_dependencies(resources ${name}_resources)
endfunction()
