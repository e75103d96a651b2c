# Every folder of the house is one library, module or program made of all its sources, so that a new file needs no entry.

include(GoogleTest)

# What a site gets: every program and module below src.
add_custom_target(deliverables)

# Qt's and the test library's headers are compiled once, with and without windows.
function(house_common_headers name)
  cmake_parse_arguments(ARG "" "" "HEADERS;USES" ${ARGN})
  file(CONFIGURE OUTPUT ${name}.cpp CONTENT "")
  add_library(${name} OBJECT EXCLUDE_FROM_ALL ${PROJECT_BINARY_DIR}/${name}.cpp)
  set_target_properties(${name} PROPERTIES AUTOMOC OFF)
  target_include_directories(${name} PRIVATE ${PROJECT_SOURCE_DIR}/tests)
  target_link_libraries(${name} PRIVATE ${ARG_USES})
  target_precompile_headers(${name} PRIVATE ${ARG_HEADERS})
endfunction()

set(plain <algorithm> <functional> <map> <memory> <optional> <vector> <QDateTime> <QDir> <QHash> <QObject> <QPointer>
          <QStringList> <QTimer> <QVariant>)
set(windowed <QApplication> <QBoxLayout> <QDialog> <QLabel> <QLineEdit> <QMessageBox> <QPushButton> <QTableView>)
set(testing <gmock/gmock.h> <gtest/gtest.h> <support/PrintQt.h>)
house_common_headers(headers_plain HEADERS ${plain} USES Qt6::Core)
house_common_headers(headers_windowed HEADERS ${plain} ${windowed} USES Qt6::Widgets)
house_common_headers(headers_plain_tests HEADERS ${plain} ${testing} USES Qt6::Core GTest::gtest)
house_common_headers(headers_windowed_tests HEADERS ${plain} ${windowed} ${testing} USES Qt6::Widgets GTest::gtest)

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

# What all targets have in common. Others include a folder's headers as "folder/File.h".
function(house_target name)
  cmake_parse_arguments(ARG "TESTS" "" "USES" ${ARGN})
  set_target_properties(${name} PROPERTIES AUTORCC ON DEFINE_SYMBOL "")
  target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR}/src)
  target_link_libraries(${name} PUBLIC ${ARG_USES})

  set(headers headers_plain)
  get_property(windowed GLOBAL PROPERTY HOUSE_WINDOWED)
  foreach(used IN LISTS ARG_USES)
    if(used STREQUAL "Qt6::Widgets" OR used IN_LIST windowed)
      set(headers headers_windowed)
      set_property(GLOBAL APPEND PROPERTY HOUSE_WINDOWED ${name})
    endif()
  endforeach()
  if(ARG_TESTS)
    string(APPEND headers _tests)
    target_include_directories(${name} PRIVATE ${PROJECT_SOURCE_DIR}/tests)
  endif()
  target_precompile_headers(${name} REUSE_FROM ${headers})
endfunction()

function(house_deliver name)
  if(CMAKE_CURRENT_SOURCE_DIR MATCHES "^${PROJECT_SOURCE_DIR}/src/")
    add_dependencies(deliverables ${name})
  endif()
endfunction()

# house_library(NAME [SHARED] USES libraries...): the library of this folder, made of all but its main.cpp. What several
# programs or a module use is SHARED, libmorva-NAME.so beside the programs, so that it exists once in each of them.
function(house_library name)
  cmake_parse_arguments(ARG "SHARED" "" "USES" ${ARGN})
  house_sources(sources ${name})
  list(REMOVE_ITEM sources ${CMAKE_CURRENT_SOURCE_DIR}/main.cpp)
  if(ARG_SHARED)
    add_library(${name} SHARED ${sources})
    set_target_properties(${name} PROPERTIES OUTPUT_NAME morva-${name})
    target_link_options(${name} PRIVATE LINKER:--no-undefined)
  else()
    add_library(${name} STATIC ${sources})
  endif()
  house_target(${name} USES ${ARG_USES})
endfunction()

# house_program(NAME [MAIN] USES libraries...): the program of this folder, under the name that it is delivered with.
# With MAIN it is main.cpp alone: the rest of the folder is a library, so that tests can use it.
function(house_program name)
  cmake_parse_arguments(ARG "MAIN" "" "USES" ${ARGN})
  set(sources main.cpp)
  if(NOT ARG_MAIN)
    house_sources(sources ${name})
  endif()
  add_executable(${name} ${sources})
  house_target(${name} USES ${ARG_USES})
  house_deliver(${name})
endfunction()

# house_module(NAME USES libraries...): this folder as NAME.so beside the programs, which load it while they run and
# never link to it. It shows nothing but what bears MORVA_EXPORT (base/Export.h). Its tests find the inside in the
# library NAME_inside.
function(house_module name)
  cmake_parse_arguments(ARG "" "" "USES" ${ARGN})
  house_library(${name}_inside USES ${ARG_USES})
  set_target_properties(${name}_inside PROPERTIES CXX_VISIBILITY_PRESET hidden)

  # Hidden visibility still shows the standard library's templates and the linker's marks; their names begin with "_".
  file(CONFIGURE OUTPUT ${name}.symbols CONTENT "{ local: _*; qt_*; };\n")
  file(CONFIGURE OUTPUT ${name}.cpp CONTENT "")
  add_library(${name} MODULE ${CMAKE_CURRENT_BINARY_DIR}/${name}.cpp)
  set_target_properties(${name} PROPERTIES PREFIX "" AUTOMOC OFF)
  target_link_libraries(${name} PRIVATE $<LINK_LIBRARY:WHOLE_ARCHIVE,${name}_inside>)
  target_link_options(${name} PRIVATE LINKER:--no-undefined
                      LINKER:--version-script=${CMAKE_CURRENT_BINARY_DIR}/${name}.symbols)
  house_deliver(${name})
endfunction()

# house_test(NAME [DISPLAY] USES libraries... [NEEDS targets...]): the tests of this folder, each an entry of its own.
# With DISPLAY each runs on a virtual display with a window manager. NEEDS names the programs that they start and the
# modules that they load.
function(house_test name)
  cmake_parse_arguments(ARG "DISPLAY" "" "USES;NEEDS" ${ARGN})
  house_sources(sources test_${name})
  add_executable(test_${name} ${sources})
  house_target(test_${name} TESTS USES support ${ARG_USES} GTest::gtest GTest::gmock)
  if(ARG_DISPLAY)
    target_sources(test_${name} PRIVATE ${PROJECT_SOURCE_DIR}/tests/windows/main.cpp)
    set_target_properties(test_${name} PROPERTIES CROSSCOMPILING_EMULATOR ${PROJECT_SOURCE_DIR}/scripts/with-display)
  else()
    target_sources(test_${name} PRIVATE ${PROJECT_SOURCE_DIR}/tests/support/main.cpp)
  endif()
  if(ARG_NEEDS)
    add_dependencies(test_${name} ${ARG_NEEDS})
  endif()
  gtest_discover_tests(test_${name} TEST_PREFIX ${name}. NO_PRETTY_VALUES DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 120
                       PROPERTIES TIMEOUT 900)
endfunction()
