# Every folder of the house is one library or program made of all its sources, so that a new file needs no entry.

# All sources of this folder. Automatic moc looks again only at the files that it knows; when the list has changed, it is
# made to look at all of them.
function(house_sources result name)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h *.qrc)
  set(known ${CMAKE_CURRENT_BINARY_DIR}/${name}.sources)
  set(before "")
  if(EXISTS ${known})
    file(READ ${known} before)
  endif()
  if(NOT "${sources}" STREQUAL "${before}")
    file(WRITE ${known} "${sources}")
    file(REMOVE ${CMAKE_CURRENT_BINARY_DIR}/${name}_autogen/timestamp)
  endif()
  set(${result} ${sources} PARENT_SCOPE)
endfunction()

# house_library(NAME USES libraries...): the library of this folder; others include its headers as "folder/File.h".
function(house_library name)
  cmake_parse_arguments(ARG "" "" "USES" ${ARGN})
  house_sources(sources ${name})
  add_library(${name} STATIC ${sources})
  set_target_properties(${name} PROPERTIES AUTORCC ON)
  target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/src)
  target_link_libraries(${name} PUBLIC ${ARG_USES})
endfunction()

# house_program(NAME USES libraries...): the program of this folder, under the name that it is delivered with.
function(house_program name)
  cmake_parse_arguments(ARG "" "" "USES" ${ARGN})
  house_sources(sources ${name})
  add_executable(${name} ${sources})
  set_target_properties(${name} PROPERTIES AUTORCC ON)
  target_include_directories(${name} PRIVATE ${PROJECT_SOURCE_DIR}/src)
  target_link_libraries(${name} PRIVATE ${ARG_USES})
endfunction()

# house_test(NAME [DISPLAY] USES libraries...): the tests of this folder. With DISPLAY they run as one, on a virtual
# display with a window manager; without it each test is an entry of its own.
function(house_test name)
  cmake_parse_arguments(ARG "DISPLAY" "" "USES" ${ARGN})
  house_sources(sources test_${name})
  add_executable(test_${name} ${sources})
  set_target_properties(test_${name} PROPERTIES AUTORCC ON)
  target_include_directories(test_${name} PRIVATE ${PROJECT_SOURCE_DIR}/src ${PROJECT_SOURCE_DIR}/tests)
  target_compile_options(test_${name} PRIVATE -include ${PROJECT_SOURCE_DIR}/tests/support/PrintQt.h)
  target_link_libraries(test_${name} PRIVATE support ${ARG_USES} GTest::gtest GTest::gmock)
  if(ARG_DISPLAY)
    add_test(NAME ${name} COMMAND ${PROJECT_SOURCE_DIR}/scripts/with-display $<TARGET_FILE:test_${name}>)
    set_tests_properties(${name} PROPERTIES TIMEOUT 900)
  else()
    gtest_discover_tests(test_${name} DISCOVERY_MODE PRE_TEST PROPERTIES TIMEOUT 300)
  endif()
endfunction()

include(GoogleTest)
