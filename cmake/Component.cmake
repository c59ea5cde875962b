include(GoogleTest)

# zelvar_component(NAME [DEPENDS targets...] [TEST_DEPENDS targets...])
#
# Makes a library of the folder that calls it: every .cpp beside its CMakeLists.txt and in folders
# below, apart from tests/, testing/ and files named main.cpp. The files of tests/ become the program
# NAME_tests, whose cases ctest knows one by one. Headers are included by their path from the root.
function(zelvar_component name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "DEPENDS;TEST_DEPENDS")
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} *.cpp)
  set(tests ${sources})
  list(FILTER tests INCLUDE REGEX "^tests/")
  list(FILTER sources EXCLUDE REGEX "(^|/)tests/|(^|/)testing/|(^|/)main\\.cpp$")

  if(sources)
    add_library(${name} STATIC ${sources})
    target_link_libraries(${name} PUBLIC ${arg_DEPENDS} PRIVATE zelvar_warnings)
    target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR})
  else()
    add_library(${name} INTERFACE)
    target_link_libraries(${name} INTERFACE ${arg_DEPENDS})
    target_include_directories(${name} INTERFACE ${CMAKE_SOURCE_DIR})
  endif()

  if(tests)
    zelvar_tests(${name}_tests SOURCES ${tests} DEPENDS ${name} ${arg_TEST_DEPENDS})
  endif()
endfunction()

# zelvar_tests(NAME SOURCES files... DEPENDS targets...): one test program with GoogleTest's main.
function(zelvar_tests name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "SOURCES;DEPENDS")
  add_executable(${name} ${arg_SOURCES})
  # A dependency may bring a main() of its own; the plain one is only taken when none did.
  target_link_libraries(${name} PRIVATE ${arg_DEPENDS} base_testing zelvar_warnings
                                        GTest::gmock_main GTest::gmock GTest::gtest)
  gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60
                       PROPERTIES TIMEOUT 300 ENVIRONMENT "QT_QPA_PLATFORM=offscreen")
endfunction()
